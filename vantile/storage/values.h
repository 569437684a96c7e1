#pragma once
// The bytes of one value in a file. Row streams and the data rows of an image use the same encoding:
//
//   char                    the text and a zero byte          decimal              16 bytes, as Decimal::toBytes writes them
//   timestamp               the text, filled up to 32 bytes   number               a double
//   date, time, datetime    the 12 bytes of a VnDateTime      real, long, ulong    4 bytes
//
// A retrieve can leave a number in a column whose type cannot hold it, such as 2.5 in a long column. It is stored as a double.

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/files/bytes.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

using platform::ByteOrder;
using platform::ByteReader;
using platform::ByteWriter;

// Returns the size of one value as files record it with a column. It is 0 for timestamps and blobs.
std::uint32_t valueSizeOf(const VnColumnType& type);

// Returns false for a null cell, and for the types whose values are not stored in this encoding.
bool hasValueBytes(const Cell& value, VnValueType type);

// Appends the bytes of a value for which hasValueBytes is true.
void putValue(ByteWriter& out, const Cell& value, VnValueType type);

// Converts exactly the bytes of one value. Returns nullopt if they are not a valid value of the type. A text may point into `bytes`.
std::optional<Cell> takeValue(std::string_view bytes, VnValueType type, ByteOrder order);

}  // namespace vn
