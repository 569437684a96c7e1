#pragma once
// Numbers the distinct keys among many, to group rows by them.

#include <cstddef>
#include <functional>
#include <string_view>
#include <vector>

#include "platform/files/pagememory.h"
#include "vantile/rows/ordering/radixsort.h"

namespace vn {

// Gives each distinct byte string a number, from 0 in the order of their first appearance. It is a hash table with linear probing.
class KeyNumbers {
 public:
  // The expected number of calls of `numberOf` only makes many distinct keys faster.
  explicit KeyNumbers(std::size_t expectedCount = 0) : keys_(expectedCount) {}

  // Returns the hash with which `numberOf` finds the key, and fetches its slot from memory meanwhile. That is worth it for many keys at
  // once.
  unsigned prepare(std::string_view key) const {
    const auto hash = unsigned(std::hash<std::string_view>()(key));
    __builtin_prefetch(&slots_[hash & mask()]);
    return hash;
  }

  unsigned numberOf(std::string_view key) { return numberOf(key, prepare(key)); }

  unsigned numberOf(std::string_view key, unsigned hash) {
    std::size_t index = hash & mask();
    for (; slots_[index].number != emptySlot; index = (index + 1) & mask())
      if (slots_[index].hash == hash && keys_[slots_[index].number] == key) return slots_[index].number;

    const auto number = unsigned(keys_.size());
    slots_[index] = {number, hash};
    keys_.add(key);
    if (keys_.size() * 2 > slots_.size()) grow();
    return number;
  }

 private:
  static constexpr unsigned emptySlot = ~0u;
  static constexpr std::size_t initialSlotCount = 256;

  // The hash saves looking at the keys, which are far apart in memory.
  struct Slot {
    unsigned number = emptySlot;
    unsigned hash = 0;
  };

  std::size_t mask() const { return slots_.size() - 1; }

  void grow() {
    std::vector<Slot> slots;
    platform::reserveWithHugePages(slots, slots_.size() * 4);
    slots.resize(slots_.size() * 4);
    slots_.swap(slots);
    for (const Slot& slot : slots) {
      if (slot.number == emptySlot) continue;
      std::size_t index = slot.hash & mask();
      while (slots_[index].number != emptySlot) index = (index + 1) & mask();
      slots_[index] = slot;
    }
  }

  KeyList keys_;

  // The size is a power of two.
  std::vector<Slot> slots_ = std::vector<Slot>(initialSlotCount);
};

}  // namespace vn
