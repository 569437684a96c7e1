// The messages that insert, find, read and change input fields, and those of the field table. Their widths are document units.
#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "richtext/edit/fields.h"
#include "richtext/window/editing/clipboard.h"
#include "richtext/window/fields/fieldcommands.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

// The results of the queries if no field is at the caret.
constexpr int noFieldLength = -1;
constexpr int noFieldFlags = 0xFFFF;
constexpr int noFieldNumber = 0xFF;

int lowByteOf(int word) { return std::uint8_t(word); }
int highByteOf(int word) { return std::uint8_t(word >> 8); }
int lowWordOf(int word) { return std::uint16_t(word); }

FieldTable& fieldTableOf(Engine& engine) { return *engine.editor.document.fields; }

const Field* fieldAtCaret(const Engine& engine) {
  const Run* const run = fieldRunAtCaret(engine.editor);
  return run ? run->field() : nullptr;
}

// ---- Inserting and finding

bool insertNewField(Engine& engine, const NewField* field) {
  if (!field || field->id < firstFieldId) return false;

  cutReplacedSelection(engine);
  if (!insertField(engine.editor, *field)) return false;

  settleFormat(engine);
  notify(engine, Notification::fieldInserted);
  send(engine.window, msg::goBy, 1, 0);
  return true;
}

bool insertSmallField(Engine& engine, int idAndFlags, const char* name) {
  const NewField field{lowByteOf(idAndFlags), highByteOf(idAndFlags), name};
  return insertNewField(engine, &field);
}

int locateField(Engine& engine, int options, const FieldIds* ids) { return endFieldEdit(engine) ? goToNextField(engine, options, ids) : 0; }

// ---- The table

// The table has an unused entry with the id 0 in front of those that are stored.
bool nameField(Engine& engine, int id, const char* name) {
  return lowWordOf(id) == 0 || registerField(fieldTableOf(engine), lowWordOf(id), name);
}

int fieldIdAt(Engine& engine, int index) {
  const FieldTable& fields = fieldTableOf(engine);
  return index >= 1 && index <= std::ssize(fields) ? fields[index - 1].id : 0;
}

bool setFieldValue(Engine& engine, int id, const char* value) {
  FieldEntry* const entry = findField(fieldTableOf(engine), lowWordOf(id));
  if (!entry) return false;

  entry->showsRow = false;
  storeFieldValue(engine, entry->id, value ? value : "");
  engine.editor.modified = true;
  return true;
}

bool showRowValue(Engine& engine, int id, const RowValue* value) {
  FieldEntry* const entry = findField(fieldTableOf(engine), lowWordOf(id));
  if (!entry || !value || !value->text) return false;

  const FieldEntry former = *entry;
  entry->showsRow = true;
  entry->valueColor = value->color;
  entry->isNumberOrDate = value->isNumberOrDate;
  if (*entry != former) {
    for (const Window window : {engine.window, engine.panes.header, engine.panes.footer}) {
      if (window) window.invalidateRect();
    }
  }
  if (entry->value != value->text) storeFieldValue(engine, entry->id, value->text);
  return true;
}

// The caller gets a copy, because another window of the same table can still change the entry.
struct LockedFieldText {
  std::string text{};
};

const char* lockFieldText(Engine& engine, int id, bool wantsName) {
  const FieldEntry* const entry = findField(fieldTableOf(engine), lowWordOf(id));
  if (!entry || !entry->value || (wantsName && !entry->name)) return nullptr;

  std::string& locked = engine.state.get<LockedFieldText>().text;
  locked = wantsName ? *entry->name : *entry->value;
  engine.usable = false;
  return locked.c_str();
}

void shareFields(Engine& engine, int, Window owner) {
  const std::shared_ptr<Engine> other = engineOf(owner);
  if (!other) return;

  engine.editor.document.fields = other->editor.document.fields;
  engine.editor.refit();
}

// ---- The field at the caret

int fieldTextLength(Engine& engine) {
  const Run* const run = fieldRunAtCaret(engine.editor);
  return run ? int(textOfField(engine.editor.document, *run).size()) : noFieldLength;
}

int copyFieldText(Engine& engine, char* buffer) {
  const Run* const run = fieldRunAtCaret(engine.editor);
  if (!run || !buffer) return noFieldLength;

  const std::string_view text = textOfField(engine.editor.document, *run);
  char* end = std::ranges::copy(text, buffer).out;
  const FieldEntry* const entry = findField(fieldTableOf(engine), run->type);
  if ((run->field()->flags & showsValue) && entry && entry->value) *end++ = '\0';
  return int(end - buffer);
}

bool fillField(Engine& engine, int character) {
  Editor& editor = engine.editor;
  const Run* const run = fieldRunAtCaret(editor);
  const int characterWidth = run ? editor.document.tables.fontOf(run->format).printer.getCharWidth()[lowByteOf(character)] : 0;
  if (characterWidth <= 0) return false;

  const Field& field = *run->field();
  std::string filling(field.width / characterWidth, char(character));
  if (field.flags & showsValue) return storeFieldValue(engine, run->type, std::move(filling));

  const bool changesLength = filling.size() != field.text.size();
  changeField(editor, editor.byteAtCaret(), [&](Field& changed) { changed.text = filling; });
  return changesLength;
}

int fieldNumber(Engine& engine) {
  const Field* const field = fieldAtCaret(engine);
  return field ? field->number : noFieldNumber;
}

bool setFieldNumber(Engine& engine, int number) {
  const Field* const field = fieldAtCaret(engine);
  if (!field || (field->flags & showsValue)) return false;

  changeField(engine.editor, engine.editor.byteAtCaret(), [&](Field& changed) { changed.number = lowByteOf(number); });
  engine.editor.modified = true;
  return true;
}

// ---- Widths

int fieldWidthOnPrinter(const Engine& engine, int width) {
  return std::min(engine.editor.document.tables.page.xFromUnits(lowWordOf(width)).device, maxFieldWord);
}

int fieldWidth(Engine& engine) {
  const Field* const field = fieldAtCaret(engine);
  return field && field->hasFixedWidth() ? engine.editor.document.tables.page.xFromDevice(field->width).units : noFieldLength;
}

bool setFieldWidth(Engine& engine, int width) {
  const Field* const field = fieldAtCaret(engine);
  if (!field || !field->hasFixedWidth()) return false;

  changeField(engine.editor, engine.editor.byteAtCaret(), [&](Field& changed) { changed.width = fieldWidthOnPrinter(engine, width); });
  engine.editor.modified = true;
  return true;
}

void setWidthOfListed(Engine& engine, int width, const FieldIds* ids) {
  if (!ids) return;

  setWidthOfFields(engine.editor, *ids, fieldWidthOnPrinter(engine, width));
  detailsOf(engine).fieldWidth = lowWordOf(width);
  notify(engine, Notification::fieldWidthSet);
  requestNotification(engine, Notification::caretMoved);
}

// ---- Flags

Handler flagsAtCaretRow(Request<bool, int> request, FlagChange::Mode mode) {
  return on(request, Guard::editable, Reach::routedPane, [mode](Engine& engine, int flags) {
    return changeFlagsAtCaret(engine.editor, {mode, flags});
  });
}

// `flagsIn` takes the flags out of wParam.
Handler listedFlagsRow(Request<bool, int, const FieldIds*> request, FlagChange::Mode mode, int (*flagsIn)(int)) {
  return on(request, Guard::editable, Reach::routedPane, [=](Engine& engine, int wParam, const FieldIds* ids) {
    if (!ids) return false;

    changeFlagsOfFields(engine.editor, *ids, {mode, flagsIn(wParam)});
    requestNotification(engine, Notification::caretMoved);
    return true;
  });
}

const MessageTable fieldMessages{
    on(msg::insertField, Guard::editable, Reach::routedPane, insertNewField),
    on(msg::insertSmallField, Guard::editable, Reach::routedPane, insertSmallField),
    on(msg::deleteField, Guard::editable, Reach::routedPane, [](Engine& engine, int) { return deleteHeldField(engine.editor); }),
    on(msg::locateField, Guard::usable, Reach::routedPane, locateField),
    on(msg::locateSmallField, Guard::usable, Reach::routedPane,
       [](Engine& engine, int options, const FieldIds* ids) { return lowByteOf(locateField(engine, options, ids)); }),

    // The panes share the table of the body, so these need not be passed on to them.
    on(msg::nameField, Guard::editable, Reach::own, nameField),
    on(msg::setFieldValue, Guard::editable, Reach::own, setFieldValue),
    on(msg::showRowValue, Guard::editable, Reach::own, showRowValue),

    on(msg::fieldCount, Guard::none, Reach::routedPane, [](Engine& engine) { return int(fieldTableOf(engine).size()); }),
    on(msg::fieldIdAt, Guard::none, Reach::routedPane, fieldIdAt),
    on(msg::lockFieldText, Guard::editable, Reach::routedPane, lockFieldText),
    on(msg::unlockFieldText, Guard::notEditingField, Reach::routedPane, [](Engine& engine) { engine.usable = true; }),
    on(msg::shareFields, Guard::none, Reach::own, shareFields),

    // Callers may still send this, but every window of a table sees it grow by itself.
    on(msg::fieldTableGrew, Guard::none, Reach::own, [](Engine&, int) {}),

    on(msg::fieldText, Guard::usable, Reach::routedPane, copyFieldText).refusedWith(noFieldLength),
    on(msg::fieldTextLength, Guard::usable, Reach::routedPane, fieldTextLength).refusedWith(noFieldLength),
    on(msg::fillField, Guard::none, Reach::routedPane, fillField),
    on(msg::fieldNumber, Guard::editable, Reach::routedPane, fieldNumber),
    on(msg::setFieldNumber, Guard::editable, Reach::routedPane, setFieldNumber),

    on(msg::fieldWidth, Guard::none, Reach::routedPane, fieldWidth),
    on(msg::setFieldWidth, Guard::none, Reach::routedPane, setFieldWidth),
    on(msg::setWidthOf, Guard::none, Reach::routedPane, setWidthOfListed),
    on(msg::setSmallWidthOf, Guard::none, Reach::routedPane, setWidthOfListed),

    on(msg::fieldFlags, Guard::editable, Reach::routedPane,
       [](Engine& engine) { return flagsAtCaret(engine.editor).value_or(noFieldFlags); }),
    flagsAtCaretRow(msg::assignFieldFlags, FlagChange::assign),
    flagsAtCaretRow(msg::setFieldFlags, FlagChange::set),
    flagsAtCaretRow(msg::clearFieldFlags, FlagChange::clear),
    listedFlagsRow(msg::assignFlagsOf, FlagChange::assign, lowWordOf),
    listedFlagsRow(msg::setFlagsOf, FlagChange::set, highByteOf),
    listedFlagsRow(msg::clearFlagsOf, FlagChange::clear, highByteOf),
    listedFlagsRow(msg::assignSmallFlagsOf, FlagChange::assign, highByteOf),
    listedFlagsRow(msg::setSmallFlagsOf, FlagChange::set, highByteOf),
    listedFlagsRow(msg::clearSmallFlagsOf, FlagChange::clear, lowWordOf),
};

}  // namespace
}  // namespace richtext
