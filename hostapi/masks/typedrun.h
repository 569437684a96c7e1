#pragma once
// What a person has typed since the caret was placed. Behind a character that a mask refuses, it refuses all others too, because they would
// make another value: 1234.50 must not become 123450, 1e3 not 13, and 2010-05-05 not the 20th of October. The cell cannot be left with them
// either, until the caret moves or something is erased.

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

  // Returns whether the next character is refused because of one before it.
  bool isBlocked() const { return !refused_.empty(); }

  // Records where a key has left the caret.
  void add(const MaskSelection& selection) { caret_ = selection; }

  // Records a refused key. A separator does no harm as long as nothing follows it.
  void refuse(std::string_view character, const MaskSelection& selection, bool isSeparator);

  // Returns whether the person has typed more than the mask shows.
  bool hasRefusedText() const { return hasRefusedText_; }

  // The text up to the caret, and what has been refused behind it. There must be a refused key.
  std::string textBeforeCaret(const std::string& displayText) const { return displayText.substr(0, caret_->begin); }
  const std::string& refusedText() const { return refused_; }

 private:
  std::optional<MaskSelection> caret_;
  std::string refused_;
  bool hasRefusedText_ = false;
};

}  // namespace vm
