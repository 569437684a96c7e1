#include <gtest/gtest.h>

#include <string>

#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

TEST(Mouse, DoubleClickSurvivesEditWindowAppearingUnderPointer) {
  WindowFixture fixture(TestTable{{{"qty"}, {"price"}}, numbersUpTo(6)}.definition());
  fixture.person.doubleClick(fixture.window, {70, 30});
  EXPECT_NE(fixture.owner->takeLog().find("DOUBLECLICKED (70, 30, 2, price)"), std::string::npos);
}

TEST(Mouse, ClickReachesCellUnderAnotherObject) {
  const char* const covers[] = {
      "rectangle(band=detail x='55' y='0' width='70' height='19' brush.hatch='7')",
      "text(band=foreground text='DRAFT' x='50' y='0' width='200' height='100')",
  };
  for (const char* cover : covers) {
    WindowFixture fixture(TestTable{.columns = {{"a"}, {"b"}}, .data = numbersUpTo(6), .statements = cover}.definition());
    Param clickedColumn = 0;
    fixture.owner->once(VNN_CLICKED, [&] { clickedColumn = fixture.send(VNM_GETCLICKEDCOLUMN); });
    fixture.person.click(fixture.window, {70, 30});
    EXPECT_EQ(fixture.currentCellName(), "2 b") << cover;
    EXPECT_EQ(clickedColumn, 2) << cover;

    fixture.person.click(fixture.window, {200, 50});
    EXPECT_EQ(fixture.currentCellName(), "3 b") << "beside the columns, " << cover;
  }
}

TEST(Mouse, ClickOnProtectedRowMakesExactlyThatRowCurrent) {
  // The third row is made so high that it is only partly visible, and a click on it scrolls.
  const TestTable table{{{"a", "long", "protect='0~tif(a in (2, 3), 1, 0)'"}}, numbersUpTo(4)};
  for (const int row : {2, 3}) {
    WindowFixture fixture(table.definition(), {400, 61});
    vnSetDetailHeight(fixture.window.id(), 3, 3, 30);
    fixture.person.click(fixture.window, {10, row * 20 - 10});
    EXPECT_EQ(fixture.currentCellName(), std::to_string(row) + " -");

    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.currentCellName(), "4 a") << "the keyboard leads back into a cell";
  }
}

}  // namespace
}  // namespace vn
