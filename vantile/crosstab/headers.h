#pragma once
// What the columns of a crosstab's table stand for. The table begins with one column for each row expression. Then, for each key, comes one
// column for each value expression. A key is one combination of values of the column expressions, such as the year 2024 and its first
// quarter. Each column expression makes one level of headers; level 0 is the outermost.

#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/table.h"

namespace vn::crosstab {

// One text for each level. No text contains a tab.
using Headers = std::vector<std::string>;

// The values from which headers are made, as texts. Null has none, which tells it apart from the empty text.
using KeyValues = std::vector<std::optional<std::string>>;

// How several headers become the one text by which a crosstab function names them.
enum class Joining { runTogether, withTabs };

struct ColumnKey {
  // The headers as a definition stores them. Dates and times are in the notation for programs, so that they mean the same to every user.
  Headers headers{};

  // The same headers with dates and times in the user's notation, as expressions convert them to texts.
  Headers userHeaders{};

  // The headers as they are displayed. A moment at midnight is displayed as its day.
  Headers captions{};

  // The expressions with which headings display the captions to users with other settings. They are empty where all users read the same.
  Headers captionExpressions{};

  // The number of outer levels whose header ends with this key, so that their subtotals follow it.
  int closedLevels = 0;

  Joining joining = Joining::runTogether;

  // Different keys have different values, even if their headers read the same. There are none if the key stands for no rows.
  KeyValues values{};

  bool isNull(std::size_t level) const { return level < values.size() && !values[level]; }
};

// Returns the values that the headers of one level stand for. A header that is no value of the type, such as that of null, has none.
std::vector<std::optional<DbValue>> valuesOfHeaders(std::vector<std::string> headersOfLevel, VnColumnType type);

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

  // The same with dates and times in the user's notation.
  std::vector<Headers> userHeadersOfKeys{};

  // The type of the values on each level.
  std::vector<VnValueType> levelTypes{};

  // For each level, the values that the headers of all keys stand for. A header that is no value of its type has none.
  std::vector<std::vector<std::optional<DbValue>>> valuesOfLevels{};

  // Returns the number of the column that holds the first value of a key.
  int firstColumnOf(std::size_t key) const { return rowColumnCount + int(key) * valueCount + 1; }

  // Returns the index of the key whose value a column holds.
  std::size_t keyOfColumn(int column) const { return std::size_t(column - rowColumnCount - 1) / std::size_t(valueCount); }

  // Returns null for a column that holds no value.
  const Headers* headersOf(int column) const;

  // Returns whether both are value columns whose headers are equal down to `level`.
  bool standUnderOneHeader(int column, int otherColumn, std::size_t level) const;

  bool isAmbiguous(const CrosstabValue& value) const override;
  bool columnHolds(const CrosstabValue& value, int column) const override;

 private:
  struct KeysUnderHeader {
    // One element for each key.
    std::vector<bool> areUnder{};

    // How many different headers these keys have. They can read the same when they are run together.
    std::size_t headerCount = 0;
  };

  // Returns null if `value` names no header.
  const KeysUnderHeader* keysUnderHeaderOf(const CrosstabValue& value) const;

  // Returns which keys stand under a header, which is a text as `subtotalHeader` returns it. Numbers and dates may be in the user's
  // notation, or written as in a definition, which is the same under all settings.
  KeysUnderHeader findKeysUnder(std::size_t level, std::string_view header) const;
  KeysUnderHeader findKeys(std::size_t level, const auto& isUnder) const;
  bool hasValuesOf(std::size_t key, std::size_t level, std::span<const std::string_view> written) const;

  // Returns whether the text consists of the key's headers from `firstLevel` to `lastLevel`, each in either notation.
  bool areRunTogether(std::string_view text, std::size_t key, std::size_t firstLevel, std::size_t lastLevel) const;

  // What has been found: each row of the crosstab asks again.
  mutable std::map<std::pair<std::size_t, std::string>, KeysUnderHeader> keysUnderHeaders_;
};

// Returns the "crosstabdata" lines in which a definition stores its keys. Line 0 has the innermost header of each value column. Each later
// line describes the next outer level, with fields such as "2024 4": a header and the number of columns that it covers.
std::vector<std::string> writeDataLines(std::span<const ColumnKey> keys, int valueCount);

// Returns the headers of each key, or nullopt if there are no lines or they do not describe that many keys.
std::optional<std::vector<Headers>> readDataLines(std::span<const std::string> lines, int keyCount, int valueCount);

// The lines of a design (record/crosstabdata.h) begin with its own key, whose headers are placeholders. This returns the headers of the
// other keys, or nothing if the lines are damaged.
std::vector<Headers> readLinesOfDesign(std::span<const std::string> lines, int valueCount);

// Returns keys with these headers that stand for no rows.
std::vector<ColumnKey> keysWithHeaders(std::span<const Headers> headersOfKeys);

}  // namespace vn::crosstab
