#pragma once
// Tells what a program does by itself from its answers to the user.

namespace platform {

// Returns whether a timer or a repaint is being handled, and not something that the user has done.
bool isInBackground();

}  // namespace platform
