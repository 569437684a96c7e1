#include "hostapi/formats/number.h"

#include <charconv>
#include <climits>

#include "hostapi/formats/digits.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/text.h"

namespace vm {

namespace {

struct Decoration {
  bool negative = false, percent = false;
};

// Takes off what display formats write around the digits: sign, brackets, currency symbol, percent sign.
std::optional<std::string_view> undecorated(std::string_view text, Decoration& decoration) {
  const std::string& currency = localeSettings().currencySymbol;
  bool hasCurrency = currency.empty(), hasSign = false, open = false;
  text = trimSurroundingBlanks(text);
  for (std::size_t before = 0; !text.empty() && text.size() != before;) {
    before = text.size();
    const char first = text.front(), last = text.back();
    if (!hasCurrency && text.starts_with(currency)) {
      hasCurrency = true;
      text = trimSurroundingBlanks(text.substr(currency.size()));
    } else if (!hasCurrency && text.ends_with(currency)) {
      hasCurrency = true;
      text = trimSurroundingBlanks(text.substr(0, text.size() - currency.size()));
    } else if (!hasSign && (first == '-' || first == '+' || first == '(')) {
      hasSign = true;
      decoration.negative = first != '+';
      open = first == '(';
      text.remove_prefix(1);
    } else if (!hasSign && last == '-') {
      hasSign = decoration.negative = true;
      text.remove_suffix(1);
    } else if (open && last == ')') {
      open = false;
      text.remove_suffix(1);
    } else if (!decoration.percent && last == '%') {
      decoration.percent = true;
      text = trimTrailingBlanks(text.substr(0, text.size() - 1));
    }
  }
  if (open) return std::nullopt;
  return text;
}

struct Scanned {
  std::string whole, fraction;
  int exponent = 0;
};

std::optional<Scanned> scan(std::string_view text) {
  const char thousands = localeSettings().thousandsSeparator, point = localeSettings().decimalSeparator;
  const auto isPoint = [&](char c) { return c == point || (c == '.' && thousands != '.'); };
  Scanned number;
  std::size_t place = 0, group = 0;  // digits since the last thousands character
  bool grouped = false;
  for (; place < text.size() && !isPoint(text[place]); place++) {
    const char c = text[place];
    if (isDigit(c)) {
      number.whole += c;
      group++;
    } else if (c == thousands && thousands && (grouped ? group == 3 : group >= 1 && group <= 3)) {
      grouped = true;
      group = 0;
    } else {
      break;
    }
  }
  if (grouped && group != 3) return std::nullopt;
  if (place < text.size() && isPoint(text[place])) {
    for (place++; place < text.size() && isDigit(text[place]); place++) number.fraction += text[place];
  }
  if (number.whole.empty() && number.fraction.empty()) return std::nullopt;
  if (place == text.size()) return number;

  if (text[place] != 'e' && text[place] != 'E') return std::nullopt;
  place++;
  if (text.substr(place).starts_with('+') && !text.substr(place).starts_with("+-")) place++;
  const auto [end, error] = std::from_chars(text.data() + place, text.data() + text.size(), number.exponent);
  if (error != std::errc{} || end != text.data() + text.size() || std::abs(number.exponent) > 9999) return std::nullopt;
  return number;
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

std::string_view skipWhiteSpace(std::string_view text) { return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size())); }

}  // namespace

std::optional<double> parseNumberLiteral(std::string_view text) {
  const auto value = takeLiteral(text);
  return text.empty() ? value : std::nullopt;
}

double parseLeadingNumber(std::string_view text) {
  text = skipWhiteSpace(text);
  return takeLiteral(text).value_or(0);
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

bool isUserNumber(std::string_view text) { return normalizeUserNumber(text).has_value(); }

std::optional<std::string> normalizeUserNumber(std::string_view text) {
  Decoration decoration;
  const auto digits = undecorated(text, decoration);
  auto number = digits ? scan(*digits) : std::nullopt;
  if (!number) return std::nullopt;

  if (decoration.percent) {
    number->whole.insert(0, 2, '0');
    number->fraction.insert(0, number->whole, number->whole.size() - 2);
    number->whole.resize(number->whole.size() - 2);
  }
  number->whole.erase(0, std::min(number->whole.find_first_not_of('0'), number->whole.size()));
  std::string plain = decoration.negative ? "-" : "";
  plain += number->whole.empty() ? "0" : number->whole;
  if (!number->fraction.empty()) plain += "." + number->fraction;
  if (number->exponent) plain += "e" + std::to_string(number->exponent);
  return plain;
}

std::optional<double> parseUserNumber(std::string_view text) {
  if (!text.empty() && isDigit(text[0]) && localeSettings().thousandsSeparator != '.') {  // most texts are plain
    if (const auto value = parseNumberLiteral(text)) return value;
  }
  const auto plain = normalizeUserNumber(text);
  return plain ? parseNumberLiteral(*plain) : std::nullopt;
}

std::string formatGeneralNumber(double value) {
  if (!std::isfinite(value)) return std::isnan(value) ? "nan" : value < 0 ? "-inf" : "inf";
  return Digits(value).toGeneralText(localeSettings().decimalSeparator, true);
}

std::string withDecimalPoint(std::string_view text) {
  std::string result(text);
  std::replace(result.begin(), result.end(), localeSettings().decimalSeparator, '.');
  return result;
}

}  // namespace vm
