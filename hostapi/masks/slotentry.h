#pragma once
// Mask entries with a fixed layout: a row of slots, each of which holds a literal of the mask or one typed character. Typing overwrites a
// slot and erasing blanks it, so nothing ever shifts. Text masks and date masks (dateentry.h) work this way.

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/masks/maskentry.h"
#include "hostapi/masks/typedrun.h"

namespace vm {

class SlotEntry : public MaskEntry {
 public:
  std::string displayText() const override;
  std::string writtenText() const override { return writtenFrom(0); }
  void eraseOverwritten(const MaskEntry& typed, const MaskSelection& selection, const MaskSelection& typedSelection) override;
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;
  void erase(MaskSelection& selection, Direction direction) override;
  std::optional<PlainText> withoutLiteral(std::size_t caret, Direction direction) const override;
  bool isFull(const MaskSelection& selection) const override;

  // Blank slots at the end do not belong to the text. The next character goes into the first of them.
  std::size_t endOfText() const override { return caretBehindText(slots_.size()).end; }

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
    bool isWord() const;
    std::string_view blankText() const { return kind == SlotKind::monthName ? "   " : " "; }
    bool isBlank() const { return text == blankText(); }

    // In the other places, a blank can be a character of the text.
    bool takesNoBlank() const { return kind == SlotKind::digit || kind == SlotKind::letterOrDigit; }
    bool isEmptyPlace() const { return takesNoBlank() && isBlank(); }
  };

  static std::string_view monthAbbreviation(int month);

  // Returns the index of the first slot that begins at or after this offset of the display text.
  std::size_t slotAtOffset(std::size_t offset) const;

  // Returns what stands in the slots from `begin` on, without empty ones and the literals behind the last text.
  std::string writtenFrom(std::size_t begin) const;

  // Returns the slot behind the last one that the user has filled.
  virtual std::size_t writtenEnd() const { return slots_.size(); }

  // Returns the keys of the run with the text around them, but without the old text that the person types anew. If `typesPartsAnew`, that
  // is at least the part in which the caret stands.
  std::string textAround(const TypedRun& run, bool typesPartsAnew) const;

  // Blanks the slots from `begin` up to but excluding `end`, except for literals.
  void blankSlots(std::size_t begin, std::size_t end);

  MaskSelection caretBeforeSlot(std::size_t index) const;

  // Returns the caret in the first of the blank slots that end before `end`.
  MaskSelection caretBehindText(std::size_t end) const;

  // Returns the first slot from `index` on that is no literal, or the number of slots.
  std::size_t nextEditableSlot(std::size_t index) const;

  // Returns whether the user goes on typing where the last character has moved the caret to.
  bool isTypingOn(const MaskSelection& selection) const;

  // Moves the caret behind the literals from `slot` on, which the user may still type.
  void skipLiterals(std::size_t slot, MaskSelection& selection);

  // Forgets where the last character has been typed. Call it after any other change.
  void endTyping();

  // Call this before the first character that the person types after placing the caret.
  void beginRun(const MaskSelection& selection);

  // Returns whether the next character does not fit into the part in which the run has begun. A part is a group of places, such as the
  // month. Whoever clicks on it means this part alone, unless he types the separator behind it or the next part is empty.
  bool leavesCorrectedPart(const MaskSelection& selection) const;
  bool isCorrectingPart() const { return correctedPartEnd_.has_value(); }
  void endCorrection() { correctedPartEnd_.reset(); }

  // Returns the slot behind the last one of the part to which this slot belongs.
  virtual std::size_t endOfPart(std::size_t slot) const;

  // Returns whether the keys are marks of the mask alone. That is no value, and not what empties a cell.
  bool hasOnlyMarks(std::string_view keys) const;

  // Returns whether the person types the separators, and has not yet typed those at the end of the mask. With `autoskip`, they would
  // otherwise get into the next cell.
  bool awaitsClosingMark(std::string_view keys) const;

  // Types the text character by character over the selection. Returns false, and changes nothing, if the mask refuses one of them.
  bool typeAll(std::string_view text, MaskSelection& selection);

  // Finds the character among slots that are literals.
  std::optional<std::size_t> findLiteral(std::string_view character, std::size_t begin, std::size_t end) const;

  std::vector<Slot> slots_;

  // Letters and digits of the mask are no characters that the person types. See TextEntry.
  bool ignoresWords_ = false;

  // Behind a full group, another separator than that of the mask stands for it.
  bool takesOtherMarks_ = false;

 private:
  // Returns the text that the slot gets when the character is typed into it, or nullopt if it refuses the character.
  std::optional<std::string> textAfterTyping(const Slot& slot, std::string_view character);

  // Finds the month whose name continues the letters that have been typed. Typing the same initial again goes on to the next month that has
  // it: Jan, Jun, Jul.
  std::optional<std::string> monthAfterTyping(const Slot& slot, std::string_view letter);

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

  // The end of the part in which the run has begun, if the caret stood behind one of its places.
  std::optional<std::size_t> correctedPartEnd_;

  // The beginning of the month's name, while it is being typed.
  std::string monthLetters_;

  // What the person may still type of the name behind its abbreviation.
  std::string_view monthRest_;
};

// A mask can have words, which are letters and digits of its own, as in "20##-####" and "K-!!!!". What is typed can then have two readings:
// with the words, or without them. Marks typed beside a word tell that it is meant: K-IE, but not KIEL. A text that stays unclear is
// refused, such as 200017, which can be 2000-17 and 2020-0017.
class TextEntry : public SlotEntry {
 public:
  explicit TextEntry(std::vector<MaskPiece> pieces) : pieces_(std::move(pieces)) { TextEntry::setValue({}); }

  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<TextEntry>(*this); }

  // A value that is longer than the mask has as many slots as it needs, until another one is set.
  void setValue(const DbValue& value) override;
  std::string valueText() const override;

  // A refused character is left out. But the whole text is refused with the sign of a comparison, because "<5" is not 5, if its end does
  // not fit only because separators have left places empty, and if a correction does not fit into its part.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;
  void erase(MaskSelection& selection, Direction direction) override;
  void caretMoved() override { endRun(); }
  bool isStorable() const override { return !refusesKeys() && !hasNewGap(); }

  // A long value that is typed anew needs no more places than the mask has, although it leaves more.
  bool isFull(const MaskSelection& selection) const override;
  std::optional<std::string> refusedText() const override {
    return refusesKeys() ? std::optional(textAround(run_, /*typesPartsAnew=*/false)) : std::nullopt;
  }

  // Separators that the mask does not have are left out if all its places are for digits and letters, and so are blanks in front of a text
  // that does not come from another cell with this mask.
  bool paste(std::string_view copied, MaskSelection& selection) override;

  // A text cannot be incremented.
  bool spin(double, const MaskSelection&) override { return isStorable(); }

 private:
  // The typed keys without the words of the mask.
  struct WordlessKeys {
    std::string text{};

    // A mark has been typed beside a word, or one that stands there is missing.
    bool hasMarkOfWord = false;
    bool lacksMarkOfWord = false;

    // A mark has been typed behind a word.
    bool hasMarkBehindWord = false;
  };

  // Returns nullopt if the keys do not begin with the words of the mask.
  std::optional<WordlessKeys> withoutWords(std::string_view keys) const;

  // Types the keys of the run anew from where it has begun. Returns how many of them the mask refuses.
  int retype(std::string_view keys, MaskSelection& selection);
  bool typeReadingWords(std::string_view character, MaskSelection& selection);
  void endRun();

  // Returns an ordinary blank for one of another kind, because nobody sees the difference. The mask itself can have such a blank.
  std::string_view withPlainBlank(std::string_view character) const;

  // Returns whether the text has a character for each place and the literals where the mask has them, as a cell shows it. A mask without
  // literals does not tell.
  bool followsMask(std::string_view text) const;

  // Returns whether any place of the mask can hold a separator, which is then a part of the text.
  bool takesPunctuation() const;

  // Returns whether the character separates groups, and is none of the code.
  bool isMark(std::string_view character) const;

  // Returns whether the caret stands between the places of a group.
  bool isInsideGroup(const MaskSelection& selection) const;

  // Returns whether the person has typed no separator in front of the group at the caret.
  bool hasRunIntoGroup(const MaskSelection& selection) const;

  // Returns whether a separator at the caret would separate other groups than those of the mask. In the last group, people may write more
  // blanks than the mask has, as in 0316 12 34 56, unless they have left out the one in front of it.
  bool wouldMoveGroups(const MaskSelection& selection) const;

  // Returns whether the keys have other groups than the mask: 555-1234 is not (555) 123-4.
  bool endsInOtherGroup() const;

  // Returns whether a separator that has been taken as a character of a group can also have ended it: W-12 in "!!-##". W--12 is clear.
  bool mayHaveEndedGroup() const;

  // Returns whether the typed keys are no text for the mask, or can mean several.
  bool refusesKeys() const {
    return run_.hasRefusedText() || isUnclear_ || hasOnlyMarks(run_.takenKeys()) || endsInOtherGroup() || mayHaveEndedGroup();
  }

  // Returns whether the slot is an empty place for a digit or a letter, with another one behind it in the same group. Only the end of a
  // group can be left out, as in 01-2345 where the mask is "####-####".
  static bool isGap(const std::vector<Slot>& slots, std::size_t index);

  // Returns whether the user has left a gap that the value did not have.
  bool hasNewGap() const;

  // Returns whether the keys have filled the mask up to the end, but have left places empty on the way.
  bool hasSkippedPlaces(const MaskSelection& selection) const;

  const std::vector<MaskPiece> pieces_;
  TypedRun run_;

  // The slots as the value has filled them.
  std::vector<Slot> slotsOfValue_;

  // The slots and the selection when the run has begun.
  std::vector<Slot> slotsBeforeRun_;
  MaskSelection selectionBeforeRun_;

  // The keys can have both readings, and nothing tells which is meant.
  bool isUnclear_ = false;

  // A blank has been typed between the places of a group.
  bool hasBlankInGroup_ = false;

  // Further keys can still show that the words have been typed.
  bool mayHaveWords_ = false;
};

}  // namespace vm
