#include "hostapi/formats/isodate.h"

#include <cstdio>

namespace vm {

std::string isoDateText(int year, int month, int day) {
  char text[64];
  std::snprintf(text, sizeof text, "%04d-%02d-%02d", year, month, day);
  return text;
}

std::string isoDateText(const VnDateTime& value) { return isoDateText(value.year + VN_BASE_YEAR, value.month + 1, value.day); }

std::string preciseTimeText(int hour, int minute, int second, long microseconds) {
  char text[64];
  std::snprintf(text, sizeof text, "%02d:%02d:%02d:%06ld", hour, minute, second, microseconds);
  return text;
}

int sqlMilliseconds(const VnDateTime& value) {
  constexpr int firstRoundedUp = 999;
  constexpr int lastStep = 997;
  const int milliseconds = int(value.microseconds / 1000);
  return milliseconds < firstRoundedUp ? milliseconds : lastStep;
}

}  // namespace vm
