#pragma once
// Keeps track of a session's transaction and of what has become of its changes. The server answers only how deeply transactions are nested,
// and each question costs a round trip, so the level is derived from the batches as long as their text decides it.

#include <memory>
#include <string>
#include <vector>

#include "platform/sqlserver/network/batchtext.h"
#include "platform/support/transactionoutcome.h"

namespace platform::sqlserver {

class Transactions {
 public:
  // Call these before a batch is sent, when its first result arrives, and when the server has run it to its end.
  void start(const BatchText& batch) { batch_ = batch; }
  void accept();
  void finish();

  // Call this after an error or a cancel, which may have ended the transaction.
  void doubt() { isInDoubt_ = hasFailed_ = true; }

  // Call this when the server has found no transaction that a COMMIT or ROLLBACK could end.
  void noteMissingTransaction();

  // True if the server has to be asked for the nesting level. Pass its answer to `setLevel`.
  bool isInDoubt() const { return isInDoubt_; }
  void setLevel(int level);

  // Call this when the connection is lost. What was not committed is not saved, but nobody knows whether a COMMIT on its way has arrived,
  // or a procedure has come to one.
  void loseConnection();

  // These are the answers of the functions of DbProcess.
  int level() const { return level_; }
  std::shared_ptr<const TransactionOutcome> outcome() const { return outcomes_.current(); }
  bool hasLostChanges() const { return hasLostChanges_; }

  // True while a batch runs that contains a COMMIT.
  bool isCommitting() const;

  // True while a batch runs that can commit the changes of the transaction, by itself or in a procedure.
  bool mayCommit() const { return isCommitting() || (level_ > 0 && batch_.callsProcedures); }

  // True while a batch runs that can handle the failure of a statement itself.
  bool catchesErrors() const { return batch_.catchesErrors; }

  // True while a batch runs that may change data.
  bool isChangingData() const { return !batch_.onlyReads && !batch_.isSingleStep; }

 private:
  void run(const TransactionStep& step);
  void begin(const std::string& name);
  void rollBack(const std::string& name);
  void end(TransactionOutcome outcome);

  int level_ = 0;
  std::string name_{};
  std::vector<std::string> savepoints_{};  // in lower case
  TransactionOutcomes outcomes_{};

  // The steps of the running batch that have not been taken into account.
  BatchText batch_{};

  bool isInDoubt_ = false;
  bool hasFailed_ = false;
  bool hasLostChanges_ = false;
};

}  // namespace platform::sqlserver
