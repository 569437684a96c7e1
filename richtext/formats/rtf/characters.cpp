#include "richtext/formats/rtf/characters.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

namespace richtext::rtf {

using platform::CodePage;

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

struct CharSet {
  int number;
  int codePage;
};

constexpr CharSet charSets[] = {{0, 1252},   {128, 932},  {129, 949},  {130, 1361}, {134, 936},  {136, 950}, {161, 1253}, {162, 1254},
                                {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}};

}  // namespace

const CodePage* codePageOfCharSet(int charSet) {
  constexpr int symbolCharSet = 2;
  if (charSet == symbolCharSet) return &CodePage::active();

  const auto found = std::ranges::find(charSets, charSet, &CharSet::number);
  return found == std::end(charSets) ? nullptr : CodePage::byNumber(found->codePage);
}

int charSetOfCodePage(int number) {
  const auto found = std::ranges::find(charSets, number, &CharSet::codePage);
  return found == std::end(charSets) ? 0 : found->number;
}

const CodePage* codePageOfNumber(int number) {
  constexpr int olderCodePages[] = {437, 850, 852, 866};
  const bool isKnown = std::ranges::count(charSets, number, &CharSet::codePage) + std::ranges::count(olderCodePages, number) > 0;
  return isKnown ? CodePage::byNumber(number) : nullptr;
}

std::string namedCharacter(std::string_view word, const CodePage& codePage) {
  const auto found = std::ranges::find(characterWords, word, &CharacterWord::word);
  if (found == std::end(characterWords)) return {};

  const std::string character = unicodeCharacter(found->unicode, codePage);
  return character.empty() ? std::string(1, found->similar) : character;
}

// RTF writes the numbers from 32768 on as negative ones.
std::string unicodeCharacter(int number, const CodePage& codePage) {
  const unsigned character = codePage.fromUnicode(static_cast<std::uint16_t>(number));
  std::string bytes;
  if (character > 0xFF) bytes += static_cast<char>(character >> 8);
  if (character > 0) bytes += static_cast<char>(character);
  return bytes;
}

}  // namespace richtext::rtf
