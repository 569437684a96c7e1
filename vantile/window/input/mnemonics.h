#pragma once
// Activates objects by a character. A column reacts to its "accelerator" property. A check box, a radio button or a button also reacts to
// the mnemonic of its label, the character that follows an ampersand as in "&Save". Case does not matter.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// Makes the column with this character current, or clicks the button with it. If the column is already current, its check box is toggled
// or its radio button selected. Returns false if no object has the character.
bool jumpToMnemonic(VnInstance& vantile, Param character);

// Like jumpToMnemonic, but considers only the current cell.
bool applyMnemonicInCell(VnInstance& vantile, Param character);

}  // namespace vn
