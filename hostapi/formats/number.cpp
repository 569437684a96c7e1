#include "hostapi/formats/number.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <system_error>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/digits.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/text.h"

namespace vm {

namespace {

// A user number without what display formats write around its digits.
struct UndecoratedNumber {
  std::string_view digits;
  bool isNegative = false;
  bool isPercentage = false;
};

// Many programs write a no-break blank between an amount and its currency.
std::string_view withoutBlanksBehind(std::string_view text) {
  while (!text.empty() && isAnyBlank(text.back())) text.remove_suffix(1);
  return text;
}

std::string_view withoutBlanksAround(std::string_view text) {
  while (!text.empty() && isAnyBlank(text.front())) text.remove_prefix(1);
  return withoutBlanksBehind(text);
}

// Removes a sign or parentheses, the currency symbol and a percent sign, each at most once but nested in any order.
std::optional<UndecoratedNumber> removeDecoration(std::string_view text, const LocaleSettings& locale) {
  const std::string& currency = locale.currencySymbol;
  UndecoratedNumber number;
  bool mayHaveCurrency = !currency.empty();
  bool mayHaveSign = true;
  bool needsClosingParenthesis = false;

  text = withoutBlanksAround(text);
  while (!text.empty()) {
    const char first = text.front();
    const char last = text.back();
    if (mayHaveCurrency && text.starts_with(currency)) {
      mayHaveCurrency = false;
      text = withoutBlanksAround(text.substr(currency.size()));
    } else if (mayHaveCurrency && text.ends_with(currency)) {
      mayHaveCurrency = false;
      text = withoutBlanksAround(text.substr(0, text.size() - currency.size()));
    } else if (mayHaveSign && (first == '-' || first == '+' || first == '(')) {
      mayHaveSign = false;
      number.isNegative = first != '+';
      needsClosingParenthesis = first == '(';
      text.remove_prefix(1);
    } else if (mayHaveSign && last == '-') {
      mayHaveSign = false;
      number.isNegative = true;
      text.remove_suffix(1);

      // "14,-" is a price without cents in some countries, and not a negative one.
      if (!text.empty() && locale.isDecimalSeparator(text.back())) return std::nullopt;
    } else if (needsClosingParenthesis && last == ')') {
      needsClosingParenthesis = false;
      text.remove_suffix(1);
    } else if (!number.isPercentage && last == '%') {
      number.isPercentage = true;
      text = withoutBlanksBehind(text.substr(0, text.size() - 1));
    } else {
      break;
    }
  }
  if (needsClosingParenthesis) return std::nullopt;

  number.digits = text;
  return number;
}

// Removes the digits before the decimal separator from `text` and returns them. Separators can only stand behind one to three digits that
// do not begin with 0, and between groups of three. Returns nullopt for others, because the person may mean another number: where a point
// separates thousands, 12.50 is not 1250, and 0.125 not 125.
std::optional<std::string> takeIntegerPart(std::string_view& text, const LocaleSettings& locale) {
  std::string digits;
  int digitsInGroup = 0;
  bool isGrouped = false;
  for (; !text.empty() && !locale.isDecimalSeparator(text.front()); text.remove_prefix(1)) {
    const char c = text.front();
    const bool mayEndGroup = isGrouped ? digitsInGroup == digitsPerGroup : digitsInGroup >= 1 && digitsInGroup <= digitsPerGroup;
    if (isDigit(c)) {
      digits += c;
      digitsInGroup++;
    } else if (locale.isThousandsSeparator(c) && mayEndGroup) {
      isGrouped = true;
      digitsInGroup = 0;
    } else {
      break;
    }
  }
  if (isGrouped && (digitsInGroup != digitsPerGroup || digits.front() == '0')) return std::nullopt;
  return digits;
}

struct NumberParts {
  std::string integer;
  std::string fraction;
  int exponent = 0;
};

std::optional<NumberParts> splitUserDigits(std::string_view text, const LocaleSettings& locale) {
  constexpr int maxExponent = 9999;
  const auto integer = takeIntegerPart(text, locale);
  if (!integer) return std::nullopt;

  std::string fraction;
  if (!text.empty() && locale.isDecimalSeparator(text.front())) {
    text.remove_prefix(1);
    fraction.assign(text.begin(), std::ranges::find_if_not(text, isDigit));
    text.remove_prefix(fraction.size());
  }

  const auto exponent = parseExponent(text, maxExponent);
  if (!exponent || (integer->empty() && fraction.empty())) return std::nullopt;
  return NumberParts{*integer, fraction, *exponent};
}

// Moves the point instead of dividing, so that no digit changes.
void divideByHundred(NumberParts& number) {
  number.integer.insert(0, "00");
  const std::size_t newPoint = number.integer.size() - 2;
  number.fraction.insert(0, number.integer, newPoint);
  number.integer.resize(newPoint);
}

// Parses the literal at the start of `text` and removes it from there.
std::optional<double> takeLiteral(std::string_view& text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);

  // This check keeps from_chars from accepting a second sign, "inf" and "nan".
  if (text.empty() || !(isDigit(text[0]) || text[0] == '.')) return std::nullopt;

  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc{}) return std::nullopt;
  text.remove_prefix(std::size_t(end - text.data()));
  return negative ? -value : value;
}

std::string formatGeneral(double value, char decimalSeparator, DigitLimit limit) {
  if (std::isnan(value)) return "nan";
  if (std::isinf(value)) return value < 0 ? "-inf" : "inf";
  Digits digits(value);
  digits.limit(limit);
  return digits.toGeneralText(decimalSeparator, Digits::Notation::scientificIfExtreme);
}

std::string_view skipWhiteSpace(std::string_view text) { return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size())); }

// Rewrites a user's number as a literal and returns what `parseLiteral` makes of it.
template <class Parser>
auto parseAsLiteral(UserText text, Parser parseLiteral) -> decltype(parseLiteral(text.text)) {
  // Most of these numbers are literals already, and parsing them directly is much faster.
  if (!text.text.empty() && isDigit(text.text[0]) && localeSettings().thousandsSeparator != '.') {
    if (const auto value = parseLiteral(text.text)) return value;
  }

  const std::optional<std::string> literal = toNumberLiteral(text);
  return literal ? parseLiteral(*literal) : std::nullopt;
}

}  // namespace

std::optional<double> parseNumber(ProgramText text) {
  const auto value = takeLiteral(text.text);
  return text.text.empty() ? value : std::nullopt;
}

double parseLeadingNumber(ProgramText text) {
  std::string_view rest = skipWhiteSpace(text.text);
  return takeLiteral(rest).value_or(0);
}

int parseLeadingInteger(std::string_view text) {
  text = skipWhiteSpace(text);
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);

  const std::int64_t limit = negative ? -std::int64_t{INT_MIN} : INT_MAX;
  std::int64_t magnitude = 0;
  for (std::size_t i = 0; i < text.size() && isDigit(text[i]); i++) magnitude = std::min(magnitude * 10 + (text[i] - '0'), limit);
  return int(negative ? -magnitude : magnitude);
}

std::optional<int> parseExponent(std::string_view text, int limit) {
  if (text.empty()) return 0;
  if (asciiLower(text.front()) != 'e') return std::nullopt;
  text.remove_prefix(1);

  const std::string_view digits = text.substr(text.starts_with('+') || text.starts_with('-') ? 1 : 0);
  if (digits.empty() || !std::ranges::all_of(digits, isDigit) || parseLeadingInteger(digits) > limit) return std::nullopt;
  return parseLeadingInteger(text);
}

bool isNumber(UserText text) { return toNumberLiteral(text).has_value(); }

std::optional<std::string> toNumberLiteral(UserText text) { return toNumberLiteral(text, localeSettings()); }

std::optional<std::string> toNumberLiteral(UserText text, const LocaleSettings& locale) {
  const auto number = removeDecoration(text.text, locale);
  auto parts = number ? splitUserDigits(number->digits, locale) : std::nullopt;
  if (!parts) return std::nullopt;

  if (number->isPercentage) divideByHundred(*parts);
  parts->integer.erase(0, parts->integer.find_first_not_of('0'));

  std::string literal = number->isNegative ? "-" : "";
  literal += parts->integer.empty() ? "0" : parts->integer;
  if (!parts->fraction.empty()) literal += "." + parts->fraction;
  if (parts->exponent != 0) literal += "e" + std::to_string(parts->exponent);
  return literal;
}

std::optional<double> parseNumber(UserText text) {
  return parseAsLiteral(text, [](std::string_view literal) { return parseNumber(ProgramText(literal)); });
}

std::optional<Decimal> parseDecimal(UserText text) { return parseAsLiteral(text, Decimal::parse); }

double parseLeadingNumber(UserText text) {
  if (const auto whole = parseNumber(text)) return *whole;

  const LocaleSettings& locale = localeSettings();
  const auto mayBelongToNumber = [&locale](char c) {
    return isDigit(c) || std::string_view("+-.eE").find(c) != std::string_view::npos || c == locale.decimalSeparator ||
           locale.isThousandsSeparator(c);
  };
  const std::string_view rest = skipWhiteSpace(text.text);
  const auto end = std::ranges::find_if_not(rest, mayBelongToNumber);
  if (const auto leading = parseNumber(UserText({rest.begin(), end}))) return *leading;
  return parseLeadingNumber(ProgramText(withDecimalPoint(UserText(rest))));
}

bool isAsWritten(double number, std::string_view literal) {
  if (std::trunc(number) != number) return true;
  const std::string digits = Digits(number).toGeneralText('.', Digits::Notation::fixed);
  return significantDigits(digits) == significantDigits(literal.substr(0, literal.find_first_of("eE")));
}

std::string significantDigits(std::string_view text) {
  std::string digits;
  std::ranges::copy_if(text, std::back_inserter(digits), isDigit);
  digits.erase(digits.find_last_not_of('0') + 1);
  return digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size()));
}

std::string formatGeneralNumber(double value, DigitLimit limit) { return formatGeneral(value, localeSettings().decimalSeparator, limit); }

std::string formatNumberLiteral(double value) { return formatGeneral(value, '.', allDigits); }

std::string withDecimalPoint(UserText text) {
  std::string result(text.text);
  std::ranges::replace(result, localeSettings().decimalSeparator, '.');
  return result;
}

}  // namespace vm
