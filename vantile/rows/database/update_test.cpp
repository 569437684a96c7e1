// A small table in a database, changed through a Vantile.
#include "vantile/rows/database/update.h"

#include "platform/controls/controls.h"
#include "platform/window/testing/person.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

using namespace platform;

namespace {

constexpr const char* employees =
    "release 8; vantile() table(column=(type=long update=yes key=yes name=id dbname=\"emp.id\") "
    "column=(type=char(20) update=yes name=name dbname=\"emp.name\") column=(type=number update=yes name=sal dbname=\"emp.sal\") "
    "retrieve=\"SELECT id, name, sal FROM emp WHERE id > :least ORDER BY id\" arguments=((\"least\", number)) "
    "update=\"emp\" updatewhere=1 updatekeyinplace=no) detail(height=10)";

struct SqlListener : Owner {
  std::string heard;
  std::function<int(int code, std::span<const NotificationArg> slots)> answer = [](int, std::span<const NotificationArg>) { return 0; };
  int onNotification(VnInstance&, int code, std::span<const NotificationArg> slots) override {
    if (code == sqlPreview.code && std::get<Param>(slots[0]) == updating) heard.append(std::get<std::string_view>(slots[2])).append("\n");
    if (code == databaseError.code) heard.append("error: ").append(std::get<std::string_view>(slots[1])).append("\n");
    return answer(code, slots);
  }
};

struct Employees : testing::Test {
  Transaction database{{.dbms = "MSS", .database = "shop", .dbParm = "secure=1"}};
  std::unique_ptr<VnInstance> vantile = makeVantile(employees);
  const std::shared_ptr<SqlListener> owner = std::make_shared<SqlListener>();

  Employees() {
    Transaction server({.dbms = "MSS", .dbParm = "secure=1"});
    EXPECT_TRUE(server.connect() && server.run("create database shop")) << server.message();
    EXPECT_TRUE(database.connect()) << database.message();
    EXPECT_TRUE(database.run("create table emp (id int not null primary key, name varchar(20) null, dept char(1) null, sal float null, "
                             "lvl int null) insert emp values (1, 'Ann', 'A', 100, 3) insert emp values (2, 'O''Neil', 'B', 250, null) "
                             "insert emp values (3, 'Cid', 'A', null, 1) insert emp values (4, 'Dee', 'B', 50, 2) "
                             "insert emp values (5, 'Eve', 'A', 300, 2) insert emp values (6, 'Fin', 'B', 120, 5)") &&
                database.commit())
        << database.message();
    connectionOf(*vantile).ownerTransaction = &database;
    setOwner(*vantile, owner);
  }
  void retrieve() { ASSERT_EQ(retrievalOf(*vantile).start(std::vector<DbValue>{0.0}, false), 6) << owner->heard; }
  std::string heard() { return std::exchange(owner->heard, ""); }
  std::string name(long row) { return std::string(viewOf(*vantile).cells(row)[2].text()); }
  std::string inDatabase(const std::string& what) {
    std::string text;
    if (!database.prepare("select " + what) || !database.execute()) return database.message();
    while (database.fetch())
      for (const DbColumnInfo& column : database.columns()) {
        const Cell cell = cellOf(column.value);
        text += (cell.text().data() ? std::string(cell.text()) : cell.isNull() ? "null" : std::to_string(int(cell.number()))) + " ";
      }
    return text;
  }
};

TEST_F(Employees, ChangesAreSentInOrderAndOnce) {
  retrieve();
  removeRow(*vantile, 0);
  storeItem(*vantile, 0, 3, 260.5);
  storeItem(*vantile, 1, 1, 30.0);
  const long row = insertRow(*vantile, -1);
  storeItem(*vantile, row, 1, 9.0);
  storeItem(*vantile, row, 2, "New's");
  EXPECT_EQ(updateDatabase(*vantile), 0);
  EXPECT_EQ(heard(),
            "DELETE FROM emp WHERE id = 1 AND name = 'Ann' AND sal = 100 \n"
            "DELETE FROM emp WHERE id = 3 AND name = 'Cid' AND sal IS NULL \n"
            "UPDATE emp SET sal = 260.5 WHERE id = 2 AND name = 'O''Neil' AND sal = 250 \n"
            "INSERT INTO emp ( id, name ) VALUES ( 30, 'Cid' )\n"
            "INSERT INTO emp ( id, name ) VALUES ( 9, 'New''s' )\n");
  EXPECT_EQ(inDatabase("id from emp order by id"), "2 4 5 6 9 30 ");
  EXPECT_EQ(updateDatabase(*vantile), 0);
  EXPECT_EQ(heard(), "");
}

TEST_F(Employees, ARowThatOthersHaveChangedIsRefusedUntilItIsReadAgain) {
  retrieve();
  ASSERT_TRUE(database.run("update emp set sal = 51 where id = 4") && database.commit());
  storeItem(*vantile, 3, 2, "Dora");
  EXPECT_EQ(updateDatabase(*vantile), -1);
  EXPECT_EQ(heard(),
            "UPDATE emp SET name = 'Dora' WHERE id = 4 AND name = 'Dee' AND sal = 50 \n"
            "error: Row changed between retrieve and update.\r\n\r\nNo changes made to database.\r\n\r\n"
            "UPDATE emp SET name = 'Dora' WHERE id = 4 AND name = 'Dee' AND sal = 50 \n");
  EXPECT_EQ(inDatabase("name, sal from emp where id = 4"), "Dee 51 ");

  EXPECT_EQ(reselectRow(*vantile, 3), 1) << heard();
  EXPECT_EQ(name(3), "Dee");
  storeItem(*vantile, 3, 2, "Dora");
  EXPECT_EQ(updateDatabase(*vantile), 0) << heard();
  EXPECT_EQ(inDatabase("name, sal from emp where id = 4"), "Dora 51 ");
}

TEST_F(Employees, NothingFromOutsideBecomesSql) {
  constexpr const char* nasty = "x'; drop table emp --";
  ASSERT_TRUE(database.run("create table [order lines;] (id int not null primary key, note varchar(40) null, "
                           "[a]]b'--] varchar(40) null) insert [order lines;] values (1, 'x''; drop table emp --', 'x')") &&
              database.commit());
  const auto lines = makeVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"order lines;.id\") "
      "column=(type=char(40) update=yes name=note dbname=\"order lines;.note\") "
      "column=(type=char(40) update=yes name=text dbname=\"order lines;.a]b'--\") "
      "retrieve=\"SELECT * FROM [order lines;] WHERE note = :text AND ':text' = ':text' OR id in (:ids)\" "
      "arguments=((\"text\", string), (\"ids\", numberlist)) update=\"order lines;\" updatewhere=1)");
  connectionOf(*lines).ownerTransaction = &database;
  setOwner(*lines, owner);
  RetrieveArguments arguments;
  arguments.emplace_back(DbValue(nasty));
  arguments.emplace_back(std::vector<DbValue>{7.0, 8.0});
  ASSERT_EQ(retrievalOf(*lines).start(arguments, false), 1) << heard();
  storeItem(*lines, 0, 3, "/* ' */; --");
  EXPECT_EQ(updateDatabase(*lines), 0);
  EXPECT_EQ(heard(),
            "UPDATE [order lines;] SET [a]]b'--] = '/* '' */; --' WHERE id = 1 AND note = 'x''; drop table emp --' AND [a]]b'--] = 'x' \n");
  EXPECT_EQ(inDatabase("count(*) from emp"), "6 ");
}

TEST_F(Employees, ArgumentsAreTestedBeforeAnythingHappens) {
  struct Case {
    RetrieveArguments arguments;
    const char* refusal;
  };
  const Case cases[] = {{{}, "Please supply argument 'least' with a value."},
                        {std::vector<DbValue>{"1"}, "Retrieve argument 1 does not match expected type."}};
  Person person;
  registerControls();
  registerClass({.name = "vantile", .proc = defWindowProc});
  setWindow(*vantile, createWindow({.className = "vantile", .width = 9, .height = 9}));
  retrieve();
  for (const Case& each : cases) {
    person.answer(IDOK);
    EXPECT_EQ(retrievalOf(*vantile).start(each.arguments, false), -1);
    ASSERT_FALSE(person.modals.empty());
    EXPECT_EQ(person.modals.back().text, each.refusal);
    EXPECT_EQ(viewOf(*vantile).rowCount(), 6);
  }
  EXPECT_EQ(retrievalOf(*vantile).start(std::vector<DbValue>{4.0, 5.0}, false), 2) << "too many do no harm";
  EXPECT_EQ(retrievalOf(*vantile).start(std::vector<DbValue>{DbValue()}, false), 0) << "a null is more than nothing";
}

TEST_F(Employees, AnOwnerBreaksOffARetrieveOrAnUpdate) {
  owner->answer = [](int code, std::span<const NotificationArg> slots) {
    return code == retrieveRow.code && std::get<Param>(slots[0]) == 2;
  };
  EXPECT_EQ(retrievalOf(*vantile).start(std::vector<DbValue>{0.0}, true), 2);
  owner->answer = [](int code, std::span<const NotificationArg>) { return code == retrieveStart.code ? 2 : 0; };
  EXPECT_EQ(retrievalOf(*vantile).start(std::vector<DbValue>{4.0}, true), 4) << "appended";

  storeItem(*vantile, 0, 2, "Anna");
  storeItem(*vantile, 1, 2, "Otto");
  owner->answer = [&](int code, std::span<const NotificationArg>) {
    if (code == sqlPreview.code) storeItem(*vantile, 0, 2, "Antonia");  // while its former name is on its way
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), 0);
  owner->answer = [](int code, std::span<const NotificationArg>) { return code == sqlPreview.code; };
  EXPECT_EQ(updateDatabase(*vantile), -1) << "still to be sent";
  EXPECT_EQ(inDatabase("name from emp where id < 3 order by id"), "Anna Otto ");
}

TEST_F(Employees, ARowCanBeReadAgainWhileOthersAreOnTheirWay) {
  owner->answer = [&](int code, std::span<const NotificationArg> slots) {
    const bool isBetween = code == retrieveRow.code || (code == sqlPreview.code && std::get<Param>(slots[0]) == updating);
    return isBetween && reselectRow(*vantile, 0) != 1;
  };
  EXPECT_EQ(retrievalOf(*vantile).start(std::vector<DbValue>{0.0}, true), 6);
  storeItem(*vantile, insertRow(*vantile, -1), 1, 9.0);
  EXPECT_EQ(updateDatabase(*vantile), 0) << heard();
  EXPECT_EQ(inDatabase("id from emp where id > 5 order by id"), "6 9 ");
}

TEST_F(Employees, AVantileMayDieInEveryNotification) {
  database.commit();
  connectionOf(*vantile).ownerTransaction = nullptr;
  const auto work = [&] {
    connectionOf(*vantile).ownSettings = {.dbms = "MSS", .database = "shop", .dbParm = "secure=1"};
    setOwner(*vantile, owner);
    retrievalOf(*vantile).start(std::vector<DbValue>{0.0}, true);
    storeItem(*vantile, 0, 2, "Anna");
    storeItem(*vantile, 1, 2, "Otto");
    updateDatabase(*vantile);
  };
  int notifications = 0;
  owner->answer = [&](int, std::span<const NotificationArg>) { return ++notifications, 0; };
  work();
  EXPECT_EQ(inDatabase("name from emp where id < 3 order by id"), "Anna Otto ");
  ASSERT_TRUE(database.run("update emp set name = 'Ann' where id < 3") && database.commit());

  for (int last = 1; last <= notifications; last++) {
    vantile = makeVantile(employees);
    int count = 0;
    owner->answer = [&](int, std::span<const NotificationArg>) {
      if (++count == last) vantile.reset();
      return 0;
    };
    EXPECT_THROW(work(), VantileGone) << last;
    const bool isUpdated = last == notifications;  // told when all is done
    EXPECT_EQ(inDatabase("name from emp where id < 3 order by id"), isUpdated ? "Anna Otto " : "Ann Ann ") << last;
    database.commit();
  }
}

TEST_F(Employees, WhatTheDatabaseMakesUpComesBack) {
  ASSERT_TRUE(database.run("create table notes (id int identity, text varchar(20) null, timestamp)") && database.commit());
  const auto notes = makeVantile(
      "release 8; table(column=(type=long update=yes key=yes identity=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") column=(type=timestamp name=stamp dbname=\"timestamp\") "
      "retrieve=\"SELECT id, text, timestamp FROM notes\" update=\"notes\" updatewhere=1)");
  connectionOf(*notes).ownerTransaction = &database;
  setOwner(*notes, owner);
  storeItem(*notes, insertRow(*notes, -1), 2, "one");
  ASSERT_EQ(updateDatabase(*notes), 0) << heard();
  const auto cells = [&] { return viewOf(*notes).cells(0); };
  EXPECT_EQ(cells()[1].number(), 1);
  const std::string first(cells()[3].text());
  EXPECT_EQ(first.size(), 18u);

  storeItem(*notes, 0, 2, "two");
  heard();
  ASSERT_EQ(updateDatabase(*notes), 0) << heard();
  EXPECT_EQ(heard(), "UPDATE notes SET text = 'two' WHERE id = 1  AND tsequal(timestamp, " + first + ") \n");
  EXPECT_NE(cells()[3].text(), first);
  ASSERT_TRUE(database.run("update notes set text = 'others'"));
  storeItem(*notes, 0, 2, "three");
  EXPECT_EQ(updateDatabase(*notes), -1);
}

TEST_F(Employees, AnotherSelectDecidesWhatCanBeUpdated) {
  EXPECT_FALSE(replaceSelect(*vantile, "SELECT id, name, sal FROM emp")) << "this one has arguments";
  const std::string parts = "KQSELECT(TABLE(NAME=\"emp\") COLUMN(NAME=\"id\") COLUMN(NAME=\"name\") COLUMN(NAME=\"sal\")";
  vantile->table->retrieve = parts + " WHERE(EXP1=\"id\" OP=\">\" EXP2=\":" + vantile->table->arguments[0].name + "\"))";
  EXPECT_FALSE(replaceSelect(*vantile, "SELECT id, name, sal FROM emp")) << "so has this one";
  vantile->table->retrieve = "SELECT id, name, sal FROM emp";
  for (const char* wrong : {"SELECT id FROM emp", "SELECT name, id, sal FROM emp", "SELECT id, name, pay FROM emp"}) {
    EXPECT_FALSE(replaceSelect(*vantile, wrong)) << wrong;
    EXPECT_EQ(heard().substr(0, 20), "error: Select error:") << wrong;
  }
  EXPECT_FALSE(replaceSelect(*vantile, parts)) << "a bracket is missing";
  EXPECT_EQ(heard().substr(0, 27), "error: Arguments for select");
  EXPECT_TRUE(replaceSelect(*vantile, parts + ")"));
  EXPECT_EQ(vantile->table->updateTable, "emp");
  ASSERT_TRUE(database.run("create table former (id int, name varchar(20), sal float) insert former values (8, 'Gus', 1)"));
  EXPECT_TRUE(replaceSelect(*vantile, "SELECT id, name, sal FROM former"));
  EXPECT_EQ(vantile->table->updateTable, "former");
  vantile->table->arguments.clear();
  EXPECT_EQ(retrievalOf(*vantile).start({}, false), 1) << heard();
  EXPECT_TRUE(replaceSelect(*vantile, "SELECT f.id, e.name, f.sal FROM former f, emp e"));
  EXPECT_EQ(updateDatabase(*vantile), -1);
}

TEST_F(Employees, RowsComeAsTheyAreNeeded) {
  struct Watcher : RowsListener {
    void rowsReplaced() override {}
    void rowsAppended() override {}
    void rowsMoved(const RowMapping&) override {}
    void rowInserted(long) override {}
    void rowRemoved(long) override {}
    void cellChanged(long, int) override {}
    bool acceptText() override { return true; }
    long rowsThatFit() const override { return 2; }
  };
  const auto watcher = std::make_shared<Watcher>();
  viewOf(*vantile).setListener(watcher);
  vantile->table->retrieveAsNeeded = true;
  int ends = 0;
  owner->answer = [&](int code, std::span<const NotificationArg>) { return ends += code == retrieveEnd.code, 0; };
  Retrieval& retrieval = retrievalOf(*vantile);
  EXPECT_EQ(retrieval.start(std::vector<DbValue>{0.0}, false), 2);
  EXPECT_EQ(inDatabase("count(*) from emp"), "6 ") << "the connection is free";
  EXPECT_TRUE(retrieval.fetchMore());
  EXPECT_EQ(viewOf(*vantile).rowCount(), 4);
  EXPECT_EQ(ends, 0);
  EXPECT_TRUE(retrieval.fetchMore(true));
  EXPECT_EQ(viewOf(*vantile).rowCount(), 6);
  EXPECT_FALSE(retrieval.fetchMore());
  EXPECT_EQ(ends, 1);
}

}  // namespace
}  // namespace vn
