#include "hostapi/masks/typedrun.h"

namespace vm {

bool TypedRun::continueAt(const MaskSelection& selection, const std::string& displayText) {
  if (caret_ && caret_->begin == selection.begin && caret_->end == selection.end) return true;
  *this = {};
  textBefore_ = displayText.substr(0, selection.begin);
  return false;
}

void TypedRun::add(std::string_view character, const MaskSelection& selection) {
  typed_ += character;
  caret_ = selection;
}

void TypedRun::refuse(std::string_view character, const MaskSelection& selection, bool isSeparator) {
  refused_ += character;
  hasRefusedText_ |= !isSeparator;
  caret_ = selection;
}

}  // namespace vm
