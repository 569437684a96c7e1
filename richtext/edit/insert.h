#pragma once
// The commands that put characters and line ends into a document, at the caret and in the format for typing.

#include <string_view>

#include "richtext/edit/editor.h"

namespace richtext {

// Returns whether a character can be typed at the caret. Locked lines and headings accept characters only in a fill-in stretch.
bool canTypeAtCaret(const Editor& editor);

// Types one character of one or two bytes. In overwrite mode it replaces the character behind the caret. A selection is only dropped.
Outcome typeCharacter(Editor& editor, std::string_view character);

// Inserts a tab, also in overwrite mode. A selection is only dropped.
Outcome insertTab(Editor& editor);

// Ends the line at the caret; `how` is End::paragraph or End::lineBreak. In overwrite mode the caret only moves to the next line, if there
// is one. A selection is only dropped.
Outcome breakLine(Editor& editor, End how, UndoKind kind = UndoKind::broken);

// Inserts an empty line above the caret's line and moves the caret there.
Outcome openLineAbove(Editor& editor);

// Replaces the selection with a text in which CR or CR LF ends a paragraph. The caret's line may be locked.
void insertText(Editor& editor, std::string_view text, UndoKind kind = UndoKind::inserted);

// Replaces as many bytes behind the caret as the text has, keeping their formats. Returns false if the line has fewer. The caret stays.
bool overwriteText(Editor& editor, std::string_view text);

// Makes the end of every line but the last a paragraph end, or else a wrap. This cannot be undone.
void setAllLineEnds(Editor& editor, End how);

}  // namespace richtext
