// The current cell and its text while rows and the definition change around them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/clipboard.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/testing/byclock.h"
#include "vantile/rows/hostrows.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

const std::string twoByThree = TestTable{{{"a"}, {"b"}}, "5, 1, 5, 2, 7, 3"}.definition();

// Shows the rows of a NumbersDatabase. Only the amounts can be typed into.
struct AmountsWindow : WindowFixture {
  explicit AmountsWindow(const NumbersDatabase& database, const char* amountObject = "") : WindowFixture(definitionWith(amountObject)) {
    vnSetTrans(window.id(), database.connection());
    send(VNM_RETRIEVE);
  }

  static std::string definitionWith(const char* amountObject) {
    TestTable table = NumbersDatabase::asNeededTable();
    table.columns[0].object = "tabsequence=0";
    table.columns[1].object = amountObject;
    return table.definition();
  }
};

// Types over the text of the current cell.
void storeText(WindowFixture& fixture, const char* text) {
  fixture.person.press('A', MK_CONTROL);
  fixture.person.type(text);
  fixture.send(VNM_ACCEPTTEXT);
}

TEST(CellEditor, StartsInFirstCellThatCanHaveFocus) {
  {
    const TestTable table{{{"a", "long", "protect='1'"}, {"b", "long", "protect='0~tif(b = 1, 1, 0)'"}}, "1, 1, 2, 2"};
    EXPECT_EQ(WindowFixture(table.definition()).currentCellName(), "2 b");
  }
  const TestTable closed{{{"a", "long", "protect='1'"}, {"b", "long", "visible='0'"}}, "1, 1, 2, 2"};
  EXPECT_EQ(WindowFixture(closed.definition()).currentCellName(), "1 -");
}

TEST(CellEditor, TypedTextNeverPassesToAnotherRow) {
  // The first two rows have the same value, so the text of the cell alone does not reveal that the row has changed. The user types into
  // the next one only if he has asked for the change.
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> removeRow;
  } cases[] = {
      {"delete", [](WindowFixture& fixture) { fixture.send(VNM_DELETEROW); }},
      {"delete the last row",
       [](WindowFixture& fixture) {
         for (int row = 3; row > 1; row--) fixture.send(VNM_DELETEROW, 0, row);
         fixture.send(VNM_INSERTROW, 0, 1);
         fixture.send(VNM_DELETEROW);
       }},
      {"move to the filter buffer",
       [](WindowFixture& fixture) {
         vnRowsMove(fixture.window.id(), 1, 1, VNB_PRIMARY, fixture.window.id(), 0, VNB_FILTERED, VN_ROWS_MOVE);
       }},
      {"reset and insert",
       [](WindowFixture& fixture) {
         fixture.send(VNM_RESET);
         fixture.send(VNM_INSERTROW);
       }},
  };
  const std::function<void(WindowFixture&)> commands[] = {
      {},
      [](WindowFixture& fixture) { fixture.person.press(VK_F1 + 4); },
      [](WindowFixture& fixture) { fixture.send(WM_RBUTTONDOWN); },
  };
  for (const auto& [name, removeRow] : cases) {
    for (const auto& giveCommand : commands) {
      WindowFixture fixture(TestTable{{{"a", "long", "", "initial='5'"}, {"b"}}, "5, 1, 5, 2, 7, 3"}.definition());
      fixture.person.type("99");
      if (giveCommand) giveCommand(fixture);
      removeRow(fixture);
      fixture.settle();
      EXPECT_EQ(fixture.editText(), "5") << name;

      fixture.person.type("1");
      fixture.person.press(VK_TAB);
      EXPECT_EQ(fixture.item(1, 1), giveCommand ? "1" : "5") << name;
    }
  }
}

TEST(CellEditor, TypingGoesOnBelowARowDeletedByTheDeleteKey) {
  WindowFixture fixture(twoByThree);
  fixture.person.type("99");
  fixture.owner->once(VNN_KEYDOWN, [&] { fixture.send(VNM_DELETEROW); });
  fixture.person.press(VK_DELETE);
  fixture.person.type("8");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(1, 2), "8 2");
}

TEST(CellEditor, CellAndTextFollowTheirRow) {
  const auto moveRow = [](int row, int before) {
    return [=](WindowFixture& fixture) {
      vnRowsMove(fixture.window.id(), row, row, VNB_PRIMARY, fixture.window.id(), before, VNB_PRIMARY, VN_ROWS_MOVE);
    };
  };
  const struct {
    std::function<void(WindowFixture&)> change;
    int newRow;
    const char* notifications;
  } cases[] = {
      {moveRow(1, 3), 30, ""},
      {moveRow(1, 0), 29, "ROWFOCUSCHANGING (30, 29) ROWFOCUSCHANGED (29) ITEMFOCUSCHANGED (29, a)"},
      {moveRow(30, 32), 31, "ROWFOCUSCHANGING (30, 31) ROWFOCUSCHANGED (31) ITEMFOCUSCHANGED (31, a)"},
      {[](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 1); }, 29,
       "ROWFOCUSCHANGING (30, 29) ROWFOCUSCHANGED (29) ITEMFOCUSCHANGED (29, a)"},
      {[](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 50); }, 30, ""},
  };
  for (const auto& [change, newRow, notifications] : cases) {
    WindowFixture fixture(TestTable{{{"a"}}, numbersUpTo(60)}.definition());
    fixture.send(VNM_SCROLLTOROW, 0, 30);
    fixture.person.type("99");
    fixture.owner->takeLog();

    change(fixture);
    fixture.settle();
    EXPECT_EQ(fixture.owner->takeLog(), notifications);
    EXPECT_EQ(fixture.send(VNM_GETROW), newRow);
    EXPECT_EQ(fixture.editText(), "99");
    EXPECT_GE(std::stoi(fixture.describe("vantile.firstrowonpage")), 29);

    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(newRow, 1), "99");
  }
}

TEST(CellEditor, RowThatTheOwnerDoesNotLetGoStaysCurrentWhenItsNumberChanges) {
  const struct {
    VnMessage change;
    const char* currentCell;
  } cases[] = {{VNM_DELETEROW, "1 a"}, {VNM_INSERTROW, "3 a"}};
  for (const auto& [change, currentCell] : cases) {
    WindowFixture fixture(twoByThree);
    fixture.send(VNM_SCROLLTOROW, 0, 2);
    fixture.owner->on(VNN_ROWFOCUSCHANGING, [] { return 1; });
    fixture.send(change, 0, 1);
    EXPECT_EQ(fixture.currentCellName(), currentCell);

    fixture.person.type("99");
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(int(fixture.send(VNM_GETROW)), 1) + " " + fixture.item(int(fixture.send(VNM_GETROW)), 2), "99 2");
  }
}

TEST(CellEditor, MoveLeadsToTheChosenRowWhateverTheOwnerRemovesMeanwhile) {
  for (const int notice : {VNN_ITEMCHANGED, VNN_ROWFOCUSCHANGING}) {
    for (const int removed : {1, 3}) {
      WindowFixture fixture(twoByThree);
      fixture.person.press(VK_TAB);
      fixture.person.type("8");
      fixture.owner->once(notice, [&] { fixture.send(VNM_DELETEROW, 0, removed); });
      fixture.person.click(fixture.window, {10, 50});
      const int row = int(fixture.send(VNM_GETROW));
      EXPECT_EQ(fixture.item(row, 1), removed == 1 ? "7" : "5") << notice << " " << removed;
    }
  }
}

TEST(CellEditor, KeyDoesNotReachTheRowBelowIfItsOwnGoes) {
  for (const char* style : {"", "checkbox.text='A' checkbox.on='1' checkbox.off='0'"}) {
    for (const int key : {int('9'), VK_DELETE, VK_SPACE}) {
      WindowFixture fixture(TestTable{{{"a", "long", style}}, "5, 6, 7"}.definition());
      fixture.owner->once(VNN_KEYDOWN, [&] { fixture.send(VNM_DELETEROW); });
      fixture.person.press(key);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1) + fixture.item(2, 1), "67") << style << " " << key;
    }
  }
}

TEST(CellEditor, InsertedRowIsReturnedWithTheNumberThatItHasInTheEnd) {
  const struct {
    Param deletedRow;
    Param result;
  } cases[] = {{1, 1}, {2, VNE_FAILED}, {4, 2}};
  for (const auto& [deletedRow, result] : cases) {
    WindowFixture fixture(twoByThree);
    fixture.send(VNM_SCROLLTOROW, 0, 3);
    fixture.owner->once(VNN_ROWFOCUSCHANGED, [&] { fixture.send(VNM_DELETEROW, 0, deletedRow); });
    EXPECT_EQ(fixture.send(VNM_INSERTROW, 0, 2), result) << deletedRow;
  }
}

TEST(CellEditor, DeletingCurrentRowMovesToNeighbour) {
  WindowFixture fixture(twoByThree, {400, 200}, VNS_SELECTCURRENTROW);
  fixture.send(VNM_DELETEROW);
  EXPECT_EQ(fixture.owner->takeLog(), "");
  EXPECT_EQ(fixture.send(VNM_GETSELECTEDROW), 1) << "the next row takes the place, and the selection";

  vnSetCurrentRowCol(fixture.window.id(), 2, 2);
  fixture.owner->takeLog();
  fixture.send(VNM_DELETEROW);
  EXPECT_EQ(fixture.owner->takeLog(), "ROWFOCUSCHANGING (2, 1) ROWFOCUSCHANGED (1) ITEMFOCUSCHANGED (1, b)");

  fixture.send(VNM_DELETEROW);
  EXPECT_EQ(fixture.currentCellName(), "0 -");
  EXPECT_EQ(fixture.send(VNM_DELETEROW), VNE_BADROW);
}

TEST(CellEditor, RowFilteredOutDuringItsDeletionStaysUsable) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1, 2, 4"}.definition());
  const auto applyFilter = [&](const char* condition) {
    fixture.send(VNM_SETFILTER, 0, param(condition));
    fixture.send(VNM_FILTER);
  };
  vnSetCurrentRowCol(fixture.window.id(), 3, 1);
  fixture.owner->once(VNN_ROWFOCUSCHANGING, [&] { applyFilter("a < 4"); });
  EXPECT_EQ(fixture.send(VNM_DELETEROW), VNE_BADROW);

  applyFilter("");
  EXPECT_EQ(fixture.describe("evaluate('sum(a for all)', 1)"), "7");
}

TEST(CellEditor, RowsFetchedAsNeededLeaveCellAndTextAlone) {
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> fetchMore;
  } cases[] = {
      {"scroll",
       [](WindowFixture& fixture) {
         for (int page = 0; page < 3; page++) fixture.send(WM_VSCROLL, SB_PAGEDOWN);
       }},
      {"delete", [](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 8); }},
      {"modify", [](WindowFixture& fixture) { fixture.modify("vantile.retrieve.asneeded=no"); }},
  };
  const NumbersDatabase database(60);
  for (const auto& [name, fetchMore] : cases) {
    WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {400, 200}, VNS_VSCROLL);
    vnSetTrans(fixture.window.id(), database.connection());
    const Param firstBatch = fixture.send(VNM_RETRIEVE);
    vnSetCurrentRowCol(fixture.window.id(), 5, 2);
    fixture.person.type("99");
    fixture.owner->takeLog();

    fetchMore(fixture);
    fixture.settle();
    EXPECT_GT(fixture.send(VNM_ROWCOUNT), firstBatch) << name;
    EXPECT_EQ(fixture.currentCellName(), "5 amount") << name;
    EXPECT_EQ(fixture.editText(), "99") << name;
    EXPECT_EQ(fixture.owner->log.find("ROWFOCUSCHANGING ("), std::string::npos) << name;
  }
}

TEST(CellEditor, AddedRowsLeaveCellAndTextAlone) {
  const NumbersDatabase database(60);
  for (const char* settings : {"", "vantile.table.sort='id D'", "vantile.table.filter='id <> 7'", "vantile.retrieve.asneeded=yes"}) {
    SCOPED_TRACE(settings);
    TestTable table = NumbersDatabase::asNeededTable();
    WindowFixture fixture(table.definition(), {400, 200}, VNS_VSCROLL);
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_TRUE(fixture.modify("vantile.retrieve.asneeded=no " + std::string(settings)));
    fixture.send(VNM_RETRIEVE);
    fixture.send(VNM_SCROLLTOROW, 0, 20);
    vnSetCurrentRowCol(fixture.window.id(), 20, 2);
    const std::string id = fixture.item(20, 1);
    fixture.person.type("99");

    const Param rowCount = fixture.send(VNM_ROWCOUNT);
    fixture.owner->on(VNN_RETRIEVESTART, [] { return VNR_RETRIEVE_APPEND; });
    for (const int yields : {0, 1}) {
      vnRetrieve(fixture.window.id(), yields, nullptr);
      fixture.settle();
    }
    EXPECT_GT(fixture.send(VNM_ROWCOUNT), rowCount);
    EXPECT_EQ(fixture.item(int(fixture.send(VNM_GETROW)), 1), id);
    EXPECT_EQ(fixture.editText(), "99");
  }
}

// A typist looks at the paper and not at the screen.
TEST(CellEditor, KeysTypedWhileRowsArriveWaitForTheFirstCell) {
  const NumbersDatabase database(60);
  const struct {
    const char* settings;
    const char* firstId;
  } cases[] = {
      {"vantile.retrieve.asneeded=no", "1"},
      {"vantile.retrieve.asneeded=yes", "1"},
      {"vantile.table.sort='id D'", "60"},
      {"vantile.table.filter='id > 7'", "8"},
  };
  for (const auto& [settings, firstId] : cases) {
    SCOPED_TRACE(settings);
    WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {400, 200}, VNS_VSCROLL);
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_TRUE(fixture.modify(settings));

    // The keys arrive one by one between the rows, and the last one is an accelerator that has to keep its place behind them.
    std::vector<int> keys = {VK_TAB, '7', '5', VK_BACK, '2', VK_MENU, 'S'};
    fixture.owner->on(VNN_RETRIEVEROW, [&] {
      if (keys.empty()) return 0;
      const int key = keys.front();
      keys.erase(keys.begin());
      keyInput(key, /*down=*/true, key > VK_SPACE ? std::string(1, char(key)) : "");
      if (key != VK_MENU) keyInput(key, /*down=*/false);
      return 0;
    });
    std::string textAtAccelerator;
    fixture.owner->on(VNN_SYSCHAR, [&] {
      textAtAccelerator = fixture.editText();
      return 0;
    });
    vnRetrieve(fixture.window.id(), /*yields=*/1, nullptr);
    fixture.settle();
    keyInput(VK_MENU, /*down=*/false);
    fixture.settle();
    EXPECT_EQ(fixture.item(1, 1), firstId);
    EXPECT_EQ(fixture.currentCellName(), "1 amount");
    EXPECT_EQ(fixture.editText(), "72");
    EXPECT_EQ(textAtAccelerator, "72");
  }
}

TEST(CellEditor, RowsLoadedByTheHostLeaveCellAndTextAlone) {
  WindowFixture fixture(TestTable{.columns = {{"a", "number"}}, .data = "5, 6, 7", .table = "sort='a A'"}.definition());
  vnSetCurrentRowCol(fixture.window.id(), 2, 1);
  fixture.person.type("9");

  const std::int16_t one = 1;
  const void* const row[] = {&one};
  const void* const* const rows[] = {row};
  HostRows::Column columns[] = {{{}, HostRows::int16, 0}};
  const HostRows source{.columnCount = 1, .rowCount = 1, .rows = rows, .columns = columns, .flags = HostRows::arrangeAfterwards};
  fixture.send(VNM_LOADROWS, 0, param(&source));
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.currentCellName() + " " + fixture.editText(), "1 3 a 9");
}

TEST(CellEditor, LaterBatchGivesEmptyWindowCurrentRow) {
  const NumbersDatabase database(60);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  vnSetTrans(fixture.window.id(), database.connection());
  const int firstBatch = int(fixture.send(VNM_RETRIEVE));
  vnRowsMove(fixture.window.id(), 1, firstBatch, VNB_PRIMARY, fixture.window.id(), 0, VNB_FILTERED, VN_ROWS_MOVE);

  fixture.modify("vantile.retrieve.asneeded=no");
  EXPECT_EQ(fixture.currentCellName(), "1 id");
  EXPECT_EQ(fixture.editText(), std::to_string(firstBatch + 1));
}

TEST(CellEditor, RowsSideBySideAreReportedByDataRow) {
  TestTable table{{{"left"}}, numbersUpTo(5)};
  table.vantile = "rows_per_detail=2";
  table.statements = "column(band=detail name=right id=1 row_in_detail=2 tabsequence=20 x='60' y='0' width='58' height='18')";
  WindowFixture fixture(table.definition());
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.owner->takeLog(), "KEYDOWN (9, 0) ROWFOCUSCHANGING (1, 2) ROWFOCUSCHANGED (2) ITEMFOCUSCHANGED (2, right)");
  EXPECT_EQ(fixture.currentCellName(), "2 right");

  // The row moves to the left half of the next line.
  fixture.send(VNM_INSERTROW, 0, 1);
  EXPECT_EQ(fixture.currentCellName(), "3 left");
  EXPECT_EQ(fixture.editText(), "2");

  fixture.send(VNM_SCROLLLASTROW);
  EXPECT_EQ(fixture.currentCellName(), "6 right");
  EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), 4, 1), VN_OK);
  EXPECT_EQ(fixture.currentCellName(), "4 right");
}

TEST(CellEditor, SilentWindowReportsNoFocusChanges) {
  WindowFixture fixture(twoByThree, {400, 200}, VNS_SILENT);
  fixture.send(VNM_SCROLLTOROW, 0, 3);
  EXPECT_EQ(fixture.currentCellName(), "3 a");
  EXPECT_EQ(fixture.owner->takeLog(), "");
}

TEST(CellEditor, TypedTextStaysWithItsColumnWhenDefinitionChanges) {
  const struct {
    const char* statements;
    const char* currentCell;
  } cases[] = {
      {"b.tabsequence=5", "1 a"},
      {"destroy b", "1 a"},
      {"a.edit.autohscroll=yes", "1 a"},  // This replaces the edit window.
      {"a.tabsequence=0", "1 -"},
      {"a.visible=0", "1 -"},
      {"destroy a create column(band=detail name=c id=2 tabsequence=10 x='0' y='0' width='58' height='18')", "1 -"},
  };
  for (const auto& [statements, currentCell] : cases) {
    WindowFixture fixture(twoByThree);
    fixture.person.type("99");
    EXPECT_TRUE(fixture.modify(statements)) << statements;
    fixture.settle();
    EXPECT_EQ(fixture.currentCellName(), currentCell) << statements;

    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE) << statements;
    EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(1, 2), "99 1") << statements;
  }
}

TEST(CellEditor, ColumnLeavingTabOrderPassesFocusToNext) {
  WindowFixture fixture(twoByThree);
  fixture.person.type("99");
  EXPECT_EQ(fixture.send(VNM_SETTABORDER, 1, 0), 10);
  EXPECT_EQ(fixture.currentCellName(), "1 b");
  EXPECT_EQ(fixture.item(1, 1), "99");
  EXPECT_EQ(fixture.editText(), "1");

  fixture.send(VNM_SETTABORDER, 2, 0);
  EXPECT_EQ(fixture.currentCellName(), "1 -");
}

TEST(CellEditor, EditingGoesOnInTheSameColumnAfterReadOnly) {
  WindowFixture fixture(twoByThree);
  fixture.person.press(VK_TAB);
  fixture.modify("vantile.readonly=yes");
  EXPECT_EQ(fixture.currentCellName(), "1 -");
  fixture.person.press(VK_DOWN);

  fixture.modify("vantile.readonly=no");
  EXPECT_EQ(fixture.currentCellName(), "2 b");
  fixture.person.type("7");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(2, 2), "7");
}

TEST(CellEditor, TypingGoesOnAtTheCaretAfterReadOnly) {
  WindowFixture fixture(twoByThree);
  fixture.person.type("58");
  fixture.person.press(VK_LEFT);
  fixture.modify("vantile.readonly=yes");
  EXPECT_EQ(fixture.item(1, 1), "58");
  fixture.modify("vantile.readonly=no");
  fixture.person.type("7");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 1), "578");
}

// The text would otherwise lack what was typed meanwhile.
TEST(CellEditor, KeysThatReadOnlyHasRefusedEndTheText) {
  WindowFixture fixture(TestTable{{{"a", "decimal(2)"}}, "5"}.definition());
  fixture.person.type("12");
  fixture.modify("vantile.readonly=yes");
  fixture.person.type("50.");
  fixture.modify("vantile.readonly=no");
  fixture.person.type("75");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 1), "12");

  fixture.person.press(VK_END);
  fixture.person.type("50.75");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 1), "1250.75");
}

// A program may retrieve by a clock, or because the user has pressed a key or a button.
TEST(CellEditor, RestOfTextEntersNoRowThatReplacesItsOwn) {
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> replaceRows;
    const char* firstRowOnRequest;
  } cases[] = {
      {"retrieve", [](WindowFixture& fixture) { fixture.send(VNM_RETRIEVE); }, "2 10"},
      {"query mode", [](WindowFixture& fixture) { fixture.modify("vantile.querymode=yes"); }, "2 null"},
      {"query mode on and off", [](WindowFixture& fixture) { fixture.modify("vantile.querymode=yes vantile.querymode=no"); }, "2 10"},
  };
  const NumbersDatabase database(3);
  for (const auto& [name, replaceRows, firstRowOnRequest] : cases) {
    for (const bool isRequested : {false, true}) {
      WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
      vnSetTrans(fixture.window.id(), database.connection());
      fixture.send(VNM_RETRIEVE);
      ASSERT_EQ(vnSetCurrentRowCol(fixture.window.id(), 3, 2), VN_OK);
      fixture.person.type("4");
      if (isRequested) fixture.person.press(VK_F1 + 4);
      replaceRows(fixture);

      const auto firstRow = [&] { return fixture.item(1, 1) + " " + fixture.item(1, 2); };
      const std::string untouched = firstRow();
      fixture.person.type("2");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(firstRow(), isRequested ? firstRowOnRequest : untouched) << name;
    }
  }
}

// The user goes to the third row. Some programs then save and retrieve, which makes the first row the current one.
TEST(CellEditor, TextForAChosenCellEntersNoRowThatReplacesItsOwn) {
  const NumbersDatabase database(3);
  const std::function<void(WindowFixture&)> choices[] = {
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.window, {70, 45});
      },
      [](WindowFixture& fixture) { fixture.person.press(VK_DOWN); },
      [](WindowFixture& fixture) { fixture.person.press(VK_TAB); },
  };
  constexpr int noNotice = 0;
  const struct {
    const char* name;
    int refreshesAt;
    std::function<void(WindowFixture&)> giveCommand;
    const char* amounts;
  } cases[] = {
      {"at the move to the row", VNN_ROWFOCUSCHANGED, {}, "10 20 7"},
      {"at the move to the cell", VNN_ITEMFOCUSCHANGED, {}, "10 20 7"},
      {"before the move", VNN_ROWFOCUSCHANGING, {}, "10 20 7"},
      {"by a clock", noNotice, [](WindowFixture& fixture) { fixture.send(VNM_RETRIEVE); }, "10 20 7"},
      {"by a clock that chooses a row", noNotice,
       [](WindowFixture& fixture) {
         fixture.send(VNM_RETRIEVE);
         fixture.send(VNM_SCROLLTOROW, 0, 1);
       },
       "7 20 30"},
      {"by a key", VNN_KEYDOWN, [](WindowFixture& fixture) { fixture.person.press(VK_F1 + 4); }, "7 20 30"},
      {"by a button", noNotice,
       [](WindowFixture& fixture) {
         fixture.person.click(fixture.window, {205, 25});
       },
       "7 20 30"},
      {"by a text", VNN_LEFTBUTTONUP,
       [](WindowFixture& fixture) {
         fixture.person.click(fixture.window, {250, 25});
       },
       "7 20 30"},
      {"by a double click", VNN_DOUBLECLICKED,
       [](WindowFixture& fixture) {
         fixture.person.doubleClick(fixture.window, {100, 45});
       },
       "10 20 7"},
  };
  for (const auto& [name, refreshesAt, giveCommand, amounts] : cases) {
    for (const auto& choose : choices) {
      TestTable table = NumbersDatabase::asNeededTable();
      table.columns[0].object = "tabsequence=0";
      table.statements =
          "button(band=detail name=r text='R' action='2' x='200' y='0' width='30' height='18') "
          "text(band=detail name=t text='Refresh' x='240' y='0' width='50' height='18')";
      WindowFixture fixture(table.definition());
      vnSetTrans(fixture.window.id(), database.connection());
      fixture.send(VNM_RETRIEVE);
      vnSetCurrentRowCol(fixture.window.id(), 2, 2);

      const auto refreshOnce = [&] { fixture.owner->once(refreshesAt, [&] { fixture.send(VNM_RETRIEVE); }); };
      if (refreshesAt && !giveCommand) refreshOnce();
      choose(fixture);
      if (refreshesAt && giveCommand) refreshOnce();
      if (giveCommand) giveCommand(fixture);
      storeText(fixture, "7");
      EXPECT_EQ(fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2), amounts) << name << " " << &choose - choices;
    }
  }
}

// Somebody else has deleted the record to which the user is going, or the program deletes it itself. He may have typed before.
TEST(CellEditor, TextForAChosenRecordThatHasGoneEntersNoOther) {
  const std::function<void(WindowFixture&)> choices[] = {
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.window, {70, 45});
      },
      [](WindowFixture& fixture) { fixture.person.press(VK_DOWN); },
      [](WindowFixture& fixture) { fixture.person.press(VK_RETURN); },
  };
  const auto retrieveWithoutRecord = [](WindowFixture& fixture) {
    fixture.modify("vantile.table.select='select id, amount from numbers where id <> 3 order by id'");
    fixture.send(VNM_RETRIEVE);
  };
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> takeRecord;
    const char* amounts;
  } cases[] = {
      {"retrieve", retrieveWithoutRecord, "10 20 40"},
      {"delete", [](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 3); }, "10 20 40"},
      {"retrieve and return",
       [&](WindowFixture& fixture) {
         retrieveWithoutRecord(fixture);
         vnSetCurrentRowCol(fixture.window.id(), 2, 2);
       },
       "10 20 40"},
      {"retrieve and choose",
       [&](WindowFixture& fixture) {
         retrieveWithoutRecord(fixture);
         vnSetCurrentRowCol(fixture.window.id(), 3, 2);
       },
       "10 20 7"},
  };
  const NumbersDatabase database(4);
  for (const int notice : {VNN_CLICKED, VNN_ITEMCHANGED, VNN_ROWFOCUSCHANGING}) {
    for (const auto& choose : choices) {
      if (notice == VNN_CLICKED && &choose != choices) continue;
      for (const auto& [name, takeRecord, amounts] : cases) {
        // A text that is just being accepted keeps the program from going elsewhere.
        if (notice == VNN_ITEMCHANGED && std::string(name) == "retrieve and choose") continue;

        AmountsWindow fixture(database);
        vnSetCurrentRowCol(fixture.window.id(), 2, 2);
        if (notice == VNN_ITEMCHANGED) fixture.person.type("20");
        fixture.owner->once(notice, [&] { takeRecord(fixture); });
        choose(fixture);
        storeText(fixture, "7");
        EXPECT_EQ(fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2), amounts)
            << notice << " " << &choose - choices << " " << name;
      }
    }
  }
}

// He must not write into the neighbors of the record, either. He is free again as soon as he does something else, or the program chooses a
// cell.
TEST(CellEditor, NoKeyLeadsOnFromAClickOnARecordThatHasGone) {
  struct Key {
    int code;
    int modifiers = 0;
  };
  const NumbersDatabase database(4);
  const auto clickLostRecord = [](WindowFixture& fixture, int notice, int currentRow = 2, const std::function<void()>& warn = {}) {
    vnSetCurrentRowCol(fixture.window.id(), currentRow, 2);
    if (notice == VNN_ITEMCHANGED) fixture.person.type("21");
    fixture.owner->once(notice, [&] {
      fixture.modify("vantile.table.select='select id, amount from numbers where id <> 3 order by id'");
      fixture.send(VNM_RETRIEVE);
      if (warn) warn();
    });
    fixture.person.click(fixture.window, {70, 45});
  };
  const auto amountsAfterText = [](WindowFixture& fixture) {
    fixture.person.type("7");
    fixture.send(VNM_ACCEPTTEXT);
    return fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2);
  };
  for (const int notice : {VNN_CLICKED, VNN_ITEMCHANGED, VNN_ROWFOCUSCHANGING, VNN_ROWFOCUSCHANGED}) {
    for (const Key key : {Key{VK_TAB}, Key{VK_TAB, MK_SHIFT}, Key{VK_RETURN}, Key{VK_DOWN}, Key{VK_UP}, Key{VK_HOME}, Key{VK_END},
                          Key{VK_NEXT}, Key{VK_END, MK_CONTROL}, Key{'V', MK_CONTROL}}) {
      AmountsWindow fixture(database);
      clickLostRecord(fixture, notice);
      fixture.person.press(key.code, key.modifiers);
      fixture.person.type("5");
      fixture.person.press(VK_TAB);
      EXPECT_EQ(amountsAfterText(fixture), "10 20 40") << notice << " " << key.code;
    }
  }

  // The record can be the current one, and the program may read the rows again when the button comes up.
  for (const int currentRow : {2, 3}) {
    for (const bool readsAgain : {false, true}) {
      AmountsWindow fixture(database);
      if (readsAgain) fixture.owner->on(VNN_LEFTBUTTONUP, [&] { return fixture.send(VNM_RETRIEVE), 0; });
      clickLostRecord(fixture, VNN_CLICKED, currentRow);
      EXPECT_EQ(amountsAfterText(fixture), "10 20 40") << currentRow << " " << readsAgain;
    }
  }

  // The program says that the record has gone.
  for (const int currentRow : {2, 3}) {
    AmountsWindow fixture(database);
    fixture.window.setFocus();
    fixture.person.onNextModal([&](Window) { fixture.person.press(VK_RETURN); });
    clickLostRecord(fixture, VNN_CLICKED, currentRow, [&] { messageBox(fixture.window, "Somebody has deleted this record.", "", MB_OK); });
    fixture.person.press(VK_DOWN);
    EXPECT_EQ(amountsAfterText(fixture), "10 7 40") << currentRow;
  }

  const std::function<void(WindowFixture&)> waysOut[] = {
      [](WindowFixture& fixture) { fixture.person.press(VK_ESCAPE); },
      [](WindowFixture& fixture) { fixture.person.press(VK_F1 + 1); },
      [](WindowFixture&) { focusOtherWindow(); },
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.window, {70, 5});
      },
      [](WindowFixture& fixture) { vnSetCurrentRowCol(fixture.window.id(), 1, 2); },
  };
  for (const auto& takeWayOut : waysOut) {
    AmountsWindow fixture(database);
    clickLostRecord(fixture, VNN_ROWFOCUSCHANGED);
    takeWayOut(fixture);
    fixture.window.setFocus();
    fixture.person.press(VK_DOWN);
    EXPECT_EQ(amountsAfterText(fixture), "10 7 40") << &takeWayOut - waysOut;
  }
}

TEST(CellEditor, RefreshedRecordTakesTheTextForItsChosenCell) {
  const NumbersDatabase database(1);
  AmountsWindow fixture(database);
  fixture.person.click(fixture.window, {70, 5});
  fixture.send(VNM_RETRIEVE);
  storeText(fixture, "7");
  EXPECT_EQ(fixture.item(1, 2), "7");
}

// Tab is not meant for the entries of the list that the clock has closed, whatever the user has pressed for them. The list has no entry for
// the digit, which only a cell with a text takes.
TEST(CellEditor, TabLeadsOnFromTheOpenListOfTheUserAfterAClockHasReadTheRows) {
  const NumbersDatabase database(3);
  for (const auto& [object, amountBehindDigit] : {std::pair("ddlb.limit=0", "20"), std::pair("ddlb.limit=0 ddlb.allowedit=yes", "2")}) {
    for (const std::vector<int>& keys : std::vector<std::vector<int>>{{}, {VK_ESCAPE}, {'2'}, {'2', VK_RETURN}}) {
      AmountsWindow fixture(database, object);
      vnSetCurrentRowCol(fixture.window.id(), 2, 2);
      fixture.person.press(VK_F4);
      ASSERT_TRUE(fixture.listWindow());
      doByClock(fixture.person, [&] { fixture.send(VNM_RETRIEVE); });
      for (const int key : keys) key == '2' ? fixture.person.type("2") : fixture.person.press(key);
      fixture.person.press(VK_TAB);
      EXPECT_EQ(fixture.send(VNM_GETROW), 3) << object << " " << keys.size();
      EXPECT_EQ(fixture.item(2, 2), std::ranges::count(keys, '2') ? amountBehindDigit : "20") << object << " " << keys.size();
    }
  }
}

// A clock saves and retrieves, and the first record becomes the current one. The user does not look at the screen.
TEST(CellEditor, NextKeyActsOnTheRecordOfTheUserAfterAClockHasReadTheRows) {
  const struct {
    const char* begun;
    int key;
    const char* rest;
    const char* amounts;
  } cases[] = {
      {"", VK_END, "5", "10 20 305 40"}, {"", VK_HOME, "5", "10 20 530 40"}, {"", VK_DOWN, "5", "10 20 30 5"},
      {"", VK_UP, "5", "10 5 30 40"},    {"", VK_DELETE, "5", "10 20 5 40"}, {"5", 0, "6", "10 20 56 40"},
      {"5", VK_DOWN, "6", "10 20 5 6"},  {"5", VK_RETURN, "6", "10 20 5 6"}, {"5", VK_TAB, "6", "10 20 5 6"},
      {"5", VK_BACK, "6", "10 20 6 40"},
  };
  const NumbersDatabase database(4);
  for (const auto& [begun, key, rest, amounts] : cases) {
    for (const bool isRefused : {false, true}) {
      ASSERT_EQ(vmExecute(database.connection(), "update numbers set amount = 10 * id"), 0);
      AmountsWindow fixture(database);
      vnSetCurrentRowCol(fixture.window.id(), 3, 2);
      fixture.person.press('A', MK_CONTROL);
      fixture.person.type(begun);
      doByClock(fixture.person, [&] {
        EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
        fixture.send(VNM_RETRIEVE);
      });
      if (isRefused) fixture.owner->on(VNN_ROWFOCUSCHANGING, [] { return 1; });
      if (key) fixture.person.press(key);
      fixture.person.type(rest);
      fixture.send(VNM_ACCEPTTEXT);
      const auto items = [&] {
        return fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2) + " " + fixture.item(4, 2);
      };
      EXPECT_EQ(items(), isRefused ? std::string("10 20 ") + (*begun ? begun : "30") + " 40" : amounts) << begun << " " << key;
    }
  }
}

TEST(CellEditor, CopiesTheItemOfTheUserAfterAClockHasReadTheRows) {
  const NumbersDatabase database(3);
  AmountsWindow fixture(database);
  vnSetCurrentRowCol(fixture.window.id(), 3, 2);
  fixture.person.press('A', MK_CONTROL);
  doByClock(fixture.person, [&] { fixture.send(VNM_RETRIEVE); });
  fixture.person.press('C', MK_CONTROL);
  EXPECT_EQ(getClipboardData(CF_TEXT), "30");

  // Nothing is copied in place of a record that has gone.
  fixture.modify("vantile.table.select='select id, amount from numbers where id <> 3 order by id'");
  doByClock(fixture.person, [&] { fixture.send(VNM_RETRIEVE); });
  fixture.person.press('C', MK_CONTROL);
  EXPECT_EQ(getClipboardData(CF_TEXT), "30");
}

// The program saves and reads the only record behind each code, at once or by a clock.
TEST(CellEditor, EachCodeReplacesTheOneBeforeInTheSameRecord) {
  const NumbersDatabase database(1);
  for (const int key : {VK_RETURN, VK_TAB, VK_DOWN}) {
    for (const bool isByClock : {false, true}) {
      AmountsWindow fixture(database);
      const auto refresh = [&] {
        fixture.send(VNM_UPDATE);
        fixture.send(VNM_RETRIEVE);
        return 0;
      };
      if (!isByClock) fixture.owner->on(VNN_ITEMCHANGED, refresh);
      std::string codes;
      for (const char* const code : {"4", "5", "6"}) {
        fixture.person.type(code);
        codes += fixture.editText() + " ";
        fixture.person.press(key);
        if (!isByClock) continue;
        doByClock(fixture.person, [&] {
          refresh();
          vnSetCurrentRowCol(fixture.window.id(), 1, 2);
        });
      }
      EXPECT_EQ(codes, "4 5 6 ") << key << " " << isByClock;
    }
  }
}

// The program saves and reads the rows when it hears of the key behind a text. The next text does not continue it.
TEST(CellEditor, TextEndsWithItsKeyAlsoIfTheProgramReadsTheRowsThen) {
  const NumbersDatabase database(3);
  AmountsWindow fixture(database);
  vnSetCurrentRowCol(fixture.window.id(), 3, 2);
  fixture.person.press('A', MK_CONTROL);
  fixture.person.type("5");
  fixture.owner->once(VNN_KEYDOWN, [&] {
    fixture.send(VNM_UPDATE);
    fixture.send(VNM_RETRIEVE);
  });
  fixture.person.press(VK_TAB);
  fixture.person.type("6");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2), "10 20 5");
}

// The program saves and reads the rows when it hears of the key, which makes the first row the current one. It may also choose that row.
TEST(CellEditor, KeyLeadsOnFromTheRecordOfTheUserAlsoIfTheProgramReadsTheRowsThen) {
  const struct {
    int notice;
    int key;
    int row;
    bool choosesFirstRow;
    const char* amounts;
  } cases[] = {
      {VNN_ITEMCHANGED, VK_RETURN, 3, false, "10 20 6"}, {VNN_ITEMCHANGED, VK_DOWN, 3, false, "10 20 6"},
      {VNN_ITEMCHANGED, VK_TAB, 3, false, "10 20 6"},    {VNN_ITEMCHANGED, VK_RETURN, 2, false, "10 5 6"},
      {VNN_ITEMCHANGED, VK_RETURN, 3, true, "6 20 5"},   {VNN_ENTER, VK_RETURN, 3, false, "10 20 6"},
      {VNN_ENTER, VK_RETURN, 2, false, "10 5 6"},        {VNN_ENTER, VK_RETURN, 3, true, "10 6 5"},
  };
  const NumbersDatabase database(3);
  for (const auto& [notice, key, row, choosesFirstRow, amounts] : cases) {
    ASSERT_EQ(vmExecute(database.connection(), "update numbers set amount = 10 * id"), 0);
    AmountsWindow fixture(database);
    vnSetCurrentRowCol(fixture.window.id(), row, 2);
    fixture.owner->once(notice, [&, isFirstChosen = choosesFirstRow] {
      fixture.send(VNM_UPDATE);
      fixture.send(VNM_RETRIEVE);
      if (isFirstChosen) fixture.send(VNM_SCROLLFIRSTROW);
    });
    fixture.person.type("5");
    fixture.person.press(key);
    fixture.person.type("6");
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2), amounts)
        << notice << " " << key << " " << row << " " << choosesFirstRow;
  }
}

TEST(CellEditor, KeyThatChoosesAnEntryLeadsOnFromItsRecord) {
  const NumbersDatabase database(3);
  TestTable table = NumbersDatabase::asNeededTable();
  table.columns[0].object = "tabsequence=0";
  table.columns[1].object = "ddlb.limit=0";
  table.columns[1].column = "values='Few~t10/Some~t20/Many~t30'";
  for (const int key : {VK_RETURN, VK_TAB}) {
    WindowFixture fixture(table.definition());
    vnSetTrans(fixture.window.id(), database.connection());
    fixture.send(VNM_RETRIEVE);
    vnSetCurrentRowCol(fixture.window.id(), 2, 2);
    fixture.owner->once(VNN_ITEMCHANGED, [&] {
      fixture.send(VNM_UPDATE);
      fixture.send(VNM_RETRIEVE);
    });
    fixture.person.press(VK_F4);
    fixture.person.type("m");
    fixture.person.press(key);
    EXPECT_EQ(fixture.send(VNM_GETROW), 3) << key;
  }
}

// Scanners enter pairs of codes into the only record, which the program saves and reads behind each pair.
TEST(CellEditor, OnlyRecordTakesTheNextCodesFromItsFirstCellOn) {
  const NumbersDatabase database(1);
  for (const auto& [notice, key] : {std::pair(VNN_ITEMCHANGED, VK_TAB), std::pair(VNN_ENTER, VK_RETURN), std::pair(VNN_TABOUT, VK_TAB)}) {
    WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
    vnSetTrans(fixture.window.id(), database.connection());
    fixture.send(VNM_RETRIEVE);
    vnSetCurrentRowCol(fixture.window.id(), 1, 2);
    fixture.owner->once(notice, [&] {
      fixture.send(VNM_UPDATE);
      fixture.send(VNM_RETRIEVE);
    });
    fixture.person.type("5");
    fixture.person.press(key);
    EXPECT_EQ(fixture.send(VNM_GETCOLUMN), 1) << notice;
  }
}

// No row is left, for example because the program has filtered out what is done.
TEST(CellEditor, EnterMayTakeAllRowsAway) {
  WindowFixture fixture(twoByThree);
  fixture.owner->once(VNN_ENTER, [&] { fixture.send(VNM_RESET); });
  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 0);
}

// The user goes to a record and may give a command. Long after that, a clock takes the record away.
TEST(CellEditor, TextForARecordEntersNoOtherThatAClockShows) {
  const std::function<void(WindowFixture&)> commands[] = {
      [](WindowFixture&) {},
      [](WindowFixture& fixture) { fixture.person.press('A', MK_CONTROL); },
      [](WindowFixture& fixture) { fixture.person.press(VK_F1 + 1); },
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.window, {300, 150});
      },
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.window, {70, 25}, VK_RBUTTON);
      },
      [](WindowFixture& fixture) {
        focusOtherWindow();
        fixture.window.setFocus();
      },
  };
  const auto filter = [](WindowFixture& fixture, const char* condition) {
    fixture.send(VNM_SETFILTER, 0, param(condition));
    fixture.send(VNM_FILTER);
  };
  const struct {
    const char* name;
    int row;
    std::function<void(WindowFixture&)> work;
    const char* amounts;
  } cases[] = {
      {"retrieve", 3, [](WindowFixture& fixture) { fixture.send(VNM_RETRIEVE); }, "10 20 7"},
      {"retrieve the same record", 1, [](WindowFixture& fixture) { fixture.send(VNM_RETRIEVE); }, "7 20 30"},
      {"retrieve without the record", 1,
       [](WindowFixture& fixture) {
         fixture.modify("vantile.table.select='select id, amount from numbers where id > 1 order by id'");
         fixture.send(VNM_RETRIEVE);
       },
       "20 30 40"},
      {"filter", 1, [&](WindowFixture& fixture) { filter(fixture, "id > 1"); }, "20 30 40"},
      {"delete", 1, [](WindowFixture& fixture) { fixture.send(VNM_DELETEROW); }, "20 30 40"},
      {"next row", 1, [](WindowFixture& fixture) { fixture.send(VNM_SCROLLNEXTROW); }, "10 20 30"},
      {"chosen row", 1, [](WindowFixture& fixture) { vnSetCurrentRowCol(fixture.window.id(), 2, 2); }, "10 7 30"},
  };
  const NumbersDatabase database(4);
  for (const auto& [name, row, work, amounts] : cases) {
    for (const auto& giveCommand : commands) {
      AmountsWindow fixture(database);
      fixture.person.click(fixture.window, {70, row * 20 - 15});
      giveCommand(fixture);
      doByClock(fixture.person, [&] { work(fixture); });
      storeText(fixture, "7");
      EXPECT_EQ(fixture.item(1, 2) + " " + fixture.item(2, 2) + " " + fixture.item(3, 2), amounts)
          << name << " " << &giveCommand - commands;
    }
  }
}

// A program without a database inserts all rows again.
TEST(CellEditor, TextForARecordEntersNoOtherThatTheProgramFillsIn) {
  using Names = std::vector<const char*>;
  const struct {
    int chosenRow;
    Names newNames;
    const char* firstName;
  } cases[] = {
      {3, {"Anna", "Bo", "Cleo"}, "Anna"},
      {1, {"Anna", "Bo", "Cleo"}, "7"},
      {1, {"Zoe", "Anna", "Bo"}, "Zoe"},
      {1, {nullptr, "Bo", "Cleo"}, "null"},
      {3, {nullptr}, "7"},  // The program offers one new record, and has set its city.
  };
  for (const auto& [chosenRow, newNames, firstName] : cases) {
    WindowFixture fixture(TestTable{{{"name", "char(10)"}, {"city", "char(10)"}}, ""}.definition());
    const auto fill = [&](const Names& names) {
      fixture.send(VNM_RESET);
      for (const char* const name : names) {
        const int row = int(fixture.send(VNM_INSERTROW));
        vnSetItemString(fixture.window.id(), row, 2, "Graz");
        if (name) vnSetItemString(fixture.window.id(), row, 1, name);
      }
    };
    fill({"Anna", "Bo", "Cleo"});
    fixture.person.click(fixture.window, {10, chosenRow * 20 - 15});
    doByClock(fixture.person, [&] { fill(newNames); });
    storeText(fixture, "7");
    EXPECT_EQ(fixture.item(1, 1), firstName) << chosenRow << " " << newNames.size();
  }
}

TEST(CellEditor, UserTypesAtOnceWhereAClockTakesHimAfterHisAnswer) {
  const NumbersDatabase database(3);
  AmountsWindow fixture(database);
  fixture.person.click(fixture.window, {70, 45});
  fixture.person.onNextModal([&](Window) { fixture.person.press(VK_RETURN); });
  doByClock(fixture.person, [&] {
    messageBox(fixture.window, "Others have changed rows. Read them now?", "", MB_OK);
    fixture.send(VNM_RETRIEVE);
  });
  storeText(fixture, "7");
  EXPECT_EQ(fixture.item(1, 2), "7");
}

// A careful program saves and retrieves by a clock, and takes the user back to his record.
TEST(CellEditor, TypingGoesOnAtTheCaretWhenTheProgramReturnsToTheRecord) {
  const std::function<void(WindowFixture&)> returns[] = {
      [](WindowFixture& fixture) { vnSetCurrentRowCol(fixture.window.id(), 3, 2); },
      [](WindowFixture& fixture) { fixture.send(VNM_SCROLLTOROW, 0, 3); },
  };
  const struct {
    const char* format;
    bool isLate;
  } cases[] = {{"", false}, {"", true}, {"format='#,##0.00'", false}};
  const NumbersDatabase database(3);
  for (const auto& returnToRecord : returns) {
    for (const auto& [format, isLate] : cases) {
      AmountsWindow fixture(database, format);
      vnSetCurrentRowCol(fixture.window.id(), 3, 2);
      fixture.person.type("58");
      fixture.person.press(VK_LEFT);
      doByClock(fixture.person, [&] {
        EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
        fixture.send(VNM_RETRIEVE);
        if (!isLate) returnToRecord(fixture);
      });
      if (isLate) {
        fixture.person.type("6");
        doByClock(fixture.person, [&] { returnToRecord(fixture); });
      }
      fixture.person.type("7");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(3, 2), isLate ? "5678" : "578") << &returnToRecord - returns << format;
    }
  }
}

TEST(CellEditor, CaretStaysInAnUntouchedTextWhenTheProgramReturnsToTheRecord) {
  const struct {
    std::vector<int> keys;
    int newAmount;
    const char* amount;
  } cases[] = {
      {{}, 30, "7"},       {{VK_END}, 30, "307"},  {{VK_HOME}, 30, "730"},           {{VK_HOME, VK_RIGHT}, 30, "370"},
      {{VK_END}, 45, "7"}, {{VK_RETURN}, 30, "7"}, {{VK_RETURN, VK_END}, 30, "307"}, {{VK_DOWN, VK_HOME}, 30, "730"},
  };
  const NumbersDatabase database(3);
  const auto setAmount = [&](int amount) {
    EXPECT_EQ(vmExecute(database.connection(), ("update numbers set amount = " + std::to_string(amount) + " where id = 3").c_str()), 0);
  };
  for (const auto& [keys, newAmount, amount] : cases) {
    setAmount(30);
    AmountsWindow fixture(database);
    fixture.person.click(fixture.window, {70, 45});
    fixture.person.press('A', MK_CONTROL);
    for (const int key : keys) fixture.person.press(key);
    doByClock(fixture.person, [&] {
      setAmount(newAmount);
      fixture.send(VNM_RETRIEVE);
      vnSetCurrentRowCol(fixture.window.id(), 3, 2);
    });
    fixture.person.type("7");
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(3, 2), amount) << newAmount;
  }
}

// The rest of the text is for the row that the clock has left. The program may also go on in answer to a key.
TEST(CellEditor, OnlyAClockThatGoesToTheNextRowEndsTheText) {
  const struct {
    std::function<void(WindowFixture&, const std::function<void()>&)> run;
    const char* items;
  } cases[] = {
      {[](WindowFixture& fixture, const std::function<void()>& work) { doByClock(fixture.person, work); }, "9 5"},
      {[](WindowFixture& fixture, const std::function<void()>& work) {
         fixture.owner->once(VNN_KEYDOWN, work);
         fixture.person.press(VK_NEXT, MK_CONTROL);
       },
       "9 58"},
  };
  for (const auto& [run, items] : cases) {
    WindowFixture fixture(TestTable{{{"a"}}, "5, 5, 7"}.definition());
    fixture.person.type("9");
    run(fixture, [&] { fixture.send(VNM_SCROLLNEXTROW); });
    fixture.person.press(VK_F1 + 1);
    fixture.editWindow().sendMessage(EM_SETSEL, -1, -1);
    fixture.person.type("8");
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(2, 1), items);
  }
}

// Whoever enters one code after the other does not look at the screen.
TEST(CellEditor, EachCodeEntersTheRecordThatTheProgramOffersNext) {
  for (const int notice : {VNN_ITEMCHANGED, VNN_ITEMFOCUSCHANGED}) {
    for (const int key : {VK_RETURN, VK_TAB, VK_DOWN}) {
      // Only Tab leads to the second cell.
      if (notice == VNN_ITEMFOCUSCHANGED && key != VK_TAB) continue;

      TestTable table{.columns = {{"code", "char(10)"}, {"remark", "char(10)"}}};
      table.data = "'', ''";
      WindowFixture fixture(table.definition());
      vnSetCurrentRowCol(fixture.window.id(), 1, 1);
      std::string codes;
      for (const char* const code : {"4711", "4712", "4713"}) {
        fixture.owner->once(notice, [&] {
          fixture.send(VNM_RESET);
          fixture.send(VNM_INSERTROW);
        });
        fixture.person.type(code);
        codes += fixture.editText() + " ";
        fixture.person.press(key);
      }
      EXPECT_EQ(codes, "4711 4712 4713 ") << notice << " " << key;
    }
  }
}

// The stored value reads otherwise than the half of the text that has been typed by then.
TEST(CellEditor, TypedTextComesBackAsItWasAfterReadOnly) {
  const struct {
    const char* type;
    const char* format;
    const char* begin;
    const char* rest;
    const char* item;
  } cases[] = {
      {"decimal(2)", "", "12.", "50", "12.5"},
      {"decimal(2)", "", "12.0", "5", "12.05"},
      {"decimal(2)", "", "-0", ".5", "-0.5"},
      {"decimal(2)", "format='#,##0.00'", "12", "34", "1234"},
      {"date", "format='dd/mm/yyyy'", "3/4/", "2025", "2025-04-03"},
      {"time", "format='hh:mm'", "9:3", "5", "09:35:00:000000"},
      {"time", "editmask.mask='HH:MM'", "2", "0", "20:00:00:000000"},
      {"time", "editmask.mask='HH:MM'", "23", "\b0", "20:00:00:000000"},
      {"decimal(2)", "editmask.mask='#,##0.00'", "09", "59", "959"},
  };
  for (const auto& [type, format, begin, rest, item] : cases) {
    WindowFixture fixture(TestTable{{{"a", type, format}}, "null, null"}.definition());
    fixture.person.type(begin);
    fixture.modify("vantile.readonly=yes");
    fixture.modify("vantile.readonly=no");
    fixture.person.type(rest);
    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE) << begin;
    EXPECT_EQ(fixture.item(1, 1), item) << begin;
  }
}

// Another alignment needs another edit window.
TEST(CellEditor, TypingGoesOnInTheEditWindowOfAnotherAlignment) {
  const struct {
    const char* type;
    const char* style;
    const char* begin;
    const char* rest;
    const char* item;
  } cases[] = {
      {"time", "editmask.mask='HH:MM'", "2", "0", "20:00:00:000000"},
      {"time", "editmask.mask='HH:MM'", "23", "\b0", "20:00:00:000000"},
      {"decimal(2)", "", "12.", "50", "12.5"},
  };
  for (const auto& [type, style, begin, rest, item] : cases) {
    for (const bool isAccepted : {false, true}) {
      WindowFixture fixture(TestTable{{{"a", type, style}}, "null"}.definition());
      fixture.person.type(begin);
      if (isAccepted) fixture.send(VNM_ACCEPTTEXT);
      ASSERT_TRUE(fixture.modify("a.alignment=1"));
      fixture.settle();
      fixture.person.type(rest);
      EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
      EXPECT_EQ(fixture.item(1, 1), item) << begin << isAccepted;
    }
  }
}

// The user has not chosen the cell that is the current one now. He types on until he hears the beeps, and then chooses it.
TEST(CellEditor, RestOfTextEntersNoOtherCellWhenItsOwnIsTakenAway) {
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> takeCell;
  } cases[] = {
      {"filter",
       [](WindowFixture& fixture) {
         fixture.send(VNM_SETFILTER, 0, param("b > 1"));
         fixture.send(VNM_FILTER);
       }},
      {"tab order", [](WindowFixture& fixture) { fixture.send(VNM_SETTABORDER, 1, 0); }},
  };
  const std::function<void(WindowFixture&)> choices[] = {
      [](WindowFixture& fixture) { fixture.person.press(VK_HOME); },
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.editWindow(), {3, 3});
      },
      [](WindowFixture& fixture) { vnSetCurrentRowCol(fixture.window.id(), 1, int(fixture.send(VNM_GETCOLUMN))); },
  };
  for (const auto& [name, takeCell] : cases) {
    for (const auto& choose : choices) {
      WindowFixture fixture(TestTable{{{"a"}, {"b"}}, "5, 1, 6, 2, 7, 3"}.definition());
      fixture.person.type("9");
      takeCell(fixture);
      const std::string shown = fixture.editText();
      fixture.person.type("8\b");
      fixture.person.press(VK_DELETE);
      EXPECT_EQ(fixture.editText(), shown) << name;

      choose(fixture);
      fixture.person.type("4");
      EXPECT_NE(fixture.editText(), shown) << name;
    }
  }
}

TEST(CellEditor, OwnerMayDestroyWindowDuringEditing) {
  for (const VnNotice code : {VNN_KEYDOWN, VNN_EDITCHANGED, VNN_ITEMCHANGED, VNN_ITEMERROR, VNN_ROWFOCUSCHANGING, VNN_ROWFOCUSCHANGED,
                              VNN_ITEMFOCUSCHANGED, VNN_ENTER}) {
    WindowFixture fixture(twoByThree);
    fixture.owner->once(code, [&] { fixture.window.destroyWindow(); });
    fixture.person.type(code == VNN_ITEMERROR ? "-" : "7");
    fixture.person.press(VK_RETURN);
    EXPECT_FALSE(fixture.isOpen()) << fixture.owner->log;
  }
}

}  // namespace
}  // namespace vn
