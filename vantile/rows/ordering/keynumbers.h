#pragma once
// Numbers the distinct keys among many, to group rows by them.

#include <cstddef>
#include <functional>
#include <string_view>
#include <vector>

#include "vantile/rows/ordering/radixsort.h"

namespace vn {

// Gives each distinct byte string a number, from 0 in the order of their first appearance. It is a hash table with linear probing.
class KeyNumbers {
 public:
  unsigned numberOf(std::string_view key) {
    unsigned& slot = slotOf(key);
    if (slot != emptySlot) return slot;

    const auto number = unsigned(keys_.size());
    slot = number;
    keys_.add(key);
    if (keys_.size() * 2 > slots_.size()) grow();
    return number;
  }

 private:
  static constexpr unsigned emptySlot = ~0u;
  static constexpr std::size_t initialSlotCount = 256;

  unsigned& slotOf(std::string_view key) {
    const std::size_t mask = slots_.size() - 1;
    std::size_t index = std::hash<std::string_view>()(key) & mask;
    while (slots_[index] != emptySlot && keys_[slots_[index]] != key) index = (index + 1) & mask;
    return slots_[index];
  }

  void grow() {
    slots_.assign(slots_.size() * 4, emptySlot);
    for (unsigned number = 0; number < keys_.size(); number++) slotOf(keys_[number]) = number;
  }

  KeyList keys_;

  // The size is a power of two.
  std::vector<unsigned> slots_ = std::vector<unsigned>(initialSlotCount, emptySlot);
};

}  // namespace vn
