#pragma once
// The dictionary order: the blank comes first, then symbols, digits and letters. Accents count only between texts that are otherwise equal,
// then letter case, then hyphens and apostrophes. The order is one of Unicode, so it does not depend on a code page or a locale.

#include <compare>
#include <string_view>

namespace platform {

// The place of a character in the order. The members are compared from top to bottom. Only a letter's two cases have the same place.
struct SortPosition {
  enum Category { ignorable, blank, symbol, digit, letter };

  Category category = ignorable;

  // The unaccented upper-case letter, or the character itself if it is not a letter.
  char32_t base = 0;

  // The upper-case letter with its accent, or 0 if it has none.
  char32_t accented = 0;

  bool hasSameBase(const SortPosition& other) const { return category == other.category && base == other.base; }

  auto operator<=>(const SortPosition&) const = default;
};

SortPosition sortPositionOf(char32_t character);

// Compares two texts in UTF-8 in this order, without regard to letter case. Returns -1, 0 or 1.
//
// The embedded database server keeps indexes in this order. If a change moves any character, their files have to be rebuilt; see
// platform/sqlserver/storage/textorder.h.
int compareWords(std::string_view a, std::string_view b);

}  // namespace platform
