#pragma once
// The commands on input fields that both the messages and the keyboard perform, and that concern more than the window's own document.

#include <string>

#include "richtext/window/engine.h"

namespace richtext {

// Stores the value of a field, and fits every paragraph that shows it in the body, the header and the footer. Returns false if the table
// lacks the id. This does not set `modified`.
bool storeFieldValue(Engine& engine, int id, std::string value);

// Moves the caret to the field that findNextField (edit/fields.h) finds. Returns its id, or 0 if there is none.
int goToNextField(Engine& engine, int options, const FieldIds* ids = nullptr);

}  // namespace richtext
