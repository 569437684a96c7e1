#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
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

TEST(DropDownList, IsWideEnoughForNumbers) {
  const auto widthWith = [](const std::string& entry) {
    WindowFixture fixture(TestTable{{{"a", "long", "width='40' ddlb.limit=0", "values='" + entry + "~t1/Few~t2'"}}, "2"}.definition());
    fixture.person.press(VK_F4);
    return fixture.listWindow().getWindowRect().width();
  };
  EXPECT_EQ(widthWith("Hundreds and hundreds"), widthWith("Many"));
  EXPECT_GT(widthWith("1,000,000.00"), Font().getTextExtent("1,000,000.00").cx);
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

TEST(DropDownList, TakesTheTypedEntryOrBeeps) {
  const std::string countries = "Austria~t1/Croatia~t2/Estonia~t3/France~t4/Netherlands~t5";
  const std::string mines = "Mali~t1/Niger~t2/Nigeria~t3/Norway~t4";
  const std::string amounts = "0.50~t1/7.5~t2/19~t3/190~t4";
  const struct {
    const std::string& entries;
    const char* former;
    const char* typed;
    const char* chosen;
    int beeps;
  } cases[] = {
      {countries, "1", "france", "4", 0}, {countries, "1", "Frannce", "4", 1}, {countries, "4", "Neterlands", "5", 7},
      {countries, "4", "x", "4", 1},      {countries, "1", "F\bC", "2", 0},    {countries, "4", "\x13", "4", 0},
      {mines, "3", "Niger", "2", 0},      {mines, "2", "Nigeria", "3", 0},     {mines, "1", "nn", "3", 0},
      {amounts, "1", "7.50", "2", 1},     {amounts, "1", "19.00", "3", 3},     {amounts, "4", "19", "3", 0},
  };
  for (const auto& [entries, former, typed, chosen, beeps] : cases) {
    WindowFixture fixture(TestTable{{{"a", "long", "width='100' ddlb.limit=0", "values='" + entries + "'"}}, former}.definition());
    fixture.person.type(typed);
    EXPECT_EQ(fixture.item(1, 1), chosen) << typed;
    EXPECT_EQ(fixture.person.beeps, beeps) << typed;
  }
}

TEST(DropDownList, AKeyThatTypesNothingEndsARefusedWord) {
  const struct {
    const char* style;
    std::vector<int> keys;
  } cases[] = {
      {"ddlb.limit=0 ", {VK_DELETE, VK_HOME, VK_LEFT, VK_ESCAPE, VK_F4}},
      {"editmask.mask='x' editmask.codetable=yes ", {VK_DELETE, VK_HOME, VK_LEFT, VK_ESCAPE}},
  };
  for (const auto& [style, keys] : cases) {
    for (const int key : keys) {
      WindowFixture fixture(TestTable{{{"a", "char(20)", style, "values='Apple~t1/Pear~t2/Fig~t3'"}}, "'1'"}.definition());
      fixture.person.type("x");
      fixture.person.press(key);
      fixture.person.type("f\t");
      EXPECT_EQ(fixture.item(1, 1), "3") << style << key;
    }
  }
}

TEST(DropDownList, EscapeTakesBackWhatWasChosenWhileItWasClosed) {
  for (const std::string style : {"", "ddlb.showlist=yes ", "ddlb.allowedit=yes "}) {
    for (const char* const former : {"'1'", "null"}) {
      WindowFixture fixture(fruitTable(style + "ddlb.required=yes", former).definition());
      const std::string formerItem = fixture.item(1, 1);
      for (const int key : {VK_DOWN, VK_DOWN}) fixture.person.press(key);
      EXPECT_NE(fixture.item(1, 1), formerItem) << style;
      if (style.find("allowedit") != style.npos) fixture.person.type("x");

      // The first Escape notifies the owner of the former value. A second one has nothing left to take back.
      for (const bool isChange : {true, false}) {
        fixture.owner->takeLog();
        fixture.person.press(VK_ESCAPE);
        EXPECT_EQ(fixture.item(1, 1), formerItem) << style;
        EXPECT_EQ(fixture.owner->takeLog().find("ITEMCHANGED") != std::string::npos, isChange) << style << former;
      }

      // What has been saved stays.
      fixture.person.press(VK_DOWN);
      const std::string saved = fixture.item(1, 1);
      vnClearOriginalValues(fixture.window.id());
      fixture.person.press(VK_ESCAPE);
      EXPECT_EQ(fixture.item(1, 1), saved) << style;

      // A later choice goes back to it, and no further.
      vnClearOriginalValues(fixture.window.id());
      fixture.person.press(VK_DOWN);
      EXPECT_NE(fixture.item(1, 1), saved) << style;
      fixture.person.press(VK_ESCAPE);
      EXPECT_EQ(fixture.item(1, 1), saved) << style << former;
    }
  }

  WindowFixture fixture(fruitTable().definition());
  fixture.person.type("pl");
  EXPECT_EQ(fixture.item(1, 1), "3");
  fixture.person.press(VK_ESCAPE);
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.editText(), "1 Apple");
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

TEST(DropDownList, RefusedPermanentListIsNotRequestedAtEveryPaint) {
  WindowFixture fixture(fruitTable("ddlb.showlist=yes", "'1', '2'").definition());
  int requests = 0;
  fixture.owner->on(VNN_DROPDOWN, [&] { return ++requests; });
  fixture.person.press(VK_TAB);
  EXPECT_TRUE(fixture.matchesFreshPainting());
  EXPECT_FALSE(fixture.listWindow());
  EXPECT_EQ(requests, 1);
}

TEST(DropDownList, HighlightFollowsPointer) {
  WindowFixture fixture(fruitTable().definition());
  fixture.person.press(VK_F4);
  fixture.person.moveTo(fixture.listWindow(), middleOfEntry(2));
  EXPECT_EQ(fixture.listWindow().sendMessage(LB_GETCURSEL), 2);
  EXPECT_EQ(fixture.item(1, 1), "1");

  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.item(1, 1), "3");
  EXPECT_FALSE(fixture.listWindow());
}

TEST(DropDownList, ClosesWithTheFormerValueByEscape) {
  for (const char* style : {"", "ddlb.allowedit=yes"}) {
    WindowFixture fixture(fruitTable(style).definition());
    for (const int key : {VK_F4, VK_DOWN, VK_DOWN}) fixture.person.press(key);
    EXPECT_EQ(fixture.editText(), "Plum");
    fixture.person.press(VK_ESCAPE);
    EXPECT_EQ(fixture.item(1, 1) + " " + fixture.editText(), "1 Apple");
    EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0);

    for (const int closingKey : {VK_F4, VK_RETURN, VK_TAB}) {
      fixture.owner->takeLog();
      for (const int key : {VK_F4, VK_DOWN, closingKey}) fixture.person.press(key);
      EXPECT_EQ(fixture.item(1, 1), "2") << closingKey;
      EXPECT_NE(fixture.owner->log.find("ITEMCHANGED (1, a, 2)"), std::string::npos) << closingKey;
      fixture.person.press(VK_UP);
    }
  }
}

// A display reports a pointer that rests where the list has opened.
TEST(DropDownList, TakesNoEntryUnderRestingPointer) {
  WindowFixture fixture(fruitTable().definition());
  fixture.person.moveTo(fixture.window, {50, 50});
  const Point resting = getCursorPos();
  fixture.person.press(VK_F4);
  ASSERT_TRUE(fixture.listWindow().getWindowRect().ptInRect(resting));
  mouseInput(resting);
  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.item(1, 1), "1");
}

TEST(DropDownList, HasBackgroundOfItsCell) {
  constexpr Color yellow = 65535;
  WindowFixture fixture(fruitTable("background.mode='0' background.color='65535'").definition());
  fixture.person.press(VK_F4);
  EXPECT_EQ(fixture.listWindow().picture().getPixel({90, middleOfEntry(2).y}), yellow);
}

}  // namespace
}  // namespace vn
