#pragma once
// Opens the document in a cell of a blob column, after a double click or on request of the application. An empty cell gets a new document.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

// Lets the server of the document edit it. Without a server, nothing happens to a document that exists already. Rows count from 0, and the
// row must exist.
void openDocument(VnInstance& vantile, VnTableBlob& blob, long row);

}  // namespace vn
