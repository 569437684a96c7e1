#pragma once
// The overlay is a small engine window that lies over the input field that is being edited (fields/fieldedit.h). Its parent is called the
// host. It is created for the first edit, and hidden between edits.

#include <optional>
#include <string>
#include <string_view>

#include "richtext/window/engine.h"

namespace richtext {

// Gives the host's overlay the font and the size of the field that the caret holds, and a text, which is selected. It stays hidden.
// Returns no window if the overlay cannot be created.
Window loadOverlay(Engine& host, const Run& field, std::string_view text);

// The field for which the overlay was loaded last. It has an id too, because a few messages can move the caret or change the text while the
// field is being edited.
struct CoveredField {
  Position place{};
  int id = 0;
};

const CoveredField& coveredFieldOf(Engine& host);

// Returns the place before the field that is being edited, or nullopt if no edit is open or the field is no longer there.
std::optional<Position> editedFieldPlace(Engine& host);

// Returns what is being typed, with CR LF between its lines.
std::string overlayText(const Engine& host);

// Returns whether the text has changed since the last call of setOverlayUnmodified.
bool isOverlayModified(const Engine& host);
void setOverlayUnmodified(const Engine& host);

// Moves the host's overlay to where the edited field is in the view. It does nothing unless an edit is open.
void placeOverlay(Engine& host);

// Adapts the size of an overlay to its text. Returns whether the text or its caret has changed since the last call, so that the host may
// have to scroll to what is being typed. It does nothing for other windows.
bool fitOverlayToText(Engine& overlay);

// These scroll the host up or down to the edited field, and sideways to the overlay's caret. They return whether that was necessary.
bool scrollHostToOverlay(const Engine& overlay, Engine& host);
bool scrollHostToOverlayCaret(const Engine& overlay, Engine& host);

// Returns whether the window is an overlay that grows with its lines. Only there does Ctrl+Enter begin a new line.
bool overlayGrows(Engine& overlay);

// Returns whether the window is the overlay of a field of one line, whose text must not get line ends.
bool isOneLineOverlay(Engine& engine);

// Returns the handle of the brush behind the fields, which the host returns when its overlay asks for a background.
Param overlayBrush(Engine& host, Dc* dc);

}  // namespace richtext
