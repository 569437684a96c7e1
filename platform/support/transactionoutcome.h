#pragma once
// What has become of the changes made in a database transaction. Whoever needs to know it later keeps a pointer to the outcome.

#include <cstddef>
#include <memory>
#include <vector>

namespace platform {

// `unknown` is left behind by a connection that was lost during a COMMIT or a procedure, which may contain one.
enum class TransactionOutcome { open, committed, rolledBack, unknown };

// The outcomes of one transaction. The first belongs to the changes before all savepoints, and each of the others to those after one
// savepoint.
class TransactionOutcomes {
 public:
  // Call this when a transaction begins, and whenever it comes to a savepoint or returns to one.
  void add() { outcomes_.push_back(std::make_shared<TransactionOutcome>(TransactionOutcome::open)); }

  // Sets the outcomes from this index on, and removes them.
  void settle(std::size_t first, TransactionOutcome outcome) {
    for (std::size_t i = first; i < outcomes_.size(); i++) *outcomes_[i] = outcome;
    outcomes_.resize(first);
  }

  // Returns the outcome of the changes that are made now, or null outside a transaction.
  std::shared_ptr<const TransactionOutcome> current() const { return outcomes_.empty() ? nullptr : outcomes_.back(); }

 private:
  std::vector<std::shared_ptr<TransactionOutcome>> outcomes_{};
};

}  // namespace platform
