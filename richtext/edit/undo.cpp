#include "richtext/edit/undo.h"

#include <algorithm>
#include <utility>

namespace richtext {

void UndoList::push(UndoStep step) {
  steps_.push_front(std::move(step));
  trimTo(depth_);
}

UndoStep UndoList::pop() {
  UndoStep step = std::move(steps_.front());
  steps_.pop_front();
  return step;
}

UndoStep* UndoList::at(int index) { return index >= 0 && index < std::ssize(steps_) ? &steps_[index] : nullptr; }

void UndoList::keepNewest() {
  const bool replacesText = steps_.size() > 1 && !steps_[1].inserted.hasBytes() &&
                            !Range{steps_[1].inserted.from, steps_[0].inserted.from}.hasBytes() && steps_[0].inserted.hasBytes();
  trimTo(replacesText ? 2 : 1);
}

void UndoList::setDepth(int depth) {
  depth_ = std::max(depth, 1);
  trimTo(depth_);
}

void UndoList::trimTo(int count) {
  while (std::ssize(steps_) > count) steps_.pop_back();
}

}  // namespace richtext
