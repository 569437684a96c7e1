
#include "vantile/rows/operations/rowoperations.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(Filter, RestoredRowsFollowTheOthersInReverseOrder) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=name dbname=\"n\") column=(type=long name=x dbname=\"x\") filter=\"x > 2\")"
      "data(\"a\", 3, \"b\", 1, \"c\", null, \"d\", 5, \"e\", 2)");
  EXPECT_EQ(joinFirstColumn(*vantile), "ad");

  // A hidden row would pass now, but is not tested again as long as the filter is the same.
  constexpr int xColumn = 2;
  viewOf(*vantile).rows->set(0, xColumn, 4, Rows::filtered);
  arrangeRows(*vantile, filterStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "ad");

  EXPECT_FALSE(setFilter(*vantile, "x >"));
  EXPECT_TRUE(setFilter(*vantile, " "));
  arrangeRows(*vantile, filterStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "adecb");
}

TEST(Filter, FindsTheSameRowsWhateverWasFilteredBefore) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=long name=kind dbname='k') column=(type=long name=amount dbname='a') sort='kind A, amount A') "
      "group(level=1 by=('kind')) data(1, 5, 1, 9, 2, 3, 2, 4, 3, 7)");
  const auto rowsAfter = [&](const std::vector<std::string>& filters) {
    for (const std::string& filter : filters) {
      EXPECT_TRUE(setFilter(*vantile, filter));
      arrangeRows(*vantile);
    }
    std::string rows;
    for (long row = 0; row < viewOf(*vantile).rowCount(); row++) rows += std::to_string(int(viewOf(*vantile).cells(row)[2].number())) + " ";
    return rows;
  };
  for (const std::string filter : {"amount = max(amount for group 1)", "cumulativesum(amount for all) <= 15", "getrow() > 3"}) {
    const std::string expected = rowsAfter({"", filter});
    EXPECT_EQ(rowsAfter({"amount < 5", filter}), expected) << filter;
    EXPECT_EQ(rowsAfter({filter, filter}), expected) << filter;
  }
}

TEST(Sort, TotalsOfGroupsKeepTheirRowsTogether) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(1) name=kind dbname='k') column=(type=long name=amount dbname='a') "
      "sort='sum(amount for group 1) D, kind A') group(level=1 by=('kind')) data('a', 5, 'b', 9, 'a', 1, 'c', 7, 'b', 2, 'a', 3, 'c', 1)");
  EXPECT_EQ(joinFirstColumn(*vantile), "bbaaacc");
}

TEST(Sort, GroupWithAWrongExpressionHasAllRows) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(1) name=kind dbname='k') column=(type=long name=amount dbname='a') "
      "sort='sum(amount for group 1) D, kind A') group(level=1 by=('knd')) data('b', 5, 'a', 9, 'b', 1)");
  EXPECT_EQ(joinFirstColumn(*vantile), "abb");
}

// The children are arranged by a function of their own.
TEST(Filter, IsIgnoredIfItDoesNotCompile) {
  for (const char* filter : {"", "nosuch > 1"}) {
    const auto vantile = makeVantile("release 8; table(column=(type=char(9) name=name dbname='n') sort='name A' filter='" +
                                     std::string(filter) + "') data('b', 'a')");
    EXPECT_EQ(joinFirstColumn(*vantile), "ab");

    appendValues(*viewOf(*vantile).rows, std::vector<DbValue>{"A"});
    arrangeChildRows(*vantile, viewOf(*vantile));
    EXPECT_EQ(viewOf(*vantile).rowCount(), 3);
  }
}

TEST(Filter, IgnoresTheCriteriaOfQueryMode) {
  const auto vantile = makeVantile("release 8; table(column=(type=char(9) name=name dbname='n') sort='name D' filter=\"name > 'a'\")");
  View& view = viewOf(*vantile);
  const auto criteria = std::make_shared<Rows>(*vantile->table);
  for (int row = 0; row < 9; row++) appendValues(*criteria, {});
  for (const char* name : {"a", "b", "c"}) appendValues(*view.rows, std::vector<DbValue>{name});

  view.showCriteria(criteria);
  arrangeChildRows(*vantile, view);
  EXPECT_EQ(view.rowCount(), 9);
  view.showCriteria(nullptr);
  EXPECT_EQ(joinFirstColumn(*vantile), "cb");
}

}  // namespace
}  // namespace vn
