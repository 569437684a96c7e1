#pragma once
// Gives the columns with the edit style "ddvn" their lists, and the lists their rows. Each column object has a list of its own, which is
// saved and restored with the rows of its parent. The functions also reach the lists of lists.

#include "hostapi/database/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/view.h"
#include "vantile/storage/children.h"

namespace vn {

// Makes the lists match the columns' edit styles. A column keeps its list as long as "ddvn.name" stays the same. After a change of the
// name, the new list uses the connection of the old one but none of its rows. This may throw VantileGone.
void loadLookups(VnInstance& vantile);

// Loads the lists, and retrieves those that are marked "autoretrieve", have no rows, share none and need no arguments. They use the
// Vantile's connection, and their database errors are reported as its own. This may throw VantileGone.
void prepareLookups(VnInstance& vantile);

// Loads the lists of a nested report, and gives them the rows that were saved with `view`, one of its views. Returns `none` if that view
// was not loaded from a storage, and `damaged` if the rows of any list are. This may throw VantileGone.
SavedRows restoreLookups(VnInstance& nested, View& view);

// Lends a connection to the Vantile, its lists and its nested reports. Null takes it back.
void lendTransaction(VnInstance& vantile, Transaction* transaction);

// Takes the connection back from all of these, wherever it is the one in use.
void withdrawTransaction(VnInstance& vantile, const Transaction* transaction);

}  // namespace vn
