#include "richtext/control/dialogs/localtext.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstdlib>

#include "platform/files/profile.h"
#include "richtext/model/units.h"

namespace richtext::control {
namespace {

constexpr int thousandthsPerUnit = 1000;
constexpr int quartersPerPoint = 4;
constexpr int hundredthsPerQuarter = 25;

std::string zeroPadded(long long value, std::size_t digits) {
  const std::string text = std::to_string(value);
  return std::string(digits - std::min(digits, text.size()), '0') + text;
}

char separatorSetting(std::string_view key, std::string_view fallback) {
  const std::string value = platform::getProfileString("intl", key, fallback);
  return value.empty() ? fallback.front() : value.front();
}

int numberAt(std::string_view text, std::size_t offset) {
  int number = 0;
  if (offset < text.size()) std::from_chars(text.data() + offset, text.data() + text.size(), number);
  return number;
}

std::string dateToText(int year, int month, int day) {
  enum DateOrder { monthFirst, dayFirst, yearFirst };
  const char separator = separatorSetting("sDate", ".");
  switch (platform::getProfileInt("intl", "iDate", dayFirst)) {
    case monthFirst:
      return zeroPadded(month, 2) + separator + zeroPadded(day, 2) + separator + std::to_string(year);
    case dayFirst:
      return zeroPadded(day, 2) + separator + zeroPadded(month, 2) + separator + std::to_string(year);
    case yearFirst:
      return std::to_string(year) + separator + zeroPadded(month, 2) + separator + zeroPadded(day, 2);
    default:
      return "";
  }
}

}  // namespace

std::string thousandthsToText(int thousandths) {
  const long long magnitude = std::llabs(thousandths);
  return (thousandths < 0 ? "-" : "") + std::to_string(magnitude / thousandthsPerUnit) + userDecimalSeparator() +
         zeroPadded(magnitude % thousandthsPerUnit, 3);
}

int textToThousandths(std::string_view text) {
  // This leaves room to add a few lengths without an overflow.
  constexpr int largestWholePart = 99999;

  const std::size_t separator = std::min(text.find(userDecimalSeparator()), text.size());
  const auto isDigit = [](char character) { return character >= '0' && character <= '9'; };
  int whole = 0;
  for (const char character : text.substr(0, separator)) {
    if (isDigit(character)) whole = std::min(whole * 10 + (character - '0'), largestWholePart);
  }

  int value = whole * thousandthsPerUnit;
  int weight = thousandthsPerUnit;
  for (const char character : text.substr(separator)) {
    if (!isDigit(character)) continue;
    weight /= 10;
    value += (character - '0') * weight;
  }
  return text.find('-') == std::string_view::npos ? value : -value;
}

void setDlgItemThousandths(platform::Dialog dialog, int id, int thousandths) { dialog.setDlgItemText(id, thousandthsToText(thousandths)); }

int getDlgItemThousandths(platform::Dialog dialog, int id) { return textToThousandths(dialog.getDlgItemText(id)); }

void normalizeThousandths(platform::Dialog dialog, int id) { setDlgItemThousandths(dialog, id, getDlgItemThousandths(dialog, id)); }

std::string sizeToText(int quarterPoints) {
  const std::string points = std::to_string(quarterPoints / quartersPerPoint);
  const int quarters = quarterPoints % quartersPerPoint;
  return quarters == 0 ? points : points + userDecimalSeparator() + std::to_string(quarters * hundredthsPerQuarter);
}

int textToSize(std::string_view text) {
  const int hundredths = std::abs(textToThousandths(text)) / 10;
  return (hundredths + hundredthsPerQuarter / 2) / hundredthsPerQuarter;
}

std::string timeStampToText(std::string_view stamp) {
  enum Offset { year = 0, month = 5, day = 8, hour = 11, minute = 14, second = 17 };
  if (stamp.empty()) return "";

  const char separator = separatorSetting("sTime", ":");
  const auto twoDigits = [&](Offset offset) { return zeroPadded(numberAt(stamp, offset), 2); };
  return dateToText(numberAt(stamp, year), numberAt(stamp, month), numberAt(stamp, day)) + " " + twoDigits(hour) + separator +
         twoDigits(minute) + separator + twoDigits(second);
}

}  // namespace richtext::control
