#pragma once
// Draws a whole Vantile as one picture that stays sharp at any size: all rows on a single page, as a window would show them.

#include <optional>
#include <string_view>

#include "platform/draw/metafile.h"
#include "vantile/record/instance.h"

namespace vn {

// Unless both sides of `requestedSize` are positive, the picture is as large as its contents. With OLE objects it always is, and at least
// as large as the window. Returns nullopt if a side would exceed 32767 pixels. Expressions may call the host, so this may throw
// VantileGone.
std::optional<platform::MetafilePict> drawAsMetafile(VnInstance& vantile, Size requestedSize = {});

// Writes the picture as a placeable metafile. Returns false if there is no picture or the file could not be written.
bool saveMetafile(VnInstance& vantile, std::string_view file);

}  // namespace vn
