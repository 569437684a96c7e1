#pragma once
// What becomes of a text while the program takes its cell away. celleditor.h says which texts are concerned (see isTypingElsewhere).

#include <functional>

#include "vantile/record/instance.h"

namespace vn {

// Runs a move that the program makes from the current row, such as that to the next one. If a clock makes it while the user is in the
// window, he may not have asked for it.
void moveForProgram(VnInstance& vantile, const std::function<void()>& move);

// Refuses a character that is not meant for the current cell, with a beep.
void refuseCharacter(VnInstance& vantile);

}  // namespace vn
