#include "vantile/window/editing/celleditor.h"

#include "platform/controls/controls.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// Objects stand side by side, 60 pixels wide, three rows below each other; a style is what follows the place.
std::string tableOf(std::string_view columns, std::string_view data, std::initializer_list<std::pair<const char*, const char*>> objects) {
  std::string text = "release 8; vantile(units=1) detail(height=20) table(" + std::string(columns) + ") ";
  int number = 0;
  for (const auto& [name, style] : objects) {
    text += std::string("column(band=detail name=") + name + " x=\"" + std::to_string(number * 60) + "\" ";
    number++;
    text += "id=" + std::to_string(number) + " tabsequence=" + std::to_string(number * 10) + " y=\"0\" height=\"18\" width=\"58\" " +
            style + ") ";
  }
  return text + "data(" + std::string(data) + ")";
}

const std::string twoNumbers = tableOf("column=(type=long name=qty dbname=\"qty\") column=(type=number name=price dbname=\"price\")",
                                       "5, 1.5, 6, 2.5, 7, 3.5", {{"qty", ""}, {"price", ""}});

std::string cellOf(WindowFixture& stage) {  // "1 qty"
  const CellPosition cell = currentCell(stage.vantile());
  return std::to_string(cell.object ? cell.row + 1 : 0) + " " + (cell.object ? cell.object->name : "-");
}

std::string valueOf(WindowFixture& stage, long row, int column) {
  const VnValueType type = stage.vantile().table->columns[std::size_t(column) - 1].type.type;
  const Cell& cell = viewOf(stage.vantile()).cells(row)[column];
  return cell.isNull() ? "null" : rawText(cell, type);
}

TEST(CurrentCell, TakesWhatIsTypedWhenItIsLeft) {
  WindowFixture stage(twoNumbers);
  stage.person.type("7");
  EXPECT_EQ(stage.owner->takeLog(), "916 (55, 0) 90c (1, qty, 7)");
  stage.person.press(VK_TAB);
  EXPECT_EQ(stage.owner->takeLog(), "916 (9, 0) 100 (1, qty, 7) 700 (1, price)");
  EXPECT_EQ(valueOf(stage, 0, 1), "7");
}

TEST(CurrentCell, KeepsWhatCannotBeAValue) {
  WindowFixture stage(twoNumbers);
  stage.person.type("2147483648");
  stage.owner->takeLog();
  stage.person.answer(IDOK);
  stage.person.press(VK_TAB);
  ASSERT_EQ(stage.person.modals.size(), 1u);
  EXPECT_EQ(stage.person.modals[0].text, "Item '2147483648' does not pass validation test.");
  EXPECT_EQ(stage.owner->takeLog(), "916 (9, 0) 200 (1, qty, 2147483648) 905 906");
  EXPECT_EQ(cellOf(stage), "1 qty");
  EXPECT_EQ(valueOf(stage, 0, 1), "5");
  EXPECT_EQ(editWindowOf(stage.vantile()).getWindowText(), "2147483648");
  stage.person.press(VK_ESCAPE);  // takes it back
  EXPECT_EQ(editWindowOf(stage.vantile()).getWindowText(), "5");
}

TEST(CurrentCell, GoesWhereKeysLead) {
  const struct {
    int key, held;
    const char* cell;
  } cases[] = {
      {VK_TAB, 0, "1 price"},  {VK_TAB, 0, "2 qty"},     {VK_TAB, MK_SHIFT, "1 price"},  {VK_RETURN, 0, "2 price"},
      {VK_DOWN, 0, "3 price"}, {VK_UP, 0, "2 price"},    {VK_HOME, MK_CONTROL, "1 qty"}, {VK_END, MK_CONTROL, "3 price"},
      {VK_HOME, 0, "3 price"}, {VK_PRIOR, 0, "1 price"},
  };
  WindowFixture stage(twoNumbers);
  for (const auto& [key, held, cell] : cases) {
    stage.person.press(key, held);
    EXPECT_EQ(cellOf(stage), cell) << key;
    EXPECT_EQ(getFocus(), editWindowOf(stage.vantile())) << key;
  }
}

TEST(CurrentCell, BeginsWhereSomebodyMayType) {
  const char* columns = "column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\")";
  WindowFixture stage(tableOf(columns, "1, 1, 2, 2", {{"a", "protect=\"1\""}, {"b", "protect=\"0~tif(b = 1, 1, 0)\""}}));
  EXPECT_EQ(cellOf(stage), "2 b");
  WindowFixture closed(tableOf(columns, "1, 1, 2, 2", {{"a", "protect=\"1\""}, {"b", "visible=\"0\""}}));
  EXPECT_EQ(cellOf(closed), "0 -");
  EXPECT_EQ(closed.window.sendMessage(1313), 1) << "a row is current all the same";
}

TEST(CurrentCell, TakesCharactersOfTwoBytesWhole) {
  CodePage::setActive(932);
  WindowFixture stage(tableOf("column=(type=char(10) name=a dbname=\"a\")", "\"\"", {{"a", "edit.limit=3"}}));
  stage.person.type("\x82\xA0\x82\xA2z");
  EXPECT_EQ(editWindowOf(stage.vantile()).getWindowText(), "\x82\xA0z");
}

TEST(CurrentCell, IsTypedIntoWhereItStands) {
  WindowFixture stage(twoNumbers);
  const Window edit = editWindowOf(stage.vantile());
  const auto placeOf = [&](Window window) {
    const Point corner = stage.window.screenToClient({window.getWindowRect().left, window.getWindowRect().top});
    return std::pair(corner.x, corner.y - 1);  // below the line of the header
  };
  EXPECT_EQ(placeOf(edit), std::pair(0, 0));
  stage.person.click(stage.window, {70, 30});
  EXPECT_EQ(editWindowOf(stage.vantile()), edit);  // cells that look alike share it
  EXPECT_EQ(placeOf(edit), std::pair(60, 20));
  EXPECT_EQ(cellOf(stage), "2 price");
  stage.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(placeOf(edit), std::pair(0, 20));
}

TEST(CurrentCell, HasTheFocusBehindACheckBoxToo) {
  WindowFixture stage(tableOf("column=(type=char(1) name=a dbname=\"a\") column=(type=char(5) name=b dbname=\"b\")", "\"y\", \"x\"",
                              {{"a", "checkbox.text=\"A\" checkbox.on=\"y\" checkbox.off=\"n\""}, {"b", ""}}));
  stage.person.press(VK_TAB);
  EXPECT_EQ(getFocus(), editWindowOf(stage.vantile()));
  EXPECT_TRUE(getFocus().isWindow());
}

TEST(CurrentCell, HearsADoubleClickAlthoughItsWindowComesInBetween) {
  WindowFixture stage(twoNumbers);
  stage.person.doubleClick(stage.window, {70, 30});
  EXPECT_NE(stage.owner->takeLog().find("500 (70, 30, 2, price)"), std::string::npos);
}

TEST(CurrentCell, TypedTextGoesWithItsRow) {
  WindowFixture stage(twoNumbers);
  stage.person.type("9");
  stage.window.sendMessage(1307, 0, 1);  // the row is deleted
  stage.person.press(VK_TAB);
  EXPECT_EQ(valueOf(stage, 0, 1), "6");
}

TEST(CurrentCell, OwnerMayRefuseAValueOrDropIt) {
  WindowFixture stage(twoNumbers);
  int answer = 1;
  stage.owner->on(itemChanged.code, [&] { return answer; });
  stage.person.answer(IDOK);
  stage.person.type("8.0");
  stage.person.press(VK_TAB);
  EXPECT_EQ(stage.person.modals.at(0).text, "Item '8' does not pass validation test.");
  EXPECT_EQ(cellOf(stage), "1 qty");  // refused
  answer = 2;
  stage.person.press(VK_TAB);
  EXPECT_EQ(cellOf(stage), "1 price");  // dropped
  EXPECT_EQ(valueOf(stage, 0, 1), "5");
}

TEST(CurrentCell, DoesNotLeaveARequiredCellEmpty) {
  WindowFixture stage(tableOf("column=(type=char(10) name=a dbname=\"a\") column=(type=char(10) name=b dbname=\"b\")", "null, \"x\"",
                              {{"a", "edit.required=yes edit.nilisnull=yes"}, {"b", "edit.nilisnull=yes"}}));
  stage.person.answer(IDOK);
  stage.person.press(VK_TAB);
  EXPECT_EQ(stage.person.modals.at(0).text, "Value required for this item.");
  EXPECT_EQ(cellOf(stage), "1 a");
  stage.person.type("y");
  stage.person.press(VK_TAB);
  stage.person.press(VK_DELETE);
  stage.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(valueOf(stage, 0, 1) + " " + valueOf(stage, 0, 2), "y null");
}

TEST(CurrentCell, NobodyReadsAPassword) {
  WindowFixture stage(
      tableOf("column=(type=char(10) name=secret dbname=\"secret\" validation=\"1 = 2\")", "\"old\"", {{"secret", "edit.password=yes"}}));
  stage.person.type("hush");
  stage.person.answer(IDOK);
  stage.person.press(VK_RETURN);
  EXPECT_EQ(stage.person.modals.at(0).text, "Item 'secret' does not pass validation test.");
  const Window edit = editWindowOf(stage.vantile());
  EXPECT_TRUE(edit.getWindowLong(GWL_STYLE) & ES_PASSWORD);
}

TEST(CurrentCell, ItsColumnSaysWhatIsWrong) {
  const std::pair<std::string, const char*> cases[] = {
      {"'No ' + gettext()", "No 4"},
      {"No such value.", "No such value."},  // forgot the quotes
      {"a[-1]", "Item '4' does not pass validation test."},
  };
  for (const auto& [written, shown] : cases) {
    WindowFixture stage(
        tableOf(("column=(type=char(10) name=a dbname=\"a\" validation=\"1 = 2\" validationmsg=\"" + written + "\")").c_str(), "\"old\"",
                {{"a", ""}}));
    stage.person.type("4");
    stage.person.answer(IDOK);
    stage.person.press(VK_RETURN);
    EXPECT_EQ(stage.person.modals.at(0).text, shown);
  }
}

TEST(CurrentCell, ShowsOneTextAndStoresAnother) {
  const char* columns =
      "column=(type=char(1) name=a dbname=\"a\" values=\"Yes~ty/No~tn/None~tnull!\") column=(type=char(5) name=b dbname=\"b\")";
  WindowFixture stage(tableOf(columns, "\"y\", \"x\"", {{"a", "edit.codetable=yes"}, {"b", ""}}));
  EXPECT_EQ(editWindowOf(stage.vantile()).getWindowText(), "Yes");
  for (const auto& [typed, value] : {std::pair{"No", "n"}, {"None", "null"}, {"q", "q"}}) {
    stage.person.type(typed);
    stage.person.press(VK_TAB);
    EXPECT_EQ(valueOf(stage, 0, 1), value);
    stage.person.press(VK_TAB, MK_SHIFT);
  }
}

TEST(CurrentCell, TakesMasks) {
  const char* columns = "column=(type=date name=day dbname=\"day\") column=(type=decimal(2) name=sum dbname=\"sum\")";
  WindowFixture stage(
      tableOf(columns, "2024-02-28, 1.5", {{"day", "editmask.mask=\"MM/DD/YYYY\""}, {"sum", "editmask.mask=\"##,##0.00\""}}));
  stage.person.type("03012024");
  stage.person.press(VK_TAB);
  stage.person.type("1234.5");
  stage.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(valueOf(stage, 0, 1) + " " + valueOf(stage, 0, 2), "2024-03-01 1234.5");
  stage.person.type("0230");
  stage.person.answer(IDOK);
  stage.person.press(VK_TAB);
  EXPECT_EQ(stage.person.modals.at(0).text, "Item '02/30/2024' does not pass validation test.");
}

TEST(CurrentCell, WindowMayCloseInEveryNotification) {
  for (const int code : {keyDown.code, editChanged.code, itemChanged.code, itemError.code, rowFocusChanging.code, rowFocusChanged.code,
                         itemFocusChanged.code, enterPressed.code}) {
    WindowFixture stage(twoNumbers);
    stage.owner->on(code, [&] {
      stage.window.destroyWindow();
      return 0;
    });
    stage.person.type(code == itemError.code ? "-" : "7");
    stage.person.press(VK_RETURN);
    EXPECT_FALSE(stage.window.isWindow()) << stage.owner->log;
  }
}

TEST(CurrentCell, RowsMayBeReplacedWhileTheOwnerIsAsked) {
  WindowFixture stage(twoNumbers);
  stage.owner->on(itemChanged.code, [&] {
    stage.window.sendMessage(1329);  // all rows go
    return 0;
  });
  stage.person.type("7");
  stage.person.press(VK_TAB);
  EXPECT_EQ(viewOf(stage.vantile()).rowCount(), 0);
}

}  // namespace
}  // namespace vn
