#pragma once
// The operations on a control's caret and selection, and its search. They concern the active pane. Positions count from 0 unless a
// comment says otherwise.

#include <optional>
#include <string>

#include "richtext/control/control.h"

namespace richtext::control {

// Returns the start of the text if the window is gone.
LinePosition caretOf(const Control& control);

// Returns the fixed end of the selection, if there is one.
std::optional<LinePosition> anchorOf(const Control& control);

std::string selectedText(const Control& control);
int selectedLength(const Control& control);
int textLength(const Control& control);

// These concern the caret's line.
std::string lineText(const Control& control);
int lineLength(const Control& control);

// A selection as scripts see it: the characters at its fixed end and at the caret, counted from 1. Without a selection, `from` is the
// place of the caret and `to` is all zeros.
struct SelectionEnds {
  LinePosition from{};
  LinePosition to{};
};

SelectionEnds selectionEnds(const Control& control);

// Returns the place of the caret, counted from 1.
LinePosition caretFromOne(const Control& control);

// The following give the text the focus, and return the length of the new selection or `failed`.

// Selects from the caret; see msg::select.
int selectRange(Control& control, int columns, int lines);

int selectAll(Control& control);
int selectLine(Control& control);
int selectWord(Control& control);

// Selects between two characters that count from 1, and includes both. If `to` is all zeros, it only moves the caret and returns
// `succeeded`.
int selectText(Control& control, LinePosition from, LinePosition to);

// Starts a search with SearchOption flags, or goes on with it. Both return the length of the selected match, 0 without one, or `failed`.
int findText(Control& control, const std::string& pattern, int options);
int findNext(Control& control);

}  // namespace richtext::control
