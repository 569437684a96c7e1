#pragma once
// The bytes in which one Vantile sends its changed rows to another, also in another process or on another machine. All numbers are
// big-endian, and a text is its size with the terminating zero, followed by those bytes.
//
//   blob     "Korquill ChangeBlob", a version, the column types, the change sources, and the sections "DATA", "DELETE" and "FILTER"
//   section  its name, the number of rows, the rows
//   row      status, id, id in its source, change count, source; then a marker if the row has been sent to the database, else its cells
//   cell     a tag and the value unless it is null, then a tag and the original value if there is one
//
// Timestamps have no cell. A document is its size and its bytes; its original value is null if it has been changed, and missing otherwise.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "include/kqvne80.h"
#include "vantile/record/table.h"
#include "vantile/rows/store/rows.h"

namespace vn {

struct ChangedRow {
  Rows::State state{};

  // Element 0 is column 1. Both lists are empty if the row has the flag Row::sent. An item without an original value is unchanged.
  std::vector<Cell> values{};
  std::vector<std::optional<Cell>> originals{};
};

// Long texts in the cells point into the rows or the bytes from which the set was made.
struct ChangeSet {
  ChangeSources sources{};

  // Indexed by Rows::Buffer.
  std::array<std::vector<ChangedRow>, 3> sections{};
};

// Returns nullopt if a value does not fit the encoding of its column, such as a fraction that a retrieve has left in a long column.
std::optional<std::string> writeChangeBlob(const ChangeSet& changes, std::span<const VnColumn> columns);

// Reads the whole blob, in any of its three versions, for a table with these columns. A failure is a VnChangesResult.
std::variant<ChangeSet, int> readChangeBlob(std::string_view bytes, std::span<const VnColumn> columns);

// Returns a blob that holds only the change sources.
std::string writeStateStatusBlob(const ChangeSources& sources);

// Returns whether the values of one column type can be stored in a column of the other without conversion.
bool areTypesInterchangeable(VnValueType a, VnValueType b);

}  // namespace vn
