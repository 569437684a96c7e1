// kqtext shows a file, or a newsletter that it writes with the text engine, in a window in which you can go on writing.
//
//   kqtext [FILE]             shows the text; FILE is RTF (.rtf), a native document (.svd) or plain text
//   kqtext --preview [FILE]   shows the print preview
//
// Without a screen it writes a picture and a PDF into the current folder, such as offer.png and offer.pdf for offer.rtf.
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

#include "include/kqvm80.h"
#include "mbcs/mbcs.h"
#include "platform/files/library.h"
#include "platform/text/codepage.h"
#include "samples/text/newsletter.h"

using namespace richtext;

namespace {

platform::WindowProc frameProc = nullptr;

// The engine leaves it to its parent what a double click does.
Param selectWordOnDoubleClick(Window frame, unsigned message, Param wParam, Param lParam) {
  const bool isDoubleClick = message == platform::WM_COMMAND && Notification(platform::hiWord(wParam)) == Notification::textDoubleClicked;
  return isDoubleClick ? send(Window(lParam), msg::selectWord) : frameProc(frame, message, wParam, lParam);
}

// The engine takes names in the active code page.
bool openFile(Window window, const std::filesystem::path& file) {
  const std::string name = platform::CodePage::active().fromUtf8(file.string());
  const std::string extension = mbcs::lower(file.extension().string());
  if (extension == ".svd") return send(window, msg::openNative, 0, name.c_str());
  return send(window, extension == ".rtf" ? msg::openRtf : msg::openText, name.c_str());
}

enum class Printed { whole, cutOff, notAtAll };

Printed printToFile(Window window, const std::string& title, const std::string& file) {
  const PrinterChoice toFile{.printer = {.driver = "PDF", .device = "PDF", .port = file}};
  PrintRequest request{.name = title.c_str()};
  if (send(window, msg::choosePrinter, &toFile) && send(window, msg::print, printJob, &request)) return Printed::whole;
  return request.isIncomplete ? Printed::cutOff : Printed::notAtAll;
}

}  // namespace

int main(int count, char** arguments) try {
  const bool showsPreview = count > 1 && std::string_view(arguments[1]) == "--preview";
  const int fileIndex = showsPreview ? 2 : 1;
  const char* const file = count > fileIndex ? arguments[fileIndex] : nullptr;
  if (count > fileIndex + 1 || (file && *file == '-')) {
    std::fputs("Usage: kqtext [--preview] [FILE]\n", stderr);
    return 2;
  }

  const bool hasScreen = vmStart();
  const std::string title = platform::CodePage::active().fromUtf8(std::filesystem::path(file ? file : "newsletter").stem().string());
  const Window frame(vmFrame(title.c_str(), 700, 640));
  const Window window = platform::Library::loadLibrary("kqrtc80")
                            ? platform::createWindow({.className = engineClass,
                                                      .style = platform::WS_CHILD | platform::WS_VISIBLE | platform::WS_VSCROLL |
                                                               platform::WS_HSCROLL | keepsUndo | hasPanes,
                                                      .width = frame.getClientRect().width(),
                                                      .height = frame.getClientRect().height(),
                                                      .parent = frame})
                            : Window();
  if (!window) {
    std::fputs("kqtext: The library kqrtc80 cannot be loaded.\n", stderr);
    return 1;
  }

  const platform::Cursor textCursor = platform::IDC_IBEAM;
  frameProc = frame.setWindowProc(selectWordOnDoubleClick);
  send(window, msg::setCursor, &textCursor);
  send(window, msg::setOrigin, true, {24, 12});
  send(window, msg::setMarkCharacter, ' ');
  if (!file) writeNewsletter(window);
  if (file && !openFile(window, file)) {
    std::fprintf(stderr, "kqtext: %s cannot be read, or is not of the format that its name says.\n", file);
    return 1;
  }
  window.setFocus();
  if (showsPreview) send(window, msg::togglePreview);
  if (hasScreen) return vmRun();

  const bool hasPicture = vmSavePicture(window.id(), (title + ".png").c_str());
  const Printed printed = hasPicture ? printToFile(window, title, title + ".pdf") : Printed::notAtAll;
  const bool written = printed != Printed::notAtAll;
  const std::string stem = platform::CodePage::active().toUtf8(title);
  std::printf(written ? "Wrote %s.png and %s.pdf.\n" : "%s.png or %s.pdf cannot be written.\n", stem.c_str(), stem.c_str());
  if (printed == Printed::cutOff) std::puts("A part of the document lies beyond the edge of the paper.");
  return written ? 0 : 1;
} catch (const std::runtime_error& error) {
  // Something is missing on this computer, such as the fonts.
  std::fprintf(stderr, "kqtext: %s\n", error.what());
  return 1;
}
