#pragma once
// The base class of the controls and of the dialog window. Each window of these classes has one Control object that holds its state;
// controlProc creates the object and forwards the window's messages to it.
// Other modules may use controlProc for window classes of their own.

#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/font.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace platform {

// This style bit marks the edits and list boxes of a dialog. They pad their text, and the dialog draws a frame around them.
constexpr unsigned dialogFieldStyle = 0x4000;

// The space between the text of a field and its edge, in pixels.
constexpr int textPadding = 4;

// The width of the frame that a dialog draws around a field, in pixels.
constexpr int fieldFrameWidth = 2;
constexpr Color fieldFrameColor = 0xB4B4B4;

// The width of the arrow at the right end of a combo box, in pixels.
constexpr int comboArrowWidth = 20;

class Control {
 public:
  explicit Control(Window window) : window(window) {}
  virtual ~Control() = default;

  // Handles what is common to all controls, such as the font and repainting after a change of state.
  // An override passes on the messages that it does not handle itself.
  virtual Param handleMessage(unsigned message, Param wParam, Param lParam);

 protected:
  unsigned style() const { return unsigned(window.getWindowLong(GWL_STYLE)); }
  int controlId() const { return int(window.getWindowLong(GWL_ID)); }
  bool hasFocus() const;

  // Sends WM_COMMAND with a notification code to the parent, whose handler may destroy any window.
  void notifyParent(int code) const;

  // Has the parent draw an item of an owner-drawn list. ODS_DISABLED is added to `state` as needed.
  void requestItemDrawing(Dc& dc, const Rect& area, int item, unsigned state, Param data) const;

  // Sends a WM_CTLCOLOR message so that the parent sets the text colors in `dc`. Returns the background brush that the parent chose.
  Brush requestColors(Dc& dc, unsigned colorMessage) const;

  // Fills the client area with the brush from requestColors. Returns the result for WM_ERASEBKGND.
  Param eraseBackground(Dc& dc, unsigned colorMessage) const;

  // Returns the area in which the control lays out its text. It is the client area unless EM_SETTEXTAREA has given it another height.
  Rect textFrame() const;

  // Prepares `dc` for text: the control's font, a transparent background, and the parent's text color or grey if the control is disabled.
  void prepareText(Dc& dc, unsigned colorMessage) const;

  // Returns the scroll position that a WM_HSCROLL or WM_VSCROLL message asks for. It may lie beyond the end of the range.
  int requestedScrollPos(int bar, Param wParam, int lineStep = 1) const;

  const Window window;
  Font font;

 private:
  void invalidateFieldFrame();

  // What EM_SETTEXTAREA has set last.
  struct TextArea {
    int top = 0;
    int height = 0;
    bool operator==(const TextArea&) const = default;
  };
  std::optional<TextArea> textArea_;

  // Where the dialog's frame around this field was when it was last invalidated, in the dialog's client pixels.
  Rect fieldFrame_;
};

// Returns the zero-terminated string that a message parameter points to. A null pointer counts as an empty string.
std::string_view stringParam(Param address);

// Returns the number of lines that a WM_MOUSEWHEEL message scrolls; positive is towards the beginning.
int wheelScrollLines(Param wParam);

// Returns the rectangle of a child window in the client pixels of its parent.
Rect boundsInParent(Window child);

// Returns the group that `control` belongs to, in order of creation. Each sibling with WS_GROUP starts a new group.
std::vector<Window> groupContaining(Window control);

// Returns the objects of all windows that are implemented by the class T, by window id.
template <class T>
std::unordered_map<Param, std::shared_ptr<T>>& controlsOfType() {
  static std::unordered_map<Param, std::shared_ptr<T>> controls;
  return controls;
}

// Returns the object behind a window, or null if the window is destroyed or is not implemented by T.
template <class T>
std::shared_ptr<T> findControl(Window window) {
  const auto found = controlsOfType<T>().find(window.id());
  return found == controlsOfType<T>().end() ? nullptr : found->second;
}

// The window procedure for a class that is implemented by T.
// Any call out of a control may destroy its window. The shared pointer keeps the object alive until its handler has returned, and
// operations on a destroyed window do nothing, so handlers need not check.
template <class T>
Param controlProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) controlsOfType<T>()[window.id()] = std::make_shared<T>(window, object<CreateStruct>(lParam));
  const std::shared_ptr<T> control = findControl<T>(window);
  if (message == WM_NCDESTROY) controlsOfType<T>().erase(window.id());
  return control ? control->handleMessage(message, wParam, lParam) : defWindowProc(window, message, wParam, lParam);
}

}  // namespace platform
