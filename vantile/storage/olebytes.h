#pragma once
// The contents of an OLE object. They are part of neither the text nor the image of a definition, and are stored beside it as they are.

#include <functional>
#include <optional>
#include <string>

namespace vn {

// This lives in VnObject::state.
struct OleBytes {
  // The contents that were loaded last.
  std::optional<std::string> loaded;

  // Whoever displays the object sets this. A save then stores its result instead of `loaded`, or nothing if that is nullopt.
  std::function<std::optional<std::string>()> current;
};

}  // namespace vn
