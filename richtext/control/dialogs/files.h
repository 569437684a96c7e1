#pragma once
// Five dialogs that ask for the name of a document or a picture, with a list of files and a list of folders. They only choose the name
// and touch no file. The control has no command that opens them.

#include <string>

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

// The values are the ids of the templates. Only `save` accepts the name of a file that does not exist.
enum class FileDialogKind { open = 200, insert = 300, save = 400, insertPicture = 1200, remove = 1300 };

struct FileChoice {
  // The folder in which the dialog starts; empty stands for the current one. On return it ends with "/".
  std::string folder{};

  std::string name{};

  // For documents 0 to 3 stand for the native format, ANSI text, OEM text and RTF. For pictures 0 to 5 stand for BMP, PCX, GIF, TIFF,
  // Targa and WMF. A name without an extension gets that of the format.
  int format = 0;
};

// Returns false after Cancel, which leaves `choice` as it was.
bool fileDialogBox(Window owner, FileDialogKind kind, FileChoice& choice);

}  // namespace richtext::control
