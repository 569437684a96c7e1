#include "hostapi/writers/tableformat.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/digits.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

// Writes the last `count` digits of `number` and returns the position after them.
char* putPaddedDigits(char* target, unsigned number, int count) {
  for (int index = count - 1; index >= 0; index--) {
    target[index] = char('0' + number % 10);
    number /= 10;
  }
  return target + count;
}

char* putIsoDate(char* next, const VnDateTime& value) {
  next = putPaddedDigits(next, unsigned(value.year + VN_BASE_YEAR), 4);
  *next++ = '-';
  next = putPaddedDigits(next, value.month + 1U, 2);
  *next++ = '-';
  return putPaddedDigits(next, value.day, 2);
}

char* putIsoTime(char* next, const VnDateTime& value) {
  next = putPaddedDigits(next, value.hour, 2);
  *next++ = ':';
  next = putPaddedDigits(next, value.minute, 2);
  *next++ = ':';
  next = putPaddedDigits(next, value.second, 2);
  if (value.microseconds == 0) return next;

  *next++ = '.';
  next = putPaddedDigits(next, value.microseconds, microsecondDigits);
  while (next[-1] == '0') next--;
  return next;
}

}  // namespace

std::optional<std::string> numberLiteralOfItem(const DbValue& item) {
  if (const auto* const integer = std::get_if<std::int64_t>(&item)) return std::to_string(*integer);
  if (const auto* const decimal = std::get_if<Decimal>(&item)) return decimal->toString();

  const double number = std::get<double>(item);
  if (!std::isfinite(number)) return std::nullopt;
  return Digits(number).toGeneralText('.', Digits::Notation::scientificIfExtreme);
}

void appendIsoDateTime(std::string& text, const VnDateTime& value) {
  char buffer[sizeof "2024-02-05 09:05:00.123456"];
  char* next = buffer;
  if (hasDate(value)) next = putIsoDate(next, value);
  if (hasDate(value) && hasTime(value)) *next++ = ' ';
  if (hasTime(value)) next = putIsoTime(next, value);
  text.append(buffer, std::size_t(next - buffer));
}

std::optional<std::string> textOfItem(const DbValue& item) {
  if (const auto* const text = std::get_if<std::string>(&item)) return *text;

  const auto* const dateTime = std::get_if<VnDateTime>(&item);
  if (!dateTime) return std::nullopt;
  std::string text;
  appendIsoDateTime(text, *dateTime);
  return text;
}

std::optional<std::string> textOfSpreadsheetItem(const DbValue& item) {
  constexpr std::size_t maxDigits = 15;
  const bool isExactNumber = std::holds_alternative<std::int64_t>(item) || std::holds_alternative<Decimal>(item);
  if (!isExactNumber) return textOfItem(item);

  const std::optional<std::string> literal = numberLiteralOfItem(item);
  std::string digits = *literal;
  std::erase_if(digits, [](char c) { return !isDigit(c); });
  const std::size_t first = digits.find_first_not_of('0');
  const std::size_t last = digits.find_last_not_of('0');
  return first != std::string::npos && last - first >= maxDigits ? literal : std::nullopt;
}

int displayWidthOf(const SaveColumn& column) {
  constexpr int usualWidth = 12;
  constexpr int dateTimeWidth = 20;
  constexpr int maxWidth = 40;
  if (column.kind == SaveColumn::text) return column.width == 0 ? maxWidth : std::clamp(column.width, usualWidth, maxWidth);
  return column.kind == SaveColumn::dateTime ? dateTimeWidth : usualWidth;
}

std::string uniqueColumnName(const std::string& name, const std::vector<std::string>& taken, std::size_t maxSize) {
  for (int number = 1;; number++) {
    const std::string suffix = number == 1 ? "" : std::to_string(number);
    const std::size_t room = maxSize - suffix.size();
    const std::string candidate = name.substr(0, name.size() > room ? mbcs::charStart(name, room) : name.size()) + suffix;
    if (std::ranges::none_of(taken, [&](const std::string& other) { return mbcs::compareNoCase(other, candidate) == 0; })) return candidate;
  }
}

}  // namespace vm
