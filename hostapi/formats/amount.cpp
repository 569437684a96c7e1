#include "hostapi/formats/amount.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "hostapi/pattern.h"
#include "hostapi/text.h"
#include "platform/draw/textlines.h"

namespace vm {

namespace {

constexpr std::string_view digits = "0123456789";

// Numbers without the separators of their thousands.
constexpr const char* numbers[] = {
    "^[0-9]+[.,]?[0-9]*$",
    "^[0-9][.,][0-9]+[Ee][-+]?[0-9]+$",
};

constexpr const char* times[] = {
    "^[0-9]+:[0-9]+$",
    "^[0-9]+:[0-9][0-9]:[0-9][0-9][.,]?[0-9]*$",
};

// "~" stands for "-", "/" or ".", whichever separates day, month and year in the whole date. "10-12" and "50-2000" are ranges.
constexpr std::string_view dates[] = {
    "^[0-9][0-9]?[/.][0-9][0-9]?$",
    "^[0-9][0-9]?[/.][0-9][0-9][0-9][0-9]$",
    "^[0-9][0-9][0-9][0-9][/.][0-9][0-9]?$",
    "^[0-9][0-9]?~[0-9][0-9]?~[0-9][0-9]$",
    "^[0-9][0-9]?~[0-9][0-9]?~[0-9][0-9][0-9][0-9]$",
    "^[0-9][0-9][0-9][0-9]~[0-9][0-9]?~[0-9][0-9]?$",
};

// Those that often stand before a number without a blank. "ATU12345678" and "SN1234" are codes.
constexpr std::string_view currencies[] = {"EUR", "USD", "GBP", "CHF", "JPY", "SEK", "NOK", "DKK", "PLN", "CZK", "HUF", "CAD", "AUD"};

std::vector<MatchPattern> compileAll(std::span<const char* const> patterns) {
  std::vector<MatchPattern> compiled;
  for (const char* const pattern : patterns) compiled.push_back(MatchPattern::compile(pattern).value());
  return compiled;
}

std::vector<MatchPattern> compileDates() {
  std::vector<MatchPattern> compiled;
  for (const char mark : {'-', '/', '.'}) {
    for (const std::string_view date : dates) {
      std::string pattern;
      for (const char c : date) pattern += c == '~' ? std::string{'\\', mark} : std::string{c};
      compiled.push_back(MatchPattern::compile(pattern).value());
    }
  }
  return compiled;
}

bool matchesAny(const std::vector<MatchPattern>& patterns, std::string_view text) {
  return std::ranges::any_of(patterns, [&](const MatchPattern& pattern) { return pattern.matches(text); });
}

bool isLetter(char c) { return isAsciiLetter(c) || !isAscii(c); }

// Removes the separators of thousands, but not those of "10.0.177.532" and "0.125". In India, "12,34,567" also has groups of two digits.
std::string withoutThousandsSeparators(std::string_view number) {
  constexpr std::string_view separators = ".,'\xA0";
  constexpr std::size_t sizeOfGroup = 3;
  std::string result(number.substr(0, number.find_first_not_of(digits)));
  const char firstSeparator = result.size() < number.size() ? number[result.size()] : '\0';
  bool isGrouped = result.size() <= sizeOfGroup && result != "0";
  for (std::size_t i = result.size(); i < number.size();) {
    const std::size_t next = std::min(number.find_first_not_of(digits, i + 1), number.size());
    const std::size_t size = next - i - 1;
    const bool isIndian = number[i] == ',' && size == sizeOfGroup - 1 && number.substr(next).starts_with(',');
    isGrouped &= number[i] == firstSeparator && separators.find(number[i]) != separators.npos && (size == sizeOfGroup || isIndian);
    result += number.substr(isGrouped ? i + 1 : i, isGrouped ? size : size + 1);
    i = next;
  }
  return result;
}

// Returns the letters beside a number without its sign and without the punctuation around them.
std::string_view withoutPunctuation(std::string_view text) {
  constexpr std::string_view punctuation = "()[]+-<>=~.,:;!?*";
  const std::size_t begin = std::min(text.find_first_not_of(punctuation), text.size());
  return text.substr(begin, text.find_last_not_of(punctuation) + 1 - begin);
}

// A single character beyond ASCII is a sign, such as that of the pound.
bool isCurrency(std::string_view text) {
  return text == localeSettings().currencySymbol || text.ends_with('$') || (text.size() == 1 && !isAscii(text[0])) ||
         std::ranges::find(currencies, text) != std::end(currencies);
}

// Whether the letters beside a number without separators are its currency or its unit. Behind many digits, capital letters are the end of a
// code, as in "12345678Z".
bool isQuantity(std::string_view before, std::string_view number, std::string_view after) {
  constexpr std::size_t mostDigits = 6;
  const bool isNumberPart = after.starts_with('/') && std::ranges::none_of(after, [](char c) { return c >= 'a' && c <= 'z'; });
  if (isNumberPart) return false;  // such as the end of "2016/679/EU"
  if (std::ranges::any_of(before, isLetter)) return isCurrency(withoutPunctuation(before)) && std::ranges::none_of(after, isLetter);
  return number.size() <= mostDigits || isCurrency(withoutPunctuation(after)) || asciiLower(after.front()) == after.front();
}

// The digit of a square or cubic meter belongs to the unit.
std::string_view withoutDigitOfUnit(std::string_view word) {
  return word.substr(0, word.size() - (word.ends_with("m2") || word.ends_with("m3")));
}

// Other characters beyond ASCII can be a part of the number, such as that of one half.
constexpr char euroSign = '\x80';

constexpr std::string_view dashes = "-\x96\x97";

// Whether the character can stand between two amounts, as in "10-20", "10/20", "10x20cm", "10..20", "2025-12-31T10:30",
// "10:30,12:45" and "12.50,14.90".
bool isMarkBetweenAmounts(std::string_view word, std::size_t index) {
  constexpr std::string_view marks = "/x+*;";
  const std::string_view next = word.substr(index + 1);
  const bool isSign = index > 0 && word[index - 1] == '-';
  if (next.empty() || isSign) return false;
  if (word[index] == 'T') return next.substr(std::min<std::size_t>(2, next.size())).starts_with(':');
  if (word[index] == ',') {
    constexpr std::size_t sizeOfGroup = 3;
    const bool canSeparateThousands = std::min(next.find_first_not_of(digits), next.size()) == sizeOfGroup;
    const std::string_view before = word.substr(0, index);
    const bool isBehindCode = before.find('/') != before.npos && platform::endOfDate(word, 0) != index;

    // Minutes have two digits, but "47:405,22" is an amount behind a label.
    constexpr std::size_t digitsOfMinutes = 2;
    const std::size_t colon = before.rfind(':');
    const std::size_t endOfMinutes = std::min(before.find_first_not_of(digits, colon + 1), index);
    const bool isInAmount = colon != before.npos && endOfMinutes - colon - 1 != digitsOfMinutes;
    return !canSeparateThousands && !isBehindCode && !isInAmount && word.find_first_of(":.'") != word.npos;
  }
  if (word[index] == '.') return word.substr(0, index).ends_with('.');

  // In some code pages, a dash beyond ASCII can also begin a letter, but no digit follows then.
  return marks.find(word[index]) != marks.npos || word[index] == '-' || (dashes.find(word[index]) != dashes.npos && isDigit(next[0]));
}

// Whole numbers of very different length are no range but a code, such as "555-1234567" and "12.345.678-9". With separators of thousands,
// the second may be longer, as in "0-1.000.000". Neither are a date and a number, such as "12-34-5678-9".
bool canBeRange(std::string_view first, std::string_view second) {
  const auto areDateAndNumber = [](std::string_view date, std::string_view number) {
    return date.find('-', 1) != date.npos && number.find_first_not_of(digits) == number.npos;
  };
  if (areDateAndNumber(first, second) || areDateAndNumber(second, first)) return false;

  constexpr std::size_t mostDigits = 6;
  const std::string begin = withoutThousandsSeparators(first);
  const std::string end = withoutThousandsSeparators(second);
  const bool areWholeNumbers = (begin + end).find_first_not_of(digits) == std::string::npos;
  if (!areWholeNumbers || std::max(begin.size(), end.size()) <= mostDigits) return true;
  return begin.size() <= end.size() + 1 && (end.size() <= begin.size() + 1 || end.size() < second.size());
}

// Returns an empty vector if a part of the text is no amount.
std::vector<Amount> splitIntoAmounts(std::string_view word) {
  std::vector<Amount> amounts;
  std::string_view previous;
  char previousMark = '\0';
  while (!word.empty()) {
    std::size_t end = word.size();
    while (end > 0 && !((end == word.size() || isMarkBetweenAmounts(word, end)) && isAmount(word.substr(0, end)))) end--;
    const std::string_view amount = word.substr(0, end);

    // A unit behind "12/31/2025" does not make two amounts of the date.
    const bool isWithinDate = end < platform::endOfDate(word, word.find_first_of(digits));

    // "978-3-16" and "2025/82037/25" are codes, because a range has only one dash.
    char mark = end < word.size() ? word[end] : '\0';
    if (dashes.find(mark) != dashes.npos) mark = '-';
    const bool hasSecondDash = mark == previousMark && (mark == '-' || mark == '/');
    if (end == 0 || isWithinDate || hasSecondDash || (!previous.empty() && !canBeRange(previous, amount))) return {};

    const std::size_t unit = withoutDigitOfUnit(amount).find_last_of(digits) + 1;
    const std::size_t endOfCurrency = std::min(amount.find('/', unit), end);
    const bool endsBeforeUnit = unit < end && (isAsciiLetter(amount[unit]) || amount[unit] == euroSign || mark == '.');
    const std::size_t endOfNumber = endsBeforeUnit ? unit : endOfCurrency;
    const std::size_t next = std::min(end + 1, word.size());
    amounts.push_back({.number = word.substr(0, endOfNumber), .rest = word.substr(endOfNumber, next - endOfNumber)});
    word.remove_prefix(next);
    previous = amount;
    previousMark = mark;
  }
  return amounts;
}

// Returns the end of a word in front of amounts, as in "Rest-1.500.000", "due:12/31/2025" and "Saldo:-12.50", or 0. The capital letters of
// "CHE-123.456.789" belong to a code, and an address such as "example.org/2025/12/31" is no word.
std::size_t endOfWordInFront(std::string_view word) {
  constexpr std::string_view marks = "-:.=";
  const auto isCapital = [](char c) { return c >= 'A' && c <= 'Z'; };
  const std::string_view before = word.substr(0, word.find_first_of(digits));
  std::size_t end = before.size();
  while (end > 0 && (!isLetter(before[end - 1]) || isCapital(before[end - 1]))) end--;
  if (end == 0 || before.find('/', end) != before.npos) return 0;
  return end < before.size() && marks.find(before[end]) != marks.npos ? end + 1 : end;
}

// Returns the end of a label with digits in front of amounts, as in "KW12:1.250,00" and "12/31/2025=12.50", or 0.
std::size_t endOfLabel(std::string_view word) {
  std::size_t result = 0;
  for (std::size_t begin = 0, end = 0; begin < word.size(); begin = end) {
    end = std::max(platform::endOfNumber(word, begin), begin + 1);
    if (word[begin] == ':' || word[begin] == '=') result = end;
  }
  return result;
}

}  // namespace

bool isAmount(std::string_view word) {
  static const std::vector<MatchPattern> numberPatterns = compileAll(numbers);
  static const std::vector<MatchPattern> timePatterns = compileAll(times);
  static const std::vector<MatchPattern> datePatterns = compileDates();

  word = withoutDigitOfUnit(word);
  const std::size_t begin = word.find_first_of(digits);
  if (begin == word.npos) return false;

  const std::size_t end = word.find_last_of(digits) + 1;
  const std::string_view before = word.substr(0, begin);
  const std::string_view number = word.substr(begin, end - begin);
  const std::string_view after = word.substr(end);
  const bool hasLetters = std::ranges::any_of(before, isLetter) || std::ranges::any_of(after, isLetter);
  if (!hasLetters && matchesAny(datePatterns, number)) return true;

  // A longer unit is a whole word, as in "12Flaschen".
  constexpr std::size_t longestUnit = 4;
  constexpr std::size_t longestWord = 10;
  const std::size_t longestAfter = std::ranges::all_of(after, isLetter) ? longestWord : longestUnit;
  if (hasLetters && (before.size() > longestUnit || after.size() > longestAfter)) return false;
  if (std::ranges::any_of(before, isLetter) && before.ends_with('-') && !isCurrency(withoutPunctuation(before))) return false;
  if (matchesAny(timePatterns, number)) return std::ranges::none_of(before, isLetter);

  // A number with more digits than a double can hold, or with a zero that it does not need, is a code.
  constexpr std::size_t mostDigits = 15;
  const std::string plain = withoutThousandsSeparators(number);
  const bool hasNeedlessZero = plain.size() > 1 && plain[0] == '0' && isDigit(plain[1]);
  if (hasNeedlessZero || !matchesAny(numberPatterns, plain)) return false;
  if (number.find_first_not_of(digits) != number.npos) return true;
  return number.size() <= mostDigits && (!hasLetters || isQuantity(before, number, after));
}

std::string_view currencyOf(std::string_view amount) {
  constexpr std::string_view signs = "+-(\x96\x97\xB1";
  const std::string_view before = amount.substr(0, amount.find_first_of(digits));
  const bool beginsWithCurrency = !before.empty() && signs.find(before[0]) == signs.npos && (isLetter(before[0]) || before[0] == '$');
  return beginsWithCurrency ? before.substr(0, before.find_last_not_of(signs) + 1) : std::string_view();
}

std::vector<Amount> amountsOf(std::string_view word) {
  constexpr std::size_t longestWord = 80;
  if (word.size() > longestWord) return {};
  if (const std::vector<Amount> amounts = splitIntoAmounts(word); !amounts.empty()) return amounts;

  // Behind a word, digits without a separator can be a code, and so can "12/2025".
  const auto hasSeparator = [](const Amount& amount) {
    const auto dateMarks = std::ranges::count_if(amount.number, [](char c) { return c == '-' || c == '/'; });
    return amount.number.find_first_of(".,:'\xA0") != amount.number.npos || dateMarks > 1;
  };
  for (const std::size_t begin : {endOfWordInFront(word), endOfLabel(word)}) {
    std::vector<Amount> amounts = begin > 0 ? splitIntoAmounts(word.substr(begin)) : std::vector<Amount>();
    if (amounts.empty() || !std::ranges::all_of(amounts, hasSeparator)) continue;
    amounts.insert(amounts.begin(), {.number = {}, .rest = word.substr(0, begin)});
    return amounts;
  }
  return {};
}

}  // namespace vm
