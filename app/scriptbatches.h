#pragma once
// Divides a script of SQL into batches.

#include <string>
#include <vector>

namespace app {

struct SqlBatch {
  std::string text{};

  // The number of its first line in the script, counted from 1.
  long line = 0;
};

// Returns the batches of a script in UTF-8. A line "go" outside a quoted text or a comment ends each of them. Throws Failure if such a line
// has more than this word, as "go;" does, because the batch would go on behind it.
std::vector<SqlBatch> splitIntoBatches(const std::string& script);

}  // namespace app
