#include "vantile/rows/initialvalues.h"

#include <gtest/gtest.h>

#include "hostapi/testing/userlocale.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/store/row.h"

namespace vn {
namespace {

TEST(InitialValue, IsReadAsFarAsItIsAValueOfTheColumn) {
  const struct {
    VnColumnType type;
    const char* initial;
    DbValue value;
  } cases[] = {
      {{VnValueType::character, 3}, "SPACES", std::string("   ")},
      {{VnValueType::character, 3}, "empty", std::string()},
      {{VnValueType::character, 9}, "today", {}},
      {{VnValueType::number}, "spaces", {}},
      {{VnValueType::number}, "2.5 kg", 2.5},
      {{VnValueType::number}, "2,5", 2.0},  // The comma groups digits here.
      {{VnValueType::number}, "1,234.50", 1234.5},
      {{VnValueType::number}, "5.5%", 0.055},
      {{VnValueType::real}, "0.1", 0.1},
      {{VnValueType::long_}, "7.5", 7.0},
      {{VnValueType::long_}, "-1e12", -2147483648.0},
      {{VnValueType::ulong}, "3000000000", 3e9},
      {{VnValueType::decimal, 2}, "12.5", *Decimal::parse("12.50")},
      {{VnValueType::decimal, 2}, "1e30", {}},
      {{VnValueType::date}, "2/30/2024", {}},
      {{VnValueType::timestamp}, "0x01", {}},
  };
  // A definition means the same wherever it is used.
  for (const vm::CountrySettings& settings : vm::countrySettings) {
    const vm::ScopedCountry country(settings);
    for (const auto& [type, initial, value] : cases) {
      VnColumn column;
      column.type = type;
      column.initial = initial;
      const DbValue actual = initialValue(column);
      EXPECT_TRUE(cellsEqual(cellOf(actual), cellOf(value), type.type)) << initial << " in " << settings.country;
    }
  }
}

}  // namespace
}  // namespace vn
