#pragma once
// The font dialog, in which the user chooses the face, size, style and color of text and sees a sample of it.

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

struct FontDialogRecord {
  // With a size of 0 or without a face name, the dialog starts with the first face in its first size.
  FontDescription description{};

  // On return this says that only the screen has the chosen face, so its height is in screen pixels.
  bool isScreenFont = false;

  // The state of the check box "Screen fonts".
  bool listsScreenFonts = false;

  // On return, these FontChange and Style flags say what the user has chosen, even if the description had that value already. Text with
  // different formats should get only this.
  int changes = 0;
  int changedStyles = 0;
};

// Returns false after Cancel. The record is edited while the dialog is open, so it must then be discarded.
bool fontDialogBox(Window owner, FontDialogRecord& record);
Param fontDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

}  // namespace richtext::control
