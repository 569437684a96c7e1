#pragma once
// Turns the text that the user has entered in the current cell into the value of its item. The text is validated, the owner is asked, and
// only then is the item changed.

#include <optional>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/rows/codetable.h"

namespace vn {

// Accepts the typed text. Returns whether the focus may leave the cell: false if the text was rejected, or if nothing was typed and the
// column requires a value that the item lacks. The owner may call this during VNN_ITEMCHANGED; the text is then stored without a second
// notification, and the item gets its former value back if the owner refuses the text after all.
bool acceptText(VnInstance& vantile);

// Returns whether the user has typed a text that has been neither accepted nor discarded.
bool hasTypedText(VnInstance& vantile);

// Accepts the text only if the user has typed one. Returns false if it was rejected.
bool acceptTypedText(VnInstance& vantile);

// Like acceptText, for a value that was chosen with a check box or a radio button.
bool acceptChosenValue(VnInstance& vantile, const std::string& value);

// Returns the result of the expression function gettext(): the text being accepted, otherwise that of the edit window. Returns nullopt if
// there is neither.
std::optional<std::string> currentEditText(VnInstance& vantile);

}  // namespace vn
