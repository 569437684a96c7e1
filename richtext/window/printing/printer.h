#pragma once
// The printer of an engine window. All windows that were created with the same instance handle share one, so choosing a printer in one
// window lays out all of them anew.

#include <memory>
#include <string>

#include "platform/print/printer.h"
#include "richtext/window/engine.h"

namespace richtext {

// Gives a new window the printer of its instance, and an empty document for it. The first window chooses the default printer.
void attachPrinter(Engine& engine);

// Returns the name of the printer, which is empty if there is none.
std::string printerNameOf(Engine& engine);

// Returns the device context of the printer, which is made on first use and then cached, or null if there is no printer. Hold the result
// while using it, because foreign code may choose another printer.
std::shared_ptr<platform::PrinterDc> printerDcOf(Engine& engine);

// Drops the cached device context. While anything is being printed it stays, and the result is false.
bool releasePrinterDc(Engine& engine);

// Return the size of the document's sheet, and its right and bottom margins, in document units.
Pair paperSizeOf(const PageSetup& page);
Pair rightBottomMarginsOf(const PageSetup& page);

// Says for its lifetime that the process is printing. A cancellation holds until the last of these objects is gone.
class PrintingScope {
 public:
  PrintingScope();
  ~PrintingScope();
  PrintingScope(const PrintingScope&) = delete;
};

void cancelPrinting();
bool isPrintingCancelled();

}  // namespace richtext
