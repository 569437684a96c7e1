#include "richtext/edit/fields.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <variant>
#include <vector>

#include "richtext/edit/erase.h"
#include "richtext/edit/moves.h"
#include "richtext/layout/pieces.h"

namespace richtext {
namespace {

// This is as many as a file can hold.
constexpr std::size_t maxFieldEntries = 6552;

int widthOfName(const Editor& editor, const Field& field, CharFormat format) {
  return std::min(textWidth(editor.document.tables.fontOf(format), {}, field.text).printer, maxFieldWord);
}

// Returns the offsets of the fields of a paragraph that have one of the ids, or any id if `ids` is null.
std::vector<int> fieldOffsets(const Paragraph& paragraph, const FieldIds* ids) {
  std::vector<int> offsets;
  int offset = 0;
  for (const Run& run : paragraph.runs) {
    if (run.field() && (!ids || std::ranges::find(*ids, run.type) != ids->end())) offsets.push_back(offset);
    offset += run.length;
  }
  return offsets;
}

using ObjectChange = std::function<void(Object&)>;

bool removesLine(const Object& object) {
  const Field* const field = std::get_if<Field>(&object);
  return field && (field->flags & hidesLine) && !(field->flags & visible);
}

// Shows the line that holds an offset, with all the lines into which it is wrapped.
void showLineAt(Paragraph& paragraph, int offset) {
  int first = paragraph.lineAt(offset);
  while (first > 0 && paragraph.lines[first - 1].isWrapped()) first--;
  for (int index = first; index == first || paragraph.lines[index - 1].isWrapped(); index++) paragraph.lines[index].marks.hidden = false;
}

void changeObjects(Editor& editor, int paragraphIndex, const std::vector<int>& offsets, const ObjectChange& change) {
  if (offsets.empty()) return;

  editor.refitParagraph(paragraphIndex, [&](Paragraph& paragraph) {
    for (const int offset : offsets) {
      Run& run = paragraph.runs[splitRunAt(paragraph, offset)];
      Object object = *run.object;

      // Fitting hides the line again if a field still removes it.
      if (removesLine(object)) showLineAt(paragraph, offset);
      change(object);
      run.object = std::make_shared<const Object>(std::move(object));
    }
  });
}

void changeListedFields(Editor& editor, const FieldIds& ids, const ObjectChange& change) {
  for (int index = 0; index < editor.text().paragraphs(); index++)
    changeObjects(editor, index, fieldOffsets(editor.text()[index], &ids), change);
}

// ---- Searching

// A search passes over the field that the caret holds, and over one that the caret cannot hold because it is invisible.
bool isCaretOnField(const Editor& editor, Position place) {
  return place == editor.selection().caret &&
         (editor.heldObject() || !isFieldShown(editor.options, *fieldRunAt(editor.text(), place)->field()));
}

bool meetsLocateOptions(const Editor& editor, Position place, int options) {
  const Field& field = *fieldRunAt(editor.text(), place)->field();
  if ((options & editableOnly) && !(field.flags & editable) && !editor.options.showsFieldNumbers) return false;
  return !(options & visibleOnly) || (isFieldShown(editor.options, field) && !editor.text().lineOf(place).line->marks.hidden);
}

// ---- Flags

int& flagsWordOf(Object& object) {
  if (Picture* const picture = std::get_if<Picture>(&object)) return picture->box.descent;
  if (Drawing* const drawing = std::get_if<Drawing>(&object)) return drawing->box.descent;
  return std::get<Field>(object).flags;
}

void applyFlagChange(Object& object, FlagChange change) {
  constexpr int alignmentBits = 3;
  constexpr int assignableFlags = alignmentBits | editable | visible | hidesLine | fixedWidth | multiLine;

  // A field that shows its own text always has a fixed width, so that flag stays as it is.
  int& flags = flagsWordOf(object);
  const int changeable = flags & showsValue ? maxFieldWord : maxFieldWord & ~fixedWidth;
  const int affected = changeable & (change.mode == FlagChange::assign ? assignableFlags : change.flags);
  flags = (flags & ~affected) | (change.mode == FlagChange::clear ? 0 : change.flags & affected);
}

}  // namespace

bool registerField(FieldTable& fields, int id, const char* name) {
  FieldEntry* entry = findField(fields, id);
  if (!entry && fields.size() >= maxFieldEntries) return false;

  if (!entry) entry = &fields.emplace_back(FieldEntry{.id = id, .value = unsetFieldValue});
  if (name) entry->name = name;
  return true;
}

bool insertField(Editor& editor, const NewField& field) {
  const bool replaces = editor.hasSelection() && editor.options.typingReplaces;
  if (field.id < firstFieldId || field.id > maxFieldWord || (replaces && !canDeleteSelection(editor))) return false;
  if (!registerField(*editor.document.fields, field.id, field.name)) return false;

  CharFormat format = editor.selection().typing;
  format.font = fontForActiveCodePage(editor.document.tables.fonts, format.font);
  Field object{.flags = (field.flags & maxFieldWord) | showsValue, .text = field.name ? field.name : ""};
  if (object.flags & fixedWidth) object.width = widthOfName(editor, object, format);

  Fragment fragment = objectFragment(std::move(object), field.id, format);
  if (replaces) deleteSelection(editor, UndoKind::none);
  const Range inserted = editor.insert(std::move(fragment), UndoKind::none);
  editor.undoList.clear();
  editor.moveCaret(Position{inserted.to.paragraph, inserted.to.offset - 1}, {.takesObject = true});
  return true;
}

bool deleteHeldField(Editor& editor) {
  if (!editor.heldObject() || !editor.heldObject()->field()) return false;

  const Position caret = editor.selection().caret;
  editor.change({caret, {caret.paragraph, caret.offset + 1, /*onNextLine=*/false}}, {}, UndoKind::erased);
  return true;
}

bool hasAnyField(const Fragment& text) {
  return std::ranges::any_of(text, [](const Paragraph& paragraph) { return !fieldOffsets(paragraph, nullptr).empty(); });
}

const Run* fieldRunAt(const Text& text, Position position) {
  position = text.normalize(position);
  const Run& run = text[position.paragraph].runAt(position.offset);
  return run.field() ? &run : nullptr;
}

const Run* fieldRunAtCaret(const Editor& editor) { return fieldRunAt(editor.text(), editor.byteAtCaret()); }

void changeField(Editor& editor, Position position, const std::function<void(Field&)>& change) {
  changeObjects(editor, position.paragraph, {position.offset}, [&](Object& object) { change(std::get<Field>(object)); });
}

void refitField(Editor& editor, int id) {
  const FieldIds ids{id};
  for (int index = 0; index < editor.text().paragraphs(); index++) {
    if (!fieldOffsets(editor.text()[index], &ids).empty()) editor.refitParagraph(index);
  }
}

std::optional<Position> findNextField(const Editor& editor, int options, const FieldIds* ids) {
  const Position caret = editor.selection().caret;
  const int count = editor.text().paragraphs();
  const bool goesForward = options & LocateOption::forward;

  // The caret's paragraph comes first with what lies ahead of the caret, and after a full circle once more with the rest.
  for (int step = 0; step <= count; step++) {
    const int unwrapped = caret.paragraph + (goesForward ? step : -step);
    if ((options & noWrap) && (unwrapped < 0 || unwrapped >= count)) break;

    const int index = (unwrapped + count) % count;
    std::vector<int> offsets = fieldOffsets(editor.text()[index], ids);
    if (!goesForward) std::ranges::reverse(offsets);
    for (const int offset : offsets) {
      const Position place{index, offset};
      const bool liesAhead = step > 0 || (offset >= caret.offset) == goesForward;
      if (liesAhead && !isCaretOnField(editor, place) && meetsLocateOptions(editor, place, options)) return place;
    }
  }
  return std::nullopt;
}

void setWidthOfFields(Editor& editor, const FieldIds& ids, int width) {
  changeListedFields(editor, ids, [&](Object& object) {
    if (Field& field = std::get<Field>(object); field.hasFixedWidth()) field.width = width;
  });
}

std::optional<int> flagsAtCaret(const Editor& editor) {
  const Position place = editor.byteAtCaret();
  const Run& run = editor.text()[place.paragraph].runAt(place.offset);
  if (!run.object) return std::nullopt;

  Object object = *run.object;
  return flagsWordOf(object);
}

bool changeFlagsAtCaret(Editor& editor, FlagChange change) {
  const std::optional<int> before = flagsAtCaret(editor);
  if (!before) return false;

  const Position place = editor.byteAtCaret();
  const CharFormat format = editor.text()[place.paragraph].runAt(place.offset).format;
  changeObjects(editor, place.paragraph, {place.offset}, [&](Object& object) {
    applyFlagChange(object, change);
    Field* const field = std::get_if<Field>(&object);
    if (field && !(*before & fixedWidth) && (field->flags & fixedWidth) && (field->flags & showsValue))
      field->width = widthOfName(editor, *field, format);
  });
  editor.modified = true;
  moveCaretOffHiddenLine(editor);
  return true;
}

void changeFlagsOfFields(Editor& editor, const FieldIds& ids, FlagChange change) {
  changeListedFields(editor, ids, [&](Object& object) { applyFlagChange(object, change); });
  moveCaretOffHiddenLine(editor);
}

}  // namespace richtext
