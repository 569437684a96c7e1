#include "vantile/rows/hostrows.h"

#include <gtest/gtest.h>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

using namespace vm;

namespace {

TEST(GivenRows, AreTakenWithTheirTypes) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=a dbname=\"a\") column=(type=date name=b dbname=\"b\") column=(type=number name=c "
      "dbname=\"c\"))");
  const std::int16_t seven = 7;
  const VnDateTime march{0, 120, 3, 31, 255, 0, 0, 0};
  const void* const first[] = {"Ann", &march, &seven};
  const void* const second[] = {nullptr, nullptr, nullptr};
  const void* const* const rows[] = {first, second};
  HostRows::Column columns[] = {{{}, HostRows::text, 0}, {{}, HostRows::date, 0}, {{}, HostRows::int16, 0}};
  HostRows given{3, 2, rows, columns, HostRows::replaceExisting | HostRows::arrangeAfterwards};
  for (int times = 0; times < 2; times++) EXPECT_EQ(loadHostRows(*vantile, given), 0);
  const View& view = viewOf(*vantile);
  ASSERT_EQ(view.rowCount(), 2);
  EXPECT_EQ(view.cells(0)[1].text(), "Ann");
  EXPECT_EQ(view.cells(0)[2].dateTime().month, 2);
  EXPECT_EQ(view.cells(0)[3].number(), 7);
  EXPECT_TRUE(view.cells(1)[1].isNull());

  given.columnCount = 2;
  EXPECT_EQ(loadHostRows(*vantile, given), -11);
  given.columnCount = 3;
  columns[0].code = HostRows::number;
  EXPECT_EQ(loadHostRows(*vantile, given), -10);
  columns[0].code = columns[1].code = HostRows::text;
  const void* const noDate[] = {"Bob", "no date", &seven};
  const void* const* const wrong[] = {noDate};
  given.rows = wrong;
  given.rowCount = 1;
  given.flags = 0;
  EXPECT_EQ(loadHostRows(*vantile, given), -12);
  EXPECT_EQ(view.rowCount(), 2);
}

}  // namespace
}  // namespace vn
