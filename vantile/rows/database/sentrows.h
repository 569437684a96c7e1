#pragma once
// What the database has of the rows that an update has sent, as long as the changes are not final. Until then the rows keep their original
// values, so that after a rollback the next update sends the same statements again.
//
// Once the changes are final, each of the rows is compared with what the database has, and counts as unmodified only if both are equal. It
// does not matter when or how it has changed: the owner, or the server of a document, can edit, delete, restore or reselect it at any time.

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/support/transactionoutcome.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

class SentRows {
 public:
  // `target` names what the update writes to.
  SentRows(std::shared_ptr<Rows> rows, const VnTable& table, std::string target);

  // Copies the values that the next INSERT or UPDATE sends.
  void prepare(const Row& row) { prepared_ = {.saved = addCopy(row), .sent = values_.count() - 1}; }

  // Says whether the statement inserts the row without naming all columns, so that nobody knows the others until the row is read again.
  void setHasUnsentNulls(bool on) { values_.setFlag(prepared_.saved, Row::hasUnsentNulls, on); }

  // Returns the values that were prepared last.
  const Row& prepared() const { return values_.row(prepared_.saved); }

  // Completes them with a value that the row gets too.
  void setPrepared(int column, const Cell& value) { values_.set(prepared_.saved, column, value); }

  // Replaces one of them by what the database has instead. The row gets it when the changes are final, unless the item has been changed
  // since.
  void correctPrepared(int column, const Cell& value) { correct(prepared_, column, value); }

  // Call this when the database has stored the prepared values as those of the row.
  void confirm(RowId row) { states_[row] = prepared_; }

  // Call this when the database has deleted the row.
  void confirmDeletion(RowId row) { states_[row] = {deletedRow, deletedRow}; }

  // Call this when the row has got its values from the database. Returns false, and does nothing, if the row has not been sent.
  bool noteReselected(const Row& row);

  // Call this at the end of the update with the outcome of its transaction. Null means that the changes are final.
  void setOutcome(std::shared_ptr<const platform::TransactionOutcome> outcome) { outcome_ = std::move(outcome); }

  bool isFinal() const { return !outcome_ || *outcome_ == platform::TransactionOutcome::committed; }
  bool isOpen() const { return outcome_ && *outcome_ == platform::TransactionOutcome::open; }

  // Returns true also if nobody knows whether the changes were saved, so that the next update sends them again.
  bool isRolledBack() const { return outcome_ && !isFinal() && !isOpen(); }

  const std::string& target() const { return target_; }

  // The update before this one, if its changes had not been accepted, or null. It counts again if this one is rolled back.
  const std::shared_ptr<SentRows>& previous() const { return previous_; }
  void setPrevious(std::shared_ptr<SentRows> previous) { previous_ = std::move(previous); }

  // Removes the flag Row::sent from the rows, unless the update before this one has sent them too. Call this after a rollback.
  void removeMarks();

  // Returns the values that the database has, or null if the row has not been sent or was deleted.
  const Row* find(const Row& row) const;

  // Returns whether these are still the rows that were sent, and not those of a later retrieve.
  bool describes(const std::shared_ptr<Rows>& rows) const { return rows == rows_ && rows->idEpoch() == idEpoch_; }

  struct CorrectedItem {
    TrackedRow row;
    int column;
  };

  // Call this when the changes are final. Rows that differ from the database stay modified, and what it has becomes their original values.
  // Returns the items that have got a value from the database.
  std::vector<CorrectedItem> acceptChanges(const VnTable& table);

 private:
  static constexpr long deletedRow = -1;

  // What the database has of a row, and what was sent. Both are indexes of `values_`, and differ only if the database has stored other
  // values.
  struct State {
    long saved = 0;
    long sent = 0;
  };

  // Returns an index of `values_`.
  long addCopy(const Row& row);

  void correct(State& state, int column, const Cell& value);

  // `saved` is `deletedRow` if the database has deleted the row. Returns nullopt if the row has not been sent.
  std::optional<State> stateOf(const Row& row) const;

  void restoreRemovedInsertions();
  void acceptDeletions(const VnTable& table);
  void compareWithDatabase(const Rows::Position& position, const State& state, const VnTable& table);
  void markAsNew(const Rows::Position& position);

  const std::shared_ptr<Rows> rows_;
  const long idEpoch_;
  const std::string target_;
  Rows values_;
  State prepared_;
  std::unordered_map<RowId, State> states_;
  std::vector<CorrectedItem> correctedItems_;
  std::shared_ptr<const platform::TransactionOutcome> outcome_;
  std::shared_ptr<SentRows> previous_;
};

// The rows of the update that is running, or of the last one that has not been rolled back, or null if its changes have been accepted. The
// rows of those that have been rolled back do not count as sent any more.
std::shared_ptr<SentRows>& uncommittedRowsOf(VnInstance& vantile);

// Call this before the rows are discarded. Nobody has to accept changes any more that are final by then.
void forgetCommittedUpdate(VnInstance& vantile);

}  // namespace vn
