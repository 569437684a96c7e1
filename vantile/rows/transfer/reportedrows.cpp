#include "vantile/rows/transfer/reportedrows.h"

#include <cstddef>
#include <span>

#include "vantile/rows/database/rowsql.h"

namespace vn {

ReportedRows::State& ReportedRows::stateOf(const Rows& rows, const Row& row) {
  if (idEpoch_ != rows.idEpoch()) {
    idEpoch_ = rows.idEpoch();
    states_.clear();
    savedValues_.reset();
  }
  return states_[row.id()];
}

void ReportedRows::noteChanges(State& state, const Rows& rows, const Row& row) {
  state.isChanged.resize(std::size_t(rows.columnCount()) + 1);
  for (int column = 1; column <= rows.columnCount(); column++)
    if (row.hasFlag(Row::isNew) || rows.isChanged(row, column)) state.isChanged[std::size_t(column)] = true;
}

void ReportedRows::noteReceived(const Rows& rows, const Row& row) { noteChanges(stateOf(rows, row), rows, row); }

void ReportedRows::noteSent(const Rows& rows, const Row& row) {
  State& state = stateOf(rows, row);
  state.isKnown.clear();
  noteChanges(state, rows, row);
}

void ReportedRows::noteSaved(const Rows& rows, const Row& row, const VnTable& table) {
  State& state = stateOf(rows, row);
  if (state.isChanged.empty()) return;

  const std::span values(row.cells() + 1, std::size_t(rows.columnCount()));
  if (!savedValues_) savedValues_ = std::make_unique<Rows>(table, Rows::onHeap);
  if (state.copy < 0) {
    state.copy = savedValues_->count();
    savedValues_->append(values, Row::isNew);
  }

  state.isKnown.resize(state.isChanged.size());
  int number = 0;
  for (const VnColumn& column : table.columns) {
    number++;
    // If the statement has compared all items, nobody else has changed one.
    const bool isOwnValue = state.isChanged[std::size_t(number)] || comparisonOf(column, table) != Comparison::ifChanged;
    if (!isOwnValue || column.type.type == VnValueType::blob) continue;
    savedValues_->set(state.copy, number, row.cells()[number]);
    state.isKnown[std::size_t(number)] = true;
  }
  state.isChanged.clear();
}

const Cell* ReportedRows::find(const Rows& rows, const Row& row, int column) const {
  if (idEpoch_ != rows.idEpoch()) return nullptr;
  const auto state = states_.find(row.id());
  const bool isKnown = state != states_.end() && !state->second.isKnown.empty() && state->second.isKnown[std::size_t(column)];
  return isKnown ? &savedValues_->row(state->second.copy).cells()[column] : nullptr;
}

}  // namespace vn
