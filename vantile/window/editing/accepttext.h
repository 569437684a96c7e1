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
// notification. If the owner accepts it, the item stays as it is by then, for example saved. If the owner refuses it after all, the item
// gets its former value back. But as long as the owner waits for the user's answer to a question, the text counts as rejected.
bool acceptText(VnInstance& vantile);

// Accepts the text only if the user has typed one. Returns false if it was rejected.
bool acceptTypedText(VnInstance& vantile);

// Like acceptText, for a value that was chosen with a check box or a radio button.
bool acceptChosenValue(VnInstance& vantile, const std::string& value);

// Takes out the criterion of a check box, of radio buttons or of a list, where no text can be deleted. Returns false if the current cell is
// another one.
bool clearChosenCriterion(VnInstance& vantile);

// Remembers the item for cancelEdit, unless the user has already chosen another value for it since the cell was entered. Call this before
// an entry of a list is chosen.
void rememberItemBeforeChoice(VnInstance& vantile);

// Call this when rows no longer count as modified. If the current row is one of them, its choice has been saved, and cancelEdit goes back
// no further.
void keepSavedChoice(VnInstance& vantile);

// Discards the typed text or, if there is none, gives the item back the value that it had before the user has chosen entries of the cell's
// list. The owner is notified of that as of any other change.
void cancelEdit(VnInstance& vantile);

// Returns the result of the expression function gettext(): the text being accepted, otherwise that of the edit window. Returns nullopt if
// there is neither.
std::optional<std::string> currentEditText(VnInstance& vantile);

}  // namespace vn
