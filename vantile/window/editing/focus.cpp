#include "vantile/window/editing/focus.h"

#include <utility>

#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

using namespace platform;

namespace {

// A pop-up such as a message box is never part of the Vantile, even if the Vantile's window owns it.
bool isPartOfVantile(const VnInstance& vantile, Window window) {
  while (window && window != windowOf(vantile)) {
    if (!(window.getWindowLong(GWL_STYLE) & WS_CHILD)) return false;
    window = window.getParent();
  }
  return bool(window);
}

}  // namespace

Param onSetFocus(VnInstance& vantile, Param, Param) {
  if (!std::exchange(editorOf(vantile).hasFocus, true)) {
    notify(vantile, focusGained);
    refresh(vantile, {});
  }

  // The owner may have passed the focus on to another window.
  if (hasFocus(vantile)) focusCurrentCell(vantile);
  return 0;
}

Param onKillFocus(VnInstance& vantile, Param newFocus, Param) {
  if (isPartOfVantile(vantile, Window(newFocus)) || !hasFocus(vantile)) return 0;

  editorOf(vantile).hasFocus = false;
  closeDropDown(vantile);
  refresh(vantile, {});
  notify(vantile, focusLost);
  return 0;
}

}  // namespace vn
