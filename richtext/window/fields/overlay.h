#pragma once
// The overlay is a small engine window that lies over the input field that is being edited (fieldedit.h). Its parent is called the host.
// It is created for the first edit, and hidden between edits.

#include <string>
#include <string_view>

#include "richtext/window/engine.h"

namespace richtext {

// The window procedure of the class overlayClass. It passes the keys that end an edit on to the host.
Param overlayWindowProc(Window window, unsigned message, Param wParam, Param lParam);

// Gives the host's overlay the font and the size of the field that the caret holds, and a text, which is selected. It stays hidden.
// Returns no window if the overlay cannot be created.
Window loadOverlay(Engine& host, const Run& field, std::string_view text);

// Returns what is being typed, with CR LF between its lines.
std::string overlayText(const Engine& host);

// Returns whether the text has changed since the last call of setOverlayUnmodified.
bool isOverlayModified(const Engine& host);
void setOverlayUnmodified(const Engine& host);

// Moves the host's overlay to where the edited field is in the view. It does nothing unless an edit is open.
void placeOverlay(Engine& host);

// Adapts the size of an overlay to its text, and has the host scroll to what is being typed. It does nothing for other windows.
void fitOverlayToText(Engine& overlay);

// Returns whether the window is an overlay that grows with its lines. Only there does Ctrl+Enter begin a new line.
bool overlayGrows(Engine& overlay);

// Returns whether the window is the overlay of a field of one line, whose text must not get line ends.
bool isOneLineOverlay(Engine& engine);

// Returns the handle of the brush behind the fields, which the host returns when its overlay asks for a background.
Param overlayBrush(Engine& host, Dc* dc);

}  // namespace richtext
