#include "platform/controls/controls.h"

#include "platform/controls/classes.h"

namespace platform {

void registerControls() {
  registerStatic();
  registerButton();
  registerEdit();
  registerScrollBar();
  registerListBox();
  registerComboBox();
  registerDialog();
  registerMessageIcon();
  registerSheetTabs();
}

}  // namespace platform
