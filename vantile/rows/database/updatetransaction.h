#pragma once
// Knows what the database still has of an update that fails, and undoes it.
//
// On the Vantile's own connection an update is one transaction. On a lent connection it is a part of the application's transaction, and
// returns to a savepoint if it fails.

#include <memory>
#include <optional>

#include "platform/support/transactionoutcome.h"
#include "vantile/record/instance.h"
#include "vantile/rows/database/connection.h"

namespace vn {

class UpdateTransaction {
 public:
  UpdateTransaction(VnInstance& vantile, DatabaseHandle database);
  UpdateTransaction(const UpdateTransaction&) = delete;

  // These return false after a database error. They do nothing on a lent connection, whose transaction belongs to the application.
  bool begin();
  bool commit();

  // Call this before the owner previews the first statement. `hasStatements` is false if there is none.
  void startSending(bool hasStatements);

  // Ends the failed statement and undoes what has been sent.
  void rollBack();

  // Returns false, and makes the database fail, if the owner has ended the transaction while it looked at a statement. What had been sent
  // before must not count as saved then.
  bool checkNothingWasRolledBack();

  // Returns whether the database keeps changes of this update, or may do so, although it has failed. `hasSentRows` says whether any row had
  // succeeded. Call this before rollBack.
  bool hasStoredChanges(bool hasSentRows) const;

  // Begins the transaction that the call of a procedure would begin. The procedure may end it.
  void beginProcedureCall();

  // Call this when a row has succeeded.
  void noteSentRow();

 private:
  VnInstance& vantile_;
  const DatabaseHandle database_;

  // What the lent transaction returns to if the update fails.
  std::optional<Transaction::Savepoint> savepoint_;

  // The outcome of what has been sent so far. It is null if nothing was sent or a procedure has committed it.
  std::shared_ptr<const platform::TransactionOutcome> outcome_;

  // The outcome of what the application had done before the first statement.
  std::shared_ptr<const platform::TransactionOutcome> earlierOutcome_;
};

}  // namespace vn
