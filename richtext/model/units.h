#pragma once
// Conversions between the three scales of length: document units, printer pixels and screen pixels. The page knows the factors (page.h).

#include <ctime>
#include <string>

namespace richtext {

// The default unit of a document is a hundredth of a millimetre.
inline constexpr int metricUnitsPerInch = 2540;

// RTF measures in twips.
inline constexpr int twipsPerInch = 1440;

// Converts a length from a scale with `from` steps to one with `to` steps, for example from units per inch to pixels per inch. The result
// is truncated towards zero, except that a value within half a step of `from` below a whole number becomes that number.
constexpr int scaled(long long value, int to, int from) {
  if (from == 0) return 0;
  const long long magnitude = ((value < 0 ? -value : value) * to * 10 + 5) / (from * 10LL);
  return static_cast<int>(value < 0 ? -magnitude : magnitude);
}

// Converts twips to document units. The result is rounded to ten units, which makes up for what writing RTF loses by truncating lengths.
constexpr int unitsOfTwips(int twips, int unitsPerInch) {
  const long long units = 1LL * twips * unitsPerInch / twipsPerInch;
  return static_cast<int>((units + (units < 0 ? -5 : 5)) / 10 * 10);
}

// Returns the shortest length in document units that writing RTF converts back to these twips, as far as the units are fine enough.
constexpr int unitsWrittenAs(int twips, int unitsPerInch) {
  return static_cast<int>((1LL * twips * unitsPerInch + twipsPerInch - 1) / twipsPerInch);
}

// Returns a time as documents record it: as local time, such as "1998-03-07-15.05.09".
std::string timeStamp(std::time_t time = std::time(nullptr));

}  // namespace richtext
