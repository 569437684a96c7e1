#include "richtext/formats/rtf/characters.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "platform/text/foreigntext.h"

namespace richtext::rtf {

using platform::CodePage;

namespace {

struct CharacterWord {
  std::string_view word;
  int unicode;
};

constexpr CharacterWord characterWords[] = {
    {"_", 0x2011},         {"bullet", 0x2022}, {"emdash", 0x2014},  {"emspace", 0x2003},   {"endash", 0x2013}, {"enspace", 0x2002},
    {"ldblquote", 0x201C}, {"lquote", 0x2018}, {"qmspace", 0x2005}, {"rdblquote", 0x201D}, {"rquote", 0x2019},
};

struct BoxOfWingdings {
  char symbol;
  std::string_view text;
};

// Boxes without and with a mark, and check marks without a box.
constexpr BoxOfWingdings boxesOfWingdings[] = {
    {'\xA8', emptyBox}, {'o', emptyBox}, {'\xFE', tickedBox}, {'\xFD', tickedBox}, {'x', tickedBox}, {'\xFC', tickedBox},
};

struct CharSet {
  int number;
  int codePage;
};

constexpr CharSet charSets[] = {{0, 1252},   {77, 10000}, {128, 932},  {129, 949},  {130, 1361}, {134, 936},  {136, 950}, {161, 1253},
                                {162, 1254}, {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}};

}  // namespace

const CodePage* codePageOfCharSet(int charSet) {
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
  return found == std::end(characterWords) ? std::string() : unicodeCharacter(found->unicode, codePage);
}

std::string unicodeCharacter(int number, const CodePage& codePage) {
  std::string bytes;
  appendUnicodeCharacter(bytes, number, codePage);
  return bytes;
}

// RTF writes the numbers from 32768 on as negative ones.
bool appendUnicodeCharacter(std::string& text, int number, const CodePage& codePage) {
  return platform::appendForeignCharacter(text, static_cast<std::uint16_t>(number), codePage);
}

std::optional<char> symbolOfFont(int number) {
  constexpr int firstSymbol = 0xF020;
  constexpr int lastSymbol = 0xF0FF;
  const int character = static_cast<std::uint16_t>(number);
  return character >= firstSymbol && character <= lastSymbol ? std::optional(static_cast<char>(character)) : std::nullopt;
}

bool isBulletOfWingdings(char symbol) {
  constexpr std::string_view bullets = "lmnopqrstuvwx\x9E\x9F\xA1\xA4\xA7\xA8\xD8";
  return bullets.find(symbol) != bullets.npos;
}

std::string_view boxOfWingdings(char symbol) {
  const auto box = std::ranges::find(boxesOfWingdings, symbol, &BoxOfWingdings::symbol);
  return box == std::end(boxesOfWingdings) ? std::string_view() : box->text;
}

bool isTrailSurrogate(int number) {
  constexpr int firstTrail = 0xDC00;
  constexpr int lastTrail = 0xDFFF;
  const int character = static_cast<std::uint16_t>(number);
  return character >= firstTrail && character <= lastTrail;
}

}  // namespace richtext::rtf
