#pragma once
// What the dialogs of the control have in common. Each one edits a record of its caller. It is a class that derives from RecordDialog and
// is constructed from the dialog and that record; recordDialogProc makes a dialog procedure of the class, and runDialog shows it.

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "richtext/protocol.h"

namespace richtext::control {

// What most dialogs return.
enum DialogResult { dialogCancelled, dialogAccepted };

class RecordDialog {
 public:
  explicit RecordDialog(platform::Dialog dialog) : dialog(dialog) {}
  virtual ~RecordDialog() = default;

  // Returns what a dialog procedure returns.
  Param handleMessage(unsigned message, Param wParam, Param lParam);

 protected:
  // Fills the controls. Afterwards the first tab stop gets the focus.
  virtual void start() = 0;

  // Handles the notification `code` from the control `id`, except for Cancel. A text that start sets already causes one.
  virtual void command(int id, int code) = 0;

  virtual void cancel() { dialog.endDialog(dialogCancelled); }

  // Only a dialog with owner-drawn lists needs to override this.
  virtual void drawItem(const platform::DrawItem& /*item*/) {}

  Window item(int id) const { return dialog.getDlgItem(id); }
  bool isChecked(int id) const { return dialog.isDlgButtonChecked(id) == platform::BST_CHECKED; }

  // These treat radio buttons as one value, which is the index into `ids`. An invalid index stands for the first button.
  int checkedIndex(std::span<const int> ids) const;
  void checkIndex(std::span<const int> ids, int index) const;

  const platform::Dialog dialog;
};

// The dialog procedure for the class T. The parameter of the dialog is the address of a Record.
template <class T, class Record>
Param recordDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam) {
  auto& open = platform::controlsOfType<T>();
  if (message == platform::WM_INITDIALOG) open[dialog.id()] = std::make_shared<T>(dialog, platform::object<Record>(lParam));
  const std::shared_ptr<T> handler = platform::findControl<T>(dialog);
  if (message == platform::WM_DESTROY) open.erase(dialog.id());
  return handler ? handler->handleMessage(message, wParam, lParam) : 0;
}

// Shows a template of the library modally and returns its result, or `cancelResult` if the dialog was destroyed with its owner.
int runDialog(int templateId, Window owner, platform::DialogProc proc, void* record, int cancelResult = dialogCancelled);

// Shows a text in a combo box that can be typed into, and selects the item that has exactly this text, if there is one.
void showInBox(Window box, const std::string& text);

// Draws an item of an owner-drawn list as a bitmap resource, unless `bitmapId` is 0, followed by a text.
void drawBitmapAndText(const platform::DrawItem& item, int bitmapId, std::string_view text);

}  // namespace richtext::control
