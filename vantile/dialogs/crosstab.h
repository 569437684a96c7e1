#pragma once
// The dialog "Crosstab Definition", in which the user drags the source columns into the columns, rows and values of a crosstab.

#include <optional>

#include "vantile/crosstab/source.h"
#include "vantile/record/instance.h"

namespace vn {

struct CrosstabChoices {
  crosstab::Texts texts{};

  // Whether each retrieve makes the columns that its rows need. Otherwise the present ones become fixed.
  bool rebuildsColumns = true;
};

// Returns what the user has accepted, and changes nothing itself. Returns nullopt if the user cancels, or if the dialog cannot be shown. If
// the crosstab's lists do not fit its source, a message box says so. May throw VantileGone.
std::optional<CrosstabChoices> askForCrosstabChoices(VnInstance& vantile);

}  // namespace vn
