#pragma once
// Moves the caret as the keys and the vertical scroll bar do. To the commands of edit/moves.h these functions add what needs a window: the
// state of Shift and Ctrl, the x that the caret keeps, and the way in which the view follows. Each ends the editing of a field first, and
// does nothing if the field's text is refused.

#include "richtext/edit/moves.h"
#include "richtext/window/engine.h"

namespace richtext {

bool isShiftDown();
bool isControlDown();

void pressLeft(Engine& engine);
void pressRight(Engine& engine);
void pressHome(Engine& engine);
void pressEnd(Engine& engine);

void moveCaretByLine(Engine& engine, Direction direction);

// Moves the caret line by line until the view has to scroll.
void moveCaretUntilViewScrolls(Engine& engine, Direction direction);

// Moves the caret and the view by almost the height of the view, so that the caret keeps its place in the window.
void moveCaretByPage(Engine& engine, Direction direction);

// A series of vertical moves aims at the x at which the first one began. This ends the series, and so does any other move of the caret.
void forgetGoalX(Engine& engine);

}  // namespace richtext
