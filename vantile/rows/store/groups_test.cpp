#include "vantile/rows/store/groups.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>

#include "platform/testing/seededruns.h"
#include "vantile/expr/aggregateslots.h"
#include "vantile/expr/operations/table.h"
#include "vantile/rows/ordering/accumulators.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(Aggregates, HaveAnAccumulatorEach) {
  const auto one = std::make_shared<const Expression>(Expression{.operation = &operationWithCode(OpCode::literalNumber), .numberValue = 1});
  for (const OperationRow& function : aggregateFunctions)
    EXPECT_TRUE(makeAccumulator({.code = function.code, .argument = one, .rankedBy = one, .rank = one}))
        << function.name << "() has no accumulator in vantile/rows/ordering/accumulators.cpp for one of its types.";
}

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
      {"count(1 for all distinct if(x = 4, 'a', 'ab'), if(x = 4, 'bc', 'c'))", "2"},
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
      // The variance ends with half a cent.
      {"string(var(if(x = 4, 735.10, if(x = 7, 914.80, 1 / 0)) for all), '0.00')", "16146.05"},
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

TEST(Aggregates, AddDecimalsExactly) {
  const auto vantile = makeVantile("release 8; table(column=(type=decimal(2) name=price dbname='p')) data(0.10, null, 0.20, 0.75)");
  EXPECT_EQ(evaluate(*vantile, "sum(price for all)"), "1.05");
  EXPECT_EQ(evaluate(*vantile, "string(avg(price for all))"), "0.35");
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

// Compares the groups that the view has kept up to date with others that are made from scratch.
void expectGroupsAreCurrent(VnInstance& vantile) {
  const View& view = viewOf(vantile);
  const Groups& groups = view.groups();
  const Groups expected(view);
  for (int level = 0; level < expected.levelCount(); level++)
    ASSERT_TRUE(std::ranges::equal(groups.firstRows(level), expected.firstRows(level))) << "level " << level;

  for (const auto& aggregate : assignAggregateSlots(vantile)) {
    for (long row = 0; row < view.rowCount(); row++) {
      ASSERT_EQ(groups.levelStartingAt(row), expected.levelStartingAt(row)) << "row " << row;

      const Cell value = groups.value(*aggregate, row);
      const Cell expectedValue = expected.value(*aggregate, row);
      const auto function = int(aggregate->code);
      ASSERT_EQ(value.number(), expectedValue.number()) << "function " << function << ", range " << aggregate->range << ", row " << row;
      ASSERT_EQ(value.text(), expectedValue.text()) << "function " << function << ", range " << aggregate->range << ", row " << row;
    }
  }
}

TEST(Groups, AreUpdatedWhenRowsChange) {
  constexpr const char* table =
      "release 8; table(column=(type=char(30) name=city dbname='c') column=(type=long name=year dbname='y') "
      "column=(type=number name=x dbname='x') column=(type=char(30) name=note dbname='n') sort='city A year A') "
      "group(level=1 by=('city')) group(level=2 by=('year / 2', 'left(note, 1)')) ";
  constexpr const char* aggregates[] = {
      "sum(x for group 1) + avg(x for group 2) + sum(x / 3 for all) + sum(x for page)",
      "max(note for group 1) + first(city for group 2) + max(note for all)",
      "cumulativesum(x for group 2) + cumulativesum(doubled for all) + median(doubled for group 1)",
      "large(year, x, 1 for group 1) + count(x for group 2 distinct year) + count(x for all)",
      // These need a new object for each change.
      "sum(x[-1] for group 2) + sum(getrow() for group 1)",
      "sum(x / sums for group 1)",
  };
  constexpr const char* cities[] = {"Rome", "Oslo", "a city with a long name"};
  constexpr const char* filters[] = {"", "x > 3", "year <> 2"};

  platform::forEachSeed(20, [&](platform::RandomSource& random) {
    std::string definition = table;
    const auto addField = [&](const std::string& name, const std::string& expression) {
      definition += "compute(band=detail name=" + name + " expression='" + expression + "' x='0' y='0' height='1' width='1') ";
    };
    addField("doubled", "x * 2");
    addField("sums", "sum(x for all)");
    addField("tested", random.pick(aggregates));
    const auto vantile = makeVantile(definition);
    View& view = viewOf(*vantile);

    const auto setRandomItem = [&](long row) {
      const int column = random.between(1, 4);
      const double number = random.between(0, 5) + 0.1;
      storeItem(*vantile, row, column, column == 2 || column == 3 ? DbValue(number) : DbValue(std::string(random.pick(cities))));
    };
    const auto changeRows = [&] {
      const long row = random.between(0, std::max(int(view.rowCount()) - 1, 0));
      const int kind = view.rowCount() == 0 ? 0 : random.between(0, 11);
      if (kind <= 2) {
        setRandomItem(insertRow(*vantile, row));
      } else if (kind <= 4) {
        removeRow(*vantile, row);
      } else if (kind == 5) {
        view.rows->setFlag(row, Row::beingDeleted, random.oneIn(2));
      } else if (kind == 6) {
        arrangeRows(*vantile, sortStep);
      } else if (kind == 7 && random.oneIn(3)) {
        setFilter(*vantile, random.pick(filters));
        arrangeRows(*vantile);
      } else if (kind == 8) {
        view.rows->move(Rows::primary, row, row + 1, Rows::primary, random.between(0, int(view.rowCount())));
      } else {
        setRandomItem(row);
      }
      view.setPageRows(0, random.between(0, int(view.rowCount())));
    };

    for (int row = 0; row < 12; row++) setRandomItem(insertRow(*vantile, -1));
    for (int step = 0; step < 60 && !testing::Test::HasFailure(); step++) {
      for (int change = random.between(1, 3); change > 0; change--) changeRows();
      expectGroupsAreCurrent(*vantile);
    }
  });
}

TEST(Aggregates, AreNullInTheKeyOfTheirOwnGroup) {
  const auto vantile =
      makeVantile("release 8; table(column=(type=long name=x dbname='x')) group(level=1 by=('count(x for group 1)')) data(1, 2, 3)");
  EXPECT_EQ(evaluate(*vantile, "sum(x for group 1)"), "6");
}

}  // namespace
}  // namespace vn
