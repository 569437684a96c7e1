#pragma once
// Where the text of an edit field breaks into lines and characters. Nobody outside this module includes it.

#include <string_view>
#include <vector>

#include "platform/draw/font.h"

namespace platform {

struct EditLine {
  std::size_t begin, end;  // without its CR LF
};

std::vector<EditLine> breakLines(std::string_view text, const Font&, int width);  // width 0: only at CR LF

// A pair of bytes that is one character is never divided, nor is CR LF.
std::size_t nextCharacter(std::string_view text, std::size_t at);
std::size_t previousCharacter(std::string_view text, std::size_t at);
std::size_t nextWord(std::string_view text, std::size_t at);
std::size_t previousWord(std::string_view text, std::size_t at);

}  // namespace platform
