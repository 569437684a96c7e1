#include "platform/text/collation.h"

#include <cstddef>

#include "platform/text/letters.h"
#include "platform/text/utf8.h"

namespace platform {
namespace {

template <typename T>
int orderOf(const T& a, const T& b) {
  return int(a > b) - int(a < b);
}

// Between texts that are otherwise equal, these two characters count in the order of their numbers.
constexpr bool isIgnorable(char32_t character) { return character == '\'' || character == '-'; }

// Compares two texts that differ at most in characters that are skipped at first. At the first difference, the text without any comes
// first.
int compareIgnorables(std::string_view a, std::string_view b) {
  const auto ignorableAt = [](std::string_view text, std::size_t& offset) {
    const char32_t character = decodeUtf8(text, offset);
    return isIgnorable(character) ? character : char32_t(0);
  };
  std::size_t offsetA = 0;
  std::size_t offsetB = 0;
  while (offsetA < a.size() && offsetB < b.size()) {
    if (const int order = orderOf(ignorableAt(a, offsetA), ignorableAt(b, offsetB))) return order;
  }
  return orderOf(a.size() - offsetA, b.size() - offsetB);
}

}  // namespace

SortPosition sortPositionOf(char32_t character) {
  if (isIgnorable(character)) return {SortPosition::ignorable, character};
  if (character == ' ') return {SortPosition::blank, character};
  if (character >= '0' && character <= '9') return {SortPosition::digit, character};
  if (character > UINT16_MAX || !isLetter(char16_t(character))) return {SortPosition::symbol, character};

  const LetterForms forms = letterForms(char16_t(character));

  // Indexes of database files have the final sigma behind the other one, like an accented form.
  constexpr char32_t finalSigma = 0x3C2;
  if (character == finalSigma) return {SortPosition::letter, forms.base, finalSigma};
  return {SortPosition::letter, forms.base, forms.upper == forms.base ? char16_t(0) : forms.upper};
}

int compareWords(std::string_view a, std::string_view b) {
  // The first difference in accents is remembered; it decides only if all bases are equal.
  int accentOrder = 0;
  std::size_t offsetA = 0;
  std::size_t offsetB = 0;
  while (offsetA < a.size() && offsetB < b.size()) {
    std::size_t nextA = offsetA;
    std::size_t nextB = offsetB;
    const char32_t characterA = decodeUtf8(a, nextA);
    const char32_t characterB = decodeUtf8(b, nextB);
    if (characterA != characterB) {
      if (isIgnorable(characterA) || isIgnorable(characterB)) {
        if (isIgnorable(characterA)) offsetA = nextA;
        if (isIgnorable(characterB)) offsetB = nextB;
        continue;
      }
      const SortPosition left = sortPositionOf(characterA);
      const SortPosition right = sortPositionOf(characterB);
      if (!left.hasSameBase(right)) return orderOf(left, right);
      if (accentOrder == 0) accentOrder = orderOf(left.accented, right.accented);
    }
    offsetA = nextA;
    offsetB = nextB;
  }

  while (offsetA < a.size() && isIgnorable(a[offsetA])) offsetA++;
  while (offsetB < b.size() && isIgnorable(b[offsetB])) offsetB++;
  if (offsetA < a.size()) return 1;
  if (offsetB < b.size()) return -1;
  return accentOrder != 0 ? accentOrder : compareIgnorables(a, b);
}

}  // namespace platform
