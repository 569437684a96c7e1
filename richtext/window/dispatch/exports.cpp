// The functions that the library exports for the text engine.
#include <cstdint>

#include "richtext/widgets/widgets.h"
#include "richtext/window/dispatch/windowproc.h"
#include "richtext/window/files/converter.h"

using richtext::Param;

extern "C" {

std::uint32_t ScrivaneVersion() { return richtext::engineVersion; }

Param ScrivaneWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::engineWindowProc(richtext::Window(window), message, wParam, lParam);
}

Param ProtectEditProc(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::overlayWindowProc(richtext::Window(window), message, wParam, lParam);
}

Param RTFWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::converterProc(richtext::Window(window), message, wParam, lParam);
}

Param Button3WndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::buttonGroupProc(richtext::Window(window), message, wParam, lParam);
}

Param PaneWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::splitBoxProc(richtext::Window(window), message, wParam, lParam);
}

// A dialog editor looks for these entries of a custom control. The engine offers it nothing to choose.
Param ScrivaneInfo() { return 0; }
Param ScrivaneStyle(Param, Param, Param, Param) { return 0; }
Param ScrivaneFlags(Param, Param, Param) { return 0; }
Param ScrivaneDlgFn(Param, Param, Param, Param) { return 0; }

// Pagination is driven by msg::continuePagination, so a timer that calls this entry has no effect.
void PaginateFunc(Param, Param, Param, Param) {}
}
