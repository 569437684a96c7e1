#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>

#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/testing/fakedisplay.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// The only column is a drop-down list of fruits. Its cells are 100 pixels wide.
TestTable fruitTable(const std::string& keywords = "", const std::string& data = "'1'") {
  return {{{"a", "char(20)", "width='100' ddlb.limit=0 " + keywords, "values='Apple~t1/Pear~t2/Plum~t3'"}}, data};
}

Point middleOfEntry(int index) {
  const int lineHeight = Font().getTextMetrics().height;
  return {10, index * lineHeight + lineHeight / 2};
}

TEST(DropDownList, OpensByKeyAndClickAndStoresChosenValue) {
  WindowFixture fixture(fruitTable().definition());
  EXPECT_EQ(fixture.editText(), "Apple");

  // Tab closes the list even though there is no other cell to go to.
  for (const int closingKey : {VK_F4, VK_ESCAPE, VK_TAB}) {
    fixture.person.press(VK_F4);
    EXPECT_TRUE(fixture.listWindow());
    fixture.person.press(closingKey);
    EXPECT_FALSE(fixture.listWindow()) << closingKey;
  }

  fixture.person.click(fixture.window, {50, 10});
  ASSERT_TRUE(fixture.listWindow());
  fixture.person.click(fixture.listWindow(), middleOfEntry(2));
  EXPECT_EQ(fixture.item(1, 1), "3");
  EXPECT_FALSE(fixture.listWindow());
  EXPECT_EQ(getFocus(), fixture.editWindow());
}

TEST(DropDownList, OpensOnTheMonitorOfItsWindow) {
  WindowFixture fixture(fruitTable().definition());
  FakeDisplay display;
  display.monitorAreas = {{0, 0, 1100, 700}, {1100, 0, 2200, 700}};
  fixture.window.moveWindow(1200, 100, 200, 200);
  fixture.person.press(VK_F4);
  EXPECT_GT(fixture.listWindow().getWindowRect().left, 1100);
}

TEST(DropDownList, IsWideEnoughForNumbers) {
  const auto widthWith = [](const std::string& entry) {
    WindowFixture fixture(TestTable{{{"a", "long", "width='40' ddlb.limit=0", "values='" + entry + "~t1/Few~t2'"}}, "2"}.definition());
    fixture.person.press(VK_F4);
    return fixture.listWindow().getWindowRect().width();
  };
  EXPECT_EQ(widthWith("Hundreds and hundreds"), widthWith("Many"));
  EXPECT_GT(widthWith("1,000,000.00"), Font().getTextExtent("1,000,000.00").cx);
}

TEST(DropDownList, HasAScrollBarOnlyIfTheStyleAsksForOne) {
  for (const bool isWanted : {false, true}) {
    WindowFixture fixture(fruitTable().definition());
    fixture.modify("a.values='a/b/c/d/e/f/g/h/i/j/k' a.ddlb.vscrollbar=" + std::string(isWanted ? "yes" : "no"));
    fixture.person.press(VK_F4);
    EXPECT_EQ(fixture.listWindow().getScrollInfo(SB_VERT).max > 0, isWanted);
    fixture.person.wheel(fixture.listWindow(), {5, 5}, -1);
    EXPECT_GT(fixture.listWindow().sendMessage(LB_GETTOPINDEX), 0);
  }
}

TEST(DropDownList, ArrowsAndLettersChooseEntries) {
  WindowFixture fixture(fruitTable().definition());
  const auto valueAfter = [&](int key) {
    fixture.person.press(key);
    return fixture.item(1, 1);
  };
  EXPECT_EQ(valueAfter(VK_UP), "1");
  EXPECT_EQ(valueAfter(VK_DOWN), "2");
  EXPECT_EQ(valueAfter(VK_DOWN), "3");
  EXPECT_EQ(valueAfter(VK_DOWN), "3");

  fixture.person.type("pe");
  EXPECT_EQ(fixture.item(1, 1), "2");
  fixture.person.wait(1000);
  fixture.person.type("p");
  EXPECT_EQ(fixture.item(1, 1), "3");
}

TEST(DropDownList, ArrowCompletesTypedText) {
  const struct {
    const char* typed;
    const char* completed;
  } cases[] = {{"pl", "Plum"}, {"Pear", "Plum"}, {"x", "Apple"}};
  for (const auto& [typed, completed] : cases) {
    WindowFixture fixture(fruitTable("ddlb.allowedit=yes", "'2'").definition());
    fixture.person.type(typed);
    fixture.person.press(VK_DOWN);
    EXPECT_EQ(fixture.editText(), completed) << typed;
  }
}

TEST(DropDownList, HighlightsOnlyTheEntryThatATypedTextStandsFor) {
  WindowFixture fixture(fruitTable("ddlb.allowedit=yes").definition());
  fixture.person.press(VK_F4);
  fixture.person.type("Plu");
  EXPECT_EQ(fixture.listWindow().sendMessage(LB_GETCURSEL), LB_ERR);
  fixture.person.type("m");
  EXPECT_EQ(fixture.listWindow().sendMessage(LB_GETCURSEL), 2);
}

TEST(DropDownList, OwnerMayKeepItClosedOrDestroyWindow) {
  WindowFixture fixture(fruitTable().definition());
  fixture.owner->on(VNN_DROPDOWN, [] { return 1; });
  fixture.person.press(VK_F4);
  EXPECT_FALSE(fixture.listWindow());

  fixture.owner->once(VNN_DROPDOWN, [&] { fixture.window.destroyWindow(); });
  fixture.person.press(VK_F4);
  EXPECT_FALSE(fixture.isOpen());
}

TEST(DropDownList, ClickElsewhereClosesIt) {
  TestTable table = fruitTable();
  table.statements = "header(height=20)";
  const Point onHeader{50, 10};
  const Point besideCell{200, 30};
  const Point belowRows{200, 150};
  for (const Point point : {onHeader, besideCell, belowRows}) {
    WindowFixture fixture(table.definition());
    fixture.person.press(VK_F4);
    ASSERT_TRUE(fixture.listWindow());
    fixture.person.click(fixture.window, point);
    EXPECT_FALSE(fixture.listWindow()) << point.x << ", " << point.y;
  }
}

TEST(DropDownList, FollowsItsCellAndHidesWithIt) {
  std::string data = "'1'";
  for (int row = 2; row <= 30; row++) data += ", '1'";

  for (const bool isPermanent : {false, true}) {
    WindowFixture fixture(fruitTable(isPermanent ? "ddlb.showlist=yes" : "", data).definition(), {400, 200}, VNS_VSCROLL);
    const auto scroll = [&](int code) {
      fixture.send(WM_VSCROLL, code);
      fixture.settle();
    };
    fixture.person.press(VK_TAB);
    fixture.person.press(VK_F4);
    ASSERT_TRUE(fixture.listWindow()) << isPermanent;
    EXPECT_EQ(fixture.rectOf(fixture.listWindow()).top, 40);

    scroll(SB_LINEDOWN);
    EXPECT_EQ(fixture.rectOf(fixture.listWindow()).top, 20);
    scroll(SB_LINEDOWN);
    EXPECT_FALSE(fixture.listWindow());
    scroll(SB_TOP);
    EXPECT_EQ(bool(fixture.listWindow()), isPermanent);
  }
}

TEST(DropDownList, OpensFromAnEmptyCellThatGrows) {
  WindowFixture fixture(fruitTable("height.autosize=yes", "null, '1'").definition());
  EXPECT_TRUE(fixture.matchesFreshPainting());
  fixture.person.click(fixture.window, {50, 8});
  EXPECT_TRUE(fixture.listWindow());

  fixture.person.press(VK_ESCAPE);
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.currentCellName(), "2 a");
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(DropDownList, RefusedPermanentListIsNotRequestedAtEveryPaint) {
  WindowFixture fixture(fruitTable("ddlb.showlist=yes", "'1', '2'").definition());
  int requests = 0;
  fixture.owner->on(VNN_DROPDOWN, [&] { return ++requests; });
  fixture.person.press(VK_TAB);
  EXPECT_TRUE(fixture.matchesFreshPainting());
  EXPECT_FALSE(fixture.listWindow());
  EXPECT_EQ(requests, 1);
}

TEST(DropDownList, PointerChoosesOnlyWithTheButtonHeldDown) {
  WindowFixture fixture(fruitTable().definition());
  fixture.person.press(VK_F4);
  fixture.person.moveTo(fixture.listWindow(), middleOfEntry(2));
  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.item(1, 1), "1");

  fixture.person.press(VK_F4);
  fixture.person.click(fixture.listWindow(), middleOfEntry(2));
  EXPECT_EQ(fixture.item(1, 1), "3");
}

TEST(DropDownList, EachStepIsAChangeThatEscapeLeaves) {
  for (const char* style : {"", "ddlb.allowedit=yes"}) {
    WindowFixture fixture(fruitTable(style).definition());
    fixture.person.press(VK_F4);
    for (const char* item : {"2", "3"}) {
      fixture.owner->takeLog();
      fixture.person.press(VK_DOWN);
      EXPECT_NE(fixture.owner->log.find(std::string("ITEMCHANGED (1, a, ") + item), std::string::npos) << fixture.owner->log;
    }
    fixture.owner->takeLog();
    fixture.person.press(VK_ESCAPE);
    EXPECT_EQ(fixture.item(1, 1) + " " + fixture.editText(), "3 Plum");
    EXPECT_EQ(fixture.owner->log.find("ITEMCHANGED"), std::string::npos);
    EXPECT_FALSE(fixture.listWindow());
  }
}

TEST(DropDownList, ATypedTextHasTheValueOfTheFirstEntryThatReadsSo) {
  const struct {
    const char* typed;
    const char* item;
  } cases[] = {{"2\t", "20"}, {"01\t", "1"}, {"20\t", "20"}};
  for (const auto& [typed, item] : cases) {
    WindowFixture fixture(TestTable{{{"a", "long", "ddlb.allowedit=yes", "values='1~t1/2~t20/2~t30'"}, {"b"}}, "5, 1"}.definition());
    fixture.person.type(typed);
    EXPECT_EQ(fixture.item(1, 1), item) << typed;
    EXPECT_TRUE(fixture.person.modals.empty()) << typed;
  }
}

TEST(DropDownList, ALetterThatContinuesNoEntryBeginsAnew) {
  const struct {
    const char* typed;
    const char* chosen;
  } cases[] = {{"b", "3"}, {"be", "4"}, {"xc", "5"}, {"arb", "3"}};
  for (const auto& [typed, chosen] : cases) {
    const TestTable table{{{"a", "long", "ddlb.limit=0", "values='Ant~t1/Art~t2/Bat~t3/Bee~t4/Cat~t5'"}}, "1"};
    WindowFixture fixture(table.definition());
    fixture.person.type(typed);
    EXPECT_EQ(fixture.item(1, 1), chosen) << typed;
  }
}

TEST(DropDownList, HasBackgroundOfItsCell) {
  constexpr Color yellow = 65535;
  WindowFixture fixture(fruitTable("background.mode='0' background.color='65535'").definition());
  fixture.person.press(VK_F4);
  EXPECT_EQ(fixture.listWindow().picture().getPixel({90, middleOfEntry(2).y}), yellow);
}

// The column holds numbers, of which a part must not be shown. A name may be cut off.
TEST(DropDownList, LongTextCoversNoNeighbour) {
  for (const char* const style : {"ddlb.limit=0", "ddlb.allowedit=yes", "ddlb.showlist=yes"}) {
    const TestTable table{{{"a", "long", std::string("x='100' width='70' ") + style, "values='A customer with a long name~t1/B~t2'"}}, "1"};
    WindowFixture fixture(table.definition());
    const Rect edit = fixture.rectOf(fixture.editWindow());
    EXPECT_GE(edit.left, 100) << style;
    EXPECT_LE(edit.right, 170) << style;
  }
}

// The list has got other entries while redraw was off, so it opens anew when somebody types.
TEST(DropDownList, TypedTextIsReportedWithTheCellInWhichItStands) {
  const struct {
    std::function<void(const WindowFixture&)> onDropDown;
    const char* notification;
  } cases[] = {
      {[](const WindowFixture& fixture) { fixture.send(VNM_INSERTROW, 0, 1); }, "EDITCHANGED (2, a, B)"},
      {[](const WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 1); }, ""},
      {[](const WindowFixture& fixture) { fixture.modify("destroy a"); }, ""},
  };
  for (const auto& [onDropDown, notification] : cases) {
    const TestTable table{{{"a", "long", "ddlb.showlist=yes ddlb.allowedit=yes", "values='Ant~t1/Bee~t2'"}, {"b"}}, "1, 5, 2, 6"};
    WindowFixture fixture(table.definition());
    fixture.send(WM_SETREDRAW, 0);
    ASSERT_TRUE(fixture.modify("a.values='Ant~t1/B~t2'"));
    fixture.owner->once(VNN_DROPDOWN, [&, run = onDropDown] { run(fixture); });
    fixture.person.type("B");
    const std::string& log = fixture.owner->log;
    EXPECT_NE(log.find("DROPDOWN"), log.npos);
    EXPECT_EQ(log.substr(std::min(log.find("EDITCHANGED"), log.size())), notification);
  }
}

}  // namespace
}  // namespace vn
