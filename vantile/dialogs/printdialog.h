#pragma once
// The Print dialog, in which the user chooses the printer, the number of copies and the pages before a job starts.

#include "vantile/record/instance.h"

namespace vn {

// Stores the user's choices in the Vantile's print settings, which does not count as a modification of the definition. The print file of
// an earlier job is forgotten in any case. Returns false if the user cancels. May throw VantileGone.
bool askForPrintSettings(VnInstance& vantile);

}  // namespace vn
