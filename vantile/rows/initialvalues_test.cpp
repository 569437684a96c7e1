#include "vantile/rows/initialvalues.h"

#include <gtest/gtest.h>

#include <string>

#include "vantile/rows/store/row.h"

namespace vn {
namespace {

TEST(InitialValue, IsReadLenientlyForColumnType) {
  const struct {
    VnColumnType type;
    const char* initial;
    DbValue value;
  } cases[] = {
      {{VnValueType::character, 3}, "SPACES", std::string("   ")},
      {{VnValueType::character, 3}, "empty", std::string()},
      {{VnValueType::character, 9}, "today", {}},
      {{VnValueType::number}, "2.5 kg", 2.5},
      {{VnValueType::number}, "inf", 0.0},
      {{VnValueType::real}, "0.1", 0.1},
      {{VnValueType::long_}, "-1e12", -2147483648.0},
      {{VnValueType::ulong}, "-7", 0.0},
      {{VnValueType::decimal, 2}, "1e30", {}},
      {{VnValueType::date}, "2/30/2024", {}},
      {{VnValueType::timestamp}, "0x01", {}},
  };
  for (const auto& [type, initial, value] : cases) {
    VnColumn column;
    column.type = type;
    column.initial = initial;
    const DbValue actual = initialValue(column);
    EXPECT_TRUE(cellsEqual(cellOf(actual), cellOf(value), type.type)) << initial;
  }
}

}  // namespace
}  // namespace vn
