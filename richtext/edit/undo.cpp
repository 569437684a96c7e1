#include "richtext/edit/undo.h"

#include <algorithm>
#include <utility>

namespace richtext {

void UndoList::push(UndoStep step) {
  step.joinsOlder = joining_ == Joining::on && !steps_.empty();
  if (joining_ == Joining::fromNextStep) joining_ = Joining::on;
  steps_.push_front(std::move(step));
  trimTo(depth_);
}

UndoStep UndoList::pop() {
  UndoStep step = std::move(steps_.front());
  steps_.pop_front();
  return step;
}

UndoStep* UndoList::at(int index) { return index >= 0 && index < std::ssize(steps_) ? &steps_[index] : nullptr; }

void UndoList::setDepth(int depth) {
  depth_ = std::max(depth, 1);
  trimTo(depth_);
}

void UndoList::trimTo(int count) {
  std::size_t kept = 0;
  while (kept < steps_.size() && count > 0) count -= !steps_[kept++].joinsOlder;
  steps_.resize(kept);
}

JoinedSteps::JoinedSteps(UndoList& steps) : steps_(steps), outer_(steps.joining_) {
  if (outer_ == UndoList::Joining::off) steps_.joining_ = UndoList::Joining::fromNextStep;
}

JoinedSteps::~JoinedSteps() {
  if (outer_ == UndoList::Joining::off) steps_.joining_ = UndoList::Joining::off;
}

}  // namespace richtext
