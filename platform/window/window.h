#pragma once
// Windows, with the model and the names that Windows programs know: a window belongs to a class, whose procedure handles its messages.
// Register a class, create windows of it, and run the message loop of queue.h.
//
// Each top-level window has a bitmap, into which it and its children draw. A screen only shows these bitmaps, so everything works the same
// without a screen. All windows belong to one thread.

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

// A window procedure passes the messages that it does not handle to defWindowProc. It must not let an exception escape.
using WindowProc = Param (*)(Window window, unsigned message, Param wParam, Param lParam);

struct WindowClass {
  // Class names are compared without regard to case.
  std::string name{};

  // CS_DBLCLKS enables double-click messages. CS_HREDRAW and CS_VREDRAW repaint the whole window when its width or height changes.
  // With CS_OWNDC, each Dc of a window starts with the font and colors that the previous Dc left.
  unsigned style = 0;

  WindowProc proc = nullptr;

  // The cursor over the client area. IDC_NONE leaves the cursor as it is.
  Cursor cursor = IDC_ARROW;

  // The brush that erases the background. Without a brush, nothing is erased.
  std::optional<Brush> background{};

  // If this is set, it sees the keyboard messages for a window of this class and for all its descendants before they are delivered.
  // It returns true to consume the message.
  bool (*keyFilter)(Window window, const Message& message) = nullptr;
};

// The result of beginPaint. There is no endPaint; painting ends when this object is destroyed.
struct Paint {
  // The Dc is clipped to `region`.
  Dc dc;

  // The pixels to be painted, and their bounding rectangle.
  Region region;
  Rect rect;
};

// The record that lParam of WM_GETMINMAXINFO points to. A window may change the limits in it.
struct MinMaxInfo {
  Point reserved{};
  Point maxSize{};
  Point maxPosition{};
  Point minTrackSize{};
  Point maxTrackSize{};
};

// The state of a scroll bar. `page` is the size of the visible part, so `pos` ranges from `min` to `max - page + 1`.
struct ScrollInfo {
  int min = 0;
  int max = 0;
  int page = 0;
  int pos = 0;
};

// The handle of a window: a small value that can be copied freely. Its id is never reused for another window.
//
// Any function that sends a message may end with the window destroyed. Operations on a destroyed window, or on the default-constructed
// "no window", do nothing and return 0, false or an empty value. A caller therefore checks isWindow only before it uses state of its own.
class Window {
 public:
  constexpr Window() = default;

  // These convert a handle from and to a message parameter.
  constexpr explicit Window(Param id) : id_(id) {}
  constexpr Param id() const { return id_; }

  // Returns false only for "no window". The handle of a destroyed window is still true; see isWindow.
  constexpr explicit operator bool() const { return id_ != 0; }
  friend constexpr bool operator==(Window, Window) = default;

  // ---- Lifetime and hierarchy

  // Returns whether the window exists. That is so until it has handled WM_NCDESTROY.
  bool isWindow() const;

  // Hides the window and destroys it with its pop-ups and children. WM_DESTROY goes to a parent before its children, WM_NCDESTROY after.
  void destroyWindow() const;

  // Returns the parent of a child window, or the owner of a pop-up.
  Window getParent() const;

  // Returns the children in order of creation; owned pop-ups are not among them. `Window().children()` returns all top-level windows.
  std::vector<Window> children() const;

  // Returns the first child with this control id, or no window.
  Window getDlgItem(int id) const;

  // ---- Attributes

  // A destroyed window has a class with an empty name.
  const WindowClass& getClass() const;

  // `index` is a GWL_ constant, or 0 to 3 for one of four extra words that the class may use. The setter returns the previous value.
  // A change of the border or scroll bar styles takes effect with setWindowPos and SWP_FRAMECHANGED.
  Param getWindowLong(int index) const;
  Param setWindowLong(int index, Param value) const;

  // Replaces the procedure of this one window, which is called subclassing. Returns the previous procedure.
  WindowProc setWindowProc(WindowProc proc) const;

  // Properties attach named values to a window. A missing property reads as 0, and setting 0 removes a property.
  Param getProp(std::string_view name) const;
  void setProp(std::string_view name, Param value) const;

  // ---- Messages

  // Calls the window procedure at once and returns its result.
  Param sendMessage(unsigned message, Param wParam = 0, Param lParam = 0) const;

  // Adds the message to the queue, from which the message loop delivers it later.
  void postMessage(unsigned message, Param wParam = 0, Param lParam = 0) const;

  // These send WM_GETTEXT and WM_SETTEXT, so they also work on controls that store their text themselves.
  std::string getWindowText() const;
  void setWindowText(std::string_view text) const;

  // ---- Position and state

  // The client area is the window without its border and scroll bars. Its top left corner is always (0, 0).
  Rect getClientRect() const;

  // Returns the whole window in screen coordinates.
  Rect getWindowRect() const;

  Point clientToScreen(Point point) const;
  Point screenToClient(Point point) const;

  // These move and resize the window, and send WM_MOVE and WM_SIZE for what changed. A child is positioned in its parent's client area,
  // any other window on the screen. `flags` are SWP_ flags; the stacking order never changes.
  void moveWindow(int x, int y, int width, int height, bool repaint = true) const;
  void setWindowPos(int x, int y, int width, int height, unsigned flags) const;

  // `command` is an SW_ constant. Returns whether the window had WS_VISIBLE before.
  bool showWindow(int command) const;

  // Returns whether the window and all its ancestors are shown.
  bool isWindowVisible() const;

  // A disabled window receives no input and cannot have the focus. Returns whether the window was disabled before.
  bool enableWindow(bool enable) const;
  bool isWindowEnabled() const;

  // ---- Painting

  // Returns a Dc that draws into the client area immediately, except where other windows cover it: visible children, and siblings that
  // were created later.
  Dc getDc() const;

  // Starts handling WM_PAINT: takes over the invalid region, and sends WM_ERASEBKGND if erasing was requested.
  Paint beginPaint() const;

  // These add a rectangle to the invalid region or remove it; the default is the whole client area. Children are not affected.
  // A window with an invalid region receives WM_PAINT once no other messages are waiting.
  void invalidateRect(std::optional<Rect> part = {}, bool erase = true) const;
  void validateRect(std::optional<Rect> part = {}) const;

  // Paints the invalid regions of the window and its descendants now.
  void updateWindow() const;

  // Returns the invalid region in client pixels.
  Region getUpdateRgn() const;

  // Returns a copy of the window's current pixels, including its frame and children. It does not paint first.
  Bitmap picture() const;

  // ---- Scroll bars
  // `bar` is SB_HORZ or SB_VERT for the bars of any window, or SB_CTL for a "scrollbar" control. Positions are clamped to the range.

  ScrollInfo getScrollInfo(int bar) const;

  // An empty range hides the bar and any other range shows it. If that changes the client area, WM_SIZE is sent during the call.
  void setScrollInfo(int bar, const ScrollInfo& info) const;

  int getScrollPos(int bar) const;
  void setScrollPos(int bar, int position) const;

  // This also accepts SB_BOTH.
  void showScrollBar(int bar, bool show) const;

  // ---- Focus, mouse capture, timers and caret; input.h has the related free functions

  // Gives the window the keyboard focus and activates its top-level window. It does nothing if the window or an ancestor is disabled.
  void setFocus() const;

  // Directs all mouse messages to this window until releaseCapture.
  void setCapture() const;

  // Sends WM_TIMER, with `id` in wParam, at this interval until killTimer. Setting the same id again restarts the timer.
  void setTimer(int id, unsigned milliseconds) const;
  void killTimer(int id) const;

  // There is only one caret, so this takes it from any other window. The new caret is hidden.
  void createCaret(int width, int height) const;

  // Each hideCaret needs its own showCaret before the caret appears again.
  void showCaret() const;
  void hideCaret() const;

 private:
  Param id_ = 0;
};

// The arguments of createWindow. WM_CREATE receives the address of this structure in lParam.
struct CreateStruct {
  std::string className{};
  std::string text{};

  // The WS_ styles; the class defines the meaning of the low 16 bits.
  // WS_CHILD together with WS_POPUP gives a pop-up that is listed among the children of its owner.
  unsigned style = 0;
  unsigned exStyle = 0;

  // CW_USEDEFAULT as a coordinate centres the window, and as a size it lets createWindow choose both size and position.
  int x = 0;
  int y = 0;
  int width = 0;
  int height = 0;

  // The parent of a child window, or the owner of a pop-up. A window is destroyed with its parent or owner.
  Window parent{};

  // The control id, by which the parent finds a child and recognizes its notifications.
  int id = 0;

  // The class defines the meaning of this value and reads it in WM_CREATE.
  Param parameter = 0;

  // This value is only stored, as GWL_HINSTANCE.
  Param instance = 0;
};

// Registers a window class. If a class of that name exists already, nothing changes.
void registerClass(const WindowClass& windowClass);

// Returns the class of that name, or null. Classes are never removed, so the pointer stays valid.
const WindowClass* getClassInfo(const std::string& name);

// Creates a window and sends it WM_CREATE, WM_MOVE and WM_SIZE. Returns no window if the class is unknown, a child has no parent,
// WM_CREATE returned -1, or the window was destroyed in one of its first messages.
Window createWindow(const CreateStruct& create);

// Provides the default handling of every message.
Param defWindowProc(Window window, unsigned message, Param wParam, Param lParam);

// Returns the size in pixels that an SM_ constant names, or 0 for an unknown index.
int getSystemMetrics(int index);

// Returns the area of the monitor that shows the middle of `area`, or of the nearest one. What opens there is to stay on that monitor.
Rect monitorAt(const Rect& area);

// Returns the top-level window that contains `window`, which may be `window` itself. A pop-up is a top-level window.
Window topLevelOf(Window window);

// Returns whether `window` is `ancestor` or lies within it. A pop-up does not lie within its owner.
bool isWithin(Window window, Window ancestor);

}  // namespace platform
