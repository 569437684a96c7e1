#pragma once
// The mask entry for numbers. It holds the digits and formats them anew after each key. Before the decimal separator typing inserts a
// digit, as on a calculator; after it, typing overwrites one.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/decimal.h"
#include "hostapi/masks/maskentry.h"

namespace vm {

class NumberEntry : public MaskEntry {
 public:
  NumberEntry(EditMask mask, const std::vector<MaskPiece>& pieces, MaskKind kind);

  void setValue(const DbValue& value) override;
  std::string displayText() const override;
  std::string valueText() const override;

  // Besides digits it accepts "-", which toggles the sign or replaces the selection, and the decimal separator, which moves the caret
  // behind it.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;

  // Erasing the whole text makes the value null.
  void erase(MaskSelection& selection, Direction direction) override;
  bool pasteValue(std::string_view text) override;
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

  // The value as the mask shows it.
  Decimal shownNumber() const;

  // The value with its hidden decimal places.
  Decimal number() const { return exactValue_.value_or(shownNumber()); }
  int integerLength() const { return int(integerDigits_.size()); }

  // The range of the display text between the literals that surround the number. It begins with the sign, if there is one.
  struct NumberRange {
    std::size_t begin;

    // The offset of the decimal separator, or `end` if there is none.
    std::size_t separator;

    std::size_t end;
  };
  NumberRange numberRange(std::string_view text) const;
  bool includesSign(const MaskSelection& selection) const;

  // These convert between offsets in the display text and digit positions.
  DigitPosition positionAtOffset(std::size_t offset) const;
  MaskSelection caretAt(DigitPosition position) const;

  bool typeDigit(char digit, MaskSelection& selection);
  void eraseSelection(MaskSelection& selection);
  void eraseDigits(DigitPosition begin, DigitPosition end);

  const EditMask mask_;
  const std::optional<DisplayFormat> format_;
  bool hasSeparator_ = false;
  int maxIntegerDigits_ = 0;
  int decimalPlaces_ = 0;

  // The sizes of the literals before and after the number.
  std::size_t prefixSize_ = 0;
  std::size_t suffixSize_ = 0;

  // A null entry is negative if only "-" has been typed.
  bool isNull_ = true;
  bool isNegative_ = false;

  // The integer part has no leading zeros, and the fraction always has `decimalPlaces_` digits.
  std::string integerDigits_;
  std::string fractionDigits_;

  // The value with the decimal places that the mask hides, until the user changes a digit.
  std::optional<Decimal> exactValue_;
};

}  // namespace vm
