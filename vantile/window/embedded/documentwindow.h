#pragma once
// The window of a rich text Vantile, of the class "KQRTC80VN". The rich text library handles all its messages, and passes those back that
// concern the rows or the database. That library is loaded when it is first needed, so the other styles work without it.
//
// replaceVantile can change what a window shows, but not its class. So it is a mark on the window, and not the class, that says whether
// the control handles its messages.

#include <memory>

#include "platform/print/printer.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns no window if the Vantile may not interact with the user, or if the library is missing, which a message box says. Otherwise the
// window owns the Vantile.
Window createDocumentWindow(CreateStruct creation, VnInstance& vantile);

// Returns false if the library is missing or the Vantile may not interact with the user.
bool canShowDocument(const VnInstance& vantile);

// Makes a control of a window without a Vantile and without children, and gives it a Vantile whose texts come from another control.
// Returns false if the window is destroyed meanwhile.
bool addControl(Window window, std::unique_ptr<VnInstance> vantile, unsigned style);

// From now on the control handles the messages of the window, of which WM_CREATE must be the first. Returns false if the library is
// missing.
bool enableControl(Window window);

// Takes the control from a window, if it has one, and leaves the Vantile and the children.
void removeControl(Window window);

bool hasControl(Window window);

// Lets the control of a window handle a message.
Param passToControl(Window window, unsigned message, Param wParam, Param lParam);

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
