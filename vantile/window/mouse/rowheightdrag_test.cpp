#include "vantile/window/mouse/rowheightdrag.h"

#include <gtest/gtest.h>

#include <string>

#include "include/kqvne80.h"
#include "vantile/window/mouse/handles.h"
#include "vantile/window/mouse/mousepointer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"

namespace vn {
namespace {

// Three rows of 30 pixels, whose lower borders are at y = 31, 61 and 91.
struct ResizeableRows : WindowFixture {
  explicit ResizeableRows(const std::string& settings = "row.resize=1")
      : WindowFixture(TestTable{.columns = {{"a", "long", "y='5' height='20'"}}, .data = "1, 2, 3", .rowHeight = 30, .vantile = settings}
                          .definition()) {}

  std::string heights() const {
    std::string text;
    for (long row = 0; row < send(VNM_ROWCOUNT); row++) text += std::to_string(rowRect(vantile(), row)->height()) + " ";
    return text;
  }
};

TEST(RowHeightDrag, RowGrowsAndItsFieldsFollow) {
  ResizeableRows rows;
  EXPECT_EQ(mousePointerAt(rows.vantile(), {100, 29}), loadDragPointer(DragPointer::rowBorder));
  EXPECT_FALSE(handleAt(rows.vantile(), {100, 20}));

  rows.person.drag(rows.window, {100, 29}, {100, 49});
  EXPECT_EQ(rows.heights(), "50 30 30 ");
  EXPECT_EQ(rows.describe("a.height"), "\"20\trowheight()-(10)\"");

  // Row 1 goes from y = 1 to 51, and row 2 from there to 81.
  const auto fieldInRow = [&](int row) {
    vnSetCurrentRowCol(rows.window.id(), row, 1);
    rows.settle();
    return rows.rectOf(rows.editWindow());
  };
  EXPECT_EQ(fieldInRow(1), (Rect{0, 6, 58, 46}));
  EXPECT_EQ(fieldInRow(2), (Rect{0, 56, 58, 76}));
  EXPECT_TRUE(rows.matchesFreshPainting());

  // A field that covers the border of its row leaves a narrow strip to it.
  rows.modify("a.y=10");
  EXPECT_TRUE(handleAt(rows.vantile(), {20, 79}));
  EXPECT_FALSE(handleAt(rows.vantile(), {20, 78}));

  // Only the first drag rewrites the fields.
  rows.modify("a.height=12");
  rows.person.drag(rows.window, {100, 79}, {100, 69});
  EXPECT_EQ(rows.heights(), "50 20 30 ");
  EXPECT_EQ(rows.describe("a.height"), "12");
}

TEST(RowHeightDrag, FieldsDoNotGrowOverOthers) {
  const TestTable table{.columns = {{"a", "long", "y='0'"}, {"b", "long", "x='0' y='20'"}, {"c", "long", "y='0'"}},
                        .data = "1, 2, 3, 4, 5, 6",
                        .rowHeight = 40,
                        .vantile = "row.resize=1"};
  WindowFixture rows(table.definition());
  rows.person.drag(rows.window, {250, 40}, {250, 60});
  EXPECT_EQ(rows.describe("a.height b.height c.height"), "18\n\"18\trowheight()-(22)\"\n\"18\trowheight()-(22)\"");
}

// The field keeps its place in the row, so a low row does not display it.
TEST(RowHeightDrag, EditWindowAndListAreHiddenWithTheirField) {
  const TestTable table{.columns = {{"a", "long", "y='20' ddlb.showlist=yes", "values='One~t1/Two~t2'"}},
                        .data = "1, 2",
                        .rowHeight = 40,
                        .vantile = "row.resize=1"};
  WindowFixture rows(table.definition());
  const Rect place = rows.rectOf(rows.editWindow());
  ASSERT_TRUE(rows.listWindow());

  rows.person.drag(rows.window, {250, 40}, {250, 15});
  EXPECT_LE(rows.rectOf(rows.editWindow()).bottom, 0);
  EXPECT_FALSE(rows.listWindow());

  rows.person.drag(rows.window, {250, 15}, {250, 40});
  EXPECT_EQ(rows.rectOf(rows.editWindow()), place);
  EXPECT_TRUE(rows.listWindow());
}

TEST(RowHeightDrag, HeightNeverBecomesNegative) {
  ResizeableRows rows;
  rows.person.moveTo(rows.window, {100, 89});
  rows.person.mouseButton(/*down=*/true);
  for (const int y : {69, 10}) rows.person.moveTo(rows.window, {100, y});
  rows.person.mouseButton(/*down=*/false);
  EXPECT_EQ(rows.heights(), "30 30 10 ");
}

TEST(RowHeightDrag, FollowsItsRowWhenAnotherIsDeleted) {
  ResizeableRows rows;
  rows.owner->once(VNN_LEFTBUTTONUP, [&] { rows.send(VNM_DELETEROW, 0, 1); });
  rows.person.drag(rows.window, {100, 59}, {100, 69});
  EXPECT_EQ(rows.heights(), "40 30 ");
}

TEST(RowHeightDrag, NeedsTheSetting) {
  ResizeableRows rows("");
  EXPECT_FALSE(handleAt(rows.vantile(), {100, 29}));
}

}  // namespace
}  // namespace vn
