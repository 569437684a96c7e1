#pragma once
// Finds the ends of the pages and marks them in the text (Marks::pageEnd). The marks are as old as the last pagination: an edit does not
// move them. Pagination goes on from where it stopped, unless the text or the height of the page has changed since; then it starts over,
// which is quick because only marks that differ are touched. These functions notify the parent; see notifications.h.

#include "richtext/layout/pages.h"
#include "richtext/window/engine.h"

namespace richtext {

// Forgets the heights of the header and the footer, as a new document requires.
void resetPagination(Engine& engine);

// Makes the pages that are found from now on shorter by what this header and footer take.
void reserveRoomForPanes(Engine& engine, Panes panes);

// Paginates the rest of the document, if anything has changed since the last pagination or that has not reached the end.
void completePagination(Engine& engine);

// Returns where the page begins on which the top of a line is, as of the last pagination.
PageStart pageStartOf(Engine& engine, LineView line);

// Completes the pagination, and puts the caret at the start of a page, counted from 0, or of the last page. A caret that is on that
// page already only goes to the start of its line.
void moveToPage(Engine& engine, int page);

// The page of the caret or, on a line that is higher than a page, the page of that line to which moveToPage or showPageOfLine went last.
int currentPage(Engine& engine);
void showPageOfLine(Engine& engine, int page);

// Sends headingBreaks or attachedText for a line, and returns the parent's result.
Param notifyOfHeading(Engine& engine, Notification notification, int line);

}  // namespace richtext
