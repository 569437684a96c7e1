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

enum class Life { alive, ending, toldDestroy, toldNcDestroy };

struct WindowState {
  const WindowClass* windowClass = nullptr;
  WindowProc proc = nullptr;
  Window parent;          // around a child; owner of a pop-up
  bool child = false;     // counts among the children of its parent
  bool topLevel = false;  // stands on the screen, not in its parent
  Life life = Life::alive;

  unsigned style = 0, exStyle = 0;
  unsigned frame = 0;  // the bits of style that the border and bars now follow
  Rect place;          // in client pixels of the parent, of a top-level window on the screen
  std::string text;
  int id = 0;
  Param instance = 0, userData = 0, words[4] = {};
  std::map<std::string, Param, std::less<>> props;
  ScrollInfo bars[3];  // SB_HORZ, SB_VERT, SB_CTL

  // Ids grow, so these are in order of creation.
  std::set<Param> children;
  std::set<std::pair<int, Param>> childrenById;
  std::set<Param> popups;

  Region due;                     // to be painted, in client pixels
  Region uncovered;               // where the children are due as well, but have not been told yet
  bool erase = false;             // what is due is to be erased first
  bool redraw = true;             // WM_SETREDRAW
  Window lastFocus;               // of a top-level window: where the focus was last
  unsigned raised = 0;            // of a top-level window: the highest lies on top
  std::optional<Bitmap> surface;  // of a visible top-level window, once somebody has drawn
  std::optional<Dc> ownDc;        // of CS_OWNDC
};

// window.cpp. Every message may end any window: find it again after each.
WindowState* find(Window);
bool isInside(Window inner, Window outer);  // or the same
std::set<Param>& topLevelWindows();

// place.cpp
Rect clientArea(const WindowState&);                                     // from the window's own corner
Rect barArea(const WindowState&, int bar);                               // the same; {} for a hidden one
void setPlace(Window, const Rect& place, unsigned frame, bool repaint);  // tells the window what has changed
void tellPlace(Window, bool moved, bool sized);

// focus.cpp
void yieldFocus(Window);  // it will be unable to keep the focus
void activateWindow(Window topLevel, int how, Window focus = {});
void raise(Window topLevel);
void forgetFocus(Window);

// painting.cpp
void uncover(Window, const Region& client);  // due, with all that stands there
void uncoverAll(Window);                     // the same for a whole window that has appeared
void drawFrame(Window);                      // border and bars, at once
void resizeSurface(WindowState&);
bool paintNext(std::set<Param>& painted);  // one window that is due and not yet among these
bool isPaintingDue();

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
void handle(const KeyEvent&);
void handle(const CharEvent&);
void handle(const MouseEvent&);
void handle(const WheelEvent&);
void handle(const ActivateEvent&);
void forgetCapture(Window);
void forgetLastPress();  // the next press is a first one
void releaseKeys();

// caret.cpp
void forgetCaret(Window);
void tellCaret();  // to the display, which knows its place on the screen only

// queue.cpp
void queueFirst(const CharEvent&);
bool pumpWhile(const std::function<bool()>& wanted);  // pumpMessages, left as soon as it is not wanted any more
void forgetTimers(Window);
void repeatScrollBarAfter(unsigned milliseconds);
void stopClock();  // it goes on in waitMessage and passTime only
void startClock();
void passTime(unsigned milliseconds);  // of the stopped clock, with all that happens meanwhile
void forgetQueue();                    // postQuitMessage included

// display.cpp
Display* display();                 // none: nobody sees the windows
void tellDisplay(Window topLevel);  // something about it has changed

// modal.cpp
Window innermostModal();
void dismiss(Window modal);  // what happens to a box that nobody answers

// person.cpp
void noteModal(const std::string& caption, const std::string& text, Param result, bool expected);

}  // namespace platform
