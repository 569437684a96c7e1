#include "platform/window/input.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// One object, 100 by 40 pixels, over rows of texts.
std::string cellWith(std::string_view values, std::string_view style, std::string_view data) {
  return "release 8; vantile(units=1) header(height=0) detail(height=42) table(column=(type=char(20) name=a dbname=\"a\" values=\"" +
         std::string(values) + "\")) column(band=detail name=a id=1 x=\"0\" y=\"0\" height=\"40\" width=\"100\" tabsequence=10 " +
         std::string(style) + ") data(" + std::string(data) + ")";
}

std::string valueOf(WindowFixture& stage, long row = 0) {
  const Cell& cell = viewOf(stage.vantile()).cells(row)[1];
  return cell.isNull() ? "null" : std::string(cell.text());
}

TEST(CheckBox, GoesThroughItsValues) {
  WindowFixture stage(cellWith("", "checkbox.text=\"&Paid\" checkbox.on=\"Y\" checkbox.off=\"N\" checkbox.other=\"?\"", "null"));
  std::string values;
  for (int i = 0; i < 4; i++) {
    stage.person.press(VK_SPACE);
    values += valueOf(stage);
  }
  EXPECT_EQ(values, "YN?Y");
  EXPECT_EQ(stage.owner->takeLog().find("916 (32, 0) 100 (1, a, Y)"), 0u);
  stage.person.click(stage.window, {5, 5});
  EXPECT_EQ(valueOf(stage), "N");
  stage.person.press('P', MK_ALT);
  EXPECT_EQ(valueOf(stage), "?");
  stage.person.doubleClick(stage.window, {5, 5});
  EXPECT_EQ(valueOf(stage), "N") << "each click counts";
}

TEST(RadioButtons, AreChosenByKeysClicksAndMnemonics) {  // five in two columns: three, then two
  WindowFixture stage(cellWith("&Aa~ta/Bb~tb/Cc~tc/Dd~td/Ee~te", "radiobuttons.columns=2", "\"x\""));
  const auto after = [&](int key, int held = 0) {
    stage.person.press(key, held);
    return valueOf(stage);
  };
  EXPECT_EQ(after(VK_RIGHT), "a");  // none was chosen
  EXPECT_EQ(after(VK_LEFT), "a");
  EXPECT_EQ(after(VK_DOWN), "b");  // the only row
  stage.person.click(stage.window, {60, 15});
  EXPECT_EQ(valueOf(stage), "e");
  EXPECT_EQ(after(VK_RIGHT), "e");
  EXPECT_EQ(after('A', MK_ALT), "a");
}

const std::string fruits = "Apple~t1/Pear~t2/Plum~t3";

TEST(DropDownList, OpensByKeyAndClickAndGivesItsValue) {
  WindowFixture stage(cellWith(fruits, "ddlb.limit=0", "\"1\""));
  EXPECT_EQ(editWindowOf(stage.vantile()).getWindowText(), "Apple");
  stage.person.press(VK_F4);
  EXPECT_TRUE(isDropDownOpen(stage.vantile()));
  for (const int key : {VK_F4, VK_ESCAPE, VK_TAB}) {  // there is no other cell to go to
    stage.person.press(key);
    EXPECT_FALSE(isDropDownOpen(stage.vantile())) << key;
    stage.person.press(VK_F4);
  }
  stage.person.press(VK_F4);
  stage.person.click(stage.window, {50, 10});
  ASSERT_TRUE(isDropDownOpen(stage.vantile()));
  const int line = Font().getTextMetrics().height;
  for (const Window window : Window().children())
    if (window.getClass().name == "listbox") stage.person.click(window, {10, line * 5 / 2});
  EXPECT_EQ(valueOf(stage), "3");
  EXPECT_FALSE(isDropDownOpen(stage.vantile()));
  EXPECT_EQ(getFocus(), editWindowOf(stage.vantile()));
}

TEST(DropDownList, FollowsKeysAndLetters) {
  WindowFixture stage(cellWith(fruits, "ddlb.limit=0", "\"1\""));
  const auto after = [&](int key) {
    stage.person.press(key);
    return valueOf(stage);
  };
  EXPECT_EQ(after(VK_UP), "1");
  EXPECT_EQ(after(VK_DOWN), "2");
  EXPECT_EQ(after(VK_DOWN), "3");
  EXPECT_EQ(after(VK_DOWN), "3");
  stage.person.type("pe");
  EXPECT_EQ(valueOf(stage), "2");
  stage.person.wait(1000);
  stage.person.type("p");
  EXPECT_EQ(valueOf(stage), "3");
}

TEST(DropDownList, OwnerMayKeepItClosedOrEndTheWindow) {
  WindowFixture stage(cellWith(fruits, "ddlb.limit=0", "\"1\""));
  stage.owner->on(dropDownOpening.code, [] { return 1; });
  stage.person.press(VK_F4);
  EXPECT_FALSE(isDropDownOpen(stage.vantile()));
  stage.owner->on(dropDownOpening.code, [&] {
    stage.window.destroyWindow();
    return 0;
  });
  stage.person.press(VK_F4);
  EXPECT_FALSE(stage.window.isWindow());
}

TEST(Buttons, CarryOutTheirActionWhereTheyWerePressed) {
  constexpr int insertRow = 12, deleteRow = 10;
  const auto definition = [](int action) {
    return "release 8; vantile(units=1) header(height=0) detail(height=20) table(column=(type=char(20) name=a dbname=\"a\")) "
           "column(band=detail name=a id=1 x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) "
           "button(band=detail name=go text=\"&Go\" x=\"60\" y=\"0\" height=\"18\" width=\"40\" action=\"" +
           std::to_string(action) + "\") data(\"x\", \"y\", \"z\")";
  };
  WindowFixture stage(definition(deleteRow));
  stage.person.drag(stage.window, {70, 30}, {10, 30});  // let go elsewhere
  EXPECT_EQ(viewOf(stage.vantile()).rowCount(), 3);
  stage.owner->takeLog();
  char name[3] = "";
  Param row = 0;
  stage.owner->on(buttonClicking.code, [&] {
    row = stage.window.sendMessage(1364, sizeof name, param(name));
    return 0;
  });
  stage.person.click(stage.window, {70, 30});
  EXPECT_EQ(valueOf(stage, 0) + valueOf(stage, 1), "xz");
  EXPECT_EQ(name + std::to_string(row), "go2");
  const std::string heard = stage.owner->takeLog();
  const std::size_t before = heard.find("933 (2, go)"), after = heard.find("934 (2, 1, go)"), release = heard.find("909 (2, go)");
  EXPECT_TRUE(before < after && after < release && release != std::string::npos) << heard;

  stage.owner->on(buttonClicking.code, [&] {
    stage.window.destroyWindow();
    return 0;
  });
  stage.person.click(stage.window, {70, 10});
  EXPECT_FALSE(stage.window.isWindow());

  WindowFixture other(definition(insertRow));
  other.person.click(other.window, {70, 30});
  EXPECT_EQ(valueOf(other, 0) + valueOf(other, 1) + valueOf(other, 2), "xnully");
}

}  // namespace
}  // namespace vn
