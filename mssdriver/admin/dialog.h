#pragma once
// A dialog of the driver as an object. A class derives from AdminDialog, names the type of the dialog's parameter, and dialogProc makes a
// dialog procedure of it. The object is created at WM_INITDIALOG and lives as long as the dialog's window.
//
//   class NewGroupDialog : public AdminDialog {
//    public:
//     using Parameter = GroupsDialog;
//     NewGroupDialog(platform::Dialog dialog, GroupsDialog& parent);
//     ...
//   };
//   dialogProc<NewGroupDialog>(dialog, message, wParam, lParam);

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/controls/dialog.h"
#include "platform/window/messages.h"

namespace mss {

// The results with which the driver's dialogs end.
constexpr platform::Param dialogCancelled = 0;
constexpr platform::Param dialogAccepted = 1;

class AdminDialog {
 public:
  explicit AdminDialog(platform::Dialog dialog) : dialog(dialog) {}
  virtual ~AdminDialog() = default;
  AdminDialog(const AdminDialog&) = delete;

  // Fills the controls. Returns true to give the first control the focus, or false if it has set the focus itself.
  virtual bool start() = 0;

  // Handles the notification `code` from the control `id`. Changing the text of an edit in start() already calls this.
  virtual void command(int id, int code) = 0;

 protected:
  void enable(int id, bool enabled) const { dialog.getDlgItem(id).enableWindow(enabled); }

  // Shows a message box with the stop icon.
  void showError(std::string_view text, std::string_view caption) const;

  // Replaces the items of the list box `id`. Nothing is selected afterwards.
  void fillList(int id, std::span<const std::string> items) const;

  // Selects the item that equals `text`, case included, in a single-selection list box. Returns false if there is none.
  bool selectItem(int id, std::string_view text) const;

  // Returns the text of the selected item of a single-selection list box, or nullopt if none is selected.
  std::optional<std::string> selectedItem(int id) const;

  const platform::Dialog dialog;
};

// Runs the modal dialog whose template is resources/kqmss80/dialog/<templateId>.txt, and returns its result.
// `parameter` is the address of the Parameter of the dialog's class.
platform::Param runDialog(int templateId, platform::Window owner, platform::DialogProc proc, const void* parameter);

// The two halves of dialogProc that do not depend on the class.
void attachToDialog(platform::Dialog dialog, std::shared_ptr<AdminDialog> object);
platform::Param forwardToObject(platform::Dialog dialog, unsigned message, platform::Param wParam);

// The dialog procedure for the class T. A dialog that is started without a parameter ends at once as cancelled.
template <class T>
platform::Param dialogProc(platform::Dialog dialog, unsigned message, platform::Param wParam, platform::Param lParam) {
  if (message == platform::WM_INITDIALOG && dialog.isWindow()) {
    if (lParam) {
      attachToDialog(dialog, std::make_shared<T>(dialog, platform::object<typename T::Parameter>(lParam)));
    } else {
      dialog.endDialog(dialogCancelled);
    }
  }
  return forwardToObject(dialog, message, wParam);
}

// The same with the parameter types of the exported dialog procedures, which receive the window as its id.
template <class T>
platform::Param exportedDialogProc(platform::Param window, unsigned message, platform::Param wParam, platform::Param lParam) {
  return dialogProc<T>(platform::Window(window), message, wParam, lParam);
}

}  // namespace mss
