#pragma once
// Texts from outside become values of their columns.

#include <optional>
#include <string>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

struct ValidatedText {
  enum Outcome { unchanged, changed, rejected } outcome;
  DbValue value{};  // of a changed one
};
bool requiresValue(const VnColumnObject& object);

enum ItemErrorAction { showMessage, rejectSilently, acceptAnyway, keepOldValue };  // of an owner to an item error
// Tells the owner what does not fit, and the person unless the owner has dealt with it.
ItemErrorAction reportItemError(VnInstance& vantile, const std::optional<std::string>& text, long row, int column, bool isMissing = false);

// No text is the null. What does not fit is shown to the owner and to the person; `shownBy` has an edit style to follow, null: none.
ValidatedText validateText(VnInstance& vantile, std::optional<std::string> text, long row, int column, const VnColumnObject* shownBy);

}  // namespace vn
