#include "richtext/control/commands/commands.h"

#include <algorithm>

#include "platform/controls/filedialog.h"
#include "platform/controls/popupmenu.h"
#include "platform/window/input.h"
#include "richtext/control/commands/barcommands.h"
#include "richtext/control/fields.h"
#include "richtext/control/letters/print.h"
#include "richtext/control/letters/printjob.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/operations/scrolling.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

enum CommandText : unsigned { fileDialogTitleText = 520, fileFilterText = 521 };

constexpr int linesPerScrollCommand = 10;

bool askAndInsertFile(Control& control) {
  platform::releaseCapture();
  platform::OpenFileName request{
      .filter = loadText(fileFilterText), .file = "*.rtf", .title = loadText(fileDialogTitleText), .defExt = "rtf", .mustExist = true};
  if (!platform::getOpenFileName(control.window, request)) return false;

  insertFile(control, request.file, fileExtension(request.file) == "rtf" ? RTC_FILE_RTF : RTC_FILE_TEXT);
  redoDesignView(control);
  return true;
}

Handler engineCommand(CommandId id, unsigned message) {
  return on(id, [message](Control& control) { return control.engine.sendMessage(message); });
}

const CommandTable menuCommands{
    on(deleteCommand, deleteAtCaret),
    engineCommand(cutCommand, platform::WM_CUT),
    engineCommand(copyCommand, platform::WM_COPY),
    engineCommand(pasteCommand, platform::WM_PASTE),
    on(insertFileCommand, askAndInsertFile),
    on(scrollCommand, [](Control& control) { scrollLines(control, linesPerScrollCommand); }),
    on(nextPageCommand, [](Control& control) { scrollNextPage(control); }),
    on(nextRowCommand, [](Control& control) { scrollNextRow(control); }),

    // The menu has no item whose check mark could say that header and footer are hidden, so this always returns to the body.
    on(headerFooterCommand,
       [](Control& control) {
         showHeaderAndFooter(control, false);
         return succeeded;
       }),
};

template <Style flag>
void toggleStyleKey(Control& control) {
  toggleStyle(control, flag);
}

template <Alignment alignment>
void alignKey(Control& control) {
  send(control.engine, msg::setAlignment, alignment);
}

template <Spacing spacing>
void spacingKey(Control& control) {
  send(control.engine, msg::setSpacing, spacing);
}

template <unsigned message>
void engineMessageKey(Control& control) {
  control.engine.sendMessage(message);
}

void toggleMarks(Control& control) {
  for (const Switch& mark : {msg::showsTabs, msg::showsMarks, msg::showsSpaces})
    send(control.engine, mark.set, !send(control.engine, mark.isOn));
  refreshBars(control);
}

void printKey(Control& control) {
  if (control.inVantile && showUnreadDocumentText(control)) return;

  control.inVantile ? void(printVantile(control, /*isQuiet=*/true, nullptr)) : void(control.window.sendMessage(RTCM_PRINT));
  showMissingPages(control);
}

enum ShortcutCondition { always = 0, needsShift = 1, notInDesign = 2, changesText = 4 };

struct Shortcut {
  int key;
  int conditions;
  void (*run)(Control& control);
};

// The first row that applies is taken.
constexpr Shortcut shortcuts[] = {
    {platform::VK_F2, notInDesign, [](Control& control) { showPreview(control, true); }},
    {'1', changesText, spacingKey<Spacing::single>},
    {'2', changesText, spacingKey<Spacing::twice>},
    {'5', changesText, spacingKey<Spacing::oneAndAHalf>},
    {'8', needsShift, toggleMarks},
    {'A', always, engineMessageKey<msg::selectAll.number>},
    {'B', changesText, toggleStyleKey<bold>},
    {'C', notInDesign, engineMessageKey<platform::WM_COPY>},
    {'D', changesText | notInDesign, editFont},
    {'D', changesText | needsShift, editFont},
    {'E', changesText, alignKey<Alignment::centered>},
    {'I', changesText, toggleStyleKey<italic>},
    {'J', changesText, alignKey<Alignment::justified>},
    {'K', changesText, toggleStyleKey<strikeOut>},
    {'L', changesText, alignKey<Alignment::left>},
    {'P', always, printKey},
    {'R', changesText, alignKey<Alignment::right>},
    {'S', changesText | needsShift, editParagraph},
    {'U', changesText, toggleStyleKey<underline>},
    {'V', changesText | notInDesign, engineMessageKey<platform::WM_PASTE>},
    {'X', changesText | notInDesign, engineMessageKey<platform::WM_CUT>},
    {'Z', changesText, engineMessageKey<msg::undo.number>},
    {platform::VK_OEM_PLUS, changesText | needsShift, toggleStyleKey<superscript>},
    {platform::VK_OEM_PLUS, changesText, toggleStyleKey<subscript>},
};

}  // namespace

int showPopupMenu(Control& control) {
  const bool isOnField = Fields(control.engine).idAtCaret().has_value();
  const bool canCopy = send(control.engine, msg::canCopy) && send(control.engine, msg::runType) != pictureRun;

  // The text of an item is the string with the id of its command.
  const auto item = [](CommandId id, bool isEnabled = true) { return platform::MenuItem{id, loadText(id), isEnabled}; };
  const platform::MenuItem separator;
  const platform::Menu menu{{
      item(insertFileCommand, !control.isDisplayOnly && !isOnField),
      separator,
      item(cutCommand, canCopy),
      item(copyCommand, canCopy),
      item(pasteCommand, send(control.engine, msg::canPaste)),
      item(deleteCommand, canCopy || isOnField),
      separator,
      item(findCommand),
      item(findNextCommand),
      item(findPreviousCommand),
      item(replaceCommand),
      separator,
      item(propertiesCommand),
  }};

  const auto [x, y] = send(control.engine, msg::notifiedPoint);
  return platform::trackPopupMenu(menu, activePaneWindow(control).clientToScreen({x, y}), control.window);
}

bool runShortcut(Control& control, int key, bool withShift) {
  int unmet = withShift ? always : needsShift;
  if (control.design) unmet |= notInDesign;
  if (control.isDisplayOnly) unmet |= changesText;

  const auto* const found =
      std::ranges::find_if(shortcuts, [&](const Shortcut& row) { return row.key == key && !(row.conditions & unmet); });
  if (found == std::end(shortcuts)) return false;

  const bool isRefused = control.typingPlace.refusesKeys() && found->conditions & changesText;
  isRefused ? platform::messageBeep() : found->run(control);
  return true;
}

}  // namespace richtext::control
