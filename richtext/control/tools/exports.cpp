// The window procedures of the bars, and the functions that fill their font lists, under the names by which the library exports them.
#include "richtext/control/tools/fontboxes.h"
#include "richtext/control/tools/tools.h"

using namespace richtext::control;
using richtext::Param;
using richtext::Window;

extern "C" {

Param RulerWndFn(Param window, unsigned message, Param wParam, Param lParam) { return rulerProc(Window(window), message, wParam, lParam); }

Param TabWndFn(Param window, unsigned message, Param wParam, Param lParam) { return tabBarProc(Window(window), message, wParam, lParam); }

Param StatusWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return statusLineProc(Window(window), message, wParam, lParam);
}

Param SVIconBarWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return iconBarProc(Window(window), message, wParam, lParam);
}

Param SVIconNameComboWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return faceEditProc(Window(window), message, wParam, lParam);
}

Param SVIconSizeComboWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return sizeEditProc(Window(window), message, wParam, lParam);
}

// The list of the font box is an ordinary list box.
Param SVIconNameListWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return platform::getClassInfo("listbox")->proc(Window(window), message, wParam, lParam);
}

// These add a face or a size of the printer to the lists, and return 1 to have an enumeration go on.
int EnumFuncFonts(const platform::LogFont* font, const platform::TextMetrics* /*metrics*/, int type, FontLists* lists) {
  lists->addFace({.font = *font, .type = type});
  return 1;
}

int EnumFuncSizes(const platform::LogFont* font, const platform::TextMetrics* /*metrics*/, int type, FontLists* lists) {
  lists->addSize(*font, type, /*isScreenFont=*/false);
  return 1;
}
}
