#pragma once
// Writes a Vantile to a file in the format of a VnSaveType. The formats that hold just a table of its rows are written here. Those that
// hold more are known to modules above this one, which register them.

#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// A static object of this type adds a format.
struct SaveFormat {
  // Returns false if the file could not be written. An existing file must then be as it was.
  using Save = bool (*)(VnInstance& vantile, std::string_view file);

  SaveFormat(int type, Save save);
};

// The result is that of VNM_SAVEAS. A negative type asks for column headings, in the formats that have them. This may ask the user for the
// file and accepts the text being typed, so it may throw VantileGone.
long saveAs(VnInstance& vantile, std::string_view file, int type);

}  // namespace vn
