#pragma once
// The order of the texts in indexes is that of `compareTexts`. In older database files it depended on the code page of whoever had filled
// an index, so other users would not find their rows.

#include <string>

namespace platform::sqlserver {

// Rebuilds the indexes of an older database, once. `attachableName` is that of `file`. A file that can only be read stays as it is. A
// unique index over texts that are equal now does so too, until a call finds them changed.
//
// Throws a ServerError if the file is empty or no database of this server, and a SqliteFailure if it cannot be read or written.
void sortIndexesAgain(const std::string& attachableName, const std::string& file);

}  // namespace platform::sqlserver
