#include "vantile/rows/ordering/groups.h"

#include <gtest/gtest.h>

#include <string>

#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(Aggregates, ComputeEveryFunction) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=name dbname='n') column=(type=number name=x dbname='x') "
      "column=(type=number name=y dbname='y') column=(type=datetime name=d dbname='d')) data("
      "'b',  4,    1,    2020-01-01 08:00:00, "
      "'a',  2,    12,   1995-06-30 23:59:00, "
      "'B',  null, 3,    null, "
      "null, 2,    null, 2024-02-29 00:00:00, "
      "'b',  7,    3,    1950-01-01 00:00:01)");
  const struct {
    const char* expression;
    const char* value;
  } cases[] = {
      {"sum(x for all)", "15"},
      {"avg(x for all)", "3.75"},
      {"count(x for all)", "4"},
      {"count(name for all)", "4"},
      {"count(name for all distinct)", "3"},
      // The first row with y = 3 has no x but uses up that key. The row whose key is null counts.
      {"count(x for all distinct y)", "3"},
      // Texts are compared by their bytes.
      {"min(name for all)", "B"},
      {"max(name for all)", "b"},
      // These dates are so far apart that a comparison by a 16-bit difference would overflow.
      {"string(max(d for all), 'yyyy')", "2024"},
      {"string(min(d for all), 'yyyy')", "1950"},
      {"string(large(d, d, 1 for all), 'yyyy')", "2024"},
      {"string(small(d, d, 2 for all), 'yyyy')", "1995"},
      {"first(name for all)", "b"},
      {"last(x for all distinct y)", "7"},
      {"median(x for all)", "3"},
      {"mode(x for all)", "2"},
      {"mode(y for all)", "3"},
      {"round(var(x for all), 9)", "5.583333333"},
      // Equal values must give exactly 0.
      {"varp(x * 0 + 0.1 for all)", "0"},
      {"round(stdevp(x for all), 9)", "2.046338193"},
      {"large(name, x, 1 for all)", "b"},
      // Rank 2 is the second of the two rows with x = 2, whose name is null.
      {"small(name, x, 2.9 for all)", ""},
      // Only four rows have an x.
      {"large(x, x, 5 for all)", ""},
      // Aggregates cannot be nested directly.
      {"sum(x / sum(x for all) for all)", "error 35"},
  };
  for (const auto& [expression, value] : cases) EXPECT_EQ(evaluate(*vantile, expression), value) << expression;
  EXPECT_EQ(evaluate(*vantile, "cumulativesum(x for all)", 3), "8");

  viewOf(*vantile).setPageRows(1, 4);
  EXPECT_EQ(evaluate(*vantile, "sum(x for page)"), "4");

  viewOf(*vantile).rows->setFlag(1, Row::beingDeleted, true);
  EXPECT_EQ(evaluate(*vantile, "sum(x for all)"), "13");
}

// Returns two digits for each row: the outermost level that starts there, and the outermost that ends there.
std::string breakLevels(VnInstance& vantile) {
  const View& view = viewOf(vantile);
  std::string levels;
  for (long row = 0; row < view.rowCount(); row++)
    levels += std::to_string(view.groups().levelStartingAt(row)) + std::to_string(view.groups().levelEndingAt(row)) + " ";
  return levels;
}

TEST(Groups, AlwaysMatchCurrentOrderOfRows) {
  constexpr int xColumn = 4;
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=name dbname='n') column=(type=char(30) name=city dbname='c') "
      "column=(type=long name=year dbname='y') column=(type=number name=x dbname='x') sort='city A year A') "
      "group(level=1 by=('city') sort='sum(x for group 1) D') group(level=2 by=('year')) "
      "compute(band=detail name=share expression='x / sum(x for group 1)' x='0' y='0' height='1' width='1') "
      "compute(band=summary name=shares expression='sum(share for all)' x='0' y='0' height='1' width='1') data("
      "'a', 'Rome, the capital', 1, 1, "
      "'b', 'Oslo',              1, 4, "
      "'c', 'Rome, the capital', 2, 2, "
      "'d', 'Oslo',              1, 4, "
      "'e', 'Bern',              1, 3, "
      "'f', 'Bern',              2, 5)");

  // The totals are 8 for Bern and Oslo and 3 for Rome. The shares of each city add up to 1.
  EXPECT_EQ(joinFirstColumn(*vantile), "efbdac");
  EXPECT_EQ(evaluate(*vantile, "shares"), "3");
  EXPECT_EQ(breakLevels(*vantile), "01 10 02 20 01 10 ");

  // Rome gets the largest total at once, but moves to the front only in the group sort.
  storeItem(*vantile, 5, xColumn, 20.0);
  EXPECT_EQ(evaluate(*vantile, "sum(x for group 1)", 4), "21");
  arrangeRows(*vantile, sortStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "efbdac");
  arrangeRows(*vantile, groupSortStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "acefbd");

  // Sorting by year splits Bern and Rome into two groups each.
  EXPECT_FALSE(setSort(*vantile, "month A"));
  EXPECT_TRUE(setSort(*vantile, "year A"));
  arrangeRows(*vantile, sortStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "aebdcf");
  EXPECT_EQ(breakLevels(*vantile), "00 00 02 20 00 00 ");
  EXPECT_EQ(evaluate(*vantile, "sum(x for group 1)", 2), "8");
}

TEST(Aggregates, AreNullInTheKeyOfTheirOwnGroup) {
  const auto vantile =
      makeVantile("release 8; table(column=(type=long name=x dbname='x')) group(level=1 by=('count(x for group 1)')) data(1, 2, 3)");
  EXPECT_EQ(evaluate(*vantile, "sum(x for group 1)"), "6");
}

}  // namespace
}  // namespace vn
