#include "hostapi/formats/amount.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "hostapi/pattern.h"
#include "hostapi/text.h"

namespace vm {

namespace {

constexpr std::string_view digits = "0123456789";

// Numbers without the separators of their thousands.
constexpr const char* numbers[] = {
    "^[0-9]+[.,]?[0-9]*$",
    "^[0-9][.,][0-9]+E[-+]?[0-9]+$",
};

constexpr const char* times[] = {
    "^[0-9]+:[0-9]+$",
    "^[0-9]+:[0-9][0-9]:[0-9][0-9][.,]?[0-9]*$",
};

constexpr const char* dates[] = {
    "^[0-9][0-9]?[-/.][0-9][0-9]?$",
    "^[0-9][0-9]?[-/.][0-9][0-9][0-9][0-9]$",
    "^[0-9][0-9][0-9][0-9][-/.][0-9][0-9]?$",
    "^[0-9][0-9]?[-/.][0-9][0-9]?[-/.][0-9][0-9]$",
    "^[0-9][0-9]?[-/.][0-9][0-9]?[-/.][0-9][0-9][0-9][0-9]$",
    "^[0-9][0-9][0-9][0-9][-/.][0-9][0-9]?[-/.][0-9][0-9]?$",
};

// Those that often stand before a number without a blank. "ATU12345678" and "SN1234" are codes.
constexpr std::string_view currencies[] = {"EUR", "USD", "GBP", "CHF", "JPY", "SEK", "NOK", "DKK", "PLN", "CZK", "HUF", "CAD", "AUD"};

std::vector<MatchPattern> compileAll(std::span<const char* const> patterns) {
  std::vector<MatchPattern> compiled;
  for (const char* const pattern : patterns) compiled.push_back(MatchPattern::compile(pattern).value());
  return compiled;
}

bool matchesAny(const std::vector<MatchPattern>& patterns, std::string_view text) {
  return std::ranges::any_of(patterns, [&](const MatchPattern& pattern) { return pattern.matches(text); });
}

bool isLetter(char c) { return isAsciiLetter(c) || !isAscii(c); }

// Removes the separators of thousands, but not those of "10.0.177.532". In India, "12,34,567" also has groups of two digits.
std::string withoutThousandsSeparators(std::string_view number) {
  constexpr std::string_view separators = ".,'\xA0";
  constexpr std::size_t sizeOfGroup = 3;
  std::string result(number.substr(0, number.find_first_not_of(digits)));
  bool isGrouped = result.size() <= sizeOfGroup;
  for (std::size_t i = result.size(); i < number.size();) {
    const std::size_t next = std::min(number.find_first_not_of(digits, i + 1), number.size());
    const std::size_t size = next - i - 1;
    const bool isIndian = number[i] == ',' && size == sizeOfGroup - 1 && number.substr(next).starts_with(',');
    isGrouped &= separators.find(number[i]) != separators.npos && (size == sizeOfGroup || isIndian);
    result += number.substr(isGrouped ? i + 1 : i, isGrouped ? size : size + 1);
    i = next;
  }
  return result;
}

bool isCurrency(std::string_view text) {
  return text == localeSettings().currencySymbol || std::ranges::find(currencies, text) != std::end(currencies);
}

// Whether the letters beside a number without separators are its currency or its unit. Behind many digits, capital letters are the end of a
// code, as in "12345678Z".
bool isQuantity(std::string_view before, std::string_view number, std::string_view after) {
  constexpr std::size_t mostDigits = 6;
  if (std::ranges::any_of(before, isLetter)) return isCurrency(before) && std::ranges::none_of(after, isLetter);
  return number.size() <= mostDigits || isCurrency(after) || asciiLower(after.front()) == after.front();
}

}  // namespace

bool isAmount(std::string_view word) {
  static const std::vector<MatchPattern> numberPatterns = compileAll(numbers);
  static const std::vector<MatchPattern> timePatterns = compileAll(times);
  static const std::vector<MatchPattern> datePatterns = compileAll(dates);

  // The digit of a square or cubic meter belongs to the unit.
  if (word.ends_with("m2") || word.ends_with("m3")) word.remove_suffix(1);
  const std::size_t begin = word.find_first_of(digits);
  if (begin == word.npos) return false;

  const std::size_t end = word.find_last_of(digits) + 1;
  const std::string_view before = word.substr(0, begin);
  const std::string_view number = word.substr(begin, end - begin);
  const std::string_view after = word.substr(end);
  const bool hasLetters = std::ranges::any_of(before, isLetter) || std::ranges::any_of(after, isLetter);
  if (!hasLetters && matchesAny(datePatterns, number)) return true;

  constexpr std::size_t longestUnit = 4;
  if (hasLetters && std::max(before.size(), after.size()) > longestUnit) return false;
  if (matchesAny(timePatterns, number)) return true;

  // A number with more digits than a double can hold, or with a zero that it does not need, is a code.
  constexpr std::size_t mostDigits = 15;
  const std::string plain = withoutThousandsSeparators(number);
  const bool hasNeedlessZero = plain.size() > 1 && plain[0] == '0' && isDigit(plain[1]);
  if (hasNeedlessZero || !matchesAny(numberPatterns, plain)) return false;
  if (number.find_first_not_of(digits) != number.npos) return true;
  return number.size() <= mostDigits && (!hasLetters || isQuantity(before, number, after));
}

}  // namespace vm
