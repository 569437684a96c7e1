#pragma once
// The part of dialogBox that messageBox also uses. This header is private to platform/controls.

#include "platform/controls/dialog.h"
#include "platform/controls/dialogdefinition.h"

namespace platform {

// Says which top-level windows a modal dialog disables. A dialog without an owner always disables all of them.
enum class Modality { owner, allWindows };

// Works like dialogBox, for a definition that was built in code and with a choice of modality.
Param runModalDialog(const DialogDefinition& definition, Window owner, Modality modality, DialogProc proc, Param parameter);

}  // namespace platform
