#include "vantile/rows/database/sentrows.h"

#include <cstddef>
#include <utility>
#include <vector>

#include "vantile/rows/cells.h"

namespace vn {

namespace {

struct UncommittedUpdate {
  std::shared_ptr<SentRows> sentRows;
};

// Returns the flags of a row that differs from the database, which has stored the values of `saved`.
unsigned flagsOfChangedRow(const Row& saved) { return Row::modified | (saved.flags() & Row::hasUnsentNulls); }

}  // namespace

std::shared_ptr<SentRows>& uncommittedRowsOf(VnInstance& vantile) {
  std::shared_ptr<SentRows>& last = vantile.state.get<UncommittedUpdate>().sentRows;
  while (last && last->isRolledBack()) {
    last->removeMarks();
    last = std::shared_ptr(last->previous());
  }
  return last;
}

void forgetCommittedUpdate(VnInstance& vantile) {
  std::shared_ptr<SentRows>& last = uncommittedRowsOf(vantile);
  if (last && last->isFinal()) last.reset();
}

SentRows::SentRows(std::shared_ptr<Rows> rows, const VnTable& table, std::string target)
    : rows_(std::move(rows)), idEpoch_(rows_->idEpoch()), target_(std::move(target)), values_(table, Rows::onHeap) {}

// The copies count as new rows, which need no original values.
long SentRows::addCopy(const Row& row) {
  values_.append({row.cells() + 1, std::size_t(values_.columnCount())}, Row::isNew);
  return values_.count() - 1;
}

void SentRows::correct(State& state, int column, const Cell& value) {
  if (state.saved == state.sent) {
    const bool hasUnsentNulls = values_.row(state.saved).hasFlag(Row::hasUnsentNulls);
    state.saved = addCopy(values_.row(state.saved));
    values_.setFlag(state.saved, Row::hasUnsentNulls, hasUnsentNulls);
  }
  values_.set(state.saved, column, value);
}

bool SentRows::noteReselected(const Row& row) {
  if (!stateOf(row)) return false;
  const long copy = addCopy(row);
  states_[row.id()] = {copy, copy};
  return true;
}

std::optional<SentRows::State> SentRows::stateOf(const Row& row) const {
  const auto state = states_.find(row.id());
  return state == states_.end() ? std::nullopt : std::optional(state->second);
}

void SentRows::removeMarks() {
  if (rows_->idEpoch() != idEpoch_) return;

  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows_->count(buffer); index++) {
      const Row& row = rows_->row(index, buffer);
      const bool wasSentBefore = previous_ && previous_->stateOf(row);
      if (row.hasFlag(Row::sent) && stateOf(row) && !wasSentBefore) rows_->setFlag(index, Row::sent, false, buffer);
    }
  }
}

const Row* SentRows::find(const Row& row) const {
  const std::optional<State> state = stateOf(row);
  return state && state->saved != deletedRow ? &values_.row(state->saved) : nullptr;
}

std::vector<SentRows::CorrectedItem> SentRows::acceptChanges(const VnTable& table) {
  if (rows_->idEpoch() != idEpoch_) return {};

  restoreRemovedInsertions();
  acceptDeletions(table);
  for (const Rows::Buffer buffer : Rows::undeletedBuffers) {
    for (long index = 0; index < rows_->count(buffer); index++) {
      const std::optional<State> state = stateOf(rows_->row(index, buffer));
      if (!state) continue;
      if (state->saved == deletedRow)
        markAsNew({buffer, index});
      else
        compareWithDatabase({buffer, index}, *state, table);
    }
  }
  return std::exchange(correctedItems_, {});
}

// The rows have been removed since the database inserted them, so it must delete them again.
void SentRows::restoreRemovedInsertions() {
  for (Rows::State removed : rows_->takeRemovedInsertions()) {
    const auto state = states_.find(removed.id);
    if (state == states_.end()) continue;

    // The documents of the row have been freed.
    const Row& saved = values_.row(state->second.saved);
    const Cell* const firstCell = saved.cells() + 1;
    std::vector<Cell> values(firstCell, firstCell + values_.columnCount());
    for (const int column : values_.blobColumns()) values[std::size_t(column) - 1] = Cell();
    removed.flags = flagsOfChangedRow(saved);
    rows_->restore(Rows::deleted, values, removed);
  }
}

// Frees the rows that the database does not have any more. A row that was deleted here after it had been sent gets the values of the
// database, so that the next update finds it there.
void SentRows::acceptDeletions(const VnTable& table) {
  for (long index = rows_->count(Rows::deleted) - 1; index >= 0; index--) {
    const Row row = rows_->row(index, Rows::deleted);
    const std::optional<State> state = stateOf(row);
    if (!state && !row.hasFlag(Row::isNew)) continue;

    if (!state || state->saved == deletedRow) {
      rows_->setFlag(index, Row::sent, state.has_value(), Rows::deleted);
      rows_->acceptChanges(index, Rows::deleted);
      continue;
    }

    // A document that was sent may have been replaced and freed since, and the deletion does not need it.
    const Row& saved = values_.row(state->saved);
    std::vector<Cell> values;
    for (const VnColumn& column : table.columns) {
      const std::size_t number = values.size() + 1;
      values.push_back((column.type.type == VnValueType::blob ? row : saved).cells()[number]);
    }
    rows_->replace({Rows::deleted, index}, values, flagsOfChangedRow(saved));
  }
}

void SentRows::compareWithDatabase(const Rows::Position& position, const State& state, const VnTable& table) {
  const auto [buffer, index] = position;
  const Row& saved = values_.row(state.saved);
  const Row& sent = values_.row(state.sent);
  std::vector<std::optional<Cell>> originals;
  bool isChanged = false;
  bool isKeyChanged = false;
  for (const VnColumn& column : table.columns) {
    const int number = int(originals.size()) + 1;
    const Cell& savedValue = saved.cells()[number];
    std::optional<Cell>& original = originals.emplace_back();
    const Cell& value = rows_->row(index, buffer).cells()[number];
    if (cellsEqual(value, savedValue, column.type.type)) continue;

    // From now on the next update must find what the database has made of the value that was sent. Only the database changes a timestamp.
    const bool isCorrected = state.saved != state.sent && cellsEqual(value, sent.cells()[number], column.type.type);
    if (isCorrected || column.type.type == VnValueType::timestamp) {
      rows_->set(index, number, savedValue, buffer);
      correctedItems_.push_back({TrackedRow(*rows_, index, buffer), number});
      continue;
    }
    original = savedValue;
    isChanged = true;
    isKeyChanged |= column.key;
  }

  rows_->setFlag(index, Row::isNew, false, buffer);
  rows_->setFlag(index, Row::inserted, false, buffer);
  rows_->setFlag(index, Row::hasUnsentNulls, saved.hasFlag(Row::hasUnsentNulls), buffer);
  rows_->setFlag(index, Row::sent, !isChanged, buffer);
  rows_->acceptChanges(index, buffer);
  if (!isChanged) return;

  rows_->restoreOriginals(index, originals, buffer);
  rows_->setFlag(index, Row::modified, true, buffer);
  rows_->setFlag(index, Row::keyChanged, isKeyChanged, buffer);
}

// The row has been taken back after its deletion, so the database must insert it again.
void SentRows::markAsNew(const Rows::Position& position) {
  const Cell* const firstCell = rows_->row(position.index, position.buffer).cells() + 1;
  rows_->replace(position, {firstCell, std::size_t(rows_->columnCount())}, Row::isNew | Row::modified);
}

}  // namespace vn
