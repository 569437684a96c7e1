#pragma once
// Splits the text of an edit control into lines, words and characters. All positions are byte offsets into the text.
// This header is private to platform/controls.

#include <cstddef>
#include <string_view>
#include <vector>

#include "platform/draw/font.h"

namespace platform {

// One displayed line. The range excludes the line break that may follow it.
struct EditLine {
  std::size_t begin;
  std::size_t end;

  std::size_t length() const { return end - begin; }
};

// Breaks the text at every CR, LF and CR LF, as painted texts are, and, unless `wrapWidth` is 0, wraps the lines to that many pixels.
// Returns at least one line.
std::vector<EditLine> breakLines(std::string_view text, const Font& font, int wrapWidth);

// These return the start of the neighbouring character, and stop at either end of the text.
// A double-byte character and a CR LF each count as one character.
std::size_t nextCharacter(std::string_view text, std::size_t position);
std::size_t previousCharacter(std::string_view text, std::size_t position);

// These return the nearest start of a word after or before `position`, or else the end or the start of the text.
std::size_t nextWord(std::string_view text, std::size_t position);
std::size_t previousWord(std::string_view text, std::size_t position);

}  // namespace platform
