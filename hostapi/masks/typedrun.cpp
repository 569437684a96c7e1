#include "hostapi/masks/typedrun.h"

namespace vm {

bool TypedRun::continueAt(const MaskSelection& selection) {
  if (caret_ && caret_->begin == selection.begin && caret_->end == selection.end) return true;
  *this = {};
  return false;
}

void TypedRun::refuse(std::string_view character, const MaskSelection& selection, bool isSeparator) {
  refused_ += character;
  hasRefusedText_ |= !isSeparator;
  caret_ = selection;
}

}  // namespace vm
