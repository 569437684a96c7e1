#include "vantile/rows/given.h"

#include <gtest/gtest.h>

#include "vantile/rows/testing.h"
#include "vantile/rows/view.h"

namespace vn {
namespace {

TEST(GivenRows, AreTakenWithTheirTypes) {
  const auto vantile = vantileOf(
      "release 8; table(column=(type=char(9) name=a dbname=\"a\") column=(type=date name=b dbname=\"b\") column=(type=number name=c "
      "dbname=\"c\"))");
  const std::int16_t seven = 7;
  const VnDateTime march{0, 120, 3, 31, 255, 0, 0, 0};
  const void* const first[] = {"Ann", &march, &seven};
  const void* const second[] = {nullptr, nullptr, nullptr};
  const void* const* const rows[] = {first, second};
  GivenRows::Column columns[] = {{{}, GivenRows::text, 0}, {{}, GivenRows::date, 0}, {{}, GivenRows::whole16, 0}};
  GivenRows given{3, 2, rows, columns, GivenRows::insteadOfAll | GivenRows::arranged};
  for (int times = 0; times < 2; times++) EXPECT_EQ(takeRows(*vantile, given), 0);
  const View& view = viewOf(*vantile);
  ASSERT_EQ(view.rowCount(), 2);
  EXPECT_EQ(view.cells(0)[1].text(), "Ann");
  EXPECT_EQ(view.cells(0)[2].dateTime().month, 2);
  EXPECT_EQ(view.cells(0)[3].number(), 7);
  EXPECT_TRUE(view.cells(1)[1].isNull());

  given.columnCount = 2;
  EXPECT_EQ(takeRows(*vantile, given), -11);
  given.columnCount = 3;
  columns[0].code = GivenRows::number;
  EXPECT_EQ(takeRows(*vantile, given), -10);
  columns[0].code = columns[1].code = GivenRows::text;
  const void* const noDate[] = {"Bob", "no date", &seven};
  const void* const* const wrong[] = {noDate};
  given.rows = wrong;
  given.rowCount = 1;
  given.flags = 0;
  EXPECT_EQ(takeRows(*vantile, given), -12);
  EXPECT_EQ(view.rowCount(), 2);
}

}  // namespace
}  // namespace vn
