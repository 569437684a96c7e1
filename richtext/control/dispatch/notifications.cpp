// What a control does with the notifications of its engine: its listeners see them first, and then its audience.
#include <memory>

#include "platform/window/input.h"
#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/commands/commands.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

bool isDown(int key) { return platform::getKeyState(key) < 0; }

bool isFailure(Notification notification) { return notification <= Notification::lowResources; }

bool beginsUserInput(Notification notification) {
  using enum Notification;
  return notification == keyDown || notification == leftDown || notification == middleDown || notification == rightDown;
}

Param handleKey(Control& control) {
  const int key = send(control.engine, msg::notifiedKey);
  const bool withShift = isDown(platform::VK_SHIFT);
  const bool withControl = isDown(platform::VK_CONTROL);
  const int shiftState = (withShift ? int(RTC_SHIFT) : 0) | (withControl ? int(RTC_CONTROL) : 0);
  if (const Param taken = control.audience->keyPressed(key, shiftState)) return taken;

  // Ctrl together with Alt types a character on many keyboards.
  return withControl && !isDown(platform::VK_MENU) && runShortcut(control, key, withShift);
}

Param handleNotification(Control& control, Notification notification) {
  if (notification == Notification::changed && control.isChangingLayout) return 0;
  if (beginsUserInput(notification)) routeToShownPane(control);
  runListeners(control, notification);

  // The initial texts and attributes are no news to the owner.
  if (!control.isCreated && !isFailure(notification)) return 0;
  if (handleInDesign(control, notification)) return 0;

  switch (notification) {
    case Notification::keyDown:
      return handleKey(control);
    case Notification::focusGained:
    case Notification::focusLost:
      return control.audience->focusChanged(notification == Notification::focusGained);
    case Notification::wantsFieldText:
      return 1;
    case Notification::rightDown:
      if (control.hasPopMenu) return showPopupMenu(control);
      platform::releaseCapture();
      return control.audience->notify(notification);
    default:
      return control.audience->notify(notification);
  }
}

void recomputeFields(Control& control) {
  if (const std::shared_ptr<BoundRows> rows = control.rows) rows->recompute();
}

const CommandTable engineCommands{on(engineId, handleNotification)};

const ListenerTable textListeners{
    {Notification::textDoubleClicked, [](Control& control) { send(control.engine, msg::selectWord); }},
    {Notification::scrolledY, recomputeFields},
};

}  // namespace
}  // namespace richtext::control
