#pragma once
// Saves and restores the rows of nested reports and drop-down Vantiles. Each child, at any depth, has one row stream, whose name says
// which row and object it belongs to. A load only puts these streams aside with the parent's view; whoever creates a child later calls
// restoreRows instead of retrieving. The functions here call foreign code, and may throw VantileGone.

#include <array>
#include <memory>
#include <vector>

#include "platform/storage/storage.h"
#include "vantile/record/instance.h"
#include "vantile/rows/transfer/attached.h"
#include "vantile/storage/rowstreams.h"

namespace vn {

// The storages for the children of the rows in each Rows::Buffer. The storage of a buffer that is not saved is null.
using ChildStorages = std::array<std::shared_ptr<platform::Storage>, 3>;

// Returns false if a child is listed twice, or if the parent's rows change meanwhile.
bool putChildRows(const ChildStorages& into, VnInstance& parent, RowState state);

// Call this when the parent's rows have just been loaded and are still in their saved order. It calls no foreign code. The storages are
// forgotten when those rows are discarded.
void rememberChildRows(View& parent, const ChildStorages& from, RowState state);

// `none` means that the parent's rows were not loaded from a storage. In all other cases the child must not
// ask for a connection, but may use one that the application has lent.
enum class SavedRows { none, restored, missing, damaged };

// Gives the child the rows that were saved for it. It stays as it is if there are none, and gets those in front of any damage. The caller
// arranges the rows of a nested report, because their order may depend on its drop-down Vantiles, which have to be restored first.
SavedRows restoreRows(View& parent, const Attached& child);

// Returns the parent's rows for which restoreRows has the rows of this nested report.
std::vector<long> rowsWithSavedReport(View& parent, const VnObject& report);

// Restores the drop-down Vantiles that already exist and share no rows. Returns false if the stream of one of them is missing or damaged.
bool restoreDropDownRows(VnInstance& parent);

}  // namespace vn
