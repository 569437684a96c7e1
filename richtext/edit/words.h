#pragma once
// Finds the words of a line. A word is a run of characters of one class: letters, digits and the underscore; full-width letters;
// full-width digits; or any other double-byte characters. Everything else separates words. Columns count bytes. Which bytes are letters
// depends on the script of their font.

#include <optional>

#include "richtext/edit/editor.h"

namespace richtext {

// Returns whether the character at an offset of a paragraph is a letter, a digit or a double-byte character.
bool isLetterOrDigit(const Tables& tables, const Paragraph& paragraph, int offset);

// These return the start of the nearest word before a column and the end of the nearest word behind it, or nullopt if there is none.
// A word of which only one byte lies on that side of the column is passed over.
std::optional<int> previousWordStart(const Tables& tables, const LineView& line, int column);
std::optional<int> nextWordEnd(const Tables& tables, const LineView& line, int column);

std::optional<int> firstWordStart(const Tables& tables, const LineView& line);

// Returns whether the character behind a column is part of a word.
bool isInWord(const Tables& tables, const LineView& line, int column);

// Selects the word that holds the character behind the caret, and puts the caret at its end. Here an apostrophe counts as a letter.
// Returns false if that character is not part of a word.
bool selectWord(Editor& editor);

}  // namespace richtext
