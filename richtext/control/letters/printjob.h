#pragma once
// Runs the print jobs of controls. A job prints the document once for each row that the control shows, with the page range and the copies
// that were chosen, while a dialog shows its progress and lets the user cancel it.

#include <functional>
#include <span>
#include <string>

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

// Where the pages go.
struct PrintDestination {
  platform::PrinterDc& dc;
  std::string device{};
  std::string port{};

  // The application has started the document, and will end it.
  bool isOpenJob = false;
};

// Only one job runs at a time, because its dialog lets the user reach all other windows.
bool isPrinting();

// Returns whether all pages have been printed, with all that is on them.
bool runPrintJob(Control& control, const PrintSettings& settings, const PrintDestination& destination);

// Returns false unless the last print had nothing to do, because the document has none of the pages of the page range. A message box says
// so, once for each print.
bool showMissingPages(Control& control);

void forgetMissingPages(Control& control);

}  // namespace richtext::control
