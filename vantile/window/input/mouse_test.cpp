#include <gtest/gtest.h>

#include <string>

#include "platform/window/display.h"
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

TEST(Mouse, QuickClicksAtTwoPlacesOfOneTextAreTwoClicks) {
  WindowFixture fixture(
      TestTable{{{"a", "char(20)", "edit.autoselect=no"}, {"b", "char(20)", "width='150'"}}, "'x', 'Anna Maria'"}.definition());
  const auto press = [&](Point point) {
    mouseInput(fixture.window.clientToScreen(point), VK_LBUTTON, /*down=*/true);
    mouseInput(fixture.window.clientToScreen(point), VK_LBUTTON, /*down=*/false);
    fixture.settle();
  };
  press({65, 10});
  press({100, 10});
  fixture.person.type("-");
  EXPECT_EQ(fixture.editText().size(), std::string("Anna-Maria-").size());
}

// The owner deletes the empty row above as soon as it hears of the click.
TEST(Mouse, ClickReachesItsOwnRowWhenOthersGoMeanwhile) {
  constexpr const char* deleteButton = "button(band=detail name=go text='X' x='120' y='0' height='18' width='30' action='10')";
  const struct {
    Point point;
    const char* remaining;
    const char* current;
  } cases[] = {{{10, 50}, "Ann Cleo Dan ", "Cleo"}, {{130, 50}, "Ann Dan ", ""}, {{70, 50}, "Ann Cleo Dan ", "Cleo"}};
  for (const int notice : {VNN_CLICKED, VNN_ROWFOCUSCHANGING}) {
    for (const auto& [point, remaining, current] : cases) {
      const TestTable table{.columns = {{"name", "char(20)"}, {"paid", "long", "checkbox.text='' checkbox.on='1' checkbox.off='0'"}},
                            .data = "'Ann', 0, '', 0, 'Cleo', 0, 'Dan', 0",
                            .statements = deleteButton};
      WindowFixture fixture(table.definition());
      fixture.owner->once(notice, [&] { fixture.send(VNM_DELETEROW, 0, 2); });
      fixture.person.doubleClick(fixture.window, point);

      std::string names;
      std::string paid;
      for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) {
        names += fixture.item(row, 1) + " ";
        if (fixture.item(row, 2) == "1") paid += fixture.item(row, 1);
      }
      EXPECT_EQ(names, remaining) << notice << " at " << point.x;
      EXPECT_EQ(paid, "") << "Two clicks toggle a check box twice.";
      const std::string name = fixture.item(int(fixture.send(VNM_GETROW)), 1);
      EXPECT_TRUE(!*current || name == current) << name << " after " << notice << " at " << point.x;
    }
  }
}

TEST(Mouse, ClickReachesItsOwnRowWhenAllAreRetrievedAgain) {
  const NumbersDatabase database(5);
  vmCommit(database.connection());
  for (const int notice : {VNN_CLICKED, VNN_ROWFOCUSCHANGING}) {
    for (const int deleted : {2, 4}) {
      WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
      vnSetTrans(fixture.window.id(), database.connection());
      vnRetrieve(fixture.window.id(), 0, nullptr);
      fixture.owner->once(notice, [&] {
        vmExecute(database.connection(), ("delete numbers where id = " + std::to_string(deleted)).c_str());
        vnRetrieve(fixture.window.id(), 0, nullptr);
      });
      fixture.person.click(fixture.window, {70, 70});
      const Param row = fixture.send(VNM_GETROW);
      EXPECT_EQ(fixture.item(int(row), 1), deleted == 4 ? "1" : "4") << notice;
      vmRollback(database.connection());
    }
  }
}

TEST(Mouse, DoubleClickOnPartlyVisibleRowStaysOnThatRow) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = numbersUpTo(20)}.definition(), {200, 61});
  vnSetDetailHeight(fixture.window.id(), 3, 3, 30);
  fixture.person.doubleClick(fixture.window, {10, 50});
  EXPECT_NE(fixture.owner->takeLog().find(", 3, a)"), std::string::npos);
  EXPECT_EQ(fixture.currentCellName(), "3 a");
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
