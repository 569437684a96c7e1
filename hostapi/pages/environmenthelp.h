#pragma once
// The help of the design environment, for the pages of its property sheets.

#include "platform/window/window.h"

namespace vm {

// Shows the topic in the environment's library kqsys80. `context` is that of the application. Returns false if there is no such library.
bool showEnvironmentHelp(platform::Param context, int helpId);

}  // namespace vm
