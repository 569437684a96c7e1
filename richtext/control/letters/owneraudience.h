#pragma once
// The audience of a control that is the window of a rich text Vantile: the Vantile, and through it the Vantile's owner. It also stores
// what the user types into a field in the current row.

#include <memory>
#include <string>

#include "richtext/control/control.h"

namespace richtext::control {

std::shared_ptr<Audience> makeOwnerAudience(Control& control);

// Goes to the field of a column because the owner asks for it. If the user is in the middle of a text, the rest is meant for that field
// only if a key or a click is being handled.
void takeUserToField(Control& control, int column, const std::string& name);

// Closes the edit of a field, if one is open, without storing its text in the row.
void discardFieldEdit(Control& control);

// Stores what the user has typed into a field so far, and lets them go on. If the row refuses the text, the edit ends. Returns false if the
// owner is still deciding on it.
bool acceptFieldEdit(Control& control);

}  // namespace richtext::control
