#pragma once
// Appends the rows of a string, the clipboard or a file to a Vantile. Each item is checked and converted like a typed text.

#include "include/kqvne80.h"
#include "vantile/record/instance.h"

namespace vn {

// The result is that of VNM_IMPORT. With a null request the user is asked for a file. A refused item is reported to the owner and the user,
// so this may throw VantileGone.
long importRows(VnInstance& vantile, const VnImportRequest* request);

}  // namespace vn
