#include <gtest/gtest.h>

#include <cstddef>
#include <string>

#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

constexpr int deleteRowAction = 10;
constexpr int insertRowAction = 12;

// Each of the rows x, y and z has a button from x = 60 to 100.
std::string rowsWithButton(int action) {
  TestTable table{{{"a", "char(20)"}}, "'x', 'y', 'z'"};
  table.statements = "button(band=detail name=go text='&Go' x='60' y='0' height='18' width='40' action='" + std::to_string(action) + "')";
  return table.definition();
}

constexpr Point secondButton{70, 30};

TEST(Buttons, ReleaseElsewhereCancelsClick) {
  WindowFixture fixture(rowsWithButton(deleteRowAction));
  fixture.person.drag(fixture.window, secondButton, {10, 30});
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3);
}

TEST(Buttons, ActOnTheirOwnRowBetweenTwoNotifications) {
  WindowFixture fixture(rowsWithButton(deleteRowAction));
  char name[3] = "";
  Param row = 0;
  fixture.owner->once(VNN_BUTTONCLICKING, [&] { row = fixture.send(VNM_GETCLICKEDBUTTON, sizeof name, param(name)); });
  fixture.person.click(fixture.window, secondButton);
  EXPECT_EQ(fixture.item(1, 1) + fixture.item(2, 1), "xz");
  EXPECT_STREQ(name, "go");
  EXPECT_EQ(row, 2);

  const std::string log = fixture.owner->takeLog();
  const std::size_t clicking = log.find("BUTTONCLICKING (2, go)");
  const std::size_t clicked = log.find("BUTTONCLICKED (2, 1, go)");
  const std::size_t released = log.find("LEFTBUTTONUP (2, go)");
  EXPECT_TRUE(clicking < clicked && clicked < released && released != std::string::npos) << log;
}

TEST(Buttons, InsertAboveTheirOwnRow) {
  WindowFixture fixture(rowsWithButton(insertRowAction));
  fixture.person.click(fixture.window, secondButton);
  EXPECT_EQ(fixture.item(1, 1) + fixture.item(2, 1) + fixture.item(3, 1), "xnully");
}

TEST(Buttons, OwnerMayDestroyWindow) {
  WindowFixture fixture(rowsWithButton(deleteRowAction));
  fixture.owner->once(VNN_BUTTONCLICKING, [&] { fixture.window.destroyWindow(); });
  fixture.person.click(fixture.window, secondButton);
  EXPECT_FALSE(fixture.isOpen());
}

}  // namespace
}  // namespace vn
