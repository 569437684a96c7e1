// Somebody works in a window with the keyboard and the mouse while the program saves the rows and reads them again, which makes the first
// row the current one. Everything that he enters must be stored as if the program did nothing.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "include/kqvm80.h"
#include "platform/controls/messagebox.h"
#include "platform/testing/seededruns.h"
#include "platform/window/input.h"
#include "platform/window/testing/byclock.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// The user begins in the middle and does not get to the first or last row, where a key may end a text without leaving it.
constexpr int rowCount = 13;
constexpr int firstRowOfUser = 7;
constexpr int rowHeight = 20;
constexpr Size windowSize = {400, 300};

// Where the keys of new rows come from, and in which order the rows are read.
struct JobsOrder {
  enum Keys { fixed, typed, identity };

  Keys keys = fixed;
  const char* column = "id";
};

class JobsDatabase {
 public:
  JobsDatabase() : connection_(vmConnect(nullptr, nullptr, nullptr, nullptr)) {
    execute("create database jobs use jobs");
    createTable();
  }

  ~JobsDatabase() { vmDisconnect(connection_); }
  JobsDatabase(const JobsDatabase&) = delete;

  VmTransaction* connection() const { return connection_; }
  const JobsOrder& order() const { return order_; }

  // Takes effect when the table is filled the next time.
  void setOrder(const JobsOrder& order) { order_ = order; }

  // The database numbers new rows from the beginning again.
  void fill() const {
    execute("drop table jobs");
    createTable();
    for (int row = 1; row <= rowCount; row++) {
      const std::string id = std::to_string(row);
      execute("insert jobs values (" + (order_.keys == JobsOrder::identity ? "" : id + ", ") + "'n" + id + "', 'd', 'n', '2')");
    }
  }

  // Returns the stored rows, one in each line.
  std::string rows() const {
    std::string rows;
    const auto addLine = [](void* text, const char* line) { *static_cast<std::string*>(text) += std::string(line) + "\n"; };
    EXPECT_EQ(vmQuery(connection_, "select id, title, state, paid, kind from jobs order by id", addLine, &rows), 0);
    return rows;
  }

 private:
  void createTable() const {
    const std::string key = order_.keys == JobsOrder::identity ? "identity primary key" : "primary key";
    execute("create table jobs (id int " + key + ", title varchar(40) null, state char(1) null, paid char(1) null, kind char(1) null)");
  }

  void execute(const std::string& sql) const { ASSERT_EQ(vmExecute(connection_, sql.c_str()), 0) << vmErrorText(connection_); }

  JobsOrder order_;
  VmTransaction* const connection_;
};

struct JobsWindow : WindowFixture {
  explicit JobsWindow(const JobsDatabase& database, Size size = windowSize, const std::string& style = "")
      : WindowFixture(definition(database.order(), style), size) {
    vnSetTrans(window.id(), database.connection());
    send(VNM_RETRIEVE);
    vmCommit(database.connection());
  }

  static std::string definition(const JobsOrder& order, const std::string& style) {
    const bool isTyped = order.keys == JobsOrder::typed;
    const std::string keyColumn = isTyped ? "key=yes update=yes" : order.keys == JobsOrder::identity ? "key=yes identity=yes" : "key=yes";
    return TestTable{.columns = {{"id", "long", isTyped ? "" : "tabsequence=0", keyColumn},
                                 {"title", "char(40)", "", "update=yes"},
                                 {"state", "char(1)", "ddlb.limit=0", "update=yes values='Bauer~ta/Berg~tb/Cole~tc/Dorn~td'"},
                                 {"paid", "char(1)", "checkbox.text='Paid' checkbox.on='y' checkbox.off='n'", "update=yes"},
                                 {"kind", "char(1)", "radiobuttons.columns=3", "update=yes values='One~t1/Two~t2/Six~t6'"}},
                     .vantile = style,
                     .table = "retrieve='select id, title, state, paid, kind from jobs order by " + std::string(order.column) +
                              "' update='jobs' updatewhere=0",
                     .statements =
                         "footer(height=24) button(band=footer name=remove text='&Remove' action='10' x='0' y='0' width='80' height='22') "
                         "button(band=footer name=add text='&Add' action='11' x='90' y='0' width='80' height='22') "
                         "button(band=footer name=insert text='&Insert' action='12' x='180' y='0' width='80' height='22') "
                         "button(band=footer name=next text='Next page' action='4' x='270' y='0' width='80' height='22') "
                         "button(band=footer name=read text='Read' action='2' x='360' y='0' width='30' height='22')"}
        .definition();
  }

  void saveAndRead() {
    if (isBusy) return;
    isBusy = true;
    send(VNM_ACCEPTTEXT);
    send(VNM_UPDATE);
    if (std::exchange(showsMessage, false)) {
      person.answer(IDOK);
      messageBox(window, "The rows have been saved.", "Jobs", MB_OK);
    }
    send(VNM_RETRIEVE);
    isBusy = false;
  }

  // The program knows the row of the user, but not his column.
  void readAndReturnToRow() {
    const Param row = send(VNM_GETROW);
    saveAndRead();
    send(VNM_SCROLLTOROW, 0, row);
  }

  // The program tells the user of the first update.
  bool showsMessage = false;
  bool isBusy = false;
};

// Something that the user does, or a clock of the program. Any other word is typed.
struct Input {
  const char* name;
  std::function<void(JobsWindow&)> perform;

  // In answer to a button, the program may take the user to another row.
  bool endsWork = false;
};

std::function<void(JobsWindow&)> press(int key, int modifiers = 0) {
  return [=](JobsWindow& fixture) { fixture.person.press(key, modifiers); };
}

// Returns a point in the cell of a column, counted from 1, so many rows below the one in which the user begins.
constexpr Point cellAt(int column, int rowsBelow) {
  constexpr int columnWidth = 60;
  return {(column - 1) * columnWidth + 5, (firstRowOfUser - 1 + rowsBelow) * rowHeight + 5};
}

// An open list would get the click.
void closeList(JobsWindow& fixture) {
  if (fixture.listWindow()) fixture.person.press(VK_F4);
}

std::function<void(JobsWindow&)> click(Point point) {
  return [=](JobsWindow& fixture) {
    closeList(fixture);
    fixture.person.click(fixture.window, point);
  };
}

std::function<void(JobsWindow&)> doubleClick(Point point) {
  return [=](JobsWindow& fixture) {
    closeList(fixture);
    fixture.person.doubleClick(fixture.window, point);
  };
}

// If another row has become the current one without the user, the first click only shows him on which row the button acts. A message takes
// the release of the mouse button.
std::function<void(JobsWindow&)> remove(const std::function<void(JobsWindow&)>& pressButton) {
  return [=](JobsWindow& fixture) {
    const Param rowCount = fixture.send(VNM_ROWCOUNT);
    for (int press = 0; press < 3 && fixture.send(VNM_ROWCOUNT) == rowCount; press++) pressButton(fixture);
  };
}

// The program does something when the user presses a function key.
std::function<void(JobsWindow&)> answerKey(const std::function<void(JobsWindow&)>& work) {
  return [=](JobsWindow& fixture) {
    fixture.owner->once(VNN_KEYDOWN, [&] { work(fixture); });
    fixture.person.press(VK_F1 + 4);
  };
}

const Input inputs[] = {
    {"Tab", press(VK_TAB)},
    {"Enter", press(VK_RETURN)},
    {"Up", press(VK_UP)},
    {"Down", press(VK_DOWN)},
    {"Left", press(VK_LEFT)},
    {"Right", press(VK_RIGHT)},
    {"Home", press(VK_HOME)},
    {"End", press(VK_END)},
    {"Space", press(VK_SPACE)},
    {"Delete", press(VK_DELETE)},
    {"F2", press(VK_F1 + 1)},
    {"F4", press(VK_F4)},
    {"Alt+Down", press(VK_DOWN, MK_ALT)},
    {"Shift+Tab", press(VK_TAB, MK_SHIFT)},
    {"Ctrl+A", press('A', MK_CONTROL)},
    {"Ctrl+C", press('C', MK_CONTROL)},
    {"otherWindow",
     [](JobsWindow& fixture) {
       focusOtherWindow();
       fixture.window.setFocus();
     }},
    {"goToCell", answerKey([](JobsWindow& fixture) { vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser + 1, 2); })},
    {"goToRow", answerKey([](JobsWindow& fixture) { fixture.send(VNM_SCROLLTOROW, 0, firstRowOfUser - 1); })},
    {"clickBeside", click({350, 150})},
    {"clickTitle",
     [](JobsWindow& fixture) {
       click(cellAt(2, -1))(fixture);
       fixture.person.press(VK_HOME);  // A click places the caret only where the user has been before.
     }},
    {"clickNumber", click(cellAt(1, 1))},  // Nobody can enter this cell.
    {"clickState", click(cellAt(3, -1))},
    {"clickPaid", click(cellAt(4, 1))},
    {"clickKind", click(cellAt(5, -2))},
    {"doubleClickNumber", doubleClick(cellAt(1, 1))},
    {"doubleClickState", doubleClick(cellAt(3, 0))},
    {"doubleClickPaid", doubleClick(cellAt(4, 0))},
    {"clickRemove", remove(click({40, windowSize.cy - 10})), /*endsWork=*/true},
    {"Alt+R", remove(press('R', MK_ALT)), /*endsWork=*/true},
    {"Ctrl+End", press(VK_END, MK_CONTROL), /*endsWork=*/true},
    {"Alt+A", press('A', MK_ALT), /*endsWork=*/true},
    {"Alt+I", press('I', MK_ALT), /*endsWork=*/true},
    {"addCell", answerKey([](JobsWindow& fixture) { vnSetCurrentRowCol(fixture.window.id(), int(fixture.send(VNM_INSERTROW)), 2); }),
     /*endsWork=*/true},
    {"addRow", answerKey([](JobsWindow& fixture) { fixture.send(VNM_SCROLLTOROW, 0, fixture.send(VNM_INSERTROW)); }),
     /*endsWork=*/true},
};

void perform(JobsWindow& fixture, const std::string& word) {
  const Input* const found = std::ranges::find(inputs, std::string_view(word), &Input::name);
  found == std::end(inputs) ? fixture.person.type(word) : found->perform(fixture);
}

// The user begins at a title. Returns what is stored in the end. The program saves and reads at these notifications,
// and at the words "clock" and "program" if it `hasClock`. At the latter, it does not wait for a clock of this system.
std::string rowsAfter(const JobsDatabase& database, const std::string& words, const std::vector<int>& notices, bool hasClock,
                      bool showsMessage = false) {
  SCOPED_TRACE(words);
  database.fill();
  JobsWindow fixture(database);
  fixture.showsMessage = showsMessage;
  vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, 2);
  fixture.person.press(VK_HOME);
  for (const int notice : notices) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });

  std::istringstream stream(words);
  for (std::string word; stream >> word;) {
    if (word == "clock") {
      if (hasClock) doByClock(fixture.person, [&] { fixture.saveAndRead(); });
    } else if (word == "program") {
      if (hasClock) fixture.saveAndRead();
    } else if (word == "clockToRow") {
      if (hasClock) doByClock(fixture.person, [&] { fixture.readAndReturnToRow(); });
    } else if (word == "clockWithoutSaving") {
      doByClock(fixture.person, [&] { fixture.send(VNM_RETRIEVE); });
    } else {
      perform(fixture, word);
    }
  }
  fixture.owner->removeHandlers();
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  return database.rows();
}

TEST(InterruptedWork, IsStoredInTheRecordOfTheUser) {
  const struct {
    std::vector<int> notices;
    const char* words;
  } cases[] = {
      {{VNN_ITEMCHANGED}, "Tab F4 b F4 xy"},
      {{VNN_ITEMCHANGED}, "Tab F4 b Alt+Down Tab Space"},
      {{VNN_ITEMCHANGED}, "Tab F4 b otherWindow Tab Space"},
      {{VNN_ITEMCHANGED}, "Tab F4 b Ctrl+C otherWindow c"},
      {{VNN_ITEMCHANGED}, "Tab Tab Ctrl+C Space xy"},
      {{VNN_ITEMCHANGED}, "Tab Tab otherWindow Space Shift+Tab c"},
      {{VNN_ITEMCHANGED}, "Tab Tab Tab clickBeside Right Shift+Tab Space"},
      {{VNN_ITEMCHANGED}, "Tab b e Down"},
      {{}, "Tab F4 clock End x"},
      {{}, "Tab F4 clock Enter b"},
      {{}, "Ctrl+A program x"},
      {{}, "Ctrl+C program End x"},
      {{}, "Tab clockToRow b"},
      {{}, "Tab Tab clockToRow Space clockToRow Tab Space"},
      {{}, "x clockToRow y"},
      {{}, "Ctrl+A clockToRow x clockToRow y"},
      {{VNN_DOUBLECLICKED}, "clickNumber doubleClickNumber x"},
      {{VNN_DOUBLECLICKED}, "doubleClickState b"},
      {{VNN_LEFTBUTTONUP}, "doubleClickState b"},
      {{VNN_LEFTBUTTONUP}, "doubleClickPaid xy"},
      {{VNN_ITEMCHANGED, VNN_LEFTBUTTONUP}, "clickPaid xy"},
      {{VNN_ITEMCHANGED, VNN_LEFTBUTTONUP}, "clickKind Shift+Tab Space"},
      {{VNN_CLICKED}, "clickRemove"},
      {{VNN_CLICKED}, "clickPaid clickRemove Space"},
      {{VNN_BUTTONCLICKING}, "clickRemove"},
      {{VNN_BUTTONCLICKING}, "Alt+R"},
      {{VNN_BUTTONCLICKED}, "Alt+R Alt+R"},
      {{VNN_BUTTONCLICKED}, "Alt+R xy"},
      {{VNN_BUTTONCLICKED, VNN_ROWFOCUSCHANGED}, "Alt+R Alt+R"},
      {{VNN_ITEMCHANGED, VNN_BUTTONCLICKED}, "clickPaid clickRemove"},
      {{VNN_ITEMCHANGED, VNN_BUTTONCLICKED}, "clickPaid Alt+R"},
      {{VNN_ITEMCHANGED, VNN_LEFTBUTTONUP}, "Tab b Tab Space clickRemove"},
      {{VNN_SETFOCUS, VNN_BUTTONCLICKED}, "otherWindow clickRemove"},
      {{VNN_ROWFOCUSCHANGED}, "Ctrl+End Alt+R Alt+R"},
      {{VNN_ROWFOCUSCHANGED}, "goToCell xy"},
      {{VNN_ROWFOCUSCHANGED}, "goToRow xy"},
      {{VNN_ITEMFOCUSCHANGED}, "x goToCell y Tab b"},
      {{VNN_ROWFOCUSCHANGING}, "x goToRow y Tab b"},
      {{VNN_SETFOCUS}, "otherWindow xy"},
      {{VNN_SETFOCUS}, "x otherWindow y"},
      {{VNN_SETFOCUS}, "Tab Tab otherWindow Space"},
      {{VNN_SETFOCUS}, "otherWindow Down xy"},
      {{VNN_SETFOCUS}, "otherWindow Alt+R"},
      {{VNN_SETFOCUS, VNN_ROWFOCUSCHANGED}, "x otherWindow y"},
      {{VNN_KILLFOCUS}, "x otherWindow y"},
      {{VNN_KILLFOCUS, VNN_SETFOCUS}, "x otherWindow y"},
      {{VNN_TABOUT}, "Ctrl+End Tab Shift+Tab Space"},
      {{VNN_TABOUT}, "Ctrl+End Tab Tab Shift+Tab Shift+Tab b"},
      {{VNN_DOWNOUT}, "Ctrl+End Shift+Tab Space Down Space"},
      {{VNN_DOWNOUT}, "Ctrl+End Shift+Tab Shift+Tab Shift+Tab x Down y"},
      {{VNN_DOWNOUT}, "Ctrl+End Shift+Tab Shift+Tab Shift+Tab x Enter y"},
  };
  const JobsDatabase database;
  for (const auto& [notices, words] : cases)
    EXPECT_EQ(rowsAfter(database, words, notices, true), rowsAfter(database, words, {}, false)) << words;
}

// The program shows a message before it reads the rows, for example because somebody else has changed one.
TEST(InterruptedWork, GoesOnInTheRecordOfTheUserBehindAMessage) {
  const struct {
    int notice;
    const char* words;
  } cases[] = {
      {VNN_ROWFOCUSCHANGED, "x Down xy"},   {VNN_ROWFOCUSCHANGED, "goToRow xy"}, {VNN_ITEMFOCUSCHANGED, "x Tab b"},
      {VNN_ITEMCHANGED, "x Tab b"},         {VNN_SETFOCUS, "x otherWindow y"},   {VNN_KILLFOCUS, "x otherWindow y"},
      {VNN_EDITCHANGED, "Tab b Tab Space"}, {VNN_CLICKED, "x clickRemove"},
  };
  const JobsDatabase database;
  for (const auto& [notice, words] : cases)
    EXPECT_EQ(rowsAfter(database, words, {notice}, false, /*showsMessage=*/true), rowsAfter(database, words, {}, false)) << words;
}

// The record of a new or renumbered row has another key, and perhaps another place, once the program has saved it.
TEST(InterruptedWork, IsStoredInTheNewOrRenumberedRecord) {
  const struct {
    JobsOrder order;
    const char* words;
  } cases[] = {
      {{JobsOrder::identity}, "Alt+I Zorn Tab b"},       {{JobsOrder::identity}, "Alt+I Tab b Tab Space"},
      {{JobsOrder::identity}, "Alt+I Zorn Tab Alt+R"},   {{JobsOrder::identity, "title"}, "Alt+A Abel Tab b Tab Space"},
      {{JobsOrder::identity, "title"}, "Zorn Tab b"},    {{JobsOrder::typed}, "Alt+A 0 Tab Abel Tab b"},
      {{JobsOrder::typed}, "Alt+I 50 Tab Zorn Tab b"},   {{JobsOrder::typed}, "Shift+Tab 50 Tab Zorn Tab b"},
      {{JobsOrder::typed}, "Shift+Tab 50 Tab Alt+R"},    {{JobsOrder::identity}, "Tab Tab Space Alt+I Zorn Tab b"},
      {{JobsOrder::identity}, "clock Alt+I Zorn Tab b"},
  };
  JobsDatabase database;
  for (const auto& [order, words] : cases) {
    database.setOrder(order);
    EXPECT_EQ(rowsAfter(database, words, {VNN_ITEMCHANGED}, true), rowsAfter(database, words, {}, false)) << words;
  }
}

TEST(InterruptedWork, KeyLeadsOnFromTheListOfTheOnlyRecord) {
  const JobsDatabase database;
  database.fill();
  ASSERT_EQ(vmExecute(database.connection(), "delete jobs where id > 1"), 0);
  JobsWindow fixture(database);
  vnSetCurrentRowCol(fixture.window.id(), 1, 3);
  fixture.owner->on(VNN_ITEMCHANGED, [&] { return fixture.saveAndRead(), 0; });
  fixture.person.press(VK_F4);
  fixture.person.type("b");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.send(VNM_GETCOLUMN), 4);
}

TEST(InterruptedWork, UserStaysInHisCellOfTheOnlyRecord) {
  const struct {
    int notice;
    int column;
    const char* words;
  } cases[] = {{VNN_UPOUT, 4, "Up Space"}, {VNN_DOWNOUT, 4, "Enter Space"}, {VNN_TABOUT, 5, "Tab Left"}};
  const JobsDatabase database;
  for (const auto& [notice, column, words] : cases) {
    const auto rowAfterWords = [&](bool isRead) {
      database.fill();
      EXPECT_EQ(vmExecute(database.connection(), "delete jobs where id > 1"), 0);
      JobsWindow fixture(database);
      vnSetCurrentRowCol(fixture.window.id(), 1, column);
      if (isRead) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
      std::istringstream stream(words);
      for (std::string word; stream >> word;) perform(fixture, word);
      fixture.saveAndRead();
      return database.rows();
    };
    EXPECT_EQ(rowAfterWords(true), rowAfterWords(false)) << words;
  }
}

// The list shows only open jobs, and the user has closed his.
TEST(InterruptedWork, NewRecordTakesTheTextAfterTheOldOneHasGone) {
  const JobsDatabase database;
  database.fill();
  JobsWindow fixture(database);
  vnSetCurrentRowCol(fixture.window.id(), 3, 4);
  fixture.owner->once(VNN_ITEMCHANGED, [&] {
    fixture.send(VNM_ACCEPTTEXT);
    fixture.send(VNM_UPDATE);
    EXPECT_EQ(vmExecute(database.connection(), "delete jobs where id = 3"), 0);
    fixture.send(VNM_RETRIEVE);
  });
  fixture.person.press(VK_SPACE);
  fixture.person.press('I', MK_ALT);
  fixture.person.type("Zorn");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 2), "Zorn");
  EXPECT_EQ(fixture.item(2, 2), "n1");
}

// The program reads the rows when it hears that the user looks at another window or finds no further cell. Somebody else has deleted his
// record, or the program displays the next page.
TEST(InterruptedWork, TextEntersAnotherRecordOnlyOnAnotherPage) {
  const struct {
    int notice;
    int row;
    const char* words;
  } cases[] = {
      {VNN_SETFOCUS, 1, "x otherWindow y"},       {VNN_SETFOCUS, firstRowOfUser, "otherWindow y"},
      {VNN_KILLFOCUS, rowCount, "otherWindow y"}, {VNN_DOWNOUT, rowCount, "x Down y"},
      {VNN_DOWNOUT, rowCount, "Enter y"},
  };
  const JobsDatabase database;
  for (const auto& [notice, row, words] : cases) {
    for (const bool showsNextPage : {false, true}) {
      database.fill();
      JobsWindow fixture(database);
      vnSetCurrentRowCol(fixture.window.id(), row, 2);
      fixture.owner->once(notice, [&] {
        const std::string condition = showsNextPage ? "" : " where id = " + std::to_string(row);
        const std::string sql = "delete jobs" + condition + " insert jobs values (21, 'n21', 'd', 'n', '2')";
        EXPECT_EQ(vmExecute(database.connection(), (sql + " insert jobs values (22, 'n22', 'd', 'n', '2')").c_str()), 0);
        fixture.send(VNM_RETRIEVE);
      });
      std::istringstream stream(words);
      for (std::string word; stream >> word;) perform(fixture, word);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 2), showsNextPage ? "y" : row == 1 ? "n2" : "n1") << notice << " " << words;
    }
  }
}

// A clock takes the record of the user away. These keys would not have led him out of it.
TEST(InterruptedWork, KeysOfALostRecordActOnNoOther) {
  const JobsDatabase database;
  for (const int column : {2, 3, 4, 5}) {
    for (const int key : {VK_HOME, VK_END, VK_ESCAPE, VK_LEFT, VK_RIGHT}) {
      // In a check box, the arrow keys lead to other records.
      if (column > 3 && (key == VK_LEFT || key == VK_RIGHT)) continue;

      for (const bool isRead : {false, true}) {
        database.fill();
        JobsWindow fixture(database);
        vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, column);
        fixture.person.press(VK_F1 + 1);
        doByClock(fixture.person, [&] {
          fixture.send(VNM_DELETEROW);
          EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
          if (isRead) fixture.send(VNM_RETRIEVE);
        });
        const std::string others = database.rows();
        fixture.person.press(key);
        fixture.person.type("b ");
        fixture.send(VNM_ACCEPTTEXT);
        EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
        EXPECT_EQ(database.rows(), others) << column << " " << key << " " << isRead;
      }
    }
  }
}

TEST(InterruptedWork, KeyOfAButtonBeginsTheFirstRecord) {
  const JobsDatabase database;
  database.fill();
  ASSERT_EQ(vmExecute(database.connection(), "delete jobs"), 0);
  JobsWindow fixture(database);
  fixture.person.press('I', MK_ALT);
  fixture.person.type("Zorn");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 2), "Zorn");
}

// The program reads the rows again without having saved the new one.
TEST(InterruptedWork, KeysOfALostNewRowReachNoOtherRecord) {
  JobsDatabase database;
  for (const JobsOrder::Keys keys : {JobsOrder::identity, JobsOrder::typed}) {
    database.setOrder({keys});
    database.fill();
    const std::string untouched = database.rows();
    JobsWindow fixture(database);
    vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, 2);
    fixture.owner->on(VNN_ITEMCHANGED, [&] { return fixture.send(VNM_RETRIEVE), 0; });

    // A typed key is that of another record.
    fixture.person.press('I', MK_ALT);
    fixture.person.type("3");
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.person.beeps, 1);
    fixture.person.type("b");
    EXPECT_EQ(fixture.person.beeps, 2);

    fixture.owner->removeHandlers();
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
    EXPECT_EQ(database.rows(), untouched);
  }
}

// The program reads the rows at each move, and so before anything has been typed into the new one.
TEST(InterruptedWork, KeysForANewRowThatIsLostAtOnceReachNoOtherRecord) {
  JobsDatabase database;
  for (const JobsOrder::Keys keys : {JobsOrder::identity, JobsOrder::typed}) {
    database.setOrder({keys});
    const std::string untouched = rowsAfter(database, "", {}, false);
    for (const int notice : {VNN_ROWFOCUSCHANGING, VNN_ROWFOCUSCHANGED, VNN_ITEMFOCUSCHANGED}) {
      for (const char* const words :
           {"Alt+A 50 Tab b", "Alt+I 50 Tab b", "Tab Alt+I b Tab Space Down Space", "Alt+A Alt+A 50", "addCell 50", "addRow 50"})
        EXPECT_EQ(rowsAfter(database, words, {notice}, false), untouched) << notice << " " << words;
    }
  }
}

TEST(InterruptedWork, KeysForANewRowThatTheProgramRefusesReachNoOtherRecord) {
  const JobsDatabase database;
  for (const bool choosesRow : {false, true}) {
    database.fill();
    JobsWindow fixture(database);
    fixture.owner->once(VNN_ROWFOCUSCHANGED, [&] {
      fixture.send(VNM_DELETEROW);
      if (choosesRow) vnSetCurrentRowCol(fixture.window.id(), rowCount, 2);
    });
    fixture.person.press('A', MK_ALT);
    fixture.person.type("x");
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(rowCount, 2), choosesRow ? "x" : "n13");
  }
}

// The first and the last row are new ones, and the program reads the rows when the user looks at another window.
TEST(InterruptedWork, KeysForANewRowThatIsLostMeanwhileReachNoOtherRecord) {
  const JobsDatabase database;
  for (const int notice : {VNN_KILLFOCUS, VNN_SETFOCUS}) {
    database.fill();
    const std::string untouched = database.rows();
    JobsWindow fixture(database);
    fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
    for (const char* const word : {"Alt+I", "Alt+A", "otherWindow", "Zorn"}) perform(fixture, word);
    fixture.saveAndRead();
    EXPECT_EQ(database.rows(), untouched) << notice;
  }
}

// The window shows a part of a record, one record, or several.
TEST(InterruptedWork, PagesLeadOnFromTheRecordOfTheUser) {
  const auto turnWheel = [](int notches) { return [=](JobsWindow& fixture) { fixture.person.wheel(fixture.window, {5, 5}, notches); }; };
  const struct {
    const char* name;
    std::function<void(JobsWindow&)> turn;
  } pages[] = {{"Page Down", press(VK_NEXT)},
               {"Page Up", press(VK_PRIOR)},
               {"wheel down", turnWheel(-1)},
               {"wheel up", turnWheel(1)},
               {"button", [](JobsWindow& fixture) {
                  fixture.person.click(fixture.window, {300, fixture.window.getClientRect().bottom - 10});
                }}};

  const JobsDatabase database;
  enum class Reading { never, byClock, atMoves };
  const auto rowsAfterPages = [&](int height, int column, const auto& turn, Reading reading) {
    database.fill();
    JobsWindow fixture(database, {windowSize.cx, height});
    const auto read = [&] {
      if (reading == Reading::byClock) doByClock(fixture.person, [&] { fixture.saveAndRead(); });
    };
    vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, column);
    fixture.send(VNM_SCROLLTOROW, 0, firstRowOfUser);
    if (reading == Reading::atMoves) fixture.owner->on(VNN_ROWFOCUSCHANGED, [&] { return fixture.saveAndRead(), 0; });
    for (int page = 0; page < 2; page++) {
      read();
      turn(fixture);
      read();
      fixture.person.press(VK_SPACE);
      fixture.person.click(fixture.window, {185, 5});
    }
    fixture.saveAndRead();
    return database.rows();
  };
  constexpr int footerHeight = 24;
  for (const int height : {15, 20, 25, 70}) {
    for (const int column : {2, 4}) {
      for (const auto& [name, turn] : pages) {
        const std::string undisturbed = rowsAfterPages(height + footerHeight, column, turn, Reading::never);
        for (const Reading reading : {Reading::byClock, Reading::atMoves}) {
          EXPECT_EQ(rowsAfterPages(height + footerHeight, column, turn, reading), undisturbed)
              << height << " " << column << " " << name << " " << int(reading);
        }
      }
    }
  }
}

// The user clicks a number, which nobody can enter, and then the box beside it.
TEST(InterruptedWork, ClicksBehindAPageStayInTheirRow) {
  const JobsDatabase database;
  const auto rowsAfterClicks = [&](int notice) {
    database.fill();
    JobsWindow fixture(database, {windowSize.cx, 100});
    if (notice) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
    fixture.person.press(VK_NEXT);
    fixture.person.click(fixture.window, {5, rowHeight + 5});
    fixture.person.click(fixture.window, {185, rowHeight + 5});
    perform(fixture, "Alt+R");
    fixture.person.click(fixture.window, {185, rowHeight + 5});
    fixture.saveAndRead();
    return database.rows();
  };
  for (const int notice : {VNN_ROWFOCUSCHANGED, VNN_ITEMFOCUSCHANGED, VNN_ITEMCHANGED, VNN_BUTTONCLICKING})
    EXPECT_EQ(rowsAfterClicks(notice), rowsAfterClicks(0)) << notice;
}

// Reading the rows scrolls back to the first one, which must not go on for ever.
TEST(InterruptedWork, PagesEndAlthoughTheProgramReadsAtEachScrolling) {
  const JobsDatabase database;
  database.fill();
  JobsWindow fixture(database, {windowSize.cx, 100});
  fixture.owner->on(VNN_VSCROLL, [&] { return fixture.send(VNM_RETRIEVE), 0; });
  for (int page = 0; page < 3; page++) fixture.person.press(VK_NEXT);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), rowCount);
}

// The user is in the second row of the page when he chooses an entry.
TEST(InterruptedWork, NextPageAfterAChoiceIsCountedFromTheOldOne) {
  const JobsDatabase database;
  const auto rowsAfterChoice = [&](bool isRead) {
    database.fill();
    JobsWindow fixture(database, {windowSize.cx, 100});
    fixture.send(VNM_SCROLLTOROW, 0, firstRowOfUser);
    vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser + 1, 3);
    if (isRead) fixture.owner->on(VNN_ITEMCHANGED, [&] { return fixture.saveAndRead(), 0; });
    fixture.person.press(VK_F4);
    fixture.person.type("b");
    fixture.person.press(VK_NEXT);
    fixture.person.type("c");
    fixture.saveAndRead();
    return database.rows();
  };
  EXPECT_EQ(rowsAfterChoice(true), rowsAfterChoice(false));
}

// The window is scrolled to the row in which the user clicks, and reading the rows takes it back to the first one. It shows a part of a
// row, one row, or several.
TEST(InterruptedWork, ClicksChangeTheRecordThatIsNoLongerInView) {
  const JobsDatabase database;
  const auto rowsAfterClick = [&](int rowsHeight, bool isDouble, int notice) {
    database.fill();
    constexpr int heightBelowRows = 40;  // The footer and the scroll bar
    JobsWindow fixture(database, {windowSize.cx, rowsHeight + heightBelowRows});
    fixture.send(VNM_SCROLLTOROW, 0, firstRowOfUser);
    if (notice) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
    const Point paidInLastRow = {185, (rowsHeight - 1) / rowHeight * rowHeight + 5};
    fixture.person.type("x");
    isDouble ? fixture.person.doubleClick(fixture.window, paidInLastRow) : fixture.person.click(fixture.window, paidInLastRow);
    fixture.person.wait(1000);  // The next click makes no double click.
    fixture.person.click(fixture.window, {185, 5});
    fixture.person.press(VK_NEXT);
    fixture.person.press(VK_SPACE);
    fixture.saveAndRead();
    return database.rows();
  };
  for (const int rowsHeight : {15, 20, 40, 60}) {
    for (const bool isDouble : {false, true}) {
      const std::string undisturbed = rowsAfterClick(rowsHeight, isDouble, 0);
      for (const int notice : {VNN_CLICKED, VNN_LEFTBUTTONUP, VNN_ITEMCHANGED, VNN_ROWFOCUSCHANGED, VNN_ITEMFOCUSCHANGED})
        EXPECT_EQ(rowsAfterClick(rowsHeight, isDouble, notice), undisturbed) << rowsHeight << " " << isDouble << " " << notice;
    }
  }
}

// Reading the rows makes the form show the first one. What the user clicks there he means in his own.
TEST(InterruptedWork, ClicksInAFormWithOneRecordStayThere) {
  const struct {
    std::vector<int> notices;
    bool isDouble = false;
  } cases[] = {{{VNN_ITEMCHANGED}}, {{VNN_ITEMCHANGED, VNN_LEFTBUTTONUP}}, {{VNN_CLICKED}}, {{VNN_DOUBLECLICKED}, true}};
  const JobsDatabase database;
  const auto rowsAfterClicks = [&](int rowsHeight, bool isDouble, const std::vector<int>& notices) {
    database.fill();
    constexpr int heightBelowRows = 40;  // The footer and the scroll bar
    JobsWindow fixture(database, {windowSize.cx, rowsHeight + heightBelowRows});
    fixture.send(VNM_SCROLLTOROW, 0, firstRowOfUser);
    for (const int notice : notices) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
    constexpr Point paid = {185, 5};
    constexpr Point title = {65, 5};
    fixture.person.click(fixture.window, paid);
    isDouble ? fixture.person.doubleClick(fixture.window, title) : fixture.person.click(fixture.window, title);
    fixture.person.type("x");
    fixture.person.click(fixture.window, paid);
    fixture.person.press(VK_SPACE);
    fixture.saveAndRead();
    return database.rows();
  };
  for (const auto& [notices, isDouble] : cases) {
    for (const int rowsHeight : {15, 20})
      EXPECT_EQ(rowsAfterClicks(rowsHeight, isDouble, notices), rowsAfterClicks(rowsHeight, isDouble, {}))
          << testing::PrintToString(notices);
  }
}

// The user turns two pages with a button, and clicks an empty place there.
TEST(InterruptedWork, ButtonTurnsThePageOfTheUser) {
  const JobsDatabase database;
  const auto rowsAfterPages = [&](int rowsHeight, const char* word, const std::vector<int>& notices) {
    database.fill();
    constexpr int heightBelowRows = 40;  // The footer and the scroll bar
    JobsWindow fixture(database, {windowSize.cx, rowsHeight + heightBelowRows});
    for (const int notice : notices) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
    fixture.person.wheel(fixture.window, {5, 5}, -1);
    for (int page = 0; page < 2; page++) fixture.person.click(fixture.window, {300, fixture.window.getClientRect().bottom - 10});
    fixture.person.click(fixture.window, {350, 5});
    perform(fixture, word);
    fixture.saveAndRead();
    return database.rows();
  };
  const std::vector<int> noticesOfReading[] = {{VNN_CLICKED},
                                               {VNN_BUTTONCLICKING},
                                               {VNN_BUTTONCLICKED},
                                               {VNN_LEFTBUTTONUP},
                                               {VNN_CLICKED, VNN_BUTTONCLICKING},
                                               {VNN_ROWFOCUSCHANGED, VNN_BUTTONCLICKED}};
  for (const int rowsHeight : {rowHeight, 3 * rowHeight}) {
    for (const char* const word : {"x", "Alt+R"}) {
      const std::string undisturbed = rowsAfterPages(rowsHeight, word, {});
      for (const auto& notices : noticesOfReading)
        EXPECT_EQ(rowsAfterPages(rowsHeight, word, notices), undisturbed)
            << rowsHeight << " " << word << " " << testing::PrintToString(notices);
    }
  }
}

// In a grid, a click on a number selects its cell, which hides the current one.
TEST(InterruptedWork, ButtonRemovesTheRowOfASelectedCell) {
  const JobsDatabase database;
  const auto rowsAfterRemoval = [&](const std::vector<int>& notices) {
    database.fill();
    JobsWindow fixture(database, windowSize, "processing=1");
    for (const int notice : notices) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });
    perform(fixture, "clickNumber");
    perform(fixture, "clickRemove");
    fixture.saveAndRead();
    return database.rows();
  };
  for (const std::vector<int>& notices : std::vector<std::vector<int>>{{VNN_ITEMFOCUSCHANGED}, {VNN_CLICKED, VNN_ITEMFOCUSCHANGED}})
    EXPECT_EQ(rowsAfterRemoval(notices), rowsAfterRemoval({})) << testing::PrintToString(notices);
}

// The program completes the new row at the move, saves it and reads the rows.
TEST(InterruptedWork, NewRowThatIsSavedAtOnceTakesTheText) {
  JobsDatabase database;
  database.setOrder({JobsOrder::identity});
  database.fill();
  JobsWindow fixture(database);
  vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, 3);
  fixture.owner->on(VNN_ROWFOCUSCHANGED, [&] {
    const int row = int(fixture.send(VNM_GETROW));
    if (fixture.item(row, 1) == "null") vnSetItemString(fixture.window.id(), row, 5, "1");
    return fixture.saveAndRead(), 0;
  });
  fixture.person.press('A', MK_ALT);
  fixture.person.type("Zorn");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(rowCount + 1, 2), "Zorn");
}

// If the user works in another row than the marked one, the first press only takes him back there.
TEST(InterruptedWork, ButtonRemovesOnlyAMarkedRow) {
  const JobsDatabase database;
  for (const int row : {1, firstRowOfUser}) {
    database.fill();
    JobsWindow fixture(database);
    vnSetCurrentRowCol(fixture.window.id(), row, 4);
    fixture.owner->on(VNN_ITEMCHANGED, [&] { return fixture.saveAndRead(), 0; });
    fixture.person.press(VK_SPACE);
    EXPECT_EQ(fixture.send(VNM_GETROW), 1);

    const bool isMarked = row == 1;
    fixture.person.press('R', MK_ALT);
    EXPECT_EQ(fixture.send(VNM_ROWCOUNT), isMarked ? rowCount - 1 : rowCount);
    EXPECT_EQ(fixture.send(VNM_GETROW), row);
  }
}

// The program reads the rows when somebody saves them in another window.
TEST(InterruptedWork, ButtonRemovesTheRowThatTheUserHasChosenBefore) {
  const JobsDatabase database;
  for (const char* const button : {"Alt+R", "clickRemove"}) {
    database.fill();
    JobsWindow fixture(database);
    vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, 2);
    fixture.person.press(VK_HOME);
    focusOtherWindow();
    fixture.saveAndRead();
    fixture.window.setFocus();
    perform(fixture, button);
    EXPECT_EQ(fixture.item(1, 2) + fixture.item(firstRowOfUser, 2), "n1n8") << button;
  }
}

// The user sees the first row after he has asked for the rows again, or the program has gone there.
TEST(InterruptedWork, ButtonRemovesTheFirstRowThatTheUserHasAskedFor) {
  const JobsDatabase database;
  for (const bool isByProgram : {false, true}) {
    database.fill();
    JobsWindow fixture(database);
    vnSetCurrentRowCol(fixture.window.id(), firstRowOfUser, 2);
    if (isByProgram) {
      fixture.owner->once(VNN_KEYDOWN, [&] {
        fixture.saveAndRead();
        fixture.send(VNM_SCROLLTOROW, 0, 1);
      });
      fixture.person.press(VK_F1 + 4);
    } else {
      fixture.person.click(fixture.window, {370, windowSize.cy - 10});
    }
    fixture.person.press('R', MK_ALT);
    EXPECT_EQ(fixture.item(1, 2), "n2") << isByProgram;
  }
}

TEST(InterruptedWork, NextRowTakesTheTextAfterAButtonHasRemovedOne) {
  const JobsDatabase database;
  for (const int row : {1, firstRowOfUser}) {
    for (const bool isKey : {false, true}) {
      database.fill();
      JobsWindow fixture(database);
      vnSetCurrentRowCol(fixture.window.id(), row, 2);
      fixture.person.press(VK_HOME);
      doByClock(fixture.person, [&] { fixture.saveAndRead(); });
      perform(fixture, isKey ? "Alt+R" : "clickRemove");
      perform(fixture, "x");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(row, 2), "x") << row << isKey;
    }
  }
}

// The last row is left before it is deleted, and any other one afterwards.
TEST(InterruptedWork, ButtonRemovesNothingAfterTheProgramHas) {
  const JobsDatabase database;
  for (const int row : {firstRowOfUser, rowCount}) {
    for (const bool isRead : {false, true}) {
      database.fill();
      JobsWindow fixture(database);
      vnSetCurrentRowCol(fixture.window.id(), row, 2);
      fixture.owner->on(VNN_BUTTONCLICKING, [&] {
        fixture.send(VNM_DELETEROW);
        if (isRead) fixture.saveAndRead();
        return 0;
      });
      fixture.person.press('R', MK_ALT);
      EXPECT_EQ(fixture.send(VNM_ROWCOUNT), rowCount - 1) << row << " " << isRead;
    }
  }
}

// The program drops what the user has begun. The rest would make another value, and is refused until he presses a key that ends it.
TEST(InterruptedWork, WhatIsDroppedDisturbsNoOtherRecord) {
  const struct {
    const char* words;
    const char* rowOfUser;
  } cases[] = {
      {"x clockWithoutSaving y clockWithoutSaving z Tab b", "7\tn7\ta\tn\t2"},
      {"x otherWindow clockWithoutSaving y Tab b", "7\tn7\ta\tn\t2"},
      {"x F2 clockWithoutSaving y Tab b", "7\tn7\ta\tn\t2"},
      {"x clockWithoutSaving y clockWithoutSaving End z", "7\tn7z\td\tn\t2"},
      {"Tab F4 b clockWithoutSaving Down e", "7\tn7\td\tn\t2"},
      {"Tab F4 b clockWithoutSaving Tab Space", "7\tn7\td\ty\t2"},
      {"Tab F4 clockWithoutSaving Up", "7\tn7\tc\tn\t2"},
  };
  const JobsDatabase database;
  const std::string untouched = rowsAfter(database, "", {}, false);
  for (const auto& [words, rowOfUser] : cases) {
    const std::string untouchedRow = "7\tn7\td\tn\t2";
    std::string expected = untouched;
    expected.replace(expected.find(untouchedRow), untouchedRow.size(), rowOfUser);
    EXPECT_EQ(rowsAfter(database, words, {}, false), expected) << words;
  }
}

TEST(InterruptedWork, RandomInputs) {
  const std::vector<int> choices[] = {
      {}, {VNN_ITEMCHANGED}, {VNN_ROWFOCUSCHANGING}, {VNN_ROWFOCUSCHANGED}, {VNN_ITEMFOCUSCHANGED}, {VNN_SETFOCUS}, {VNN_KILLFOCUS}};
  const char* const texts[] = {"b", "be", "co", "x", "yz", "t"};
  const JobsDatabase database;
  forEachSeed(100, [&](RandomSource& random) {
    const std::vector<int>& notices = random.pick(choices);
    const bool hasClock = notices.empty();
    std::string words;
    bool isAtWork = true;
    for (int count = random.between(2, 9); count > 0 && isAtWork; count--) {
      const Input& input = random.oneIn(3) ? Input{random.pick(texts), {}} : random.pick(inputs);
      words += std::string(input.name) + (hasClock && random.oneIn(3) ? " clock " : " ");
      isAtWork = !input.endsWork;
    }
    EXPECT_EQ(rowsAfter(database, words, notices, true), rowsAfter(database, words, {}, false)) << testing::PrintToString(notices) << words;
  });
}

}  // namespace
}  // namespace vn
