#include "vantile/rows/arranging/sort.h"

#include <algorithm>
#include <cstddef>

#include "vantile/expr/ownrow.h"
#include "vantile/expr/rowscan.h"
#include "vantile/record/columns.h"
#include "vantile/rows/ordering/radixsort.h"

namespace vn {

namespace {

// The key is a plain column, so the cells are read directly and nothing is evaluated.
void encodeColumn(const View& view, const SortKey& key, KeyList& encoded) {
  const VnValueType type = columnAt(view.vantile(), key.column)->type.type;
  Evaluation evaluation(view.vantile(), view);
  std::string bytes;
  forEachRow(*key.value, evaluation, 0, view.rowCount(), [&] {
    bytes.clear();
    appendSortKey(bytes, key, view.cells(evaluation.row())[key.column], type);
    encoded.add(bytes);
  });
}

void encodeExpression(const View& view, const SortKey& key, KeyList& encoded) {
  Evaluation evaluation(view.vantile(), view);
  RowKeyEncoder encoder(view, {&key, 1});
  forEachRow(*key.value, evaluation, 0, view.rowCount(), [&] { encoded.add(encoder.keyOf(evaluation.row())); });
}

// Returns false if a function of the host has inserted, removed or moved rows, so that the order is wrong.
bool sortRowsBy(const View& view, const std::vector<SortKey>& keys) {
  const long generation = view.rows->generation();
  const std::vector<unsigned> order = sortedOrder(view, keys);
  if (view.rows->generation() != generation) return false;

  view.rows->reorder(order);
  return true;
}

}  // namespace

std::string_view RowKeyEncoder::keyOf(long row) {
  reader_.visibleRow = row;
  evaluation_.moveTo(row);
  bytes_.clear();
  for (const SortKey& key : keys_) appendSortKey(bytes_, key, evaluation_);
  return bytes_;
}

std::vector<unsigned> sortedOrder(const View& view, std::span<const SortKey> keys) {
  const std::size_t count = std::size_t(view.rowCount());
  RadixSorter sorter(count);
  KeyList encoded(count);

  // The sorter is stable, so sorting by the last key first gives the order of all keys together.
  for (auto key = keys.rbegin(); key != keys.rend(); ++key) {
    encoded.clear();
    if (key->column)
      encodeColumn(view, *key, encoded);
    else
      encodeExpression(view, *key, encoded);
    if (view.rowCount() != long(count)) return {};
    sorter.sortBy(encoded);
  }
  return sorter.order();
}

bool sortRows(const View& view) {
  const VnInstance& vantile = view.vantile();
  const std::vector<SortKey> keys = sortKeysOf(vantile.table->sort);
  if (keys.empty()) return true;

  // A key can be the total of a group, for which the rows of each group must already be together.
  const auto readsOtherRows = [&](const SortKey& key) { return key.column == 0 && !ownRowColumnsReadBy(vantile, *key.value); };
  if (!vantile.groups.empty() && std::ranges::any_of(keys, readsOtherRows)) {
    std::vector<SortKey> groupKeys;
    for (const auto& group : vantile.groups)
      for (const auto& key : group->by.keys)
        if (key->expression) groupKeys.push_back({key->expression});
    if (!sortRowsBy(view, groupKeys)) return false;
  }
  return sortRowsBy(view, keys);
}

}  // namespace vn
