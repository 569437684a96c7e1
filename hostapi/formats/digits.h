#pragma once
// A number as its decimal digits. Formatting, rounding and truncating work on these, so that the result agrees with the number that the
// user sees and not with its binary approximation: 2.675 rounds to 2.68.

#include <string>

#include "hostapi/formats/decimal.h"

namespace vm {

// How many digits are written of a number that has no format.
struct DigitLimit {
  static constexpr int unlimited = 10'000;

  // The significant digits of a double. Identifiers and sums of money keep up to 16, which a double can hold.
  int significant = unlimited;

  // The digits behind the decimal point.
  int decimals = unlimited;
};

// A text that is parsed again, such as SQL or the text that is being edited, has all digits. The digits of a double behind the 15th come
// from its binary form, so people who only read the number do not see them.
inline constexpr DigitLimit allDigits{};
inline constexpr DigitLimit readableDigits{.significant = 15};

// Separators of thousands stand between groups of this size.
inline constexpr int digitsPerGroup = 3;

// The value is 0.<digits> * 10^pointPosition. The digits neither begin nor end with a zero, and the number 0 has none.
struct Digits {
  // Whether numbers beyond 15 digits before or after the point are written as "1.5E+20".
  enum class Notation { fixed, scientificIfExtreme };

  // Finds the fewest digits that parse back to the same double. The value must be finite.
  explicit Digits(double value);
  explicit Digits(Decimal value);

  bool isZero() const { return count == 0; }

  // Returns the digit at this index, counted from the first significant one, or '0' outside the stored digits.
  char digitAt(int index) const { return index >= 0 && index < count ? digits[index] : '0'; }

  // These reduce the number to `keptDigits` significant digits, which may be 0 or negative. round() rounds halves away from zero.
  void round(int keptDigits);
  void truncate(int keptDigits);

  // Rounds the number so that it is within the limit.
  void limit(DigitLimit limit);

  // Returns the nearest double.
  double toDouble() const;

  // Writes all the digits, without grouping.
  std::string toGeneralText(char decimalSeparator, Notation notation) const;

  bool negative = false;
  char digits[24];
  int count = 0;
  int pointPosition = 0;

 private:
  void dropTrailingZeros();
};

}  // namespace vm
