// The dialogs and their procedures, under the names by which the library exports them. The records are those of the dialogs' headers.
#include "richtext/control/dialogs/colors.h"
#include "richtext/control/dialogs/find.h"
#include "richtext/control/dialogs/font.h"
#include "richtext/control/dialogs/paragraph.h"

using namespace richtext::control;
using richtext::Param;
using richtext::Window;

extern "C" {

int ColorDialogBox(Param owner, richtext::Color* color) { return color ? colorDialogBox(Window(owner), *color) : noColorChosen; }

int FontDialogBox(Param owner, FontDialogRecord* record) { return record && fontDialogBox(Window(owner), *record); }

int ParagraphDialogBox(Param owner, const Window* engine) { return engine && paragraphDialogBox(Window(owner), *engine); }

Param ColorDlgProc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return colorDialogProc(Window(dialog), message, wParam, lParam);
}

Param FontDlgProc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return fontDialogProc(Window(dialog), message, wParam, lParam);
}

Param ParagraphDlgProc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return paragraphDialogProc(Window(dialog), message, wParam, lParam);
}

Param RTC_Find_Proc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return findDialogProc(Window(dialog), message, wParam, lParam);
}

Param RTC_Replace_Proc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return replaceDialogProc(Window(dialog), message, wParam, lParam);
}
}
