#include "hostapi/formats/formattedtext.h"

#include <algorithm>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

std::string withoutShownLiterals(std::span<const ShownCharacter> shown, std::string_view text) {
  const std::vector<std::string_view> typed = splitCharacters(text);

  // What the rest of what was shown has in common with the rest of what was typed, in their order. A literal counts more than all other
  // characters, because people correct what stands between them.
  const auto weightOf = [&](const ShownCharacter& character) { return character.isLiteral ? unsigned(shown.size()) : 1u; };
  const std::size_t width = typed.size() + 1;
  std::vector<unsigned> common((shown.size() + 1) * width);
  const auto commonFrom = [&](std::size_t i, std::size_t j) -> unsigned& { return common[i * width + j]; };
  for (std::size_t i = shown.size(); i-- > 0;) {
    for (std::size_t j = typed.size(); j-- > 0;) {
      const unsigned withPair = shown[i].text == typed[j] ? commonFrom(i + 1, j + 1) + weightOf(shown[i]) : 0;
      commonFrom(i, j) = std::max({withPair, commonFrom(i + 1, j), commonFrom(i, j + 1)});
    }
  }

  std::string value;
  std::size_t i = 0;
  for (std::size_t j = 0; j < typed.size();) {
    const bool isPair = i < shown.size() && shown[i].text == typed[j] && commonFrom(i, j) == commonFrom(i + 1, j + 1) + weightOf(shown[i]);
    if (!isPair && i < shown.size() && commonFrom(i + 1, j) >= commonFrom(i, j + 1)) {
      i++;
      continue;
    }
    if (!isPair || !shown[i].isLiteral) value += typed[j];
    i += isPair;
    j++;
  }
  return value;
}

std::vector<std::string_view> splitCharacters(std::string_view text) {
  std::vector<std::string_view> characters;
  for (std::size_t offset = 0; offset < text.size(); offset += characters.back().size())
    characters.push_back(text.substr(offset, mbcs::charSize(text, offset)));
  return characters;
}

bool hasOnlyLettersAndDigits(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return !isAscii(c) || isDigit(c) || isAsciiLetter(c); });
}

bool startsWithIgnoringCase(std::string_view text, std::string_view start) {
  return text.size() >= start.size() && mbcs::compareNoCase(text.substr(0, start.size()), start) == 0;
}

bool removePrefix(std::string_view& text, std::string_view prefix) {
  if (!startsWithIgnoringCase(text, prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

std::string textOfLiterals(FormatPieces literals) {
  std::string text;
  for (const DisplayFormat::Piece& literal : literals) text += literal.text;
  return text;
}

std::string joinLiterals(FormatPieces literals) { return std::string(trimSurroundingBlanks(textOfLiterals(literals))); }

}  // namespace vm
