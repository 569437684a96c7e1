#include "platform/text/letters.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace platform {
namespace {

// Where upper and lower case stand beside each other, the distance is 1. The Turkish i's keep their case: "I" and "i" are one letter.
struct CaseRange {
  char16_t firstUpper, lastUpper;
  int distance;
};
constexpr CaseRange caseRanges[] = {
    {'A', 'Z', 32},     {0xC0, 0xD6, 32},     {0xD8, 0xDE, 32},     {0x100, 0x12E, 1},  {0x132, 0x136, 1},  {0x139, 0x147, 1},
    {0x14A, 0x176, 1},  {0x178, 0x178, -121}, {0x179, 0x17D, 1},    {0x1A0, 0x1A0, 1},  {0x1AF, 0x1AF, 1},  {0x386, 0x386, 38},
    {0x388, 0x38A, 37}, {0x38C, 0x38C, 64},   {0x38E, 0x38F, 63},   {0x391, 0x3A1, 32}, {0x3A3, 0x3AB, 32}, {0x400, 0x40F, 80},
    {0x410, 0x42F, 32}, {0x490, 0x490, 1},    {0xFF21, 0xFF3A, 32},
};

// Plain letters from U+00C0 on.
constexpr std::string_view latinBases =
    "AAAAAAACEEEEIIIIDNOOOOO\xD7OUUUUYTSAAAAAAACEEEEIIIIDNOOOOO\xF7OUUUUYTY"
    "AAAAAACCCCCCCCDDDDEEEEEEEEEEGGGGGGGGHHHHIIIIIIIIIIIIJJKKKLLLLLLLLLLNNNNNNNNNOOOOOOOORRRRRRSSSSSSSSTTTTTTUUUUUUUUUUUUWWYYYZZZZZZS";
constexpr std::pair<char16_t, char16_t> otherBases[] = {
    {0xAA, 'A'},    {0xBA, 'O'},    {0x192, 'F'},   {0x1A0, 'O'},   {0x1AF, 'U'},   {0x386, 0x391}, {0x388, 0x395},
    {0x389, 0x397}, {0x38A, 0x399}, {0x38C, 0x39F}, {0x38E, 0x3A5}, {0x38F, 0x3A9}, {0x3AA, 0x399}, {0x3AB, 0x3A5},
    {0x390, 0x399}, {0x3B0, 0x3A5}, {0x3C2, 0x3A3}, {0x401, 0x415}, {0x490, 0x413},
};

constexpr std::pair<char16_t, char16_t> letterRanges[] = {
    {'A', 'Z'},       {'a', 'z'},       {0xAA, 0xAA},     {0xB5, 0xB5},     {0xBA, 0xBA},     {0xC0, 0xD6},     {0xD8, 0xF6},
    {0xF8, 0x2AF},    {0x386, 0x386},   {0x388, 0x3FF},   {0x400, 0x481},   {0x48A, 0x52F},   {0x5D0, 0x5EA},   {0x5F0, 0x5F2},
    {0x620, 0x64A},   {0x66E, 0x6D3},   {0xE01, 0xE30},   {0xE32, 0xE33},   {0xE40, 0xE46},   {0x1100, 0x11FF}, {0x1E00, 0x1EFF},
    {0x3005, 0x3007}, {0x3041, 0x3096}, {0x309D, 0x309F}, {0x30A1, 0x30FA}, {0x30FC, 0x30FF}, {0x3105, 0x312F}, {0x3131, 0x318E},
    {0x3400, 0x4DBF}, {0x4E00, 0x9FFF}, {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A}, {0xFF66, 0xFFDC},
};

char16_t baseOf(char16_t upper) {
  if (upper >= 0xC0 && upper < 0xC0 + latinBases.size()) return static_cast<unsigned char>(latinBases[upper - 0xC0]);
  for (const auto& [letter, base] : otherBases)
    if (letter == upper) return base;
  return upper;
}

}  // namespace

bool isLetter(char16_t character) {
  return std::any_of(std::begin(letterRanges), std::end(letterRanges),
                     [&](const auto& range) { return character >= range.first && character <= range.second; });
}

LetterForms letterForms(char16_t character) {
  for (const auto& [first, last, distance] : caseRanges) {
    const int step = distance == 1 ? 2 : 1;
    for (const int offset : {0, distance}) {
      const int upper = character - offset;
      if (upper >= first && upper <= last && (upper - first) % step == 0)
        return {char16_t(upper), char16_t(upper + distance), baseOf(char16_t(upper))};
    }
  }
  return {character, character, baseOf(character)};
}

}  // namespace platform
