#pragma once
// The commands that insert, find and change input fields. "The field at the caret" is the one at Editor::byteAtCaret, whether or not the
// caret holds it. Of these commands, only deleteHeldField can be undone.

#include <functional>
#include <optional>

#include "richtext/edit/editor.h"

namespace richtext {

// Files store the id of a field, its flags and its width in 16 bits each.
inline constexpr int maxFieldWord = 0xFFFF;

// Gives the entry with this id a name, or leaves its name if `name` is null. A new entry has the value "??". Returns false if the table is
// full.
bool registerField(FieldTable& fields, int id, const char* name);

// Inserts a field as typing would insert a character, and leaves the caret before it. Returns false if the id is invalid, the table is
// full, or the selection cannot be deleted.
bool insertField(Editor& editor, const NewField& field);

// Removes the field that the caret holds. Returns false if it holds none.
bool deleteHeldField(Editor& editor);

bool hasAnyField(const Fragment& text);

// Returns the run of the field that follows a position, or null. It is valid until the text changes.
const Run* fieldRunAt(const Text& text, Position position);
const Run* fieldRunAtCaret(const Editor& editor);

// Lets `change` alter the field that follows a position, which must be one. This does not set `modified`.
void changeField(Editor& editor, Position position, const std::function<void(Field&)>& change);

// Fits the paragraphs that show a field again, after its value has changed.
void refitField(Editor& editor, int id);

// Returns the place before the next or previous field that has one of the ids, or any id if `ids` is null. `options` holds LocateOption
// flags. The field that the caret holds is never found.
std::optional<Position> findNextField(const Editor& editor, int options, const FieldIds* ids = nullptr);

// Sets the width, in printer pixels, of all fields with these ids that have a fixed width. This does not set `modified`.
void setWidthOfFields(Editor& editor, const FieldIds& ids, int width);

// ---- Flags

struct FlagChange {
  // `assign` affects only the flags that FieldFlag names, and never showsValue.
  enum Mode { assign, set, clear };

  Mode mode = assign;
  int flags = 0;
};

// Returns the flags of the object at the caret, or nullopt on text. For a picture or a drawing, its descent stands in for the flags.
std::optional<int> flagsAtCaret(const Editor& editor);

// These hide or show the line of a field that has the flag hidesLine, and move the caret off a line that has become hidden. The first
// returns false on text, and gives a field whose width becomes fixed the width of its name. The second does not set `modified`.
bool changeFlagsAtCaret(Editor& editor, FlagChange change);
void changeFlagsOfFields(Editor& editor, const FieldIds& ids, FlagChange change);

}  // namespace richtext
