#pragma once
// Runs SQL as a program for scripts does, and passes its results on as text.

#include <functional>
#include <string>
#include <utility>

#include "hostapi/database/transaction.h"

namespace vm {

// Takes a line of tab-separated text. Returns false if it wants no more of them.
using LineReceiver = std::function<bool(const std::string& line)>;

// Runs the statements and passes on the names and the rows of each result set. Returns false if a statement fails.
bool queryLines(Transaction& database, const std::string& sql, const LineReceiver& passOn);

// A script in which each batch is committed if it succeeds and rolled back if it fails. But from the BEGIN TRANSACTION of a batch on, the
// script itself decides what is committed, as it does on any server. Printed texts are lines of the output.
class SqlScript {
 public:
  SqlScript(Transaction& database, LineReceiver passOn) : database_(database), passOn_(std::move(passOn)) {}

  // Runs the batches of `script`, which lines "go" end. Each of these functions returns false, with the reason in the transaction's
  // message, if a statement fails or a transaction of the script is left open. What has not been committed is then rolled back.
  bool run(const std::string& script);
  bool runSingleBatch(const std::string& batch);

 private:
  bool runBatch(const std::string& batch);
  bool setXactAbort(bool on);
  bool printLines(const std::string& batch);
  bool endsTransaction();
  bool giveUp();
  bool failAtLine(long line);

  Transaction& database_;
  LineReceiver passOn_;

  // Whether the script has begun a transaction that it has not yet ended, and the first line of the batch that has begun it.
  bool isInTransaction_ = false;
  long transactionLine_ = 0;

  // Whether the script contains SET XACT_ABORT, and whether this object has switched that option on.
  bool setsXactAbort_ = false;
  bool isXactAbortOn_ = false;
};

}  // namespace vm
