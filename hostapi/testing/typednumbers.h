#pragma once
// What the texts that people type mean as numbers, under the settings of several countries. Every way in which a text becomes a number, in
// a cell, on a page or in a file, agrees with this table. It was worked out by hand and uses none of the library's readers.

#include <algorithm>
#include <string_view>

#include "hostapi/testing/userlocale.h"

namespace vm {

struct TypedNumber {
  // The name in `countrySettings`.
  std::string_view country;

  // In the code page 1252.
  const char* text;

  // The number with a decimal point and without zeros around it, or null if the text is refused.
  const char* number;
};

inline constexpr TypedNumber typedNumbers[] = {
    {"United States", "1234.50", "1234.5"},
    {"United States", "1,234.50", "1234.5"},
    {"United States", "1,234,567", "1234567"},
    {"United States", "-1,234", "-1234"},
    {"United States", ".5", "0.5"},
    {"United States", "0.125", "0.125"},
    {"United States", "007", "7"},
    {"United States", "0,125", nullptr},
    {"United States", "01,250", nullptr},
    {"United States", "12,50", nullptr},
    {"United States", "1,5", nullptr},
    {"United States", "1,", nullptr},
    {"United States", ",125", nullptr},
    {"United States", "1234,567", nullptr},
    {"United States", "1,2345", nullptr},
    {"United States", "1,234,56", nullptr},
    {"United States", "1,,234", nullptr},
    {"United States", "1.250,50", nullptr},
    {"United States", "1.234.567", nullptr},
    {"United States", "1.250,500", nullptr},
    {"United States", "1 250", nullptr},
    {"United States", "1'250", nullptr},
    {"United States", "-.50", "-0.5"},
    {"Germany", "-,50", "-0.5"},
    {"Germany", "-0,50", "-0.5"},
    {"Germany", "12,50", "12.5"},
    {"Germany", "1.250,50", "1250.5"},
    {"Germany", "1.250", "1250"},
    {"Germany", "1.234.567,8", "1234567.8"},
    {"Germany", "0,125", "0.125"},
    {"Germany", "0.125", nullptr},
    {"Germany", "12.50", nullptr},
    {"Germany", "1.5", nullptr},
    {"Germany", "1234.50", nullptr},
    {"Germany", "1234.567", nullptr},
    {"Germany", ".5", nullptr},
    {"Germany", "1,234.50", nullptr},
    {"Germany", "1,234,567", nullptr},
    {"France", "12,50", "12.5"},
    {"France", "12.50", "12.5"},  // a point separates no thousands there
    {"France", "1 250,50", "1250.5"},
    {"France",
     "1\xA0"
     "250,50",
     "1250.5"},
    {"France", "0 125", nullptr},
    {"France", "12 50", nullptr},
    {"France", "1.250,50", nullptr},
    {"Switzerland", "12.50", "12.5"},
    {"Switzerland", "-.50", "-0.5"},
    {"Switzerland", "1'250.50", "1250.5"},
    {"Switzerland",
     "1\x92"
     "250.50",
     "1250.5"},
    {"Switzerland", "0'125", nullptr},
    {"Switzerland", "12'50", nullptr},
    {"Switzerland", "12,50", nullptr},
    {"Switzerland", "1,250.50", nullptr},
};

// Returns the settings under which the number is typed, for a ScopedCountry.
inline const CountrySettings& settingsFor(const TypedNumber& typed) {
  return *std::ranges::find(countrySettings, typed.country, [](const CountrySettings& each) { return std::string_view(each.country); });
}

}  // namespace vm
