#pragma once
// Tells what a program does by itself from its answers to the user.

namespace platform {

// Returns whether a key, a click or a turn of the wheel is being handled, or a message that was posted meanwhile.
bool isAnsweringInput();

}  // namespace platform
