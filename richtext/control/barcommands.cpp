#include "richtext/control/barcommands.h"

#include "platform/window/input.h"
#include "richtext/control/bars.h"
#include "richtext/control/dialogs/font.h"
#include "richtext/control/dialogs/paragraph.h"
#include "richtext/control/dispatch.h"
#include "richtext/control/tools/tools.h"
#include "richtext/control/verbs/editing.h"

namespace richtext::control {
namespace {

// A click on the icon bar does not activate its window, so there may be no active one.
Window formatDialogOwner(const Control& control) {
  const Window active = platform::getActiveWindow();
  return active ? active : control.window;
}

void applyBarFont(Control& control, Window bar, FontChange change) {
  FontDescription description;
  send(bar, iconbar::font, &description);
  send(control.engine, msg::setFont, change | (send(bar, iconbar::isScreenFont) ? screenPixels : printerPixels), &description);
}

void applyBarFormat(Control& control, IconBarNotification code, Window bar) {
  switch (code) {
    case IconBarNotification::style:
      return setTextStyle(control, send(bar, iconbar::style));
    case IconBarNotification::color:
      return setTextColor(control, send(bar, iconbar::color));
    case IconBarNotification::alignment:
      return send(control.engine, msg::setAlignment, send(bar, iconbar::alignment));
    case IconBarNotification::spacing:
      return send(control.engine, msg::setSpacing, send(bar, iconbar::spacing));
    case IconBarNotification::face:
      return applyBarFont(control, bar, changeFace);
    case IconBarNotification::size:
      return applyBarFont(control, bar, changeSize);
    case IconBarNotification::doubleClicked:
      return editFont(control);
    default:
      return;
  }
}

void showMarks(Control& control, bool shows) {
  const RedrawPause pause(control.engine);
  for (const Switch& mark : {msg::showsMarks, msg::showsSpaces, msg::showsTabs}) send(control.engine, mark.set, shows);
}

// Afterwards the bars show what the engine has, which undoes a change that was refused.
void onIconBar(Control& control, IconBarNotification code) {
  const Window bar = barWindow(control, Bar::iconBar);
  routeToShownPane(control);
  if (code == IconBarNotification::marks) showMarks(control, send(bar, iconbar::showsMarks.isOn));
  if (!control.isDisplayOnly) applyBarFormat(control, code, bar);
  focusText(control);
  refreshBars(control);
}

void onRuler(Control& control, int code) {
  if (control.isDisplayOnly || (code != rulerLeftDoubleClick && code != rulerRightDoubleClick)) return;

  routeToShownPane(control);
  editParagraph(control);
}

void applyMarker(Control& control, TabBarNotification code, Window bar) {
  const MarkerPlace* const place = send(bar, tabbar::currentPlace);
  if (!place) return;

  MarkerMove move{.position = place->position, .device = place->key, .kind = send(bar, tabbar::currentKind)};
  const bool isIndent = move.kind == TabStop::leftIndent || move.kind == TabStop::rightIndent || move.kind == TabStop::firstIndent;
  if (code == TabBarNotification::added) send(control.engine, msg::addTab, move.kind, move.position);
  if (code == TabBarNotification::moved) send(control.engine, isIndent ? msg::moveIndent : msg::moveTab, &move);
  if (code == TabBarNotification::removed) send(control.engine, msg::removeTab, move.device);
}

// Loading the markers anew gives the bar the engine's keys for them.
void onTabBar(Control& control, int codeAndKind) {
  const auto code = TabBarNotification(codeAndKind >> 8);
  if (code != TabBarNotification::added && code != TabBarNotification::moved && code != TabBarNotification::removed) return;

  routeToShownPane(control);
  if (!control.isDisplayOnly) applyMarker(control, code, barWindow(control, Bar::tabBar));
  refreshBars(control);
}

const CommandTable barCommands{on(iconBarId, onIconBar), on(rulerId, onRuler), on(tabBarId, onTabBar)};

}  // namespace

void editFont(Control& control) {
  FontDialogRecord record{.description = describedFontAtCaret(control).description,
                          .listsScreenFonts = send(control.engine, msg::fontsAsDescribed.isOn)};
  if (!fontDialogBox(formatDialogOwner(control), record)) return;

  send(control.engine, msg::fontsAsDescribed.set, record.listsScreenFonts);
  send(barWindow(control, Bar::iconBar), iconbar::listFontsAgain);
  const int unit = record.isScreenFont ? screenPixels : printerPixels;
  send(control.engine, msg::setFont, changeStyle | changeColor | changeFace | changeSize | unit, &record.description);
}

void editParagraph(Control& control) {
  if (paragraphDialogBox(formatDialogOwner(control), control.engine)) refreshBars(control);
}

}  // namespace richtext::control
