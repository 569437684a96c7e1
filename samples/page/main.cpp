// kqpage NAME: writes the sample page as NAME.png and NAME.pdf.
#include <cstdio>

#include "platform/files/file.h"
#include "platform/print/printer.h"
#include "platform/text/codepage.h"
#include "samples/page/page.h"

using namespace platform;

namespace {

bool writePicture(const std::string& name) {
  Bitmap picture(samplePageSize.cx, samplePageSize.cy);
  Dc dc(picture);
  drawSamplePage(dc);
  FileWriter file(name);
  file.write(picture.toPng());
  return file.commit();
}

bool print(const std::string& name) {
  const Printer printer{.driver = "PDF", .device = "PDF", .port = name};
  const auto dc = printer.createDC({});
  if (dc->startDoc("One page, every device") <= 0) return false;
  drawSamplePage(*dc);
  return dc->endPage() > 0 && dc->endDoc() > 0;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) {
    fprintf(stderr, "kqpage NAME: writes the sample page as NAME.png and NAME.pdf\n");
    return 2;
  }
  const std::string name = CodePage::active().fromUtf8(arguments[1]), picture = name + ".png", paper = name + ".pdf";
  const std::string* const failed = !writePicture(picture) ? &picture : !print(paper) ? &paper : nullptr;
  if (failed) fprintf(stderr, "%s cannot be written\n", CodePage::active().toUtf8(*failed).c_str());
  return failed ? 1 : 0;
}
