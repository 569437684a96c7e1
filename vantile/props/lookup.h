#pragma once
// Which property a request or a statement names.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/tokenizer.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

struct ResolvedProperty {
  PropertySubject subject;
  const RuntimeProperty* running = nullptr;
  const PropertyTable::Entry* property = nullptr;  // or else a keyword of the definition,
  Record* record = nullptr;                        // of this record; null: there is none yet
};
std::optional<ResolvedProperty> takeProperty(Tokenizer& in, VnInstance& vantile);  // nothing: there is no such object or property
std::optional<int> takeIndex(Tokenizer& in);                                       // "(3)"; 0 when none is given

std::string bandName(const VnInstance& vantile, const VnBand& band);  // "header[2]", "trailer.1"
VnColumn* columnNamed(VnInstance& vantile, std::string_view name);

// As "attributes" lists them; of no object: those of a column.
std::vector<std::string> vantileKeywords(), keywordsOf(const VnObject*object);

}  // namespace vn
