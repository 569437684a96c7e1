#include "platform/controls/controls.h"

#include "platform/controls/classes.h"

namespace platform {

void registerControls() {
  registerStatic();
  registerButton();
  registerEdit();
  registerScrollBar();
  registerListBox();
  registerDialog();
  registerMessageIcon();
}

}  // namespace platform
