#pragma once
// The editing of an input field by the user. Typing at a field opens an overlay (view/overlay.h) over it. The edit ends when its text is
// stored, which the parent may change or refuse, or when it is cancelled.

#include "richtext/window/engine.h"

namespace richtext {

// Handles a byte that is typed while the caret holds a field, or while one is edited. A blank opens the edit with the field's text
// selected, and any other byte replaces that text. It beeps if the field cannot be edited.
void typeIntoField(Engine& engine, char byte);

// Stores the text of the field that is being edited in this window, or in the header or footer of its document. Returns false if the
// parent refuses the text.
bool endFieldEdit(Engine& engine);

// Closes an open edit without storing its text.
void closeFieldEdit(Engine& engine);

// Returns whether msg::suspendFieldEdit lets messages work on the document although an edit is open.
bool isFieldEditSuspended(Engine& engine);

// Moves the caret to the next or previous field that the user can edit. An open edit is stored, and goes on at that field.
void tabToField(Engine& engine, bool goesForward);

}  // namespace richtext
