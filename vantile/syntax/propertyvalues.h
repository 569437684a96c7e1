#pragma once
// Parses and formats the value of a single property, according to the type of its member. The `record` parameter is always the record that
// the property's table describes, even if the member lies in a record inside it.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/property.h"
#include "vantile/syntax/context.h"

namespace vn {

// Parses the value after the "=" and stores it. With a null `record` the value is only checked. On failure the record is unchanged.
bool parseProperty(SyntaxContext& context, const PropertyEntry& property, Record* record);

// Sets a property of a complete Vantile. `valueSyntax` is the value as a definition would give it, including any quotes. Returns false, and
// changes nothing, unless the whole text is valid and all its expressions compile.
bool assignProperty(VnInstance& vantile, const PropertyEntry& property, Record& record, std::string_view valueSyntax);

// Whether a value refers to columns by their numbers in the open Vantile or by those of the written definition; see writtennumbers.h.
enum class ColumnNumbers { running, written };

// Returns the value without quotes and escapes, or nullopt if the property has no value.
std::optional<std::string> formatProperty(const VnInstance& vantile, const PropertyEntry& property, const Record& record,
                                          ColumnNumbers numbers = ColumnNumbers::running);

// Returns the text, without quotes, that a scalar property would have with this value. It is empty if an enumeration has no such value.
std::string formatScalar(const VnInstance& vantile, const PropertyEntry& property, int value);

// Returns whether a definition gives the value as a quoted string.
bool isQuoted(const PropertyEntry& property);

// Returns whether the property is a scalar that has its default value.
bool hasDefaultValue(const PropertyEntry& property, const Record& record);

}  // namespace vn
