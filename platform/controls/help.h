#pragma once
// Requests for a topic of a help file. There is no viewer for such files here, so a message box tells the user where to look.

#include <string_view>

#include "platform/window/window.h"

namespace platform {

// What to show: the topic with a context number, the table of contents, or the topics with a keyword.
constexpr int HELP_CONTEXT = 1;
constexpr int HELP_CONTENTS = 3;
constexpr int HELP_KEY = 0x101;

// `topic` is the number or the keyword. Returns false, and shows nothing, if `file` is empty.
bool winHelp(Window owner, std::string_view file, int command, std::string_view topic);

}  // namespace platform
