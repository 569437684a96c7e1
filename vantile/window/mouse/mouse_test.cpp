#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "platform/controls/controls.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/screentarget.h"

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

// Going through the rows quickly changes the same ones as taking time for each.
TEST(Mouse, KeyOrWheelBetweenTwoClicksEndsTheDoubleClick) {
  struct Step {
    const char* name;
    std::function<void(WindowFixture&, Point)> run;
  };
  const auto press = [](int key) { return [key](WindowFixture& fixture, Point) { fixture.person.press(key); }; };
  const Step steps[] = {
      {"wheel", [](WindowFixture& fixture, Point point) { fixture.person.wheel(fixture.window, point, -1); }},
      {"page down", press(VK_NEXT)},
      {"down", press(VK_DOWN)},
      {"tab", press(VK_TAB)},
      {"text", [](WindowFixture& fixture, Point) { fixture.person.type("x"); }},
  };
  const struct {
    const char* name;
    Point point;
  } targets[] = {{"text", {10, 10}}, {"check box", {66, 10}}, {"delete", {20, 190}}, {"append", {70, 190}}};

  std::string data;
  for (int row = 1; row <= 40; row++) data += (row > 1 ? ", 'r" : "'r") + std::to_string(row) + "', 'n'";
  for (const int rowHeight : {20, 180}) {
    const TestTable table{.columns = {{"name", "char(20)"}, {"paid", "char(1)", "checkbox.text='' checkbox.on='y' checkbox.off='n'"}},
                          .data = data,
                          .rowHeight = rowHeight,
                          .statements =
                              "footer(height=20) button(band=footer name=del text='D' x='0' y='0' height='18' width='40' action='10')"
                              " button(band=footer name=add text='A' x='60' y='0' height='18' width='40' action='11')"};
    for (const auto& [targetName, point] : targets) {
      for (const Step& step : steps) {
        const auto rowsAfterClicks = [&](unsigned pause) {
          WindowFixture fixture(table.definition(), {200, 200}, VNS_VSCROLL);
          fixture.person.moveTo(fixture.window, point);
          for (int click = 1; click <= 3; click++) {
            for (const bool isDown : {true, false}) fixture.person.mouseButton(isDown);
            fixture.person.wait(pause);
            if (click < 3) step.run(fixture, point);
          }
          fixture.person.type("z\t");
          std::string rows = fixture.currentCellName() + ":";
          for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) rows += " " + fixture.item(row, 1) + fixture.item(row, 2);
          return rows;
        };
        EXPECT_EQ(rowsAfterClicks(100), rowsAfterClicks(doubleClickTime + 1)) << rowHeight << " " << targetName << ", " << step.name;
      }
    }
  }
}

// Returns the selection of the edit window, such as "3-3" for a caret.
std::string selectionIn(const WindowFixture& fixture) {
  int begin = 0;
  int end = 0;
  fixture.editWindow().sendMessage(EM_GETSEL, param(&begin), param(&end));
  return std::to_string(begin) + "-" + std::to_string(end);
}

// The second click reaches the edit window itself.
TEST(Mouse, FirstClickIntoATextPlacesTheCaretLikeTheSecond) {
  const struct {
    const char* type;
    const char* editStyle;
    const char* data;
  } cases[] = {
      {"date", "editmask.mask='dd.mm.yyyy'", "2024-08-17, 2024-08-17, null"},
      {"time", "editmask.mask='hh:mm' alignment='1'", "17:30:00, 17:30:00, null"},
      {"char(12)", "editmask.mask='###-##' alignment='2'", "'12345', '123', null"},
      {"char(60)", "edit.autoselect=no", "'Anna Maria', 'A text that is longer than its cell', null"},
      {"char(60)", "edit.autoselect=no height='40'", "'Anna Maria', 'A text that has several lines in its cell', null"},
  };
  for (const std::string style : {"", "processing=1"}) {
    for (const auto& [type, editStyle, data] : cases) {
      const TestTable table{
          .columns = {{"v", type, std::string("width='110' ") + editStyle}}, .data = data, .rowHeight = 40, .vantile = style};
      WindowFixture fixture(table.definition());
      for (int x = 4; x < 110; x += 7) {
        for (const int row : {2, 3, 1}) {
          const Point point{x, row * 40 - 30};
          fixture.person.click(fixture.window, point);
          const std::string selection = selectionIn(fixture);
          fixture.person.wait(doubleClickTime + 1);
          fixture.person.click(fixture.window, point);
          EXPECT_EQ(selection, selectionIn(fixture)) << style << " " << editStyle << " at " << x << " in row " << row;
        }
      }
    }
  }
}

// The month is corrected with the mouse.
TEST(Mouse, TypedTextEntersWhereTheCellHasBeenClicked) {
  constexpr Point month{22, 30};
  const struct {
    const char* description;
    std::function<void(WindowFixture&)> prepare;
  } cases[] = {
      {"from another row", [](WindowFixture&) {}},
      {"from another window",
       [](WindowFixture& fixture) {
         vnSetCurrentRowCol(fixture.window.id(), 2, 1);
         focusOtherWindow();
         fixture.settle();
       }},
      {"from selected cells",
       [](WindowFixture& fixture) {
         vnSetCurrentRowCol(fixture.window.id(), 2, 1);
         fixture.person.drag(fixture.window, {130, 10}, {20, 50});
       }},
      {"after the owner",
       [](WindowFixture& fixture) { fixture.owner->once(VNN_CLICKED, [&] { vnSetCurrentRowCol(fixture.window.id(), 2, 1); }); }},
  };
  for (const auto& [description, prepare] : cases) {
    const TestTable table{.columns = {{"day", "date", "width='110' editmask.mask='dd.mm.yyyy'"}},
                          .data = "2024-08-17, 2024-08-17, 2024-08-17",
                          .vantile = "selected.mouse=yes",
                          .statements = "compute(band=detail x='120' y='0' width='50' height='18' expression='1')"};
    WindowFixture fixture(table.definition());
    prepare(fixture);
    fixture.person.click(fixture.window, month);
    fixture.person.type("09\t");
    EXPECT_EQ(fixture.item(2, 1), "2024-09-17") << description;
  }
}

TEST(Mouse, FirstClickMovesNoCaretInASelectedTextOrFromASpinButton) {
  const struct {
    const char* type;
    const char* editStyle;
    const char* data;
    const char* selection;
  } cases[] = {
      {"long", "editmask.mask='#,##0'", "1, 1234", "0-5"},
      {"long", "editmask.mask='0' editmask.codetable=yes", "1, 234", "0-3"},
      {"long", "", "1, 234", "0-3"},
      {"date", "editmask.mask='dd.mm.yyyy' editmask.spin=yes", "2024-08-17, 2024-08-17", "0-0"},
  };
  for (const auto& [type, editStyle, data, selection] : cases) {
    WindowFixture fixture(TestTable{{{"v", type, std::string("width='110' ") + editStyle}}, data}.definition());
    fixture.person.click(fixture.window, {105, 30});
    EXPECT_EQ(selectionIn(fixture), selection) << editStyle;
  }
}

TEST(Mouse, RefusedClicksStayOutOfTheCell) {
  TestTable table{{{"name", "char(20)", "", "key=yes"}, {"paid", "long", "checkbox.text='' checkbox.on='1' checkbox.off='0'"}},
                  "'Ann', 0, 'Ben', 0"};
  WindowFixture fixture(table.definition());
  fixture.owner->on(VNN_CLICKED, [] { return 1; });
  fixture.person.click(fixture.window, {70, 30});
  fixture.person.doubleClick(fixture.window, {70, 30});
  EXPECT_EQ(fixture.currentCellName(), "1 name");
  EXPECT_EQ(fixture.item(2, 2), "0");
}

// The owner deletes the empty row above as soon as it hears of the click.
TEST(Mouse, ClickReachesItsOwnRowWhenOthersGoMeanwhile) {
  constexpr const char* deleteButton = "button(band=detail name=go text='X' x='120' y='0' height='18' width='30' action='10')";
  const struct {
    Point point;
    int clicks;
    const char* remaining;
    const char* paid;
    const char* current;
  } cases[] = {{{10, 50}, 2, "Ann Cleo Dan ", "", "Cleo"},
               {{130, 50}, 2, "Ann Dan ", "", ""},
               {{70, 50}, 1, "Ann Cleo Dan ", "Cleo", "Cleo"},
               {{70, 50}, 2, "Ann Cleo Dan ", "", "Cleo"}};
  for (const int notice : {VNN_CLICKED, VNN_ROWFOCUSCHANGING}) {
    for (const auto& [point, clicks, remaining, paidByClick, current] : cases) {
      const TestTable table{.columns = {{"name", "char(20)"}, {"paid", "long", "checkbox.text='' checkbox.on='1' checkbox.off='0'"}},
                            .data = "'Ann', 0, '', 0, 'Cleo', 0, 'Dan', 0",
                            .statements = deleteButton};
      WindowFixture fixture(table.definition());
      fixture.owner->once(notice, [&] { fixture.send(VNM_DELETEROW, 0, 2); });
      clicks == 1 ? fixture.person.click(fixture.window, point) : fixture.person.doubleClick(fixture.window, point);

      std::string names;
      std::string paid;
      for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) {
        names += fixture.item(row, 1) + " ";
        if (fixture.item(row, 2) == "1") paid += fixture.item(row, 1);
      }
      EXPECT_EQ(names, remaining) << notice << " at " << point.x;
      EXPECT_EQ(paid, paidByClick) << "Two clicks toggle a check box twice.";
      const std::string name = fixture.item(int(fixture.send(VNM_GETROW)), 1);
      EXPECT_TRUE(!*current || name == current) << name << " after " << notice << " at " << point.x;
    }
  }
}

// The program reads the rows again, or sorts them so that the clicked one is far below the window.
TEST(Mouse, ClickOnARowThatGoesMeanwhileChangesNoOther) {
  const NumbersDatabase database(30);
  const std::function<void(WindowFixture&)> works[] = {
      [](WindowFixture& fixture) { fixture.send(VNM_RETRIEVE); },
      [](WindowFixture& fixture) {
        fixture.send(VNM_SETSORT, 0, param("id D"));
        fixture.send(VNM_SORT);
      },
  };
  for (const int notice : {VNN_CLICKED, VNN_ROWFOCUSCHANGING, VNN_ROWFOCUSCHANGED}) {
    for (const auto& work : works) {
      WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {200, 101});
      vnSetTrans(fixture.window.id(), database.connection());
      fixture.send(VNM_RETRIEVE);
      fixture.owner->once(notice, [&] { work(fixture); });
      fixture.person.click(fixture.window, {70, 70});
      fixture.person.type("7");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0) << notice << " " << &work - works;
    }
  }
}

TEST(Mouse, TextBehindAClickOnADeletedRowNeedsACellThatTheProgramChooses) {
  for (const bool choosesCell : {false, true}) {
    WindowFixture fixture(TestTable{{{"name", "char(5)"}}, "'A', 'B', 'C', 'D'"}.definition());
    fixture.owner->once(VNN_CLICKED, [&] {
      fixture.send(VNM_DELETEROW, 0, 3);
      if (choosesCell) vnSetCurrentRowCol(fixture.window.id(), 2, 1);
    });
    fixture.person.click(fixture.window, {10, 50});
    fixture.person.type("x");
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.describe("vantile.data"), choosesCell ? "A\r\nx\r\nD" : "A\r\nB\r\nD");
    EXPECT_EQ(fixture.person.beeps, choosesCell ? 0 : 1);
  }
}

TEST(Mouse, DoubleClickOnPartlyVisibleRowStaysOnThatRow) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = numbersUpTo(20)}.definition(), {200, 61});
  vnSetDetailHeight(fixture.window.id(), 3, 3, 30);
  fixture.person.doubleClick(fixture.window, {10, 50});
  EXPECT_NE(fixture.owner->takeLog().find(", 3, a)"), std::string::npos);
  EXPECT_EQ(fixture.currentCellName(), "3 a");
}

TEST(Mouse, ClickOnPartlyVisibleRowReportsARefusedTextOnce) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = numbersUpTo(20)}.definition(), {200, 61});
  vnSetDetailHeight(fixture.window.id(), 3, 3, 30);
  int errors = 0;
  fixture.owner->on(VNN_ITEMERROR, [&] {
    errors++;
    return 1;
  });
  fixture.person.type("x");
  fixture.person.click(fixture.window, {10, 50});
  EXPECT_EQ(errors, 1);
  EXPECT_EQ(fixture.currentCellName() + " " + fixture.editText(), "1 a x");
  EXPECT_NE(fixture.owner->log.find("CLICKED (10, 50, 3, a)"), std::string::npos) << fixture.owner->log;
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

// The first press scrolls the row into view, and takes its text away from under the pointer.
TEST(Mouse, DoubleClickSelectsTheWordThatWasUnderThePointer) {
  constexpr int lineCount = 30;
  std::string note;
  for (int line = 0; line < lineCount; line++) note += (line > 0 ? "~r~n" : "") + std::string("word") + char('A' + line);
  for (const int windowHeight : {150, 250, 700}) {
    const TestTable notes{.columns = {{"note", "char(0)", "width='200' height='0' height.autosize=yes"}},
                          .data = "'short', '" + note + "', '" + note + "'"};
    WindowFixture fixture(notes.definition(), {300, windowHeight}, VNS_VSCROLL);
    fixture.modify("vantile.detail.height.autosize=yes");
    const auto layout = screenLayout(fixture.vantile());
    const int lineHeight = layout->rowHeight(1) / lineCount;
    constexpr int clickedLine = 4;
    const int y = int(layout->detailTop(1)) + clickedLine * lineHeight + lineHeight / 2;
    fixture.person.doubleClick(fixture.window, {12, y});
    fixture.person.type("x");
    fixture.send(VNM_ACCEPTTEXT);
    std::string expected = note;
    expected.replace(expected.find("wordE"), 5, "x");
    for (std::size_t at = 0; (at = expected.find("~r~n", at)) != expected.npos;) expected.replace(at, 4, "\r\n");
    EXPECT_EQ(fixture.item(2, 1), expected) << windowHeight;
  }
}

// The click into one Vantile first takes the keyboard from another one, whose program then sorts the clicked rows or reads them again.
TEST(Mouse, ClickMeansTheRowThatWasHitBeforeTheKeyboardMoved) {
  const NumbersDatabase database(4);
  TestTable table = NumbersDatabase::asNeededTable();
  table.columns[1].object = "checkbox.text='' checkbox.on='1' checkbox.off='0'";
  table.statements =
      "button(band=detail name=own text='-' x='120' y='0' height='18' width='40' action='10')"
      "footer(height=20) button(band=footer name=current text='-' x='0' y='0' height='18' width='40' action='10')";

  const auto sortDown = [](Window rows) {
    rows.sendMessage(VNM_SETSORT, 0, param("id D"));
    rows.sendMessage(VNM_SORT);
  };
  const auto readInOtherOrder = [](Window rows) {
    rows.sendMessage(VNM_SETSQLSELECT, 0, param("select id, amount from numbers order by id desc"));
    rows.sendMessage(VNM_RETRIEVE);
  };
  constexpr Point checkBox{70, 30};
  constexpr Point ownButton{130, 30};
  constexpr Point buttonForCurrentRow{20, 190};
  const struct {
    const char* name;
    void (*onFocusLost)(Window rows);
    Point point;
    const char* expectedItems;
    int expectedBeeps;
  } cases[] = {
      {"check box, sort", sortDown, checkBox, "4:40 3:30 2:1 1:10 ", 0},
      {"own button, sort", sortDown, ownButton, "4:40 3:30 1:10 ", 0},
      {"button for the current row, sort", sortDown, buttonForCurrentRow, "4:40 3:30 2:20 1:10 ", 1},
      {"check box, retrieve", readInOtherOrder, checkBox, "4:40 3:30 2:1 1:10 ", 0},
      {"own button, retrieve", readInOtherOrder, ownButton, "4:40 3:30 1:10 ", 0},
      {"button for the current row, retrieve", readInOtherOrder, buttonForCurrentRow, "4:40 3:30 2:20 1:10 ", 1},
  };
  for (const auto& [name, onFocusLost, point, expectedItems, expectedBeeps] : cases) {
    WindowFixture fixture(table.definition());
    vnSetTrans(fixture.window.id(), database.connection());
    fixture.send(VNM_RETRIEVE);

    const std::string note = TestTable{{{"note"}}, "1"}.definition();
    const Window other(
        vnCreateWindow(0, "", WS_VISIBLE | WS_POPUP, 500, 0, 100, 100, 0, 0, 0, vnCompile(note.c_str(), nullptr, nullptr, 0)));
    const auto otherOwner = std::make_shared<TestOwner>();
    setOwner(*instanceOf(other), otherOwner);
    other.setFocus();
    otherOwner->once(VNN_KILLFOCUS, [&] { onFocusLost(fixture.window); });

    fixture.person.click(fixture.window, point);
    std::string items;
    for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) items += fixture.item(row, 1) + ":" + fixture.item(row, 2) + " ";
    EXPECT_EQ(items, expectedItems) << name;
    EXPECT_EQ(fixture.person.beeps, expectedBeeps) << name;
    otherOwner->removeHandlers();
  }
}

// The list returns to its first row and to its left edge when it is retrieved again.
TEST(Mouse, ClickIntoAScrolledListThatIsRetrievedAgainReachesItsCell) {
  const NumbersDatabase database(60);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {100, 200}, VNS_VSCROLL | VNS_HSCROLL);
  vnSetTrans(fixture.window.id(), database.connection());
  ASSERT_TRUE(fixture.modify("vantile.retrieve.asneeded=no"));
  fixture.send(VNM_RETRIEVE);
  const char* const scrollPosition = "vantile.verticalscrollposition vantile.horizontalscrollposition";
  ASSERT_TRUE(fixture.modify("vantile.verticalscrollposition=580 vantile.horizontalscrollposition=30"));
  ASSERT_EQ(fixture.describe(scrollPosition), "580\n30");
  focusOtherWindow();
  fixture.owner->once(VNN_SETFOCUS, [&] { fixture.send(VNM_RETRIEVE); });

  fixture.person.click(fixture.window, {30, 30});
  EXPECT_EQ(fixture.currentCellName(), "31 amount");
  EXPECT_EQ(fixture.describe(scrollPosition), "580\n30");
}

TEST(Mouse, RightClickNamesTheRowThatWasHit) {
  WindowFixture fixture(TestTable{{{"a"}}, numbersUpTo(4)}.definition());
  focusOtherWindow();
  fixture.owner->once(VNN_SETFOCUS, [&] {
    fixture.send(VNM_SETSORT, 0, param("a D"));
    fixture.send(VNM_SORT);
  });
  fixture.person.click(fixture.window, {10, 30}, VK_RBUTTON);
  EXPECT_NE(fixture.owner->log.find("RIGHTBUTTONDOWN (10, 50, 3, a)"), std::string::npos) << fixture.owner->log;
}

// A handler that reads the rows again can then return to the row that was clicked.
TEST(Mouse, ClickedRowKeepsItsNumberUntilTheClickHasBeenHandled) {
  const NumbersDatabase database(4);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);

  Param clickedRow = 0;
  fixture.owner->once(VNN_CLICKED, [&] {
    fixture.send(VNM_RETRIEVE);
    clickedRow = fixture.send(VNM_GETCLICKEDROW);
  });
  fixture.person.click(fixture.window, {10, 30});
  EXPECT_EQ(clickedRow, 2);
  EXPECT_EQ(fixture.send(VNM_GETCLICKEDROW), -1);
}

}  // namespace
}  // namespace vn
