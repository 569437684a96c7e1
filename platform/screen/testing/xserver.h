#pragma once
// A private X server (Xvfb) for tests of the real screen. The test plays the window manager, the user and other programs through it.
// The effects arrive asynchronously, so a test has to dispatch messages until it sees them.

#include <memory>
#include <string>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "platform/draw/geometry.h"

namespace platform {

class XServer {
 public:
  static constexpr Size screenSize{900, 700};

  // X11 reports each notch of the wheel as a click of a button.
  enum Button : unsigned { leftButton = 1, wheelUp = 4, wheelDown = 5 };

  // Starts the server on a free display number and sets DISPLAY to it.
  XServer();
  ~XServer();

  // Returns whether the server has started.
  explicit operator bool() const;

  // Gives the keyboard focus to the window with this title. Returns false if there is no such window yet.
  bool focusWindow(std::string_view title);

  // Returns the title of the window that has the keyboard focus, or an empty text.
  std::string focusedTitle() const;

  // The following functions act on the window that focusWindow found last.

  // Only characters that need no modifier key can be typed.
  void type(std::string_view characters);

  // Types the dead key for a caron and then this letter, as one does for "ň" on a Czech keyboard.
  void typeWithCaron(char letter);

  // Types while AltGr is held. Remote desktops press that key even if the keyboard is American, and has Alt in its place.
  void typeWithAltGr(std::string_view characters);

  // Presses the Alt key that the American keyboard has in the place of AltGr, after the user has switched to a second layout with it.
  void pressRightAlt();

  // Releases that key after the keyboard has become one with AltGr, as if the user had switched to another layout.
  void releaseRightAltAsAltGr();

  // Makes this part of the screen a monitor.
  void addMonitor(const Rect& area);

  // Sets the resource Xft.dpi, with which a desktop enlarges its programs. It counts for those that start afterwards.
  void setDpi(int dpi);

  void click(Point point, Button button);
  void resize(int width, int height);
  Size windowSize() const;

  // Does what a click on the window's close box does.
  void requestClose();

  // Returns whether the window asks the window manager to turn off the effects of the desktop.
  bool turnsEffectsOff() const;

  // Returns the colormap of the window, which hasColormap finds until the window system has freed it.
  unsigned long colormap() const;
  bool hasColormap(unsigned long colormap) const;

  // Compares the window on the screen with `picture`. Returns -1 if the screen cannot be read.
  int countDifferentPixels(const Bitmap& picture);

  // Starts another program (xclip) that puts this UTF-8 text on the clipboard. Returns false if that program fails.
  bool copyInOtherProgram(std::string_view text);

  // Returns the text that another program gets when it pastes. This blocks until the owner of the clipboard has replied,
  // so if the test's own process is the owner, it must call this on a second thread and keep dispatching messages.
  std::string pasteInOtherProgram() const;

 private:
  struct Connection;
  std::unique_ptr<Connection> connection_;
};

}  // namespace platform
