#pragma once
// The parts of dialogBox and createDialog that messageBox and propertySheet also use. This header is private to platform/controls.

#include "platform/controls/dialog.h"
#include "platform/controls/dialogdefinition.h"
#include "platform/draw/font.h"

namespace platform {

// Says which top-level windows a modal dialog disables. A dialog without an owner always disables all of them.
enum class Modality { owner, allWindows };

// Works like dialogBox, for a definition that was built in code and with a choice of modality.
Param runModalDialog(const DialogDefinition& definition, Window owner, Modality modality, DialogProc proc, Param parameter);

// Works like createDialog for a definition that was built in code, but does not show the dialog.
Window createHiddenPanel(const DialogDefinition& definition, Window owner, DialogProc proc, Param parameter);

// Returns the font of all dialogs.
Font dialogFont();

}  // namespace platform
