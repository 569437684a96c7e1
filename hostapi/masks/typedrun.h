#pragma once
// What a person has typed since the caret was placed. Behind a character that a mask refuses, it refuses all others too, because they would
// make another value: 1234.50 must not become 123450, 1e3 not 13, and 2010-05-05 not the 20th of October. The cell cannot be left with them
// either, until the caret moves or something is erased.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/masks/maskentry.h"

namespace vm {

class TypedRun {
 public:
  // Begins a new run if the caret is not where the last key has left it. Returns whether the run goes on.
  bool continueAt(const MaskSelection& selection, const std::string& displayText);
  bool hasBegun() const { return caret_.has_value(); }

  // Returns whether the next character is refused because of one before it.
  bool isBlocked() const { return !refused_.empty(); }

  // Records a key and where it has left the caret.
  void add(std::string_view character, const MaskSelection& selection);

  // Records a refused key. A separator does no harm as long as nothing follows it.
  void refuse(std::string_view character, const MaskSelection& selection, bool isSeparator);

  // Returns whether the person has typed more than the mask shows.
  bool hasRefusedText() const { return hasRefusedText_; }

  // Returns the keys that have been taken.
  const std::string& takenKeys() const { return typed_; }

  const std::string& refusedKeys() const { return refused_; }

  // Returns the keys, taken or refused, behind the text that stood before them.
  std::string typedText() const { return textBefore_ + typed_ + refused_; }

  // Returns where the run has begun.
  std::size_t begin() const { return textBefore_.size(); }

  // Returns where the last key has left the caret.
  std::size_t caret() const { return caret_ ? caret_->end : 0; }

 private:
  std::optional<MaskSelection> caret_;
  std::string textBefore_;
  std::string typed_;
  std::string refused_;
  bool hasRefusedText_ = false;
};

}  // namespace vm
