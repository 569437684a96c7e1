#pragma once
// Finds the words of a line. A word is a run of characters of one class: letters, digits and the underscore; full-width letters;
// full-width digits; or any other double-byte characters. Everything else separates words. Columns count bytes.

#include <optional>
#include <string_view>

#include "richtext/edit/editor.h"

namespace richtext {

// These return the start of the nearest word before a column and the end of the nearest word behind it, or nullopt if there is none.
// A word of which only one byte lies on that side of the column is passed over.
std::optional<int> previousWordStart(std::string_view text, int column);
std::optional<int> nextWordEnd(std::string_view text, int column);

std::optional<int> firstWordStart(std::string_view text);

// Selects the word that holds the character behind the caret, and puts the caret at its end. Here an apostrophe counts as a letter.
// Returns false if that character is not part of a word.
bool selectWord(Editor& editor);

}  // namespace richtext
