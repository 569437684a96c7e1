#include "vantile/rows/database/sentrows.h"

#include <cstddef>
#include <optional>
#include <vector>

namespace vn {

void SentRows::add(const Row& row) {
  indexes_[row.id()] = values_.count();
  values_.append({row.cells() + 1, std::size_t(values_.columnCount())});
}

void SentRows::set(RowId row, int column, const Cell& value) {
  if (const auto index = indexes_.find(row); index != indexes_.end()) values_.set(index->second, column, value);
}

void SentRows::compareWithSentValues(Rows& rows, const Rows::Position& position, const VnTable& table) const {
  const Row row = rows.row(position.index, position.buffer);
  const auto index = indexes_.find(row.id());
  if (index == indexes_.end()) return;

  const Row& sent = values_.row(index->second);
  std::vector<std::optional<Cell>> originals;
  bool isChanged = false;
  bool isKeyChanged = false;
  for (const VnColumn& column : table.columns) {
    const std::size_t number = originals.size() + 1;
    const Cell& sentValue = sent.cells()[number];
    std::optional<Cell>& original = originals.emplace_back();
    if (cellsEqual(row.cells()[number], sentValue, column.type.type)) continue;

    original = sentValue;
    isChanged = true;
    isKeyChanged |= column.key;
  }

  rows.setFlag(position.index, Row::isNew, false, position.buffer);
  rows.setFlag(position.index, Row::keyChanged, isKeyChanged, position.buffer);
  rows.setFlag(position.index, Row::sent, !isChanged, position.buffer);
  rows.restoreOriginals(position.index, originals, position.buffer);
}

void SentRows::prepareDeletion(Rows& rows, long index, const VnTable& table) const {
  const Row row = rows.row(index, Rows::deleted);
  const auto sent = indexes_.find(row.id());
  if (sent == indexes_.end()) {
    if (deletedKeys_.contains(row.id())) rows.setFlag(index, Row::sent, true, Rows::deleted);
    return;
  }

  // A document that was sent may have been replaced and freed since, and the deletion does not need it.
  const Row& sentRow = values_.row(sent->second);
  std::vector<Cell> values;
  for (const VnColumn& column : table.columns) {
    const std::size_t number = values.size() + 1;
    values.push_back((column.type.type == VnValueType::blob ? row : sentRow).cells()[number]);
  }
  rows.replace({Rows::deleted, index}, values, Row::modified);
}

}  // namespace vn
