// A seeded random test of two Vantiles in one window: a list of tasks and the form of one of them. Their owner sorts the list, saves and
// reads it again during any notification. Whatever it does, only the row changes that the user has clicked.
//
// The judge knows by itself which tasks there are and in which order the list shows them. It asks only the database what has changed.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <map>
#include <ostream>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/database/dbnumber.h"
#include "hostapi/database/transaction.h"
#include "include/kqvm80.h"
#include "include/kqvne80.h"
#include "platform/testing/seededruns.h"
#include "vantile/rows/testing/notificationname.h"
#include "vantile/window/testing/testowner.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace platform;

constexpr long defaultRuns = 60;
constexpr int clicksPerRun = 8;

// One task is always left.
constexpr int taskCount = clicksPerRun + 1;

struct Task {
  std::string name;
  bool isDone;
  bool operator==(const Task&) const = default;
};

using Tasks = std::map<int, Task>;

void PrintTo(const Task& task, std::ostream* out) { *out << task.name << (task.isDone ? " (done)" : ""); }

const std::string listDefinition =
    TestTable{.columns = {{"id", "long", "tabsequence=0", "key=yes"},
                          {"done", "long", "checkbox.text='' checkbox.on='1' checkbox.off='0'", "update=yes"}},
              .table = "retrieve='select id, done from tasks' update='tasks' updatewhere=0 sort='id A'",
              .statements = "button(band=detail name=remove text='-' action='10' x='120' y='0' width='40' height='18')"}
        .definition();

const std::string formDefinition =
    TestTable{.columns = {{"id", "long", "tabsequence=0", "key=yes"}, {"name", "char(40)", "", "update=yes"}},
              .table = "retrieve='select id, name from tasks' update='tasks' updatewhere=0"}
        .definition();

Window openFrame() {
  registerClass({.name = "task frame", .proc = defWindowProc, .background = Brush(0xFFFFFF)});
  return createWindow({.className = "task frame", .style = WS_VISIBLE | WS_POPUP, .width = 600, .height = 200});
}

class TaskSession {
 public:
  TaskSession(Transaction& database, RandomSource& random)
      : database_(database), random_(random), frame_(openFrame()), list_(listDefinition, {200, 200}, 0, nullptr, frame_) {
    VnVantile* const form = vnCompile(formDefinition.c_str(), nullptr, nullptr, 0);
    form_ = Window(vnCreateWindow(0, "", WS_VISIBLE | WS_CHILD, 300, 0, 200, 200, frame_.id(), 0, 0, form));
    setOwner(*instanceOf(form_), list_.owner);
    for (const Window window : {list_.window, form_}) vnSetTrans(window.id(), reinterpret_cast<VmTransaction*>(&database_));
    list_.send(VNM_RETRIEVE);
  }

  // Types into the form and then clicks in the list. Returns whether the click has changed anything.
  bool typeAndClick() {
    const Tasks before = readTasks();
    const int shownInForm = random_.pick(shownTasks(before));
    showInForm(shownInForm);
    hasMovedRows_ = false;
    isOwnerActive_ = true;
    list_.owner->onAny([this](int code) { return onNotification(code); });

    const std::string letter(1, char('a' + random_.below(26)));
    const bool types = random_.oneIn(2);
    constexpr Point nameField{70, 10};
    list_.person.click(form_, nameField);
    if (types) list_.person.type(letter);

    // The owner can also sort the list while the pointer moves there, and the user clicks what is there in the end.
    const std::size_t line = random_.below(before.size());
    const bool deletes = random_.oneIn(4);
    constexpr int rowHeight = 20;
    list_.person.moveTo(list_.window, {deletes ? 130 : 70, int(line) * rowHeight + rowHeight / 2});
    const int clicked = shownTasks(before)[line];
    note((deletes ? "click to delete " : "click to tick ") + std::to_string(clicked) + " while the form shows " +
         std::to_string(shownInForm) + (types ? ", in which " + letter + " was typed" : ""));
    hasMovedRows_ = false;
    list_.person.mouseButton(/*down=*/true);
    list_.person.mouseButton(/*down=*/false);

    isOwnerActive_ = false;
    save(form_);
    save(list_.window);
    return check(before, readTasks(), {.clicked = clicked, .deletes = deletes, .named = types ? shownInForm : 0, .letter = letter});
  }

 private:
  struct Actions {
    int clicked;
    bool deletes;

    // The task whose name got the letter, or 0.
    int named;
    std::string letter;
  };

  void note(const std::string& step) { steps_ += step + "\n"; }

  // Returns the ids from the top of the list down.
  std::vector<int> shownTasks(const Tasks& tasks) const {
    std::vector<int> ids;
    for (const auto& [id, task] : tasks) ids.push_back(id);
    if (isDescending_) std::ranges::reverse(ids);
    return ids;
  }

  // Returns whether the click has changed anything.
  bool check(const Tasks& before, const Tasks& after, const Actions& actions) {
    Tasks expected = before;
    if (actions.named && after.contains(actions.named)) {
      // Where the letter stands in the name depends on the caret.
      const std::string& name = after.at(actions.named).name;
      EXPECT_NE(name.find(actions.letter), name.npos) << steps_;
      expected[actions.named].name = name;
    }
    const Tasks unclicked = expected;
    if (actions.deletes)
      expected.erase(actions.clicked);
    else
      expected[actions.clicked].isDone ^= true;

    // If the row moves away from under the pointer or is read again during the click, that may have no effect.
    if (hasMovedRows_ && after == unclicked) return false;
    EXPECT_EQ(after, expected) << steps_;
    return true;
  }

  Tasks readTasks() {
    Tasks tasks;
    EXPECT_TRUE(database_.prepare("select id, name, done from tasks") && database_.execute()) << database_.message();
    while (database_.fetch()) {
      const std::vector<DbColumnInfo>& columns = database_.columns();
      tasks[int(*vm::numberOf(columns[0].value))] = {std::get<std::string>(columns[1].value), *vm::numberOf(columns[2].value) != 0};
    }
    return tasks;
  }

  void showInForm(int id) {
    const std::string select = "select id, name from tasks where id = " + std::to_string(id);
    EXPECT_EQ(form_.sendMessage(VNM_SETSQLSELECT, 0, param(select.c_str())), VN_DONE);
    EXPECT_EQ(form_.sendMessage(VNM_RETRIEVE), 1);
  }

  bool save(Window window) {
    if (vnSendMessage(window.id(), VNM_UPDATE, 0, 1) != VN_OK || !database_.commit()) {
      database_.rollback();
      return false;
    }
    vnClearOriginalValues(window.id());
    return true;
  }

  void saveForm() { save(form_); }
  void saveList() { save(list_.window); }

  void saveAndReadList() {
    if (!save(list_.window)) return;
    hasMovedRows_ = true;
    list_.send(VNM_RETRIEVE);
  }

  void sortListTheOtherWay() {
    isDescending_ = !isDescending_;
    hasMovedRows_ = true;
    list_.send(VNM_SETSORT, 0, param(isDescending_ ? "id D" : "id A"));
    list_.send(VNM_SORT);
  }

  int onNotification(int code) {
    // The row of the form may have been deleted in the list. The owner handles that error itself.
    if (code == VNN_DATABASEERROR) return 1;

    // The answer to VNN_NCHITTEST decides where the press goes, so what is sorted then is sorted before the press.
    if (!isOwnerActive_ || code == VNN_NCHITTEST || !random_.oneIn(4)) return 0;

    static constexpr struct {
      const char* name;
      void (TaskSession::*perform)();
    } actions[] = {{"save the form", &TaskSession::saveForm},
                   {"save the list", &TaskSession::saveList},
                   {"save and read the list", &TaskSession::saveAndReadList},
                   {"sort the list", &TaskSession::sortListTheOtherWay}};
    isOwnerActive_ = false;
    const auto& action = random_.pick(actions);
    note("  in " + notificationName(code) + ": " + action.name);
    (this->*action.perform)();
    isOwnerActive_ = true;
    return 0;
  }

  Transaction& database_;
  RandomSource& random_;
  const Window frame_;
  WindowFixture list_;
  Window form_;
  bool isDescending_ = false;
  bool isOwnerActive_ = false;
  bool hasMovedRows_ = false;
  std::string steps_;
};

TEST(RandomClicks, OnlyTheClickedRowChanges) {
  Transaction database({.dbms = "MSS", .dbParm = "secure=1"});
  ASSERT_TRUE(database.connect() && database.run("create database test use test create table tasks (id int primary key, name varchar(40), "
                                                 "done int)"))
      << database.message();
  int changes = 0;
  forEachSeed(defaultRuns, [&](RandomSource& random) {
    std::string rows = "delete tasks";
    for (int id = 1; id <= taskCount; id++) rows += " insert tasks values (" + std::to_string(id) + ", 'Task', 0)";
    ASSERT_TRUE(database.run(rows) && database.commit()) << database.message();

    TaskSession session(database, random);
    for (int click = 0; click < clicksPerRun && !testing::Test::HasFailure(); click++) changes += session.typeAndClick();
  });
  EXPECT_GT(changes, 0);
}

}  // namespace
}  // namespace vn
