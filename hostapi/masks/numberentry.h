#pragma once
// The mask entry for numbers. It holds the digits and formats them anew after each key. Before the decimal separator typing inserts a
// digit, as on a calculator; after it, typing overwrites one.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/decimal.h"
#include "hostapi/masks/maskentry.h"

namespace vm {

class NumberEntry : public MaskEntry {
 public:
  NumberEntry(EditMask mask, const std::vector<MaskPiece>& pieces);

  void setValue(const DbValue& value) override;
  std::string displayText() const override;
  std::string valueText() const override;

  // Besides digits it accepts "-", which toggles the sign, and the decimal separator, which moves the caret behind it.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;

  // Erasing the whole text makes the value null.
  void erase(MaskSelection& selection, Direction direction) override;
  void spin(double amount, const MaskSelection& selection) override;

 private:
  // A caret position counted in digits from the decimal separator, which stays valid when formatting adds or removes other characters.
  // In "123.45" the positions run from -3, before the "1", through 0 and 1, on either side of the separator, to 3, after the "5".
  using DigitPosition = int;
  static constexpr DigitPosition beforeSeparator = 0;
  static constexpr DigitPosition afterSeparator = 1;

  void setNull();
  void setDigits(const Decimal& value);
  void dropLeadingZeros();
  Decimal number() const;
  int integerLength() const { return int(integerDigits_.size()); }

  // Returns the offset of the decimal separator in the display text, or the text's length if there is none.
  std::size_t separatorOffset(std::string_view text) const;

  // These convert between offsets in the display text and digit positions.
  DigitPosition positionAtOffset(std::size_t offset) const;
  MaskSelection caretAt(DigitPosition position) const;

  bool typeDigit(char digit, MaskSelection& selection);
  void eraseDigits(DigitPosition begin, DigitPosition end);

  const EditMask mask_;
  bool hasSeparator_ = false;
  int maxIntegerDigits_ = 0;
  int decimalPlaces_ = 0;

  bool isNull_ = true;
  bool isNegative_ = false;

  // The integer part has no leading zeros, and the fraction always has `decimalPlaces_` digits.
  std::string integerDigits_;
  std::string fractionDigits_;
};

}  // namespace vm
