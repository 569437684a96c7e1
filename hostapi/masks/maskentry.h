#pragma once
// The contents of an edit mask while the user types into it, without any window. The control in maskedit.h passes keys to a MaskEntry and
// shows its display text. Texts, dates, numbers and lists of choices each have an implementation.

#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/masks/editmask.h"

namespace vm {

// A range of byte offsets in the display text. The caret is at `end`.
struct MaskSelection {
  std::size_t begin = 0;
  std::size_t end = 0;

  bool isCaret() const { return begin == end; }
  bool operator==(const MaskSelection&) const = default;
};

// How a column stores a number.
enum class NumberFit {
  exact,

  // It would store a near number, but further digits can lead to an exact one: a number with more digits than the column can tell apart is
  // shown with zeros at its end.
  rounded,

  // It cannot store the number, nor a longer one that begins with it.
  none
};

class MaskEntry {
 public:
  struct Choice {
    std::string display;
    std::string value;

    bool operator==(const Choice&) const = default;
  };
  using Choices = std::vector<Choice>;

  // The direction in which Delete and Backspace erase.
  enum class Direction { forward, backward };

  // The text is one that valueText() returns.
  using NumberCheck = std::function<NumberFit(const std::string& valueText)>;
  static NumberFit fitsAlways(const std::string&) { return NumberFit::exact; }

  // Returns null if the mask has no placeholder or is invalid.
  static std::unique_ptr<MaskEntry> forMask(std::string_view mask, MaskKind kind, const NumberCheck& fitOf = fitsAlways);

  // Makes an entry in which the user picks a choice by its first letter or with the spin buttons. Returns null if there are no choices.
  static std::unique_ptr<MaskEntry> forChoices(Choices choices);

  virtual ~MaskEntry() = default;

  // Returns a copy, to which a person can go back by erasing what has been typed since.
  virtual std::unique_ptr<MaskEntry> clone() const = 0;

  // Call this on a copy made before a key when the person takes that key back. `typed` is the entry with the key, which was typed at
  // `selection` and has left the caret at `typedSelection`. What the key has overwritten does not return.
  virtual void eraseOverwritten(const MaskEntry& /*typed*/, const MaskSelection& /*selection*/, const MaskSelection& /*typedSelection*/) {}

  virtual void setValue(const DbValue& value) = 0;

  // The text that the user sees, with the literals of the mask.
  virtual std::string displayText() const = 0;

  // The text as a person writes it, without the places that are empty.
  virtual std::string writtenText() const { return displayText(); }

  // The text from which the column's value is parsed, without the literals. It is empty for null.
  virtual std::string valueText() const = 0;

  // Types one character over the selection and moves the caret. Returns false, and changes nothing, if the mask refuses the character.
  virtual bool typeCharacter(std::string_view character, MaskSelection& selection) = 0;

  // Replaces the selection by a whole text, as this mask or the user's settings write it, and moves the caret. Returns false, and changes
  // nothing, if the text does not fit completely.
  virtual bool paste(std::string_view text, MaskSelection& selection) = 0;

  // Call this when the person has moved the caret without typing.
  virtual void caretMoved() {}

  // Returns the offset behind the text, which is as far as a click or the End key moves the caret.
  virtual std::size_t endOfText() const { return displayText().size(); }

  // Returns whether the caret is behind the last character for which the mask has a place.
  virtual bool isFull(const MaskSelection& selection) const = 0;

  // Call this if the next cell follows as soon as the entry is full. It then takes no more characters than the mask has places.
  virtual void skipWhenFull() {}

  // Call this if the text is a search criterion. A date whose year the mask does not show is then one of any year.
  virtual void searchAnyYear() {}

  // Returns false for a number that would be stored as another one, or whose last group of digits is incomplete.
  virtual bool isStorable() const { return true; }

  // Returns what the person has typed, with the text around it, if the entry has refused the end. Otherwise returns nullopt.
  virtual std::optional<std::string> refusedText() const { return std::nullopt; }

  // Returns writtenText() if it can only become a value by more characters at its end, as 12.50 with a decimal comma. To correct it
  // anywhere else, the person must see it as he has typed it.
  virtual std::optional<std::string> incompleteText() const { return std::nullopt; }

  // Erases the selection or, if it is empty, the character next to the caret, and moves the caret.
  virtual void erase(MaskSelection& selection, Direction direction) = 0;

  // If Delete or Backspace would erase a character of the mask, such as the point in a date, returns the text without it, which has no
  // empty places. It does not have the form of the mask any more.
  struct PlainText {
    std::string text{};
    std::size_t caret = 0;
  };
  virtual std::optional<PlainText> withoutLiteral(std::size_t /*caret*/, Direction /*direction*/) const { return std::nullopt; }

  // Adds `amount` to the number, to the part of the date at the caret, or to the index of the choice. Returns false, and changes nothing,
  // if the person has not typed a whole value: he may mean another one than that from which the entry could count.
  virtual bool spin(double amount, const MaskSelection& selection) = 0;
};

}  // namespace vm
