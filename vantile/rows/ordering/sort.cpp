#include "vantile/rows/ordering/sort.h"

#include <bit>

#include "platform/files/pagememory.h"
#include "vantile/expr/rowscan.h"

namespace vn {

namespace {

// Millions of keys fill many small pages; large ones are there much sooner.
std::pmr::memory_resource* memoryFor(std::size_t count) {
  constexpr std::size_t many = 50000;
  return count > many ? &platform::pageMemory() : std::pmr::get_default_resource();
}

using KeyWord = std::uint64_t;
constexpr std::size_t wordSize = sizeof(KeyWord), wordCount = 4;
using KeyWords = std::array<KeyWord, wordCount>;

KeyWord wordAt(std::string_view key, std::size_t at) {  // the highest byte first, 0 behind the end
  if (at >= key.size()) return 0;
  KeyWord word = 0;
  if (key.size() < wordSize) {
    std::memcpy(&word, key.data() + at, key.size() - at);
    return __builtin_bswap64(word);
  }
  const std::size_t from = std::min(at, key.size() - wordSize);
  std::memcpy(&word, key.data() + from, wordSize);
  return __builtin_bswap64(word) << 8 * (at - from);
}
KeyWords wordsAt(std::string_view key, std::size_t at) {
  KeyWords words{};
  for (std::size_t i = 0; i < wordCount && at + i * wordSize < key.size(); i++) words[i] = wordAt(key, at + i * wordSize);
  return words;
}

// Takes the bits in which keys differ within their next words, and puts as many as there is room for together to one number: the head.
// Heads order as the keys do.
class Heads {
 public:
  void look(const KeyWords& words) {  // at each key
    if (!hasFirst_) first_ = words;
    hasFirst_ = true;
    for (std::size_t i = 0; i < wordCount; i++) different_[i] |= words[i] ^ first_[i];
  }
  void choose() {
    for (std::size_t word = 0; word < wordCount; word++)
      for (KeyWord rest = different_[word]; rest;) {
        const int top = 64 - std::countl_zero(rest), count = std::min(std::countl_one(rest << (64 - top)), 64 - size_);
        if (count == 0) return;
        parts_.push_back({word, top - count, ~KeyWord(0) >> (64 - count), count});
        size_ += count;
        rest &= ~(parts_.back().mask << (top - count));
        reached_ = rest ? word : word + 1;
      }
    reached_ = wordCount;
  }
  KeyWord of(const KeyWords& words) const {
    KeyWord head = 0;
    for (const Bits& part : parts_) head = head << (part.count - 1) << 1 | (words[part.word] >> part.shift & part.mask);
    return head;
  }
  int size() const { return size_; }                           // in bits
  std::size_t reached() const { return reached_ * wordSize; }  // keys with equal heads are equal up to there

 private:
  struct Bits {
    std::size_t word;
    int shift;
    KeyWord mask;
    int count;
  };
  KeyWords first_{}, different_{};
  bool hasFirst_ = false;
  std::vector<Bits> parts_;
  int size_ = 0;
  std::size_t reached_ = 0;
};

struct Item {
  KeyWord head;
  unsigned place;
};
using Items = std::pmr::vector<Item>;

// Sorts by one byte of the heads after the other, the lowest first.
void sortByBytes(std::span<Item> items, int bits, Items& spare) {
  std::array<std::array<std::uint32_t, 256>, 8> counts{};
  const int bytes = (bits + 7) / 8;
  for (const Item& item : items)
    for (int byte = 0; byte < bytes; byte++) counts[byte][item.head >> 8 * byte & 255]++;
  std::span<Item> from = items, to = std::span(spare).first(items.size());
  for (int byte = 0; byte < bytes; byte++) {
    std::uint32_t next = 0;
    for (std::uint32_t& place : counts[byte]) next += std::exchange(place, next);
    for (const Item& item : from) to[counts[byte][item.head >> 8 * byte & 255]++] = item;
    std::swap(from, to);
  }
  if (from.data() != items.data()) std::copy(from.begin(), from.end(), items.begin());
}

class Sorter {
 public:
  explicit Sorter(std::size_t count) : items_(memoryFor(count)), spare_(memoryFor(count)) {
    items_.reserve(count);
    for (unsigned place = 0; place < count; place++) items_.push_back({0, place});
  }
  void sortBy(const KeyList& keys) {  // what is alike stays as it is
    if (items_.empty()) return;
    keys_ = &keys;
    takeHeads();
    while (!open_.empty()) {
      const Part part = open_.back();
      open_.pop_back();
      sort(part);
    }
  }
  std::vector<unsigned> places() const {
    std::vector<unsigned> places;
    places.reserve(items_.size());
    for (const Item& item : items_) places.push_back(item.place);
    return places;
  }

 private:
  struct Part {  // items whose keys are equal up to `depth`
    std::size_t first, end, depth;
  };
  static constexpr std::size_t few = 24;
  const KeyList* keys_ = nullptr;
  Items items_, spare_;
  std::vector<Part> open_;

  std::string_view keyOf(const Item& item) const { return (*keys_)[item.place]; }

  void takeHeads() {  // reads the keys as they stand in memory
    Heads heads;
    for (std::size_t place = 0; place < items_.size(); place++) heads.look(wordsAt((*keys_)[place], 0));
    heads.choose();
    spare_.resize(items_.size());
    for (std::size_t place = 0; place < items_.size(); place++) spare_[place].head = heads.of(wordsAt((*keys_)[place], 0));
    for (Item& item : items_) item.head = spare_[item.place].head;
    divide({0, items_.size(), 0}, heads);
  }

  void sort(const Part& part) {
    const std::span<Item> items = std::span(items_).subspan(part.first, part.end - part.first);
    if (items.size() <= few) return sortFew(items, part.depth);
    Heads heads;
    for (const Item& item : items) heads.look(wordsAt(keyOf(item), part.depth));
    heads.choose();
    for (Item& item : items) item.head = heads.of(wordsAt(keyOf(item), part.depth));
    divide(part, heads);
  }

  void divide(const Part& part, const Heads& heads) {
    sortByBytes(std::span(items_).subspan(part.first, part.end - part.first), heads.size(), spare_);
    const std::size_t depth = part.depth + heads.reached();
    for (std::size_t begin = part.first, i = begin + 1; i <= part.end; i++) {
      if (i < part.end && items_[i].head == items_[begin].head) continue;
      if (i - begin > 1 && keyOf(items_[begin]).size() > depth) open_.push_back({begin, i, depth});
      begin = i;
    }
  }

  void sortFew(std::span<Item> items, std::size_t depth) {
    const auto rest = [&](const Item& item) { return keyOf(item).substr(depth); };
    for (std::size_t i = 1; i < items.size(); i++) {
      const Item item = items[i];
      std::size_t place = i;
      for (; place > 0 && rest(item) < rest(items[place - 1]); place--) items[place] = items[place - 1];
      items[place] = item;
    }
  }
};

}  // namespace

KeyList::KeyList(std::size_t expected) : expected_(expected), bytes_(memoryFor(expected)), ends_(memoryFor(expected)) {
  ends_.reserve(expected);
}

std::vector<unsigned> sortedOrder(const KeyList& keys) {
  Sorter sorter(keys.size());
  sorter.sortBy(keys);
  return sorter.places();
}

std::string_view RowKeyEncoder::keyOf(long row) {
  row_.row = row;
  at_.moveTo(0);
  key_.clear();
  for (const SortKey& key : keys_) appendSortKey(key_, key, at_);
  return key_;
}

// By the last key first: what an earlier one leaves alike stays as it is, and no key is read twice.
std::vector<unsigned> sortedOrder(const View& view, std::span<const SortKey> keys) {
  const std::size_t count = std::size_t(view.rowCount());
  Sorter sorter(count);
  KeyList list(count);
  Evaluation at(view.vantile(), view);
  for (std::size_t i = keys.size(); i-- > 0; list.clear()) {
    const SortKey& key = keys[i];
    if (key.column) {
      const VnValueType type = view.vantile().table->columns[std::size_t(key.column) - 1].type.type;
      std::string bytes;
      forEachRow(*key.value, at, 0, view.rowCount(), [&] {
        bytes.clear();
        appendSortKey(bytes, key, view.cells(at.row())[key.column], type);
        list.add(bytes);
      });
    } else {
      RowKeyEncoder rowKeys(view, keys.subspan(i, 1));
      forEachRow(*key.value, at, 0, view.rowCount(), [&] { list.add(rowKeys.keyOf(at.row())); });
    }
    sorter.sortBy(list);
  }
  return sorter.places();
}

}  // namespace vn
