#pragma once
// The dialogs in which the user chooses a file to open or to save. They only ask for the name; the file is not touched, and the current
// folder of the process does not change.

#include <optional>
#include <string>

#include "platform/controls/dialog.h"
#include "platform/window/window.h"

namespace platform {

struct OpenFileName {
  // The file types, such as "Text|*.txt|Pages|*.html;*.htm|". The last character is the separator. Patterns ignore case.
  std::string filter{};

  // The type that is shown first, counted from 1. It receives the type that the user has chosen.
  int filterIndex = 1;

  // The name to propose. It receives the full name of the chosen file.
  std::string file{};

  std::string title{};

  // The folder that is shown first, unless `file` names one. The default is the current folder.
  std::string initialDir{};

  // If this is set, a name that is typed without an extension gets that of the chosen type, or this one if the type has none. It may be
  // written as "txt" or "*.txt".
  std::string defExt{};

  bool mustExist = false;
  bool askOverwrite = false;

  // Whether there is a Help button, whose clicks go to the hook.
  bool help = false;

  // Further controls, which appear above the buttons. They must not have fixed positions.
  std::optional<DialogTemplate> extra{};

  // Receives WM_INITDIALOG, the WM_COMMAND messages of the further controls and of Help, and WM_DESTROY. `custData` is its parameter.
  DialogProc hook = nullptr;
  Param custData = 0;
};

// The ids of the dialogs' own controls, besides IDOK and IDCANCEL.
constexpr int fileHelpButtonId = 1038;
constexpr int fileFolderId = 1088;
constexpr int fileListId = 1120;
constexpr int fileTypeComboId = 1136;
constexpr int fileNameEditId = 1152;

// These return false, and leave `request` unchanged, if the user cancels.
bool getOpenFileName(Window owner, OpenFileName& request);
bool getSaveFileName(Window owner, OpenFileName& request);

}  // namespace platform
