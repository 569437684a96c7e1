#pragma once
// Applies the context of a posted page to the rows of a Vantile, which need not be the one that made the page.

#include <optional>

#include "include/kqvne80.h"
#include "vantile/html/context/readcontext.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn::html {

struct AppliedContext {
  // VN_OK, or the negative code of the first change that failed. Earlier changes remain.
  int result = VN_OK;

  // The browser's current row. It is not found if another user has deleted it, or if it has no key and rows have moved since.
  TrackedRow currentRow{};

  // Where the first row is, or was, that another user has changed or deleted.
  std::optional<long> refusedRow{};

  // Another user has changed the current row, so that it must not be deleted.
  bool hasCurrentRowChanged = false;

  // False if rows had been added, removed or moved since this Vantile made the page, so that a row number from there may belong to another
  // row. Those of other Vantiles count as current.
  bool hasCurrentRowNumbers = true;
};

// Applies the changes to the rows and turns to the page of the context. May throw VantileGone.
AppliedContext applyContext(VnInstance& vantile, const Context& context);

}  // namespace vn::html
