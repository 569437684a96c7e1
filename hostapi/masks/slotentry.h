#pragma once
// Mask entries with a fixed layout: a row of slots, each of which holds a literal of the mask or one typed character. Typing overwrites a
// slot and erasing blanks it, so nothing ever shifts. Text masks and date masks (dateentry.h) work this way.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/masks/maskentry.h"

namespace vm {

class SlotEntry : public MaskEntry {
 public:
  std::string displayText() const override;
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;
  void erase(MaskSelection& selection, Direction direction) override;
  bool isFull(const MaskSelection& selection) const override;
  std::size_t endOfText() const override;

 protected:
  // The kinds that text masks use have their placeholder as their value.
  enum class SlotKind : char {
    literal = 0,
    digit = '#',
    upperCase = '!',
    lowerCase = '^',
    letterOrDigit = 'a',
    anyCharacter = 'x',

    // The three letters of a month, chosen by typing its initial.
    monthName = 'm'
  };

  struct Slot {
    SlotKind kind;
    std::string text{};

    bool isLiteral() const { return kind == SlotKind::literal; }
    std::string_view blankText() const { return kind == SlotKind::monthName ? "   " : " "; }
    bool isBlank() const { return text == blankText(); }
  };

  static std::string_view monthAbbreviation(int month);

  // Returns the index of the first slot that begins at or after this offset of the display text.
  std::size_t slotAtOffset(std::size_t offset) const;

  // Blanks the slots from `begin` up to but excluding `end`, except for literals.
  void blankSlots(std::size_t begin, std::size_t end);

  MaskSelection caretBeforeSlot(std::size_t index) const;

  // Returns the first slot from `index` on that is no literal, or the number of slots.
  std::size_t nextEditableSlot(std::size_t index) const;

  // Returns whether the user goes on typing where the last character has moved the caret to.
  bool isTypingOn(const MaskSelection& selection) const;

  // Moves the caret behind the literals from `slot` on, which the user may still type.
  void skipLiterals(std::size_t slot, MaskSelection& selection);

  // Forgets where the last character has been typed. Call it after any other change.
  void endTyping();

  // Types the text character by character over the selection. Returns false, and changes nothing, if the mask refuses one of them.
  bool typeAll(std::string_view text, MaskSelection& selection);

  std::vector<Slot> slots_;

 private:
  // Returns the text that the slot gets when the character is typed into it, or nullopt if it refuses the character.
  std::optional<std::string> textAfterTyping(const Slot& slot, std::string_view character);

  // Finds the month whose name continues the letters that have been typed, or else the next one that begins with the new letter.
  std::optional<std::string> monthAfterTyping(const Slot& slot, std::string_view letter);

  // Finds the character among slots that are literals.
  std::optional<std::size_t> findLiteral(std::string_view character, std::size_t begin, std::size_t end) const;

  // Moves the caret behind a literal that the user has typed.
  void typeLiteral(std::size_t literal, MaskSelection& selection);

  // Goes on behind the literal at the end of a group of which only the first slots have been filled. Returns false if there is none.
  bool endGroup(std::string_view character, MaskSelection& selection);

  // The literals that the caret has skipped after the last character, and where it went.
  struct SkippedLiterals {
    std::size_t begin;
    std::size_t end;
  };
  std::optional<SkippedLiterals> skipped_;

  // The beginning of the month's name, while it is being typed.
  std::string monthLetters_;
};

class TextEntry : public SlotEntry {
 public:
  explicit TextEntry(std::vector<MaskPiece> pieces) : pieces_(std::move(pieces)) { TextEntry::setValue({}); }
  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<TextEntry>(*this); }

  // A value that is longer than the mask has as many slots as it needs, until another one is set.
  void setValue(const DbValue& value) override;
  std::string valueText() const override;

  // Separators that the mask does not have are left out.
  bool paste(std::string_view text, MaskSelection& selection) override;

  // A text cannot be incremented.
  void spin(double, const MaskSelection&) override {}

 private:
  const std::vector<MaskPiece> pieces_;
};

}  // namespace vm
