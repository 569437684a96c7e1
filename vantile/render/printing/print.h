#pragma once
// Prints a Vantile. A print job lays the rows out for the paper and paints one sheet after the other. It notifies the owner of its start,
// of every page and of its end, and dispatches window messages between pages so that the user can cancel it.

#include <optional>

#include "platform/print/printer.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// Whether a job displays a dialog with its progress and message boxes for its errors.
enum class PrintDialogs { shown, suppressed };

// Prints the Vantile as a document of its own. Returns VN_OK, or VNE_FAILED if the job could not start, was cancelled or failed.
int printJob(VnInstance& vantile, PrintDialogs dialogs);

// Adds the pages to a document that the caller has started and will end. The result is that of printJob.
int printInto(VnInstance& vantile, PrinterDc& document);

// Cancels the running job and discards its document. Returns VN_DONE, or VNE_FAILED if no job is running.
int cancelPrint(VnInstance& vantile);

bool isPrinting(const VnInstance& vantile);

// Returns the paper settings for a job that is about to start. The result is nullopt if the definition asks for a prompt and the user
// cancels it, or if the printer does not have the paper, which `dialogs` may report.
std::optional<platform::DevMode> settingsForJob(VnInstance& vantile, const platform::Printer& printer, PrintDialogs dialogs);

}  // namespace vn
