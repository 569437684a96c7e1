#include "richtext/control/dialogs/localtext.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstdlib>

#include "hostapi/formats/localesettings.h"
#include "richtext/model/decimaltext.h"
#include "richtext/protocol.h"

namespace richtext::control {
namespace {

constexpr int thousandthsPerUnit = 1000;
constexpr int hundredthsPerQuarter = 100 / quartersPerPoint;

std::string zeroPadded(long long value, std::size_t digits) {
  const std::string text = std::to_string(value);
  return std::string(digits - std::min(digits, text.size()), '0') + text;
}

int numberAt(std::string_view text, std::size_t offset) {
  int number = 0;
  if (offset < text.size()) std::from_chars(text.data() + offset, text.data() + text.size(), number);
  return number;
}

std::string dateToText(int year, int month, int day) {
  const vm::LocaleSettings& locale = vm::localeSettings();
  const std::string fullYear = std::to_string(year);
  const std::string twoDigitMonth = zeroPadded(month, 2);
  const std::string twoDigitDay = zeroPadded(day, 2);
  const auto join = [&](const std::string& first, const std::string& second, const std::string& third) {
    return first + locale.dateSeparator + second + locale.dateSeparator + third;
  };
  switch (locale.dateOrder) {
    case vm::DateOrder::monthDayYear:
      return join(twoDigitMonth, twoDigitDay, fullYear);
    case vm::DateOrder::dayMonthYear:
      return join(twoDigitDay, twoDigitMonth, fullYear);
    case vm::DateOrder::yearMonthDay:
      return join(fullYear, twoDigitMonth, twoDigitDay);
  }
  return "";
}

}  // namespace

std::string thousandthsToText(int thousandths) { return formatThousandths(thousandths, 3); }

int textToThousandths(std::string_view text) {
  // This leaves room to add a few lengths without an overflow.
  constexpr int largest = 99999 * thousandthsPerUnit;
  return std::clamp(parseThousandths(text), -largest, largest);
}

void setDlgItemThousandths(platform::Dialog dialog, int id, int thousandths) { dialog.setDlgItemText(id, thousandthsToText(thousandths)); }

int getDlgItemThousandths(platform::Dialog dialog, int id) { return textToThousandths(dialog.getDlgItemText(id)); }

void normalizeThousandths(platform::Dialog dialog, int id) { setDlgItemThousandths(dialog, id, getDlgItemThousandths(dialog, id)); }

std::string sizeToText(int quarterPoints) {
  const std::string points = std::to_string(quarterPoints / quartersPerPoint);
  const int quarters = quarterPoints % quartersPerPoint;
  return quarters == 0 ? points : points + vm::localeSettings().decimalSeparator + std::to_string(quarters * hundredthsPerQuarter);
}

int textToSize(std::string_view text) {
  const int hundredths = std::abs(textToThousandths(text)) / 10;
  return (hundredths + hundredthsPerQuarter / 2) / hundredthsPerQuarter;
}

std::string timeStampToText(std::string_view stamp) {
  enum Offset { year = 0, month = 5, day = 8, hour = 11, minute = 14, second = 17 };
  if (stamp.empty()) return "";

  const char separator = vm::localeSettings().timeSeparator;
  const auto twoDigits = [&](Offset offset) { return zeroPadded(numberAt(stamp, offset), 2); };
  return dateToText(numberAt(stamp, year), numberAt(stamp, month), numberAt(stamp, day)) + " " + twoDigits(hour) + separator +
         twoDigits(minute) + separator + twoDigits(second);
}

}  // namespace richtext::control
