// Adds the properties that hold a page.
#include <optional>
#include <string>

#include "vantile/html/page.h"
#include "vantile/html/settings.h"
#include "vantile/props/runtimeproperty.h"

namespace vn::html {

namespace {

template <PageKind kind>
PropertyValue getPage(const PropertySubject& subject) {
  return generatePage(subject.vantile, kind).body;
}

PropertyValue getIsEmbedded(const PropertySubject& subject) { return yesOrNo(pageStateOf(subject.vantile).isEmbedded); }

bool setIsEmbedded(const PropertySubject& subject, const std::string& value) {
  const std::optional<bool> isEmbedded = parseYesOrNo(value);
  if (isEmbedded) pageStateOf(subject.vantile).isEmbedded = *isEmbedded;
  return isEmbedded.has_value();
}

constexpr RuntimeProperty pageTable[] = {
    {"data.html", getPage<PageKind::asSettingsSay>},
    {"data.htmltable", getPage<PageKind::table>},
    {.name = "htmlgen.fourglweb", .get = getIsEmbedded, .set = setIsEmbedded, .changesDefinition = false},
};

const RuntimePropertiesRegistration pageProperties(pageTable);

}  // namespace

}  // namespace vn::html
