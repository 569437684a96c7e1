#include "vantile/rows/transfer/hostrows.h"

#include <gtest/gtest.h>

#include <cstdint>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(HostRows, AreConvertedToColumnTypesOrRefused) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=a dbname=\"a\") column=(type=date name=b dbname=\"b\") "
      "column=(type=number name=c dbname=\"c\"))");
  const View& view = viewOf(*vantile);

  const std::int16_t seven = 7;
  const VnDateTime endOfMarch{0, 120, 3, 31, nullDateTime.hour, 0, 0, 0};
  const void* const filledRow[] = {"Ann", &endOfMarch, &seven};
  const void* const nullRow[] = {nullptr, nullptr, nullptr};
  const void* const* const rows[] = {filledRow, nullRow};
  HostRows::Column columns[] = {{{}, HostRows::text, 0}, {{}, HostRows::date, 0}, {{}, HostRows::int16, 0}};
  HostRows source{
      .columnCount = 3, .rowCount = 2, .rows = rows, .columns = columns, .flags = HostRows::replaceExisting | HostRows::arrangeAfterwards};

  // The second call replaces the rows of the first.
  EXPECT_EQ(loadHostRows(*vantile, source), rowsLoaded);
  EXPECT_EQ(loadHostRows(*vantile, source), rowsLoaded);
  ASSERT_EQ(view.rowCount(), 2);
  EXPECT_EQ(view.cells(0)[1].text(), "Ann");
  EXPECT_EQ(view.cells(0)[2].dateTime().month, 2) << "cells count months from 0";
  EXPECT_EQ(view.cells(0)[3].number(), 7);
  EXPECT_TRUE(view.cells(1)[1].isNull());

  source.columnCount = 2;
  EXPECT_EQ(loadHostRows(*vantile, source), loadedColumnCountMismatch);
  source.columnCount = 3;

  columns[0].code = HostRows::number;
  EXPECT_EQ(loadHostRows(*vantile, source), loadedTypeMismatch);

  columns[0].code = HostRows::text;
  columns[1].code = HostRows::text;
  const void* const invalidRow[] = {"Bob", "no date", &seven};
  const void* const* const invalidRows[] = {invalidRow};
  EXPECT_EQ(loadHostRows(*vantile, {.columnCount = 3, .rowCount = 1, .rows = invalidRows, .columns = columns, .flags = 0}),
            loadedTextInvalid);

  // A host counts months from 1, so this date has none.
  columns[1].code = HostRows::date;
  const VnDateTime noSuchDay{0, 98, 0, 1, 0, 0, 0, 0};
  const void* const noSuchDayRow[] = {"Bob", &noSuchDay, &seven};
  const void* const* const noSuchDayRows[] = {noSuchDayRow};
  EXPECT_EQ(loadHostRows(*vantile, {.columnCount = 3, .rowCount = 1, .rows = noSuchDayRows, .columns = columns, .flags = 0}),
            loadedTextInvalid);
  EXPECT_EQ(view.rowCount(), 2);

  vantile->processing = crosstabStyle;
  EXPECT_EQ(loadHostRows(*vantile, source), loadedColumnCountMismatch);
  EXPECT_EQ(view.rowCount(), 2);
}

}  // namespace
}  // namespace vn
