#include "vantile/window/embedded/documentwindow.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "include/kqrtc80.h"
#include "platform/files/library.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/children/lists.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/printing/print.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/errordialog.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/embedded/controldocument.h"
#include "vantile/window/embedded/controllink.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowowner.h"

namespace vn {

using namespace platform;

namespace {

// The extra window word that is nonzero while the control handles the window's messages. The first word holds the Vantile.
constexpr int controlMarkWord = 1;

// Returns null if the rich text library is missing.
decltype(&RTC_WndProc) controlProcedure() {
  static void* address = nullptr;
  if (const Library* const library = address ? nullptr : Library::loadLibrary("kqrtc80")) address = library->getProcAddress("RTC_WndProc");
  return reinterpret_cast<decltype(&RTC_WndProc)>(address);
}

void attachToControl(VnInstance& vantile, Window window, unsigned style) {
  const std::shared_ptr<Owner> owner = adoptVantile(vantile, window, style);
  installControlDocument(vantile);
  loadLookups(vantile);
  loadDataStatement(vantile);
  makeControlFollowRows(vantile);

  sendToWindow(vantile, RTCM_ENTRIESCHANGED);
  sendToWindow(vantile, RTCM_SETWRAPWIDTH);
  if (viewOf(vantile).rowCount() > 0) sendToWindow(vantile, RTCM_BINDROWS);
  if (vantile.print.preview) sendToWindow(vantile, RTCM_PREVIEW, true);

  // The application does not know the window's handle yet, so it must not be notified of anything above.
  setOwner(vantile, owner);
}

bool fetchRowsForControl(VnInstance& vantile) {
  const ChangeByControl change(vantile);
  return fetchRemainingRows(vantile);
}

}  // namespace

bool canShowDocument(const VnInstance& vantile) { return !vantile.noUserPrompt && controlProcedure(); }

Window createDocumentWindow(CreateStruct creation, VnInstance& vantile) {
  if (!canShowDocument(vantile)) {
    const bool isSilent = vantile.noUserPrompt || (vantile.host && vantile.host->noMessages);
    if (!isSilent) showErrorDialog(creation.parent, message(Message::libraryNotLoaded, {"libkqrtc80"}), message(Message::vantileError));
    return {};
  }

  const unsigned style = creation.style;
  const std::vector<const char*> rowFields = rowFieldsOf(vantile);
  const std::string initialFile = initialFileOf(vantile);
  RtcCreateParams params = controlParamsOf(vantile, style, rowFields);
  params.file = initialFile.c_str();
  creation.className = documentClassName;
  creation.parameter = param(&params);
  creation.style = (style & ~unsigned(WS_HSCROLL | WS_VSCROLL)) | WS_CLIPCHILDREN;

  // Texts with the same instance handle share one printer, but every Vantile has a paper of its own.
  creation.instance = param(&vantile);

  const Window window = createWindow(creation);
  if (!window) return {};

  storeInstance(window, &vantile);
  enterVantile(window, [&](VnInstance&) {
    attachToControl(vantile, window, style);
    if (const std::string problem = liveDocumentOf(vantile)->unreadDocument(); !problem.empty()) showMessageBox(vantile, problem);
  });
  return window;
}

bool addControl(Window window, std::unique_ptr<VnInstance> vantile, unsigned style) {
  // A Vantile from another window names an initial file only if that could not read it.
  const std::vector<const char*> rowFields = rowFieldsOf(*vantile);
  const std::string initialFile = initialFileOf(*vantile);
  RtcCreateParams params = controlParamsOf(*vantile, style, rowFields);
  params.file = initialFile.c_str();

  // The control has scroll bars and a printer of its own.
  for (const int bar : {SB_HORZ, SB_VERT}) window.setScrollInfo(bar, {});
  window.setWindowLong(GWL_HINSTANCE, param(vantile.get()));
  const CreateStruct creation{.parameter = param(&params)};
  if (enableControl(window)) passToControl(window, WM_CREATE, 0, param(&creation));

  // The control passes the focus on to its text only when it receives it.
  if (getFocus() == window) window.sendMessage(WM_SETFOCUS);
  if (!window.isWindow() || instanceOf(window)) return false;

  storeInstance(window, vantile.release());
  return enterVantile(window, [&](VnInstance& fresh) { attachToControl(fresh, window, style); }) == VN_OK;
}

bool enableControl(Window window) {
  if (!controlProcedure()) return false;

  window.setWindowLong(controlMarkWord, true);
  return true;
}

void removeControl(Window window) {
  if (window.setWindowLong(controlMarkWord, false)) controlProcedure()(window.id(), WM_DESTROY, 0, 0);
}

bool hasControl(Window window) { return window.getWindowLong(controlMarkWord); }

Param passToControl(Window window, unsigned message, Param wParam, Param lParam) {
  return controlProcedure()(window.id(), message, wParam, lParam);
}

bool controlRefreshesAfter(unsigned message) {
  return message == VNM_RETRIEVE || message == VNM_SORT || message == VNM_FILTER || message == VNM_RESET;
}

Param prepareDocumentPrint(VnInstance& vantile, Param suppressesDialogs, Param openJob) {
  if (const std::string problem = liveDocumentOf(vantile)->unreadDocument(); !problem.empty()) {
    if (!suppressesDialogs) showMessageBox(vantile, problem);
    return VNE_FAILED;
  }
  if (!fetchRowsForControl(vantile)) return VNE_FAILED;

  if (openJob) {
    vantile.state.get<DocumentPrint>().isIntoOpenJob = true;
    return openJob;
  }

  const std::optional<Printer> printer = printerOf(vantile);
  if (!printer) {
    if (!suppressesDialogs) showMessageBox(vantile, message(Message::noPrinter));
    return VNE_FAILED;
  }

  std::optional<DevMode> mode = settingsForJob(vantile, *printer, suppressesDialogs ? PrintDialogs::suppressed : PrintDialogs::shown);
  if (!mode) return VNE_FAILED;

  // The control makes the copies.
  mode->copies = 1;
  DocumentPrint& print = vantile.state.get<DocumentPrint>();
  print = {.dc = printer->createDC(*mode)};
  return param(print.dc.get());
}

}  // namespace vn
