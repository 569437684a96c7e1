#pragma once
// Writes the rows as text that is laid out like the Vantile itself: each band becomes lines of quoted fields.

#include <string_view>

#include "vantile/record/instance.h"

namespace vn::html {

struct TextGridFormat {
  // Every field stands between two quotes and is followed by the separator, even the last one of a line.
  std::string_view separator;
  std::string_view quote;
  std::string_view lineEnd;
};

// Returns false, and leaves an existing file as it was, if the file cannot be written or the Vantile has no text, like a graph. May throw
// VantileGone.
bool saveTextGrid(VnInstance& vantile, std::string_view file, const TextGridFormat& format);

}  // namespace vn::html
