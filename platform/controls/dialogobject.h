#pragma once
// A modal dialog as an object, which spares its author the dialog procedure. A class derives from DialogObject, keeps what the user
// enters in its members, and calls run.

#include "platform/controls/dialog.h"
#include "platform/window/window.h"

namespace platform {

class DialogObject {
 public:
  DialogObject() = default;
  DialogObject(const DialogObject&) = delete;
  virtual ~DialogObject() = default;

 protected:
  // Shows the dialog until it ends. Returns true if it was ended by accept. Cancel, Escape and the close box need no handler.
  bool run(const DialogDefinition& definition, Window owner);

  void accept() const;
  void cancel() const;

  // Fills the controls. The first tab stop already has the focus.
  virtual void start() = 0;

  // Handles the notification `code` from the control `id`. Changing the text of an edit in start already calls this.
  virtual void command(int id, int code) = 0;

  // Sees every message but WM_INITDIALOG first, and returns true if it has handled the message.
  virtual bool filterMessage(unsigned /*message*/, Param /*wParam*/, Param /*lParam*/) { return false; }

  // Returns the object of an open dialog, or null. A subclassed control finds it through its parent.
  static DialogObject* objectOf(Window window);

  Dialog dialog;

 private:
  static Param dialogProc(Dialog window, unsigned message, Param wParam, Param lParam);
};

}  // namespace platform
