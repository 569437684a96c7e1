#include "richtext/control/commands/barcommands.h"

#include <functional>

#include "platform/window/input.h"
#include "richtext/control/dialogs/font.h"
#include "richtext/control/dialogs/paragraph.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/panes.h"
#include "richtext/control/tools/tools.h"

namespace richtext::control {
namespace {

// A click on the icon bar does not activate its window, so there may be no active one.
Window formatDialogOwner(const Control& control) {
  const Window active = platform::getActiveWindow();
  return active ? active : control.window;
}

using FormatChange = std::function<void(Control& control)>;

FormatChange fontChangeFrom(Window bar, FontChange change) {
  FontDescription description;
  send(bar, iconbar::font, &description);
  const int unit = send(bar, iconbar::isScreenFont) ? screenPixels : printerPixels;
  return [=](Control& control) { send(control.engine, msg::setFont, change | unit, &description); };
}

// Returns what applies the choice that the user has made in the icon bar, or null if that choice changes no format.
FormatChange formatChangeFrom(const Control& control, IconBarNotification code, Window bar) {
  switch (code) {
    case IconBarNotification::style:
      return [former = send(control.engine, msg::style), style = send(bar, iconbar::style)](Control& changed) {
        changeTextStyle(changed, former ^ style, style);
      };
    case IconBarNotification::color:
      return [color = send(bar, iconbar::color)](Control& control) { setTextColor(control, color); };
    case IconBarNotification::alignment:
      return [alignment = send(bar, iconbar::alignment)](Control& control) { send(control.engine, msg::setAlignment, alignment); };
    case IconBarNotification::spacing:
      return [spacing = send(bar, iconbar::spacing)](Control& control) { send(control.engine, msg::setSpacing, spacing); };
    case IconBarNotification::face:
      return fontChangeFrom(bar, changeFace);
    case IconBarNotification::size:
      return fontChangeFrom(bar, changeSize);
    case IconBarNotification::doubleClicked:
      return editFont;
    default:
      return nullptr;
  }
}

// Returns whether formats may be changed. The engine refuses that while the user is typing into a field, so such an edit is closed.
bool beginFormatChange(Control& control) { return !control.isDisplayOnly && closeFieldEdit(control); }

void showMarks(Control& control, bool shows) {
  const RedrawPause pause(control.engine);
  for (const Switch& mark : {msg::showsMarks, msg::showsSpaces, msg::showsTabs}) send(control.engine, mark.set, shows);
}

// Afterwards the bars show what the engine has, which undoes a change that was refused.
void onIconBar(Control& control, IconBarNotification code) {
  const Window bar = barWindow(control, Bar::iconBar);
  routeToShownPane(control);
  if (code == IconBarNotification::marks) showMarks(control, send(bar, iconbar::showsMarks.isOn));

  // Closing a field edit makes the bar show the formats at the caret again, so the choice is read first.
  const FormatChange change = formatChangeFrom(control, code, bar);
  if (change && beginFormatChange(control)) change(control);
  focusText(control);
  refreshBars(control);
}

void onRuler(Control& control, int code) {
  if (code != rulerLeftDoubleClick && code != rulerRightDoubleClick) return;

  routeToShownPane(control);
  if (beginFormatChange(control)) editParagraph(control);
}

// The window may be wider than the paper.
bool shownIndentsFitOnPaper(const Control& control, Window bar) {
  const int right = send(activePaneWindow(control), msg::textArea).x - send(bar, tabbar::rightIndent)->position;
  const int left = send(bar, tabbar::leftIndent)->position;
  return indentsFitOnPaper(control.engine, left, send(bar, tabbar::firstIndent)->position, right);
}

void applyMarker(Control& control, TabBarNotification code, Window bar) {
  const MarkerPlace* const place = send(bar, tabbar::currentPlace);
  if (!place) return;

  MarkerMove move{.position = place->position, .device = place->key, .kind = send(bar, tabbar::currentKind)};
  const bool isIndent = move.kind == TabStop::leftIndent || move.kind == TabStop::rightIndent || move.kind == TabStop::firstIndent;
  if (isIndent && !shownIndentsFitOnPaper(control, bar)) return platform::messageBeep();

  if (code == TabBarNotification::added) send(control.engine, msg::addTab, move.kind, move.position);
  if (code == TabBarNotification::moved) send(control.engine, isIndent ? msg::moveIndent : msg::moveTab, &move);
  if (code == TabBarNotification::removed) send(control.engine, msg::removeTab, move.device);
}

// Loading the markers anew gives the bar the engine's keys for them.
void onTabBar(Control& control, int codeAndKind) {
  const auto code = TabBarNotification(codeAndKind >> 8);
  if (code != TabBarNotification::added && code != TabBarNotification::moved && code != TabBarNotification::removed) return;

  routeToShownPane(control);
  if (beginFormatChange(control)) applyMarker(control, code, barWindow(control, Bar::tabBar));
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
  changeFont(control, record.description, record.changes | (record.isScreenFont ? screenPixels : printerPixels), record.changedStyles);
}

void editParagraph(Control& control) {
  if (paragraphDialogBox(formatDialogOwner(control), control.engine)) refreshBars(control);
}

}  // namespace richtext::control
