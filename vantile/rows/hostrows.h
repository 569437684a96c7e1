#pragma once
// Values that do not come from people or databases: those of new rows, and rows that a program hands over.

#include <cstdint>
#include <optional>
#include <string>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"

namespace vn {

DbValue initialValue(const VnColumn& column);  // of a new row: what its `initial` says
std::optional<DbValue> parseValueLeniently(const std::string& text,
                                           VnColumnType type);  // nothing: no such date, or a column of another kind

struct HostRows {                                                                                 // lParam of message 1359
  enum ValueCode : std::uint8_t { text = 1, number, dateTime, date, time, int16, int32, count };  // whole32 and count: 32 bits
  struct Column {
    std::uint8_t unused[4];
    ValueCode code;
    std::uint8_t last;
  };
  enum Flag : std::uint32_t { arrangeAfterwards = 1u << 30, replaceExisting = 1u << 31 };
  std::uint32_t columnCount;
  std::int32_t rowCount;
  const void* const* const* rows;  // for each row a pointer to each value; null: null. Months count from 1
  const Column* columns;
  std::uint32_t flags;
};
int loadHostRows(VnInstance& vantile, const HostRows& given);  // 0; -10 a type, -11 the number of columns, -12 a text does not fit

}  // namespace vn
