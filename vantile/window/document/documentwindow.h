#pragma once
// The window of a rich text Vantile, of the class "KQRTC80VN". The rich text library handles all its messages, and passes those back that
// concern the rows or the database. That library is loaded when it is first needed, so the other styles work without it.

#include <memory>

#include "platform/print/printer.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns no window if the library is missing or the Vantile may not interact with the user. Otherwise the window owns the Vantile.
Window createDocumentWindow(CreateStruct creation, VnInstance& vantile);

bool isDocumentWindow(Window window);

// Returns whether the control shows the rows anew by itself after it has passed this request back.
bool controlRefreshesAfter(unsigned message);

// Handles VNM_PRINT for the control, which does the printing. Returns the address of the PrinterDc to print on, which is `openJob` unless
// that is 0, or else VNE_FAILED.
Param prepareDocumentPrint(VnInstance& vantile, Param suppressesDialogs, Param openJob);

// What prepareDocumentPrint has made for the running job.
struct DocumentPrint {
  std::shared_ptr<platform::PrinterDc> dc{};
  bool isIntoOpenJob = false;
};

}  // namespace vn
