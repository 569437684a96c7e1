#include "platform/sqlserver/network/transactions.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

using Kind = TransactionStep::Kind;

bool hasStep(const BatchText& batch, Kind kind) { return std::ranges::count(batch.steps, kind, &TransactionStep::kind) > 0; }
bool endsTransaction(const BatchText& batch) { return hasStep(batch, Kind::commit) || hasStep(batch, Kind::rollback); }

}  // namespace

// The rows of the batch may stay pending for long, and what is changed meanwhile belongs to the transaction that it has begun.
void Transactions::accept() {
  if (batch_.runsInOrder && !endsTransaction(batch_)) finish();
}

void Transactions::finish() {
  if (!batch_.runsInOrder && !batch_.steps.empty()) isInDoubt_ = true;
  if (isInDoubt_) return;

  for (const TransactionStep& step : std::exchange(batch_.steps, {})) run(step);
}

void Transactions::setLevel(int level) {
  const BatchText batch = std::exchange(batch_, {});
  const bool hasFailed = std::exchange(hasFailed_, false);
  isInDoubt_ = false;
  if (level > 0 && level_ == 0) begin("");
  if (level == 0 && level_ > 0) {
    // A COMMIT that fails ends in a rollback. If the batch had other statements, the failure may have come after the COMMIT. A procedure
    // can do either, so its changes must not be taken for saved.
    const bool mayHaveCommitted = batch.callsProcedures || (hasStep(batch, Kind::commit) && !(hasFailed && batch.isSingleStep));
    const bool hasAskedForEnd = endsTransaction(batch) && !batch.isSingleStep;
    hasLostChanges_ = hasFailed && !hasAskedForEnd;
    end(mayHaveCommitted ? TransactionOutcome::unknown : TransactionOutcome::rolledBack);
  }
  level_ = level;
}

// A trigger can roll the transaction back without an error. Only the COMMIT then shows that the changes are lost.
void Transactions::noteMissingTransaction() {
  if (level_ == 0 || !batch_.isSingleStep) return;
  hasLostChanges_ = true;
  end(TransactionOutcome::rolledBack);
}

void Transactions::loseConnection() {
  const bool mayHaveCommitted = mayCommit();
  isInDoubt_ = hasFailed_ = false;
  if (level_ == 0) return;
  hasLostChanges_ = true;
  end(mayHaveCommitted ? TransactionOutcome::unknown : TransactionOutcome::rolledBack);
}

bool Transactions::isCommitting() const { return hasStep(batch_, Kind::commit); }

void Transactions::run(const TransactionStep& step) {
  if (step.kind == Kind::begin) begin(step.name);
  if (level_ == 0) return;

  if (step.kind == Kind::commit && --level_ == 0) end(TransactionOutcome::committed);
  if (step.kind == Kind::rollback) rollBack(step.name);
  if (step.kind == Kind::save) {
    savepoints_.push_back(toLowerCase(step.name));
    outcomes_.add();
  }
}

void Transactions::begin(const std::string& name) {
  if (level_++ > 0) return;
  name_ = name;
  hasLostChanges_ = false;
  outcomes_.add();
}

void Transactions::rollBack(const std::string& name) {
  const auto latestFirst = std::views::reverse(savepoints_);
  const auto savepoint = std::ranges::find(latestFirst, toLowerCase(name));
  if (savepoint == latestFirst.end()) return end(TransactionOutcome::rolledBack);

  // The savepoint itself stays, and those behind it are gone.
  savepoints_.erase(savepoint.base(), savepoints_.end());
  outcomes_.settle(savepoints_.size(), TransactionOutcome::rolledBack);
  outcomes_.add();
}

void Transactions::end(TransactionOutcome outcome) {
  outcomes_.settle(0, outcome);
  savepoints_.clear();
  level_ = 0;
}

}  // namespace platform::sqlserver
