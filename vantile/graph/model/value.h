#pragma once
// The values of a graph: texts, numbers, dates and times. Categories are stored as a Value, which owns its text. Items never hold a text,
// and use the smaller Cell.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "hostapi/hostcontext.h"
#include "include/kqvm80.h"
#include "include/kqvne80_graph.h"
#include "vantile/record/value.h"

namespace vn::graph {

// std::monostate is null. A number is a decimal if it has more digits than a double holds, as account numbers have.
using Value = std::variant<std::monostate, std::string, double, VnDateTime, Decimal>;

inline bool isNull(const Value& value) { return std::holds_alternative<std::monostate>(value); }

constexpr bool isDateOrTimeType(int dataType) { return dataType >= BGR_DATA_DATETIME && dataType <= BGR_DATA_TIME; }

// Returns a BgrDataType, which is BGR_DATA_DEFAULT for null.
int dataTypeOf(const Value& value);

// Returns -1, 0 or 1. Texts are compared byte by byte, and a date equals every time of that day. Values of different types are ordered by
// their type, with null first.
int compareValues(const Value& a, const Value& b);

// Parses a value of a BgrDataType other than BGR_DATA_DEFAULT. The three types of dates and times accept each other's texts.
std::optional<Value> parseValue(std::string_view text, int dataType);

// Returns nullopt for values that a graph cannot show: truth values, blobs, objects, lists and impossible dates.
std::optional<Value> valueFromHost(const vm::HostValue& value);

// A text, an infinity and not-a-number give a null cell.
Cell toCell(const Value& value);
Value toValue(const Cell& cell);

// Moves a date or time forward by `amount` of a BgrRoundToUnit from years to microseconds. A day that the new month lacks becomes that
// month's last. A time without a date does not wrap at midnight, so its hour may exceed 23. Returns nullopt if the value lacks the part
// that the unit counts, or if the result is out of range.
std::optional<VnDateTime> advanceDateTime(VnDateTime value, int unit, std::int64_t amount);

}  // namespace vn::graph
