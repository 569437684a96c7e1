#pragma once
// The parts of dialogBox and createDialog that the other dialogs of this folder also use. This header is private to platform/controls.

#include "platform/controls/dialog.h"
#include "platform/controls/dialogdefinition.h"
#include "platform/draw/font.h"

namespace platform {

// Works like dialogBox, for a definition that was built in code.
Param runModalDialog(const DialogDefinition& definition, Window owner, Modality modality, DialogProc proc, Param parameter);

// Works like createDialog for a definition that was built in code, but does not show the dialog.
Window createHiddenPanel(const DialogDefinition& definition, Window owner, DialogProc proc, Param parameter);

// Returns the font of all dialogs.
Font dialogFont();

}  // namespace platform
