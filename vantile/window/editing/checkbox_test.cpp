#include <gtest/gtest.h>

#include <string>

#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// The five buttons are in two columns, three on the left and two on the right.
const TestColumn radioColumn{"a", "char(20)", "radiobuttons.columns=2 width='100' height='40'", "values='&Aa~ta/Bb~tb/Cc~tc/Dd~td/Ee~te'"};

TEST(CheckBox, CyclesThroughItsStates) {
  const char* const style = "checkbox.text='&Paid' checkbox.on='Y' checkbox.off='N' checkbox.other='?'";
  WindowFixture fixture(TestTable{{{"a", "char(20)", style}}, "null"}.definition());
  std::string values;
  for (int press = 0; press < 4; press++) {
    fixture.person.press(VK_SPACE);
    values += fixture.item(1, 1);
  }
  EXPECT_EQ(values, "YN?Y");
  EXPECT_EQ(fixture.owner->takeLog().find("KEYDOWN (32, 0) ITEMCHANGED (1, a, Y)"), 0u);

  fixture.person.click(fixture.window, {5, 5});
  EXPECT_EQ(fixture.item(1, 1), "N");
  fixture.person.press('P', MK_ALT);
  EXPECT_EQ(fixture.item(1, 1), "?");
  fixture.person.doubleClick(fixture.window, {5, 5});
  EXPECT_EQ(fixture.item(1, 1), "N") << "both clicks count";
}

TEST(CheckBox, KeepsTheItemUntilItHasValues) {
  WindowFixture fixture(TestTable{{{"a", "char(20)"}}, "'N'"}.definition());
  fixture.modify("a.edit.style=checkbox");
  fixture.person.click(fixture.window, {5, 5});
  EXPECT_EQ(fixture.item(1, 1), "N");

  fixture.modify("a.checkbox.on='Y' a.checkbox.off='N'");
  fixture.person.click(fixture.window, {5, 5});
  EXPECT_EQ(fixture.item(1, 1), "Y");
}

TEST(CheckBox, IsThereBeforeItsItemHasAText) {
  for (const std::string style : {"checkbox.text='' checkbox.on='Y' checkbox.off='N'", "radiobuttons.columns=1"}) {
    const TestColumn column{"a", "char(20)", style + " height.autosize=yes", "values='Yes~tY/No~tN/'"};
    WindowFixture fixture(TestTable{{column}, "null"}.definition());
    fixture.person.click(fixture.window, {5, 5});
    EXPECT_EQ(fixture.item(1, 1), "Y") << style;
  }
}

TEST(RadioButtons, AreSelectedByKeysClicksAndMnemonics) {
  WindowFixture fixture(TestTable{{radioColumn}, "'x'", 42}.definition());
  const auto valueAfter = [&](int key, int modifiers = 0) {
    fixture.person.press(key, modifiers);
    return fixture.item(1, 1);
  };
  EXPECT_EQ(valueAfter(VK_RIGHT), "a") << "no button was selected";
  EXPECT_EQ(valueAfter(VK_LEFT), "a");
  EXPECT_EQ(valueAfter(VK_DOWN), "b") << "there is no other row to move to";

  fixture.person.click(fixture.window, {60, 15});
  EXPECT_EQ(fixture.item(1, 1), "e");
  EXPECT_EQ(valueAfter(VK_RIGHT), "e");
  EXPECT_EQ(valueAfter('A', MK_ALT), "a");

  ASSERT_TRUE(fixture.modify("a.radiobuttons.columns=0"));
  EXPECT_EQ(valueAfter(VK_RIGHT) + valueAfter('B', MK_ALT), "aa") << "the cell shows no buttons";
}

TEST(RadioButtons, TypingDoesNotJumpToAnotherCell) {
  WindowFixture fixture(TestTable{{radioColumn, {"name", "char(20)", "x='120' accelerator='n'"}}, "'c', 'Ann'", 42}.definition());
  fixture.person.type("nora");
  EXPECT_EQ(fixture.currentCellName(), "1 a");
  EXPECT_EQ(fixture.item(1, 1), "a") << "the cell's own mnemonics work without Alt";

  fixture.person.press('N', MK_ALT);
  EXPECT_EQ(fixture.currentCellName(), "1 name");
  EXPECT_EQ(fixture.editText(), "Ann");
}

}  // namespace
}  // namespace vn
