// Account numbers and other codes with more digits than a double can hold. These three become the same double.

#include <gtest/gtest.h>

#include <string>

#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

constexpr const char* rowsOfAccounts =
    " data('c', 12345678901234569, 'a', 12345678901234567, 'b', 12345678901234568, 'd', 12345678901234569)";

std::string accountDefinition(const std::string& tableSettings, const std::string& groups = "") {
  return "release 8; table(column=(type=char(1) name=name dbname='n') column=(type=decimal(0) name=account dbname='a' "
         "values='Anna~t12345678901234567/Bert~t12345678901234568/Carl~t12345678901234569/') " +
         tableSettings + ") " + groups + " column(id=2 name=account x='0' y='0' width='1' height='1' edit.codetable=yes)" + rowsOfAccounts;
}

TEST(LongCodes, AreSortedGroupedAndShownByAllTheirDigits) {
  const auto vantile = makeVantile(accountDefinition("sort='account A'", "group(level=1 by=('account'))"));
  EXPECT_EQ(joinFirstColumn(*vantile), "abcd");
  EXPECT_EQ(evaluate(*vantile, "count(account for group 1)", 3), "2");
  EXPECT_EQ(evaluate(*vantile, "count(account for all distinct)"), "3");
  for (long row = 0; row < 3; row++)
    EXPECT_EQ(evaluate(*vantile, "lookupdisplay(account)", row), std::string("AnnaBertCarl").substr(std::size_t(row) * 4, 4));
}

TEST(LongCodes, KeepTheirDigitsInTexts) {
  const auto vantile = makeVantile(accountDefinition(""));
  EXPECT_EQ(evaluate(*vantile, "account"), "12345678901234569");
  EXPECT_EQ(evaluate(*vantile, "'No. ' + account + ' ' + string(account) + ' ' + string(account, '#,##0')"),
            "No. 12345678901234569 12345678901234569 12,345,678,901,234,569");
}

TEST(LongCodes, AreFilteredByAllTheirDigits) {
  const struct {
    const char* filter;
    const char* names;
  } cases[] = {
      {"account = 12345678901234568", "b"},
      {"account <> 12345678901234568", "cad"},
      {"account in (12345678901234567, 12345678901234569)", "cad"},
      {"account between 12345678901234568 and 12345678901234569", "cbd"},
      {"12345678901234568 > account", "a"},
      {"account = account[1]", ""},
      {"account * 1 = 12345678901234568", "cabd"},  // calculated with doubles
  };
  for (const auto& [filter, names] : cases) {
    const auto vantile = makeVantile(accountDefinition(""));
    ASSERT_TRUE(setFilter(*vantile, filter));
    arrangeRows(*vantile);
    EXPECT_EQ(joinFirstColumn(*vantile), names) << filter;
  }
}

TEST(LongCodes, AmountsAreFilteredByAllTheirDigits) {
  const struct {
    const char* filter;
    const char* names;
  } cases[] = {
      {"amount = 7733770788330938.03", "b"},
      {"7733770788330938.03 <> amount", "acde"},
      {"amount < 7733770788330938.03", "ade"},
      {"amount = -7733770788330938.03", "d"},

      // A long fraction can be the text of a double, and have an error in its last digits.
      {"amount = 43.430000000000007", "e"},
  };
  for (const auto& [filter, names] : cases) {
    const auto vantile = makeVantile(
        "release 8; table(column=(type=char(1) name=name dbname='n') column=(type=decimal(2) name=amount dbname='a')) data("
        "'a', 7733770788330938.02, 'b', 7733770788330938.03, 'c', 7733770788330938.04, 'd', -7733770788330938.03, 'e', 43.43)");
    ASSERT_TRUE(setFilter(*vantile, filter));
    arrangeRows(*vantile);
    EXPECT_EQ(joinFirstColumn(*vantile), names) << filter;
  }
}

TEST(LongCodes, StayExactInExpressionsThatOnlyPassThemOn) {
  const struct {
    const char* expression;
    const char* valueInFirstRow;  // which is the account ...569
  } cases[] = {
      {"account", "12345678901234569"},
      {"12345678901234567", "12345678901234567"},
      {"first(account for all)", "12345678901234569"},
      {"min(account for all)", "12345678901234567"},
      {"account + 0", "1.23456789012346E+16"},  // calculated with doubles
  };
  for (const auto& [expression, expected] : cases) {
    const auto vantile = makeVantile(accountDefinition(""));
    EXPECT_EQ(evaluate(*vantile, "string(" + std::string(expression) + ")"), expected) << expression;
  }
}

TEST(LongCodes, AreSortedAndFilteredByExpressionsThatPassThemOn) {
  for (const char* const expression : {"account", "max(account for group 1)"}) {
    const auto vantile = makeVantile(accountDefinition("", "group(level=1 by=('name'))"));
    ASSERT_TRUE(setSort(*vantile, std::string(expression) + " D"));
    arrangeRows(*vantile);
    EXPECT_EQ(joinFirstColumn(*vantile), "cdba") << expression;

    ASSERT_TRUE(setFilter(*vantile, std::string(expression) + " = 12345678901234568"));
    arrangeRows(*vantile);
    EXPECT_EQ(joinFirstColumn(*vantile), "b") << expression;
  }
}

}  // namespace
}  // namespace vn
