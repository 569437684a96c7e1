#include "vantile/rows/database/sentrows.h"

#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

namespace vn {

namespace {

bool isUnsent(const Row& row, Rows::Buffer buffer) {
  if (row.hasFlag(Row::sent)) return false;
  return buffer == Rows::deleted ? !row.hasFlag(Row::isNew) : row.hasFlag(Row::modified);
}

}  // namespace

SentRows::SentRows(std::shared_ptr<Rows> rows, const VnTable& table)
    : rows_(std::move(rows)), idEpoch_(rows_->idEpoch()), values_(table, Rows::onHeap) {}

void SentRows::add(const Row& row) {
  indexes_[row.id()] = values_.count();
  values_.append({row.cells() + 1, std::size_t(values_.columnCount())});
}

void SentRows::set(RowId row, int column, const Cell& value) {
  if (const auto index = indexes_.find(row); index != indexes_.end()) values_.set(index->second, column, value);
}

void SentRows::endUpdate() {
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = rows_->count(buffer) - 1; index >= 0; index--) {
      const Row& row = rows_->row(index, buffer);
      if (!row.hasFlag(Row::inserted)) continue;
      if (buffer == Rows::deleted) {
        if (indexes_.contains(row.id())) removedRows_.push_back(rows_->stateOf(row));
        rows_->erase(buffer, index, index + 1);
      } else {
        rows_->setFlag(index, Row::inserted, false, buffer);
      }
    }
  }
}

bool SentRows::hasUnsentChanges() const {
  if (!removedRows_.empty()) return true;
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows_->count(buffer); index++) {
      const Row& row = rows_->row(index, buffer);
      if (isUnsent(row, buffer) || (buffer == Rows::deleted && indexes_.contains(row.id()))) return true;
    }
  }
  return false;
}

void SentRows::acceptChanges(const VnTable& table) {
  const bool hasSameRows = rows_->idEpoch() == idEpoch_;
  if (hasSameRows) {
    restoreDeletedRows();
    for (long index = 0; index < rows_->count(Rows::deleted); index++) prepareDeletion(index, table);
  }
  if (!hasUnsentChanges()) return rows_->acceptChanges();

  for (const Rows::Buffer buffer : {Rows::primary, Rows::filtered}) {
    for (long index = 0; index < rows_->count(buffer) && hasSameRows; index++)
      if (isUnsent(rows_->row(index, buffer), buffer)) compareWithSentValues({buffer, index}, table);
  }
  rows_->acceptSentChanges();
}

void SentRows::restoreDeletedRows() {
  for (Rows::State state : std::exchange(removedRows_, {})) {
    // The documents of the row have been freed.
    const Cell* const firstCell = row(state.id).cells() + 1;
    std::vector<Cell> values(firstCell, firstCell + values_.columnCount());
    for (const int column : values_.blobColumns()) values[std::size_t(column) - 1] = Cell();
    state.flags = Row::modified;
    rows_->restore(Rows::deleted, values, state);
  }
}

void SentRows::compareWithSentValues(const Rows::Position& position, const VnTable& table) {
  const Row row = rows_->row(position.index, position.buffer);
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

  rows_->setFlag(position.index, Row::isNew, false, position.buffer);
  rows_->setFlag(position.index, Row::keyChanged, isKeyChanged, position.buffer);
  rows_->setFlag(position.index, Row::sent, !isChanged, position.buffer);
  rows_->restoreOriginals(position.index, originals, position.buffer);
}

void SentRows::prepareDeletion(long index, const VnTable& table) {
  const Row row = rows_->row(index, Rows::deleted);
  const auto sent = indexes_.find(row.id());
  if (sent == indexes_.end()) {
    if (deletedKeys_.contains(row.id())) rows_->setFlag(index, Row::sent, true, Rows::deleted);
    return;
  }

  // A document that was sent may have been replaced and freed since, and the deletion does not need it.
  const Row& sentRow = values_.row(sent->second);
  std::vector<Cell> values;
  for (const VnColumn& column : table.columns) {
    const std::size_t number = values.size() + 1;
    values.push_back((column.type.type == VnValueType::blob ? row : sentRow).cells()[number]);
  }
  rows_->replace({Rows::deleted, index}, values, Row::modified);
}

}  // namespace vn
