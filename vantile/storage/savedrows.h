#pragma once
// Keeps the rows of a Vantile in a storage. Each buffer has a row stream, a stream of original values and a storage for the rows of
// children; the elements of the delete and filter buffers exist only if these have rows. Whoever writes rows removes the elements that an
// earlier save has left, or its deleted rows would come back and be deleted again by the next update.

#include <memory>
#include <string_view>

#include "platform/storage/storage.h"
#include "vantile/record/instance.h"
#include "vantile/storage/rowstreams.h"

namespace vn {

using platform::Storage;

// The stream of the change sources, which is written and read with the state of the rows.
constexpr std::string_view sourcesStreamName = "RSM";

// These first fetch what a retrieve as needed has left. They return false if that fails, if the rows of the children cannot be saved, and
// for a crosstab that has no source yet. They call foreign code, and may throw VantileGone.
bool putRows(Storage& into, VnInstance& vantile, RowState state);

// Writes only the primary buffer, without state and original values.
bool putPrimaryRows(Storage& into, VnInstance& vantile);

// Writes the empty data set, a row stream that makes a load fail and leave no rows.
void putEmptyDataSet(Storage& into);

// Copies the primary rows with their children. Returns false, and changes nothing, if `from` has no rows.
bool copyPrimaryRows(const Storage& from, Storage& into);

// Replaces the Vantile's rows, arranges them and notifies the listeners once, which may throw VantileGone. Returns false if a stream is
// damaged; the Vantile then has the rows that were read so far. It also returns false, and changes nothing, if the storage has no rows or
// an update is running.
bool takeRows(std::shared_ptr<const Storage> from, VnInstance& vantile, RowState state);

}  // namespace vn
