#pragma once
// Prints the document of a control: once, or once for each row that it shows. The engine lays out and draws the pages. This module runs the
// job around it, with the page range, the copies and the cancel dialog.

#include <functional>
#include <span>

#include "richtext/control/control.h"

namespace richtext::control {

// One page that is printed. All its numbers count from 1.
struct Sheet {
  long row = 1;

  // The page within the row's document, and among the pages of all rows.
  int page = 1;
  int number = 1;

  // The set of collated copies; always 1 without collation.
  int copy = 1;
};

// Calls `print` for each sheet in the order of printing, until it returns false. Returns whether it never did.
bool forEachSheet(std::span<const int> pagesOfRows, const PrintSettings& settings, const std::function<bool(const Sheet&)>& print);

// Prints the window of a Vantile with that Vantile's settings. The parameters and the result are those of VNM_PRINT.
int printVantile(Control& control, bool isQuiet, platform::PrinterDc* openJob);

// Returns false unless the last print had nothing to do, because the document has none of the pages of the page range. A message box says
// so, once for each print.
bool showMissingPages(Control& control);

// Makes the engine lay out its pages for the printer and the paper that the control's Vantile names.
void followVantilePaper(Control& control);

}  // namespace richtext::control
