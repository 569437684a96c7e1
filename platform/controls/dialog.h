#pragma once
// Dialogs. A dialog is built from a text template, lays out its controls by the size of their texts, and handles Tab, Enter, Escape,
// the arrow keys and mnemonics. The application supplies a dialog procedure and shows the dialog with dialogBox or createDialog.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/geometry.h"
#include "platform/files/library.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace platform {

// A window handle with the additional operations of a dialog. `id` is the id of one of the dialog's controls.
struct Dialog : Window {
  Dialog(Window window = {}) : Window(window) {}

  // Returns the object whose address was passed as the parameter of dialogBox or createDialog.
  template <class T>
  T& parameter() const {
    return object<T>(getWindowLong(GWL_USERDATA));
  }

  // Sets the result of the message that the dialog procedure is handling.
  void setResult(Param result) const;

  // Closes the dialog; a handler of the dialog that is running finishes first. dialogBox returns the `result` of the first call.
  void endDialog(Param result) const;

  void setDlgItemText(int id, std::string_view text) const;
  std::string getDlgItemText(int id) const;

  // Parses the control's text, ignoring spaces around it. Returns nullopt unless it is a whole number that fits an unsigned.
  std::optional<unsigned> getDlgItemInt(int id) const;

  // These set and return the state of a check box or radio button, one of the BST_ values.
  void checkDlgButton(int id, int state) const;
  int isDlgButtonChecked(int id) const;

  // Checks the button `id` and unchecks the other buttons from `firstId` to `lastId`.
  void checkRadioButton(int firstId, int lastId, int id) const;

  // Returns the next or previous visible and enabled tab stop, wrapping around, or `from` if there is none.
  // If `from` is no window, the search starts at the first or last control.
  Window getNextDlgTabItem(Window from, bool previous) const;
};

// A dialog procedure sees every message of its dialog first and returns nonzero if it has handled the message. The message's result is
// then the value given to setResult, or 0. There are two exceptions: for the WM_CTLCOLOR messages it returns the brush itself, and for
// WM_INITDIALOG it returns nonzero to have the first tab stop focused.
using DialogProc = Param (*)(Dialog dialog, unsigned message, Param wParam, Param lParam);

struct DialogDefinition;

// A parsed dialog template; it is immutable and cheap to copy. The text has one item on each line, and two spaces of indentation put an
// item inside the item above. dialogtemplate.cpp lists all keywords and options.
//
//   dialog "Login"
//     edit 311 "&Server Name:" limit=129
//     row
//       button 1 "OK" default
//       button 2 "Cancel"
class DialogTemplate {
 public:
  // Parses UTF-8 text. Throws std::invalid_argument with the line number and the reason if the text is malformed.
  explicit DialogTemplate(std::string_view text);

  // Parses the library's resource dialog/<id>.txt. Throws std::invalid_argument if it is missing or malformed.
  DialogTemplate(const Library& library, int id);

  const std::string& caption() const;
  const DialogDefinition& definition() const { return *definition_; }

 private:
  std::shared_ptr<const DialogDefinition> definition_;
};

// Says which top-level windows a modal dialog disables. A dialog without an owner always disables all of them.
enum class Modality { owner, allWindows };

// Runs a modal dialog. Returns the value given to endDialog, or -1 if the dialog could not be created or ended in another way.
// `parameter` reaches the dialog procedure as lParam of WM_INITDIALOG.
Param dialogBox(const DialogTemplate& dialogTemplate, Window owner, DialogProc proc, Param parameter = 0,
                Modality modality = Modality::owner);

// Creates a modeless dialog, which leaves its owner enabled. A template marked `child` gives a panel inside the owner.
// Returns no window if the dialog could not be created or has already ended.
Dialog createDialog(const DialogTemplate& dialogTemplate, Window owner, DialogProc proc, Param parameter = 0);

}  // namespace platform
