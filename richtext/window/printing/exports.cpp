// The window and dialog procedures of printing and of the preview, under the names by which the library exports them.
#include "richtext/window/printing/preview.h"
#include "richtext/window/printing/previewpanel.h"
#include "richtext/window/printing/printprogress.h"

extern "C" {

using platform::Param;
using platform::Window;

Param PrinterAbortProc(Param /*dc*/, int /*code*/) { return richtext::pumpWhilePrinting(); }

Param PrinterDlgProc(Param dialog, unsigned message, Param wParam, Param lParam) {
  return richtext::printDialogProc(Window(dialog), message, wParam, lParam);
}

Param SVPreviewWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::previewWindowProc(Window(window), message, wParam, lParam);
}

Param SVPreviewMonitorWndFn(Param window, unsigned message, Param wParam, Param lParam) {
  return richtext::previewPageProc(Window(window), message, wParam, lParam);
}

Param SVPreviewPanelWndFn(Param panel, unsigned message, Param wParam, Param lParam) {
  return richtext::previewPanelProc(Window(panel), message, wParam, lParam);
}

Param SVPreviewEditWndFn(Param edit, unsigned message, Param wParam, Param lParam) {
  return richtext::previewEditProc(Window(edit), message, wParam, lParam);
}
}
