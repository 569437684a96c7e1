#pragma once
// The dialogs that ask for the file to import a graph's data from, or to save it in. Both return nullopt if the user cancels.

#include <optional>
#include <string>

#include "hostapi/tablewriter.h"
#include "platform/window/window.h"

namespace vn::graph {

struct SaveTarget {
  std::string file;
  vm::SaveType type;
  vm::Headings headings;
};

std::optional<std::string> askForImportFile(platform::Window owner);

// `headings` is the first state of the dialog's check box.
std::optional<SaveTarget> askForSaveTarget(platform::Window owner, vm::Headings headings);

}  // namespace vn::graph
