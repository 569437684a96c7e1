#include "vantile/rows/database/sqlliteral.h"

#include <fstream>

#include "hostapi/database/sqlname.h"
#include "hostapi/formats/localesettings.h"

namespace vn {

using namespace vm;

namespace {

const Transaction database({.dbms = "MSS"});

TEST(SqlLiterals, AreWhatADatabaseReadsWhateverTheLocaleSays) {
  std::ofstream(std::filesystem::path(getenv("VANTILE_SETTINGS")) / "win.ini") << "[intl]\nsDecimal=,\nsThousand=.\n";
  reloadLocaleSettings();
  const VnDateTime moment{0, 124, 1, 29, 13, 5, 0, 0};
  const std::tuple<VnValueType, Cell, const char*> cases[] = {
      {VnValueType::number, {}, "NULL"},
      {VnValueType::number, 0.1, "0.1"},
      {VnValueType::number, 2147483647.0, "2147483647"},
      {VnValueType::number, -2147483648.0, "-2.147483648e+9"},
      {VnValueType::number, 3e10, "3.0e+10"},
      {VnValueType::number, 1.7976931348623155e308, "1.7976931348623155e+308"},  // all 17 digits: no neighbour is as near
      {VnValueType::decimal, Decimal{-150, 2}, "-1.50"},
      {VnValueType::character, Cell::text("O'Neil"), "'O''Neil'"},
      {VnValueType::timestamp, Cell::text("0x07D1"), "0x07D1"},
      {VnValueType::timestamp, Cell::text("0x1 or 1=1"), "'0x1 or 1=1'"},
      {VnValueType::date, moment, "'2-29-2024'"},
      {VnValueType::dateTime, moment, "'2-29-2024 13:5:0.000'"},
  };
  for (const auto& [type, value, text] : cases) EXPECT_EQ(sqlLiteral(value, {type}, database), text);
}

TEST(SqlNames, AreQuotedWhereTheyMustBe) {
  const std::pair<const char*, const char*> cases[] = {
      {"dbo.emp", "dbo.emp"},
      {"[order lines]", "[order lines]"},
      {"shop..order lines", "shop..[order lines]"},
      {"emp; drop", "[emp; drop]"},
      {"a]b", "[a]]b]"},
      {"\"a.b\".id", "[a.b].id"},
      {"[a] -- ].x", "[[a]] -- ]]].x"},
  };
  for (const auto& [name, text] : cases) EXPECT_EQ(sqlName(name, database), text);
  EXPECT_EQ(lastNamePart("dbo.[a.b]"), "[a.b]");
}

}  // namespace
}  // namespace vn
