#pragma once
// What the sources of this module share. Nobody else includes it.

#include <map>
#include <optional>
#include <set>
#include <string>

#include "platform/window/display.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/window.h"

namespace platform {

enum class Lifecycle { alive, destroying, destroySent, ncDestroySent };

struct WindowState {
  const WindowClass* windowClass = nullptr;
  WindowProc proc = nullptr;
  Window parent;            // around a child; owner of a pop-up
  bool isChild = false;     // counts among the children of its parent
  bool isTopLevel = false;  // stands on the screen, not in its parent
  Lifecycle lifecycle = Lifecycle::alive;

  unsigned style = 0, exStyle = 0;
  unsigned frameStyle = 0;  // the bits of style that the border and bars now follow
  Rect bounds;              // in client pixels of the parent, of a top-level window on the screen
  std::string text;
  int id = 0;
  Param instance = 0, userData = 0, extraWords[4] = {};
  std::map<std::string, Param, std::less<>> props;
  ScrollInfo scrollBars[3];  // SB_HORZ, SB_VERT, SB_CTL

  // Ids grow, so these are in order of creation.
  std::set<Param> children;
  std::set<std::pair<int, Param>> childrenById;
  std::set<Param> popups;

  Region dirty;                   // to be painted, in client pixels
  Region exposed;                 // where the children are due as well, but have not been told yet
  bool needsErase = false;        // what is due is to be erased first
  bool redrawEnabled = true;      // WM_SETREDRAW
  Window lastFocus;               // of a top-level window: where the focus was last
  unsigned zOrder = 0;            // of a top-level window: the highest lies on top
  std::optional<Bitmap> surface;  // of a visible top-level window, once somebody has drawn
  std::optional<Dc> ownDc;        // of CS_OWNDC
};

// window.cpp. Every message may end any window: find it again after each.
WindowState* findState(Window);
bool isInside(Window inner, Window outer);  // or the same
std::set<Param>& topLevelWindows();

// place.cpp
Rect clientArea(const WindowState&);                                      // from the window's own corner
Rect scrollBarArea(const WindowState&, int bar);                          // the same; {} for a hidden one
void setBounds(Window, const Rect& place, unsigned frame, bool repaint);  // tells the window what has changed
void notifyBounds(Window, bool moved, bool sized);

// focus.cpp
void yieldFocus(Window);  // it will be unable to keep the focus
void activateWindow(Window topLevel, int how, Window focus = {});
void bringToFront(Window topLevel);
void forgetFocus(Window);

// painting.cpp
void expose(Window, const Region& client);  // due, with all that stands there
void exposeAll(Window);                     // the same for a whole window that has appeared
void drawFrame(Window);                     // border and bars, at once
void resizeSurface(WindowState&);
bool paintNext(std::set<Param>& painted);  // one window that is due and not yet among these
bool hasPendingPaint();

// scrollbar.cpp
bool trackScrollBar(Point screen, bool released);  // false: no bar is held
void repeatScrollBar();
void cancelScrollBar(Window);

// input.cpp: what happens when an event is taken out of the queue
struct KeyEvent {
  int key;
  bool down;
  std::string characters;
};
struct CharEvent {
  int character;
};
struct MouseEvent {
  Point screen;
  int button;
  bool down;
};
struct WheelEvent {
  int notches;
};
struct ActivateEvent {
  Window topLevel;
};
void dispatch(const KeyEvent&);
void dispatch(const CharEvent&);
void dispatch(const MouseEvent&);
void dispatch(const WheelEvent&);
void dispatch(const ActivateEvent&);
void forgetCapture(Window);
void forgetLastPress();  // the next press is a first one
void releaseKeys();

// caret.cpp
void forgetCaret(Window);
void notifyDisplayOfCaret();  // to the display, which knows its place on the screen only

// queue.cpp
void queueFirst(const CharEvent&);
bool pumpWhile(const std::function<bool()>& wanted);  // pumpMessages, left as soon as it is not wanted any more
void killTimers(Window);
void repeatScrollBarAfter(unsigned milliseconds);
void stopClock();  // it goes on in waitMessage and passTime only
void startClock();
void advanceClock(unsigned milliseconds);  // of the stopped clock, with all that happens meanwhile
void clearQueue();                         // postQuitMessage included

// display.cpp
Display* display();                   // none: nobody sees the windows
void notifyDisplay(Window topLevel);  // something about it has changed

// modal.cpp
Window innermostModal();
void closeUnanswered(Window modal);  // what happens to a box that nobody answers

// person.cpp
void noteModal(const std::string& caption, const std::string& text, Param result, bool expected);

}  // namespace platform
