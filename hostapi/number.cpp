#include "hostapi/number.h"

#include <charconv>

#include "hostapi/digits.h"
#include "hostapi/intl.h"
#include "hostapi/text.h"

namespace vm {

namespace {

bool isDigit(char c) { return c >= '0' && c <= '9'; }

// What display formats write around the digits of a number: sign, brackets, currency symbol, percent sign.
class Decoration {
 public:
  bool negative = false, percent = false;

  // Nothing when the decoration contradicts itself.
  std::optional<std::string_view> strip(std::string_view text) {
    text = trimBoth(text);
    while (takeFront(text)) {}
    while (takeBack(text)) {}
    if (open_) return std::nullopt;
    return text;
  }

 private:
  bool takeFront(std::string_view& text) {
    if (takeCurrency(text, text.starts_with(intl().currency))) {
      text = trimBoth(text);
      return true;
    }
    if (signed_ || text.empty() || !(text[0] == '-' || text[0] == '+' || text[0] == '(')) return false;
    signed_ = true;
    negative = text[0] != '+';
    open_ = text[0] == '(';
    text.remove_prefix(1);
    return true;
  }
  bool takeBack(std::string_view& text) {
    if (text.empty()) return false;
    const char last = text.back();
    if (last == ')' && open_) {
      open_ = false;
    } else if (last == '-' && !signed_) {
      signed_ = negative = true;
    } else if (last == '%' && !percent) {
      percent = true;
      text = trimBlanks(text.substr(0, text.size() - 1));
      return true;
    } else {
      const std::string& currency = intl().currency;
      if (!takeCurrency(text, text.ends_with(currency), text.size() - std::min(text.size(), currency.size()))) return false;
      text = trimBlanks(text);
      return true;
    }
    text.remove_suffix(1);
    return true;
  }
  bool takeCurrency(std::string_view& text, bool found, std::size_t keep = 0) {
    const std::size_t size = intl().currency.size();
    if (!found || currency_ || size == 0) return false;
    currency_ = true;
    text = keep ? text.substr(0, keep) : text.substr(size);
    return true;
  }

  bool signed_ = false, open_ = false, currency_ = false;
};

struct Scanned {
  std::string whole, fraction;
  int exponent = 0;
};

std::optional<Scanned> scan(std::string_view text) {
  const char thousands = intl().thousands, point = intl().decimal;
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

}  // namespace

bool isNumberText(std::string_view text) { return plainNumber(text).has_value(); }

std::optional<std::string> plainNumber(std::string_view text) {
  Decoration decoration;
  const auto stripped = decoration.strip(text);
  auto number = stripped ? scan(*stripped) : std::nullopt;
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

std::optional<double> toDouble(std::string_view text) {
  const auto read = [](std::string_view number) -> std::optional<double> {
    double value = 0;
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    if (error != std::errc{} || end != number.data() + number.size()) return std::nullopt;
    return value;
  };
  if (!text.empty() && isDigit(text[0]) && intl().thousands != '.') {  // most texts are plain
    if (const auto value = read(text)) return value;
  }
  const auto plain = plainNumber(text);
  return plain ? read(*plain) : std::nullopt;
}

std::string numberText(double value) {
  if (!std::isfinite(value)) return std::isnan(value) ? "nan" : value < 0 ? "-inf" : "inf";
  return Digits(value).general(intl().decimal, true);
}

std::string numberForSql(std::string_view text) {
  std::string result(text);
  std::replace(result.begin(), result.end(), intl().decimal, '.');
  return result;
}

}  // namespace vm
