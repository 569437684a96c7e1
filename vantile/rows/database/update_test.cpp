#include "vantile/rows/database/update.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <functional>
#include <iterator>
#include <limits>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/database/driver.h"
#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/rows/database/reselect.h"
#include "vantile/rows/database/unsavedcolumns.h"
#include "vantile/rows/operations/sharerows.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/rows/textvalue.h"

namespace vn {
namespace {

using Update = EmployeeFixture;

TEST_F(Update, SendsChangesInOrderAndOnlyOnce) {
  runAndCommit(
      "create table old (id int, name varchar(20) null, sal float null) insert old select id, name, sal from emp drop table emp "
      "create table emp (id int not null primary key, name varchar(20) null, sal float null) insert emp select id, name, sal from old");
  retrieveAll();
  removeRow(*vantile, 0);
  storeItem(*vantile, 0, salaryColumn, 260.5);
  storeItem(*vantile, 1, idColumn, 30.0);
  const long newRow = insertRow(*vantile, atEnd);
  storeItem(*vantile, newRow, idColumn, 9.0);
  storeItem(*vantile, newRow, nameColumn, "New's");

  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(),
            "DELETE FROM emp WHERE id = 1 AND name = 'Ann' AND sal = 100 \n"
            "DELETE FROM emp WHERE id = 3 AND name = 'Cid' AND sal IS NULL \n"
            "UPDATE emp SET sal = 260.5 WHERE id = 2 AND name = 'O''Neil' AND sal = 250 \n"
            "INSERT INTO emp ( id, name, sal ) VALUES ( 30, 'Cid', NULL )\n"
            "INSERT INTO emp ( id, name ) VALUES ( 9, 'New''s' )\n");
  EXPECT_EQ(query("select id from emp order by id"), "2 4 5 6 9 30 ");

  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(), "");
}

TEST_F(Update, FindsTheRowOfANumberWithMoreDigitsThanAReal) {
  runAndCommit("create table p(id int, f float, r real) insert p values (1, 0.123456789, 0.1)");
  const auto prices = makeConnectedVantile(
      "release 8; table(column=(type=long key=yes update=yes name=id dbname='p.id') column=(type=real update=yes name=f dbname='p.f') "
      "column=(type=real update=yes name=r dbname='p.r') retrieve='select id, f, r from p' update='p' updatewhere=1)");
  ASSERT_EQ(retrievalOf(*prices).start({}, /*yields=*/false), 1);
  storeItem(*prices, 0, 3, 0.5);
  EXPECT_EQ(updateDatabase(*prices), VN_OK);
  EXPECT_EQ(query("select count(*) from p where r = 0.5 and f = 0.123456789"), "1 ");
}

// The database rounds each of these numbers to a float.
TEST_F(Update, ShowsARealWithItsShortestDigitsAndFindsItsRow) {
  for (const char* const number : {"0.1", "123456700", "1234567000", "2147483000", "12300000000", "12345669632", "1.5E+20", "3.4E-30"}) {
    SCOPED_TRACE(number);
    runAndCommit("create table masses (id int, mass real, name varchar(9) null)");
    const auto masses = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes update=yes name=id dbname='id') column=(type=real update=yes name=mass dbname='mass') "
        "column=(type=char(9) update=yes name=name dbname='name') retrieve='select * from masses' update='masses' updatewhere=1)");
    const std::optional<DbValue> typed = parseValue(vm::UserText(number), {VnValueType::real}, NumberParsing::strict);
    ASSERT_TRUE(typed);
    insertRow(*masses, atEnd);
    storeItem(*masses, 0, 1, 1.0);
    storeItem(*masses, 0, 2, *typed);
    ASSERT_EQ(updateDatabase(*masses), VN_OK) << log;

    ASSERT_EQ(retrievalOf(*masses).start({}, /*yields=*/false), 1) << log;
    EXPECT_EQ(rawText(viewOf(*masses).cells(0)[2], VnValueType::real), number);
    storeItem(*masses, 0, 3, "star");
    EXPECT_EQ(updateDatabase(*masses), VN_OK) << log;
    runAndCommit("drop table masses");
  }
}

// Programs store it for "without a limit". Expressions have no other value for null.
TEST_F(Update, TheGreatestNumberIsAValueOfItsRow) {
  runAndCommit("update emp set sal = 1.7976931348623157e308 where id = 1");
  retrieveAll();
  EXPECT_EQ(rawText(viewOf(*vantile).cells(0)[salaryColumn], VnValueType::number), "1.7976931348623157E+308");

  storeItem(*vantile, 0, nameColumn, "Anna");
  storeItem(*vantile, 1, salaryColumn, std::numeric_limits<double>::max());
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select name from emp where sal = 1.7976931348623157e308 order by id"), "Anna O'Neil ");
}

TEST_F(Update, InsertsAnEmptyRowOnceItHasValues) {
  const long row = insertRow(*vantile, atEnd);
  storeItem(*vantile, row, nameColumn, "typed");
  storeItem(*vantile, row, nameColumn, {});
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(), "");

  storeItem(*vantile, row, idColumn, 9.0);
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(), "INSERT INTO emp ( id ) VALUES ( 9 )\n");
}

TEST_F(Update, RefusesRowChangedByAnotherUserUntilReselected) {
  constexpr long dee = 3;
  retrieveAll();
  runAndCommit("update emp set sal = 51 where id = 4");
  storeItem(*vantile, dee, nameColumn, "Dora");
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_EQ(takeLog(),
            "UPDATE emp SET name = 'Dora' WHERE id = 4 AND name = 'Dee' AND sal = 50 \n"
            "error: Row changed between retrieve and update.\r\n\r\nNo changes made to database.\r\n\r\n"
            "UPDATE emp SET name = 'Dora' WHERE id = 4 AND name = 'Dee' AND sal = 50 \n");
  EXPECT_EQ(query("select name, sal from emp where id = 4"), "Dee 51 ");

  EXPECT_EQ(reselectRow(*vantile, dee), VN_DONE) << log;
  EXPECT_EQ(viewOf(*vantile).cells(dee)[nameColumn].text(), "Dee");
  storeItem(*vantile, dee, nameColumn, "Dora");
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select name, sal from emp where id = 4"), "Dora 51 ");
}

// The first row has a time where only the day is shown, and a day where only the time is.
TEST_F(Update, ComparesADateAndATimeByOneTermEach) {
  runAndCommit(
      "create table shifts (id int not null primary key, day datetime null, start datetime null) "
      "insert shifts values (1, '2024-05-06 08:30:15.5', '2024-05-06 08:30:15.5') insert shifts values (2, '2024-05-06', '08:30')");
  const auto shifts = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"shifts.id\") "
      "column=(type=date update=yes name=day dbname=\"shifts.day\") column=(type=time update=yes name=start dbname=\"shifts.start\") "
      "retrieve=\"SELECT id, day, start FROM shifts ORDER BY id\" update=\"shifts\" updatewhere=1 updatekeyinplace=yes)");
  for (const auto& [row, result] : {std::pair{0, VNE_FAILED}, {1, VN_OK}}) {
    ASSERT_EQ(retrievalOf(*shifts).start({}, /*yields=*/false), 2) << log;
    storeItem(*shifts, row, idColumn, 7.0);
    EXPECT_EQ(updateDatabase(*shifts), result) << log;
  }
  EXPECT_EQ(query("select id from shifts order by id"), "1 7 ");
}

TEST_F(Update, SavesANewRowAgainWhoseNullsHaveBecomeDefaults) {
  runAndCommit("create table parts (id int not null primary key, note varchar(9) default 'none' null, stock int default 5 not null)");
  for (const char* const updateWhere : {"1", "2"}) {
    const auto parts = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"parts.id\") "
        "column=(type=char(9) update=yes name=note dbname=\"parts.note\") column=(type=long update=yes name=stock dbname=\"parts.stock\") "
        "retrieve=\"SELECT id, note, stock FROM parts\" update=\"parts\" updatekeyinplace=yes updatewhere=" +
        std::string(updateWhere) + ")");
    insertRow(*parts, atEnd);
    storeItem(*parts, 0, idColumn, 1.0);
    EXPECT_EQ(updateDatabase(*parts), VN_OK) << log;
    storeItem(*parts, 0, 2, "new");
    EXPECT_EQ(updateDatabase(*parts), VN_OK) << log;
    EXPECT_EQ(query("select * from parts"), "1 new 5 ");

    // From now on the note is known.
    runAndCommit("update parts set note = 'other'");
    storeItem(*parts, 0, 2, "newer");
    EXPECT_EQ(updateDatabase(*parts), VNE_FAILED);
    ASSERT_EQ(reselectRow(*parts, 0), VN_DONE);
    removeRow(*parts, 0);
    EXPECT_EQ(updateDatabase(*parts), VN_OK) << log;
    EXPECT_EQ(query("select * from parts"), "");
  }
}

// People make tables without keys, and definitions that name only half of a key.
TEST_F(Update, RefusesAStatementThatMeetsSeveralRows) {
  runAndCommit(
      "create table stays (guest int null, room int null, days int null) insert stays values (1, 7, 2) insert stays values (1, 8, 2) "
      "insert stays values (2, 9, 1) insert stays values (2, 9, 1) insert stays values (null, 5, 4) insert stays values (null, 6, 4)");
  const std::string select = "select * from stays order by room, guest";
  const std::string before = query(select);
  ASSERT_TRUE(database.commit());

  const struct {
    const char* keyOptions;
    const char* updateWhere;
    long row;
  } cases[] = {{"key=yes", "0", 0}, {"key=yes", "0", 4}, {"", "1", 2}};
  for (const auto& [keyOptions, updateWhere, row] : cases) {
    const auto stays = makeConnectedVantile("release 8; table(column=(type=long update=yes " + std::string(keyOptions) +
                                            " name=guest dbname=\"guest\") column=(type=long update=yes name=room dbname=\"room\") "
                                            "column=(type=long update=yes name=days dbname=\"days\") "
                                            "retrieve=\"SELECT * FROM stays\" update=\"stays\" updatewhere=" +
                                            updateWhere + ")");
    for (const bool deletes : {false, true}) {
      SCOPED_TRACE(std::string(keyOptions) + " row " + std::to_string(row) + (deletes ? ", deleted" : ", changed"));
      ASSERT_EQ(retrievalOf(*stays).start({}, /*yields=*/false), 6) << log;
      deletes ? removeRow(*stays, row) : storeItem(*stays, row, 3, 30.0);
      takeLog();
      EXPECT_EQ(updateDatabase(*stays), VNE_FAILED);
      EXPECT_NE(log.find("Key is not unique."), std::string::npos) << log;
      EXPECT_EQ(query(select), before);
      ASSERT_TRUE(database.commit());
      if (!deletes) {
        EXPECT_EQ(reselectRow(*stays, row), VNE_FAILED) << "It could show another row.";
      }
    }
  }
}

// The table has a column that the SELECT leaves out, and one that nobody compares.
TEST_F(Update, AChangedKeyLosesNothing) {
  const struct {
    const char* updateWhere;
    const char* theirChange;
    const char* saved;
  } cases[] = {
      {"1", "update tools set shelf = 'B'", "2 saw null B "},
      {"1", "update tools set note = 'sharp'", "1 saw sharp A "},
      {"2", "update tools set note = 'sharp'", "2 saw sharp A "},
      {"0", "update tools set name = 'file'", "2 file null A "},
  };
  for (const auto& [updateWhere, theirChange, saved] : cases) {
    SCOPED_TRACE(std::string(updateWhere) + ": " + theirChange);
    runAndCommit(
        "create table tools (id int not null primary key, name varchar(9), note varchar(9) null, shelf char(1) null) "
        "insert tools values (1, 'saw', null, 'A')");
    const auto tools = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
        "column=(type=char(9) update=yes name=name dbname=\"name\") column=(type=char(9) update=yes name=note dbname=\"note\") "
        "retrieve=\"SELECT id, name, note FROM tools\" update=\"tools\" updatekeyinplace=no updatewhere=" +
        std::string(updateWhere) + ")");
    ASSERT_EQ(retrievalOf(*tools).start({}, /*yields=*/false), 1) << log;
    storeItem(*tools, 0, idColumn, 2.0);
    runAndCommit(theirChange);
    EXPECT_EQ(updateDatabase(*tools), saved[0] == '2' ? VN_OK : VNE_FAILED) << log;
    EXPECT_EQ(query("select * from tools"), saved);
    runAndCommit("drop table tools");
  }
}

TEST_F(Update, SavesANewRowThatNothingCanFindAgain) {
  runAndCommit("create table memos (id varchar(30) default convert(varchar(30), getdate(), 121) primary key, body text null, timestamp)");
  const auto memos = makeConnectedVantile(
      "release 8; table(column=(type=char(30) update=yes key=yes name=id dbname=\"id\") column=(type=char(0) update=yes name=body "
      "dbname=\"body\") "
      "column=(type=timestamp name=stamp dbname=\"timestamp\") retrieve=\"SELECT id, body, timestamp FROM memos\" update=\"memos\" "
      "updatewhere=1)");
  ASSERT_EQ(retrievalOf(*memos).start({}, /*yields=*/false), 0) << log;
  storeItem(*memos, insertRow(*memos, atEnd), 2, "a note");
  storeItem(*memos, insertRow(*memos, atEnd), idColumn, "known");
  ASSERT_EQ(updateDatabase(*memos), VN_OK) << log;
  EXPECT_EQ(query("select count(*) from memos where body like 'a note' or id = 'known'"), "2 ");

  storeItem(*memos, 1, 2, "more");
  EXPECT_EQ(updateDatabase(*memos), VN_OK) << log;
  storeItem(*memos, 0, 2, "another");
  EXPECT_EQ(updateDatabase(*memos), VNE_FAILED);
  EXPECT_NE(log.find("was not found again, because nobody knows its value of id. Retrieve"), std::string::npos) << log;
}

// Bert's key really is null, so a statement that looks for the unknown key of another row as null would find him.
TEST_F(Update, RowWhoseKeyNobodyKnowsIsNeverTakenForTheOneWithoutAKey) {
  enum Origin { replacedStatement, statementOfTheOwner, secondOfTwoEqualRows, procedure };
  enum Action { edit, deletion, editAfterReselect };
  const std::string insertion = "insert boats values (40, 'Bert', 11)";
  runAndCommit("create table boats (id int null default 40, name varchar(9), metres int)");
  runAndCommit("create procedure add_boat @name varchar(9) as " + insertion);
  for (const Origin origin : {replacedStatement, statementOfTheOwner, secondOfTwoEqualRows, procedure}) {
    for (const Action action : {edit, deletion, editAfterReselect}) {
      for (const int updateWhere : {0, 1, 2}) {
        for (const bool resetsFlags : {true, false}) {
          SCOPED_TRACE(testing::Message() << "origin " << origin << ", action " << action << ", updatewhere " << updateWhere
                                          << ", resets flags " << resetsFlags);
          runAndCommit("delete boats insert boats values (null, 'Bert', 11)");
          const auto boats = makeConnectedVantile(
              "release 8; table(column=(type=long key=yes update=yes name=id dbname=\"id\") "
              "column=(type=char(9) update=yes name=name dbname=\"name\") column=(type=long update=yes name=metres dbname=\"metres\") "
              "retrieve=\"SELECT id, name, metres FROM boats\" update=\"boats\" " +
              std::string(origin == procedure ? "insert.method.type=SP insert.method=\"add_boat\" "
                                                "insert.method.arguments=((\"name\", COLUMN=(\"name\", NEW, IN))) "
                                              : "") +
              "updatewhere=" + std::to_string(updateWhere) + ")");
          ASSERT_EQ(retrievalOf(*boats).start({}, /*yields=*/false), 1) << log;
          for (const long row : {1, 2}) {
            insertRow(*boats, atEnd);
            storeItem(*boats, row, 2, "Bert");
            storeItem(*boats, row, 3, 11.0);
          }
          reply = [&](int code, NotificationArgs arguments) {
            if (!isUpdatePreview(code, arguments)) return 0;
            if (origin == replacedStatement) connectionOf(*boats).sql = insertion;
            if (origin != statementOfTheOwner) return 0;
            EXPECT_TRUE(database.run(insertion));
            return int(VNR_SQL_SKIP);
          };
          ASSERT_EQ(updateDatabase(*boats, {.resetsFlags = resetsFlags}), VN_OK) << log;
          reply = [](int, NotificationArgs) { return 0; };
          EXPECT_TRUE(action != editAfterReselect || reselectRow(*boats, 2) == VNE_FAILED);
          ASSERT_TRUE(database.commit());

          takeLog();
          action == deletion ? removeRow(*boats, 2) : storeItem(*boats, 2, 2, "edited");
          EXPECT_EQ(updateDatabase(*boats), VNE_FAILED);
          EXPECT_TRUE(log.starts_with("error: The row was not found again")) << log;
          EXPECT_EQ(query("select id, name from boats order by id"), "null Bert 40 Bert 40 Bert ");

          ASSERT_EQ(retrievalOf(*boats).start({}, /*yields=*/false), 3) << log;
          storeItem(*boats, 0, 2, "Berta");
          EXPECT_EQ(updateDatabase(*boats), VN_OK) << log;
          EXPECT_EQ(query("select id, name from boats order by id"), "null Berta 40 Bert 40 Bert ");
        }
      }
    }
  }
}

// The copy has the number of the row from which it was copied.
TEST_F(Update, CopyThatTheOwnerHasInsertedItselfIsNotTakenForTheOriginal) {
  for (const bool storesNumber : {false, true}) {
    SCOPED_TRACE(storesNumber);
    runAndCommit("create table notes (id int identity primary key, text varchar(9)) insert notes values ('one')");
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes identity=yes name=id dbname='id') column=(type=char(9) update=yes name=text "
        "dbname='text') update='notes' updatewhere=0)");
    storeItem(*notes, insertRow(*notes, atEnd), 2, "copy");
    storeItem(*notes, 0, idColumn, 1.0);
    reply = [&](int code, NotificationArgs arguments) {
      if (!isUpdatePreview(code, arguments)) return 0;
      EXPECT_TRUE(database.run("insert notes values ('copy')"));
      if (storesNumber) storeItem(*notes, 0, idColumn, 2.0);
      return int(VNR_SQL_SKIP);
    };
    ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
    reply = [](int, NotificationArgs) { return 0; };

    storeItem(*notes, 0, 2, "edited");
    EXPECT_EQ(updateDatabase(*notes), storesNumber ? VN_OK : VNE_FAILED) << log;
    EXPECT_EQ(query("select id, text from notes order by id"), storesNumber ? "1 one 2 edited " : "1 one 2 copy ");
    runAndCommit("drop table notes");
  }
}

TEST_F(Update, NamesColumnsThatItDoesNotSave) {
  vantile->table->columns[nameColumn - 1].update = false;
  retrieveAll();
  storeItem(*vantile, 0, salaryColumn, 5.0);
  EXPECT_EQ(unsavedColumns(*vantile), std::vector<std::string>());
  storeItem(*vantile, 0, nameColumn, "Anna");
  EXPECT_EQ(unsavedColumns(*vantile), std::vector<std::string>{"name"});
  vantile->table->columns[salaryColumn - 1].dropped = true;
  EXPECT_EQ(unsavedColumns(*vantile).size(), 2u);
}

// That is the last moment to ask the user whether to save.
TEST_F(Update, WorksWhenARetrieveAnnouncesItself) {
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Anna");
  int result = VNE_FAILED;
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_RETRIEVESTART) result = updateDatabase(*vantile);
    return 0;
  };
  retrieveAll();
  EXPECT_EQ(result, VN_OK) << log;
  EXPECT_EQ(viewOf(*vantile).cells(0)[nameColumn].text(), "Anna");
}

TEST_F(Update, FailsIfTheOwnerRollsBackMeanwhile) {
  for (const int rolledBackPreview : {1, 2}) {
    retrieveAll();
    int previews = 0;
    reply = [&](int code, NotificationArgs arguments) {
      if (isUpdatePreview(code, arguments) && ++previews == rolledBackPreview) database.rollback();
      return 0;
    };
    storeItem(*vantile, 0, nameColumn, "Anna");
    storeItem(*vantile, 1, nameColumn, "Otto");
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
    database.commit();
    EXPECT_EQ(query("select name from emp where id < 3 order by id"), "Ann O'Neil ");
    reply = [](int, NotificationArgs) { return 0; };
  }
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select name from emp where id < 3 order by id"), "Anna Otto ");
}

TEST_F(Update, SaysThatNothingWasSavedIfItReturnsToASavepoint) {
  retrieveAll();
  runAndCommit("update emp set sal = 1 where id = 2");
  storeItem(*vantile, 0, nameColumn, "Anna");
  storeItem(*vantile, 1, nameColumn, "Otto");

  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(log.find("No changes made to database"), std::string::npos) << log;
  ASSERT_TRUE(database.commit());
  EXPECT_EQ(query("select name from emp where id < 3 order by id"), "Ann O'Neil ");
}

TEST_F(Update, RowsCanBeNumberedAnewWithoutLosingOtherColumns) {
  runAndCommit(
      "create table steps (no int not null primary key, text varchar(9), picture varchar(9) null) "
      "insert steps values (1, 'saw', 'a') insert steps values (2, 'drill', 'b') insert steps values (3, 'glue', 'c')");
  const auto steps = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=no dbname=\"steps.no\") "
      "column=(type=char(9) update=yes name=text dbname=\"steps.text\") "
      "retrieve=\"SELECT no, text FROM steps ORDER BY no\" update=\"steps\" updatewhere=1 updatekeyinplace=yes)");
  ASSERT_EQ(retrievalOf(*steps).start({}, /*yields=*/false), 3) << log;
  insertRow(*steps, 0);
  storeItem(*steps, 0, 2, "plan");
  for (const long row : {0, 1, 2, 3}) storeItem(*steps, row, idColumn, double(row + 1));
  EXPECT_EQ(updateDatabase(*steps), VN_OK) << log;
  EXPECT_EQ(query("select no, text, picture from steps order by no"), "1 plan null 2 saw a 3 drill b 4 glue c ");

  storeItem(*steps, 1, idColumn, 3.0);
  storeItem(*steps, 2, idColumn, 2.0);
  EXPECT_EQ(updateDatabase(*steps), VNE_FAILED) << "Two rows cannot exchange their keys.";
}

// The earlier changes belong to an update that the application takes for saved.
TEST_F(Update, FailureLeavesNothingInAKeptTransaction) {
  const struct {
    const char* description;
    int replyToError;
    bool hasEarlierChanges;
  } cases[] = {{"message box", 0, true}, {"the owner has handled the error", 1, true}, {"no earlier changes", 1, false}};
  bool hasAddedRow = false;
  for (const auto& [description, replyToError, hasEarlierChanges] : cases) {
    SCOPED_TRACE(description);
    runAndCommit("update emp set sal = 10 delete emp where id > 6");
    retrieveAll();
    ASSERT_TRUE(database.commit());
    if (hasEarlierChanges) {
      storeItem(*vantile, 0, salaryColumn, 11.0);
      ASSERT_EQ(updateDatabase(*vantile), VN_OK);
    }

    // The owner's own statement is part of the update. The second row has a key that exists.
    hasAddedRow = false;
    reply = [&](int code, NotificationArgs) {
      if (code == VNN_SQLPREVIEW && !std::exchange(hasAddedRow, true)) database.run("insert emp (id) values (50)");
      return code == VNN_DATABASEERROR ? replyToError : 0;
    };
    for (const double id : {7.0, 1.0}) storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, id);
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
    EXPECT_NE(takeLog().find("No changes made to database"), std::string::npos);
    EXPECT_TRUE(database.commit()) << database.message();

    Transaction other(settings);
    ASSERT_TRUE(other.connect() && other.run("delete emp where id > 6")) << other.message();
    EXPECT_EQ(other.rowsAffected(), 0);
    EXPECT_TRUE(other.run("delete emp where sal = 11"));
    EXPECT_EQ(other.rowsAffected(), hasEarlierChanges);
    other.rollback();

    storeItem(*vantile, viewOf(*vantile).rows->count() - 1, idColumn, 8.0);
    EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
    EXPECT_TRUE(database.commit());
    EXPECT_EQ(query("select id from emp where id > 6 order by id"), "7 8 ");
  }
}

// The owner or a procedure can end the transaction or return to a savepoint while the update runs.
TEST_F(Update, FailureLeavesNothingWhateverTheOwnerHasSent) {
  for (const char* const sqlInPreview : {"commit tran begin tran", "save tran own insert emp (id) values (50) rollback tran own",
                                         "begin tran insert emp (id) values (50)"}) {
    SCOPED_TRACE(sqlInPreview);
    runAndCommit("update emp set sal = 10");
    retrieveAll();
    storeItem(*vantile, 0, salaryColumn, 11.0);
    ASSERT_EQ(updateDatabase(*vantile), VN_OK);

    int previews = 0;
    reply = [&](int code, NotificationArgs) {
      if (code == VNN_SQLPREVIEW && ++previews == 1) database.run(sqlInPreview);
      return 0;
    };
    for (const double id : {7.0, 1.0}) storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, id);
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
    EXPECT_TRUE(database.commit()) << database.message();
    EXPECT_EQ(query("select id, sal from emp where id = 1 or id > 6"), "1 11 ");
    reply = [](int, NotificationArgs) { return 0; };
  }
}

TEST_F(Update, QuotesHostileValuesAndNames) {
  runAndCommit(
      "create table [order lines;] (id int not null primary key, note varchar(40) null, [a]]b'--] varchar(40) null) "
      "insert [order lines;] values (1, 'x''; drop table emp --', 'x')");
  const auto lines = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"order lines;.id\") "
      "column=(type=char(40) update=yes name=note dbname=\"order lines;.note\") "
      "column=(type=char(40) update=yes name=text dbname=\"order lines;.a]b'--\") "
      "retrieve=\"SELECT * FROM [order lines;] WHERE note = :text AND ':text' = ':text' OR id in (:ids)\" "
      "arguments=((\"text\", string), (\"ids\", numberlist)) update=\"order lines;\" updatewhere=1)");
  const RetrieveArguments arguments{{VnValueType::character, {"x'; drop table emp --"}},
                                    {.type = VnValueType::number, .values = {7.0, 8.0}, .isList = true}};
  ASSERT_EQ(retrievalOf(*lines).start(arguments, /*yields=*/false), 1) << log;

  constexpr int textColumn = 3;
  storeItem(*lines, 0, textColumn, "/* ' */; --");
  EXPECT_EQ(updateDatabase(*lines), VN_OK);
  EXPECT_EQ(takeLog(),
            "UPDATE [order lines;] SET [a]]b'--] = '/* '' */; --' WHERE id = 1 AND note = 'x''; drop table emp --' AND [a]]b'--] = 'x' \n");
  EXPECT_EQ(query("select count(*) from emp"), "6 ");
}

TEST_F(Update, RowChangedDuringPreviewStaysModified) {
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Anna");
  storeItem(*vantile, 1, nameColumn, "Otto");
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_SQLPREVIEW) storeItem(*vantile, 0, nameColumn, "Antonia");
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);

  EXPECT_EQ(query("select name from emp where id < 3 order by id"), "Anna Otto ");

  // The next update compares the row with what the first one has sent.
  takeLog();
  reply = [](int, NotificationArgs) { return 0; };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(), "UPDATE emp SET name = 'Antonia' WHERE id = 1 AND name = 'Anna' AND sal = 100 \n");
}

TEST_F(Update, NewRowChangedDuringPreviewIsInsertedOnce) {
  const long row = insertRow(*vantile, atEnd);
  storeItem(*vantile, row, idColumn, 9.0);
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_SQLPREVIEW) storeItem(*vantile, row, nameColumn, "Late");
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  reply = [](int, NotificationArgs) { return 0; };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select id, name from emp where id > 6"), "9 Late ");
}

TEST_F(Update, RowCountsAsUnmodifiedOnlyIfTheDatabaseHasItsValues) {
  enum Moment { duringPreview, beforeCommit, afterCommit };
  const std::function<void()> takeDeletedRowBack = [&] { viewOf(*vantile).rows->move(Rows::deleted, 0, 1, Rows::primary, 0); };
  const std::function<void()> changeSavedItem = [&] { storeItem(*vantile, 0, nameColumn, "Bob"); };
  const std::function<void()> restoreOldItem = [&] { storeItem(*vantile, 0, nameColumn, "O'Neil"); };
  const std::function<void()> reselectSavedRow = [&] { ASSERT_EQ(reselectRow(*vantile, 0), VN_DONE) << log; };
  const std::function<void()> removeInsertedRow = [&] { removeRow(*vantile, 5); };
  const struct {
    const char* name;
    std::string previewedStatement;
    Moment moment;
    const std::function<void()>& change;
    const char* saved;
  } cases[] = {
      {"row taken back while it is deleted", "DELETE", duringPreview, takeDeletedRowBack, "1 Ann 2 Otto 9 Ida "},
      {"row taken back before the commit", "", beforeCommit, takeDeletedRowBack, "1 Ann 2 Otto 9 Ida "},
      {"item changed before the commit", "", beforeCommit, changeSavedItem, "2 Bob 9 Ida "},
      {"item changed after the commit", "", afterCommit, changeSavedItem, "2 Bob 9 Ida "},
      {"item changed back after the commit", "", afterCommit, restoreOldItem, "2 O'Neil 9 Ida "},
      {"row reselected before its UPDATE runs", "UPDATE", duringPreview, reselectSavedRow, "2 O'Neil 9 Ida "},
      {"row reselected after its UPDATE", "INSERT", duringPreview, reselectSavedRow, "2 Otto 9 Ida "},
      {"row reselected before the commit", "", beforeCommit, reselectSavedRow, "2 Otto 9 Ida "},
      {"new row removed before the commit", "", beforeCommit, removeInsertedRow, "2 Otto "},
      {"new row removed after the commit", "", afterCommit, removeInsertedRow, "2 Otto "},
  };
  const std::string selectNames = "select id, name from emp where id in (1, 2, 9) order by id";

  for (const auto& change : cases) {
    for (const bool isRolledBack : {false, true}) {
      SCOPED_TRACE(std::string(change.name) + (isRolledBack ? ", rolled back" : ""));
      runAndCommit("delete emp where id in (1, 2, 9) insert emp (id, name) values (1, 'Ann') insert emp (id, name) values (2, 'O''Neil')");
      retrieveAll();
      removeRow(*vantile, 0);
      storeItem(*vantile, 0, nameColumn, "Otto");
      storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 9.0);
      storeItem(*vantile, 5, nameColumn, "Ida");
      reply = [&](int code, NotificationArgs arguments) {
        const bool isPreview = change.moment == duringPreview && isUpdatePreview(code, arguments);
        if (isPreview && std::get<std::string_view>(arguments[2]).starts_with(change.previewedStatement)) change.change();
        return 0;
      };

      ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
      reply = [](int, NotificationArgs) { return 0; };
      if (change.moment == beforeCommit) change.change();
      ASSERT_TRUE(isRolledBack ? database.rollback() : database.commit());
      if (change.moment == afterCommit) change.change();
      if (!isRolledBack) acceptAllChanges(*vantile);

      takeLog();
      EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
      EXPECT_EQ(query(selectNames), change.saved) << log;
      takeLog();
      EXPECT_EQ(updateDatabase(*vantile), VN_OK);
      EXPECT_EQ(takeLog(), "");
      ASSERT_TRUE(database.commit());
    }
  }
}

TEST_F(Update, ARowThatIsReadAgainAndChangedBeforeTheCommitStaysModified) {
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Anna");
  reply = [&](int code, NotificationArgs) {
    if (code != VNN_UPDATEEND) return 0;
    EXPECT_EQ(retrieveAbove(0), 6);
    storeItem(*vantile, 0, salaryColumn, 111.0);
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
  reply = [](int, NotificationArgs) { return 0; };
  ASSERT_TRUE(database.commit());
  EXPECT_EQ(acceptAllChanges(*vantile), VN_OK);

  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select name, sal from emp where id = 1"), "Anna 111 ");
}

TEST_F(Update, RowsThatAreReadAfterTheCommitCanBeMarkedAsUnmodified) {
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Anna");
  ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
  ASSERT_TRUE(database.commit());
  retrieveAll();
  storeItem(*vantile, 0, salaryColumn, 111.0);
  EXPECT_EQ(acceptAllChanges(*vantile), VN_OK);

  takeLog();
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(), "");
}

TEST_F(Update, RandomChangesDuringAnUpdateAreSavedByTheNextOne) {
  int lastValue = 100;
  const auto changeRows = [&](platform::RandomSource& random) {
    Rows& rows = *viewOf(*vantile).rows;
    if (random.oneIn(6) && rows.count(Rows::deleted) > 0) return rows.move(Rows::deleted, 0, 1, Rows::primary, 0);

    const long count = viewOf(*vantile).rowCount();
    const std::size_t change = count == 0 ? 0 : random.below(6);
    const long row = change == 0 ? insertRow(*vantile, 0) : long(random.below(std::size_t(count)));
    if (change == 1) return removeRow(*vantile, row);
    // This fails for a row that the database does not have.
    if (change == 5) return void(reselectRow(*vantile, row));
    if (change <= 2) storeItem(*vantile, row, idColumn, double(++lastValue));
    if (change != 2) storeItem(*vantile, row, nameColumn, std::to_string(++lastValue));
  };
  const auto displayedRows = [&] {
    std::map<long, std::string> names;
    for (long row = 0; row < viewOf(*vantile).rowCount(); row++)
      names[long(viewOf(*vantile).cells(row)[idColumn].number())] = viewOf(*vantile).cells(row)[nameColumn].text();
    std::string text;
    for (const auto& [id, name] : names) text += std::to_string(id) + " " + name + " ";
    return text;
  };

  platform::forEachSeed(60, [&](platform::RandomSource& random) {
    ASSERT_GE(retrieveAbove(0), 0) << log;
    takeLog();
    vantile->table->updateKeyInPlace = random.oneIn(2);
    for (int i = 0; i < 4; i++) changeRows(random);

    const bool canFail = random.oneIn(3);
    reply = [&](int code, NotificationArgs arguments) {
      if ((isUpdatePreview(code, arguments) || code == VNN_UPDATEEND) && random.oneIn(2)) changeRows(random);
      return canFail && isUpdatePreview(code, arguments) && random.oneIn(4) ? int{VNR_SQL_STOP} : 0;
    };
    const bool resetsFlags = random.oneIn(2);
    const bool isSaved = updateDatabase(*vantile, {.resetsFlags = resetsFlags}) == VN_OK;
    EXPECT_TRUE(isSaved || canFail) << log;
    const bool isCommitted = isSaved && (resetsFlags || !random.oneIn(3));
    if (isSaved && random.oneIn(2)) changeRows(random);
    ASSERT_TRUE(isCommitted ? database.commit() : database.rollback());
    if (random.oneIn(2)) changeRows(random);
    if (isCommitted && !resetsFlags) acceptAllChanges(*vantile);

    reply = [](int, NotificationArgs) { return 0; };
    EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
    EXPECT_EQ(query("select id, name from emp order by id"), displayedRows()) << log;
    ASSERT_TRUE(database.commit());
  });
}

TEST_F(Update, OwnerMayReselectDuringRetrieveAndUpdate) {
  reply = [&](int code, NotificationArgs arguments) {
    const bool isBetweenRows = code == VNN_RETRIEVEROW || isUpdatePreview(code, arguments);
    return isBetweenRows && reselectRow(*vantile, 0) != VN_DONE;
  };
  EXPECT_EQ(retrieveYieldingAbove(0), 6);
  storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 9.0);
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select id from emp where id > 5 order by id"), "6 9 ");
}

TEST_F(Update, WindowLearnsOfNewValuesWhereItsRowsAreNow) {
  struct ActingListener : LoggingRowsListener {
    std::function<void()> reaction;

    void cellChanged(long row, int column) override {
      LoggingRowsListener::cellChanged(row, column);
      if (const auto react = std::exchange(reaction, nullptr)) react();
    }
  };
  const auto listener = std::make_shared<ActingListener>();
  retrieveAll();
  viewOf(*vantile).setListener(listener);
  listener->reaction = [&] { removeRow(*vantile, 0); };
  EXPECT_EQ(reselectRow(*vantile, 1), VN_DONE) << log;
  EXPECT_EQ(listener->takeLog(), "changed 1,1 removed 0 changed 0,2 changed 0,3 ");

  runAndCommit("create table notes (id int identity, text varchar(20) null)");
  const char* const notesDefinition =
      "release 8; table(column=(type=long update=yes key=yes identity=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") update=\"notes\")";
  const auto notes = makeConnectedVantile(notesDefinition);
  const auto withoutRows = makeConnectedVantile(notesDefinition);
  storeItem(*notes, insertRow(*notes, atEnd), 2, "one");
  viewOf(*notes).setListener(listener);
  reply = [&](int code, NotificationArgs) { return code == VNN_SQLPREVIEW ? int(shareRows(*withoutRows, *notes)) : 0; };
  EXPECT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(listener->takeLog(), "replaced accepted ");
}

TEST_F(Update, OwnConnectionRollsBackIfOwnerDestroysVantile) {
  const auto retrieveAndUpdate = [&] {
    vantile = makeVantile(definition);
    connectionOf(*vantile).ownSettings = settings;
    setOwner(*vantile, owner);
    retrieveYieldingAbove(0);
    storeItem(*vantile, 0, nameColumn, "Anna");
    storeItem(*vantile, 1, nameColumn, "Otto");
    updateDatabase(*vantile);
  };
  const std::string selectNames = "select name from emp where id < 3 order by id";
  int notificationCount = 0;
  int fatalNotification = 0;
  reply = [&](int, NotificationArgs) {
    if (++notificationCount == fatalNotification) vantile.reset();
    return 0;
  };

  // An undisturbed run counts the notifications.
  retrieveAndUpdate();
  const int total = notificationCount;
  EXPECT_EQ(query(selectNames), "Anna Otto ");
  runAndCommit("update emp set name = 'Ann' where id < 3");

  for (fatalNotification = 1; fatalNotification <= total; fatalNotification++) {
    notificationCount = 0;
    EXPECT_THROW(retrieveAndUpdate(), VantileGone) << fatalNotification;

    // Only the last notification, VNN_UPDATEEND, comes after the commit.
    EXPECT_EQ(query(selectNames), fatalNotification == total ? "Anna Otto " : "Ann Ann ") << fatalNotification;
    database.commit();
  }
}

TEST_F(Update, NeverSavesATextThatWasCutByTheRetrieve) {
  enum { idColumn = 1, titleColumn, bodyColumn };
  runAndCommit(
      "create table notes (id int not null primary key, title varchar(10) null, body text null) "
      "insert notes values (1, '0123456789', 'a text of more than ten bytes') insert notes values (2, 'short', 'whole')");
  Transaction limited({.dbms = "MSS", .database = "shop", .dbParm = "secure=1,DBTextLimit=10"});
  ASSERT_TRUE(limited.connect());
  const auto notes = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
      "column=(type=char(10) update=yes name=title dbname=\"title\") column=(type=char(100) update=yes name=body dbname=\"body\") "
      "retrieve=\"SELECT id, title, body FROM notes ORDER BY id\" update=\"notes\" updatewhere=1 updatekeyinplace=no)");
  connectionOf(*notes).ownerTransaction = &limited;
  const auto retrieveNotes = [&] { ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 2) << log; };

  const struct {
    long row;
    int column;
    DbValue value;
    const char* saved;
  } cases[] = {
      {0, titleColumn, "new title", "1 new title a text of more than ten bytes 2 short whole "},
      {0, bodyColumn, "a text, edited", nullptr},
      {0, idColumn, 0.0, "0 new title a text of more than ten bytes 2 short whole "},
      {1, bodyColumn, "all of it is known", "0 new title a text of more than ten bytes 2 short all of it is known "},
      {0, bodyColumn, {}, "0 new title null 2 short all of it is known "},
  };
  std::string saved = query("select id, title, body from notes order by id");
  for (const auto& change : cases) {
    retrieveNotes();
    storeItem(*notes, change.row, change.column, change.value);
    takeLog();
    EXPECT_EQ(updateDatabase(*notes), change.saved ? VN_OK : VNE_FAILED) << log;
    const bool isRefused = log.find("Only the first 10 bytes of the text in column body were retrieved.") != std::string::npos;
    EXPECT_EQ(isRefused, !change.saved) << log;
    ASSERT_TRUE(limited.commit());
    if (change.saved) saved = change.saved;
    EXPECT_EQ(query("select id, title, body from notes order by id"), saved);
  }
}

// Makes the driver say that its server is a newer one, which takes other statements.
int driverOfNewerServer(DbTransaction* block) {
  static const DbRoutine driver = vm::dbInterface("MSS").value();
  const int result = driver(block);
  if (block->operation == DbOperation::isVersion7OrLater) block->result = 1;
  return result;
}

TEST_F(Update, ComparesTheTimestampByValueAndKeepsARowWithANewKeyOnNewerServers) {
  enum { textColumn = 2, timestampColumn };
  runAndCommit("create table notes (id int, text varchar(20), [row version] timestamp) insert notes (id, text) values (1, 'one')");
  vm::dbInterfaceRegister("NEWER", "Newer", driverOfNewerServer);
  Transaction newer({.dbms = "NEWER", .database = "shop", .dbParm = "secure=1"});
  ASSERT_TRUE(newer.connect()) << newer.message();
  const auto notes = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") column=(type=timestamp name=stamp dbname=\"notes.[row version]\") "
      "retrieve=\"SELECT * FROM notes\" update=\"notes\" updatewhere=1)");
  connectionOf(*notes).ownerTransaction = &newer;
  ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 1) << log;
  const std::string timestamp(viewOf(*notes).cells(0)[timestampColumn].text());
  takeLog();

  storeItem(*notes, 0, textColumn, "two");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(takeLog(), "UPDATE notes SET text = 'two' WHERE id = 1  AND [row version] = " + timestamp + " \n");
  EXPECT_NE(viewOf(*notes).cells(0)[timestampColumn].text(), timestamp);
  takeLog();

  // Deleting the row to insert it with its new key could delete others that refer to it.
  storeItem(*notes, 0, idColumn, 2.0);
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_TRUE(takeLog().starts_with("UPDATE notes SET id = 2 WHERE id = 1 "));
  ASSERT_TRUE(newer.commit());

  runAndCommit("update notes set text = 'others'");
  storeItem(*notes, 0, textColumn, "three");
  EXPECT_EQ(updateDatabase(*notes), VNE_FAILED);
  EXPECT_NE(log.find("Row changed between retrieve and update."), std::string::npos) << log;
  ASSERT_TRUE(newer.rollback());
  EXPECT_EQ(query("select text from notes"), "others ");
  vm::dbInterfaceUnregister("NEWER");
}

TEST_F(Update, ReadsBackIdentityAndTimestamp) {
  enum { identityColumn = 1, textColumn, timestampColumn };
  runAndCommit("create table notes (id int identity, text varchar(20) null, timestamp)");
  const auto notes = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes identity=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") column=(type=timestamp name=stamp dbname=\"timestamp\") "
      "retrieve=\"SELECT id, text, timestamp FROM notes\" update=\"notes\" updatewhere=1)");
  const auto cells = [&] { return viewOf(*notes).cells(0); };

  storeItem(*notes, insertRow(*notes, atEnd), textColumn, "one");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(cells()[identityColumn].number(), 1);
  const std::string firstTimestamp(cells()[timestampColumn].text());
  EXPECT_EQ(firstTimestamp.size(), 18u);
  takeLog();

  storeItem(*notes, 0, textColumn, "two");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(takeLog(), "UPDATE notes SET text = 'two' WHERE id = 1  AND tsequal(timestamp, " + firstTimestamp + ") \n");
  EXPECT_NE(cells()[timestampColumn].text(), firstTimestamp);

  // An owner that knows how to go on after a conflict need not know how timestamps are compared.
  ASSERT_TRUE(database.run("update notes set text = 'others'"));
  Param errorCode = 0;
  reply = [&](int code, NotificationArgs arguments) {
    if (code == VNN_DATABASEERROR) errorCode = std::get<Param>(arguments[0]);
    return 0;
  };
  for (const bool isDeleted : {false, true}) {
    isDeleted ? removeRow(*notes, 0) : storeItem(*notes, 0, textColumn, "three");
    errorCode = 0;
    EXPECT_EQ(updateDatabase(*notes), VNE_FAILED);
    EXPECT_EQ(errorCode, VNE_ROWCHANGED);
  }
}

TEST_F(Update, ComparesTheTimestampOfTheLastFinalChange) {
  enum { textColumn = 2 };
  runAndCommit("create table notes (id int not null primary key, text varchar(20) null, timestamp) insert notes (id) values (1)");
  const auto notes = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") column=(type=timestamp name=stamp dbname=\"timestamp\") "
      "retrieve=\"SELECT id, text, timestamp FROM notes\" update=\"notes\" updatewhere=1)");
  ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 1) << log;
  const auto update = [&](const char* text) {
    storeItem(*notes, 0, textColumn, text);
    return updateDatabase(*notes, {.resetsFlags = false});
  };

  // The transaction goes on, as it does if the application saves once more before it commits.
  EXPECT_EQ(update("one"), VN_OK) << log;
  ASSERT_TRUE(database.run("save tran first"));
  EXPECT_EQ(update("undone"), VN_OK) << log;
  ASSERT_TRUE(database.run("rollback tran first"));
  EXPECT_EQ(update("two"), VN_OK) << log;

  // After a rollback, the same update works again, also if the row was reselected meanwhile.
  EXPECT_EQ(reselectRow(*notes, 0), VN_DONE) << log;
  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(update("three"), VN_OK) << log;
  ASSERT_TRUE(database.commit());
  acceptCommittedUpdate(*notes);

  // The change of another user gets the timestamp that the rollback has set free.
  EXPECT_EQ(update("four"), VN_OK) << log;
  ASSERT_TRUE(database.rollback());
  runAndCommit("update notes set text = 'others'");
  EXPECT_EQ(update("five"), VNE_FAILED);
  EXPECT_EQ(query("select text from notes"), "others ");

  // Whoever reselects the row has seen that change, also if the last update has never been accepted.
  EXPECT_EQ(reselectRow(*notes, 0), VN_DONE) << log;
  EXPECT_EQ(update("six"), VN_OK) << log;
  runAndCommit("update notes set text = 'others'");
  EXPECT_EQ(reselectRow(*notes, 0), VN_DONE) << log;
  EXPECT_EQ(update("seven"), VN_OK) << log;
}

TEST_F(Update, NextUpdateKnowsWhatBecameOfTheLastOne) {
  enum { textColumn = 2 };
  const struct {
    const char* before;
    const char* after;
  } cases[] = {
      {"", "commit tran"},
      {"", "commit tran begin tran"},
      {"", "rollback tran"},
      {"", "rollback tran begin tran"},
      {"save tran a", "rollback tran a"},
      {"", "save tran a rollback tran a commit tran"},
      {"save tran a save tran b", "rollback tran a save tran b commit tran"},
  };

  for (const bool hasTimestamp : {false, true}) {
    const std::string name = hasTimestamp ? "stamped" : "plain";
    runAndCommit("create table " + name + " (id int not null primary key, text varchar(9) null" + (hasTimestamp ? ", timestamp)" : ")"));
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
        "column=(type=char(9) update=yes name=text dbname=\"text\") " +
        std::string(hasTimestamp ? "column=(type=timestamp name=stamp dbname=\"timestamp\") " : "") + "retrieve=\"SELECT * FROM " + name +
        "\" update=\"" + name + "\" updatewhere=1)");

    for (const auto& [before, after] : cases) {
      SCOPED_TRACE(name + ": " + before + ", update, " + after);
      runAndCommit("delete " + name + " insert " + name + " (id, text) values (1, 'a') insert " + name + " (id, text) values (2, 'b')");
      ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 2) << log;

      ASSERT_TRUE(database.run(before)) << database.message();
      storeItem(*notes, 0, textColumn, "A");
      removeRow(*notes, 1);
      storeItem(*notes, insertRow(*notes, atEnd), idColumn, 3.0);
      ASSERT_EQ(updateDatabase(*notes, {.resetsFlags = false}), VN_OK) << log;
      ASSERT_TRUE(database.run(after)) << database.message();

      storeItem(*notes, 0, textColumn, "AA");
      storeItem(*notes, 1, textColumn, "C");
      EXPECT_EQ(updateDatabase(*notes), VN_OK) << log;
      EXPECT_EQ(query("select id, text from " + name + " order by id"), "1 AA 3 C ");
      ASSERT_TRUE(database.commit());
    }
  }
}

TEST_F(Update, SavesTheSameChangesInSeveralTables) {
  runAndCommit("create table payroll (id int, name varchar(20) null, sal float null) insert payroll select id, name, sal from emp");
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Anna");
  removeRow(*vantile, 1);
  for (const char* const table : {"emp", "payroll"}) {
    vantile->table->updateTable = table;
    EXPECT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
    ASSERT_TRUE(database.commit());
    EXPECT_EQ(query("select name from " + std::string(table) + " where id < 4 order by id"), "Anna Cid ");
  }
}

TEST_F(Update, ADecimalColumnHoldsNumbersOfAnySize) {
  enum { amountColumn = 2, noteColumn };
  runAndCommit(
      "create table sums (id int not null primary key, amount float null, note varchar(9) null) insert sums values (1, 2e18, 'a')");
  const std::string definition =
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
      "column=(type=decimal(2) update=yes name=amount dbname=\"amount\") column=(type=char(9) update=yes name=note dbname=\"note\") "
      "retrieve=\"SELECT id, amount, note FROM sums\" update=\"sums\" updatewhere=1)";
  const auto sums = makeConnectedVantile(definition);
  ASSERT_EQ(retrievalOf(*sums).start({}, /*yields=*/false), 1) << log;
  EXPECT_EQ(rawText(viewOf(*sums).cells(0)[amountColumn], VnValueType::decimal), "2E+18");

  storeItem(*sums, 0, noteColumn, "b");
  EXPECT_EQ(updateDatabase(*sums), VN_OK) << log;
  EXPECT_EQ(query("select note from sums where amount = 2e18"), "b ");

  // It can stand in the definition's own rows, too.
  EXPECT_EQ(viewOf(*makeVantile(definition + " data(1, 3e18, \"c\")")).cells(0)[amountColumn].number(), 3e18);
}

TEST_F(Update, ReadsBackADecimalIdentityThatCountsDown) {
  runAndCommit("create table queue (id numeric(9, 0) identity(9, -1), text varchar(20)) insert queue values ('first')");
  const auto queue = makeConnectedVantile(
      "release 8; table(column=(type=decimal(0) key=yes identity=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") retrieve=\"SELECT id, text FROM queue\" update=\"queue\" "
      "updatewhere=0)");

  storeItem(*queue, insertRow(*queue, atEnd), 2, "second");
  ASSERT_EQ(updateDatabase(*queue), VN_OK) << log;
  storeItem(*queue, 0, 2, "changed");
  ASSERT_EQ(updateDatabase(*queue), VN_OK) << log;
  EXPECT_EQ(query("select text from queue order by id"), "changed first ");
}

}  // namespace
}  // namespace vn
