#pragma once

#include <cstddef>
#include <iterator>
#include <vector>

namespace platform {

// Replaces `oldCount` elements of a vector by `newCount` others, whose values the caller must set.
template <class T>
void resizePart(std::vector<T>& vector, long first, long oldCount, long newCount) {
  const auto oldEnd = vector.begin() + first + oldCount;
  if (newCount <= oldCount) {
    vector.erase(oldEnd - (oldCount - newCount), oldEnd);
  } else {
    std::vector<T> added(std::size_t(newCount - oldCount));
    vector.insert(oldEnd, std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
  }
}

}  // namespace platform
