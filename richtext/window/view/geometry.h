#pragma once
// Converts between the document and the client area of its window, and scrolls the viewport to the caret. All lengths are screen pixels.

#include "richtext/window/engine.h"

namespace richtext {

// A point of the document. Its x counts from the left edge of the text area, and its y from the top of the first line.
struct DocumentPoint {
  int x = 0;
  long long y = 0;
};

DocumentPoint toDocument(const Viewport& view, Point client);

// A point that is very far outside the window is moved closer, though never into it.
Point toClient(const Viewport& view, DocumentPoint point);

// Returns the part of the client area that shows the document.
Rect viewRect(const Viewport& view);

// Returns the place of the caret at the top of its line.
DocumentPoint caretPoint(const Editor& editor);

// Returns the page of the caret as of the last pagination, counting from 0.
int caretPage(const Editor& editor);

// Scrolls up or down by the shortest distance that shows the caret's line.
void scrollToCaretLine(Engine& engine);

// Scrolls sideways if the caret is outside the view.
void scrollToCaretColumn(Engine& engine);

// These show the first or the last lines from their left edge.
void scrollToStart(Engine& engine);
void scrollToEnd(Engine& engine);

// Scrolls back if the view begins below the top of the last line.
void keepTopInText(Engine& engine);

}  // namespace richtext
