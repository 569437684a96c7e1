#include "hostapi/formats/formattedtext.h"

#include <algorithm>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"

namespace vm {

std::vector<std::optional<std::size_t>> compareWithShown(std::span<const ShownCharacter> shown, std::string_view text) {
  const std::vector<std::string_view> typed = splitCharacters(text);

  // What the rest of what was shown has in common with the rest of what was typed, in their order. A literal counts more than all other
  // characters, because people correct what stands between them. But a value with marks of its own can have the same as the format.
  const auto isOwnMark = [](const ShownCharacter& character) { return !character.isLiteral && !hasOnlyLettersAndDigits(character.text); };
  const bool hasOwnMarks = std::ranges::any_of(shown, isOwnMark);
  const auto weightOf = [&](const ShownCharacter& character) { return character.isLiteral && !hasOwnMarks ? unsigned(shown.size()) : 1u; };
  const std::size_t width = typed.size() + 1;
  std::vector<unsigned> common((shown.size() + 1) * width);
  const auto commonFrom = [&](std::size_t i, std::size_t j) -> unsigned& { return common[i * width + j]; };
  for (std::size_t i = shown.size(); i-- > 0;) {
    for (std::size_t j = typed.size(); j-- > 0;) {
      const unsigned withPair = shown[i].text == typed[j] ? commonFrom(i + 1, j + 1) + weightOf(shown[i]) : 0;
      commonFrom(i, j) = std::max({withPair, commonFrom(i + 1, j), commonFrom(i, j + 1)});
    }
  }

  std::vector<std::optional<std::size_t>> origins;
  for (std::size_t i = 0; origins.size() < typed.size();) {
    const std::size_t j = origins.size();
    const bool isPair = i < shown.size() && shown[i].text == typed[j] && commonFrom(i, j) == commonFrom(i + 1, j + 1) + weightOf(shown[i]);
    if (isPair) {
      origins.emplace_back(i++);
    } else if (i < shown.size() && commonFrom(i + 1, j) >= commonFrom(i, j + 1)) {
      i++;
    } else {
      origins.emplace_back();
    }
  }
  return origins;
}

std::vector<std::string_view> splitCharacters(std::string_view text) {
  std::vector<std::string_view> characters;
  for (std::size_t offset = 0; offset < text.size(); offset += characters.back().size())
    characters.push_back(text.substr(offset, mbcs::charSize(text, offset)));
  return characters;
}

bool hasOnlyLettersAndDigits(std::string_view text) {
  // The second byte of a character can look like a mark.
  return std::ranges::all_of(splitCharacters(text), [](std::string_view character) {
    return !isAscii(character[0]) || isDigit(character[0]) || isAsciiLetter(character[0]);
  });
}

bool separatesGroups(std::string_view character) {
  constexpr std::u16string_view separators = u"-/.,:_\u2010\u2011\u2012\u2013\u2014\u2212";
  const platform::CodePage& codePage = platform::CodePage::active();
  const unsigned code = mbcs::charAt(character, 0);
  return codePage.isBlank(code) || separators.find(codePage.toUnicode(code)) != separators.npos;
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
