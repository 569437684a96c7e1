#pragma once
// How the value of every property is read and shown, by the type of its member. A record is always that of the statement; the property
// knows the way to the one inside that has the member.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/tokenizer.h"
#include "vantile/expr/attributepool.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

struct SyntaxContext {
  vm::Tokenizer& in;
  VnInstance& vantile;
  AttributePool& values;
  bool whole = true;               // a whole definition; false: one statement for a running Vantile
  std::function<bool()> accept{};  // asked between reading a value and storing it
  int index = 0;                   // which text of a list is set: crosstabdata(2)=
};
bool parseProperty(SyntaxContext& from, const PropertyTable::Entry& property, Record* record);  // null: read and dropped

// Without quotes; nothing: it has none.
std::optional<std::string> formatProperty(const VnInstance& vantile, const PropertyTable::Entry& property, const Record& record);
bool isQuoted(const PropertyTable::Entry& property);
bool hasDefaultValue(const PropertyTable::Entry& property, const Record& record);  // a number, switch or choice that has its default value

// As a text stands between double quotes: a tilde before each mark.
std::string escapeWithTildes(std::string_view text, std::string_view marks = "\"\\~");

}  // namespace vn
