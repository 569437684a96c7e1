#pragma once
// Opens a definition in a focused window for a test, with a TestOwner that receives the notifications and a Person who types and clicks.
//
// All helpers except vantile() go through the exported interface, so they are safe to call after the window has been destroyed. Like that
// interface, they count rows and columns from 1.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "include/kqvne80.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/geometry.h"
#include "platform/window/messages.h"
#include "platform/window/testing/person.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/testing/testowner.h"

namespace vn {

// Returns whether the pictures look the same. The gray of a thin line on scaled paper is rounded differently if only a part of the line is
// painted, so each component of a color may differ by 1.
inline bool haveSamePixels(const platform::Bitmap& first, const platform::Bitmap& second) {
  const auto areAlike = [](std::uint32_t one, std::uint32_t other) {
    constexpr int shifts[] = {0, 8, 16, 24};
    return one == other ||
           std::ranges::all_of(shifts, [&](int shift) { return std::abs(int(one >> shift & 0xFF) - int(other >> shift & 0xFF)) <= 1; });
  };
  const Size size = first.size();
  return size == second.size() && std::equal(first.pixels(), first.pixels() + size.cx * size.cy, second.pixels(), areAlike);
}

// Moves the focus to a new window, which stands for the rest of the application.
inline void focusOtherWindow() {
  platform::createWindow({.className = "static", .style = platform::WS_VISIBLE | platform::WS_POPUP, .x = 990, .width = 9, .height = 9})
      .setFocus();
}

struct WindowFixture {
  // `style` holds VnWindowStyle bits. The window is a pop-up unless it has a parent. Throws std::invalid_argument if the definition does
  // not compile. The owner's log starts empty.
  explicit WindowFixture(std::string_view definition, Size size = {400, 200}, unsigned style = 0, vm::HostContext* host = nullptr,
                         Window parent = {})
      : WindowFixture(compile(definition, host), size, style, parent) {}

  // Takes over a definition that has been loaded.
  explicit WindowFixture(VnVantile* definition, Size size = {400, 200}, unsigned style = 0, Window parent = {}) {
    if (!definition) throw std::invalid_argument("There is no definition.");

    style |= platform::WS_VISIBLE | (parent ? platform::WS_CHILD : platform::WS_POPUP);
    window = Window(vnCreateWindow(0, "", style, 0, 0, size.cx, size.cy, parent.id(), 0, 0, definition));
    setOwner(vantile(), owner);
    window.setFocus();
    settle();
    owner->takeLog();
  }

  // Closing the window causes notifications. The handlers must not run then, because the variables that they refer to may be gone.
  ~WindowFixture() { owner->removeHandlers(); }

  bool isOpen() const { return window.isWindow(); }

  // The window must be open.
  VnInstance& vantile() const { return *instanceOf(window); }

  Param send(unsigned message, Param wParam = 0, Param lParam = 0) const { return window.sendMessage(message, wParam, lParam); }

  // Returns whether all statements succeeded.
  bool modify(const std::string& statements) const { return vnModify(window.id(), statements.c_str()) == 0; }

  std::string describe(const std::string& requests) const { return takeString(vnDescribe(window.id(), requests.c_str())); }

  // Dispatches the waiting messages, including WM_PAINT. The Person does this by itself after each key and click.
  void settle() { person.wait(0); }

  // Returns the current row and the name of the current column, for example "2 price". A missing column appears as "-".
  std::string currentCellName() const {
    const Param name = send(VNM_GETCOLUMN, /*wantsName=*/1);
    return std::to_string(send(VNM_GETROW)) + " " + (name ? takeString(reinterpret_cast<char*>(name)) : "-");
  }

  // Returns an item as a string, or "null".
  std::string item(int row, int column) const {
    char text[256] = "";
    return vnGetItemString(window.id(), row, column, text, sizeof text, VNB_PRIMARY, 0) == VNE_NULLITEM ? "null" : text;
  }

  Window editWindow() const { return Window(send(VNM_GETEDITWINDOW)); }
  std::string editText() const { return editWindow().getWindowText(); }

  // Returns the open drop-down list, or a null window.
  Window listWindow() const {
    for (const Window popup : Window().children()) {
      const bool isList = popup.getClass().name == "listbox" || popup.sendMessage(VNM_ISDROPDOWNCHILD);
      if (popup.getParent() == window && isList && popup.isWindowVisible()) return popup;
    }
    return {};
  }

  // Returns where the edit window or the list is, in the client coordinates of the Vantile.
  Rect rectOf(Window control) const {
    const Point origin = window.clientToScreen({0, 0});
    return control.getWindowRect().offsetRect(-origin.x, -origin.y);
  }

  // Returns whether the window looks exactly as it does after being repainted from scratch. If not, some change has failed to invalidate
  // the area that it affects.
  bool matchesFreshPainting() {
    settle();
    const platform::Bitmap shown = window.picture();
    window.invalidateRect();
    for (const Window child : window.children()) child.invalidateRect();
    settle();
    return haveSamePixels(shown, window.picture());
  }

  // The Person is the first member so that it is destroyed last; its destructor destroys all windows.
  platform::Person person;
  std::shared_ptr<TestOwner> owner = std::make_shared<TestOwner>();
  Window window;

 private:
  static VnVantile* compile(std::string_view definition, vm::HostContext* host) {
    CompileResult compiled = compileSyntax(definition, host);
    if (!compiled.vantile) throw std::invalid_argument(compiled.error);
    return reinterpret_cast<VnVantile*>(compiled.vantile.release());
  }

  static std::string takeString(char* allocated) {
    const std::string text = allocated ? allocated : "";
    vnStgFree(0, allocated);
    return text;
  }
};

}  // namespace vn
