// Somebody works in a window with the keyboard and the mouse while the program saves the rows and reads them again, which makes the first
// row the current one. Everything that he enters must be stored as if the program did nothing.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>

#include "include/kqvm80.h"
#include "platform/testing/seededruns.h"
#include "platform/window/input.h"
#include "platform/window/testing/byclock.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

constexpr int noNotice = 0;

class JobsDatabase {
 public:
  JobsDatabase() : connection_(vmConnect(nullptr, nullptr, nullptr, nullptr)) {
    execute(
        "create database jobs use jobs create table jobs (id int primary key, title varchar(40), state char(1), paid char(1), kind "
        "char(1))");
  }

  ~JobsDatabase() { vmDisconnect(connection_); }
  JobsDatabase(const JobsDatabase&) = delete;

  VmTransaction* connection() const { return connection_; }

  void fill() const {
    execute("delete from jobs");
    for (const char* const id : {"1", "2", "3", "4", "5"})
      execute("insert jobs values (" + std::string(id) + ", 'n" + id + "', 'd', 'n', '2')");
  }

  // Returns the stored rows, one in each line.
  std::string rows() const {
    std::string rows;
    const auto addLine = [](void* text, const char* line) { *static_cast<std::string*>(text) += std::string(line) + "\n"; };
    EXPECT_EQ(vmQuery(connection_, "select id, title, state, paid, kind from jobs order by id", addLine, &rows), 0);
    return rows;
  }

 private:
  void execute(const std::string& sql) const { ASSERT_EQ(vmExecute(connection_, sql.c_str()), 0) << vmErrorText(connection_); }

  VmTransaction* const connection_;
};

struct JobsWindow : WindowFixture {
  explicit JobsWindow(const JobsDatabase& database) : WindowFixture(definition()) {
    vnSetTrans(window.id(), database.connection());
    send(VNM_RETRIEVE);
    vmCommit(database.connection());
  }

  static std::string definition() {
    return TestTable{
        .columns = {{"id", "long", "tabsequence=0", "key=yes"},
                    {"title", "char(40)", "", "update=yes"},
                    {"state", "char(1)", "ddlb.limit=0", "update=yes values='Bauer~ta/Berg~tb/Cole~tc/Dorn~td'"},
                    {"paid", "char(1)", "checkbox.text='Paid' checkbox.on='y' checkbox.off='n'", "update=yes"},
                    {"kind", "char(1)", "radiobuttons.columns=3", "update=yes values='One~t1/Two~t2/Six~t6'"}},
        .table = "retrieve='select id, title, state, paid, kind from jobs order by id' update='jobs' updatewhere=0",
        .statements = "footer(height=24) button(band=footer name=remove text='&Remove' action='10' x='0' y='0' width='80' height='22')"}
        .definition();
  }

  void saveAndRead() {
    if (isBusy) return;
    isBusy = true;
    send(VNM_ACCEPTTEXT);
    send(VNM_UPDATE);
    send(VNM_RETRIEVE);
    isBusy = false;
  }

  bool isBusy = false;
};

// Something that the user does, or a clock of the program. Any other word is typed.
struct Input {
  const char* name;
  std::function<void(JobsWindow&)> perform;
};

std::function<void(JobsWindow&)> press(int key, int modifiers = 0) {
  return [=](JobsWindow& fixture) { fixture.person.press(key, modifiers); };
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
    {"Ctrl+C", press('C', MK_CONTROL)},
    {"otherWindow",
     [](JobsWindow& fixture) {
       focusOtherWindow();
       fixture.window.setFocus();
     }},
    {"clickBeside",
     [](JobsWindow& fixture) {
       fixture.person.click(fixture.window, {350, 150});
     }},
};

const Input rareInputs[] = {
    {"doubleClickState",
     [](JobsWindow& fixture) {
       fixture.person.doubleClick(fixture.window, {125, 45});
     }},
    {"doubleClickPaid",
     [](JobsWindow& fixture) {
       fixture.person.doubleClick(fixture.window, {185, 45});
     }},
    {"clickRemove",
     [](JobsWindow& fixture) {
       fixture.person.click(fixture.window, {40, 190});
     }},
    {"Alt+R", press('R', MK_ALT)},
};

void perform(JobsWindow& fixture, const std::string& word) {
  const auto performFrom = [&](const auto& table) {
    const auto* const found = std::ranges::find(table, std::string_view(word), &Input::name);
    if (found != std::end(table)) found->perform(fixture);
    return found != std::end(table);
  };
  if (!performFrom(inputs) && !performFrom(rareInputs)) fixture.person.type(word);
}

// The user begins at the title of the third row. Returns what is stored in the end. The program saves and reads at the notification
// `notice` and at the word "clock".
std::string rowsAfter(const JobsDatabase& database, const std::string& words, int notice, bool hasClock) {
  SCOPED_TRACE(words);
  database.fill();
  JobsWindow fixture(database);
  vnSetCurrentRowCol(fixture.window.id(), 3, 2);
  fixture.person.press(VK_HOME);
  if (notice != noNotice) fixture.owner->on(notice, [&] { return fixture.saveAndRead(), 0; });

  std::istringstream stream(words);
  for (std::string word; stream >> word;) {
    if (word != "clock") {
      perform(fixture, word);
    } else if (hasClock) {
      doByClock(fixture.person, [&] { fixture.saveAndRead(); });
    }
  }
  fixture.owner->removeHandlers();
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  return database.rows();
}

TEST(InterruptedWork, IsStoredInTheRecordOfTheUser) {
  const struct {
    int notice;
    const char* words;
  } cases[] = {
      {VNN_ITEMCHANGED, "Tab F4 b F4 xy"},
      {VNN_ITEMCHANGED, "Tab F4 b Alt+Down Tab Space"},
      {VNN_ITEMCHANGED, "Tab Tab Ctrl+C Space xy"},
      {VNN_ITEMCHANGED, "Tab Tab otherWindow Space Shift+Tab c"},
      {VNN_ITEMCHANGED, "Tab Tab Tab clickBeside Right Shift+Tab Space"},
      {VNN_ITEMCHANGED, "Tab b e Down"},
      {noNotice, "Tab F4 clock End x"},
      {noNotice, "Tab F4 clock Enter b"},
      {VNN_LEFTBUTTONUP, "doubleClickState b"},
      {VNN_LEFTBUTTONUP, "doubleClickPaid xy"},
      {VNN_CLICKED, "clickRemove"},
      {VNN_BUTTONCLICKING, "clickRemove"},
      {VNN_BUTTONCLICKING, "Alt+R"},
  };
  const JobsDatabase database;
  for (const auto& [notice, words] : cases)
    EXPECT_EQ(rowsAfter(database, words, notice, true), rowsAfter(database, words, noNotice, false)) << notice << " " << words;
}

TEST(InterruptedWork, RandomInputs) {
  const std::string texts[] = {"b", "be", "co", "x", "yz", "t"};
  const JobsDatabase database;
  forEachSeed(100, [&](RandomSource& random) {
    const bool hasClock = random.oneIn(2);
    std::string words;
    for (int count = random.between(2, 9); count > 0; count--) {
      words += random.oneIn(3) ? random.pick(texts) : random.pick(inputs).name;
      words += hasClock && random.oneIn(3) ? " clock " : " ";
    }
    EXPECT_EQ(rowsAfter(database, words, hasClock ? noNotice : int(VNN_ITEMCHANGED), hasClock), rowsAfter(database, words, noNotice, false))
        << (hasClock ? "clock " : "") << words;
  });
}

}  // namespace
}  // namespace vn
