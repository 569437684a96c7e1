#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "platform/draw/style.h"
#include "platform/window/cursor.h"

namespace platform {

class Window;
struct Message;
using WindowProc = Param (*)(Window, unsigned message, Param wParam, Param lParam);

struct WindowClass {
  std::string name{};  // compared without case
  unsigned style = 0;  // CS_DBLCLKS, CS_HREDRAW, CS_VREDRAW, CS_OWNDC
  WindowProc proc = nullptr;
  Cursor cursor = IDC_ARROW;                            // IDC_NONE leaves the pointer alone
  std::optional<Brush> background{};                    // none: nothing is erased
  bool (*keyFilter)(Window, const Message&) = nullptr;  // is shown the keys of all windows inside it first; true: dealt with
};

struct Paint {    // what beginPaint gives; its end ends the painting
  Dc dc;          // clipped to the region
  Region region;  // what is due
  Rect rect;      // the box around it
};

// The record that lParam of WM_GETMINMAXINFO points to. A window may change the limits in it.
struct MinMaxInfo {
  Point reserved{};
  Point maxSize{};
  Point maxPosition{};
  Point minTrackSize{};
  Point maxTrackSize{};
};

struct ScrollInfo {
  int min = 0, max = 0, page = 0, pos = 0;
};

class Window {
 public:
  constexpr Window() = default;                                  // no window
  constexpr explicit Window(Param id) : id_(id) {}               // from a message parameter
  constexpr Param id() const { return id_; }                     // into one
  constexpr explicit operator bool() const { return id_ != 0; }  // names a window, dead or alive
  friend constexpr bool operator==(Window, Window) = default;

  // life, kin, state
  bool isWindow() const;  // alive
  void destroyWindow() const;
  Window getParent() const;              // of a pop-up: the owner given at its creation
  std::vector<Window> children() const;  // in order of creation, without pop-ups; of no window: all top-level ones
  Window getDlgItem(int id) const;       // the child with this id
  const WindowClass& getClass() const;
  Param getWindowLong(int index) const;                    // GWL_…, or extra word 0 to 3
  Param setWindowLong(int index, Param value) const;       // answers the old value
  WindowProc setWindowProc(WindowProc proc) const;         // answers the old one
  Param getProp(std::string_view name) const;              // 0 when there is none
  void setProp(std::string_view name, Param value) const;  // 0 removes it

  // messages
  Param sendMessage(unsigned message, Param wParam = 0, Param lParam = 0) const;  // calls the procedure now
  void postMessage(unsigned message, Param wParam = 0, Param lParam = 0) const;   // queues it
  std::string getWindowText() const;                                              // through WM_GETTEXTLENGTH and WM_GETTEXT
  void setWindowText(std::string_view text) const;                                // through WM_SETTEXT

  // place and state
  Rect getClientRect() const;  // starts at 0, 0
  Rect getWindowRect() const;  // on the screen
  Point clientToScreen(Point) const;
  Point screenToClient(Point) const;
  void moveWindow(int x, int y, int width, int height, bool repaint = true) const;
  void setWindowPos(int x, int y, int width, int height, unsigned flags) const;  // SWP_…; the order of windows never changes
  bool showWindow(int how) const;                                                // SW_…; answers whether it was visible
  bool isWindowVisible() const;                                                  // it and all around it
  bool enableWindow(bool on) const;                                              // answers whether it was disabled
  bool isWindowEnabled() const;

  // painting
  Dc getDc() const;  // to measure, a `Font` is enough
  Paint beginPaint() const;
  void invalidateRect(std::optional<Rect> part = {}, bool erase = true) const;
  void validateRect(std::optional<Rect> part = {}) const;
  void updateWindow() const;  // paints now what is due
  Region getUpdateRgn() const;
  Bitmap picture() const;  // the window with its children as it looks

  // scroll bars: SB_HORZ and SB_VERT of any window, SB_CTL of a "scrollbar" control
  ScrollInfo getScrollInfo(int bar) const;
  void setScrollInfo(int bar, const ScrollInfo&) const;
  int getScrollPos(int bar) const;
  void setScrollPos(int bar, int position) const;
  void showScrollBar(int bar, bool show) const;  // SB_BOTH too

  // focus, mouse, time, caret
  void setFocus() const;
  void setCapture() const;
  void setTimer(int id, unsigned milliseconds) const;
  void killTimer(int id) const;
  void createCaret(int width, int height) const;  // hidden until showCaret
  void showCaret() const;
  void hideCaret() const;

 private:
  Param id_ = 0;
};

struct CreateStruct {  // the same record reaches WM_CREATE in lParam
  std::string className{}, text{};
  unsigned style = 0, exStyle = 0;  // low 16 bits of style: the class's own; WS_CHILD | WS_POPUP: a pop-up that counts among the children
  int x = 0, y = 0, width = 0, height = 0;
  Window parent{};  // owner of a pop-up
  int id = 0;
  Param parameter = 0;  // lpCreateParams
  Param instance = 0;   // GWL_HINSTANCE: only 15.110 and 15.111 look at it
};

void registerClass(const WindowClass&);                    // a second one of the name changes nothing
const WindowClass* getClassInfo(const std::string& name);  // null: there is none
Window createWindow(const CreateStruct&);                  // none when it failed
Param defWindowProc(Window, unsigned message, Param wParam, Param lParam);
int getSystemMetrics(int index);
Window topLevelOf(Window);  // the one on the screen that it stands in, or is

}  // namespace platform
