#pragma once
// The mask entry for numbers. It holds the characters as they have been typed, and shows each of them where it was typed. Before the
// decimal separator typing inserts a digit, as on a calculator; after it, typing overwrites one if all decimal places are taken. As in a
// display format, a number can have more digits before the point than the mask has places.
//
// The person may type thousands separators where a number can have them.

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/digits.h"
#include "hostapi/masks/maskentry.h"
#include "hostapi/masks/typedrun.h"

namespace vm {

class NumberEntry : public MaskEntry {
 public:
  NumberEntry(const std::vector<MaskPiece>& pieces, MaskKind kind, NumberCheck fitOf);

  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<NumberEntry>(*this); }
  void setValue(const DbValue& value) override;
  std::string displayText() const override { return layOut().text; }
  std::string valueText() const override;

  // Besides digits and the literals of the mask it accepts "-" in front of the number, the decimal separator, which moves the caret behind
  // it, and thousands separators. What would make the number one that cannot be stored is refused.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;

  // Erasing the last digit makes the value null, or leaves the sign alone.
  void erase(MaskSelection& selection, Direction direction) override;
  bool paste(std::string_view text, MaskSelection& selection) override;
  bool isFull(const MaskSelection& selection) const override;
  bool isStorable() const override {
    return !lacksDigits() && !hasIncompleteGroup() && !run_.hasRefusedText() && fit() == NumberFit::exact;
  }
  std::string writtenText() const override;
  std::optional<std::string> refusedText() const override;

  // A separator that groups no thousands: 12.50 must not become 1250 because the caret moves.
  std::optional<std::string> incompleteText() const override { return hasIncompleteGroup() ? std::optional(writtenText()) : std::nullopt; }
  void caretMoved() override {
    run_ = {};
    erasesOverPoint_ = false;
  }

  // A sum that cannot be stored leaves the number as it is.
  bool spin(double amount, const MaskSelection& selection) override;

 private:
  // The display text, and where it shows the typed characters.
  struct Layout {
    std::string text{};

    // The offset of each typed character. Without a decimal separator in the mask, the point has the offset behind the last digit.
    std::vector<std::size_t> offsets{};

    // The offset of the first digit, which may be a zero that the mask adds, and the offsets behind the last typed character and behind the
    // zeros that the mask adds to the decimal places.
    std::size_t firstDigit = 0;
    std::size_t typedEnd = 0;
    std::size_t numberEnd = 0;
  };
  Layout layOut() const;
  void showNext(Layout& layout) const;
  void showDigits(Layout& layout, const DisplayFormat::Piece& piece) const;

  // The form of the mask as a display format.
  const DisplayFormat::Section& section() const { return format_->sections().front(); }

  // What is typed or shown between groups of three digits. The separator is empty if the user's settings have none.
  bool isThousandsSeparator(char c) const;
  std::string thousandsSeparator() const;
  std::string withoutThousandsSeparators(std::string text) const;

  bool isNull() const { return typed_.empty(); }
  bool isNegative() const { return typed_.starts_with('-'); }

  // Returns whether the person has typed or left no digit, but a sign, the decimal separator or a mark of the mask. A zero that was set is
  // a number even if the mask does not show it.
  bool lacksDigits() const { return !isNull() && (isNegative() || !exactValue_) && !showsDigit(); }

  // What has no digit is no number yet.
  NumberFit fit() const { return isNull() || lacksDigits() ? NumberFit::exact : fitOf_(numberText()); }

  // The number without separators of thousands, whether its last group is complete or not.
  std::string numberText() const;
  bool hasIncompleteGroup() const { return groupDigits_ && *groupDigits_ % digitsPerGroup != 0; }

  void clear();

  // Leaves only the sign.
  void clearDigits();

  // Returns whether the number has a digit in the display text, which may be a zero that the mask adds.
  bool showsDigit() const;

  // Shows all digits in the groups of the mask. The selection stays on the same digits.
  void regroup(MaskSelection& selection);

  // These return indexes of `typed_`. The number must not be null.
  std::size_t integerBegin() const { return isNegative() ? 1 : 0; }
  std::size_t pointIndex() const { return typed_.find('.'); }

  // Returns the index of the typed character behind the caret. Zeros of the mask that stand before the caret in the decimal places become
  // typed ones, so that a digit can follow them.
  std::size_t indexAt(std::size_t offset);

  // Returns the caret in front of the typed character.
  MaskSelection caretAt(std::size_t index) const;

  // Returns whether the number is what the person has typed although the mask refuses the character: a decimal behind the last place of the
  // mask, or a blank or a plus sign in front.
  bool mayLeaveOut(std::string_view character, const MaskSelection& selection) const;

  // Returns whether all typed digits stand before the caret.
  bool isBehindDigits(const MaskSelection& selection) const;

  // Changes the number and moves the caret. Returns false, and changes nothing, if the mask refuses the character.
  bool typeOver(std::string_view character, MaskSelection& selection);

  // These change the number at a caret, and return false if the mask refuses the character.
  bool typeAtCaret(std::string_view character, std::size_t& caret);
  bool typeThousandsSeparator(std::size_t caret);
  bool typeLiteral(std::string_view character, std::size_t& caret);
  bool typeDigit(char digit, std::size_t& caret);
  bool typeDecimalSeparator(std::size_t& caret);
  bool typeSign(std::size_t& caret);

  bool beginsWithZero() const;

  // Removes the characters that the display text shows from `begin` to `end`, and returns the caret.
  std::size_t removeRange(std::size_t begin, std::size_t end);
  void removeCharacter(std::size_t index);

  // Removes the character next to the caret, and returns the caret. Over the decimal separator it only moves.
  std::size_t eraseNext(std::size_t offset, Direction direction);

  const std::optional<DisplayFormat> format_;
  const NumberCheck fitOf_;

  // The places of the mask.
  int integerPlaces_ = 0;
  int decimalPlaces_ = 0;
  bool hasSeparator_ = false;

  // The literals before the number, and those between its digits that separate no thousands.
  std::string prefix_;
  std::string innerLiterals_;

  // The characters of the number, such as "-1234.5", with a point even if no decimal places follow. It is empty for null, and "-" if only
  // the sign has been typed. The zeros and separators that the mask adds are not part of it.
  std::string typed_;

  // The places before the point: those of the mask, or as many as the number has had digits there.
  int takenIntegerPlaces_ = 0;

  // How many digits stand behind the last thousands separator, if the person has typed one since the caret was placed.
  std::optional<int> groupDigits_;

  TypedRun run_;

  // The person holds Delete and has come from the digits before the point to the decimals.
  bool erasesOverPoint_ = false;

  // The value with the decimal places that the mask hides, until the user changes a digit.
  std::optional<Digits> exactValue_;
};

}  // namespace vm
