#include "vantile/rows/initialvalues.h"

#include <gtest/gtest.h>

#include <string>

#include "hostapi/testing/userlocale.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(InitialValue, IsNullUnlessItIsAValueOfTheColumn) {
  const struct {
    VnColumnType type;
    const char* initial;
    DbValue value;
    bool isSuitable = true;
  } cases[] = {
      {{VnValueType::character, 3}, "SPACES", std::string("   ")},
      {{VnValueType::character, 3}, "empty", std::string()},
      {{VnValueType::character, 9}, "today", {}, false},
      {{VnValueType::number}, "spaces", {}},
      {{VnValueType::number}, "2.5 kg", 2.5},
      {{VnValueType::number}, "3 m2", 3.0},
      {{VnValueType::number}, "-2.5 kg/m3 ", -2.5},
      {{VnValueType::number}, "2 500 kg", {}, false},
      {{VnValueType::number}, "2 m 50", {}, false},
      {{VnValueType::number}, "2 e3", {}, false},
      {{VnValueType::number}, "2,5", {}, false},  // The comma groups digits here.
      {{VnValueType::number}, "2,5 kg", {}, false},
      {{VnValueType::number}, "1,250.5", 1250.5},
      {{VnValueType::number}, "$1,250.5", 1250.5},
      {{VnValueType::number}, "(1,250)", -1250.0},
      {{VnValueType::number}, "5.5%", 0.055},
      {{VnValueType::number}, "5.5 % p.a.", 0.055},
      {{VnValueType::number}, "inf", {}, false},
      {{VnValueType::real}, "0.1", 0.1},
      {{VnValueType::long_}, " 7.0 ", 7.0},
      {{VnValueType::long_}, "7.5", {}, false},
      {{VnValueType::long_}, "7.5 kg", {}, false},
      {{VnValueType::long_}, "1.500", {}, false},
      {{VnValueType::long_}, "1,500 kg", 1500.0},
      {{VnValueType::long_}, "19%", {}, false},
      {{VnValueType::long_}, "3000000000", {}, false},
      {{VnValueType::ulong}, "3000000000", 3e9},
      {{VnValueType::ulong}, "-7", {}, false},
      {{VnValueType::long_}, "abc", {}, false},
      {{VnValueType::decimal, 2}, "12.5", *Decimal::parse("12.50")},
      {{VnValueType::decimal, 2}, "2,5", {}, false},
      {{VnValueType::decimal, 2}, "1,500", *Decimal::parse("1500.00")},
      {{VnValueType::decimal, 2}, "1e30", {}, false},
      {{VnValueType::date}, "2/30/2024", {}, false},
      {{VnValueType::timestamp}, "0x01", {}, false},
  };
  const VnInstance vantile;
  Evaluation evaluation(vantile);
  // A definition means the same wherever it is used.
  for (const vm::CountrySettings& settings : vm::countrySettings) {
    const vm::ScopedCountry country(settings);
    for (const auto& [type, initial, value, isSuitable] : cases) {
      VnColumn column;
      column.type = type;
      column.initial = initial;
      const DbValue actual = initialValue(column, evaluation);
      EXPECT_TRUE(cellsEqual(cellOf(actual), cellOf(value), type.type)) << initial << " in " << settings.country;
      EXPECT_EQ(suitsInitialValue(column, evaluation), isSuitable) << initial << " in " << settings.country;
    }
  }
}

// Nobody finds a row by the date that its cell shows if that hides a time of day.
TEST(InitialValue, HasNoTimeThatTheColumnHides) {
  const struct {
    const char* object;
    const char* hidden;
  } cases[] = {
      {"format='dd.mm.yyyy'", "hour(d) + minute(d) + second(d)"},
      {"format='[general]'", "hour(d) + minute(d) + second(d)"},
      {"format=\"-~tif(1 = 1, 'dd.mm.yyyy', 'hh:mm')\"", "hour(d) + minute(d) + second(d)"},
      {"editmask.mask='dd/mm/yyyy'", "hour(d) + minute(d) + second(d)"},
      {"editmask.mask='dd/mm/yyyy hh:mm'", "second(d)"},
  };
  for (const auto& [object, hidden] : cases) {
    const auto vantile = makeVantile(
        "release 8; detail(height=20) table(column=(type=datetime name=d dbname='d' initial='today')) "
        "column(band=detail id=1 name=d x='0' y='0' width='9' height='9' " +
        std::string(object) + ")");
    insertRow(*vantile, 0);
    EXPECT_EQ(evaluate(*vantile, hidden), "0") << object;
  }
}

}  // namespace
}  // namespace vn
