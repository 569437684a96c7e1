#pragma once
// The record behind a Window handle, and the functions that the sources of platform/window call in each other.
// This header is private to platform/window.

#include <array>
#include <compare>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "platform/window/childplaces.h"
#include "platform/window/display.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/simulation.h"
#include "platform/window/window.h"

namespace platform {

// The thickness of a scroll bar in pixels, which is also the length of its arrow buttons.
constexpr int scrollBarThickness = 16;

// The stages of destruction, in order. Handlers may destroy windows again meanwhile; the stage ensures that no message is sent twice.
enum class Lifecycle { alive, destroying, destroySent, ncDestroySent };

// An entry of the index by which getDlgItem finds a child.
struct ChildIndexEntry {
  int controlId;
  Param windowId;
  auto operator<=>(const ChildIndexEntry&) const = default;
};

// The pixels of a top-level window.
struct Surface {
  Bitmap bitmap;

  // The same on a display that enlarges windows, with the enlargement for which it was made.
  std::optional<Bitmap> enlarged{};
  Enlargement enlargement{};
};

struct WindowState {
  const WindowClass* windowClass = nullptr;
  WindowProc proc = nullptr;
  Lifecycle lifecycle = Lifecycle::alive;

  // The parent of a child window, or the owner of a pop-up.
  Window parent;

  // A child is listed in its parent's `children`. A top-level window is positioned on the screen and has its own surface.
  // A window with both WS_CHILD and WS_POPUP is both.
  bool isChild = false;
  bool isTopLevel = false;

  WindowIds children;
  std::set<ChildIndexEntry> childIndex;
  ChildPlaces childPlaces;
  WindowIds popups;

  unsigned style = 0;
  unsigned exStyle = 0;

  // The style that the border and scroll bars currently follow. It lags behind `style` until SWP_FRAMECHANGED.
  unsigned frameStyle = 0;

  // The whole window, in screen coordinates for a top-level window and otherwise in the parent's client area.
  Rect bounds;

  std::string text;
  int id = 0;
  Param instance = 0;
  Param userData = 0;
  std::array<Param, 4> extraWords{};
  std::map<std::string, Param, std::less<>> props;

  // Indexed by SB_HORZ, SB_VERT and SB_CTL.
  std::array<ScrollInfo, 3> scrollBars{};

  // The invalid region in client pixels, and whether its background has to be erased.
  Region dirty;
  bool needsErase = false;

  // The part of the client area in which the children are invalid too, but have not been marked yet; see painting.cpp.
  Region exposed;

  // WM_SETREDRAW clears this to postpone the painting of the window and its descendants.
  bool redrawEnabled = true;

  // The Dc that a window with CS_OWNDC hands out every time.
  std::optional<Dc> ownDc;

  // The remaining members apply to top-level windows only.

  // The window that regains the focus when this window is activated.
  Window lastFocus;

  // The window with the highest value is in front.
  unsigned zOrder = 0;

  // It is allocated by the first drawing and released when the window is hidden.
  std::optional<Surface> surface;
};

// ---- window.cpp

// Returns null if the window does not exist. Any message may destroy any window, so look the state up again after sending one.
WindowState* findState(Window window);

// Returns the state of the window whose client area contains this window, or null for a top-level window.
WindowState* enclosingState(const WindowState& state);

// ---- placement.cpp
// Window coordinates start at the top left corner of the whole window, including its border.

// These return window coordinates. The area of a hidden scroll bar is empty.
Rect clientArea(const WindowState& state);
Rect scrollBarArea(const WindowState& state, int bar);
Point screenToWindow(Window window, Point screen);

enum class Repaint { no, yes };

// Changes a window's bounds and frame style, and sends WM_MOVE and WM_SIZE for what changed.
void setBounds(Window window, const Rect& bounds, unsigned frameStyle, Repaint repaint);

// These send WM_MOVE and WM_SIZE with the window's current values.
void notifyMoved(Window window);
void notifyResized(Window window);

// ---- focus.cpp

// Activates a top-level window, or deactivates the program if it is no window. `reason` is WA_ACTIVE or WA_CLICKACTIVE.
// The focus goes to `focus` if that is given, and otherwise to where it last was in that top-level window.
void activateWindow(Window topLevel, int reason, Window focus = {});

// Moves the focus out of a window that is being hidden, disabled or destroyed.
void yieldFocus(Window window);

// ---- painting.cpp

// Invalidates a region of the client area, in the window and in all its descendants there.
void expose(Window window, const Region& region);

// Exposes the whole client area and draws the frame, for a window that has just appeared.
void exposeAll(Window window);

// Draws the border and the scroll bars immediately.
void drawFrame(Window window);

// Adapts the surface to the window's new size, preserving its pixels.
void resizeSurface(WindowState& state);

// Paints one invalid window that is not in `alreadyPainted`, and adds it there. Returns false if there is no such window.
bool paintNextWindow(WindowIds& alreadyPainted);

bool hasPendingPaint();

// ---- scrollbar.cpp

// Passes a mouse event to the scroll bar that the user is holding. Returns false if no bar is held.
bool trackScrollBar(Point screen, bool buttonReleased);

// Repeats the request of the held arrow or track. The queue calls this when the time given to scheduleScrollBarRepeat has passed.
void repeatScrollBar();

// Lets go of the held scroll bar if it belongs to `window`, or in any case if that is no window.
void cancelScrollBar(Window window);

// ---- queue.cpp

// Works like pumpMessages, but returns early once `keepGoing` is false. `keysMustWait` is that of pumpMessagesExceptKeys, or empty.
bool pumpWhile(const std::function<bool()>& keepGoing, const std::function<bool()>& keysMustWait = {});

void scheduleScrollBarRepeat(unsigned milliseconds);

// Decides what isAnsweringInput returns while this object exists.
class AnsweringInput {
 public:
  explicit AnsweringInput(bool isAnswering);
  ~AnsweringInput();
  AnsweringInput(const AnsweringInput&) = delete;
  AnsweringInput& operator=(const AnsweringInput&) = delete;

 private:
  const bool outer_;
};

// ---- modal.cpp

// Returns the window of the innermost modal loop if that is a menu which still waits for the user, and otherwise no window.
Window openMenu();

// ---- display.cpp, caret.cpp and cursor.cpp

// Returns null if there is no screen.
Display* currentDisplay();

// These call windowChanged, caretChanged and cursorChanged of the display, if there is a display.
void notifyDisplay(Window topLevel);
void notifyDisplayOfCaret();
void notifyDisplayOfCursor();

// ---- Cleaning up after a destroyed window. These send no messages.

void dropFocus(Window destroyed);
void dropCapture(Window destroyed);
void dropCaret(Window destroyed);
void dropTimers(Window destroyed);

}  // namespace platform
