#include "vantile/rows/ordering/groups.h"

#include <gtest/gtest.h>

#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(Groups, FunctionsOverAllRows) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=name dbname=\"n\") column=(type=number name=x dbname=\"x\") column=(type=number name=y "
      "dbname=\"y\")"
      " column=(type=datetime name=d dbname=\"d\")) data("
      "\"b\", 4, 1, 2020-01-01 08:00:00,  \"a\", 2, 12, 1995-06-30 23:59:00,  \"B\", null, 3, null,  null, 2, null, 2024-02-29 00:00:00,  "
      "\"b\", 7, 3, 1950-01-01 00:00:01)");
  const std::pair<const char*, const char*> cases[] = {
      {"sum(x for all)", "15"},
      {"avg(x for all)", "3.75"},
      {"count(x for all)", "4"},
      {"count(name for all)", "4"},
      {"count(name for all distinct)", "3"},
      {"count(x for all distinct y)", "3"},  // 1, 12, 3: a null key always counts, and so does the row without x
      {"min(name for all)", "B"},            // by bytes
      {"max(name for all)", "b"},
      {"string(max(d for all), 'yyyy')", "2024"},  // far apart: a difference would not fit 16 bits
      {"string(min(d for all), 'yyyy')", "1950"},
      {"string(large(d, d, 1 for all), 'yyyy')", "2024"},
      {"string(small(d, d, 2 for all), 'yyyy')", "1995"},
      {"first(name for all)", "b"},
      {"last(x for all distinct y)", "7"},
      {"median(x for all)", "3"},
      {"mode(x for all)", "2"},
      {"mode(y for all)", "3"},
      {"round(var(x for all), 9)", "5.583333333"},
      {"varp(x * 0 + 0.1 for all)", "0"},  // equal values, exactly
      {"round(stdevp(x for all), 9)", "2.046338193"},
      {"large(name, x, 1 for all)", "b"},
      {"small(name, x, 2.9 for all)", ""},  // the second of two that are equal: its name is null
      {"large(x, x, 5 for all)", ""},       // only four have a value
      {"sum(x / sum(x for all) for all)", "error 35"},
  };
  for (const auto& [expression, value] : cases) EXPECT_EQ(evaluate(*vantile, expression), value) << expression;
  EXPECT_EQ(evaluate(*vantile, "cumulativesum(x for all)", 3), "8");
  viewOf(*vantile).setPageRows(1, 4);
  EXPECT_EQ(evaluate(*vantile, "sum(x for page)"), "4");
  viewOf(*vantile).rows->setFlag(1, Row::beingDeleted, true);
  EXPECT_EQ(evaluate(*vantile, "sum(x for all)"), "13");
}

constexpr const char* sales =
    "release 8; table(column=(type=char(9) name=name dbname=\"n\") column=(type=char(30) name=city dbname=\"c\") "
    "column=(type=long name=year dbname=\"y\") column=(type=number name=x dbname=\"x\") sort=\"city A year A\")"
    "group(level=1 by=(\"city\") sort=\"sum(x for group 1) D\") group(level=2 by=(\"year\"))"
    "compute(band=detail name=share expression=\"x / sum(x for group 1)\" x=\"0\" y=\"0\" height=\"1\" width=\"1\")"
    "compute(band=summary name=shares expression=\"sum(share for all)\" x=\"0\" y=\"0\" height=\"1\" width=\"1\")"
    "data(\"a\", \"Rome, the capital\", 1, 1, \"b\", \"Oslo\", 1, 4, \"c\", \"Rome, the capital\", 2, 2, \"d\", \"Oslo\", 1, 4, \"e\", "
    "\"Bern\", 1, 3, \"f\", \"Bern\", 2, 5)";

TEST(Groups, FitTheRowsAtAnyTime) {
  const auto vantile = makeVantile(sales);
  EXPECT_EQ(joinFirstColumn(*vantile), "efbdac");  // 8, 8, 3
  EXPECT_EQ(evaluate(*vantile, "shares"), "3");    // each city has a whole
  const auto breaks = [&] {
    const Groups& groups = viewOf(*vantile).groups();
    std::string all;
    for (long row = 0; row < 6; row++) all += std::to_string(groups.levelStartingAt(row)) + std::to_string(groups.levelEndingAt(row)) + " ";
    return all;
  };
  EXPECT_EQ(breaks(), "01 10 02 20 01 10 ");

  storeItem(*vantile, 5, 4, 20.0);
  EXPECT_EQ(evaluate(*vantile, "sum(x for group 1)", 4), "21");
  arrangeRows(*vantile, sortStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "efbdac");
  arrangeRows(*vantile, groupSortStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "acefbd");

  EXPECT_FALSE(setSort(*vantile, "month A"));
  EXPECT_TRUE(setSort(*vantile, "year A"));
  arrangeRows(*vantile, sortStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "aebdcf");
  EXPECT_EQ(breaks(), "00 00 02 20 00 00 ");  // the cities stand apart now
  EXPECT_EQ(evaluate(*vantile, "sum(x for group 1)", 2), "8");
}

}  // namespace
}  // namespace vn
