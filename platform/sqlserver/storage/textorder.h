#pragma once
// Brings the indexes of older database files into the order of `compareTexts`. That order used to depend on the code page of whoever filled
// an index, so other users did not find their rows, or found wrong ones.

#include <string>

namespace platform::sqlserver {

// Rebuilds the indexes of a database, unless that has been done. If it is interrupted, nothing has changed. Any number of processes can
// have the database open, but programs from before this order are refused by it from then on. `attachableName` is that of `file`.
//
// A unique index over texts that the former orders took for different ones allows duplicates until the first call that finds none.
//
// Throws a ServerError if the file is empty, or if it can only be read and its indexes are in another order. Throws a SqliteFailure if it
// cannot be read.
void rebuildInTextOrder(const std::string& attachableName, const std::string& file);

}  // namespace platform::sqlserver
