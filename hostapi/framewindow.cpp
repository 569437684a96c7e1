// The windows of a program that has none of its own.
#include <cstdio>

#include "include/kqvm80.h"
#include "platform/controls/controls.h"
#include "platform/files/file.h"
#include "platform/files/profile.h"
#include "platform/screen/screen.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"

namespace {

using platform::Param;
using platform::Window;

constexpr const char* frameClass = "kqframe80";
constexpr unsigned fillFrame = platform::WM_USER;

void fill(Window frame) {
  const auto children = frame.children();
  const platform::Rect area = frame.getClientRect();
  if (!children.empty()) children[0].moveWindow(0, 0, area.width(), area.height());
}

bool isLastFrame(Window closing) {
  const auto windows = Window().children();
  return std::none_of(windows.begin(), windows.end(),
                      [&](Window window) { return window != closing && window.getClass().name == frameClass; });
}

Param frameProc(Window frame, unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case platform::WM_CREATE:
      frame.postMessage(fillFrame);  // its child is made next
      return 0;
    case platform::WM_SIZE:
      fill(frame);
      return 0;
    case fillFrame:
      fill(frame);
      if (platform::getFocus() != frame) return 0;
      [[fallthrough]];
    case platform::WM_SETFOCUS:
      if (const auto children = frame.children(); !children.empty()) children[0].setFocus();
      return 0;
    case platform::WM_DESTROY:
      if (isLastFrame(frame)) platform::postQuitMessage();
      return 0;
    default:
      return platform::defWindowProc(frame, message, wParam, lParam);
  }
}

// Nobody is there to answer: what a box says is written down, and it closes as by its close box.
void answerAlone(Window box) {
  const auto& page = platform::CodePage::active();
  std::string text = page.toUtf8(box.getWindowText());
  for (const Window part : box.children()) {
    if (part.getClass().name == "static") text += ": " + page.toUtf8(part.getWindowText());
  }
  fprintf(stderr, "%s\n", text.c_str());
  box.sendMessage(platform::WM_CLOSE);
  platform::endModal(box, -1);
}

}  // namespace

int vmStart() {
  platform::CodePage::setActive(platform::getProfileInt("intl", "iCodePage", 1252));
  platform::registerControls();
  platform::registerClass({.name = frameClass, .proc = frameProc, .background = platform::Brush(0xFFFFFF)});
  const bool hasScreen = platform::openScreen();
  if (!hasScreen) platform::setModalHandler(answerAlone);
  return hasScreen;
}

intptr_t vmFrame(const char* title, int width, int height) {
  return platform::createWindow({.className = frameClass,
                                 .text = title ? title : "",
                                 .style = platform::WS_CAPTION | platform::WS_THICKFRAME | platform::WS_VISIBLE,
                                 .width = width,
                                 .height = height})
      .id();
}

int vmRun() { return platform::runMessages(); }

intptr_t vmSend(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return Window(window).sendMessage(message, wParam, lParam);
}

int vmSavePicture(intptr_t window, const char* file) {
  if (!file) return 0;
  platform::pumpMessages();  // what is still to be painted
  if (!Window(window).isWindow()) return 0;
  platform::FileWriter writer(file);
  return writer.write(Window(window).picture().toPng()) && writer.commit();
}
