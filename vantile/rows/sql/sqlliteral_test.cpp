#include "vantile/rows/sql/sqlliteral.h"

#include <gtest/gtest.h>

#include <limits>

#include "hostapi/database/sqlname.h"
#include "hostapi/testing/userlocale.h"

namespace vn {
namespace {

TEST(SqlLiteral, IsIndependentOfLocale) {
  const vm::ScopedUserLocale locale("sDecimal=,\nsThousand=.\n");
  const Transaction database({.dbms = "MSS"});
  const VnDateTime leapDay{0, 124, 1, 29, 13, 5, 0, 0};
  const struct {
    VnValueType type;
    Cell value;
    const char* literal;
  } cases[] = {
      {VnValueType::number, {}, "NULL"},
      {VnValueType::number, 0.1, "0.1"},
      {VnValueType::number, 9.38e-15, "0.00000000000000938"},
      {VnValueType::number, 9.3896883385e-15, "9.3896883385e-15"},
      {VnValueType::number, 2147483647.0, "2147483647"},
      {VnValueType::number, -2147483648.0, "-2.147483648e+9"},
      {VnValueType::number, 3e10, "3.0e+10"},
      {VnValueType::number, 632 / 7.0, "9.028571428571429e+1"},  // The server would round the plain form twice.
      // This number needs all 17 digits to differ from its neighbours.
      {VnValueType::number, 1.7976931348623155e308, "1.7976931348623155e+308"},
      {VnValueType::number, -std::numeric_limits<double>::infinity(), "(none)"},
      {VnValueType::real, std::numeric_limits<double>::quiet_NaN(), "(none)"},
      {VnValueType::long_, -2147483648.0, "-2147483648"},
      {VnValueType::ulong, 4294967295.0, "4294967295"},
      {VnValueType::decimal, Decimal{-150, 2}, "-1.50"},
      // A retrieved value that is too large for a Decimal is held as a double.
      {VnValueType::decimal, 1e20, "1.0e+20"},
      {VnValueType::character, Cell::text("O'Neil"), "'O''Neil'"},
      {VnValueType::timestamp, Cell::text("0x07D1"), "0x07D1"},
      {VnValueType::timestamp, Cell::text("0x1 or 1=1"), "'0x1 or 1=1'"},
      {VnValueType::date, leapDay, "'2-29-2024'"},
      {VnValueType::dateTime, leapDay, "'2-29-2024 13:5:0.000'"},
  };
  for (const auto& [type, value, literal] : cases) EXPECT_EQ(sqlLiteral(value, {type}, database).value_or("(none)"), literal);
}

TEST(SqlName, IsQuotedOnlyWhereNecessary) {
  const Transaction database({.dbms = "MSS"});
  const struct {
    const char* name;
    const char* sql;
  } cases[] = {
      {"dbo.emp", "dbo.emp"},
      {"[order lines]", "[order lines]"},
      {"shop..order lines", "shop..[order lines]"},
      {"emp; drop", "[emp; drop]"},
      {"a]b", "[a]]b]"},
      {"\"a.b\".id", "[a.b].id"},
      {"[a] -- ].x", "[[a]] -- ]]].x"},
  };
  for (const auto& [name, sql] : cases) EXPECT_EQ(vm::sqlName(name, database), sql);
  EXPECT_EQ(vm::lastNamePart("dbo.[a.b]"), "[a.b]");
}

}  // namespace
}  // namespace vn
