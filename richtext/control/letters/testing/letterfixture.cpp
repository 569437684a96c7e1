#include "richtext/control/letters/testing/letterfixture.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <utility>

namespace richtext::control {

using namespace platform;

namespace {

VnVantile* compile(const std::string& definition) {
  VnVantile* const vantile = vnCompile(definition.c_str(), nullptr, nullptr, 0);
  EXPECT_TRUE(vantile) << definition;
  return vantile;
}

}  // namespace

std::string rtfField(const std::string& name) { return R"({\field{\*\fldinst )" + name + R"(}{\fldrslt ??}})"; }

std::string outputOf(const std::string& command) {
  std::FILE* const pipe = popen(command.c_str(), "r");
  std::string output;
  for (int byte = std::fgetc(pipe); byte != EOF; byte = std::fgetc(pipe)) output += char(byte);
  pclose(pipe);
  return output;
}

Window LetterFixture::createVantile(const std::string& definition) { return createWindowOf(compile(definition)); }

Window LetterFixture::createWindowOf(VnVantile* vantile) const {
  return Window(vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE | VNS_VSCROLL, 0, 0, 600, 300, letterFrame.id(), 1, 0, vantile));
}

void LetterFixture::openLetter(const std::string& definition) { openLetter(compile(definition)); }

void LetterFixture::openLetter(VnVantile* vantile) {
  letter.destroyWindow();
  letter = createWindowOf(vantile);
  modify("vantile.print.filename='" + pdfPath + "'");
  letter.setFocus();
}

std::string LetterFixture::callMethod(Window vantile, VmFunction method, const std::vector<Argument>& arguments) {
  const vm::HostObject control = std::exchange(object, vm::HostObject{VMO_VANTILE});
  object.window = vantile.id();
  const std::string result = call(method, arguments);
  object = control;
  return result;
}

Argument LetterFixture::takeBlob(Window vantile, VmFunction method) {
  Argument blob("");
  blob.type = vm::HostType::blob;
  callMethod(vantile, method, {blob});
  blob.value = lastCall.arguments.at(0).value;
  return blob;
}

std::string LetterFixture::printed() const {
  if (!std::filesystem::exists(pdfPath)) return "no file";

  std::string pages = outputOf("pdftotext -raw " + pdfPath + " -");
  for (std::size_t end = pages.find("\n\f"); end != pages.npos; end = pages.find("\n\f")) pages.erase(end, 1);
  std::ranges::replace(pages, '\n', '/');
  std::ranges::replace(pages, '\f', '|');
  std::filesystem::remove(pdfPath);
  return pages;
}

}  // namespace richtext::control
