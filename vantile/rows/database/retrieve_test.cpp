#include "vantile/rows/database/retrieve.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>
#include <variant>

#include "platform/controls/controls.h"
#include "platform/window/testing/person.h"
#include "vantile/rows/database/selectstatement.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn {
namespace {

using Retrieve = EmployeeFixture;

TEST_F(Retrieve, ChecksArgumentsBeforeDiscardingRows) {
  const struct {
    RetrieveArguments arguments;
    const char* message;
  } cases[] = {
      {{{VnValueType::character, {"1"}}}, "Retrieve argument 1 does not match expected type."},
      {{{VnValueType::number, {1.0}, /*isList=*/true}}, "Retrieve argument 1 does not match expected type."},
  };
  platform::Person person;
  platform::registerControls();
  platform::registerClass({.name = "vantile", .proc = platform::defWindowProc});
  setWindow(*vantile, platform::createWindow({.className = "vantile", .width = 9, .height = 9}));
  retrieveAll();

  for (const auto& [arguments, message] : cases) {
    person.answer(platform::IDOK);
    EXPECT_EQ(retrievalOf(*vantile).start(arguments, /*yields=*/false), VNE_FAILED);
    ASSERT_FALSE(person.modals.empty());
    EXPECT_EQ(person.modals.back().text, message);
    EXPECT_EQ(viewOf(*vantile).rowCount(), 6);
  }
  EXPECT_EQ(retrievalOf(*vantile).start({numberArgument(4.0), numberArgument(5.0)}, /*yields=*/false), 2) << "a surplus argument";
  EXPECT_EQ(retrievalOf(*vantile).start({numberArgument({})}, /*yields=*/false), 0) << "a null argument";
}

TEST_F(Retrieve, OwnerCanStopItOrHaveRowsAppended) {
  reply = [](int code, NotificationArgs arguments) { return code == VNN_RETRIEVEROW && std::get<Param>(arguments[0]) == 2; };
  EXPECT_EQ(retrieveYieldingAbove(0), 2);

  reply = [](int code, NotificationArgs) { return code == VNN_RETRIEVESTART ? int(VNR_RETRIEVE_APPEND) : 0; };
  EXPECT_EQ(retrieveYieldingAbove(4), 4);
}

TEST_F(Retrieve, AsNeededAppendsOneWindowfulAtATime) {
  const auto window = std::make_shared<LoggingRowsListener>();
  window->visibleRowCount = 2;
  viewOf(*vantile).setListener(window);
  vantile->table->retrieveAsNeeded = true;
  int endCount = 0;
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_RETRIEVEEND) endCount++;
    return 0;
  };

  EXPECT_EQ(retrieveAbove(0), 2);
  EXPECT_EQ(query("select count(*) from emp"), "6 ") << "the application's connection must stay usable";
  window->takeLog();

  Retrieval& retrieval = retrievalOf(*vantile);
  EXPECT_TRUE(retrieval.fetchMore());
  EXPECT_EQ(viewOf(*vantile).rowCount(), 4);
  EXPECT_EQ(window->takeLog(), "appended ");
  EXPECT_EQ(endCount, 0);

  EXPECT_TRUE(retrieval.fetchMore(/*all=*/true));
  EXPECT_EQ(viewOf(*vantile).rowCount(), 6);
  EXPECT_FALSE(retrieval.fetchMore());
  EXPECT_EQ(endCount, 1);
}

TEST_F(Retrieve, ProcedureChangesBelongToTheOwnersTransaction) {
  runAndCommit(
      "create proc audit @least int as begin tran update emp set lvl = 9 select id, name, sal from emp where id > isnull(@least, 0) "
      "delete emp where id = 6 commit tran");
  vantile->table->retrieve.clear();
  vantile->table->procedure = " audit @least = :least";
  const std::string state = "select count(*), max(lvl), @@trancount from emp";

  EXPECT_EQ(retrievalOf(*vantile).start({numberArgument({})}, /*yields=*/true), 6) << log;
  EXPECT_EQ(query(state), "5 9 1 ");
  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(query(state), "6 5 1 ");

  const auto window = std::make_shared<LoggingRowsListener>();
  window->visibleRowCount = 2;
  viewOf(*vantile).setListener(window);
  vantile->table->retrieveAsNeeded = true;
  EXPECT_EQ(retrieveAbove(0), 2);
  EXPECT_TRUE(retrievalOf(*vantile).fetchMore());
  EXPECT_EQ(query(state), "6 9 2 ");
  retrievalOf(*vantile).cancel();
  EXPECT_EQ(query(state), "5 9 1 ") << "the procedure must end the transaction that it has begun";
}

// The columns behind a destroyed one would get each other's values, and an update would look for its rows by a wrong key.
TEST_F(Retrieve, RefusesASelectThatStillHasADestroyedColumnInFrontOfOthers) {
  const struct {
    std::size_t destroyed;
    const char* select;
    bool isAccepted;
  } cases[] = {
      {0, "SELECT lvl, id, sal FROM emp", false}, {0, "SELECT id, sal FROM emp", true},  {0, "SELECT id, sal, lvl FROM emp", false},
      {1, "SELECT lvl, id, sal FROM emp", false}, {1, "SELECT lvl, sal FROM emp", true}, {2, "SELECT lvl, id, sal FROM emp", true},
  };
  for (const auto& [destroyed, select, isAccepted] : cases) {
    vantile = makeConnectedVantile(
        "release 8; table(column=(type=number name=lvl dbname='emp.lvl') column=(type=number key=yes name=id dbname='emp.id') "
        "column=(type=number name=sal dbname='SAL') retrieve='" +
        std::string(select) + "')");
    vantile->table->columns[destroyed].dropped = true;
    EXPECT_EQ(retrievalOf(*vantile).start({}, /*yields=*/false), isAccepted ? 6 : VNE_FAILED) << destroyed << " " << select;
    const std::string message = takeLog();
    EXPECT_EQ(message.find("The SELECT returns 3 columns instead of 2.") != std::string::npos, !isAccepted) << message;
  }
}

TEST_F(Retrieve, ReplacedSelectDecidesUpdateTable) {
  const std::string plainSelect = "SELECT id, name, sal FROM emp";
  const std::string unclosedKqselect = "KQSELECT(TABLE(NAME=\"emp\") COLUMN(NAME=\"id\") COLUMN(NAME=\"name\") COLUMN(NAME=\"sal\")";

  // A SELECT with arguments cannot be replaced, in whichever form it is written.
  EXPECT_FALSE(replaceSelect(*vantile, plainSelect));
  vantile->table->retrieve = unclosedKqselect + " WHERE(EXP1=\"id\" OP=\">\" EXP2=\":least\"))";
  EXPECT_FALSE(replaceSelect(*vantile, plainSelect));

  vantile->table->retrieve = plainSelect;
  for (const char* mismatching : {"SELECT id FROM emp", "SELECT name, id, sal FROM emp", "SELECT id, name, pay FROM emp"}) {
    EXPECT_FALSE(replaceSelect(*vantile, mismatching)) << mismatching;
    EXPECT_TRUE(takeLog().starts_with("error: Select error:")) << mismatching;
  }
  EXPECT_FALSE(replaceSelect(*vantile, unclosedKqselect));
  EXPECT_TRUE(takeLog().starts_with("error: Arguments for select"));
  EXPECT_TRUE(replaceSelect(*vantile, unclosedKqselect + ")"));
  EXPECT_EQ(vantile->table->updateTable, "emp");

  runAndCommit("create table former (id int, name varchar(20), sal float) insert former values (8, 'Gus', 1)");
  EXPECT_TRUE(replaceSelect(*vantile, "SELECT id, name, sal FROM former"));
  EXPECT_EQ(vantile->table->updateTable, "former");
  vantile->table->arguments.clear();
  EXPECT_EQ(retrievalOf(*vantile).start({}, /*yields=*/false), 1) << log;

  // A join cannot be updated. Without an update table any statement is accepted, except an empty one.
  EXPECT_TRUE(replaceSelect(*vantile, "SELECT f.id, e.name, f.sal FROM former f, emp e"));
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_FALSE(replaceSelect(*vantile, ""));
  EXPECT_TRUE(replaceSelect(*vantile, plainSelect));
}

TEST(RetrieveSql, LiteralsNeverMergeWithTheirNeighbours) {
  const struct {
    const char* statement;
    const char* sql;
  } cases[] = {
      {"id = 2-:negative AND name <> :text", "id = 2- -5 AND name <> 'it''s'"},
      {"id = 2+:negative", "id = 2+-5"},
      {"id in (:list) and 1-:list", "id in (-1,2) and 1- -1,2"},
      {"1-:empty-1", "1- -1"},
      {"1/:empty*2", "1/ *2"},
      {"id not IN ( :empty) or getdate(:empty)", "id not IN ( select null where 1 = 0) or getdate()"},
      {"set rowcount:positive", "set rowcount 7"},
      {":positive:positive.5", "7 7 .5"},
      {"1e:negative", "1e -5"},
      {"'a':text'b'", "'a' 'it''s' 'b'"},
      {"id = :nothing and:nothing", "id   IS NULL and NULL"},
      {"exec find @id = :nothing", "exec find @id = NULL"},
  };
  const auto vantile = makeVantile("release 8; vantile() table(column=(type=long name=id dbname='id'))");
  VnTable& table = *vantile->table;
  RetrieveArguments arguments;
  const auto declare = [&](const char* name, RetrieveArgument argument) {
    table.arguments.push_back({name, VnType(argument.type), argument.isList});
    arguments.push_back(std::move(argument));
  };
  declare("negative", {VnValueType::number, {-5.0}});
  declare("positive", {VnValueType::number, {7.0}});
  declare("nothing", {VnValueType::number, {DbValue()}});
  declare("text", {VnValueType::character, {"it's"}});
  declare("list", {.type = VnValueType::number, .values = {-1.0, 2.0}, .isList = true});
  declare("empty", {.type = VnValueType::number, .isList = true});

  const Transaction database({.dbms = "MSS"});
  for (const auto& [statement, sql] : cases) {
    table.retrieve = statement;
    EXPECT_EQ(buildRetrieveSql(*vantile, arguments, database), sql);
  }
}

}  // namespace
}  // namespace vn
