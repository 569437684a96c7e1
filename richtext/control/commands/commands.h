#pragma once
// The commands that the user gives a control with its pop-up menu and with Ctrl keys. The menu's ids are handled by CommandTable rows.

#include "richtext/control/control.h"

namespace richtext::control {

enum CommandId {
  deleteCommand = 302,
  cutCommand = 303,
  copyCommand = 304,
  pasteCommand = 305,
  headerFooterCommand = 306,
  propertiesCommand = 307,
  scrollCommand = 308,
  nextPageCommand = 309,
  nextRowCommand = 310,
  insertFileCommand = 311,
  findCommand = 312,
  findNextCommand = 313,
  findPreviousCommand = 314,
  replaceCommand = 315,
};

// Shows the pop-up menu at the mouse pointer. Returns the chosen command, which arrives later as WM_COMMAND, or 0.
int showPopupMenu(Control& control);

// Carries out the shortcut of a key that was pressed with Ctrl, and returns whether it has one.
bool runShortcut(Control& control, int key, bool withShift);

}  // namespace richtext::control
