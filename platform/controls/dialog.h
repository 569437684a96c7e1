#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/geometry.h"
#include "platform/files/library.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace platform {

struct Dialog : Window {
  Dialog(Window window = {}) : Window(window) {}
  template <class T>
  T& parameter() const {
    return object<T>(getWindowLong(GWL_USERDATA));
  }                                    // what dialogBox was given
  void setResult(Param answer) const;  // the answer to the message being handled (DWL_MSGRESULT)
  void endDialog(Param result) const;
  void setDlgItemText(int id, std::string_view text) const;
  std::string getDlgItemText(int id, std::size_t most = std::string::npos) const;
  std::optional<unsigned> getDlgItemInt(int id) const;  // none: not a whole number
  void checkDlgButton(int id, int state) const;         // 0 off, 1 on, 2 between
  int isDlgButtonChecked(int id) const;
  void checkRadioButton(int first, int last, int id) const;
  Window getNextDlgTabItem(Window from, bool previous) const;
};

using DialogProc = Param (*)(Dialog, unsigned message, Param wParam, Param lParam);

class DialogTemplate {  // a value
 public:
  explicit DialogTemplate(std::string_view text);  // throws with line and reason
  DialogTemplate(const Library&, int id);          // its resource dialog/<id>.txt
  explicit DialogTemplate(struct DialogItems);     // for boxes made by this module
  const DialogItems& items() const { return *items_; }

 private:
  std::shared_ptr<const DialogItems> items_;
};

Param dialogBox(const DialogTemplate&, Window owner, DialogProc, Param parameter = 0);      // what endDialog was given; -1: not made
Dialog createDialog(const DialogTemplate&, Window owner, DialogProc, Param parameter = 0);  // stays beside its owner; `child`: inside it

}  // namespace platform
