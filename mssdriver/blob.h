#pragma once
// Reads and writes one text, image or binary value as a whole. Both requests work while the connection has rows pending, belong to its
// transaction, and ignore the limits on the size of fetched texts.

#include "hostapi/database/dbblock.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void selectBlob(DbTransaction& block);
void updateBlob(DbTransaction& block);

}  // namespace mss
