#pragma once
// Knows what the database still has of an update that fails, and undoes it.
//
// On the Vantile's own connection an update is one transaction. On a lent connection it is a part of the application's transaction, and
// returns to a savepoint if it fails. Without a transaction each row is final at once, unless it is deleted and inserted because its key
// has changed.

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

  // The Vantile may be destroyed while a row is being sent. What has been sent of it stays, but not the DELETE of a row that has not been
  // inserted again.
  ~UpdateTransaction();

  // ---- The update as a whole. Functions with a result return false after a database error. ----

  // On a lent connection, whose transaction belongs to the application, these only end what beginReinsertions has begun.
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

  // ---- The row that is being sent ----

  // Call this before a row is deleted that will be inserted under its new key. Unless a transaction is open, this begins one for the rest
  // of the update, because all these rows are deleted before the first of them is inserted.
  bool beginReinsertions();

  // Begins a transaction for the row if it needs one.
  bool beginRow();

  // Begins the transaction that the call of a procedure would begin. The procedure may end it.
  void beginProcedureCall();

  // End that transaction, if there is one. The failure of the row stays the outcome of the last call.
  bool commitRow();
  void undoRow();

  // Call this when the row has succeeded.
  void noteSentRow();

 private:
  VnInstance& vantile_;
  const DatabaseHandle database_;

  // What the lent transaction returns to if the update fails.
  std::optional<Transaction::Savepoint> savepoint_;

  // The outcome of what has been sent so far. It is null if nothing was sent or each statement is final at once.
  std::shared_ptr<const platform::TransactionOutcome> outcome_;

  // The outcome of what the application had done before the first statement.
  std::shared_ptr<const platform::TransactionOutcome> earlierOutcome_;

  // Whether a row has been sent without a transaction.
  bool hasFinalRows_ = false;

  // Whether beginReinsertions has begun a transaction that is still open.
  bool hasReinsertions_ = false;

  // Whether the row that is being sent has a transaction of its own, and whether that was rolled back.
  bool hasRowTransaction_ = false;
  bool isRowUndone_ = false;
};

}  // namespace vn
