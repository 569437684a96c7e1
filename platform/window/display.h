#pragma once
// The boundary between the window system and a real screen. A Display is notified of everything that it has to show, and feeds the
// user's input into the queue with the functions at the end. platform/screen implements it; without a Display, windows stay in memory.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/enlargement.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace platform {

class Display {
 public:
  virtual ~Display() = default;

  // Returns by how much the display enlarges windows. They know nothing of it, so all positions and sizes in this interface are those of
  // windows that are not enlarged.
  virtual Enlargement enlargement() const { return {}; }

  // A top-level window was shown, hidden, moved, resized, given a new title or destroyed.
  virtual void windowChanged(Window topLevel) = 0;

  // The program has given the keyboard to a window in another top-level window than before.
  virtual void keyboardMoved(Window topLevel) = 0;

  // Pixels of the window's surface within `area` have changed or are about to change. The display copies them in its next poll.
  virtual void windowPainted(Window topLevel, const Rect& area) = 0;

  virtual void cursorChanged(const Cursor& cursor) = 0;

  // The caret is now at this rectangle in the client area of `window`. An empty rectangle means that no caret is visible.
  // The caret is not part of any surface; the display draws it on top.
  virtual void caretChanged(Window window, const Rect& caret) = 0;

  // An input method is to show its text at this rectangle in the client area of `window`, and its candidates next to it.
  virtual void compositionAreaChanged(Window window, const Rect& area) = 0;

  // Returns the areas of the monitors on the desktop, or none if they are unknown.
  virtual std::vector<Rect> monitors() const = 0;

  // Offers text in UTF-8 to other programs exactly as it is. It is empty if this process has copied something other than text.
  virtual void writeClipboard(const std::string& text) = 0;

  // Returns the text of the system's clipboard in UTF-8 if it differs from what was last read or written, and otherwise nullopt.
  // An empty text means that the clipboard no longer holds any.
  virtual std::optional<std::string> readChangedClipboard() = 0;

  // Updates the screen and queues the input that has arrived. If there is no input, it waits for up to `milliseconds`, or, if that is
  // negative, for as long as requestQuit may take to have an effect.
  virtual void poll(int milliseconds) = 0;
};

// Connects a display, which must stay alive until it is replaced. Null disconnects it.
void setDisplay(Display* display);

// Returns the pixels of a top-level window, enlarged for the display, or null if nothing has been drawn in it yet. The pointer is valid
// until the window changes.
const Bitmap* windowSurface(Window topLevel);

// Returns the part of an area in a window's client area that no other window covers, in pixels of the surface of its top-level window.
Region visibleOnSurface(Window window, const Rect& area);

// The following functions only add an event to the queue. The window that receives it is determined when the event is dispatched.

// `key` is a virtual key code and `characters` is the text that it produces. Text that arrives without a key has the key 0.
void keyInput(int key, bool down, std::string_view characters = {});

// `button` is VK_LBUTTON, VK_RBUTTON or VK_MBUTTON, or 0 for a movement.
void mouseInput(Point screen, int button = 0, bool down = false);

// Positive notches turn the wheel away from the user.
void wheelInput(int notches);

// The user has switched to this window or, if it is no window, to another program.
void activationInput(Window topLevel);

}  // namespace platform
