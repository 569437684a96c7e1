// The messages about the header and the footer, and those that a window receives from its child windows.
#include <algorithm>
#include <iterator>
#include <utility>

#include "richtext/widgets/splitbox.h"
#include "richtext/window/editing/clipboardview.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/view/overlay.h"
#include "richtext/window/view/panes.h"

namespace richtext {
namespace {

using namespace platform;

bool setSplit(Engine& host, bool splits) {
  if (!host.hasStyle(hasPanes)) return false;

  closePreview(host);
  if (!endFieldEdit(host) || host.preview) return false;

  splits ? beginSplit(host) : endSplit(host);
  return true;
}

// Returns whether the host passes this notification of a pane on to its own parent. Those of printing and of setting up a document stay
// behind.
bool isForwarded(Notification notification) {
  using enum Notification;
  constexpr Notification notForwarded[] = {printingHeader, printingFooter, rangeDeleted,  mayDeleteRange, printLine,
                                           attachedText,   documentSetUp,  headingPage,   timer,          headingBreaks,
                                           caretSettled,   paginated,      objectResized, pageResets,     atEnd};
  return std::ranges::find(notForwarded, notification) == std::end(notForwarded);
}

// `idAndCode` is the wParam of WM_COMMAND.
Param handleChildCommand(Engine& host, Pair idAndCode, Window child) {
  const auto [id, code] = idAndCode;
  if (id == clipboardViewId) return relayClipboardViewNotification(host, Notification(code));
  if (id == converterId) return send(host.window, msg::importReport, code);
  if (!host.isSplit) return 0;

  if (id == splitterId && code == splitBoxMoved) followSplitBox(host, child);
  if (!isPaneId(id) || !isForwarded(Notification(code))) return 0;

  if (Notification(code) == Notification::focusGained) activatePane(host, id == headerPaneId ? Pane::header : Pane::footer, child);
  const int hostId = int(host.window.getWindowLong(GWL_ID));
  return host.window.getParent().sendMessage(WM_COMMAND, makeParam(hostId, code), host.window.id());
}

// The panes have the background that the host's parent chooses for the host. The overlay has that of the fields.
Handler askParentForColors(unsigned message) {
  return on(Request<Param, Param, Window>{message}, Guard::none, Reach::own, [message](Engine& host, Param dc, Window child) -> Param {
    const Param id = child.getWindowLong(GWL_ID);
    if (id == overlayId) return overlayBrush(host, unpack<Dc*>(dc));
    return isPaneId(id) ? host.window.getParent().sendMessage(message, dc, child.id()) : 0;
  });
}

Panes* copyPanes(Engine& host, Panes* panes) {
  if (panes) *panes = host.hasStyle(hasPanes) ? host.panes : Panes{};
  return panes;
}

void repaintPanes(Engine& host) {
  host.panes.header.invalidateRect();
  host.panes.footer.invalidateRect();
}

const MessageTable paneMessages{
    on(msg::split, Guard::none, Reach::own, setSplit),
    on(msg::isSplit, Guard::none, Reach::own,
       [](Engine& host) { return host.isSplit || host.route == Pane::header || host.route == Pane::footer; }),
    on(msg::routeTo, Guard::none, Reach::own, [](Engine& host, Pane pane) { return std::exchange(host.route, Pane(int(pane) & 3)); }),
    on(msg::route, Guard::none, Reach::own, [](Engine& host) { return host.route; }),
    on(msg::panes, Guard::none, Reach::own, copyPanes),
    on(msg::repaintPanes, Guard::none, Reach::own, repaintPanes),
    on(Request<Param, Pair, Window>{WM_COMMAND}, Guard::none, Reach::own, handleChildCommand),
    askParentForColors(WM_CTLCOLOREDIT),
    askParentForColors(WM_CTLCOLORMSGBOX),
};

}  // namespace
}  // namespace richtext
