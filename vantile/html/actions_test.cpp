// The actions that browsers post, with the changes that they bring along.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <map>
#include <optional>
#include <regex>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "platform/files/testing/fulldisk.h"
#include "platform/sqlserver/testing/testlistener.h"
#include "platform/testing/seededruns.h"
#include "vantile/html/context/readcontext.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/settings.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn::html {
namespace {

class ToolsDatabase {
 public:
  ToolsDatabase() : connection(vmConnect(nullptr, nullptr, nullptr, nullptr)) {
    run("create database test use test create table tools (id int primary key, name varchar(60) null, price decimal(9,2) null)"
        " insert tools values (3, 'Saw', 24.5) insert tools values (5, 'Awl', 6)");
    vmCommit(connection);
  }
  ~ToolsDatabase() { vmDisconnect(connection); }

  void run(const std::string& sql) const {
    if (vmExecute(connection, sql.c_str()) != 0) throw std::runtime_error(vmErrorText(connection));
  }

  // Returns the committed rows without their headings, such as "3 Saw 24.50|5 Awl 6.00".
  std::string rows() const {
    vmRollback(connection);
    std::string lines;
    const auto addLine = [](void* context, const char* line) {
      std::string& all = *static_cast<std::string*>(context);
      all += (all.empty() ? "" : "|") + std::string(line);
    };
    vmQuery(connection, "select id, name, price from tools order by id", addLine, &lines);
    const std::size_t endOfHeadings = lines.find('|');
    return endOfHeadings == lines.npos ? "" : lines.substr(endOfHeadings + 1);
  }

  VmTransaction* const connection;
};

const TestTable toolsTable{.columns = {{.name = "id", .column = "key=yes update=yes"},
                                       {.name = "name", .type = "char(60)", .column = "update=yes"},
                                       {.name = "price", .type = "decimal(2)", .column = "update=yes"}},
                           .vantile = "htmlvn=yes",
                           .table = "retrieve='select id, name, price from tools order by id' update='tools' updatewhere=0",
                           .statements = "htmlgen(objectname='stock' pagesize='4')"};

class WebActions : public testing::Test {
 protected:
  WebActions() {
    vnSetTrans(form.window.id(), database.connection);
    vnRetrieve(form.window.id(), 0, nullptr);
  }

  int post(const char* action, const std::string& context = {}) const { return vnSetHTMLAction(form.window.id(), action, context.c_str()); }

  // Makes a page and returns its context with `userChanges`, as the client script posts it.
  std::string makePage(const std::string& userChanges = {}) const {
    return contextText(form.vantile(), settingsOf(form.vantile())) + "(" + userChanges + ")";
  }

  // Names a row as the client script does, by its number, its key and its version.
  std::string rowId(int row) const {
    const Rows& rows = *viewOf(form.vantile()).rows;
    return std::to_string(row) + " " + keyText(form.vantile(), rows, rows.row(row));
  }

  std::string names() const {
    std::string list;
    for (int row = 1; row <= form.send(VNM_ROWCOUNT); row++) list += (row > 1 ? "," : "") + form.item(row, 2);
    return list;
  }

  void addTools(int count) const {
    for (int id = 11; id < 11 + count; id++)
      database.run("insert tools values (" + std::to_string(id) + ", 'T" + std::to_string(id) + "', 1)");
    vmCommit(database.connection);
    vnRetrieve(form.window.id(), 0, nullptr);
  }

  // Makes the Vantile open a connection of its own for each action.
  void connectThrough(const platform::sqlserver::TestListener& listener) const {
    const auto login = listener.administrator();
    const VnWindow window = form.window.id();
    vnResetTrans(window);
    vnSetDBvendor(window, "MSS");
    vnSetDBserver(window, listener.address().c_str());
    vnSetDBdatabase(window, "test");
    vnSetDBlogid(window, login.user.c_str());
    vnSetDBlogpass(window, login.password.c_str());
  }

  const ToolsDatabase database;
  WindowFixture form{toolsTable.definition()};
};

TEST_F(WebActions, UpdateSavesPostedValues) {
  std::string sql;
  form.owner->on(VNN_SQLPREVIEW, [&] {
    sql += vnSQLGetSyntax(form.window.id()) + std::string("|");
    return 0;
  });
  EXPECT_EQ(post("Update", "(stock 0)(0 )((ModifyRow 1 ((1 0 '5')) ((3 0 '6.9'))))"), 1);
  EXPECT_EQ(sql, "UPDATE tools SET price = 6.9 WHERE id = 5 |select id, name, price from tools order by id|");
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.90");
}

// Nobody stands in the server's window, so its current cell does not ask for its value.
TEST_F(WebActions, UpdateNeedsNoValueInTheCurrentCellOfTheWindow) {
  database.run("update tools set name = null where id = 3");
  vmCommit(database.connection);
  vnModify(form.window.id(), "name.edit.required=yes name.edit.nilisnull=yes");
  vnRetrieve(form.window.id(), 0, nullptr);
  vnSetCurrentRowCol(form.window.id(), 1, 2);
  EXPECT_EQ(post("Update", "(stock 0)(0 )((ModifyRow 1 ((1 0 '5')) ((3 0 '6.9'))))"), VN_DONE);
  EXPECT_EQ(database.rows(), "3\t\t24.50|5\tAwl\t6.90");
}

// The user's other changes must not be refused together with the fraction.
TEST_F(WebActions, AWholeNumberLosesItsFraction) {
  EXPECT_EQ(post("", "(stock 0)(0 )((ModifyRow 0 ((1 0 '3')) ((1 0 '4.9'))))"), VN_OK);
  EXPECT_EQ(form.item(1, 1), "4");
}

// Nobody knows whether the first attempt has saved the new row.
TEST_F(WebActions, NewRowIsStoredOnceIfTheConnectionIsLostDuringTheCommit) {
  const std::string dropFile = std::string(std::getenv("HOME")) + "/drop";
  const platform::sqlserver::TestListener listener("(local)", {"--drop-once", dropFile});
  connectThrough(listener);
  form.owner->on(VNN_DATABASEERROR, [] { return 1; });
  const std::string before = database.rows();

  int id = 6;
  for (const std::string moment : {"before", "after"}) {
    SCOPED_TRACE(moment);
    post("Retrieve");
    post("AppendRow", makePage());
    const std::string page = makePage("(ModifyRow 2 ((1 1)) ((1 0 '" + std::to_string(++id) + "')(2 0 'Axe')))");
    std::ofstream(dropFile) << "await INSERT\n" << moment << " commit tran";
    EXPECT_LT(post("Update", page), 0);
    const std::string rows = database.rows();
    EXPECT_EQ(rows, moment == "before" ? before : before + "|8\tAxe\t");
    post("Update", page);
    EXPECT_EQ(database.rows(), rows);
  }
}

// The user would take a part of the rows for all.
TEST_F(WebActions, RetrieveShowsAllRowsOrNone) {
  makePage();
  form.owner->on(VNN_RETRIEVESTART, [] { return 1; });
  EXPECT_LT(post("Retrieve"), 0);
  EXPECT_EQ(names(), "Saw,Awl") << "The owner has refused to replace the rows.";
  form.owner->removeHandlers();

  const platform::sqlserver::TestListener listener("(local)", {"--drop-at-row", "2"});
  connectThrough(listener);
  form.owner->on(VNN_DATABASEERROR, [] { return 1; });
  EXPECT_LT(post("Retrieve"), 0);
  EXPECT_EQ(names(), "");
}

TEST_F(WebActions, ReturnTheirResultAndTurnThePages) {
  addTools(8);
  const struct {
    const char* action;
    const char* userChanges;
    int result;
    long firstRow;
  } cases[] = {
      {"PageNext", "", 0, 4},
      {"PageNext", "", 0, 8},
      {"PageNext", "", 0, 8},
      {"PagePrior", "", 0, 4},
      {"PageLast", "", 0, 6},
      {"PagePrior", "", 0, 2},
      {"pagefirst", "", 0, 0},
      {"PagePrior", "", 0, 0},
      {"AppendRow", "", 11, 7},
      {"InsertRow", "(row 8)", 9, 7},
      {"InsertRow", "(row 1)", 2, 0},
      {"DeleteRow", "(row 1)", 1, 0},
      {"DeleteRow", "(row 99)", -1, 0},
      {"Sort", "(sortString 'name D')", 1, 0},
      {"Sort", "", 1, 0},
      {"Sort", "(sortString 'nosuch D')", -1, 0},
      {"Sort", "(sortString 'id,id,id,id,id,id,id,id,id,id,id,id,id,id,id,id,id,id,id,id,id')", -5, 0},
      {"ModifyRow", "", -5, 0},
      {"Row", "", -5, 0},
      {"SortString", "", -5, 0},
      {"Nonsense", "", -5, 0},
      {"Retrieve", "(no context", 10, 0},
      {"", "(row 2)", 0, 0},
  };
  for (const auto& [action, userChanges, result, firstRow] : cases) {
    EXPECT_EQ(post(action, makePage(userChanges)), result) << action << userChanges;
    EXPECT_EQ(pageStateOf(form.vantile()).firstRow, firstRow) << action << userChanges;
  }
  EXPECT_EQ(vnSetHTMLAction(0, "Update", ""), VNE_BADWINDOW);
}

// The new key moves the row behind the other one.
TEST_F(WebActions, UpdateShowsThePageWithTheSameNumber) {
  ASSERT_TRUE(form.modify("vantile.htmlgen.pagesize=1"));
  EXPECT_EQ(post("Update", makePage("(ModifyRow 0 ((1 0 '3')) ((1 0 '9')))")), VN_DONE);
  EXPECT_EQ(names(), "Awl,Saw");
  EXPECT_EQ(pageStateOf(form.vantile()).firstRow, 0);
}

TEST_F(WebActions, DeletesOnlyRowsThatTheUserHasSeen) {
  addTools(8);
  vnSetCurrentRowCol(form.window.id(), 9, 1);
  EXPECT_EQ(post("DeleteRow", makePage()), VNE_BADROW);

  // The second click on a button that deletes the third row must not delete the fourth.
  const std::string page = makePage("(row 2)");
  EXPECT_EQ(post("DeleteRow", page), 1);
  EXPECT_EQ(post("DeleteRow", page), VNE_BADROW);
  EXPECT_EQ(names(), "Saw,Awl,T12,T13,T14,T15,T16,T17,T18");
}

TEST_F(WebActions, FollowTheRowThatTheUserHasSeen) {
  addTools(4);
  const std::string page = makePage("(row 2)");
  EXPECT_EQ(post("", page), 0);
  EXPECT_EQ(post("DeleteRow"), 1);
  EXPECT_EQ(post("DeleteRow"), VNE_BADROW) << "The posted row is gone, and another one has its number.";
  EXPECT_EQ(post("", page), 0);
  EXPECT_EQ(post("DeleteRow"), VNE_BADROW) << "The page is older than the first deletion.";
  EXPECT_EQ(names(), "Saw,Awl,T12,T13,T14");

  // With its key, the row is found wherever it is.
  EXPECT_EQ(post("DeleteRow", "(stock 0)(1 )((row 0 ((1 0 '12'))))"), 1);
  EXPECT_EQ(post("DeleteRow", "(stock 0)(1 )((row 0 ((1 0 '12'))))"), VNE_BADROW);
  EXPECT_EQ(names(), "Saw,Awl,T13,T14");

  // The owner deletes a row before the action.
  form.owner->on(VNN_HTMLACTION, [&] {
    form.send(VNM_DELETEROW, 0, 1);
    return 0;
  });
  EXPECT_EQ(post("DeleteRow", makePage("(row 2)")), 1);
  EXPECT_EQ(names(), "Awl,T14");
}

// The owner retrieves the rows again while the changes of the page are applied, so that its row numbers mean nothing any more.
TEST_F(WebActions, DoNotTakeARetrievedRowForTheOneOnThePage) {
  form.owner->once(VNN_ROWFOCUSCHANGED, [&] { vnRetrieve(form.window.id(), 0, nullptr); });
  EXPECT_EQ(post("DeleteRow", "(stock 0)(1 (InsertRow 0 ((1 0 '99'))))((row 1))"), VNE_BADROW);
  EXPECT_EQ(names(), "Saw,Awl");
}

// New rows often have no keys yet, so nothing but their numbers tells them apart.
TEST_F(WebActions, OldPagesDoNotChangeNewRows) {
  post("AppendRow", makePage());
  post("AppendRow", makePage());
  EXPECT_EQ(post("", makePage("(ModifyRow 2 ((1 1 )) ((2 0 'Adze')))(ModifyRow 3 ((1 1 )) ((2 0 'Plane')))")), 0);
  const std::string oldPage = makePage("(ModifyRow 2 ((1 1 )) ((2 0 'Hatchet')))");
  EXPECT_EQ(post("DeleteRow", makePage("(row 2)")), 1);
  EXPECT_EQ(post("", oldPage), VNE_BADROW);
  EXPECT_EQ(names(), "Saw,Awl,Plane");
}

TEST_F(WebActions, RespectOwnerAndReadOnlyColumns) {
  form.owner->on(VNN_HTMLACTION, [] { return 1; });
  form.owner->takeLog();
  EXPECT_EQ(post("Update", makePage()), VNE_ACTIONREFUSED);
  EXPECT_EQ(form.owner->takeLog(), "HTMLACTION (Update)");
  EXPECT_EQ(post("Update", "(damaged"), VNE_BADARGUMENT);
  EXPECT_EQ(form.owner->takeLog(), "");
  form.owner->removeHandlers();

  form.modify("vantile.table.updatetable=''");
  EXPECT_EQ(post("Update"), VNE_NOTEDITABLE);
  for (int column = 1; column <= 3; column++) form.send(VNM_SETTABORDER, column, 0);
  for (const char* const action : {"AppendRow", "InsertRow", "DeleteRow", "Update"}) EXPECT_EQ(post(action), VNE_NOTEDITABLE) << action;
  EXPECT_EQ(post("PageNext"), 0);
}

TEST_F(WebActions, FailedUpdateIsRolledBackAndReported) {
  const std::string newPrice = makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '7')))");
  const std::string sameKey = makePage("(ModifyRow 1 ((1 0 '5')) ((1 0 '3')(3 0 '7')))");
  EXPECT_EQ(post("Update", sameKey), VNE_FAILED);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00");
  EXPECT_EQ(form.item(2, 1), "5");

  // The commit fails, although all statements have succeeded.
  std::optional<platform::ScopedFullDisk> fullDisk;
  form.owner->on(VNN_UPDATEEND, [&] {
    fullDisk.emplace(0);
    return 0;
  });
  std::string reason;
  form.owner->on(VNN_DATABASEERROR, [&] {
    const char* text = nullptr;
    vnGetDBError(form.window.id(), nullptr, &text);
    reason += text;
    return 0;
  });
  EXPECT_EQ(post("Update", newPrice), VNE_FAILED);
  fullDisk.reset();
  EXPECT_NE(reason.find("disk I/O error"), reason.npos) << reason;
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00");
}

TEST_F(WebActions, FailedCommitOfAnOwnConnectionIsReported) {
  const VnWindow window = form.window.id();
  vnResetTrans(window);
  vnSetDBvendor(window, "MSS");
  vnSetDBparm(window, "secure=1");
  vnSetDBdatabase(window, "test");
  EXPECT_EQ(post("Update", makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '7')))")), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t7.00");

  std::optional<platform::ScopedFullDisk> fullDisk;
  form.owner->on(VNN_SQLPREVIEW, [&] {
    fullDisk.emplace(0);
    return 0;
  });
  form.owner->on(VNN_DATABASEERROR, [&] {
    fullDisk.reset();
    return 0;
  });
  const std::string page = makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '8')))");
  EXPECT_EQ(post("Update", page), VNE_FAILED);
  form.owner->removeHandlers();
  fullDisk.reset();
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t7.00");
  EXPECT_EQ(form.item(2, 3), "7");
  EXPECT_EQ(post("Update", page), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t8.00");
}

TEST_F(WebActions, CriteriaOfQueryModeAreTexts) {
  const WindowFixture other(toolsTable.definition());
  vnSetTrans(other.window.id(), database.connection);
  for (const WindowFixture* each : {&std::as_const(form), &other}) ASSERT_TRUE(each->modify("vantile.querysort=yes"));
  EXPECT_EQ(post("", makePage("(ModifyRow 0 () ((1 0 'Descending')))(ModifyRow 1 () ((3 0 '> 10')))(ModifyRow 2 () ((3 0 '6')))")), 0);

  // Another Vantile repeats them in its own rows of criteria.
  EXPECT_EQ(vnSetHTMLAction(other.window.id(), "", makePage().c_str()), 0);
  EXPECT_EQ(other.send(VNM_ROWCOUNT), form.send(VNM_ROWCOUNT));
  ASSERT_TRUE(other.modify("vantile.querymode=no"));
  EXPECT_EQ(vnRetrieve(other.window.id(), 0, nullptr), 2);
  EXPECT_EQ(other.item(1, 2) + other.item(2, 2), "AwlSaw");
}

// The page holds one change that the Vantile had before, and one that the user has made on it.
TEST_F(WebActions, PageOfAFailedUpdateCanBeSavedAgain) {
  EXPECT_EQ(post("PageFirst", makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '30')))")), VN_OK);
  const std::string page = makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '7')))");
  form.owner->on(VNN_UPDATESTART, [] { return 1; });
  EXPECT_LT(post("Update", page), 0);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00");

  form.owner->removeHandlers();
  makePage();
  EXPECT_EQ(post("Update", page), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t30.00|5\tAwl\t7.00");
}

// The user corrects the key of a new row on the page that could not be saved.
TEST_F(WebActions, NewRowOfAFailedUpdateCanBeCorrected) {
  EXPECT_EQ(post("AppendRow", makePage()), 3);
  const std::string page = makePage();
  const std::string pending = page.substr(0, page.size() - 2);
  const auto withKey = [&](const char* key) { return pending + "((ModifyRow 2 ((1 1 )) ((1 0 '" + key + "')(2 0 'Nut'))))"; };
  form.owner->on(VNN_DATABASEERROR, [] { return 1; });
  EXPECT_LT(post("Update", withKey("3")), 0);
  EXPECT_EQ(form.send(VNM_ROWCOUNT), 2);
  makePage();
  EXPECT_EQ(post("Update", withKey("9")), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00|9\tNut\t");
}

// The user goes back to older pages after a refused change.
TEST_F(WebActions, OlderPageBringsBackOnlyWhatWasNotSaved) {
  const auto addRow = [&](const char* row, const char* key, const char* name) {
    const std::string page = makePage();
    const std::string items = "((1 0 '" + std::string(key) + "')(2 0 '" + name + "'))";
    return page.substr(0, page.size() - 2) + "((ModifyRow " + row + " ((1 1 )) " + items + "))";
  };
  form.owner->on(VNN_DATABASEERROR, [] { return 1; });
  EXPECT_EQ(post("AppendRow", makePage()), 3);
  const std::string savedPage = addRow("2", "9", "Nut");
  EXPECT_EQ(post("Update", savedPage), VN_DONE);

  EXPECT_EQ(post("AppendRow", makePage()), 4);
  const std::string refusedPage = addRow("3", "3", "Bolt");
  EXPECT_EQ(post("Update", refusedPage), VNE_FAILED);
  std::string again = savedPage;
  again.replace(again.find("'9'"), 3, "'10'");
  post("Update", again);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00|9\tNut\t");

  // Another change is saved first.
  EXPECT_EQ(post("Update", makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '7')))")), VN_DONE);
  again = refusedPage;
  again.replace(again.find("'3'"), 3, "'8'");
  EXPECT_EQ(post("Update", again), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t7.00|8\tBolt\t|9\tNut\t");
}

// Each tab has a page of the same Vantile, and a change in another row.
TEST_F(WebActions, UpdateSavesTheChangesOfAllPages) {
  const std::string first = makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '30')))");
  const std::string second = makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '7')))");
  EXPECT_EQ(post("PageNext", first), VN_OK);
  EXPECT_EQ(post("Update", second), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t30.00|5\tAwl\t7.00");

  // This page shows a change that a Retrieve has discarded.
  EXPECT_EQ(post("PageNext", makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '40')))")), VN_OK);
  const std::string discardedPage = makePage();
  EXPECT_EQ(post("Retrieve", discardedPage), 2);
  EXPECT_EQ(post("Update", discardedPage), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t40.00|5\tAwl\t7.00");
}

// Two tabs have posted a change each, and the second page has both.
TEST_F(WebActions, PageIsRefusedIfOnlyAPartOfItsLostChangesCanComeBack) {
  const auto makePages = [&] {
    EXPECT_EQ(post("PageFirst", makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '30')))")), VN_OK);
    const std::string first = makePage();
    EXPECT_EQ(post("PageFirst", makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '7')))")), VN_OK);
    const std::string second = makePage();
    EXPECT_EQ(post("Retrieve"), 2);
    return std::pair(first, second);
  };

  const auto [first, second] = makePages();
  EXPECT_EQ(post("Update", first), VN_DONE);
  EXPECT_EQ(post("Update", second), VNE_BADROW) << "Its other change has not come back.";
  EXPECT_EQ(database.rows(), "3\tSaw\t30.00|5\tAwl\t6.00");
  EXPECT_EQ(post("Update", makePage("(ModifyRow 1 ((1 0 '5')) ((3 0 '8')))")), VN_DONE);

  const std::string page = makePages().second;
  database.run("delete tools where id = 5");
  vmCommit(database.connection);
  EXPECT_EQ(post("Retrieve"), 1);
  for (int attempt = 0; attempt < 2; attempt++) EXPECT_EQ(post("Update", page), VNE_BADROW) << attempt;
}

// Both tabs change the same price.
TEST_F(WebActions, PageIsRefusedIfAnotherOneHasReplacedItsUnsavedChange) {
  EXPECT_EQ(post("PageFirst", makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '30')))")), VN_OK);
  const std::string first = makePage();
  const std::string second = makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '40')))");
  EXPECT_EQ(post("PageFirst", second), VN_OK);
  EXPECT_EQ(post("Update", first), VNE_BADROW);
  EXPECT_EQ(post("Update", second), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t40.00|5\tAwl\t6.00");
}

// A person goes back to the page with the new row, and saves it from there.
TEST_F(WebActions, PageWithANewRowCanBePostedAgain) {
  post("AppendRow", makePage());
  const std::string page = makePage("(ModifyRow 2 ((1 1 )) ((1 0 '7')(2 0 'Nut')))");
  EXPECT_EQ(post("PageFirst", page), VN_OK);
  EXPECT_EQ(post("Update", page), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00|7\tNut\t");
}

TEST_F(WebActions, InitialValuesOfANewRowAreNobodysChanges) {
  form.modify("price.initial='1'");
  post("AppendRow", makePage("(ModifyRow 0 ((1 0 '3')) ((3 0 '30')))"));
  const std::string page = makePage();
  EXPECT_EQ(post("PageFirst", makePage("(ModifyRow 2 ((1 1 )) ((1 0 '7')(3 0 '5')))")), VN_OK);
  EXPECT_EQ(post("Update", page), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t30.00|5\tAwl\t6.00|7\t\t5.00");
}

// A server that makes a Vantile for each request gets the page of another one, and the browser can post it again.
TEST_F(WebActions, NewRowOfAnotherVantileComesOnce) {
  const std::string page = "(stock 0)(7 (InsertRow 2 ((1 0 '8')(2 0 'Nut'))))";
  for (int post = 0; post < 2; post++) EXPECT_EQ(vnSetHTMLAction(form.window.id(), "PageFirst", page.c_str()), VN_OK);
  EXPECT_EQ(names(), "Saw,Awl,Nut");
}

// Anybody can post an order, and everybody would have to wait for a slow one.
TEST_F(WebActions, PostedSortOrderNamesOnlyColumns) {
  const auto sortBy = [&](const std::string& order) { return post("Sort", makePage("(sortString '" + order + "')")); };
  for (const char* const order : {"profilestring(~'a~',~'b~',~'c~',~'~') A", "name A, -price D", "len(fill(name, 30000)) A",
                                  "max(len(describe(~'vantile.table.select~')) for all) A"}) {
    EXPECT_EQ(sortBy(order), VNE_BADARGUMENT) << order;
  }
  EXPECT_EQ(form.describe("vantile.table.sort"), "?");
  EXPECT_EQ(sortBy("price A, #2 D"), VN_DONE);
  EXPECT_EQ(names(), "Awl,Saw");

  // Each page posts the order of the definition, which may be any.
  form.send(VNM_SETSORT, 0, platform::param("-price A"));
  EXPECT_EQ(sortBy("-price A"), VN_DONE);
  EXPECT_EQ(names(), "Saw,Awl");
}

// ---- Several visitors ----

TEST_F(WebActions, TurnToTheFirstRowThatSomebodyElseHasChanged) {
  addTools(8);
  form.modify("vantile.table.updatewhere=1");
  std::string changes;
  for (const int row : {0, 5, 9}) changes += "(ModifyRow " + rowId(row) + " ((3 0 '7')))";
  const std::string page = makePage(changes);
  for (const char* const change : {"update tools set price = 5 where id in (14, 18)", "delete tools where id = 14"}) {
    database.run(change);
    vmCommit(database.connection);
    vnRetrieve(form.window.id(), 0, nullptr);
    EXPECT_EQ(post("Update", page), VNE_BADROW);
    EXPECT_EQ(pageStateOf(form.vantile()).firstRow, 4) << change;
  }
}

// The same Vantile serves both visitors, as in kqweb.
TEST_F(WebActions, SecondVisitorDoesNotOverwriteTheFirst) {
  form.modify("vantile.table.updatewhere=1");
  const auto change = [&](int row, const char* items) { return "(ModifyRow " + rowId(row) + " (" + items + "))"; };
  const std::string first = makePage(change(0, "(3 0 '20')"));
  const std::string second = makePage(change(0, "(3 0 '30')") + change(1, "(3 0 '7')"));
  const std::string deletion = makePage("(row " + rowId(0) + ")");
  EXPECT_EQ(post("Update", first), VN_DONE);
  EXPECT_EQ(post("Update", first), VN_DONE) << "A double click posts the page twice.";
  EXPECT_EQ(post("PageNext", first), VN_OK) << "The person has gone back, and the changes are posted again.";

  // Nothing of the second page is saved. It keeps the change of the other row, which the next click saves.
  form.owner->takeLog();
  EXPECT_EQ(post("Update", second), VNE_BADROW);
  EXPECT_EQ(form.owner->takeLog(), "");
  EXPECT_EQ(database.rows(), "3\tSaw\t20.00|5\tAwl\t6.00");
  EXPECT_EQ(form.item(1, 3) + " " + form.item(2, 3), "20 7");
  EXPECT_EQ(post("DeleteRow", deletion), VNE_BADROW);
  EXPECT_EQ(post("Update", makePage()), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t20.00|5\tAwl\t7.00");
  EXPECT_EQ(post("Update", first), VN_DONE) << "The row still has the value of the first page.";

  // Pages of earlier versions have no row versions.
  EXPECT_EQ(post("Update", "(stock 0)(1390145327 )((ModifyRow 1 ((1 0 '5')) ((3 0 '8')))(row 1 ((1 0 '5'))))"), VN_DONE);
  EXPECT_EQ(database.rows(), "3\tSaw\t20.00|5\tAwl\t8.00");
}

// The page was made before the new row was saved.
TEST_F(WebActions, RowThatWasNewOnThePageIsNotOverwrittenUnseen) {
  form.modify("vantile.table.updatewhere=1");
  post("AppendRow", makePage());
  EXPECT_EQ(post("", makePage("(ModifyRow 2 ((1 1 )) ((1 0 '7')))")), VN_OK);
  const std::string deletion = makePage("(row " + rowId(2) + ")");
  const std::string named = makePage("(ModifyRow " + rowId(2) + " ((2 0 'Nut')))");
  const std::string renamed = makePage("(ModifyRow " + rowId(2) + " ((2 0 'Rivet')))");
  EXPECT_EQ(post("Update", makePage()), VN_DONE);
  EXPECT_EQ(post("Update", named), VN_DONE) << "Nobody has changed the row.";

  database.run("update tools set name = 'Bolt' where id = 7");
  vmCommit(database.connection);
  EXPECT_EQ(post("Retrieve"), 3);
  EXPECT_EQ(post("Update", renamed), VNE_BADROW);
  EXPECT_EQ(post("DeleteRow", deletion), VNE_BADROW);
  EXPECT_EQ(database.rows(), "3\tSaw\t24.50|5\tAwl\t6.00|7\tBolt\t");
}

// A page finds the same conflicts as a window that has been open since the page was made, whatever the other user and this one change.
TEST(WebConflicts, AreThoseOfAWindow) {
  const ToolsDatabase database;
  database.run("create table parts (id int primary key, name varchar(20) null, weight float null, day datetime null, photo image null)");
  const std::string start = "delete parts insert parts values (1, 'File', 0.1, '2025-03-04', null)";
  const char* const changesOfOthers[] = {"",
                                         "update parts set name = 'Rasp'",
                                         "update parts set weight = 2",
                                         "update parts set weight = null",
                                         "update parts set day = '2025-03-05'",
                                         "update parts set photo = 0x01",
                                         "update parts set id = 2",
                                         "delete parts"};
  const char* const ownChanges[] = {"(2 0 'Awl')", "(3 0 '5')", "(4 1 )", "(1 0 '7')(2 1 )"};
  for (const char* const updateWhere : {"0", "1", "2"}) {
    const TestTable table{.columns = {{"id", "long", "", "key=yes update=yes"},
                                      {"name", "char(20)", "", "update=yes"},
                                      {"weight", "number", "", "update=yes"},
                                      {"day", "date", "", "update=yes"},
                                      {"photo", "blob"}},
                          .vantile = "htmlvn=yes",
                          .table = "retrieve='select id, name, weight, day from parts' update='parts' updatekeyinplace=yes updatewhere=" +
                                   std::string(updateWhere)};
    const WindowFixture window(table.definition());
    const WindowFixture laterRequest(table.definition());
    for (const WindowFixture* each : {&window, &laterRequest}) vnSetTrans(each->window.id(), database.connection);

    for (const std::string others : changesOfOthers) {
      for (const char* const own : ownChanges) {
        database.run(start);
        ASSERT_EQ(vnRetrieve(window.window.id(), 0, nullptr), 1);
        const Rows& rows = *viewOf(window.vantile()).rows;
        const std::string context = "(htmlvn 0)(1 )((ModifyRow 0 " + keyText(window.vantile(), rows, rows.row(0)) + " (" + own + ")))";
        if (!others.empty()) database.run(others);
        vmCommit(database.connection);

        ASSERT_EQ(vnSetHTMLAction(window.window.id(), "", context.c_str()), 0);
        const bool isSavedInWindow = window.send(VNM_UPDATE) == VN_OK;
        vmRollback(database.connection);
        vnRetrieve(laterRequest.window.id(), 0, nullptr);
        const int result = vnSetHTMLAction(laterRequest.window.id(), "Update", context.c_str());
        EXPECT_EQ(result, isSavedInWindow ? VN_DONE : VNE_BADROW) << updateWhere << " " << others << " " << own;
      }
    }
  }
}

TEST(WebPages, RetrieveRepeatsItsArguments) {
  const ToolsDatabase database;
  TestTable table = toolsTable;
  table.table = "retrieve='select id, name, price from tools where id in (:ids)' arguments=(('ids', numberlist)) update='tools'";
  WindowFixture form(table.definition());
  const VnWindow window = form.window.id();
  vnSetTrans(window, database.connection);
  contextText(form.vantile(), settingsOf(form.vantile()));
  EXPECT_EQ(vnSetHTMLAction(window, "Retrieve", ""), VNE_FAILED) << "A server has nobody who could enter the arguments.";

  const double first = 5;
  const double second = 7;
  const void* const ids[] = {&first, &second};
  const VnArgument argument{.type = VNT_NUMBER, .count = 2, .values = ids};
  const VnRetrieveArgs arguments{1, &argument};
  EXPECT_EQ(vnRetrieve(window, 0, &arguments), 1);
  EXPECT_EQ(vnSetHTMLAction(window, "Update", "(x 0)(1 )((ModifyRow 0 ((1 0 '5')) ((2 0 'Bodkin'))))"), 1);
  EXPECT_EQ(form.item(1, 2), "Bodkin");
  database.run("insert tools values (7, 'Adze', 30)");
  EXPECT_EQ(vnSetHTMLAction(window, "Retrieve", ""), 2);
}

// The window asks only for the rows that it shows, but a page counts all.
TEST(WebPages, CountTheRowsOfARetrieveAsNeeded) {
  const NumbersDatabase database(100);
  TestTable table = NumbersDatabase::asNeededTable();
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(pagesize='8')";
  const WindowFixture form(table.definition());
  vnSetTrans(form.window.id(), database.connection());
  vnRetrieve(form.window.id(), 0, nullptr);
  ASSERT_LT(form.send(VNM_ROWCOUNT), 100);

  EXPECT_NE(form.describe("vantile.data.html").find("NAME=\"amount_7\""), std::string::npos);
  EXPECT_EQ(form.send(VNM_ROWCOUNT), 100);
  vnRetrieve(form.window.id(), 0, nullptr);
  EXPECT_EQ(vnSetHTMLAction(form.window.id(), "PageLast", ""), 0);
  EXPECT_EQ(pageStateOf(form.vantile()).firstRow, 92);
}

// ---- Random visits ----

// The id, name and price of a row are numbers here, and null is 0.
using Items = std::array<int, 3>;

struct Step {
  enum Kind { type, save, turn, append, remove, kindsOnLatestPage, discard = kindsOnLatestPage, goBack, kindCount } kind;

  // Selects the row and the column, and is what the person types.
  int choice;
};

// A person who edits pages, normally the one that was made last. The server keeps a Vantile, or makes a new one for each request.
class Visit {
 public:
  struct Post {
    std::string action;
    int result;

    // The rows that the person saw on the page, with everything typed there.
    std::vector<Items> rows;

    // Whether some of these rows may have been deleted on other pages.
    bool mayShowDeletedRows;
  };

  Visit(const ToolsDatabase& database, bool keepsVantile) : database_(database), keepsVantile_(keepsVantile) {
    database.run("delete tools insert tools values (1, '11', 21) insert tools values (2, '12', 22) insert tools values (3, '13', 23)");
    vmCommit(database.connection);
    openVantile();
    makePage();
  }

  // Returns what has been posted, if anything.
  std::optional<Post> take(const Step& step) {
    const std::size_t rowCount = pages_[page_].rows.size();
    const std::size_t row = rowCount > 0 ? std::size_t(step.choice) % rowCount : 0;
    switch (step.kind) {
      case Step::type:
        if (rowCount > 0) type(row, step.choice % 2 ? 2 : 3, step.choice);
        return {};
      case Step::save:
        return post("Update");
      case Step::turn:
        return post(step.choice % 2 ? "PageNext" : "Sort");
      case Step::append: {
        const Post appended = post("AppendRow");
        if (appended.result > 0 && step.choice % 4 != 0) type(std::size_t(appended.result) - 1, 1, step.choice);
        return appended;
      }
      case Step::remove: {
        if (rowCount == 0) return {};
        removedRows_.push_back(pages_[page_].rows[row]);
        return post("DeleteRow", "(row " + std::to_string(row) + " " + pages_[page_].keys[row] + ")");
      }
      case Step::discard:
        return post("Retrieve");
      default:
        page_ = std::size_t(step.choice) % pages_.size();
        return {};
    }
  }

  // Returns whether the person has made `later` from `earlier`, by typing over its items.
  bool hasMade(const Items& later, const Items& earlier) const {
    return std::ranges::equal(later, earlier, [&](int item, int earlierItem) {
      while (item != earlierItem && replacedItems_.contains(item)) item = replacedItems_.at(item);
      return item == earlierItem;
    });
  }

  // Returns whether the person has deleted this row where it was displayed, perhaps with changes.
  bool hasRemoved(const Items& row) const {
    return std::ranges::any_of(removedRows_, [&](const Items& removed) { return hasMade(removed, row); });
  }

 private:
  struct Page {
    std::string context;
    std::vector<std::string> keys{};
    std::vector<Items> rows{};

    // By the number of the row.
    std::map<std::size_t, std::string> typedItems{};
  };

  void openVantile() {
    TestTable table = toolsTable;
    table.table += " updatewhere=1";
    const WindowFixture& next = forms_.emplace_back(table.definition());
    next.modify("price.initial='1'");
    next.owner->on(VNN_DATABASEERROR, [] { return 1; });
    vnSetTrans(next.window.id(), database_.connection);
    vnRetrieve(next.window.id(), 0, nullptr);
  }

  void type(std::size_t row, int column, int value) {
    Page& page = pages_[page_];
    replacedItems_[value] = std::exchange(page.rows[row][std::size_t(column) - 1], value);
    page.typedItems[row] += "(" + std::to_string(column) + " 0 '" + std::to_string(value) + "')";
  }

  Post post(const char* action, const std::string& currentRow = {}) {
    if (!keepsVantile_) openVantile();
    const Page& page = pages_[page_];
    std::string context = page.context + "(";
    for (const auto& [row, items] : page.typedItems)
      context += "(ModifyRow " + std::to_string(row) + " " + page.keys[row] + " (" + items + "))";
    context += currentRow + ")";
    const int result = vnSetHTMLAction(forms_.back().window.id(), action, context.c_str());
    Post post{action, result, page.rows, page_ < firstPageAfterDeletion_};
    if (post.action == "DeleteRow" || context.find("(DeleteRow ") != context.npos) firstPageAfterDeletion_ = pages_.size();
    makePage();
    return post;
  }

  void makePage() {
    VnInstance& vantile = forms_.back().vantile();
    Page page{.context = contextText(vantile, settingsOf(vantile))};
    const Rows& rows = *viewOf(vantile).rows;
    for (int row = 0; row < rows.count(); row++) {
      page.keys.push_back(keyText(vantile, rows, rows.row(row)));
      Items& items = page.rows.emplace_back();
      for (int column = 1; column <= 3; column++) items[std::size_t(column) - 1] = std::atoi(forms_.back().item(row + 1, column).c_str());
    }
    page_ = pages_.size();
    pages_.push_back(page);
  }

  const ToolsDatabase& database_;
  const bool keepsVantile_;

  // The last one is in use. The end of a fixture would close the windows of all.
  std::deque<WindowFixture> forms_;
  std::vector<Page> pages_;
  std::size_t page_ = 0;
  std::size_t firstPageAfterDeletion_ = 0;
  std::vector<Items> removedRows_;

  // What stood in the place of each item that the person has typed.
  std::map<int, int> replacedItems_;
};

// To keep the Vantile is only faster.
TEST(RandomWebPages, SaveTheSameWithAKeptVantileAsWithANewOneForEachRequest) {
  const ToolsDatabase database;
  constexpr int stepsPerRun = 25;
  platform::forEachSeed(40, [&](platform::RandomSource& random) {
    std::vector<Step> steps;
    for (int step = 0; step < stepsPerRun; step++) {
      const std::size_t kind = random.below(Step::kindsOnLatestPage);
      steps.push_back({Step::Kind(kind), random.between(10, 99)});
    }
    std::vector<std::string> outcomes[2];
    for (const bool keepsVantile : {false, true}) {
      Visit visit(database, keepsVantile);
      for (const Step& step : steps) {
        visit.take(step);
        outcomes[keepsVantile].push_back(std::to_string(step.kind) + " " + std::to_string(step.choice) + ": " + database.rows());
      }
    }
    EXPECT_EQ(outcomes[true], outcomes[false]);
  });
}

// Returns the committed rows by their ids.
std::map<int, Items> storedRows(const ToolsDatabase& database) {
  std::map<int, Items> rows;
  std::istringstream lines(database.rows());
  for (std::string line; std::getline(lines, line, '|');) {
    Items items{};
    std::istringstream fields(line);
    for (int& item : items)
      if (std::string field; std::getline(fields, field, '\t')) item = std::atoi(field.c_str());
    rows[items[0]] = items;
  }
  return rows;
}

// A person goes back to older pages of a kept Vantile, while somebody else changes the same rows. Each value is entered only once, so one
// that is stored again is an old value, or belongs to a new row that is stored twice.
TEST(RandomWebPages, OldPagesOverwriteRepeatAndLoseNothing) {
  const ToolsDatabase database;
  constexpr int stepsPerRun = 25;
  constexpr int firstEnteredValue = 100;
  constexpr Step::Kind kinds[] = {Step::type,   Step::type,   Step::type,    Step::save,   Step::save,  Step::turn,
                                  Step::append, Step::remove, Step::discard, Step::goBack, Step::goBack};
  platform::forEachSeed(60, [&](platform::RandomSource& random) {
    Visit visit(database, /*keepsVantile=*/true);
    std::map<int, Items> stored = storedRows(database);
    std::set<int> everStored;
    for (int step = 1; step <= stepsPerRun; step++) {
      const int value = step * firstEnteredValue + random.between(0, 99);
      if (!stored.empty() && random.oneIn(12)) {
        const std::string id = std::to_string(std::next(stored.begin(), long(random.below(stored.size())))->first);
        const std::string name = "'" + std::to_string(value) + "'";
        const std::string changes[] = {"update tools set name = " + name + " where id = " + id, "delete tools where id = " + id,
                                       "delete tools where id = " + id + " insert tools values (" + id + ", " + name + ", null)"};
        database.run(random.pick(changes));
        vmCommit(database.connection);
        stored = storedRows(database);
        everStored.insert(value);
        continue;
      }

      const std::optional<Visit::Post> post = visit.take({random.pick(kinds), value});
      if (!post) continue;

      const bool isSaved = post->action == "Update" && post->result == VN_DONE;
      const std::map<int, Items> before = std::exchange(stored, storedRows(database));
      EXPECT_TRUE(isSaved || stored == before) << post->action << " has changed rows.";
      for (const auto& [id, items] : before)
        EXPECT_TRUE(stored.contains(id) ? visit.hasMade(stored[id], items) : visit.hasRemoved(items)) << "Row " << id << " was not seen.";
      for (const auto& [id, items] : stored) {
        const Items old = before.contains(id) ? before.at(id) : Items{};
        for (const int item : items)
          EXPECT_TRUE(item < firstEnteredValue || std::ranges::count(old, item) > 0 || everStored.insert(item).second)
              << item << " is old.";
      }

      if (!isSaved) continue;
      for (const Items& row : post->rows) {
        if (post->mayShowDeletedRows && !stored.contains(row[0])) continue;
        for (const int item : row) EXPECT_TRUE(item < firstEnteredValue || everStored.contains(item)) << item << " is not saved.";
      }
    }
  });
}

// Whatever a context does, each statement that reaches the database must be one of the three forms with literals in the places of values.
TEST(RandomWebContext, NeverBecomesSqlOrACondition) {
  const ToolsDatabase database;
  WindowFixture form(toolsTable.definition());
  const VnWindow window = form.window.id();
  vnSetTrans(window, database.connection);
  const std::string literal = "('([^']|'')*'|-?[0-9.]+|null)";
  const std::regex expected(
      "select id, name, price from tools order by id|"
      "UPDATE tools SET ((id|name|price) = " +
          literal +
          ",? )+WHERE id = [0-9-]+ |"
          "DELETE FROM tools WHERE id = [0-9-]+ |"
          "INSERT INTO tools \\( [a-z, ]+ \\) VALUES \\( (" +
          literal + ",? )+\\)",
      std::regex::icase);
  form.owner->on(VNN_SQLPREVIEW, [&] {
    EXPECT_TRUE(std::regex_match(vnSQLGetSyntax(window), expected)) << vnSQLGetSyntax(window);
    return 0;
  });

  const char* const actions[] = {"", "AppendRow", "DeleteRow", "InsertRow", "PageNext", "Sort", "Update"};
  const char* const pieces[] = {"(",
                                ")",
                                "'",
                                "~",
                                "(row 1)",
                                "(1 0 '3')",
                                "(2 0 'x~' or 1=1 --')",
                                "(1 1 )",
                                " -1 ",
                                "99999999999",
                                "ModifyRow",
                                "\x80",
                                "(DeleteRow ((1 0 '3')))",
                                "'0:1f 2:5' or 1=1'",
                                "(InsertRow 0 ((1 0 '8')))",
                                "(sortString 'name D')",
                                "; drop table tools"};
  const std::string sample =
      "(stock 0)(1 (DeleteRow ((1 0 '5')))(InsertRow 1 ((1 0 '7')(2 0 'it~'s')(3 1 ))))"
      "((ModifyRow 0 ((1 0 '3')) '0:1f' ((2 0 'new')(3 0 '1.5')))(row 0)(sortString 'price A'))";
  const auto damagedContext = [&](platform::RandomSource& random) {
    std::string context = sample;
    for (std::size_t change = random.below(4); change > 0; change--) {
      const std::size_t offset = random.below(context.size());
      const std::size_t length = random.oneIn(2) ? random.below(20) : 0;
      context.replace(offset, length, random.oneIn(3) ? "" : random.pick(pieces));
    }
    return context;
  };

  constexpr int contextsPerRun = 20;
  platform::forEachSeed(150, [&](platform::RandomSource& random) {
    database.run("delete tools insert tools values (3, 'Saw', 24.5) insert tools values (5, 'Awl', 6)");
    vnRetrieve(window, 0, nullptr);
    for (int i = 0; i < contextsPerRun; i++) {
      const std::string context = damagedContext(random);
      const long version = viewOf(form.vantile()).rows->version();
      const bool isReadable = readContext(form.vantile(), context).has_value();
      const int result = vnSetHTMLAction(window, random.pick(actions), context.c_str());
      if (isReadable) continue;
      EXPECT_EQ(result, VNE_BADARGUMENT) << context;
      EXPECT_EQ(viewOf(form.vantile()).rows->version(), version) << context;
    }
  });
}

}  // namespace
}  // namespace vn::html
