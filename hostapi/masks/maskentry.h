#pragma once
// The contents of an edit mask while the user types into it, without any window. The control in maskedit.h passes keys to a MaskEntry and
// shows its display text. Texts, dates, numbers and lists of choices each have an implementation.

#include <cstddef>
#include <functional>
#include <memory>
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

  // Returns whether the column stores the number just so. The text is one that valueText() returns.
  using NumberCheck = std::function<bool(const std::string& valueText)>;
  static bool fitsAlways(const std::string&) { return true; }

  // Returns null if the mask has no placeholder or is invalid.
  static std::unique_ptr<MaskEntry> forMask(std::string_view mask, MaskKind kind, const NumberCheck& fits = fitsAlways);

  // Makes an entry in which the user picks a choice by its first letter or with the spin buttons. Returns null if there are no choices.
  static std::unique_ptr<MaskEntry> forChoices(Choices choices);

  virtual ~MaskEntry() = default;
  virtual std::unique_ptr<MaskEntry> clone() const = 0;

  virtual void setValue(const DbValue& value) = 0;

  // The text that the user sees, with the literals of the mask.
  virtual std::string displayText() const = 0;

  // The text from which the column's value is parsed, without the literals. It is empty for null.
  virtual std::string valueText() const = 0;

  // Types one character over the selection and moves the caret. Returns false, and changes nothing, if the mask refuses the character.
  virtual bool typeCharacter(std::string_view character, MaskSelection& selection) = 0;

  // Replaces the selection by a whole text, as this mask or the user's settings write it, and moves the caret. Returns false, and changes
  // nothing, if the text does not fit completely.
  virtual bool paste(std::string_view text, MaskSelection& selection) = 0;

  // Returns the offset behind the text, which is as far as a click or the End key moves the caret.
  virtual std::size_t endOfText() const { return displayText().size(); }

  // Returns whether the caret is behind the last character for which the mask has a place.
  virtual bool isFull(const MaskSelection& selection) const = 0;

  // Returns false for a text that is no number, and for a number that would be stored as another one.
  virtual bool isStorable() const { return true; }

  // Erases the selection or, if it is empty, the character next to the caret, and moves the caret.
  virtual void erase(MaskSelection& selection, Direction direction) = 0;

  // Adds `amount` to the number, to the part of the date at the caret, or to the index of the choice.
  virtual void spin(double amount, const MaskSelection& selection) = 0;
};

}  // namespace vm
