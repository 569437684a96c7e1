#pragma once
// Tells what a program does by itself from its answers to the user.

namespace platform {

// Returns whether a timer or a repaint is being handled, and not something that the user has done. What the handler does after a key or a
// click that it has waited for, such as the answer to a question, counts as done for the user.
bool isInBackground();

}  // namespace platform
