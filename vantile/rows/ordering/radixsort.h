#pragma once
// A stable sort of byte strings that is fast for millions of keys. It produces a permutation and never moves the keys.
//
// How it works: the keys of a real table agree in most of their bits, such as the high bytes of small numbers or the common prefix of
// similar names. So the sorter first scans 32 bytes of every key to find the bit positions in which any two keys differ. From each key it
// packs up to 64 of those bits, in order, into an integer called the digest; digests compare as the keys do. It then sorts (digest, index)
// entries with a least-significant-digit radix sort, one counting pass for each byte of the digest that is in use. Entries with equal
// digests form a run whose keys are equal up to some offset. If those keys go on beyond the offset, the run is sorted again in the same
// way from there, or by insertion sort if it is short. Every step keeps equal entries in order, so the whole sort is stable.

#include <cstddef>
#include <cstdint>
#include <memory_resource>
#include <span>
#include <string_view>
#include <vector>

namespace vn {

// The keys to sort, stored back to back in one buffer. No key may be a proper prefix of another; `appendSortKey` guarantees this.
class KeyList {
 public:
  explicit KeyList(std::size_t expectedCount = 0);

  void add(std::string_view key) {
    bytes_ += key;
    ends_.push_back(bytes_.size());
    if (ends_.size() == sampleSize) reserveForExpectedKeys();
  }

  void clear() {
    bytes_.clear();
    ends_.clear();
  }

  std::size_t size() const { return ends_.size(); }

  std::string_view operator[](std::size_t index) const {
    const std::size_t begin = index ? ends_[index - 1] : 0;
    return {bytes_.data() + begin, ends_[index] - begin};
  }

 private:
  // The average length of this many keys predicts the size of the whole buffer.
  static constexpr std::size_t sampleSize = 1000;
  void reserveForExpectedKeys();

  std::size_t expectedCount_;
  std::pmr::string bytes_;
  std::pmr::vector<std::size_t> ends_;
};

// Holds an order of the indexes 0 to count - 1, initially ascending. To sort by several keys, call `sortBy` for each, the least
// significant first.
class RadixSorter {
 public:
  explicit RadixSorter(std::size_t count);

  // Reorders the indexes by `keys[index]`. Indexes with equal keys keep their relative order.
  void sortBy(const KeyList& keys);

  std::vector<unsigned> order() const;

 private:
  struct Entry {
    std::uint64_t digest;
    unsigned index;
  };

  // The entries [first, end), whose keys are equal in their first `offset` bytes.
  struct Run {
    std::size_t first;
    std::size_t end;
    std::size_t offset;
  };

  class DigestPacker;

  std::string_view keyOf(const Entry& entry) const { return (*keys_)[entry.index]; }
  std::span<Entry> entriesOf(const Run& run) { return std::span(entries_).subspan(run.first, run.end - run.first); }
  void sortAllEntries();
  void sortRun(const Run& run);
  void insertionSort(const Run& run);
  void sortByDigests(std::span<Entry> entries, int digestBits);
  void queueUnresolvedRuns(const Run& run, std::size_t resolvedBytes);

  const KeyList* keys_ = nullptr;
  std::pmr::vector<Entry> entries_;
  std::pmr::vector<Entry> scratch_;
  std::vector<Run> pendingRuns_;
};

// Returns the indexes of the keys in ascending order of the keys. Equal keys keep their order.
std::vector<unsigned> sortedOrder(const KeyList& keys);

}  // namespace vn
