#pragma once
// Connects the window system to a real screen through SDL. While the screen is open, each visible top-level window has a desktop window,
// keyboard and mouse feed the message queue, and clipboard text is shared with other programs.

namespace platform {

// The program ends with EXIT_FAILURE when it loses the connection to the screen. What was not committed is then rolled back.
//
// Returns false if there is no display to connect to. Windows then work as before, in memory only.
bool openScreen();

// Removes the desktop windows. The windows themselves continue to exist.
void closeScreen();

}  // namespace platform
