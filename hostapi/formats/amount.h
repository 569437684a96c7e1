#pragma once
// Tells the amounts, quantities, times and dates in the texts of people from codes such as "ATU12345678" and "0731/98765-10". If a field
// showed only a part of an amount, or divided it between two lines, it would read as another one.

#include <string_view>

namespace vm {

// Returns whether a word reads as a number, a time or a date, also with a sign, a currency or a unit: "(12.50)", "EUR1,234.50", "1500kg".
// The separators are those of any country, because a text may come from another one.
bool isAmount(std::string_view word);

}  // namespace vm
