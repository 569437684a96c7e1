#pragma once
// The window of a dialog. Nobody outside this module includes it.

#include <optional>

#include "platform/controls/control.h"
#include "platform/controls/dialog.h"
#include "platform/controls/dialogitems.h"
#include "platform/window/queue.h"

namespace platform {

class DialogWindow : public Control {
 public:
  DialogWindow(Window window, const CreateStruct&) : Control(window) {}
  Param handle(unsigned message, Param wParam, Param lParam) override;

  void fill(const DialogLayout&);
  void begin(DialogProc, Param parameter);

  bool modal = false, noClose = false;
  Param answer = 0;              // of the message being handled, by setResult
  std::optional<Param> ended{};  // what endDialog was given

 private:
  Param handleOwn(unsigned message, Param wParam, Param lParam);
  void drawFrames(Dc&) const;

  struct Box {
    Window caption;
    Rect area;
  };
  DialogProc proc_ = nullptr;
  int depth_ = 0;  // of messages being handled
  std::vector<Box> boxes_;
  std::vector<Window> fields_;
};

// What a dialog does with the keys of the windows in it; true: it has dealt with the key.
bool leadByKeys(Window dialog, const Message&);
void focusWithAll(Window control);  // and selects all the text in it

Dialog makeDialog(const DialogTemplate&, Window owner, DialogProc, Param parameter, bool modal);
Param runDialog(const DialogTemplate&, Window owner, Window stopped, DialogProc, Param parameter);  // no `stopped`: all others are

}  // namespace platform
