#pragma once
// What the readers of formatted numbers and texts share. A cell with the format "(@@@@) @@@@@@" shows the value 0316123456 as
// "(0316) 123456": the parentheses and the blank are literals of the format. When somebody corrects the shown text, most of them still
// stand, and are no part of the new value.

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/displayformat.h"

namespace vm {

using FormatPieces = std::span<const DisplayFormat::Piece>;

// One character of a formatted number.
struct ShownCharacter {
  std::string_view text;
  bool isLiteral;
};

// Compares a corrected text with what was shown before. Returns for each character of the text which of the shown ones it is, or nullopt if
// it is new.
std::vector<std::optional<std::size_t>> compareWithShown(std::span<const ShownCharacter> shown, std::string_view text);

std::vector<std::string_view> splitCharacters(std::string_view text);

// Characters beyond ASCII count as letters.
bool hasOnlyLettersAndDigits(std::string_view text);

// Returns whether people write this character between the groups of a code, as in 0316/123456 and 12.34. Other signs, such as & and %, are
// characters of the code.
bool separatesGroups(std::string_view character);

bool startsWithIgnoringCase(std::string_view text, std::string_view start);

// Returns false, and leaves the text as it is, if it begins otherwise. The letter case does not matter.
bool removePrefix(std::string_view& text, std::string_view prefix);

std::string textOfLiterals(FormatPieces literals);

// Returns the literals without the blanks around them.
std::string joinLiterals(FormatPieces literals);

}  // namespace vm
