#pragma once
// Scrolls a control by lines, by pages, and to another of the rows that it shows.

#include "richtext/control/control.h"

namespace richtext::control {

// A negative number scrolls up.
void scrollLines(Control& control, int lines);

// These scroll by the height of the view, or turn a page of the preview, and go on to the neighboring row at the end of the document. They
// return the current row, or 1 while no rows are shown.
long scrollNextPage(Control& control);
long scrollPriorPage(Control& control);

// These return the current row, or `failed` while no rows are shown.
long scrollNextRow(Control& control);
long scrollPriorRow(Control& control);

// Row 0 stands for the first. Returns `succeeded` or `failed`.
int scrollToRow(Control& control, long row);

}  // namespace richtext::control
