#pragma once
// The base of the engine's modal dialogs. The application keeps running while a dialog is open and may destroy the Vantile, so a dialog
// holds only its window. Once the Vantile is gone, the next command closes the dialog as if it were cancelled.

#include <string_view>

#include "platform/controls/dialogobject.h"
#include "platform/window/window.h"
#include "vantile/dialogs/help.h"
#include "vantile/record/instance.h"
#include "vantile/record/messages.h"

namespace vn {

struct DialogDescription {
  // The template is resources/kqvne80/dialog/<templateId>.txt. Its Help button is hidden if the Vantile has no help file.
  int templateId;

  // A dialog without a Help button has neither of these.
  int helpButtonId = 0;
  HelpTopic helpTopic{};

  // The caption of the dialog's message boxes, unless the Vantile has a title.
  Message messageTitle;
};

class VantileDialog : public platform::DialogObject {
 public:
  // Runs the dialog over `owner`, or over the Vantile's window if that is no window. Returns true if the user has accepted it, and false
  // at once if the Vantile may not show message boxes. Throws VantileGone if the Vantile was destroyed meanwhile.
  bool show(VnInstance& vantile, Window owner = {});

 protected:
  explicit VantileDialog(const DialogDescription& description) : description_(description) {}

  // These correspond to start and command; Help needs no handler. `vantile` must not be used after a message box, but VantileGone may be
  // thrown.
  virtual void onStart(VnInstance& vantile) = 0;
  virtual void onCommand(VnInstance& vantile, int id, int code) = 0;

  // Shows a message box over the dialog. Throws VantileGone if the Vantile was destroyed meanwhile.
  void showMessage(const VnInstance& vantile, std::string_view text) const;

 private:
  void start() final;
  void command(int id, int code) final;

  const DialogDescription description_;
  Window vantileWindow_;
};

}  // namespace vn
