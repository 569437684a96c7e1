#include "vantile/rows/database/updatetransaction.h"

#include <string>
#include <utility>

#include "hostapi/database/dbcodes.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"

namespace vn {

UpdateTransaction::UpdateTransaction(VnInstance& vantile, DatabaseHandle database) : vantile_(vantile), database_(std::move(database)) {}

UpdateTransaction::~UpdateTransaction() {
  commitRow();
  if (hasReinsertions_) database_->rollback();
}

bool UpdateTransaction::begin() { return !database_.isOwned() || database_->begin(); }

bool UpdateTransaction::commit() {
  if (!database_.isOwned() && !hasReinsertions_) return true;
  if (!database_->commit()) return false;
  hasReinsertions_ = false;
  return true;
}

void UpdateTransaction::startSending(bool hasStatements) {
  if (hasStatements && !database_.isOwned()) savepoint_ = callForeign(vantile_, [&] { return database_->setSavepoint(); });
  earlierOutcome_ = database_->outcome();
}

void UpdateTransaction::rollBack() {
  database_->cancel();
  if (database_.isOwned() || std::exchange(hasReinsertions_, false)) database_->rollback();
  if (savepoint_) callForeign(vantile_, [&] { database_->rollbackTo(*savepoint_); });
}

bool UpdateTransaction::checkNothingWasRolledBack() {
  const auto isRolledBack = [](const std::shared_ptr<const platform::TransactionOutcome>& outcome) {
    return outcome && *outcome == platform::TransactionOutcome::rolledBack;
  };
  if (!isRolledBack(outcome_) && !isRolledBack(earlierOutcome_)) return true;
  database_->fail(dbFailed, message(Message::rolledBackDuringUpdate));
  return false;
}

// Without a transaction the database keeps each change that succeeds, even if the connection is lost before the answer. A procedure may
// have committed the transaction.
bool UpdateTransaction::hasStoredChanges(bool hasSentRows) const {
  using enum platform::TransactionOutcome;
  if (outcome_) return hasFinalRows_ || *outcome_ == committed || *outcome_ == unknown;
  const bool isInDoubt = !isRowUndone_ && database_->isInAutoCommit() && database_->returnCode() == dbConnectionLost;
  return isInDoubt || hasSentRows;
}

bool UpdateTransaction::beginReinsertions() {
  if (!database_->beginUnlessAutoCommit()) return false;
  if (database_->outcome()) return true;
  hasReinsertions_ = database_->begin();
  outcome_ = database_->outcome();
  return hasReinsertions_;
}

// Without a transaction, a statement that meets several rows could not be undone. Another user could also change the row before its new
// timestamp has been read, and the next update would take that change for its own.
bool UpdateTransaction::beginRow() {
  if (!database_->beginUnlessAutoCommit() || database_->outcome()) return true;
  hasRowTransaction_ = database_->begin();
  return hasRowTransaction_;
}

void UpdateTransaction::beginProcedureCall() {
  if (database_->beginUnlessAutoCommit()) outcome_ = database_->outcome();
}

void UpdateTransaction::noteSentRow() {
  outcome_ = database_->outcome();
  if (!outcome_ && database_->isInAutoCommit()) hasFinalRows_ = true;
}

bool UpdateTransaction::commitRow() { return !std::exchange(hasRowTransaction_, false) || database_->commit(); }

void UpdateTransaction::undoRow() {
  if (!std::exchange(hasRowTransaction_, false)) return;

  const int code = database_->returnCode();
  std::string text = database_->message();
  database_->cancel();
  database_->rollback();
  database_->fail(code, std::move(text));
  isRowUndone_ = true;
}

}  // namespace vn
