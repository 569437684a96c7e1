#pragma once
// The audience of a control that is the window of a rich text Vantile: the Vantile, and through it the Vantile's owner. It also stores
// what the user types into a field in the current row.

#include <functional>
#include <memory>

#include "richtext/control/control.h"

namespace richtext::control {

std::shared_ptr<Audience> makeOwnerAudience(Control& control);

// Records that a column has the item focus, without notifying the owner.
void setCurrentColumn(Control& control, int column);

// Closes the edit of a field, if one is open, without storing its text in the row.
void discardFieldEdit(Control& control);

// Stores what the user is typing into a field, and runs `work`. The user goes on typing afterwards, unless the text has been refused or the
// field has changed. Returns false if the owner has not decided on the text yet.
bool storeFieldEdit(Control& control, const std::function<void()>& work = {});

}  // namespace richtext::control
