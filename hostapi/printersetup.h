#pragma once
// The dialog in which the user chooses a printer, its paper and the orientation.

#include <optional>

#include "platform/print/printer.h"
#include "platform/window/window.h"

namespace vm {

// Makes the user's choice the default of this process; see Printer::setCurrent. Returns false if the user cancels or there is no printer.
bool printerSetup(platform::Window owner);

// Lets the user change the settings for one job on `printer`. Returns nullopt if the user cancels. Where nobody can be asked, because there
// is no screen, `mode` is returned as it is.
std::optional<platform::DevMode> askForJobSettings(platform::Window owner, const platform::Printer& printer, const platform::DevMode& mode);

}  // namespace vm
