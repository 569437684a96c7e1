#pragma once
// Loads rows that a host runtime has in memory as arrays of typed values. This is the message VNM_LOADROWS.

#include <cstdint>

#include "vantile/record/instance.h"

namespace vn {

// The record that the message's lParam points to. Hosts rely on its layout.
struct HostRows {
  // How the values of one column are represented.
  enum ValueCode : std::uint8_t {
    // A C string, which is converted to the column's type.
    text = 1,
    // A double.
    number = 2,
    // These three are a VnDateTime whose month counts from 1.
    dateTime = 3,
    date = 4,
    time = 5,
    int16 = 6,
    int32 = 7,
    int32Alias = 8
  };

  struct Column {
    std::uint8_t reservedBefore[4];
    ValueCode code;
    std::uint8_t reservedAfter;
  };

  enum Flag : std::uint32_t {
    // The rows are sorted, filtered and displayed after loading. A host that loads in batches sets this on the last one.
    arrangeAfterwards = 1u << 30,
    replaceExisting = 1u << 31
  };

  std::uint32_t columnCount;
  std::int32_t rowCount;
  // rows[r][c] points to the value of column c + 1 in row r, or is null for a null value.
  const void* const* const* rows;
  const Column* columns;
  std::uint32_t flags;
};

enum LoadRowsResult {
  rowsLoaded = 0,
  // The value code of a column does not suit its type.
  loadedTypeMismatch = -10,
  // This is also the result for a crosstab, whose columns and rows are computed.
  loadedColumnCountMismatch = -11,
  // A text or a VnDateTime is not a valid date or time. The rows before it have been loaded.
  loadedTextInvalid = -12
};

// Appends the rows to the primary buffer as if they had been retrieved.
LoadRowsResult loadHostRows(VnInstance& vantile, const HostRows& source);

}  // namespace vn
