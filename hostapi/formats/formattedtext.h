#pragma once
// What the readers of formatted numbers and texts share: the literals of a format, and what a person has made out of a shown text.

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/displayformat.h"

namespace vm {

using FormatPieces = std::span<const DisplayFormat::Piece>;

// One character of a formatted text. A blank that pads a short value belongs neither to the literals nor to the value.
struct ShownCharacter {
  std::string_view text;
  bool isLiteral;
  bool isPadding = false;
};

// What a person has made out of a shown text.
struct Correction {
  // Without the literals that still stand.
  std::string value{};
  std::size_t keptCount = 0;
  std::string insertedText{};

  // Whether the literals between the characters of the old value still stand.
  bool hasAllLiterals = true;
};

Correction compareWithShown(std::span<const ShownCharacter> shown, std::string_view text);

// Returns how many characters stand in front of the literal at the end.
std::size_t endOfValue(std::span<const ShownCharacter> shown);

std::vector<std::string_view> splitCharacters(std::string_view text);

// Characters beyond ASCII count as letters.
bool hasOnlyLettersAndDigits(std::string_view text);

bool startsWithIgnoringCase(std::string_view text, std::string_view start);

// Returns false, and leaves the text as it is, if it begins otherwise. The letter case does not matter.
bool removePrefix(std::string_view& text, std::string_view prefix);

std::string textOfLiterals(FormatPieces literals);

// Returns the literals without the blanks around them.
std::string joinLiterals(FormatPieces literals);

}  // namespace vm
