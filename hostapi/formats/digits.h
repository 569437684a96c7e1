#pragma once
// A number as people write it: its decimal digits and the place of the point.

#include <string>

#include "hostapi/formats/decimal.h"

namespace vm {

struct Digits {             // 0.text * 10^point, no zeros at the end
  explicit Digits(double);  // the fewest digits that read back as the same value; finite values only
  explicit Digits(Decimal);
  bool isZero() const { return count == 0; }
  char digitAt(int place) const { return place >= 0 && place < count ? digits[place] : '0'; }
  void round(int places);                                       // keeps so many digits from the first on; half away from zero
  std::string toGeneralText(char point, bool exponents) const;  // exponents: for numbers that are very large or small

  bool negative = false;
  char digits[24];
  int count = 0, pointPosition = 0;

 private:
  void dropTrailingZeros();
};

}  // namespace vm
