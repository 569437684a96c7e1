#include "vantile/html/savepage.h"

#include "platform/files/file.h"
#include "vantile/html/page.h"

namespace vn::html {

bool saveTablePage(VnInstance& vantile, std::string_view file) {
  const PageText page = generatePage(vantile, PageKind::document);
  platform::FileWriter writer(file);
  writer.write(page.head);
  writer.write(page.body);
  return writer.commit();
}

bool saveWholePage(VnInstance& vantile, std::string_view file) {
  const PageText page = generatePage(vantile, PageKind::asSettingsSay);
  platform::FileWriter writer(file);
  writer.write("<HTML>\n<BODY>\n");
  writer.write(page.head);
  writer.write(page.body);
  writer.write("\n</BODY>\n</HTML>\n");
  return writer.commit();
}

}  // namespace vn::html
