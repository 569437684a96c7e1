#pragma once
// Runs SQL and passes its results on as lines of text.

#include <functional>
#include <string>

#include "hostapi/database/transaction.h"

namespace vm {

// Takes a line of tab-separated text. Returns false if it wants no more of them.
using LineReceiver = std::function<bool(const std::string& line)>;

// Runs the statements and passes on the names and the rows of each result set. Returns false if a statement fails.
bool queryLines(Transaction& database, const std::string& sql, const LineReceiver& passOn);

// Does the same, passes on what the statements print, and then commits. If a statement fails or a transaction that the batch has begun is
// still open, it rolls back and returns false with the reason in the transaction's message.
bool runBatch(Transaction& database, const std::string& sql, const LineReceiver& passOn);

}  // namespace vm
