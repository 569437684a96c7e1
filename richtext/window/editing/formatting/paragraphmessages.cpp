// The messages for the format of paragraphs: alignment, line spacing, tab stops and indents, and the marks of the selected lines.
#include <algorithm>

#include "richtext/edit/formatting/paragraphs.h"
#include "richtext/model/tabedits.h"
#include "richtext/model/tabs.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"

namespace richtext {
namespace {

// Positions are limited so that no sum of them overflows.
Length placeAt(const Engine& engine, int position) {
  return engine.editor.document.tables.page.xFromUnits(std::clamp(position, -maxTabPosition, maxTabPosition));
}

Length storedPlace(const Engine& engine, TabStop::Kind kind, Length place) {
  return kind == TabStop::rightIndent ? storedRightIndent(place, engine.editor.document.tables.page) : place;
}

// The parent is notified even if the change was refused, so that a ruler can put its marker back.
bool changeTabsAndReport(Engine& engine, const std::function<bool(TabList&)>& change) {
  requestNotification(engine, Notification::tabsChanged);
  return changeTabLists(engine.editor, change);
}

bool copyTabs(Engine& engine, TabList* tabs) {
  if (tabs) *tabs = tabsWithIndents(engine.editor.paragraphFormat(), engine.editor.document.tables.page);
  return tabs != nullptr;
}

int replaceTabs(Engine& engine, const TabList* given) {
  TabList tabs = given ? *given : TabList();
  for (TabStop& stop : tabs) stop.position = storedPlace(engine, stop.kind, placeAt(engine, stop.position)).units;
  setTabList(engine.editor, std::move(tabs));
  requestNotification(engine, Notification::tabsChanged);
  return 1;
}

int addTab(Engine& engine, TabStop::Kind kind, int position) {
  const PageSetup& page = engine.editor.document.tables.page;
  const Length place =
      position == noTabPosition ? page.xFromDevice(page.printer.toPrinterX(caretPoint(engine.editor).x) + 1) : placeAt(engine, position);
  return changeTabsAndReport(engine, [&](TabList& tabs) { return addTabStop(tabs, kind, storedPlace(engine, kind, place)); })
             ? place.device
             : noTabPosition;
}

int removeTab(Engine& engine, int device) {
  return changeTabsAndReport(engine, [&](TabList& tabs) { return removeTabStop(tabs, device); });
}

int moveTab(Engine& engine, MarkerMove* move) {
  if (!move) return 0;

  const Length place = placeAt(engine, move->position);
  const bool moved = changeTabsAndReport(engine, [&](TabList& tabs) { return moveTabStop(tabs, move->device, place); });
  move->position = moved ? place.device : 0;
  move->device = 0;
  return move->position;
}

int moveIndentMarker(Engine& engine, MarkerMove* move) {
  if (!move) return 0;

  const PageSetup& page = engine.editor.document.tables.page;
  const Length place = placeAt(engine, move->position);
  if (!changeTabsAndReport(engine,
                           [&](TabList& tabs) { return moveIndent(tabs, move->kind, storedPlace(engine, move->kind, place), page); }))
    return 0;

  move->position = place.device;
  move->device = indentsOf(engine.editor.paragraphFormat(), page).first.device;
  return place.device;
}

Handler markSelectedLines(Request<bool, bool> request, bool Marks::*mark, bool valueWhenOn) {
  return on(request, Guard::none, Reach::routedPane, [=](Engine& engine, bool isOn) {
    if (engine.editor.hasSelection()) changeSelectedLines(engine.editor, [&](Marks& marks) { marks.*mark = isOn == valueWhenOn; });
    return engine.editor.hasSelection();
  });
}

const MessageTable paragraphMessages{
    on(msg::alignment, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.paragraphFormat().alignment; }),
    on(msg::setAlignment, Guard::notEditingField, Reach::routedPane,
       [](Engine& engine, Alignment alignment) { setAlignment(engine.editor, Alignment(int(alignment) & 3)); }),
    on(msg::spacing, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.paragraphFormat().spacing; }),
    on(msg::setSpacing, Guard::notEditingField, Reach::routedPane,
       [](Engine& engine, Spacing spacing) { setSpacing(engine.editor, Spacing(int(spacing) & 3)); }),
    on(msg::tabs, Guard::usable, Reach::routedPane, copyTabs),
    on(msg::setTabs, Guard::editable, Reach::routedPane, replaceTabs),
    on(msg::addTab, Guard::editable, Reach::routedPane, addTab),
    on(msg::removeTab, Guard::editable, Reach::routedPane, removeTab),
    on(msg::moveTab, Guard::editable, Reach::routedPane, moveTab),
    on(msg::moveIndent, Guard::editable, Reach::routedPane, moveIndentMarker),
    markSelectedLines(msg::selectedLinesEditable, &Marks::locked, /*valueWhenOn=*/false),
    markSelectedLines(msg::selectedLinesUnprinted, &Marks::unprinted, /*valueWhenOn=*/true),
};

}  // namespace
}  // namespace richtext
