#pragma once
// Writes a Vantile to a file in the format of a VnSaveType. The modules that know the formats are above this one, and register them.

#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// A static object of this type adds a format.
struct SaveFormat {
  // Returns false if the file could not be written. An existing file must then be as it was.
  using Save = bool (*)(VnInstance& vantile, std::string_view file);

  SaveFormat(int type, Save save);
};

// The result is that of VNM_SAVEAS. A negative type asks for column headings, in the formats that have them.
long saveAs(VnInstance& vantile, std::string_view file, int type);

}  // namespace vn
