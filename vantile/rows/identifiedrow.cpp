#include "vantile/rows/identifiedrow.h"

#include <algorithm>
#include <cstddef>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "vantile/record/lifetime.h"
#include "vantile/rows/store/rowslistener.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"

namespace vn {

namespace {

bool isKeySet(const VnInstance& vantile, const Cell* cells) {
  const std::vector<VnColumn>& columns = vantile.table->columns;
  for (std::size_t index = 0; index < columns.size(); index++) {
    if (columns[index].key && !cells[index + 1].isNull()) return true;
  }
  return false;
}

// Without a key, all columns identify a row.
std::vector<std::string> keysOf(const VnInstance& vantile, const Cell* cells) {
  const std::vector<VnColumn>& columns = vantile.table->columns;
  const bool hasKey = isKeySet(vantile, cells);
  std::vector<std::string> keys;
  for (std::size_t index = 0; index < columns.size(); index++) {
    const VnValueType type = columns[index].type.type;
    if ((!hasKey || columns[index].key) && type != VnValueType::blob) keys.push_back(valueKey(cells[index + 1], type));
  }
  return keys;
}

bool hasColumnsOf(const VnInstance* vantile, const Rows& rows) {
  return vantile && vantile->table && int(vantile->table->columns.size()) == rows.columnCount();
}

bool isInDatabase(const Row& row) { return !row.hasFlag(Row::isNew) || row.hasFlag(Row::inserted); }

// Returns the values of a row in the database, which does not have what has been changed since the last update. Element 0 is unused.
std::vector<Cell> storedCells(const Rows& rows, const Row& row) {
  std::vector<Cell> stored(1);
  for (int column = 1; column <= rows.columnCount(); column++)
    stored.push_back(row.hasFlag(Row::sent) ? row.cells()[column] : rows.original(row, column));
  return stored;
}

}  // namespace

// What is known of the row. Its key is noted at the beginning, and again when the rows are discarded.
class IdentifiedRow::Identity : public DiscardListener {
 public:
  Identity(VnInstance& vantile, long index, bool findsInsertedRows)
      : vantile_(&vantile),
        row_(*viewOf(vantile).displayedRows(), index),
        index_(index),
        idEpoch_(viewOf(vantile).displayedRows()->idEpoch()),
        findsInsertedRows_(findsInsertedRows) {
    if (!viewOf(vantile).criteria) noteKey(*viewOf(vantile).rows);
  }

  void rowsDiscarding(const Rows& rows) override { noteKey(rows); }

  std::optional<long> find(VnInstance& vantile) const {
    const View& view = viewOf(vantile);
    if (!hasOtherRows(vantile)) return row_.find(*view.displayedRows());
    if (keys_.empty() || view.criteria || !vantile.table) return std::nullopt;

    if (index_ < view.rowCount() && hasSameKey(vantile, index_)) return index_;

    std::optional<long> found;
    for (long row = 0; row < view.rowCount(); row++) {
      if (hasSameKey(vantile, row) && std::exchange(found, row)) return std::nullopt;
    }
    return found;
  }

  bool hasKey() const { return hasKey_; }
  bool hasOtherRows(VnInstance& vantile) const { return viewOf(vantile).displayedRows()->idEpoch() != idEpoch_; }

  bool hasSameKey(VnInstance& vantile, long index) const {
    const View& view = viewOf(vantile);
    return (!isUnsaved_ || view.isNew(index)) && keysOf(vantile, view.cells(index)) == keys_;
  }

 private:
  void noteKey(const Rows& rows) {
    const VnInstance* const vantile = vantile_.get();
    const std::optional<Rows::Position> position = row_.locate(rows);
    if (!position || !hasColumnsOf(vantile, rows)) return;

    const Row& row = rows.row(position->index, position->buffer);
    isUnsaved_ = !isInDatabase(row);
    if (isUnsaved_ && !findsInsertedRows_) return;

    const std::vector<Cell> stored = storedCells(rows, row);
    keys_ = keysOf(*vantile, stored.data());
    hasKey_ = isKeySet(*vantile, stored.data());
  }

  const Tracked<VnInstance> vantile_;
  const TrackedRow row_;
  const long index_;
  const long idEpoch_;
  const bool findsInsertedRows_;

  // The row was in no database when its key was noted.
  bool isUnsaved_ = false;

  // Empty if the row cannot come back.
  std::vector<std::string> keys_{};
  bool hasKey_ = false;
};

IdentifiedRow::IdentifiedRow(VnInstance& vantile, long index, bool findsInsertedRows)
    : identity_(std::make_shared<Identity>(vantile, index, findsInsertedRows)) {
  viewOf(vantile).displayedRows()->addDiscardListener(identity_);
}

std::optional<long> IdentifiedRow::find(VnInstance& vantile) const { return identity_->find(vantile); }

bool IdentifiedRow::hasKey() const { return identity_->hasKey(); }

bool IdentifiedRow::isAt(VnInstance& vantile, long index) const {
  return (!hasOtherRows(vantile) || identity_->hasSameKey(vantile, index)) && find(vantile) == index;
}

bool IdentifiedRow::hasOtherRows(VnInstance& vantile) const { return identity_->hasOtherRows(vantile); }

// The keys are noted only when the rows are discarded for the first time.
class DisplayedRecords::Keys : public DiscardListener {
 public:
  explicit Keys(VnInstance& vantile) : vantile_(&vantile) {}

  void rowsDiscarding(const Rows& rows) override {
    const VnInstance* const vantile = vantile_.get();
    if (!keys_.empty() || !hasColumnsOf(vantile, rows)) return;

    for (long index = 0; index < rows.count(); index++) {
      if (const Row& row = rows.row(index); isInDatabase(row)) keys_.insert(keysOf(*vantile, storedCells(rows, row).data()));
    }
  }

  bool haveAllGone(VnInstance& vantile) const {
    const View& view = viewOf(vantile);
    if (keys_.empty() || view.criteria || !vantile.table) return false;

    for (long row = 0; row < view.rowCount(); row++) {
      if (keys_.contains(keysOf(vantile, view.cells(row)))) return false;
    }
    return true;
  }

 private:
  const Tracked<VnInstance> vantile_;
  std::set<std::vector<std::string>> keys_{};
};

DisplayedRecords::DisplayedRecords(VnInstance& vantile) : keys_(std::make_shared<Keys>(vantile)) {
  viewOf(vantile).displayedRows()->addDiscardListener(keys_);
}

bool DisplayedRecords::haveAllGone(VnInstance& vantile) const { return keys_->haveAllGone(vantile); }

}  // namespace vn
