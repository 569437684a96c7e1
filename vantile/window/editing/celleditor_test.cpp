// The current cell and its text while rows and the definition change around them.
#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/testing/byclock.h"
#include "vantile/rows/transfer/hostrows.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"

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

TEST(CellEditor, StartsInFirstCellThatCanHaveFocus) {
  {
    const TestTable table{{{"a", "long", "protect='1'"}, {"b", "long", "protect='0~tif(b = 1, 1, 0)'"}}, "1, 1, 2, 2"};
    EXPECT_EQ(WindowFixture(table.definition()).currentCellName(), "2 b");
  }
  const TestTable closed{{{"a", "long", "protect='1'"}, {"b", "long", "visible='0'"}}, "1, 1, 2, 2"};
  EXPECT_EQ(WindowFixture(closed.definition()).currentCellName(), "1 -");
}

TEST(CellEditor, TypedTextNeverPassesToAnotherRow) {
  // The first two rows have the same value, so the text of the cell alone does not reveal that the row has changed.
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
  for (const auto& [name, removeRow] : cases) {
    WindowFixture fixture(TestTable{{{"a", "long", "", "initial='5'"}, {"b"}}, "5, 1, 5, 2, 7, 3"}.definition());
    fixture.person.type("99");
    removeRow(fixture);
    fixture.settle();
    EXPECT_EQ(fixture.editText(), "5") << name;

    fixture.person.type("1");
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.item(1, 1), "5") << name;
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
    fixture.owner->takeLog();
    fixture.send(change, 0, 1);
    EXPECT_EQ(fixture.currentCellName(), currentCell);
    EXPECT_EQ(fixture.owner->log.find("ROWFOCUSCHANGED"), std::string::npos) << "the owner would replace the details that it has kept";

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

// The window shows the first rows early.
TEST(CellEditor, TextTypedWhileRowsArriveStaysInItsRow) {
  const NumbersDatabase database(60);
  const struct {
    const char* settings;
    const char* currentCell;
    const char* text;
  } cases[] = {
      {"vantile.retrieve.asneeded=no", "4 amount", "1234"},
      {"vantile.table.sort='id D'", "57 amount", "1234"},
      {"vantile.table.filter='id <> 4'", "1 id", "1"},
  };
  for (const auto& [settings, currentCell, text] : cases) {
    SCOPED_TRACE(settings);
    WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {400, 200}, VNS_VSCROLL);
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_TRUE(fixture.modify(settings));

    int fetchedRows = 0;
    fixture.owner->on(VNN_RETRIEVEROW, [&] {
      if (++fetchedRows != 50) return 0;
      fixture.person.click(fixture.window, {70, 70});
      fixture.person.type("12");
      return 0;
    });
    vnRetrieve(fixture.window.id(), /*yields=*/1, nullptr);
    EXPECT_TRUE(fixture.editWindow().isWindowVisible());
    fixture.person.type("34");
    EXPECT_EQ(fixture.currentCellName(), currentCell);
    EXPECT_EQ(fixture.editText(), text);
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

  // The owner keeps the user in the row, which is now in the left half.
  fixture.owner->on(VNN_ROWFOCUSCHANGING, [] { return 1; });
  fixture.send(VNM_SETSORT, 0, param("left D"));
  fixture.send(VNM_SORT);
  EXPECT_EQ(fixture.currentCellName(), "3 left");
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

TEST(CellEditor, KeysLeadOnFromTheCurrentRowAlsoAfterAClockHasRetrieved) {
  const NumbersDatabase database(6);
  AmountsWindow fixture(database);
  fixture.person.click(fixture.window, {70, 90});
  EXPECT_EQ(fixture.send(VNM_GETROW), 5);
  doByClock(fixture.person, [&] { fixture.send(VNM_RETRIEVE); });
  fixture.person.press(VK_DOWN);
  EXPECT_EQ(fixture.send(VNM_GETROW), 2);
}

TEST(CellEditor, TheFirstRowIsTheCurrentOneAfterFilterAndSort) {
  const std::function<void(WindowFixture&)> arrangements[] = {
      [](WindowFixture& fixture) {
        fixture.send(VNM_SETFILTER, 0, param("a <> 3"));
        fixture.send(VNM_FILTER);
      },
      [](WindowFixture& fixture) {
        fixture.send(VNM_SETSORT, 0, param("a A"));
        fixture.send(VNM_SORT);
      },
  };
  for (const auto& arrange : arrangements) {
    for (const bool isAnsweringChange : {false, true}) {
      WindowFixture fixture(TestTable{{{"a"}}, "4, 3, 2, 1"}.definition(), {200, 45}, VNS_VSCROLL);
      fixture.send(VNM_SCROLLTOROW, 0, 3);
      if (isAnsweringChange) {
        fixture.owner->once(VNN_ITEMCHANGED, [&] { arrange(fixture); });
        fixture.person.type("5");
        fixture.send(VNM_ACCEPTTEXT);
      } else {
        arrange(fixture);
      }
      EXPECT_EQ(fixture.send(VNM_GETROW), 1);
      EXPECT_EQ(fixture.describe("vantile.firstrowonpage"), "1");
    }
  }
}

TEST(CellEditor, OwnerMaySaveOrKeepTheCurrentRowWhenRowsAreSorted) {
  WindowFixture fixture(TestTable{{{"a"}}, "4, 3, 2, 1"}.definition(), {200, 45}, VNS_VSCROLL);
  std::string rowToSave;
  fixture.owner->on(VNN_ROWFOCUSCHANGING, [&] {
    rowToSave = fixture.item(int(fixture.send(VNM_GETROW)), 1);
    return 1;
  });
  fixture.send(VNM_SETSORT, 0, param("a A"));
  fixture.send(VNM_SORT);
  EXPECT_EQ(rowToSave, "4");
  EXPECT_EQ(fixture.currentCellName(), "4 a");
  EXPECT_EQ(fixture.describe("vantile.lastrowonpage"), "4");
}

// The user has clicked the third row, or is typing there, when a clock makes the first row the current one.
TEST(CellEditor, KeysChangeNoCellThatAClockHasChosen) {
  const std::function<void(WindowFixture&)> beginnings[] = {
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.window, {70, 45});
      },
      [](WindowFixture& fixture) {
        vnSetCurrentRowCol(fixture.window.id(), 3, 2);
        fixture.person.type("4");
      },
  };
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> work;
  } clocks[] = {
      {"retrieve", [](WindowFixture& fixture) { fixture.send(VNM_RETRIEVE); }},
      {"delete the row", [](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 3); }},
      {"go to another row", [](WindowFixture& fixture) { fixture.send(VNM_SCROLLTOROW, 0, 1); }},
  };
  const std::function<void(WindowFixture&)> waysOut[] = {
      [](WindowFixture& fixture) { fixture.person.press(VK_HOME); },
      [](WindowFixture& fixture) { fixture.person.press('A', MK_CONTROL); },
      [](WindowFixture& fixture) {
        fixture.person.click(fixture.editWindow(), {3, 3});
      },
      [](WindowFixture& fixture) {
        fixture.owner->once(VNN_KEYDOWN, [&] { vnSetCurrentRowCol(fixture.window.id(), int(fixture.send(VNM_GETROW)), 2); });
        fixture.person.press(VK_SHIFT);
      },
  };
  const NumbersDatabase database(4);
  for (const auto& begin : beginnings) {
    for (const auto& [name, work] : clocks) {
      for (const auto& takeWayOut : waysOut) {
        AmountsWindow fixture(database);
        begin(fixture);
        doByClock(fixture.person, [&, run = work] { run(fixture); });
        const std::string shown = fixture.editText();
        const int beepsBefore = fixture.person.beeps;
        fixture.person.type("78");
        fixture.person.press(VK_SHIFT);
        fixture.person.press(VK_DELETE);
        fixture.person.press('V', MK_CONTROL);
        EXPECT_EQ(fixture.person.beeps - beepsBefore, 4) << name;
        EXPECT_EQ(fixture.editText(), shown) << name;

        takeWayOut(fixture);
        fixture.person.type("6");
        EXPECT_NE(fixture.editText(), shown) << name << " " << &takeWayOut - waysOut;
      }
    }
  }
}

// The first half of a text has been stored with the row. The rest would replace it.
TEST(CellEditor, ClockMayLeadTheUserBackButNotTheRestOfHisText) {
  const NumbersDatabase database(4);
  for (const bool isTyping : {false, true}) {
    AmountsWindow fixture(database);
    fixture.person.click(fixture.window, {70, 45});
    if (isTyping) fixture.person.type("7");
    const long row = fixture.send(VNM_GETROW);
    doByClock(fixture.person, [&] {
      fixture.send(VNM_ACCEPTTEXT);
      fixture.send(VNM_RETRIEVE);
      EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), int(row), 2), VN_OK);
    });
    const int beepsBefore = fixture.person.beeps;
    fixture.person.type("8");
    EXPECT_EQ(fixture.person.beeps - beepsBefore, isTyping);
    EXPECT_EQ(fixture.editText() == "8", !isTyping);
  }
}

// A program can play the user, also from a timer.
TEST(CellEditor, SentKeysAndClicksLeadToACellThatTakesText) {
  const std::function<void(WindowFixture&)> moves[] = {
      [](WindowFixture& fixture) { fixture.editWindow().sendMessage(WM_KEYDOWN, VK_TAB); },
      [](WindowFixture& fixture) { fixture.editWindow().postMessage(WM_KEYDOWN, VK_TAB); },
      [](WindowFixture& fixture) {
        const Rect cell = *objectRect(fixture.vantile(), *fixture.vantile().columnObjects()[1], 0);
        fixture.send(WM_LBUTTONDOWN, MK_LBUTTON, makeParam(cell.left + 3, cell.top + 3));
        fixture.send(WM_LBUTTONUP, 0, makeParam(cell.left + 3, cell.top + 3));
      },
  };
  for (const auto& move : moves) {
    for (const bool isTimer : {false, true}) {
      WindowFixture fixture(TestTable{{{"a"}, {"b", "number"}}, "5, 1"}.definition());
      fixture.person.type("9");
      isTimer ? doByClock(fixture.person, [&] { move(fixture); }) : move(fixture);
      fixture.person.type("1234.5");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(1, 2), "9 1234.5") << &move - moves << isTimer;
    }
  }
}

TEST(CellEditor, StepThroughAListChangesNoCellThatAClockHasChosen) {
  const NumbersDatabase database(4);
  AmountsWindow fixture(database, "ddlb.limit=0");
  ASSERT_TRUE(fixture.modify("amount.values='Few~t10/Some~t20/Many~t40'"));
  vnSetCurrentRowCol(fixture.window.id(), 4, 2);
  fixture.person.press(VK_UP);
  doByClock(fixture.person, [&] { fixture.send(VNM_RETRIEVE); });
  const int beepsBefore = fixture.person.beeps;
  fixture.person.press(VK_DOWN);
  EXPECT_EQ(fixture.person.beeps - beepsBefore, 1);
  EXPECT_EQ(fixture.item(1, 2), "10");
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
      if (isRequested) {
        fixture.owner->once(VNN_KEYDOWN, [&, replace = replaceRows] { replace(fixture); });
        fixture.person.press(VK_F1 + 4);
      } else {
        replaceRows(fixture);
      }

      const auto firstRow = [&] { return fixture.item(1, 1) + " " + fixture.item(1, 2); };
      const std::string untouched = firstRow();
      fixture.person.type("2");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(firstRow(), isRequested ? firstRowOnRequest : untouched) << name;
    }
  }
}

// No row is left, for example because the program has filtered out what is done.
TEST(CellEditor, EnterMayTakeAllRowsAway) {
  WindowFixture fixture(twoByThree);
  fixture.owner->once(VNN_ENTER, [&] { fixture.send(VNM_RESET); });
  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 0);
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

// A scanner types without Enter, so the program goes on as soon as a code is complete.
TEST(CellEditor, ScannedCodesEnterTheRowsToWhichTheProgramGoesMeanwhile) {
  WindowFixture fixture(TestTable{{{"code", "char(10)"}}, "'', '', ''"}.definition());
  fixture.owner->on(VNN_EDITCHANGED, [&] {
    if (fixture.editText().size() == 4) fixture.send(VNM_SCROLLNEXTROW);
    return 0;
  });
  fixture.person.type("471147124713");
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(2, 1), "4711 4712");
  EXPECT_EQ(fixture.person.beeps, 0);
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

// The user has not chosen the cell that is the current one now. They type on until they hear the beeps, and then choose it.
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
      [](WindowFixture& fixture) {
        fixture.owner->once(VNN_KEYDOWN, [&] { vnSetCurrentRowCol(fixture.window.id(), 1, int(fixture.send(VNM_GETCOLUMN))); });
        fixture.person.press(VK_SHIFT);
      },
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

// Ticking is no text of which the rest could come.
TEST(CellEditor, ClockMayLeadTheUserBackToTheBoxThatHeHasTicked) {
  const NumbersDatabase database(4);
  AmountsWindow fixture(database, "checkbox.text='' checkbox.on='1' checkbox.off='0'");
  vnSetCurrentRowCol(fixture.window.id(), 3, 2);
  fixture.person.press(VK_SPACE);
  EXPECT_EQ(fixture.item(3, 2), "1");
  doByClock(fixture.person, [&] {
    fixture.send(VNM_RETRIEVE);
    vnSetCurrentRowCol(fixture.window.id(), 3, 2);
  });
  fixture.person.press(VK_SPACE);
  EXPECT_EQ(fixture.item(3, 2), "1");
  EXPECT_EQ(fixture.person.beeps, 0);
}

}  // namespace
}  // namespace vn
