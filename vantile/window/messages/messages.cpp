// The window procedure of a Vantile, and its handling of the standard window messages.
#include "platform/window/messages.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "hostapi/formats/localesettings.h"
#include "include/kqrtc80.h"
#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "vantile/children/nestedrows.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/printing/print.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/drag.h"
#include "vantile/window/editing/commands.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/embedded/controllink.h"
#include "vantile/window/embedded/documentwindow.h"
#include "vantile/window/embedded/nestedwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/input/keyboard.h"
#include "vantile/window/messages/lifecycle.h"
#include "vantile/window/messages/messagetable.h"
#include "vantile/window/mouse/mouse.h"
#include "vantile/window/mouse/mousepointer.h"
#include "vantile/window/painting/paint.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scrollbars.h"
#include "vantile/window/viewport/childbars.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// A Vantile works at any size.
Param onGetMinMaxInfo(MinMaxInfo* limits) {
  constexpr int largestSize = 32767;
  if (limits) {
    limits->minTrackSize = {0, 0};
    limits->maxTrackSize = {largestSize, largestSize};
  }
  return 0;
}

// A scroll bar that comes or goes during the refresh changes the size again. The owner's last notification must carry the final size.
Param onSize(VnInstance& vantile, Param sizeType, Param size) {
  const Rect before = windowOf(vantile).getClientRect();
  updateViewportForHeight(vantile, before.height());
  refresh(vantile, Effects::bands);
  if (const Rect after = windowOf(vantile).getClientRect(); after != before) size = makeParam(after.width(), after.height());

  notify(vantile, windowResized, sizeType, loWord(size), hiWord(size));
  return 0;
}

// The drop-down list is a pop-up and does not move with the window by itself.
Param onMove(VnInstance& vantile, Param, Param) {
  closeOrdinaryDropDown(vantile);
  placeDropDown(vantile);
  return notify(vantile, windowMoved);
}

Param onEnable(VnInstance& vantile, Param isEnabled, Param) {
  for (const Window child : windowOf(vantile).children()) callForeign(vantile, [&] { child.enableWindow(isEnabled); });
  return 0;
}

Param onSetRedraw(VnInstance& vantile, Param isOn, Param) {
  const Param result = callDefaultProc(vantile, WM_SETREDRAW, isOn, 0);
  setRedraw(vantile, isOn);
  return result;
}

Param onShowWindow(VnInstance& vantile, Param isShown, Param reason) {
  if (isShown) {
    setRedraw(vantile, /*on=*/true);
  } else {
    closeDropDown(vantile);
  }
  return callDefaultProc(vantile, WM_SHOWWINDOW, isShown, reason);
}

Param onSettingsChanged(VnInstance& vantile, Param wParam, Param section) {
  vm::reloadLocaleSettings();
  markDefinitionChanged(vantile);
  refresh(vantile, Effects::layout);
  return callDefaultProc(vantile, WM_WININICHANGE, wParam, section);
}

// Only the application destroys the window. The result tells it whether a print job or the editor of an OLE object forbids that now. If it
// is the editor, the message comes again when that has ended.
Param onClose(VnInstance& vantile, Param, Param) {
  return isPrinting(vantile) || !finishOleEditing(vantile, OleRetry::once, windowOf(vantile));
}

Param onQueryEndSession(VnInstance& vantile, Param, Param) { return !isPrinting(vantile) && finishOleEditing(vantile); }

Param onCancelMode(VnInstance& vantile, Param, Param) {
  cancelDrag(vantile);
  return 0;
}

template <unsigned message>
Param onActivate(VnInstance& vantile, Param wParam, Param lParam) {
  if (windowStyleOf(vantile) & (VNS_DROPDOWNCHILD | VNS_NOACTIVATE)) return MA_NOACTIVATE;

  if (message == WM_MOUSEACTIVATE) {
    announcePress(vantile, windowOf(vantile).screenToClient(getCursorPos()));
    callForeign(vantile, [&] { windowOf(vantile).setFocus(); });
  }
  if (message == WM_ACTIVATE && isOleObjectActive(vantile)) {
    const bool isActive = loWord(wParam) != WA_INACTIVE && hiWord(wParam) == 0;
    notifyOleServerOfActivation(vantile, isActive);
    notifyOfOle(vantile, isActive ? oleFrameEntered : oleFrameLeft);
  }
  return callDefaultProc(vantile, message, wParam, lParam);
}

template <unsigned message, const Notification<>& notification>
Param onNonClientMouse(VnInstance& vantile, Param wParam, Param lParam) {
  const int reply = notify(vantile, notification);
  return reply ? reply : callDefaultProc(vantile, message, wParam, lParam);
}

template <unsigned message>
Param onCtlColor(VnInstance& vantile, Param dc, Param control) {
  const Param brush = onControlColor(vantile, dc, control);
  return brush ? brush : callDefaultProc(vantile, message, dc, control);
}

Param onHScroll(VnInstance& vantile, Param codeAndThumb, Param bar) {
  const bool isRightBar = bar && Window(bar) == childBarOf(vantile, ChildBar::right);
  return onHorizontalScroll(vantile, loWord(codeAndThumb), hiWord(codeAndThumb), isRightBar ? PaneSide::right : PaneSide::left);
}

Param onVScroll(VnInstance& vantile, Param codeAndThumb, Param) {
  return onVerticalScroll(vantile, loWord(codeAndThumb), hiWord(codeAndThumb));
}

// WM_PAINT fills the background, so WM_ERASEBKGND only claims to have done it.
constexpr Param backgroundErased = 1;

constexpr MessageEntry standardMessages[] = {
    {WM_MOVE, onMove},
    {WM_SIZE, onSize},
    {WM_ACTIVATE, onActivate<WM_ACTIVATE>},
    {WM_SETFOCUS, onSetFocus},
    {WM_KILLFOCUS, onKillFocus},
    {WM_ENABLE, onEnable},
    {WM_SETREDRAW, onSetRedraw},
    {WM_PAINT, onPaint},
    {WM_CLOSE, onClose},
    {WM_QUERYENDSESSION, onQueryEndSession},
    {WM_ERASEBKGND, returnConstant<backgroundErased>},
    {WM_SHOWWINDOW, onShowWindow},
    {WM_WININICHANGE, onSettingsChanged},
    {WM_CANCELMODE, onCancelMode},
    {WM_SETCURSOR, onSetCursor},
    {WM_MOUSEACTIVATE, onActivate<WM_MOUSEACTIVATE>},
    {WM_NCHITTEST, onNonClientMouse<WM_NCHITTEST, frameHitTest>},
    {WM_NCLBUTTONDOWN, onNonClientMouse<WM_NCLBUTTONDOWN, frameLeftDown>},
    {WM_NCLBUTTONDBLCLK, onNonClientMouse<WM_NCLBUTTONDBLCLK, frameDoubleClicked>},
    {WM_NCRBUTTONDOWN, onNonClientMouse<WM_NCRBUTTONDOWN, frameRightDown>},
    {WM_GETDLGCODE, returnConstant<DLGC_WANTARROWS | DLGC_WANTTAB | DLGC_WANTALLKEYS>},
    {WM_KEYDOWN, onKeyDown},
    {WM_CHAR, onChar},
    {WM_SYSCHAR, onSysChar},
    {WM_SYSCOMMAND, onSysCommand},
    {WM_COMMAND, onCommand},
    {WM_CTLCOLOREDIT, onCtlColor<WM_CTLCOLOREDIT>},
    {WM_CTLCOLORLISTBOX, onCtlColor<WM_CTLCOLORLISTBOX>},
    {WM_CTLCOLORSTATIC, onCtlColor<WM_CTLCOLORSTATIC>},
    {WM_TIMER, onTimer},
    {WM_HSCROLL, onHScroll},
    {WM_VSCROLL, onVScroll},
    {WM_MOUSEMOVE, onMouseMove},
    {WM_LBUTTONDOWN, onLeftButtonDown},
    {WM_LBUTTONUP, onLeftButtonUp},
    {WM_LBUTTONDBLCLK, onLeftDoubleClick},
    {WM_RBUTTONDOWN, onRightButtonDown},
    {WM_RBUTTONUP, onRightButtonUp},
    {WM_RBUTTONDBLCLK, onRightDoubleClick},
    {WM_MBUTTONDOWN, returnConstant<0>},
    {WM_MBUTTONUP, returnConstant<0>},
    {WM_MOUSEWHEEL, onMouseWheel},
};

// Returns null if the message is left to the default window procedure.
const MessageEntry* findMessageEntry(const VnInstance& vantile, unsigned message) {
  const bool isStandard = message < WM_USER;
  if (isStandard && message != WM_SIZE && (windowStyleOf(vantile) & VNS_SILENT)) return nullptr;

  const std::span<const MessageEntry> table = isStandard ? standardMessages : requestTable();
  const auto found = std::ranges::find(table, message, &MessageEntry::message);
  return found == table.end() ? nullptr : &*found;
}

bool addsRows(unsigned message) {
  return message == VNM_RETRIEVE || message == VNM_INSERTROW || message == VNM_IMPORT || message == VNM_LOADROWS;
}

Param runHandler(VnInstance& vantile, const MessageEntry& entry, Param wParam, Param lParam) {
  if (entry.scope == MessageScope::notCrosstab && showsComputedRows(vantile)) return 0;
  if (entry.scope == MessageScope::notNested && isNestedReport(vantile)) return VNE_FAILED;

  std::optional<ChangeByControl> change;
  if (liveDocumentOf(vantile)) {
    if (entry.message == VNM_PRINT) return prepareDocumentPrint(vantile, wParam, lParam);
    if (controlRefreshesAfter(entry.message)) change.emplace(vantile);
  }

  VnInstance& primary = primaryVantile(vantile);
  if (entry.scope == MessageScope::primaryVantile && &primary != &vantile) {
    return callForeign(vantile, [&] { return windowOf(primary).sendMessage(entry.message, wParam, lParam); });
  }
  if (addsRows(entry.message) && isNestedReport(primary) && !bindForNewRows(primary)) return 0;
  return entry.handler(vantile, wParam, lParam);
}

// Handles the messages of a window that has no rich text control, and those that a control passes back.
Param vantileWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  // These three do not depend on the window having a Vantile.
  if (message == WM_GETMINMAXINFO) return onGetMinMaxInfo(reinterpret_cast<MinMaxInfo*>(lParam));
  if (message == WM_CREATE) return onCreate(window, object<CreateStruct>(lParam));
  if (message == WM_DESTROY) return onDestroy(window);

  const VnInstance* const instance = instanceOf(window);
  const MessageEntry* const entry = instance ? findMessageEntry(*instance, message) : nullptr;
  if (!entry) return defWindowProc(window, message, wParam, lParam);

  return enterVantile(window, [&](VnInstance& vantile) { return runHandler(vantile, *entry, wParam, lParam); });
}

// The window procedure of both classes. replaceVantile can give a window of either class a control, and take it away.
Param routingWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_DESTROY) removeControl(window);
  return hasControl(window) ? passToControl(window, message, wParam, lParam) : vantileWindowProc(window, message, wParam, lParam);
}

// A window of the class for rich text Vantiles begins with a control.
Param documentWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE && !enableControl(window)) return VNE_FAILED;
  return routingWindowProc(window, message, wParam, lParam);
}

const bool areWindowClassesRegistered = [] {
  registerClass({.name = vantileClassName,
                 .style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS,
                 .proc = routingWindowProc,
                 .background = Brush(getSysColor(COLOR_WINDOW))});
  registerClass({.name = documentClassName, .style = CS_DBLCLKS, .proc = documentWindowProc, .background = ltGrayBrush});
  return true;
}();

}  // namespace

}  // namespace vn

VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::Window(window).sendMessage(message, wParam, lParam);
}

VnParam vnWinProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::Window(window).isWindow() ? vn::vantileWindowProc(vn::Window(window), message, wParam, lParam) : 0;
}

VnParam vnrte_WndProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::documentWindowProc(vn::Window(window), message, wParam, lParam);
}
