// The exported functions that let a program without a user interface of its own show windows and write files.
#include <algorithm>
#include <cstdio>
#include <map>
#include <string>
#include <string_view>

#include "hostapi/formats/localesettings.h"
#include "include/kqvm80.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/files/file.h"
#include "platform/print/printport.h"
#include "platform/screen/screen.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/typeahead.h"

namespace {

using platform::Param;
using platform::Window;

constexpr const char* frameClass = "kqframe80";

// A frame posts this message to itself when it is created. It arrives once the program has added the child window.
constexpr unsigned adoptChildMessage = platform::WM_USER;

// What the program has set for a frame. Each function receives its own context.
struct FrameHandlers {
  int (*mayClose)(void* context) = nullptr;
  void* closeContext = nullptr;
  void (*placeChildren)(void* context, int width, int height) = nullptr;
  void* resizeContext = nullptr;
};
std::map<Param, FrameHandlers> handlersByFrame;

void arrangeChildren(Window frame) {
  const platform::Rect area = frame.getClientRect();
  const FrameHandlers handlers = handlersByFrame[frame.id()];
  if (handlers.placeChildren) return handlers.placeChildren(handlers.resizeContext, area.width(), area.height());

  const auto children = frame.children();
  if (!children.empty()) children[0].moveWindow(0, 0, area.width(), area.height());
}

void focusFirstChild(Window frame) {
  const auto children = frame.children();
  const auto takesFocus = [](Window child) { return child.isWindowVisible() && child.isWindowEnabled(); };
  if (const auto child = std::ranges::find_if(children, takesFocus); child != children.end()) child->setFocus();
}

bool isLastFrame(Window closing) {
  const auto isOtherFrame = [&](Window window) { return window != closing && window.getClass().name == frameClass; };
  return std::ranges::none_of(Window().children(), isOtherFrame);
}

bool mayClose(Window frame) {
  const FrameHandlers handlers = handlersByFrame[frame.id()];
  return !handlers.mayClose || handlers.mayClose(handlers.closeContext);
}

Param frameProc(Window frame, unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case platform::WM_CREATE:
      frame.postMessage(adoptChildMessage);
      return 0;
    case adoptChildMessage:
      arrangeChildren(frame);
      if (platform::getFocus() == frame) focusFirstChild(frame);
      return 0;
    case platform::WM_SIZE:
      arrangeChildren(frame);
      return 0;
    case platform::WM_SETFOCUS:
      focusFirstChild(frame);
      return 0;
    case platform::WM_CLOSE:
      if (mayClose(frame)) frame.destroyWindow();
      return 0;
    case platform::WM_DESTROY:
      handlersByFrame.erase(frame.id());
      if (isLastFrame(frame)) platform::postQuitMessage();
      return 0;
    default:
      return platform::defWindowProc(frame, message, wParam, lParam);
  }
}

bool takesTypedInput(Window control) {
  const std::string& className = control.getClass().name;
  if (className == "edit") return !(control.getWindowLong(platform::GWL_STYLE) & platform::ES_READONLY);
  return className != "static" && className != "button" && (control.getWindowLong(platform::GWL_STYLE) & platform::WS_TABSTOP);
}

// Without a screen no user can close a message box, so its text goes to standard error and it is closed at once. The labels of a dialog
// that asks for input would tell nothing there.
void logAndCloseBox(Window box) {
  const auto& codePage = platform::CodePage::active();
  std::string text = codePage.toUtf8(box.getWindowText());
  if (std::ranges::any_of(box.children(), takesTypedInput)) {
    text += ": cancelled, because there is no screen to ask on";
  } else {
    for (const Window child : box.children()) {
      if (child.getClass().name == "static") text += ": " + codePage.toUtf8(child.getWindowText());
    }
  }
  fprintf(stderr, "%s\n", text.c_str());

  box.sendMessage(platform::WM_CLOSE);
  platform::endModal(box, -1);
}

unsigned messageBoxStyle(int kind) {
  if (kind == VM_BOX_QUESTION) return platform::MB_YESNOCANCEL | platform::MB_ICONQUESTION;
  return kind == VM_BOX_ERROR ? platform::MB_ICONEXCLAMATION : platform::MB_OK;
}

}  // namespace

int vmStart() {
  vm::activateUsersCodePage();
  platform::registerControls();
  platform::registerClass({.name = frameClass, .proc = frameProc, .background = platform::Brush(0xFFFFFF)});

  const bool hasScreen = platform::openScreen();
  if (!hasScreen) platform::setModalHandler(logAndCloseBox);
  return hasScreen;
}

intptr_t vmFrame(const char* title, int width, int height) {
  // The program goes on if it opens its next window after the last one has been closed.
  platform::cancelQuitMessage();
  const Window frame = platform::createWindow({.className = frameClass,
                                               .text = title ? title : "",
                                               .style = platform::WS_CAPTION | platform::WS_THICKFRAME | platform::WS_VISIBLE,
                                               .width = width,
                                               .height = height});
  return frame.id();
}

void vmChangeFrame(intptr_t frame, const char* title, int width, int height) {
  Window(frame).setWindowText(title ? title : "");
  Window(frame).setWindowPos(0, 0, width, height, platform::SWP_NOMOVE);
}

void vmSetCloseHandler(intptr_t frame, int (*mayClose)(void* context), void* context) {
  if (!Window(frame).isWindow()) return;
  FrameHandlers& handlers = handlersByFrame[frame];
  handlers.mayClose = mayClose;
  handlers.closeContext = context;
}

void vmSetResizeHandler(intptr_t frame, void (*placeChildren)(void* context, int width, int height), void* context) {
  if (!Window(frame).isWindow()) return;
  FrameHandlers& handlers = handlersByFrame[frame];
  handlers.placeChildren = placeChildren;
  handlers.resizeContext = context;
  arrangeChildren(Window(frame));
}

void vmMoveWindow(intptr_t window, int x, int y, int width, int height) { Window(window).moveWindow(x, y, width, height); }

void vmShowWindow(intptr_t window, int visible) { Window(window).showWindow(visible ? platform::SW_SHOW : platform::SW_HIDE); }

void vmFocusWindow(intptr_t window) { Window(window).setFocus(); }

void vmDestroyWindow(intptr_t window) { Window(window).destroyWindow(); }

int vmMessageBox(intptr_t owner, const char* text, const char* title, int kind) {
  static_assert(VM_BUTTON_OK == platform::IDOK && VM_BUTTON_CANCEL == platform::IDCANCEL);
  static_assert(VM_BUTTON_YES == platform::IDYES && VM_BUTTON_NO == platform::IDNO);
  return platform::messageBox(Window(owner), text ? text : "", title ? title : "", messageBoxStyle(kind));
}

int vmRun() { return platform::runMessages(); }

void vmQuit() { platform::requestQuit(); }

intptr_t vmSend(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return Window(window).sendMessage(message, wParam, lParam);
}

int vmWriteFile(const char* file, const void* bytes, size_t size) {
  if (!file || (size > 0 && !bytes)) return 0;
  platform::FileWriter writer(file);
  const std::string_view content = size > 0 ? std::string_view(static_cast<const char*>(bytes), size) : "";
  return writer.write(content) && writer.commit();
}

int vmSavePicture(intptr_t window, const char* file) {
  // Pending paint messages must be handled first. One of the messages may destroy the window. The program may show something only for the
  // picture, such as the print preview, so what somebody is typing waits for the window as the program leaves it.
  platform::pumpMessagesExceptInput();
  if (!Window(window).isWindow()) return 0;

  const std::string png = Window(window).picture().toPng();
  return vmWriteFile(file, png.data(), png.size());
}

const char* vmLastPrintedFile() { return platform::lastPrintedFile().c_str(); }
