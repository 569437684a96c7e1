// The messages that turn the options of a window on and off. Most are rows of one table, because `settle` sees that an option has changed.
#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"

namespace richtext {
namespace {

// ---- What some options entail

void measureAgain(Engine& engine) { engine.editor.refit(measuringFit(engine.editor.document, engine.editor.options)); }

void fitAgain(Engine& engine) { engine.editor.refit(); }

// Hidden fields cannot be held any longer once they are no longer shown.
void releaseHiddenField(Engine& engine) { engine.editor.restore(engine.editor.selection()); }

void leaveHiddenLine(Engine& engine) {
  measureAgain(engine);
  Editor& editor = engine.editor;
  const LineView line = editor.caretLine();
  if (line.isHidden()) editor.moveCaret(editor.text().lineAtY(editor.text().before(line.number).height).start);
  requestNotification(engine, Notification::caretMoved);
}

void dropSelectionIfReadOnly(Engine& engine) {
  if (!engine.editor.options.readOnly) return;

  Selection selection = engine.editor.selection();
  selection.anchor.reset();
  selection.onObject = false;
  engine.editor.restore(selection);
}

struct OptionRow {
  Switch messages;
  bool Options::*member;

  // These are for the message that sets the option.
  Guard guard;
  Reach reach;

  // Runs after the option has changed.
  void (*then)(Engine&) = nullptr;
};

constexpr OptionRow optionRows[] = {
    {msg::wraps, &Options::wraps, Guard::none, Reach::allPanes},
    {msg::readOnly, &Options::readOnly, Guard::none, Reach::allPanes, dropSelectionIfReadOnly},
    {msg::caretWhileReadOnly, &Options::caretWhileReadOnly, Guard::none, Reach::allPanes},
    {msg::editsLockedLines, &Options::editsLockedLines, Guard::none, Reach::allPanes},
    {msg::printsAllLines, &Options::printsAllLines, Guard::none, Reach::allPanes, measureAgain},
    {msg::deleteKeepsClipboard, &Options::deleteKeepsClipboard, Guard::none, Reach::allPanes},
    {msg::typingReplaces, &Options::typingReplaces, Guard::none, Reach::own},
    {msg::grayBackground, &Options::gray, Guard::none, Reach::allPanes},
    {msg::shadesFields, &Options::shadesFields, Guard::notEditingField, Reach::allPanes},
    {msg::showsTabs, &Options::showsTabs, Guard::notEditingField, Reach::allPanes},
    {msg::showsMarks, &Options::showsMarks, Guard::notEditingField, Reach::allPanes},
    {msg::showsSpaces, &Options::showsSpaces, Guard::notEditingField, Reach::allPanes, fitAgain},
    {msg::showsFieldNames, &Options::showsFieldNames, Guard::notEditingField, Reach::allPanes, fitAgain},
    {msg::showsHiddenFields, &Options::showsHiddenFields, Guard::notEditingField, Reach::allPanes, releaseHiddenField},
    {msg::showsHiddenLines, &Options::showsHiddenLines, Guard::notEditingField, Reach::allPanes, leaveHiddenLine},
    {msg::showsFieldNumbers, &Options::showsFieldNumbers, Guard::notEditingField, Reach::allPanes},
    {msg::scrollsWithoutCaret, &Options::scrollsWithoutCaret, Guard::none, Reach::allPanes},
    {msg::spareOption, &Options::spareOption, Guard::notEditingField, Reach::allPanes},
    {msg::showsThumbTip, &Options::showsThumbTip, Guard::none, Reach::allPanes},
    {msg::outlinesPictures, &Options::outlinesPictures, Guard::none, Reach::allPanes},
    {msg::fontsAsDescribed, &Options::fontsAsDescribed, Guard::none, Reach::own},
};

// Any value but 0 turns an option on. These few look only at the lowest bit.
bool turnsOn(Switch option, Param value) {
  constexpr Switch lowestBitOnly[] = {msg::grayBackground, msg::wraps, msg::showsHiddenFields, msg::showsHiddenLines,
                                      msg::scrollsWithoutCaret};
  const bool usesLowestBit = std::ranges::any_of(lowestBitOnly, [&](Switch other) { return other.set.number == option.set.number; });
  return (usesLowestBit ? value & 1 : value) != 0;
}

std::vector<Handler> optionHandlers() {
  std::vector<Handler> handlers;
  for (const OptionRow& row : optionRows) {
    handlers.push_back(
        on(row.messages.isOn, Guard::none, Reach::own, [&row](Engine& engine) { return engine.editor.options.*row.member; }));
    handlers.push_back(on(Request<void, Param>{row.messages.set.number}, row.guard, row.reach, [&row](Engine& engine, Param value) {
      const bool isOn = turnsOn(row.messages, value);
      const bool wasOn = std::exchange(engine.editor.options.*row.member, isOn);
      if (isOn != wasOn && row.then) row.then(engine);
    }));
  }
  return handlers;
}

const MessageTable optionMessages(optionHandlers());

// ---- Settings that are not switches

bool isModified(Engine& engine) {
  return engine.editor.modified || send(engine.panes.header, msg::modified.isOn) || send(engine.panes.footer, msg::modified.isOn);
}

void setModified(Engine& engine, bool modified) {
  engine.editor.modified = modified;
  if (modified) return;

  send(engine.panes.header, msg::modified.set, false);
  send(engine.panes.footer, msg::modified.set, false);
}

void setMarkCharacter(Engine& engine, int character) {
  constexpr int deleteCharacter = 127;
  if (static_cast<unsigned char>(character) >= ' ' && character != deleteCharacter) engine.editor.options.markCharacter = char(character);
}

const MessageTable settingMessages{
    on(msg::modified.isOn, Guard::none, Reach::own, isModified),
    on(msg::modified.set, Guard::none, Reach::routedPane, setModified),
    on(msg::isInsertMode, Guard::none, Reach::own, [](Engine& engine) { return !engine.editor.options.overwrites; }),
    on(msg::markCharacter, Guard::none, Reach::own,
       [](Engine& engine) { return static_cast<unsigned char>(engine.editor.options.markCharacter); }),
    on(msg::setMarkCharacter, Guard::none, Reach::allPanes, setMarkCharacter),
    on(msg::fieldColor, Guard::none, Reach::own, [](Engine& engine) { return engine.editor.options.fieldColor; }),
    on(msg::setFieldColor, Guard::none, Reach::allPanes,
       [](Engine& engine, Color color) { engine.editor.options.fieldColor = color & platform::whiteColor; }),
    on(msg::setRowFields, Guard::none, Reach::allPanes,
       [](Engine& engine, const FieldNames* names) {
         engine.editor.options.rowFields = names ? std::make_shared<const FieldNames>(*names) : nullptr;
       }),

    // Callers may still send these three, whose results are fixed.
    on(msg::alwaysZero, Guard::none, Reach::routedPane, [](Engine&) { return 0; }),
    on(msg::noEffect, Guard::none, Reach::routedPane, [](Engine&) {}),
    on(msg::alwaysOne, Guard::none, Reach::own, [](Engine&) { return 1; }),
};

}  // namespace
}  // namespace richtext
