#include "hostapi/masks/typedrun.h"

#include <algorithm>

#include "hostapi/text.h"

namespace vm {

bool TypedRun::continueAt(const MaskSelection& selection) {
  if (caret_ && caret_->begin == selection.begin && caret_->end == selection.end) return true;
  *this = {};
  return false;
}

bool TypedRun::isBlocked(std::string_view character, bool isSeparator) const {
  return !refused_.empty() && (isSeparator || isDigit(character.front()));
}

void TypedRun::add(std::string_view character, const MaskSelection& selection, bool isRefused) {
  if (isRefused) refused_ += character;
  caret_ = selection;
}

bool TypedRun::hasRefusedDigits() const { return std::ranges::any_of(refused_, isDigit); }

}  // namespace vm
