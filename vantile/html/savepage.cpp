#include "vantile/html/savepage.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "platform/files/file.h"
#include "platform/text/codepage.h"
#include "vantile/html/page.h"

namespace vn::html {
namespace {

// Names the code page of the file, which other programs would have to guess.
std::string encodingElement() {
  constexpr std::pair<int, const char*> asianNames[] = {{932, "Shift_JIS"}, {936, "GBK"}, {949, "EUC-KR"}, {950, "Big5"}};
  const int number = platform::CodePage::active().number();
  const auto asian = std::ranges::find(asianNames, number, &std::pair<int, const char*>::first);
  const std::string name = asian == std::end(asianNames) ? "windows-" + std::to_string(number) : asian->second;
  return "<META CHARSET=\"" + name + "\">\r\n";
}

}  // namespace

bool saveTablePage(VnInstance& vantile, std::string_view file) {
  const PageText page = generatePage(vantile, PageKind::document);
  platform::FileWriter writer(file);
  writer.write(encodingElement());
  writer.write(page.head);
  writer.write(page.body);
  return writer.commit();
}

bool saveWholePage(VnInstance& vantile, std::string_view file) {
  const PageText page = generatePage(vantile, PageKind::asSettingsSay);
  platform::FileWriter writer(file);
  writer.write(encodingElement());
  writer.write("<HTML>\n<BODY>\n");
  writer.write(page.head);
  writer.write(page.body);
  writer.write("\n</BODY>\n</HTML>\n");
  return writer.commit();
}

}  // namespace vn::html
