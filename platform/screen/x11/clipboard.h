#pragma once
// Reads the clipboard of X11 in place of SDL, which takes no large texts: their owners send them in pieces, and go on waiting for SDL to
// take the next one. The headers of X11 define macros with common names, so only sources of this folder include them.

#include <string>

namespace platform {

// Returns the text in UTF-8. It is empty if there is none, or if the owner of the clipboard does not respond. The screen must be open.
std::string readX11Clipboard();

}  // namespace platform
