#pragma once
// What a person has typed since the caret was placed. Behind a separator that a mask refuses, it refuses the digits too, because they would
// make another value: 1234.50 must not become 123450, and 2010-05-05 not the 20th of October. The cell cannot be left with them either,
// until the caret moves or something is erased.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/masks/maskentry.h"

namespace vm {

class TypedRun {
 public:
  // Begins a new run if the caret is not where the last key has left it. Returns whether the run goes on.
  bool continueAt(const MaskSelection& selection);
  bool hasBegun() const { return caret_.has_value(); }

  // Returns whether the key is refused because of a separator before it.
  bool isBlocked(std::string_view character, bool isSeparator) const;

  // Records a key and where it has left the caret. `isRefused` says that a separator has been refused, or a digit for which there is no
  // place.
  void add(std::string_view character, const MaskSelection& selection, bool isRefused);

  bool hasRefusedDigits() const;

  // Returns the text up to the caret with what has been refused behind it.
  std::string refusedText(const std::string& displayText) const { return displayText.substr(0, caret_->begin) + refused_; }

 private:
  std::optional<MaskSelection> caret_;
  std::string refused_;
};

}  // namespace vm
