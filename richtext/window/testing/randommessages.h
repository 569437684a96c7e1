#pragma once
// Sends random messages to an engine window, for the seeded random tests. The addresses in them are valid; everything else is arbitrary.

#include <vector>

#include "platform/testing/seededruns.h"
#include "richtext/protocol.h"

namespace richtext {

// Returns the numbers of all private messages that sendRandomMessage can send.
std::vector<unsigned> randomMessageNumbers();

// Sends one private or standard message.
void sendRandomMessage(Window window, platform::RandomSource& random);

}  // namespace richtext
