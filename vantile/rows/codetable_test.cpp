#include "vantile/rows/codetable.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

std::string displayFor(const CodeTable& table, const std::string& value) {
  const std::optional<int> entry = table.findValue(vm::UserText(value));
  return entry ? table.displayOf(*entry) : "(none)";
}

TEST(CodeTable, TranslatesBothWays) {
  enum { answerColumn = 1, dateTimeColumn, longValueColumn, plainColumn };
  const std::string longValue(400, 'x');
  const auto vantile = makeVantile(
      "release 8; vantile() table(column=(type=char(9) dbname=\"a\" name=a values=\"/Yes~tY/No//never~tN/None~tNULL!/same/\") "
      "column=(type=datetime dbname=\"b\" name=b values=\"Leap~t2//29//24\") column=(type=char(500) dbname=\"c\" name=c values=\"Long~t" +
      longValue + "\") column=(type=char(9) dbname=\"d\" name=d))");

  CodeTable& table = *codeTableOf(*vantile, answerColumn);
  ASSERT_EQ(table.count(), 4);
  EXPECT_EQ(displayFor(table, "N"), "No/never");
  EXPECT_EQ(table.valueFor("No/never"), "N");
  EXPECT_EQ(displayFor(table, "null!"), "None");
  EXPECT_EQ(table.valueFor("None"), "null!");
  EXPECT_EQ(table.valueFor("same"), "same");
  EXPECT_EQ(displayFor(table, "Q"), "(none)");

  table.setEntry(5, "Perhaps", /*isValue=*/false);
  table.setEntry(5, "P", /*isValue=*/true);
  EXPECT_EQ(displayFor(*codeTableOf(*vantile, answerColumn), "P"), "Perhaps");
  vantile->table->columns[answerColumn - 1].values = "Ja~tY";
  EXPECT_EQ(displayFor(*codeTableOf(*vantile, answerColumn), "P"), "(none)") << "new values must rebuild the table";

  EXPECT_EQ(displayFor(*codeTableOf(*vantile, dateTimeColumn), "2/29/24 00:00:00"), "Leap");
  EXPECT_EQ(displayFor(*codeTableOf(*vantile, longValueColumn), longValue), "Long");
  EXPECT_EQ(codeTableOf(*vantile, plainColumn), nullptr);
}

// Nobody writes two notations into one table, and stored files must work wherever they are used.
TEST(CodeTable, AllCodesAreInOneNotation) {
  const struct {
    const char* type;
    const char* codes;
    std::vector<const char*> typed;
  } cases[] = {
      {"date", "a~t31.01.2024/b~t05.03.2024", {"2024-01-31", "2024-03-05"}},
      {"date", "a~t05.03.2024/b~t06.03.2024", {"2024-03-05", "2024-03-06"}},
      {"date", "a~t31//01//2024/b~t05//03//2024/never~tnull!", {"2024-01-31", "2024-03-05"}},
      {"datetime", "a~t1//31//24/b~t3//5//24 10:30", {"2024-01-31", "2024-03-05 10:30"}},
      {"number", "a~t0,125/b~t0,5", {"0.125", "0.5"}},
      {"decimal(2)", "a~t1000/b~t0.5", {"1000", "0.5"}},
  };
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    for (const auto& [type, codes, typed] : cases) {
      const auto vantile =
          makeVantile("release 8; vantile() table(column=(type=" + std::string(type) + " dbname='a' name=a values='" + codes + "'))");
      const CodeTable& table = *codeTableOf(*vantile, 1);
      for (int index = 0; index < int(typed.size()); index++) {
        const std::optional<std::string> key = valueKey(vm::ProgramText(typed[std::size_t(index)]), vantile->table->columns[0].type.type);
        EXPECT_EQ(valueKey(vm::UserText(table.valueOf(index)), vantile->table->columns[0].type.type), key)
            << country.country << " " << codes << " " << index;
      }
    }
  }
}

}  // namespace
}  // namespace vn
