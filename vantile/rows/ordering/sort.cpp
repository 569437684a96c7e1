#include "vantile/rows/ordering/sort.h"

#include <cstddef>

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

}  // namespace vn
