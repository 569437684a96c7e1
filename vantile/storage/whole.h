#pragma once
// Saves everything that is needed to bring a Vantile back without its libraries and its database: the definition as it is now, the
// contents of OLE objects, the definitions of the children, and all rows. takeDefinition and takeRows read such a storage.

#include <string_view>

#include "platform/storage/storage.h"
#include "vantile/record/instance.h"
#include "vantile/storage/rowstreams.h"

namespace vn {

// Returns false if any part cannot be saved; the storage is then incomplete. This calls foreign code, and may throw VantileGone.
bool putWhole(platform::Storage& into, VnInstance& vantile, RowState state);

// Writes such a storage, without row state, as a compound file. Returns false if that fails; an existing file is then as it was.
bool saveReport(VnInstance& vantile, std::string_view file);

}  // namespace vn
