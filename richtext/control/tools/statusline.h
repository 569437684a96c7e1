#pragma once
// The status line: a message on the left and up to ten fields of fixed width on the right, or else one text about the progress of an
// operation. The control itself has none; an application creates one by its class name. All texts are copied.

#include "richtext/protocol.h"

namespace richtext::control {

inline constexpr const char* statusLineClass = "KQ80ToolsStatus";

namespace statusline {

// If the window is too narrow for the message to have this width, the fields run past its right edge.
inline constexpr Request<void, int> setMinimumMessageWidth{1025};

// Takes a width, and whether the field has a frame. The field goes to the left of the others, so field 0 is the rightmost.
inline constexpr Request<void, int, bool> addField{1026};

// Takes the number of a field, which shows up to 19 characters.
inline constexpr Request<void, int, const char*> setFieldText{1027};

// These take the length of the text. The progress text fills the whole line until endProgress.
inline constexpr Request<void, int, const char*> setMessage{1031};
inline constexpr Request<void, int, const char*> showProgress{1028};
inline constexpr Request<> endProgress{1029};

// Returns the height that the window should have for its font.
inline constexpr Request<int> wantedHeight{1030};

}  // namespace statusline

Param statusLineProc(Window window, unsigned message, Param wParam, Param lParam);
void registerStatusLine();

}  // namespace richtext::control
