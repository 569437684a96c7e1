#pragma once
// The way out to a screen and the way in from its devices

#include <string>
#include <string_view>

#include "platform/draw/geometry.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace platform {

class Display {  // platform/screen fills it in
 public:
  virtual ~Display() = default;
  virtual void windowChanged(Window topLevel) = 0;  // shown, hidden, moved, sized, new text, dead
  virtual void windowPainted(Window topLevel, const Rect& part) = 0;
  virtual void cursorChanged(const Cursor&) = 0;
  virtual void caretChanged(Window, const Rect& client) = 0;  // empty: none
  virtual void clipboard(const std::string* text) = 0;        // null: not a text
  virtual void poll(int milliseconds) = 0;  // calls the functions below for what came; waits so long at most, below 0: until it comes
};
void setDisplay(Display*);
const Bitmap* windowSurface(Window topLevel);  // its pixels as they stand, until something is drawn or moved; null: none yet

// All of them only queue what came.
void keyInput(int key, bool down, std::string_view characters = {});  // key 0: characters that no key brought
void mouseInput(Point screen, int button = 0, bool down = false);     // VK_LBUTTON …; 0: a move
void wheelInput(int notches);
void activationInput(Window topLevel);  // the person has turned to this window; none: to another program

}  // namespace platform
