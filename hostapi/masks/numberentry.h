#pragma once
// The mask entry for numbers. It holds the characters as they have been typed, and shows each of them where it was typed. Before the
// decimal separator typing inserts a digit, as on a calculator; after it, typing overwrites one if all decimal places are taken. As in a
// display format, a number can have more digits before the point than the mask has places.
//
// A separator, a minus sign or a parenthesis also appears where it cannot stand. The entry is then a plain text until it is the beginning
// of what the mask writes for a number, and cannot be stored unless it is a number.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/digits.h"
#include "hostapi/masks/maskentry.h"

namespace vm {

class NumberEntry : public MaskEntry {
 public:
  NumberEntry(const std::vector<MaskPiece>& pieces, MaskKind kind, NumberCheck fits);
  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<NumberEntry>(*this); }

  void setValue(const DbValue& value) override;
  std::string displayText() const override { return plainText_ ? *plainText_ : layOut().text; }
  std::string valueText() const override;

  // Besides digits and the literals of the mask it accepts "-" in front of the number, and the decimal separator, which moves the caret
  // behind it.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;

  // Erasing the last digit makes the value null.
  void erase(MaskSelection& selection, Direction direction) override;
  bool paste(std::string_view text, MaskSelection& selection) override;
  bool isFull(const MaskSelection& selection) const override;
  bool isStorable() const override;

  // A sum that cannot be stored leaves the number as it is.
  void spin(double amount, const MaskSelection& selection) override;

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
  void showDigits(Layout& layout, const DisplayFormat::Piece& piece, bool groupsThousands) const;

  bool isNull() const { return typed_.empty(); }
  bool isNegative() const { return typed_.starts_with('-'); }

  void clear();

  // Reads a text by the mask or in the user's notation. Returns nullopt if it is no number, or one that the mask cannot show or the column
  // cannot store.
  std::optional<DbValue> readWhole(std::string_view text) const;

  // Returns the display text as far as it has been typed, without the point and the zeros that the mask adds at the end.
  std::string writtenText(std::size_t caret) const;

  // Shows the text as it is, or the number if the mask writes it so.
  void setPlainText(std::string text);

  // Returns the number if the mask writes the plain text so, apart from the thousands separators. What is left of 12,50 without its comma
  // is 1250.
  std::optional<DbValue> numberInPlainText() const;

  // Inserts a character where it cannot stand.
  void typeMisplaced(std::string_view character, MaskSelection& selection);

  // These return indexes of `typed_`. The number must not be null.
  std::size_t integerBegin() const { return isNegative() ? 1 : 0; }
  std::size_t pointIndex() const { return typed_.find('.'); }

  // Returns the index of the typed character behind the caret. Zeros of the mask that stand before the caret in the decimal places become
  // typed ones, so that a digit can follow them.
  std::size_t indexAt(std::size_t offset);
  MaskSelection caretAt(std::size_t index) const;

  // Types one character where it can stand. Returns false, and changes nothing, if the mask refuses it there.
  bool typeAsNumber(std::string_view character, MaskSelection& selection);

  // These change the number at a caret, and return false if the mask refuses the character.
  bool typeAtCaret(std::string_view character, std::size_t& caret);
  bool typeLiteral(std::string_view character, std::size_t& caret);
  bool typeDigit(char digit, std::size_t& caret);
  bool typeDecimalSeparator(std::size_t& caret);
  bool typeSign(std::size_t& caret);

  // Removes the characters that the display text shows from `begin` to `end`, and returns the caret.
  std::size_t removeRange(std::size_t begin, std::size_t end);
  void removeCharacter(std::size_t index);

  // Removes the character next to the caret, and returns the caret. Over the decimal separator it only moves.
  std::size_t eraseNext(std::size_t offset, Direction direction);

  const std::optional<DisplayFormat> format_;
  const NumberCheck fits_;

  // The places of the mask.
  int integerPlaces_ = 0;
  int decimalPlaces_ = 0;
  bool hasSeparator_ = false;

  // The literals before the number and between its digits.
  std::string prefix_;
  std::string innerLiterals_;

  // The characters of the number, such as "-1234.5", with a point even if no decimal places follow. It is empty for null, and "-" if only
  // the sign has been typed. The zeros and separators that the mask adds are not part of it.
  std::string typed_;

  // The places before the point: those of the mask, or as many as the number has had digits there.
  int takenIntegerPlaces_ = 0;

  // The text since a character has been typed where it cannot stand.
  std::optional<std::string> plainText_;

  // The value with the decimal places that the mask hides, until the user changes a digit.
  std::optional<Digits> exactValue_;
};

}  // namespace vm
