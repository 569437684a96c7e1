// Adds the properties that hold a page, and the file formats of VNM_SAVEAS for pages.
#include <optional>
#include <string>
#include <string_view>

#include "include/kqvne80.h"
#include "platform/files/file.h"
#include "vantile/html/page.h"
#include "vantile/html/settings.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/rows/saveas.h"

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

bool saveTable(VnInstance& vantile, std::string_view file) {
  const PageText page = generatePage(vantile, PageKind::document);
  platform::FileWriter writer(file);
  writer.write(page.head);
  writer.write(page.body);
  return writer.commit();
}

bool savePage(VnInstance& vantile, std::string_view file) {
  const PageText page = generatePage(vantile, PageKind::asSettingsSay);
  platform::FileWriter writer(file);
  writer.write("<HTML>\n<BODY>\n");
  writer.write(page.head);
  writer.write(page.body);
  writer.write("\n</BODY>\n</HTML>\n");
  return writer.commit();
}

const SaveFormat tableFormat(VNSAVE_HTMLTABLE, saveTable);
const SaveFormat pageFormat(VNSAVE_HTMLPAGE, savePage);

}  // namespace

}  // namespace vn::html
