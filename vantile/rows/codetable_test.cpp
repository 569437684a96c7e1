#include "vantile/rows/codetable.h"

#include <gtest/gtest.h>

#include <string>

#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

std::string displayFor(const CodeTable& table, const std::string& value) {
  return table.displayFor(vm::UserText(value)).value_or("(none)");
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

}  // namespace
}  // namespace vn
