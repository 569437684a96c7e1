#pragma once
// Finds the property that a request or a statement names, such as "vantile.header[2].height", "salary.font.face" or "#3.dbname".

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/tokenizer.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

// Exactly one of `runtime` and `entry` is set. The pointers into the Vantile are valid only until foreign code runs.
struct ResolvedProperty {
  PropertySubject subject;
  const RuntimeProperty* runtime = nullptr;

  // A keyword of the definition, and the record that its table describes. The record is null for a table property without a table.
  const PropertyEntry* entry = nullptr;
  Record* record = nullptr;
};

// Parses the name of a property. Returns nullopt if there is no such object, or if it has no such property.
std::optional<ResolvedProperty> takeProperty(Tokenizer& tokens, VnInstance& vantile);

// Returns the table column with this name in any letter case, or null.
VnColumn* columnNamed(VnInstance& vantile, std::string_view name);

// These return what the "attributes" property lists: keywords in lower case and in alphabetical order. Pass null for a column that no
// object displays.
std::vector<std::string> vantileKeywords();
std::vector<std::string> keywordsOf(const VnObject* object);

}  // namespace vn
