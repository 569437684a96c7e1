#pragma once
// What the columns of a crosstab's table stand for. The table begins with one column for each row expression. Then, for each key, comes one
// column for each value expression. A key is one combination of values of the column expressions, such as the year 2024 and its first
// quarter. Each column expression makes one level of headers; level 0 is the outermost.

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "vantile/expr/evaluation.h"

namespace vn::crosstab {

// One text for each level. No text contains a tab.
using Headers = std::vector<std::string>;

// How several headers become the one text by which a crosstab function names them.
enum class Joining { runTogether, withTabs };

struct ColumnKey {
  Headers headers{};

  // The number of outer levels whose header ends with this key, so that their subtotals follow it.
  int closedLevels = 0;

  Joining joining = Joining::runTogether;
};

// Returns the text by which a crosstab function such as crosstabsum(1, 2, "2024") finds the columns under a header of `level`. With three
// levels or more it is made of all headers down to that level.
std::string subtotalHeader(const Headers& headers, std::size_t level, Joining joining);

// Returns `withTabs` if different headers would read the same when they are run together, as 1, 11 and 11, 1 do.
Joining joiningFor(std::span<const ColumnKey> keys);

// A crosstab keeps this in its state once it has been computed.
struct TableShape : CrosstabInfo {
  int rowColumnCount = 0;
  int valueCount = 1;
  std::vector<Headers> headersOfKeys{};

  // Returns the number of the column that holds the first value of a key.
  int firstColumnOf(std::size_t key) const { return rowColumnCount + int(key) * valueCount + 1; }

  // Returns null for a column that holds no value.
  const Headers* headersOf(int column) const;

  // Returns whether both are value columns whose headers are equal down to `level`.
  bool standUnderOneHeader(int column, int otherColumn, std::size_t level) const;

  bool columnHolds(const CrosstabValue& value, int column) const override;
};

// Returns the "crosstabdata" lines in which a definition stores its keys. Line 0 has the innermost header of each value column. Each later
// line describes the next outer level, with fields such as "2024 4": a header and the number of columns that it covers.
std::vector<std::string> writeDataLines(std::span<const ColumnKey> keys, int valueCount);

// Returns the headers of each key, or nullopt if there are no lines or they do not describe that many keys.
std::optional<std::vector<Headers>> readDataLines(std::span<const std::string> lines, int keyCount, int valueCount);

}  // namespace vn::crosstab
