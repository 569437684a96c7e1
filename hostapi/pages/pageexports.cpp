// The dialog procedures of the Font and the Pointer page, under the names by which the library exports them. The parameter of the dialog
// is the address of a FontPage or a PointerPage.
#include "hostapi/pages/sheetpage.h"

using platform::Param;

extern "C" {

Param vmFontPageProc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return vm::SheetPage::dialogProc(platform::Window(dialog), message, wParam, lParam);
}

Param vmPointerPageProc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return vm::SheetPage::dialogProc(platform::Window(dialog), message, wParam, lParam);
}
}
