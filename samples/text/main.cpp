// kqtext writes a newsletter with the text engine, and shows it in a window in which you can go on writing.
//
//   kqtext             shows the text
//   kqtext --preview   shows the print preview
//
// Without a screen it writes newsletter.png and newsletter.pdf into the current folder.
#include <cstdio>
#include <string_view>

#include "include/kqvm80.h"
#include "platform/files/library.h"
#include "samples/text/newsletter.h"

using namespace richtext;

namespace {

platform::WindowProc frameProc = nullptr;

// The engine leaves it to its parent what a double click does.
Param selectWordOnDoubleClick(Window frame, unsigned message, Param wParam, Param lParam) {
  const bool isDoubleClick = message == platform::WM_COMMAND && Notification(platform::hiWord(wParam)) == Notification::textDoubleClicked;
  return isDoubleClick ? send(Window(lParam), msg::selectWord) : frameProc(frame, message, wParam, lParam);
}

bool printToFile(Window window, const char* file) {
  const PrinterChoice toFile{.printer = {.driver = "PDF", .device = "PDF", .port = file}};
  PrintRequest request{.name = "Newsletter"};
  return send(window, msg::choosePrinter, &toFile) && send(window, msg::print, printJob, &request);
}

}  // namespace

int main(int count, char** arguments) {
  const bool showsPreview = count == 2 && std::string_view(arguments[1]) == "--preview";
  if (count > 1 && !showsPreview) {
    std::fputs("Usage: kqtext [--preview]\n", stderr);
    return 2;
  }

  const bool hasScreen = vmStart();
  const Window frame(vmFrame("Newsletter", 700, 640));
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
  writeNewsletter(window);
  window.setFocus();
  if (showsPreview) send(window, msg::togglePreview);
  if (hasScreen) return vmRun();

  const bool written = vmSavePicture(window.id(), "newsletter.png") && printToFile(window, "newsletter.pdf");
  std::puts(written ? "Wrote newsletter.png and newsletter.pdf." : "newsletter.png or newsletter.pdf cannot be written.");
  return written ? 0 : 1;
}
