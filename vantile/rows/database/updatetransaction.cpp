#include "vantile/rows/database/updatetransaction.h"

#include <utility>

#include "hostapi/database/dbcodes.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"

namespace vn {

UpdateTransaction::UpdateTransaction(VnInstance& vantile, DatabaseHandle database) : vantile_(vantile), database_(std::move(database)) {}

bool UpdateTransaction::begin() { return !database_.isOwned() || database_->begin(); }

bool UpdateTransaction::commit() { return !database_.isOwned() || database_->commit(); }

void UpdateTransaction::startSending(bool hasStatements) {
  if (hasStatements && !database_.isOwned()) savepoint_ = callForeign(vantile_, [&] { return database_->setSavepoint(); });
  earlierOutcome_ = database_->outcome();
}

void UpdateTransaction::rollBack() {
  database_->cancel();
  if (database_.isOwned()) database_->rollback();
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

// A procedure may have committed the transaction.
bool UpdateTransaction::hasStoredChanges(bool hasSentRows) const {
  using enum platform::TransactionOutcome;
  return outcome_ ? *outcome_ == committed || *outcome_ == unknown : hasSentRows;
}

void UpdateTransaction::beginProcedureCall() {
  if (database_->begin()) outcome_ = database_->outcome();
}

void UpdateTransaction::noteSentRow() { outcome_ = database_->outcome(); }

}  // namespace vn
