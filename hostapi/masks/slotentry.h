#pragma once
// Mask entries with a fixed layout: a row of slots, each of which holds a literal of the mask or one typed character. Typing overwrites a
// slot and erasing blanks it, so nothing ever shifts. Text masks and date masks (dateentry.h) work this way.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/masks/maskentry.h"

namespace vm {

class SlotEntry : public MaskEntry {
 public:
  std::string displayText() const override;
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;
  void erase(MaskSelection& selection, Direction direction) override;

 protected:
  // The kinds that text masks use have their placeholder as their value.
  enum class SlotKind : char {
    literal = 0,
    digit = '#',
    upperCase = '!',
    lowerCase = '^',
    letterOrDigit = 'a',
    anyCharacter = 'x',

    // A digit that is "0" when blank.
    dateDigit = '0',

    // The three letters of a month, chosen by typing its initial.
    monthName = 'm'
  };

  struct Slot {
    SlotKind kind;
    std::string text{};

    // Nothing has been typed into the slot since it was blanked.
    bool isBlank = false;

    bool isLiteral() const { return kind == SlotKind::literal; }
    std::string_view blankText() const { return kind == SlotKind::dateDigit ? "0" : kind == SlotKind::monthName ? "   " : " "; }
  };

  static std::string_view monthAbbreviation(int month);

  // Returns the index of the first slot that begins at or after this offset of the display text.
  std::size_t slotAtOffset(std::size_t offset) const;

  // Blanks the slots from `begin` up to but excluding `end`, except for literals.
  void blankSlots(std::size_t begin, std::size_t end);

  MaskSelection caretBeforeSlot(std::size_t index) const;

  // Returns the first slot from `index` on that is no literal, or the number of slots.
  std::size_t nextEditableSlot(std::size_t index) const;

  std::vector<Slot> slots_;

 private:
  // Returns the text that the slot gets when the character is typed into it, or nullopt if it refuses the character.
  std::optional<std::string> textAfterTyping(const Slot& slot, std::string_view character);

  // Finds the month whose name continues the letters that have been typed, or else the next one that begins with the new letter.
  std::optional<std::string> monthAfterTyping(const Slot& slot, std::string_view letter);

  bool typeLiteral(std::string_view character, MaskSelection& selection) const;

  // The beginning of the month's name, while it is being typed.
  std::string monthLetters_;
};

class TextEntry : public SlotEntry {
 public:
  explicit TextEntry(const std::vector<MaskPiece>& pieces);

  void setValue(const DbValue& value) override;
  std::string valueText() const override;

  // A text cannot be incremented.
  void spin(double, const MaskSelection&) override {}

 private:
  // The end of the value, for which the mask has no slots.
  std::string hiddenRest_;
};

}  // namespace vm
