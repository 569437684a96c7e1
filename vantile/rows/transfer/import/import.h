#pragma once
// Appends the rows of a string, the clipboard or a file to a Vantile. Each item is checked and converted like a typed text.

#include <string>

#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

// Translates a text that a table column displays by its list or code table into the value to store, which is nullValueText for null, and
// returns any other text as it is. The lists belong to a higher module.
using ListTranslation = std::string (*)(const VnInstance& vantile, int column, std::string text);

// The result is that of VNM_IMPORT. With a null request the user is asked for a file. A refused item is reported to the owner and the user,
// so this may throw VantileGone.
long importRows(VnInstance& vantile, const VnImportRequest* request, ListTranslation translateListedText);

}  // namespace vn
