#include "richtext/window/notifications.h"

#include "richtext/window/messagetable.h"

namespace richtext {
namespace {

constexpr std::size_t maxStatusLength = 79;

bool needsInputStyle(Notification notification) {
  return (notification >= Notification::keyDown && notification <= Notification::sysCharacter) ||
         (notification >= Notification::leftDown && notification <= Notification::clicked) || notification == Notification::changed;
}

// Makes the row of a message that returns one detail.
template <class Result, class Read>
Handler detail(Request<Result> request, Read read) {
  return on(request, Guard::none, Reach::routedPane, [read](Engine& engine) { return read(detailsOf(engine)); });
}

using Details = const NotificationDetails&;

const MessageTable detailMessages{
    detail(msg::notifiedTabs, [](Details details) { return &details.tabs; }),
    detail(msg::notifiedText, [](Details details) { return details.text ? &*details.text : nullptr; }),
    detail(msg::statusText, [](Details details) { return details.statusText.c_str(); }),
    detail(msg::statusLength, [](Details details) { return details.length; }),
    detail(msg::notifiedLength, [](Details details) { return details.length; }),
    detail(msg::notifiedFieldWidth, [](Details details) { return details.fieldWidth; }),
    detail(msg::notifiedShiftX, [](Details details) { return details.horizontal.shift; }),
    detail(msg::notifiedShiftY, [](Details details) { return details.vertical.shift; }),
    detail(msg::notifiedRangeX, [](Details details) { return details.horizontal.range; }),
    detail(msg::notifiedRangeY, [](Details details) { return details.vertical.range; }),
    detail(msg::notifiedBandX, [](Details details) { return details.horizontal.band; }),
    detail(msg::notifiedBandY, [](Details details) { return details.vertical.band; }),
    detail(msg::notifiedItemKind, [](Details details) { return details.itemKind; }),
    detail(msg::notifiedRunType, [](Details details) { return details.runType; }),
    detail(msg::notifiedKey, [](Details details) { return platform::loWord(details.wParam); }),
    detail(msg::notifiedWord, [](Details details) { return platform::loWord(details.wParam); }),
    detail(msg::notifiedPoint, [](Details details) { return unpack<SignedPair>(details.lParam); }),
    detail(msg::notifiedPage, [](Details details) { return details.page; }),
    detail(msg::notifiedPaginatedPage, [](Details details) { return details.page; }),
    detail(msg::notifiedLine, [](Details details) { return &details.line; }),
};

}  // namespace

Param notify(Engine& engine, Notification notification) {
  if (needsInputStyle(notification) && !engine.hasStyle(notifiesInput)) return 0;

  const int id = int(engine.window.getWindowLong(platform::GWL_ID));
  return engine.window.getParent().sendMessage(platform::WM_COMMAND, platform::makeParam(id, int(notification)), engine.window.id());
}

Param notifyInput(Engine& engine, Notification notification, Param wParam, Param lParam) {
  NotificationDetails& details = detailsOf(engine);
  details.wParam = wParam;
  details.lParam = lParam;
  return notify(engine, notification);
}

void notifyStatus(Engine& engine, std::string_view text) {
  NotificationDetails& details = detailsOf(engine);
  details.statusText = text.substr(0, maxStatusLength);
  details.length = int(details.statusText.size());
  notify(engine, Notification::status);
}

}  // namespace richtext
