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

#include "platform/support/transactionoutcome.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class SentRows {
 public:
  // `target` names what the update writes to.
  SentRows(std::shared_ptr<Rows> rows, const VnTable& table, std::string target);

  // Copies the values that the next INSERT or UPDATE sends.
  void prepare(const Row& row) { prepared_ = addCopy(row); }

  // Call this if the statement is an INSERT that names only the columns with values.
  void noteUnsentNulls() { values_.setFlag(prepared_, Row::hasUnsentNulls, true); }

  // Returns the values that were prepared last.
  const Row& prepared() const { return values_.row(prepared_); }

  // Completes them with a value that the database has generated.
  void setPrepared(int column, const Cell& value) { values_.set(prepared_, column, value); }

  // Call this when the database has stored the prepared values as those of the row.
  void confirm(RowId row) { states_[row] = prepared_; }

  // Call this when the database has deleted the row.
  void confirmDeletion(RowId row) { states_[row] = deletedRow; }

  // Call this when the row has got its values from the database. Returns false, and does nothing, if the row has not been sent.
  bool noteReselected(const Row& row);

  // Call this at the end of the update with the outcome of its transaction. Null means that the changes are final.
  void setOutcome(std::shared_ptr<const platform::TransactionOutcome> outcome) { outcome_ = std::move(outcome); }

  bool isFinal() const { return !outcome_ || *outcome_ == platform::TransactionOutcome::committed; }
  bool isOpen() const { return outcome_ && *outcome_ == platform::TransactionOutcome::open; }
  bool isRolledBack() const { return outcome_ && *outcome_ == platform::TransactionOutcome::rolledBack; }

  const std::string& target() const { return target_; }

  // The update before this one, if its changes had not been accepted, or null. It counts again if this one is rolled back.
  const std::shared_ptr<SentRows>& previous() const { return previous_; }
  void setPrevious(std::shared_ptr<SentRows> previous) { previous_ = std::move(previous); }

  // Returns the values that the database has, or null if the row has not been sent or was deleted.
  const Row* find(const Row& row) const;

  // Returns whether these are still the rows that were sent, and not those of a later retrieve.
  bool describes(const std::shared_ptr<Rows>& rows) const { return rows == rows_ && rows->idEpoch() == idEpoch_; }

  // Call this when the changes are final. Rows that differ from the database stay modified, and what it has becomes their original values.
  void acceptChanges(const VnTable& table);

 private:
  static constexpr long deletedRow = -1;

  // Returns an index of `values_`.
  long addCopy(const Row& row);

  // Returns an index of `values_`, or `deletedRow`, or nullopt if the row has not been sent.
  std::optional<long> stateOf(const Row& row) const;

  void restoreRemovedInsertions();
  void acceptDeletions(const VnTable& table);
  void compareWithDatabase(const Rows::Position& position, const Row& saved, const VnTable& table);
  void markAsNew(const Rows::Position& position);

  const std::shared_ptr<Rows> rows_;
  const long idEpoch_;
  const std::string target_;
  Rows values_;
  long prepared_ = 0;
  std::unordered_map<RowId, long> states_;
  std::shared_ptr<const platform::TransactionOutcome> outcome_;
  std::shared_ptr<SentRows> previous_;
};

// The rows of the update that is running, or of the last one that has not been rolled back, or null if its changes have been accepted.
std::shared_ptr<SentRows>& uncommittedRowsOf(VnInstance& vantile);

}  // namespace vn
