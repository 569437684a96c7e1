// The standard messages about the focus and activation, and those that are only passed on to the parent.
#include "platform/window/input.h"
#include "platform/window/queue.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/caret.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

void gainFocus(Engine& engine, Param previous, Param lParam) {
  if (!engine.editor.allowsSelection()) return;

  engine.userIsBusy = false;
  notifyInput(engine, Notification::focusGained, previous, lParam);
  requestNotification(engine, Notification::alignmentChanged);
  settleFormat(engine);

  if (engine.isSplit) {
    lastActivePane(engine).setFocus();
  } else if (engine.editsField) {
    engine.window.getDlgItem(overlayId).setFocus();
  } else if (engine.preview) {
    engine.preview.setFocus();
  } else {
    requestNotification(engine, Notification::caretMoved);
  }
}

void loseFocus(Engine& engine, Param next, Param lParam) {
  removeCaret(engine);
  if (engine.editor.allowsSelection()) notifyInput(engine, Notification::focusLost, next, lParam);
}

// The click that activates a window arrives again afterwards as a single click. One on the preview or the split box is left alone.
Param activateByMouse(Engine& engine, Window topLevel, Param hitAndMessage) {
  const Window window = engine.window;
  if (getActiveWindow() == topLevel || engine.preview || engine.isSplit)
    return defWindowProc(window, WM_MOUSEACTIVATE, topLevel.id(), hitAndMessage);
  if (loWord(hitAndMessage) != HTCLIENT) return MA_ACTIVATEANDEAT;

  // A posted press would arrive after a release that is already waiting.
  for (const unsigned release : {WM_LBUTTONUP, WM_MBUTTONUP, WM_RBUTTONUP}) {
    if (peekMessage(window, release, release, /*remove=*/false)) return MA_ACTIVATE;
  }

  const int button = getKeyState(VK_MBUTTON) < 0 ? MK_MBUTTON : getKeyState(VK_RBUTTON) < 0 ? MK_RBUTTON : MK_LBUTTON;
  const Point point = window.screenToClient(getCursorPos());
  for (const unsigned doubleClick : {WM_LBUTTONDBLCLK, WM_RBUTTONDBLCLK}) peekMessage(window, doubleClick, doubleClick);
  window.postMessage(unsigned(hiWord(hitAndMessage)), button, makeParam(point.x, point.y));
  return MA_ACTIVATEANDEAT;
}

void trackMenu(Engine& engine, Pair itemAndFlags, Param menu) {
  constexpr int menuClosed = 0xFFFF;
  engine.userIsBusy = itemAndFlags.y != menuClosed || menu != 0;
}

void noteModalLoop(Engine& engine) { engine.userIsBusy = true; }

const MessageTable focusMessages{
    on(Request<void, Param, Param>{WM_SETFOCUS}, Guard::none, Reach::own, gainFocus),
    on(Request<void, Param, Param>{WM_KILLFOCUS}, Guard::none, Reach::own, loseFocus),
    on(Request<Param, Window, Param>{WM_MOUSEACTIVATE}, Guard::none, Reach::own, activateByMouse),
    on(Request<>{WM_CANCELMODE}, Guard::none, Reach::own, noteModalLoop),
    on(Request<>{WM_ENTERIDLE}, Guard::none, Reach::own, noteModalLoop),
    on(Request<void, Pair, Param>{WM_MENUSELECT}, Guard::none, Reach::own, trackMenu),
    on(Request<int>{WM_GETDLGCODE}, Guard::none, Reach::own, [](Engine&) { return DLGC_WANTCHARS | DLGC_WANTALLKEYS; }),
    on(Request<void, Param, Param>{WM_IME_NOTIFY}, Guard::none, Reach::own,
       [](Engine& engine, Param wParam, Param lParam) { engine.window.getParent().sendMessage(WM_IME_NOTIFY, wParam, lParam); }),
};

}  // namespace
}  // namespace richtext
