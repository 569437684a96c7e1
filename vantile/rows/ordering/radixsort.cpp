#include "vantile/rows/ordering/radixsort.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <utility>

#include "platform/files/pagememory.h"

namespace vn {

namespace {

// Keys are read in windows of four big-endian words, so that comparing the words compares the bytes.
using KeyWord = std::uint64_t;
constexpr std::size_t bytesPerWord = sizeof(KeyWord);
constexpr int bitsPerWord = 64;
constexpr std::size_t wordsPerWindow = 4;
using KeyWindow = std::array<KeyWord, wordsPerWindow>;

// `offset` must lie inside the key. Bytes beyond the end of the key are 0.
KeyWord wordAt(std::string_view key, std::size_t offset) {
  KeyWord word = 0;
  if (key.size() < bytesPerWord) {
    std::memcpy(&word, key.data() + offset, key.size() - offset);
    return __builtin_bswap64(word);
  }

  // Near the end of the key, loading its last eight bytes and shifting is faster than a copy of variable length.
  const std::size_t start = std::min(offset, key.size() - bytesPerWord);
  std::memcpy(&word, key.data() + start, bytesPerWord);
  return __builtin_bswap64(word) << (8 * (offset - start));
}

KeyWindow windowAt(std::string_view key, std::size_t offset) {
  KeyWindow window{};
  for (std::size_t i = 0; i < wordsPerWindow && offset + i * bytesPerWord < key.size(); i++)
    window[i] = wordAt(key, offset + i * bytesPerWord);
  return window;
}

}  // namespace

// Turns the windows of keys into digests. Call `observe` for every key, then `chooseBits` once, then `digestOf` for every key.
class RadixSorter::DigestPacker {
 public:
  void observe(const KeyWindow& window) {
    if (!hasReference_) reference_ = window;
    hasReference_ = true;
    for (std::size_t i = 0; i < wordsPerWindow; i++) differingBits_[i] |= window[i] ^ reference_[i];
  }

  // Collects the stretches of differing bits, the most significant first, until the digest is full.
  void chooseBits() {
    for (std::size_t word = 0; word < wordsPerWindow; word++) {
      KeyWord remaining = differingBits_[word];
      while (remaining) {
        const int leadingZeros = std::countl_zero(remaining);
        const int width = std::min(std::countl_one(remaining << leadingZeros), bitsPerWord - digestBits_);
        if (width == 0) return;

        const BitField field{word, bitsPerWord - leadingZeros - width, ~KeyWord(0) >> (bitsPerWord - width), width};
        fields_.push_back(field);
        digestBits_ += width;
        remaining &= ~(field.mask << field.shift);
        resolvedWords_ = remaining ? word : word + 1;
      }
    }
    resolvedWords_ = wordsPerWindow;
  }

  KeyWord digestOf(const KeyWindow& window) const {
    KeyWord digest = 0;
    for (const BitField& field : fields_) {
      // The shift is split in two because a field can be 64 bits wide, and a single shift by 64 is undefined.
      digest = digest << (field.width - 1) << 1;
      digest |= (window[field.word] >> field.shift) & field.mask;
    }
    return digest;
  }

  int digestBits() const { return digestBits_; }

  // Keys with equal digests are equal in this many bytes of the window.
  std::size_t resolvedBytes() const { return resolvedWords_ * bytesPerWord; }

 private:
  struct BitField {
    std::size_t word;
    int shift;
    KeyWord mask;
    int width;
  };

  KeyWindow reference_{};
  bool hasReference_ = false;
  KeyWindow differingBits_{};
  std::vector<BitField> fields_;
  int digestBits_ = 0;
  std::size_t resolvedWords_ = 0;
};

KeyList::KeyList(std::size_t expectedCount)
    : expectedCount_(expectedCount), bytes_(platform::memoryForArray(expectedCount)), ends_(platform::memoryForArray(expectedCount)) {
  ends_.reserve(expectedCount);
}

void KeyList::reserveForExpectedKeys() {
  constexpr std::size_t maxReservation = std::size_t(1) << 28;
  const std::size_t averageLength = bytes_.size() / sampleSize + 1;
  bytes_.reserve(std::min(averageLength * expectedCount_, maxReservation));
}

RadixSorter::RadixSorter(std::size_t count) : entries_(platform::memoryForArray(count)), scratch_(platform::memoryForArray(count)) {
  entries_.reserve(count);
  for (unsigned index = 0; index < count; index++) entries_.push_back({0, index});
}

void RadixSorter::sortBy(const KeyList& keys) {
  if (entries_.empty()) return;
  keys_ = &keys;
  sortAllEntries();
  while (!pendingRuns_.empty()) {
    const Run run = pendingRuns_.back();
    pendingRuns_.pop_back();
    sortRun(run);
  }
}

std::vector<unsigned> RadixSorter::order() const {
  std::vector<unsigned> indexes;
  indexes.reserve(entries_.size());
  for (const Entry& entry : entries_) indexes.push_back(entry.index);
  return indexes;
}

// This does what `sortRun` would do for all entries, but it reads the keys in the order of memory, which avoids a cache miss for each.
void RadixSorter::sortAllEntries() {
  const std::size_t count = entries_.size();
  DigestPacker packer;
  for (std::size_t index = 0; index < count; index++) packer.observe(windowAt((*keys_)[index], 0));
  packer.chooseBits();

  scratch_.resize(count);
  for (std::size_t index = 0; index < count; index++) scratch_[index].digest = packer.digestOf(windowAt((*keys_)[index], 0));
  for (Entry& entry : entries_) entry.digest = scratch_[entry.index].digest;

  sortByDigests(entries_, packer.digestBits());
  queueUnresolvedRuns({0, count, 0}, packer.resolvedBytes());
}

void RadixSorter::sortRun(const Run& run) {
  constexpr std::size_t maxInsertionSortSize = 24;
  const std::span<Entry> entries = entriesOf(run);
  if (entries.size() <= maxInsertionSortSize) return insertionSort(run);

  DigestPacker packer;
  for (const Entry& entry : entries) packer.observe(windowAt(keyOf(entry), run.offset));
  packer.chooseBits();
  for (Entry& entry : entries) entry.digest = packer.digestOf(windowAt(keyOf(entry), run.offset));

  sortByDigests(entries, packer.digestBits());
  queueUnresolvedRuns(run, packer.resolvedBytes());
}

void RadixSorter::insertionSort(const Run& run) {
  const std::span<Entry> entries = entriesOf(run);
  const auto suffix = [&](const Entry& entry) { return keyOf(entry).substr(run.offset); };
  for (std::size_t i = 1; i < entries.size(); i++) {
    const Entry entry = entries[i];
    std::size_t position = i;
    for (; position > 0 && suffix(entry) < suffix(entries[position - 1]); position--) entries[position] = entries[position - 1];
    entries[position] = entry;
  }
}

// Runs one counting sort for each byte of the digests, the lowest byte first.
void RadixSorter::sortByDigests(std::span<Entry> entries, int digestBits) {
  const auto byteOf = [](const Entry& entry, int byte) { return std::uint8_t(entry.digest >> (8 * byte)); };
  const int digestBytes = (digestBits + 7) / 8;
  std::array<std::array<std::uint32_t, 256>, bytesPerWord> buckets{};
  for (const Entry& entry : entries)
    for (int byte = 0; byte < digestBytes; byte++) buckets[byte][byteOf(entry, byte)]++;

  std::span<Entry> source = entries;
  std::span<Entry> target = std::span(scratch_).first(entries.size());
  for (int byte = 0; byte < digestBytes; byte++) {
    // Each bucket's count is replaced by the position of its first entry.
    std::uint32_t position = 0;
    for (std::uint32_t& bucket : buckets[byte]) position += std::exchange(bucket, position);

    for (const Entry& entry : source) target[buckets[byte][byteOf(entry, byte)]++] = entry;
    std::swap(source, target);
  }
  if (source.data() != entries.data()) std::ranges::copy(source, entries.begin());
}

// Finds the entries whose order the digests have left open. Since no key is a prefix of another, the keys of such a run either all end
// within the resolved bytes, and are then equal, or all go on.
void RadixSorter::queueUnresolvedRuns(const Run& run, std::size_t resolvedBytes) {
  const std::size_t offset = run.offset + resolvedBytes;
  std::size_t first = run.first;
  for (std::size_t end = first + 1; end <= run.end; end++) {
    if (end < run.end && entries_[end].digest == entries_[first].digest) continue;
    if (end - first > 1 && keyOf(entries_[first]).size() > offset) pendingRuns_.push_back({first, end, offset});
    first = end;
  }
}

std::vector<unsigned> sortedOrder(const KeyList& keys) {
  RadixSorter sorter(keys.size());
  sorter.sortBy(keys);
  return sorter.order();
}

}  // namespace vn
