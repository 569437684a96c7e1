// The program kqpage. "kqpage NAME" writes the test page to NAME.png and NAME.pdf.
#include <cstdio>
#include <string>

#include "platform/files/file.h"
#include "platform/print/printer.h"
#include "platform/text/codepage.h"
#include "tests/testpage/testpage.h"

namespace {

using platform::CodePage;

constexpr int exitWriteFailed = 1;
constexpr int exitWrongUsage = 2;

bool writePng(const std::string& fileName) {
  platform::Bitmap bitmap(testPageSize.cx, testPageSize.cy);
  platform::Dc dc(bitmap);
  drawTestPage(dc);

  platform::FileWriter file(fileName);
  return file.write(bitmap.toPng()) && file.commit();
}

bool writePdf(const std::string& fileName) {
  const platform::Printer printer{.driver = "PDF", .device = "PDF", .port = fileName};
  const auto dc = printer.createDC({});
  if (dc->startDoc("One page, every device") <= 0) return false;

  drawTestPage(*dc);
  return dc->endPage() > 0 && dc->endDoc() > 0;
}

int reportWriteFailure(const std::string& fileName) {
  std::fprintf(stderr, "%s cannot be written\n", CodePage::active().toUtf8(fileName).c_str());
  return exitWriteFailed;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "kqpage NAME: writes the test page to NAME.png and NAME.pdf\n");
    return exitWrongUsage;
  }

  const std::string name = CodePage::active().fromUtf8(argv[1]);
  if (!writePng(name + ".png")) return reportWriteFailure(name + ".png");
  if (!writePdf(name + ".pdf")) return reportWriteFailure(name + ".pdf");
  return 0;
}
