#include <gtest/gtest.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>

#include "platform/files/testing/fulldisk.h"
#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/scroll.h"

namespace vn {

using namespace platform;

namespace {

constexpr int deleteRowAction = 10;
constexpr int appendRowAction = 11;
constexpr int insertRowAction = 12;

// Each of the rows x, y and z has a button from x = 60 to 100.
std::string rowsWithButton(int action, const std::string& column = "") {
  TestTable table{{{"a", "char(20)", column}}, "'x', 'y', 'z'"};
  table.statements = "button(band=detail name=go text='&Go' x='60' y='0' height='18' width='40' action='" + std::to_string(action) + "')";
  return table.definition();
}

constexpr Point secondButton{70, 30};

TEST(Buttons, ReleaseElsewhereCancelsClick) {
  WindowFixture fixture(rowsWithButton(deleteRowAction));
  fixture.person.drag(fixture.window, secondButton, {10, 30});
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3);
}

TEST(Buttons, ReleaseOverTheButtonOfAnotherRowCancelsClick) {
  WindowFixture fixture(rowsWithButton(deleteRowAction));
  const Param packedPoint = makeParam(secondButton.x, secondButton.y);
  fixture.window.sendMessage(WM_LBUTTONDOWN, MK_LBUTTON, packedPoint);
  fixture.send(VNM_INSERTROW, 0, 1);
  fixture.window.sendMessage(WM_LBUTTONUP, 0, packedPoint);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 4);
}

TEST(Buttons, ArePressedByNoWordThatIsTypedIntoAProtectedRow) {
  WindowFixture fixture(rowsWithButton(deleteRowAction, "protect='1'"));
  fixture.person.type("g");
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3);
  fixture.person.press('G', MK_ALT);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 2);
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

// When it hears of the click, the owner inserts or deletes a row before the button acts.
TEST(Buttons, DeleteNoOtherRowIfTheirOwnHasMoved) {
  const struct {
    VnMessage change;
    int row;
    const char* remaining;
  } cases[] = {{VNM_INSERTROW, 1, "nullxz"}, {VNM_DELETEROW, 1, "z"}, {VNM_DELETEROW, 2, "xz"}};
  for (const auto& [change, row, remaining] : cases) {
    WindowFixture fixture(rowsWithButton(deleteRowAction));
    fixture.owner->once(VNN_BUTTONCLICKING, [&] { fixture.send(change, 0, row); });
    fixture.person.click(fixture.window, secondButton);
    std::string items;
    for (int index = 1; index <= fixture.send(VNM_ROWCOUNT); index++) items += fixture.item(index, 1);
    EXPECT_EQ(items, remaining);
  }
}

TEST(Buttons, AddNoRowWhileTheCellHoldsAWrongText) {
  for (const int action : {appendRowAction, insertRowAction}) {
    TestTable table{{{"a", "long"}}, "1, 2"};
    table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='" +
                       std::to_string(action) + "')";
    WindowFixture fixture(table.definition(), {200, 100}, VNS_VSCROLL);
    fixture.person.answer(IDOK);
    fixture.person.type("12x");
    fixture.person.press('G', MK_ALT);
    EXPECT_EQ(fixture.person.modals.size(), 1u);
    EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 2);
    EXPECT_EQ(fixture.editText(), "12x");
  }
}

TEST(Buttons, NameTheirOwnRowAlsoIfItHasMoved) {
  constexpr int noAction = 0;
  const struct {
    VnMessage change;
    int row;
    const char* clicked;
  } cases[] = {{VNM_INSERTROW, 1, "(3, 0, go)"}, {VNM_DELETEROW, 1, "(1, 0, go)"}, {VNM_DELETEROW, 2, "(0, 0, go)"}};
  for (const auto& [change, row, clicked] : cases) {
    WindowFixture fixture(rowsWithButton(noAction));
    fixture.owner->once(VNN_BUTTONCLICKING, [&] { fixture.send(change, 0, row); });
    fixture.person.click(fixture.window, secondButton);
    EXPECT_NE(fixture.owner->log.find(std::string("BUTTONCLICKED ") + clicked), std::string::npos) << fixture.owner->log;
  }
}

TEST(Buttons, ActOnTheirOwnOfTwoRowsSideBySide) {
  const auto button = [](const std::string& name, int x) {
    return " button(band=detail name=" + name + " text='X' x='" + std::to_string(x) + "' y='20' height='18' width='30' action='10')";
  };
  TestTable table{{{"left", "char(20)"}}, "'Ann', 'Bob', 'Cleo'"};
  table.rowHeight = 40;
  table.vantile = "rows_per_detail=2";
  table.statements = "column(band=detail name=right id=1 row_in_detail=2 tabsequence=20 x='60' y='0' width='58' height='18')" +
                     button("leftgo", 10) + button("rightgo", 70);
  const struct {
    Point point;
    const char* remaining;
  } cases[] = {{{20, 30}, "BobCleo"}, {{80, 30}, "AnnCleo"}, {{20, 70}, "AnnBob"}, {{80, 70}, "AnnBobCleo"}};
  for (const auto& [point, remaining] : cases) {
    WindowFixture fixture(table.definition());
    fixture.person.click(fixture.window, point);
    std::string names;
    for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) names += fixture.item(row, 1);
    EXPECT_EQ(names, remaining);
  }
}

TEST(Buttons, ADoubleClickPressesThemOnce) {
  constexpr int nextPageAction = 4;
  for (const int action : {nextPageAction, deleteRowAction, appendRowAction}) {
    TestTable table{{{"a"}}, numbersUpTo(90)};
    table.statements = "footer(height=20) button(band=footer name=go text='Go' x='0' y='0' height='18' width='40' action='" +
                       std::to_string(action) + "')";
    const auto rowsAfter = [&](const std::function<void(WindowFixture&)>& press) {
      WindowFixture fixture(table.definition(), {200, 100}, VNS_VSCROLL);
      press(fixture);
      return std::pair(fixture.send(VNM_GETROW), fixture.send(VNM_ROWCOUNT));
    };
    constexpr Point button{20, 90};
    EXPECT_EQ(rowsAfter([&](WindowFixture& fixture) { fixture.person.doubleClick(fixture.window, button); }),
              rowsAfter([&](WindowFixture& fixture) { fixture.person.click(fixture.window, button); }))
        << action;
  }
}

TEST(Buttons, ANewRowIsTypedIntoWhereItStands) {
  constexpr int appendRowAction = 11;
  for (const int action : {appendRowAction, insertRowAction}) {
    TestTable table{{{"left", "char(20)"}}, "'Ann', 'Bob', 'Cleo', 'Dan', 'Eve'"};
    table.vantile = "rows_per_detail=2";
    table.statements =
        "column(band=detail name=right id=1 row_in_detail=2 tabsequence=20 x='60' y='0' width='58' height='18') footer(height=20)"
        " button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='" +
        std::to_string(action) + "')";
    WindowFixture fixture(table.definition());
    fixture.send(VNM_SCROLLTOROW, 0, 4);
    fixture.person.press('G', MK_ALT);
    fixture.person.type("New\t");
    std::string names;
    for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) names += fixture.item(row, 1) + " ";
    EXPECT_EQ(names, action == appendRowAction ? "Ann Bob Cleo Dan Eve New " : "Ann Bob Cleo New Dan Eve ");
  }
}

// The key can be typed only while the row is new, and the user cannot leave its name empty. The row may be taller than the window.
TEST(Buttons, ANewRowIsEnteredInItsFirstCellAtOnce) {
  for (const int action : {appendRowAction, insertRowAction}) {
    for (const int rowHeight : {20, 400}) {
      const std::string bottom = "y='" + std::to_string(rowHeight - 20) + "' ";
      TestTable table{{{"id", "long", bottom + "protect='1~tif(isrownew(), 0, 1)'"}, {"name", "char(20)", "edit.required=yes"}},
                      "1, 'x', 2, 'y'"};
      table.rowHeight = rowHeight;
      table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='" +
                         std::to_string(action) + "')";
      WindowFixture fixture(table.definition(), {200, 200});
      fixture.send(VNM_SCROLLTOROW, 0, 2);
      fixture.person.press('G', MK_ALT);
      EXPECT_TRUE(fixture.person.modals.empty()) << action << " " << rowHeight;
      const std::optional<Rect> cell = currentCellRect(fixture.vantile());
      EXPECT_TRUE(cell && cell->top >= 0 && cell->bottom <= 180) << action << " " << rowHeight;

      fixture.person.type("7\tNew\t");
      const int newRow = action == appendRowAction ? 3 : 2;
      EXPECT_EQ(fixture.item(newRow, 1) + fixture.item(newRow, 2), "7New") << action << " " << rowHeight;
    }
  }
}

TEST(Buttons, LeadBackFromThePreviewInsteadOfDeletingAnUnmarkedRow) {
  TestTable table{{{"a"}}, "1, 2, 3"};
  table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='10')";
  WindowFixture fixture(table.definition());
  fixture.send(VNM_SCROLLTOROW, 0, 2);
  fixture.modify("vantile.print.preview=yes");
  fixture.person.press('G', MK_ALT);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3);
  EXPECT_EQ(fixture.describe("vantile.print.preview"), "no");

  fixture.person.press('G', MK_ALT);
  EXPECT_EQ(fixture.item(1, 1) + fixture.item(2, 1), "13");
}

TEST(Buttons, InsertAboveTheirOwnRow) {
  WindowFixture fixture(rowsWithButton(insertRowAction));
  fixture.person.click(fixture.window, secondButton);
  EXPECT_EQ(fixture.item(1, 1) + fixture.item(2, 1) + fixture.item(3, 1), "xnully");
}

TEST(Buttons, InsertAtTheFirstClickAlsoIfTheCurrentRowIsOutOfSight) {
  TestTable table{{{"a", "long"}}, numbersUpTo(30)};
  table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='12')";
  WindowFixture fixture(table.definition(), {200, 100}, VNS_VSCROLL);
  fixture.send(VNM_SCROLLTOROW, 0, 2);
  for (int notch = 0; notch < 4; notch++) fixture.person.wheel(fixture.window, {50, 10}, -1);
  fixture.person.click(fixture.window, {20, 90});
  EXPECT_EQ(fixture.item(1, 1) + fixture.item(2, 1) + fixture.item(3, 1), "1null2");
}

TEST(Buttons, DeleteTheCurrentRowOnlyWhileTheUserSeesIt) {
  TestTable table{{{"a", "long"}}, numbersUpTo(9)};
  table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='10')";
  WindowFixture fixture(table.definition(), {200, 100}, VNS_VSCROLL);
  fixture.person.wheel(fixture.window, {50, 10}, -1);

  fixture.person.press('G', MK_ALT);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 9);
  EXPECT_EQ(visibleRows(fixture.vantile()).first, 0);
  EXPECT_NE(fixture.owner->log.find("BUTTONCLICKED (1, 0, go)"), std::string::npos) << fixture.owner->log;

  fixture.person.press('G', MK_ALT);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 8);
  EXPECT_EQ(fixture.item(1, 1), "2");
}

// The program reads the rows again when it hears of the press or of the click.
TEST(Buttons, DeleteNoRowInPlaceOfTheCurrentOne) {
  const NumbersDatabase database(3);
  TestTable table = NumbersDatabase::asNeededTable();
  table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='10')";
  const struct {
    VnNotice notice;
    std::function<void(WindowFixture&)> press;
  } cases[] = {
      {VNN_BUTTONCLICKING, [](WindowFixture& fixture) { fixture.person.press('G', MK_ALT); }},
      {VNN_BUTTONCLICKING,
       [](WindowFixture& fixture) {
         fixture.person.click(fixture.window, {20, 190});
       }},
      {VNN_CLICKED,
       [](WindowFixture& fixture) {
         fixture.person.click(fixture.window, {20, 190});
       }},
  };
  for (const auto& [notice, press] : cases) {
    WindowFixture fixture(table.definition());
    vnSetTrans(fixture.window.id(), database.connection());
    fixture.send(VNM_RETRIEVE);
    fixture.send(VNM_SCROLLTOROW, 0, 2);
    fixture.owner->once(notice, [&] { fixture.send(VNM_RETRIEVE); });
    press(fixture);
    EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3) << notice;
    EXPECT_EQ(fixture.person.beeps, 1) << notice;
  }
}

TEST(Buttons, UpdateKeepsChangesIfTheCommitFails) {
  const NumbersDatabase database(3);
  vmCommit(database.connection());
  TestTable table = NumbersDatabase::asNeededTable();
  table.statements = "footer(height=20) button(band=footer name=save text='&Save' x='0' y='0' height='18' width='40' action='13')";
  WindowFixture fixture(table.definition());
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  fixture.person.press(VK_TAB);
  fixture.person.type("99");

  std::optional<ScopedFullDisk> fullDisk;
  fixture.owner->once(VNN_UPDATEEND, [&] { fullDisk.emplace(0); });
  fixture.owner->on(VNN_DATABASEERROR, [] { return 1; });
  fixture.person.press('S', MK_ALT);
  fullDisk.reset();

  EXPECT_NE(fixture.owner->log.find("disk I/O error"), std::string::npos) << fixture.owner->log;
  EXPECT_NE(fixture.owner->log.find("BUTTONCLICKED (1, -1, save)"), std::string::npos) << fixture.owner->log;
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 1);

  fixture.person.press('S', MK_ALT);
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0);
  vmRollback(database.connection());
  fixture.send(VNM_RETRIEVE);
  EXPECT_EQ(fixture.item(1, 2), "99");
}

TEST(Buttons, UpdateWithoutATableLeavesTheTransactionAlone) {
  const NumbersDatabase database(3);
  TestTable table = NumbersDatabase::asNeededTable();
  table.table = "retrieve='select id, amount from numbers order by id'";
  table.statements = "footer(height=20) button(band=footer name=save text='&Save' x='0' y='0' height='18' width='40' action='13')";
  WindowFixture fixture(table.definition());
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  ASSERT_EQ(vmExecute(database.connection(), "update numbers set amount = 99 where id = 1"), 0);

  fixture.person.press('S', MK_ALT);
  ASSERT_EQ(fixture.person.modals.size(), 1u);
  EXPECT_NE(fixture.owner->log.find("BUTTONCLICKED (1, 0, save)"), std::string::npos) << fixture.owner->log;
  EXPECT_EQ(vmCommit(database.connection()), 0);
  fixture.send(VNM_RETRIEVE);
  EXPECT_EQ(fixture.item(1, 2), "99");
}

TEST(Buttons, RowsThatChangeDuringAnUpdateAreSavedByTheNextOne) {
  const NumbersDatabase database(0);
  vmCommit(database.connection());
  TestTable table = NumbersDatabase::asNeededTable();
  table.columns[0].column = "key=yes update=yes";
  table.statements = "footer(height=20) button(band=footer name=save text='&Save' x='0' y='0' height='18' width='40' action='13')";
  WindowFixture fixture(table.definition());
  const VnWindow window = fixture.window.id();
  vnSetTrans(window, database.connection());
  for (std::int32_t row = 1; row <= 3; row++) {
    fixture.send(VNM_INSERTROW);
    for (const int column : {1, 2}) vnSetItemLong(window, row, column, &row);
  }

  // When the third row is inserted, the first two are in the database already.
  const std::int32_t amount = 11;
  fixture.owner->on(VNN_SQLPREVIEW, [&] {
    if (vnUpdateSQLGetRow(window) != 3) return 0;
    fixture.owner->removeHandlers();
    vnSetItemLong(window, 1, 2, &amount);
    fixture.send(VNM_DELETEROW, 0, 2);
    return 0;
  });
  for (int update = 0; update < 2; update++) fixture.person.press('S', MK_ALT);
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT) + fixture.send(VNM_DELETEDCOUNT), 0) << fixture.owner->log;

  vmRollback(database.connection());
  EXPECT_EQ(vnRetrieve(window, 0, nullptr), 2);
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(1, 2) + " " + fixture.item(2, 1), "1 11 3");
}

TEST(Buttons, PaperAndPreviewShowTheTypedText) {
  constexpr int printAction = 15;
  constexpr int previewAction = 16;
  for (const int action : {printAction, previewAction}) {
    SCOPED_TRACE(action);
    TestTable table{{{"a", "char(20)", "edit.required=yes"}}, "null, 'y'"};
    table.statements = "footer(height=20) button(band=footer name=go text='&Go' x='0' y='0' height='18' width='40' action='" +
                       std::to_string(action) + "')";
    WindowFixture fixture(table.definition());
    std::string printed;
    fixture.owner->on(VNN_PRINTSTART, [&] {
      printed = fixture.item(1, 1);
      return 0;
    });
    const auto click = [&] {
      printed.clear();
      fixture.owner->takeLog();
      fixture.person.press('G', MK_ALT);
      const bool isShown = fixture.describe("vantile.print.preview") == "yes";
      fixture.modify("vantile.print.preview=no");
      return isShown ? fixture.item(1, 1) : printed;
    };

    // An empty item that needs a value can be shown as it is.
    EXPECT_EQ(click(), "null");

    // The user has to correct a text that is rejected.
    fixture.owner->on(VNN_ITEMCHANGED, [] { return int(VNR_CHANGE_REJECT); });
    fixture.owner->on(VNN_ITEMERROR, [] { return int(VNR_ERROR_NOMESSAGE); });
    fixture.person.type("w");
    EXPECT_EQ(click(), "");
    EXPECT_EQ(fixture.editText(), "w");
    EXPECT_NE(fixture.owner->log.find("BUTTONCLICKED (1, -1, go)"), std::string::npos) << fixture.owner->log;

    fixture.owner->on(VNN_ITEMCHANGED, [] { return int(VNR_CHANGE_ACCEPT); });
    EXPECT_EQ(click(), "w");
  }
}

TEST(Buttons, OwnerMayDestroyWindow) {
  WindowFixture fixture(rowsWithButton(deleteRowAction));
  fixture.owner->once(VNN_BUTTONCLICKING, [&] { fixture.window.destroyWindow(); });
  fixture.person.click(fixture.window, secondButton);
  EXPECT_FALSE(fixture.isOpen());
}

}  // namespace
}  // namespace vn
