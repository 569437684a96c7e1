#pragma once
// The panel of the print preview, in which the user turns the pages and changes the margins. Lengths are shown in thousands of document
// units, which are centimetres by default. A value takes effect with Enter or when its edit loses the focus.

#include "platform/controls/dialog.h"
#include "richtext/window/engine.h"

namespace richtext {

// The ids of the panel's controls.
enum PreviewControl {
  paperWidthId = 101,
  paperHeightId,
  topMarginId,
  leftMarginId,
  rightMarginId,
  bottomMarginId,
  pageNumberId,
  pageButtonsId,
};

// Creates the panel in the preview's window. Its first tab stop is the page number.
Window createPreviewPanel(Window preview);

// Shows the engine's paper, margins and page, and enables the buttons that have a page to turn to.
void fillPreviewPanel(Window panel, Engine& engine);

// The procedures of the panel and of its edits.
Param previewPanelProc(platform::Dialog panel, unsigned message, Param wParam, Param lParam);
Param previewEditProc(Window edit, unsigned message, Param wParam, Param lParam);

}  // namespace richtext
