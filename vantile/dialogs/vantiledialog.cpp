#include "vantile/dialogs/vantiledialog.h"

#include <string>

#include "platform/controls/messagebox.h"
#include "platform/files/library.h"
#include "platform/window/messages.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/owner.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;

bool VantileDialog::show(VnInstance& vantile, Window owner) {
  if (!mayShowMessageBox(vantile)) return false;

  vantileWindow_ = windowOf(vantile);
  const DialogTemplate content(*Library::loadLibrary("kqvne80"), description_.templateId);
  return callForeign(vantile, [&] { return run(content.definition(), owner.isWindow() ? owner : vantileWindow_); });
}

void VantileDialog::showMessage(const VnInstance& vantile, std::string_view text) const {
  const std::string caption = vantile.messageTitle.empty() ? message(description_.messageTitle) : vantile.messageTitle;
  callForeign(vantile, [&] { messageBox(dialog, text, caption, MB_TASKMODAL | MB_ICONEXCLAMATION); });
}

void VantileDialog::start() {
  const Param result = enterVantile(vantileWindow_, [&](VnInstance& vantile) {
    if (description_.helpTopic && !hasHelpFile(vantile)) dialog.getDlgItem(description_.helpButtonId).showWindow(SW_HIDE);
    onStart(vantile);
  });
  if (result != VN_OK) cancel();
}

void VantileDialog::command(int id, int code) {
  const Param result = enterVantile(vantileWindow_, [&](VnInstance& vantile) {
    if (description_.helpTopic && id == description_.helpButtonId) {
      showHelp(vantile, dialog, description_.helpTopic);
    } else {
      onCommand(vantile, id, code);
    }
  });
  if (result != VN_OK) cancel();
}

}  // namespace vn
