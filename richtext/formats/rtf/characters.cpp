#include "richtext/formats/rtf/characters.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "platform/text/codepage.h"

namespace richtext::rtf {
namespace {

struct CharacterWord {
  std::string_view word;
  int unicode;
  char similar;
};

constexpr CharacterWord characterWords[] = {
    {"_", 0x2011, '-'},       {"bullet", 0x2022, '*'},    {"emdash", 0x2014, '-'},    {"emspace", 0x2003, ' '},
    {"endash", 0x2013, '-'},  {"enspace", 0x2002, ' '},   {"ldblquote", 0x201C, '"'}, {"lquote", 0x2018, '\''},
    {"qmspace", 0x2005, ' '}, {"rdblquote", 0x201D, '"'}, {"rquote", 0x2019, '\''},
};

}  // namespace

std::string namedCharacter(std::string_view word) {
  const auto found = std::ranges::find(characterWords, word, &CharacterWord::word);
  if (found == std::end(characterWords)) return {};

  const std::string character = unicodeCharacter(found->unicode);
  return character.empty() ? std::string(1, found->similar) : character;
}

// RTF writes the numbers from 32768 on as negative ones.
std::string unicodeCharacter(int number) {
  const unsigned character = platform::CodePage::active().fromUnicode(static_cast<std::uint16_t>(number));
  std::string bytes;
  if (character > 0xFF) bytes += static_cast<char>(character >> 8);
  if (character > 0) bytes += static_cast<char>(character);
  return bytes;
}

}  // namespace richtext::rtf
