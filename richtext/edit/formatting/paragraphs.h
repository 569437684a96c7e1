#pragma once
// Changes the format of the caret's paragraph, or of all paragraphs that the selection touches.

#include <functional>

#include "richtext/edit/editor.h"

namespace richtext {

// These three leave out the last line of a selection that ends at its start. The last one does not set `modified`.
void setAlignment(Editor& editor, Alignment alignment);
void setSpacing(Editor& editor, Spacing spacing);
void changeSelectedLines(Editor& editor, const std::function<void(Marks&)>& change);

// Replaces the tab list; the positions in printer pixels are computed from those in document units. If the list has a numbering area, the
// two marks of a fill-in stretch are put at the start of each paragraph that lacks them.
void setTabList(Editor& editor, TabList tabs);

// Lets `change` edit a copy of each paragraph's tab list (see model/tabedits.h), and stores it if the result is true. Returns that result
// for the caret's paragraph, which comes last.
bool changeTabLists(Editor& editor, const std::function<bool(TabList&)>& change);

// Converts the page and all tab stops to another number of units per inch. The layout stays as it is.
void setDocumentUnits(Editor& editor, int unitsPerInch);

// Moves the right indents of all paragraphs. The lines are not broken anew.
void moveRightIndents(Editor& editor, Length distance);

}  // namespace richtext
