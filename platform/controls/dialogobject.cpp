#include "platform/controls/dialogobject.h"

#include <string_view>

#include "platform/controls/dialogkeys.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/modaldialog.h"
#include "platform/window/messages.h"

namespace platform {
namespace {

constexpr std::string_view dialogObjectProperty = "DialogObject";

}  // namespace

bool DialogObject::run(const DialogDefinition& definition, Window owner) {
  return runModalDialog(definition, owner, Modality::owner, dialogProc, param(this)) == IDOK;
}

void DialogObject::accept() const { dialog.endDialog(IDOK); }

void DialogObject::cancel() const { dialog.endDialog(IDCANCEL); }

DialogObject* DialogObject::objectOf(Window window) { return reinterpret_cast<DialogObject*>(window.getProp(dialogObjectProperty)); }

Param DialogObject::dialogProc(Dialog window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_INITDIALOG) {
    DialogObject& starting = object<DialogObject>(lParam);
    starting.dialog = window;
    focusAndSelectAll(Window(wParam));
    window.setProp(dialogObjectProperty, lParam);
    starting.start();
    return 0;
  }

  DialogObject* const self = objectOf(window);
  if (!self) return 0;
  if (self->filterMessage(message, wParam, lParam)) return 1;
  if (message != WM_COMMAND) return 0;

  if (loWord(wParam) == IDCANCEL) {
    self->cancel();
  } else {
    self->command(loWord(wParam), hiWord(wParam));
  }
  return 1;
}

}  // namespace platform
