#pragma once
// Keeps the rows of two Vantiles in step. One of them hands all its rows to a partner; from then on each sends the other only its changed
// rows, as a blob (changeblob.h). A row is recognized by its id in the Vantile from which it came.

#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// Stores a blob of the rows that are new or modified, or have been sent to the database since the last blob, and returns its size.
// A row that was deleted unmodified has no status, and is left out. A new row that the partner knows is sent once more when it is deleted.
// Returns VNC_NOTCHANGES if there is no such row, and VNE_STORAGE if a value cannot be encoded. This may throw VantileGone.
long getChanges(VnInstance& vantile, std::string& blob);

// Applies the blob, arranges the rows and notifies the listeners, which may throw VantileGone. Returns VN_OK, or a VnChangesResult after
// which nothing has changed.
int setChanges(VnInstance& vantile, std::string_view blob);

// Notes that a partner has all rows of this Vantile, because it was given them or has sent them itself.
void noteSharedState(VnInstance& vantile);

// Returns a blob of the change counts. From now on those changes count as reported.
std::string getStateStatus(VnInstance& vantile);

}  // namespace vn
