#include "platform/text/letters.h"

#include <algorithm>
#include <string_view>

namespace platform {
namespace {

// A range of upper-case letters whose lower-case forms are all at the same offset. With offset 1, upper and lower case alternate.
// The Turkish dotted and dotless i are left out, so that "I" and "i" remain a pair in keywords under every code page.
// The last range is only for the Greek final sigma: its capital has the other sigma as lower-case form.
struct CaseRange {
  char16_t firstUpper;
  char16_t lastUpper;
  int lowerCaseOffset;

  bool containsUpper(int character) const {
    const int step = lowerCaseOffset == 1 ? 2 : 1;
    return character >= firstUpper && character <= lastUpper && (character - firstUpper) % step == 0;
  }
};
constexpr CaseRange caseRanges[] = {
    {'A', 'Z', 32},     {0xC0, 0xD6, 32},     {0xD8, 0xDE, 32},     {0x100, 0x12E, 1},  {0x132, 0x136, 1},  {0x139, 0x147, 1},
    {0x14A, 0x176, 1},  {0x178, 0x178, -121}, {0x179, 0x17D, 1},    {0x1A0, 0x1A0, 1},  {0x1AF, 0x1AF, 1},  {0x386, 0x386, 38},
    {0x388, 0x38A, 37}, {0x38C, 0x38C, 64},   {0x38E, 0x38F, 63},   {0x391, 0x3A1, 32}, {0x3A3, 0x3AB, 32}, {0x400, 0x40F, 80},
    {0x410, 0x42F, 32}, {0x490, 0x490, 1},    {0xFF21, 0xFF3A, 32}, {0x3A3, 0x3A3, 31},
};

// The base letter of each character from U+00C0 to U+017F.
constexpr char16_t firstAccentedLatin = 0xC0;
constexpr std::string_view latinBases =
    "AAAAAAACEEEEIIIIDNOOOOO\xD7OUUUUYTSAAAAAAACEEEEIIIIDNOOOOO\xF7OUUUUYTY"
    "AAAAAACCCCCCCCDDDDEEEEEEEEEEGGGGGGGGHHHHIIIIIIIIIIIIJJKKKLLLLLLLLLLNNNNNNNNNOOOOOOOORRRRRRSSSSSSSSTTTTTTUUUUUUUUUUUUWWYYYZZZZZZS";

// The base letters of the few accented letters outside that block, mostly Greek and Cyrillic ones.
struct AccentedLetter {
  char16_t letter;
  char16_t base;
};
constexpr AccentedLetter otherBases[] = {
    {0xAA, 'A'},    {0xBA, 'O'},    {0x192, 'F'},   {0x1A0, 'O'},   {0x1AF, 'U'},   {0x386, 0x391},
    {0x388, 0x395}, {0x389, 0x397}, {0x38A, 0x399}, {0x38C, 0x39F}, {0x38E, 0x3A5}, {0x38F, 0x3A9},
    {0x3AA, 0x399}, {0x3AB, 0x3A5}, {0x390, 0x399}, {0x3B0, 0x3A5}, {0x401, 0x415}, {0x490, 0x413},
};

// The letters of Latin, Greek, Cyrillic, Hebrew, Arabic, Thai and the East Asian scripts.
struct LetterRange {
  char16_t first;
  char16_t last;
};
constexpr LetterRange letterRanges[] = {
    {'A', 'Z'},       {'a', 'z'},       {0xAA, 0xAA},     {0xB5, 0xB5},     {0xBA, 0xBA},     {0xC0, 0xD6},     {0xD8, 0xF6},
    {0xF8, 0x2AF},    {0x386, 0x386},   {0x388, 0x3FF},   {0x400, 0x481},   {0x48A, 0x52F},   {0x5D0, 0x5EA},   {0x5F0, 0x5F2},
    {0x620, 0x64A},   {0x66E, 0x6D3},   {0xE01, 0xE30},   {0xE32, 0xE33},   {0xE40, 0xE46},   {0x1100, 0x11FF}, {0x1E00, 0x1EFF},
    {0x3005, 0x3007}, {0x3041, 0x3096}, {0x309D, 0x309F}, {0x30A1, 0x30FA}, {0x30FC, 0x30FF}, {0x3105, 0x312F}, {0x3131, 0x318E},
    {0x3400, 0x4DBF}, {0x4E00, 0x9FFF}, {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A}, {0xFF66, 0xFFDC},
};

char16_t baseLetterOf(char16_t upper) {
  if (upper >= firstAccentedLatin && upper < firstAccentedLatin + latinBases.size()) {
    return static_cast<unsigned char>(latinBases[upper - firstAccentedLatin]);
  }
  const auto found = std::ranges::find(otherBases, upper, &AccentedLetter::letter);
  return found == std::end(otherBases) ? upper : found->base;
}

}  // namespace

bool isLetter(char16_t character) {
  return std::ranges::any_of(letterRanges, [&](const LetterRange& range) { return character >= range.first && character <= range.last; });
}

LetterForms letterForms(char16_t character) {
  for (const CaseRange& range : caseRanges) {
    // The character may be either the upper-case or the lower-case form.
    for (const int upper : {int(character), character - range.lowerCaseOffset}) {
      if (range.containsUpper(upper)) return {char16_t(upper), char16_t(upper + range.lowerCaseOffset), baseLetterOf(char16_t(upper))};
    }
  }
  return {character, character, baseLetterOf(character)};
}

}  // namespace platform
