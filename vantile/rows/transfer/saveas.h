#pragma once
// Writes a Vantile to a file in the format of a VnSaveType. The table of all formats is in vantile/host/saveformats.cpp, above the modules
// that write them.

#include <span>
#include <string_view>

#include "hostapi/tablewriter.h"
#include "vantile/record/instance.h"

namespace vn {

struct SaveFormat {
  // A VnSaveType.
  int type;

  // Returns false if the file could not be written. An existing file must then be as it was.
  bool (*save)(VnInstance& vantile, std::string_view file, vm::Headings headings);

  // The name and the file pattern in the save dialog, which offers only formats with a name.
  std::string_view name{};
  std::string_view pattern{};

  // Whether the dialog also offers the format with headings.
  bool offersHeadings = false;
};

// The formats are in the order of the save dialog, and must include VNSAVE_EXCEL. They must live as long as the library is loaded.
void installSaveFormats(std::span<const SaveFormat> formats);
std::span<const SaveFormat> saveFormats();

// Writes the displayed rows in a format that holds just a table.
bool saveTable(VnInstance& vantile, std::string_view file, vm::SaveType type, vm::Headings headings);

// The result is that of VNM_SAVEAS. A negative type asks for column headings, in the formats that have them. This may ask the user for the
// file and accepts the text being typed, so it may throw VantileGone.
long saveAs(VnInstance& vantile, std::string_view file, int type);

}  // namespace vn
