#include "vantile/rows/order.h"

#include <bit>

#include "vantile/expr/rows.h"

namespace vn {

namespace {

struct Item {
  std::uint64_t head;  // the next eight bytes of its key
  unsigned place;
};
struct Part {  // items whose keys are equal up to `depth`
  std::size_t first, end, depth;
};

std::uint64_t headOf(std::string_view key, std::size_t depth) {
  std::uint64_t head = 0;
  if (depth + sizeof head <= key.size()) {
    std::memcpy(&head, key.data() + depth, sizeof head);
    return __builtin_bswap64(head);
  }
  for (std::size_t i = 0; i < sizeof head; i++) head = head << 8 | (depth + i < key.size() ? std::uint8_t(key[depth + i]) : 0);
  return head;
}

// Sorts by one byte of the heads after the other, the lowest first, and leaves out bytes that are all alike.
void sortByBytes(std::span<Item> items, std::vector<Item>& spare) {
  std::array<std::array<std::uint32_t, 256>, 8> counts{};
  for (const Item& item : items)
    for (int byte = 0; byte < 8; byte++) counts[byte][item.head >> 8 * byte & 255]++;
  spare.resize(std::max(spare.size(), items.size()));
  std::span<Item> from = items, to = std::span(spare).first(items.size());
  for (int byte = 0; byte < 8; byte++) {
    auto& places = counts[byte];
    if (places[items[0].head >> 8 * byte & 255] == items.size()) continue;
    std::uint32_t next = 0;
    for (std::uint32_t& place : places) next += std::exchange(place, next);
    for (const Item& item : from) to[places[item.head >> 8 * byte & 255]++] = item;
    std::swap(from, to);
  }
  if (from.data() != items.data()) std::copy(from.begin(), from.end(), items.begin());
}

class Sorter {
 public:
  explicit Sorter(const KeyList& keys) : keys_(keys) {
    for (unsigned place = 0; place < keys.ends.size(); place++) items_.push_back({0, place});
    if (items_.size() > 1) open_.push_back({0, items_.size(), 0});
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
  static constexpr std::size_t few = 64;
  const KeyList& keys_;
  std::vector<Item> items_, spare_;
  std::vector<Part> open_;

  std::size_t sameUpTo(const Part& part) const {  // where the first of its keys differs
    const std::string_view first = keys_[items_[part.first].place];
    std::size_t same = first.size();
    for (std::size_t i = part.first + 1; i < part.end && same > part.depth; i++) {
      const std::string_view key = keys_[items_[i].place];
      std::size_t at = part.depth;
      while (at < same && at < key.size() && key[at] == first[at]) at++;
      same = at;
    }
    return same;
  }

  void sort(const Part& part) {
    const std::size_t depth = sameUpTo(part);
    const std::span<Item> items = std::span(items_).subspan(part.first, part.end - part.first);
    if (depth == keys_[items[0].place].size()) return;
    for (Item& item : items) item.head = headOf(keys_[item.place], depth);
    if (items.size() > few)
      sortByBytes(items, spare_);
    else
      std::stable_sort(items.begin(), items.end(), [](const Item& a, const Item& b) { return a.head < b.head; });
    for (std::size_t first = part.first, i = first + 1; i <= part.end; i++) {
      if (i < part.end && items_[i].head == items_[first].head) continue;
      if (i - first > 1) open_.push_back({first, i, depth + sizeof(Item::head)});
      first = i;
    }
  }
};

}  // namespace

std::vector<unsigned> orderOf(const KeyList& keys) { return Sorter(keys).places(); }

void RowKeys::append(std::string& bytes, long row) {
  row_.row = row;
  at_.moveTo(0);
  for (const SortKey& key : keys_) appendKey(bytes, key, at_);
}

std::vector<unsigned> orderOf(const View& view, std::span<const SortKey> keys) {
  std::vector<int> columns;
  for (const SortKey& key : keys)
    for (const int column : columnsOf(*key.value)) columns.push_back(column);
  RowKeys rowKeys(view, keys);
  KeyList list;
  list.ends.reserve(std::size_t(view.rowCount()));
  Evaluation at(view.vantile(), view);
  forEachRow(columns, at, 0, view.rowCount(), [&] {
    rowKeys.append(list.bytes, at.row());
    list.ends.push_back(list.bytes.size());
  });
  return orderOf(list);
}

}  // namespace vn
