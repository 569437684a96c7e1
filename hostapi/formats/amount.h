#pragma once
// Tells the amounts, quantities, times and dates in the texts of people from codes such as "ATU12345678" and "0731/98765-10". If a field
// showed only a part of an amount, or divided it between two lines, it would read as another one.

#include <string_view>
#include <vector>

namespace vm {

// Returns whether a word reads as a number, a time or a date, also with a sign, a currency or a unit: "(12.50)", "EUR1,234.50", "1500kg".
// The separators are those of any country, because a text may come from another one.
bool isAmount(std::string_view word);

// Returns the currency or the word with which an amount begins, as in "EUR1,234.50". A sign belongs to the number.
std::string_view currencyOf(std::string_view amount);

struct Amount {
  // Also has the sign and a currency in front.
  std::string_view number;

  // The unit, and the mark between this amount and the next.
  std::string_view rest;
};

// Returns the amounts of which a word consists, such as the two of the ranges "10:30-12:45" and "5kg-10kg". A code has none. In front of
// amounts there can be letters, as in "Rest-1,500.00", which are the rest of an empty number.
std::vector<Amount> amountsOf(std::string_view word);

}  // namespace vm
