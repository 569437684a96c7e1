#include "vantile/rows/database/update.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/database/driver.h"
#include "hostapi/formats/datetime.h"
#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/rows/database/lostletters.h"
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

// A column can have a date and a time of which the Vantile reads only one.
TEST_F(Update, SavesARowWhoseTextHasLettersOfAnotherCodePage) {
  constexpr int centralEuropean = 1250;
  runAndCommit("update emp set name = 'Mu\xF1oz?' where id = 1 update emp set name = 'Mulder' where id = 2");
  {
    const platform::ScopedCodePage page(centralEuropean);
    retrieveAll();
    EXPECT_EQ(viewOf(*vantile).cells(0)[nameColumn].text(), "Mu?oz?");
    storeItem(*vantile, 0, salaryColumn, 101.0);
    EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
    runAndCommit("update emp set name = 'Muxoz?' where id = 1");
    storeItem(*vantile, 0, salaryColumn, 102.0);
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED) << "Another user has changed the name.";
  }
  EXPECT_EQ(query("select name, sal from emp where id < 3 order by id"), "Muxoz? 101 Mulder 250 ");
}

TEST_F(Update, PatternsOfLongTextsAreShortEnoughForTheServer) {
  constexpr std::size_t longestPattern = 4000;
  std::string text;
  while (text.size() < 7000) text += "%ab ";
  const std::string stored = "replicate('%ab ', " + std::to_string(text.size() / 4) + ") + ";
  text += "[_]? end";
  const auto isFound = [&](const std::string& end) {
    const std::string condition = lookalikeCondition("(" + stored + "'" + end + "')", text, /*hasUnicode=*/false);
    for (std::size_t begin = condition.find('\''), stop = 0; begin != std::string::npos; begin = condition.find('\'', stop + 1)) {
      stop = condition.find('\'', begin + 1);
      EXPECT_LE(stop - begin - 1, longestPattern);
    }
    return query("select count(*) from emp where id = 1 and " + condition);
  };
  EXPECT_EQ(isFound("[_]? end"), "1 ");
  EXPECT_EQ(isFound("[_]x end"), "0 ");
  EXPECT_EQ(isFound("[_]? ends"), "0 ");
  EXPECT_EQ(isFound("[_]? en"), "0 ");
}

TEST_F(Update, ComparesTheReadPartOfADateTime) {
  runAndCommit(
      "create table shifts (id int not null primary key, day datetime null, start datetime null) "
      "insert shifts values (1, '2024-05-06 08:30:15.5', '2024-05-06 08:30:15.5') insert shifts values (2, '2024-05-06', '08:30')");
  const auto shifts = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"shifts.id\") "
      "column=(type=date update=yes name=day dbname=\"shifts.day\") column=(type=time update=yes name=start dbname=\"shifts.start\") "
      "retrieve=\"SELECT id, day, start FROM shifts ORDER BY id\" update=\"shifts\" updatewhere=1 updatekeyinplace=yes)");
  for (const double newId : {7.0, 8.0}) {
    ASSERT_EQ(retrievalOf(*shifts).start({}, /*yields=*/false), 2) << log;
    storeItem(*shifts, 0, idColumn, newId);
    EXPECT_EQ(updateDatabase(*shifts), VN_OK) << log;
  }
  EXPECT_EQ(query("select id from shifts order by id"), "7 8 ");

  // Somebody else changes the time, first only by a fraction of a second.
  for (const char* const time : {"08:30:15.6", "08:31"}) {
    ASSERT_EQ(retrievalOf(*shifts).start({}, /*yields=*/false), 2) << log;
    runAndCommit("update shifts set start = '2024-05-06 " + std::string(time) + "' where id = 7");
    storeItem(*shifts, 0, idColumn, 1.0);
    EXPECT_EQ(updateDatabase(*shifts), VNE_FAILED) << time;
  }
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
  Transaction autoCommitting({.dbms = "MSS", .database = "shop", .dbParm = "secure=1", .autoCommit = true});
  ASSERT_TRUE(autoCommitting.connect());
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
  for (Transaction* const connection : {&database, &autoCommitting}) {
    for (const auto& [keyOptions, updateWhere, row] : cases) {
      const auto stays = makeConnectedVantile("release 8; table(column=(type=long update=yes " + std::string(keyOptions) +
                                              " name=guest dbname=\"guest\") column=(type=long update=yes name=room dbname=\"room\") "
                                              "column=(type=long update=yes name=days dbname=\"days\") "
                                              "retrieve=\"SELECT * FROM stays\" update=\"stays\" updatewhere=" +
                                              updateWhere + ")");
      connectionOf(*stays).ownerTransaction = connection;
      for (const bool deletes : {false, true}) {
        SCOPED_TRACE(std::string(keyOptions) + " row " + std::to_string(row) + (deletes ? ", deleted" : ", changed"));
        ASSERT_EQ(retrievalOf(*stays).start({}, /*yields=*/false), 6) << log;
        deletes ? removeRow(*stays, row) : storeItem(*stays, row, 3, 30.0);
        takeLog();
        EXPECT_EQ(updateDatabase(*stays), VNE_FAILED);
        EXPECT_NE(log.find("Key is not unique."), std::string::npos) << log;
        ASSERT_TRUE(connection->commit());
        EXPECT_EQ(query(select), before);
        ASSERT_TRUE(database.commit());
        if (!deletes) {
          EXPECT_EQ(reselectRow(*stays, row), VNE_FAILED) << "It could show another row.";
        }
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

// The server takes the old and the new text for equal, so the DELETE would find the row, and the INSERT would bring back the old one.
TEST_F(Update, AChangedKeyKeepsCorrectedCapitalsAndBlanks) {
  runAndCommit("create table guests (id int not null primary key, name varchar(9) null, town char(6) null)");
  const auto guests = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
      "column=(type=char(9) update=yes name=name dbname=\"name\") column=(type=char(6) update=yes name=town dbname=\"town\") "
      "retrieve=\"SELECT id, name, town FROM guests ORDER BY id\" update=\"guests\" updatekeyinplace=no updatewhere=1)");
  const struct {
    const char* theirChange;
    const char* saved;
    bool isInsertedAgain;
  } cases[] = {
      {"update guests set name = 'Meier' where id = 1", "3 Meier Graz 4 ott Wien ", false},
      {"update guests set name = 'meier ' where id = 1", "3 meier  Graz 4 ott Wien ", false},
      {"update guests set town = 'GRAZ' where id = 1", "3 meier GRAZ 4 ott Wien ", false},
      {"update guests set name = 'meier' where id = 1", "3 meier Graz 4 ott Wien ", true},
  };
  for (const auto& [theirChange, saved, isInsertedAgain] : cases) {
    SCOPED_TRACE(theirChange);
    runAndCommit("delete guests insert guests values (1, 'meier', 'Graz') insert guests values (2, 'ott', 'Wien')");
    ASSERT_EQ(retrievalOf(*guests).start({}, /*yields=*/false), 2) << log;
    for (const long row : {0, 1}) storeItem(*guests, row, idColumn, row + 3.0);
    runAndCommit(theirChange);
    takeLog();
    EXPECT_EQ(updateDatabase(*guests), VN_OK) << log;
    EXPECT_EQ(log.find("DELETE FROM guests WHERE id = 1") != log.npos, isInsertedAgain) << log;
    EXPECT_NE(log.find("DELETE FROM guests WHERE id = 2"), log.npos) << log;
    EXPECT_EQ(query("select * from guests order by id"), saved);
  }
}

// What the server makes of a value is shown, and the next update finds the row by it.
TEST_F(Update, ReadsASavedRowAgain) {
  enum { priceColumn = 2, ratioColumn, dayColumn, codeColumn };
  runAndCommit(
      "create table goods (id int not null primary key, price decimal(9, 2) null, ratio float null, day smalldatetime null, "
      "code varchar(9) default 'none' null)");
  Transaction comparing({.dbms = "MSS", .database = "shop", .dbParm = "secure=1,DateTimeAllowed=Yes"});
  ASSERT_TRUE(comparing.connect());
  const auto goods = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"goods.id\") "
      "column=(type=decimal(4) update=yes name=price dbname=\"goods.price\") "
      "column=(type=number update=yes name=ratio dbname=\"goods.ratio\") "
      "column=(type=datetime update=yes name=day dbname=\"goods.day\") column=(type=char(9) name=code dbname=\"goods.code\") "
      "retrieve=\"SELECT * FROM goods\" update=\"goods\" updatewhere=1)");
  connectionOf(*goods).ownerTransaction = &comparing;
  storeItem(*goods, insertRow(*goods, atEnd), idColumn, 1.0);
  storeItem(*goods, 0, priceColumn, vm::Decimal{10051, 4});
  storeItem(*goods, 0, ratioColumn, 632 / 7.0);
  storeItem(*goods, 0, dayColumn, *vm::makeDateTime(2026, 12, 31, 8, 30, 12, 345000));
  ASSERT_EQ(updateDatabase(*goods), VN_OK) << log;
  const auto shown = [&](int column, VnValueType type) { return rawText(viewOf(*goods).cells(0)[column], type); };
  EXPECT_EQ(shown(priceColumn, VnValueType::decimal), "1.01");
  EXPECT_EQ(shown(codeColumn, VnValueType::character), "none");

  for (const double price : {2.0, 3.0}) {
    storeItem(*goods, 0, priceColumn, price);
    EXPECT_EQ(updateDatabase(*goods), VN_OK) << log;
  }
  ASSERT_TRUE(comparing.commit());
  runAndCommit("update goods set ratio = ratio / 3, day = '2027-01-01'");
  storeItem(*goods, 0, priceColumn, 4.0);
  EXPECT_EQ(updateDatabase(*goods), VNE_FAILED) << "Somebody else has changed the row.";
  ASSERT_TRUE(comparing.rollback());
  ASSERT_EQ(reselectRow(*goods, 0), VN_DONE) << log;
  storeItem(*goods, 0, priceColumn, 4.0);
  EXPECT_EQ(updateDatabase(*goods), VN_OK) << log;
  ASSERT_TRUE(comparing.commit());
}

// A trigger is a statement that follows that of the update.
TEST_F(Update, ShowsLongTextsThatTheServerHasWritten) {
  enum { titleColumn = 2, bodyColumn };
  const struct {
    const char* type;
    const char* properties;
  } keys[] = {
      {"int identity", "type=long identity=yes"},
      {"varchar(36) default '6F9619FF-8B86-D011-B42D-00C04FC964FF'", "type=char(36) update=yes"},
  };
  Transaction limited({.dbms = "MSS", .database = "shop", .dbParm = "secure=1,DBTextLimit=10"});
  ASSERT_TRUE(limited.connect());
  for (const auto& [type, properties] : keys) {
    runAndCommit("if object_id('letters') is not null drop table letters");
    runAndCommit("create table letters (id " + std::string(type) +
                 " primary key, title varchar(9) null, body text default 'Dear customer' null)");
    const auto letters = makeConnectedVantile(
        "release 8; table(column=(" + std::string(properties) +
        " key=yes name=id dbname='id') column=(type=char(9) update=yes name=title dbname='title') "
        "column=(type=char(0) update=yes name=body dbname='body') retrieve='SELECT id, title, body FROM letters' update='letters')");
    ASSERT_EQ(retrievalOf(*letters).start({}, /*yields=*/false), 0) << log;
    const auto save = [&](const std::string& trigger) {
      reply = [&](int code, NotificationArgs arguments) {
        if (isUpdatePreview(code, arguments)) connectionOf(*letters).sql += trigger;
        return 0;
      };
      EXPECT_EQ(updateDatabase(*letters), VN_OK) << log;
      reply = [](int, NotificationArgs) { return 0; };
      const Cell& body = viewOf(*letters).cells(0)[bodyColumn];
      return body.isNull() ? "null" : std::string(body.text());
    };

    storeItem(*letters, insertRow(*letters, atEnd), titleColumn, "offer");
    EXPECT_EQ(save(""), "Dear customer") << type;
    storeItem(*letters, 0, titleColumn, "order");
    EXPECT_EQ(save(" update letters set body = 'Dear Ann'"), "Dear Ann") << type;
    storeItem(*letters, 0, bodyColumn, "Dear Bob");
    EXPECT_EQ(save(" update letters set body = 'Dear Bob, thank you'"), "Dear Bob, thank you") << type;
    storeItem(*letters, 0, titleColumn, "short");
    EXPECT_EQ(save(" update letters set body = 'Dear Bob'"), "Dear Bob") << type;
    storeItem(*letters, 0, titleColumn, "none");
    EXPECT_EQ(save(" update letters set body = null"), "null") << type;
    ASSERT_TRUE(database.commit());

    // What this connection does not fetch whole stays as it was typed.
    connectionOf(*letters).ownerTransaction = &limited;
    storeItem(*letters, 0, bodyColumn, "Dear Cid, thank you");
    EXPECT_EQ(save(""), "Dear Cid, thank you") << type;
    ASSERT_TRUE(limited.commit());
  }
}

TEST_F(Update, FindsANewRowWhoseKeyTheServerHasChosen) {
  runAndCommit("create table notes (id int identity primary key, text varchar(9)) insert notes values ('one')");
  const auto notes = makeConnectedVantile(
      "release 8; table(column=(type=long key=yes name=id dbname=\"id\") column=(type=char(9) update=yes name=text dbname=\"text\") "
      "retrieve=\"SELECT id, text FROM notes\" update=\"notes\" updatewhere=1)");

  // A number that was typed or imported is not that of the row, but perhaps that of another one.
  storeItem(*notes, insertRow(*notes, atEnd), idColumn, 1.0);
  storeItem(*notes, 0, 2, "two");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(viewOf(*notes).cells(0)[idColumn].number(), 2);
  storeItem(*notes, 0, 2, "deux");
  EXPECT_EQ(updateDatabase(*notes), VN_OK) << log;

  // Only its number distinguishes each of these rows from the first one.
  for (const long row : {1, 2}) storeItem(*notes, insertRow(*notes, atEnd), 2, row == 1 ? "one" : "one ");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  storeItem(*notes, 1, 2, "un");
  storeItem(*notes, 2, 2, "uno");
  EXPECT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(query("select id, text from notes order by id"), "1 one 2 deux 3 un 4 uno ");

  // Another user's row arrives together with this one.
  reply = [&](int code, NotificationArgs arguments) {
    if (isUpdatePreview(code, arguments)) connectionOf(*notes).sql += " insert notes values ('one')";
    return 0;
  };
  storeItem(*notes, insertRow(*notes, atEnd), 2, "one");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  reply = [](int, NotificationArgs) { return 0; };
  storeItem(*notes, 3, 2, "eins");
  EXPECT_EQ(updateDatabase(*notes), VNE_FAILED);
  EXPECT_NE(log.find("identity=yes"), std::string::npos) << log;
  EXPECT_EQ(query("select count(*) from notes where text = 'one'"), "3 ");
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

TEST_F(Update, ShowsNoKeyThatTheDatabaseHasReplaced) {
  storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 8.0);
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_SQLPREVIEW) connectionOf(*vantile).sql = "INSERT INTO emp ( id ) VALUES ( 80 )";
    return 0;
  };
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_TRUE(viewOf(*vantile).cells(0)[idColumn].isNull());
}

TEST_F(Update, NewRowNeverGetsTheNumberOfAnotherOneFromAStatementOfTheOwner) {
  const std::string insertion = "INSERT INTO notes ( text ) VALUES ( 'new' )";
  const std::string logEntry = " insert history values ('a note')";
  struct Case {
    std::string statement;
    double number;
  };
  constexpr double unknown = 0;
  const Case cases[] = {
      {insertion + logEntry, 4},
      {"if 1 = 2 " + insertion, unknown},
      {"exec add_note 'new'", 4},
      {"insert notes values ('changed by the owner')", 4},
      {"insert history values ('a note')", unknown},
      {"insert notes values ('changed by the owner')" + logEntry, unknown},
      {"set identity_insert notes on insert notes (id, text) values (2, 'new') set identity_insert notes off", 2},
      {insertion + " insert notes values ('a copy')", 4},
      {insertion + " " + insertion, unknown},
      {"if 1 = 1 insert notes values ('of another user')", unknown},
  };
  for (const auto& [statement, number] : cases) {
    SCOPED_TRACE(statement);
    runAndCommit("create table notes (id int identity primary key, text varchar(30))");
    runAndCommit("create table history (number int identity, text varchar(9))");
    runAndCommit("create procedure add_note @text varchar(30) as insert notes values (@text) insert history values ('a note')");
    runAndCommit("insert notes values ('one') insert notes values ('two') insert notes values ('new') delete notes where id = 2");
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") "
        "column=(type=char(30) update=yes name=text dbname=\"text\") update=\"notes\")");
    storeItem(*notes, insertRow(*notes, atEnd), 2, "new");
    reply = [&](int code, NotificationArgs) {
      if (code == VNN_SQLPREVIEW) connectionOf(*notes).sql = statement;
      return 0;
    };
    ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
    reply = [](int, NotificationArgs) { return 0; };

    const Cell& id = viewOf(*notes).cells(0)[1];
    EXPECT_EQ(id.isNull() ? unknown : id.number(), number);
    storeItem(*notes, 0, 2, "edited");
    EXPECT_EQ(updateDatabase(*notes), number == unknown ? VNE_FAILED : VN_OK) << log;
    EXPECT_EQ(query("select id, text from notes where id in (1, 3)"), "1 one 3 new ");
    runAndCommit("drop procedure add_note drop table notes drop table history");
  }
}

TEST_F(Update, NewRowNeverGetsTheTypedKeyThatAnotherOneHas) {
  struct Case {
    const char* statement;
    double typedKey;
    bool isKeyKnown;
  };
  const Case cases[] = {
      {"insert notes select max(id) + 1, 'new' from notes", 3, false},
      {"if not exists (select * from notes where id = 3) insert notes values (3, 'new')", 3, false},
      {"insert notes values (4, 'new')", 3, false},
      {"insert notes values (2, 'changed by the owner')", 2, true},
      {"if not exists (select * from notes where id = 2) insert notes values (2, 'new')", 2, true},
      {"insert notes values (2, 'new') insert notes values (4, 'new')", 2, true},
  };
  for (const auto& [statement, typedKey, isKeyKnown] : cases) {
    SCOPED_TRACE(statement);
    runAndCommit(
        "create table notes (id int primary key, text varchar(30), number int identity) insert notes values (1, 'one') insert notes values "
        "(3, 'new')");
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes update=yes name=id dbname=\"id\") "
        "column=(type=char(30) update=yes name=text dbname=\"text\") "
        "column=(type=long identity=yes name=number dbname=\"number\") update=\"notes\")");
    storeItem(*notes, insertRow(*notes, atEnd), 1, typedKey);
    storeItem(*notes, 0, 2, "new");
    reply = [&](int code, NotificationArgs) {
      if (code == VNN_SQLPREVIEW) connectionOf(*notes).sql = statement;
      return 0;
    };
    ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
    reply = [](int, NotificationArgs) { return 0; };

    const Cell* const cells = viewOf(*notes).cells(0);
    EXPECT_EQ(cells[1].isNull(), !isKeyKnown);
    EXPECT_EQ(cells[3].isNull() ? 0 : cells[3].number(), isKeyKnown ? 3 : 0);
    storeItem(*notes, 0, 2, "edited");
    EXPECT_EQ(updateDatabase(*notes), isKeyKnown ? VN_OK : VNE_FAILED) << log;
    EXPECT_EQ(query("select id, text from notes where id < 4"), isKeyKnown ? "1 one 2 edited 3 new " : "1 one 3 new ");
    runAndCommit("drop table notes");
  }
}

// Until then, a copy has the number of another row, and after a rollback a new row has one that may belong to another user's row by now.
TEST_F(Update, RowThatTheOwnerHasInsertedItselfHasOnlyTheNumberThatTheOwnerHasStored) {
  enum Origin { typed, copied, rolledBack, overtaken };
  const struct {
    Origin origin;
    const char* otherRows;
    double number;
  } cases[] = {{typed, "1 one ", 2}, {copied, "1 one ", 2}, {rolledBack, "1 one ", 2}, {overtaken, "1 one 2 new ", 3}};
  for (const auto& [origin, otherRows, number] : cases) {
    for (const bool storesNumber : {false, true}) {
      for (const bool storesText : {false, true}) {
        SCOPED_TRACE(testing::Message() << "row " << origin << ", stores number " << storesNumber << ", stores text " << storesText);
        runAndCommit("create table notes (id int identity primary key, text varchar(30)) insert notes values ('one')");
        const auto notes = makeConnectedVantile(
            "release 8; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") "
            "column=(type=char(30) update=yes name=text dbname=\"text\") update=\"notes\")");
        storeItem(*notes, insertRow(*notes, atEnd), 2, "new");
        if (origin == copied) storeItem(*notes, 0, 1, 1.0);
        if (origin >= rolledBack) {
          ASSERT_EQ(updateDatabase(*notes, {.resetsFlags = false}), VN_OK) << log;
          ASSERT_TRUE(database.rollback());
          EXPECT_EQ(viewOf(*notes).cells(0)[1].number(), 2);
        }
        if (origin == overtaken) runAndCommit("insert notes values ('new')");

        reply = [&](int code, NotificationArgs) {
          if (code != VNN_SQLPREVIEW) return 0;
          EXPECT_TRUE(database.run(storesText ? "insert notes values ('NEW')" : "insert notes values ('new')"));
          if (storesNumber) storeItem(*notes, 0, 1, number);
          if (storesText) storeItem(*notes, 0, 2, "NEW");
          return int(VNR_SQL_SKIP);
        };
        ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
        reply = [](int, NotificationArgs) { return 0; };
        const Rows& rows = *viewOf(*notes).rows;
        EXPECT_EQ(rows.status(rows.row(0)), VNST_NOTMODIFIED);
        EXPECT_EQ(rows.row(0).cells()[1].isNull() ? 0 : rows.row(0).cells()[1].number(), storesNumber ? number : 0);

        storeItem(*notes, 0, 2, "edited");
        EXPECT_EQ(updateDatabase(*notes), storesNumber ? VN_OK : VNE_FAILED) << log;
        const std::string ownRow = storesNumber ? "edited " : storesText ? "NEW " : "new ";
        EXPECT_EQ(query("select id, text from notes order by id"), otherRows + std::to_string(int(number)) + " " + ownRow);
        runAndCommit("drop table notes");
      }
    }
  }
}

TEST_F(Update, RowHasTheKeyAndTheValuesThatTheOwnerHasWrittenAndStored) {
  struct Case {
    bool isNewRow;
    std::string statement;

    // The owner stores a key and a name that its statement does not write, for the next update.
    bool isForNextUpdate = false;
  };
  const Case cases[] = {
      {true, "INSERT INTO emp ( id, name, sal ) VALUES ( 9, 'Own', 120 )"},
      {true, "insert emp (id, name, sal) select 9, 'Own', 120"},
      {true, "insert emp (id, name, sal) values (9, 'Own', 120) insert emp (id, name, sal) values (10, 'Own', 120)"},
      {false, "update emp set id = 9, name = 'Own' where id = 6"},
      {true, "insert emp (id, name, sal) values (8, 'New', 120)", true},
      {false, "update emp set id = 8, name = 'New' where id = 6", true},
  };
  vantile->table->updateKeyInPlace = true;
  for (const int answer : {VNR_SQL_SEND, VNR_SQL_SKIP}) {
    for (const auto& [isNewRow, statement, isForNextUpdate] : cases) {
      if (isForNextUpdate && answer == VNR_SQL_SKIP) continue;
      SCOPED_TRACE(testing::Message() << statement << ", answer " << answer);
      runAndCommit("delete emp where id > 5 insert emp values (6, 'Fin', 'B', 120, 5)");
      retrieveAll();
      const long row = isNewRow ? insertRow(*vantile, atEnd) : 5;
      if (isNewRow) storeItem(*vantile, row, salaryColumn, 120.0);
      storeItem(*vantile, row, idColumn, 8.0);
      storeItem(*vantile, row, nameColumn, "New");
      reply = [&](int code, NotificationArgs) {
        if (code != VNN_SQLPREVIEW) return 0;
        EXPECT_TRUE(answer != VNR_SQL_SKIP || database.run(statement));
        connectionOf(*vantile).sql = statement;
        storeItem(*vantile, row, idColumn, 9.0);
        storeItem(*vantile, row, nameColumn, "Own");
        return answer;
      };
      ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
      reply = [](int, NotificationArgs) { return 0; };
      const Rows& rows = *viewOf(*vantile).rows;
      EXPECT_EQ(rows.status(rows.row(row)), isForNextUpdate ? VNST_MODIFIED : VNST_NOTMODIFIED);

      takeLog();
      storeItem(*vantile, row, salaryColumn, 5.0);
      EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
      EXPECT_EQ(takeLog(), isForNextUpdate ? "UPDATE emp SET id = 9, name = 'Own', sal = 5 WHERE id = 8 AND name = 'New' AND sal = 120 \n"
                                           : "UPDATE emp SET sal = 5 WHERE id = 9 AND name = 'Own' AND sal = 120 \n");
      EXPECT_EQ(query("select id, name from emp where sal = 5"), "9 Own ");
    }
  }
}

TEST_F(Update, RowNeverGetsTheTypedKeyThatTheOwnerHasReplacedInAnUpdate) {
  const struct {
    const char* statement;
    double typedKey;
    bool isTypedKeyStored;
  } cases[] = {
      {"update emp set id = 9 where id = 6", 1, false},
      {"update emp set id = 9 where id = 6", 8, false},
      {"update emp set id = 8, dept = 'C' where id = 6", 8, true},
      {"update emp set id = 7 - id where id in (1, 6)", 1, true},
  };
  vantile->table->updateKeyInPlace = true;
  vantile->table->updateWhere = 0;
  for (const auto& [statement, typedKey, isTypedKeyStored] : cases) {
    SCOPED_TRACE(testing::Message() << statement << ", typed " << typedKey);
    runAndCommit("delete emp where id in (1, 6, 8, 9) insert emp values (1, 'Ann', 'A', 100, 3) insert emp values (6, 'Fin', 'B', 120, 5)");
    retrieveAll();
    storeItem(*vantile, 5, idColumn, typedKey);
    reply = [&](int code, NotificationArgs) {
      if (code == VNN_SQLPREVIEW) connectionOf(*vantile).sql = statement;
      return 0;
    };
    ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
    reply = [](int, NotificationArgs) { return 0; };
    EXPECT_EQ(viewOf(*vantile).cells(5)[idColumn].isNull(), !isTypedKeyStored);
    EXPECT_EQ(viewOf(*vantile).cells(5)[nameColumn].text(), "Fin");

    // The typed key may belong to another row later.
    if (!isTypedKeyStored && typedKey == 8) runAndCommit("insert emp (id, name) values (8, 'Gus')");
    storeItem(*vantile, 5, nameColumn, "edited");
    takeLog();
    EXPECT_EQ(updateDatabase(*vantile), isTypedKeyStored ? VN_OK : VNE_FAILED) << log;
    EXPECT_EQ(log.find("was not found again") != std::string::npos, !isTypedKeyStored) << log;
    EXPECT_EQ(query("select id from emp where name = 'edited'"), isTypedKeyStored ? std::to_string(int(typedKey)) + " " : "");
  }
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
          EXPECT_TRUE(log.starts_with("error: The row is in the database, but was not found again")) << log;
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

TEST_F(Update, ANewRowWithoutAKeyIsFoundAgain) {
  runAndCommit("create table boats (id int null, name varchar(9), metres int default 3) insert boats values (1, 'Anna', 10)");
  const auto boats = makeConnectedVantile(
      "release 8; table(column=(type=long key=yes update=yes name=id dbname=\"id\") "
      "column=(type=char(9) update=yes name=name dbname=\"name\") column=(type=long update=yes name=metres dbname=\"metres\") "
      "update=\"boats\" updatewhere=1)");
  insertRow(*boats, atEnd);
  for (const char* const name : {"Bert", "Berta"}) {
    storeItem(*boats, 0, 2, name);
    ASSERT_EQ(updateDatabase(*boats), VN_OK) << log;
  }
  EXPECT_EQ(query("select id, name, metres from boats order by id"), "null Berta 3 1 Anna 10 ");
}

// The database rounds the length and changes the timestamp, which the next update has to know.
TEST_F(Update, ARetrievedRowWithoutAKeyIsReadAgain) {
  for (const bool hasTimestamp : {false, true}) {
    SCOPED_TRACE(hasTimestamp);
    runAndCommit("create table boats (id int null, name varchar(9), metres decimal(9, 1), stamp timestamp)");
    runAndCommit("insert boats (id, name, metres) values (null, 'Bert', 1) insert boats (id, name, metres) values (1, 'Anna', 1)");
    const std::string stamp = hasTimestamp ? "column=(type=timestamp name=stamp dbname=\"stamp\") " : "";
    const auto boats = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes update=yes name=id dbname=\"id\") "
        "column=(type=char(9) update=yes name=name dbname=\"name\") column=(type=number update=yes name=metres dbname=\"metres\") " +
        stamp + "retrieve=\"SELECT id, name, metres" + (hasTimestamp ? ", stamp" : "") +
        " FROM boats ORDER BY id\" update=\"boats\" updatewhere=1)");
    ASSERT_EQ(retrievalOf(*boats).start({}, /*yields=*/false), 2) << log;
    for (const double metres : {12.34, 5.0}) {
      storeItem(*boats, 0, 3, metres);
      ASSERT_EQ(updateDatabase(*boats), VN_OK) << log;
    }
    EXPECT_EQ(query("select id, name, metres from boats order by id"), "null Bert 5 1 Anna 1 ");
    runAndCommit("drop table boats");
  }
}

TEST_F(Update, ReselectAlsoReadsColumnsThatAreOnlyDisplayed) {
  runAndCommit("create table fees (id int primary key, fee int, due int, note text) insert fees values (1, 25, 50, 'a pupil')");
  const auto fees = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"fees.id\") "
      "column=(type=long update=yes name=fee dbname=\"fees.fee\") column=(type=long name=due dbname=\"fees.due\") "
      "column=(type=char(0) name=note dbname=\"fees.note\") retrieve=\"SELECT id, fee, due, note FROM fees\" update=\"fees\" "
      "updatewhere=1)");
  ASSERT_EQ(retrievalOf(*fees).start({}, /*yields=*/false), 1) << log;
  runAndCommit("update fees set fee = 99, due = 198, note = 'a'");
  ASSERT_EQ(reselectRow(*fees, 0), VN_DONE) << log;
  EXPECT_EQ(viewOf(*fees).cells(0)[2].number(), 99);
  EXPECT_EQ(viewOf(*fees).cells(0)[3].number(), 198);
  EXPECT_EQ(viewOf(*fees).cells(0)[4].text(), "a");
  EXPECT_EQ(unsavedColumns(*fees), std::vector<std::string>());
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
  vantile->table->columns[salaryColumn - 1].dropped = false;

  // Afterwards the row shows what the database has.
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(viewOf(*vantile).cells(0)[nameColumn].text(), "Ann");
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

// A copy has the key of another row, whose values it would get.
TEST_F(Update, ReselectRefusesACopyThatIsNotSaved) {
  retrieveAll();
  storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 1.0);
  storeItem(*vantile, 6, nameColumn, "Copy");
  EXPECT_EQ(reselectRow(*vantile, 6), VNE_FAILED);
  EXPECT_EQ(viewOf(*vantile).cells(6)[nameColumn].text(), "Copy");
  EXPECT_EQ(viewOf(*vantile).rows->status(viewOf(*vantile).rows->row(6)), VNST_NEWMODIFIED);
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

TEST_F(Update, FailureLeavesNothingInATransactionBegunWithSql) {
  Transaction::Settings automatic = settings;
  automatic.autoCommit = true;
  Transaction lent(automatic);
  ASSERT_TRUE(lent.connect() && lent.run("begin tran update emp set sal = 11 where id = 1")) << lent.message();
  connectionOf(*vantile).ownerTransaction = &lent;
  retrieveAll();
  for (const double id : {7.0, 1.0}) storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, id);
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_TRUE(lent.run("commit tran"));
  EXPECT_EQ(query("select id, sal from emp where id = 1 or id > 6"), "1 11 ");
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
  EXPECT_EQ(reselectRow(*vantile, 1), VN_DONE) << log;
  EXPECT_EQ(listener->takeLog(), "accepted ") << "Each value is the same as before.";

  for (int column = 1; column <= 3; column++) storeItem(*vantile, 1, column, DbValue());
  listener->takeLog();
  listener->reaction = [&] { removeRow(*vantile, 0); };
  EXPECT_EQ(reselectRow(*vantile, 1), VN_DONE) << log;
  EXPECT_EQ(listener->takeLog(), "accepted changed 1,1 removed 0 changed 0,2 changed 0,3 ");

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

TEST_F(Update, RowThatTheOwnerHasSavedItselfHasItsNewTimestamp) {
  const struct {
    bool isNewRow;
    const char* statement;
    bool isNoticed;
  } cases[] = {
      {true, "insert notes (text) values ('new')", false},
      {false, "update notes set text = 'new' where id = 1", false},
      {false, "update notes set fee = 99 where id = 1 update notes set text = 'new' where id = 1",
       true},  // The fee is that of somebody else.
  };
  for (const auto& [isNewRow, statement, isNoticed] : cases) {
    SCOPED_TRACE(statement);
    runAndCommit(
        "create table notes (id int identity, text varchar(9) null, fee int default 5, timestamp) insert notes (text) values ('old')");
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") "
        "column=(type=char(9) update=yes name=text dbname=\"text\") column=(type=long update=yes name=fee dbname=\"fee\") "
        "column=(type=timestamp name=stamp dbname=\"timestamp\") "
        "retrieve=\"SELECT id, text, fee, timestamp FROM notes\" update=\"notes\")");
    ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 1) << log;
    const long row = isNewRow ? insertRow(*notes, atEnd) : 0;
    storeItem(*notes, row, 2, "new");
    reply = [&](int code, NotificationArgs) {
      if (code != VNN_SQLPREVIEW) return 0;
      EXPECT_TRUE(database.run(statement));
      if (isNewRow) storeItem(*notes, row, 1, 2.0);
      return int(VNR_SQL_SKIP);
    };
    ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
    reply = [](int, NotificationArgs) { return 0; };

    storeItem(*notes, row, 2, "edited");
    EXPECT_EQ(updateDatabase(*notes), isNoticed ? VNE_FAILED : VN_OK) << log;
    runAndCommit("drop table notes");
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
  Transaction autoCommitting({.dbms = "MSS", .database = "shop", .dbParm = "secure=1", .autoCommit = true});
  ASSERT_TRUE(autoCommitting.connect());
  const struct {
    Transaction& connection;
    const char* before;
    const char* after;
  } cases[] = {
      {database, "", "commit tran"},
      {database, "", "commit tran begin tran"},
      {database, "", "rollback tran"},
      {database, "", "rollback tran begin tran"},
      {database, "save tran a", "rollback tran a"},
      {database, "", "save tran a rollback tran a commit tran"},
      {database, "save tran a save tran b", "rollback tran a save tran b commit tran"},
      {autoCommitting, "", ""},
      {autoCommitting, "begin tran", "commit tran"},
      {autoCommitting, "begin tran", "rollback tran"},
  };

  for (const bool hasTimestamp : {false, true}) {
    const std::string name = hasTimestamp ? "stamped" : "plain";
    runAndCommit("create table " + name + " (id int not null primary key, text varchar(9) null" + (hasTimestamp ? ", timestamp)" : ")"));
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
        "column=(type=char(9) update=yes name=text dbname=\"text\") " +
        std::string(hasTimestamp ? "column=(type=timestamp name=stamp dbname=\"timestamp\") " : "") + "retrieve=\"SELECT * FROM " + name +
        "\" update=\"" + name + "\" updatewhere=1)");

    for (const auto& [connection, before, after] : cases) {
      SCOPED_TRACE(name + ": " + before + ", update, " + after);
      runAndCommit("delete " + name + " insert " + name + " (id, text) values (1, 'a') insert " + name + " (id, text) values (2, 'b')");
      connectionOf(*notes).ownerTransaction = &connection;
      ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 2) << log;

      ASSERT_TRUE(connection.run(before)) << connection.message();
      storeItem(*notes, 0, textColumn, "A");
      removeRow(*notes, 1);
      storeItem(*notes, insertRow(*notes, atEnd), idColumn, 3.0);
      ASSERT_EQ(updateDatabase(*notes, {.resetsFlags = false}), VN_OK) << log;
      ASSERT_TRUE(connection.run(after)) << connection.message();

      storeItem(*notes, 0, textColumn, "AA");
      storeItem(*notes, 1, textColumn, "C");
      EXPECT_EQ(updateDatabase(*notes), VN_OK) << log;
      ASSERT_TRUE(connection.commit());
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

TEST_F(Update, SavesARowWhoseDateHasATimeInTheDatabase) {
  enum { dayColumn = 2, textColumn };
  runAndCommit(
      "create table visits (id int not null primary key, day datetime null, text varchar(20) null) "
      "insert visits values (1, '1-31-2024 17:45:12', 'old') insert visits values (2, null, 'old')");
  for (const char* const updateWhere : {"1", "2"}) {
    const auto visits = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") "
        "column=(type=date update=yes name=day dbname=\"day\") column=(type=char(20) update=yes name=text dbname=\"text\") "
        "retrieve=\"SELECT id, day, text FROM visits\" update=\"visits\" updatewhere=" +
        std::string(updateWhere) + ")");
    ASSERT_EQ(retrievalOf(*visits).start({}, /*yields=*/false), 2) << log;
    EXPECT_EQ(evaluate(*visits, "if(day between date('2024-01-31') and date('2024-01-31'), 1, 0)"), "1");

    storeItem(*visits, 0, textColumn, "new");
    storeItem(*visits, 1, textColumn, "new");
    EXPECT_EQ(updateDatabase(*visits), VN_OK) << log;

    // Another user's change of the day is still noticed.
    ASSERT_TRUE(database.run("update visits set day = '2-1-2024' where id = 1"));
    storeItem(*visits, 0, dayColumn, DbValue());
    EXPECT_EQ(updateDatabase(*visits), VNE_FAILED);
    ASSERT_TRUE(database.rollback());
  }
}

TEST_F(Update, DayAndHourOfADateTimeCanBeSavedFromTwoColumns) {
  enum { dayColumn = 2, hourColumn };
  const auto moment = [](int day, int hour, int minute = 0) { return *vm::makeDateTime(2026, 12, day, hour, minute); };
  runAndCommit(
      "create table shows (id int not null primary key, starts datetime null) insert shows values (1, '12-28-2026 19:30:15.500') "
      "insert shows values (2, '12-28-2026 19:30') insert shows values (3, '12-28-2026 19:30') insert shows values (4, '12-28-2026 "
      "19:30')");
  for (const std::string updateWhere : {"1", "2"}) {
    const auto shows = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"id\") column=(type=date update=yes name=day "
        "dbname=\"shows.starts\") column=(type=time update=yes name=hour dbname=\"shows.starts\") "
        "retrieve=\"SELECT id, starts, starts FROM shows ORDER BY id\" update=\"shows\" updatewhere=" +
        updateWhere + ")");
    ASSERT_EQ(retrievalOf(*shows).start({}, /*yields=*/false), 4) << log;
    storeItem(*shows, 0, dayColumn, moment(29, 0));
    storeItem(*shows, 1, hourColumn, moment(1, 20, 15));
    storeItem(*shows, 2, dayColumn, moment(30, 0));
    storeItem(*shows, 2, hourColumn, moment(1, 21));
    storeItem(*shows, 3, dayColumn, DbValue());
    storeItem(*shows, 3, hourColumn, DbValue());
    const long newRow = insertRow(*shows, atEnd);
    storeItem(*shows, newRow, idColumn, 5.0);
    storeItem(*shows, newRow, dayColumn, moment(31, 0));
    storeItem(*shows, newRow, hourColumn, moment(1, 18));
    EXPECT_EQ(updateDatabase(*shows), VN_OK) << log;
    EXPECT_EQ(query("select convert(varchar(23), starts, 121) from shows order by id"),
              "2026-12-29 19:30:15.500 2026-12-28 20:15:00.000 2026-12-30 21:00:00.000 null 2026-12-31 18:00:00.000 ");

    // Another user's change of the other part is not overwritten, and no day is invented for a time.
    ASSERT_TRUE(database.run("update shows set starts = '12-28-2026 22:00' where id = 2"));
    storeItem(*shows, 1, dayColumn, moment(27, 0));
    EXPECT_EQ(updateDatabase(*shows), VNE_FAILED) << updateWhere;
    EXPECT_EQ(reselectRow(*shows, 1), VN_DONE) << log;
    storeItem(*shows, 1, dayColumn, DbValue());
    takeLog();
    EXPECT_EQ(updateDatabase(*shows), VNE_FAILED);
    EXPECT_NE(log.find("needs a date"), std::string::npos) << log;
    ASSERT_TRUE(database.rollback());
  }
}

TEST_F(Update, SaysThatTheDefinitionLacksAKey) {
  const struct {
    const char* updateWhere;
    bool deletes;
  } cases[] = {{"0", false}, {"0", true}, {"2", true}};
  for (const auto& [updateWhere, deletes] : cases) {
    const auto names = makeConnectedVantile(
        "release 8; table(column=(type=char(20) update=yes name=name dbname=\"name\") retrieve=\"SELECT name FROM emp\" update=\"emp\" "
        "updatewhere=" +
        std::string(updateWhere) + ")");
    ASSERT_EQ(retrievalOf(*names).start({}, /*yields=*/false), 6) << log;
    deletes ? removeRow(*names, 0) : storeItem(*names, 0, 1, "Anna");
    takeLog();
    EXPECT_EQ(updateDatabase(*names), VNE_FAILED);
    EXPECT_NE(log.find("key=yes"), std::string::npos) << log;
  }
}

TEST_F(Update, FindsARowByItsDayUnlessAnotherHasTheSame) {
  enum { textColumn = 2 };
  runAndCommit(
      "create table visits (day datetime not null primary key, text varchar(20) null) "
      "insert visits values ('1-31-2024 17:45:12', 'a') insert visits values ('2-1-2024', 'b') "
      "insert visits values ('2-2-2024 8:00', 'c') insert visits values ('2-2-2024 9:00', 'd')");
  const auto visits = makeConnectedVantile(
      "release 8; table(column=(type=date update=yes key=yes name=day dbname=\"day\") "
      "column=(type=char(20) update=yes name=text dbname=\"text\") "
      "retrieve=\"SELECT day, text FROM visits ORDER BY text\" update=\"visits\" updatewhere=0)");
  ASSERT_EQ(retrievalOf(*visits).start({}, /*yields=*/false), 4) << log;

  storeItem(*visits, 0, textColumn, "A");
  removeRow(*visits, 1);
  EXPECT_EQ(updateDatabase(*visits), VN_OK) << log;
  ASSERT_TRUE(database.run("update visits set text = 'aa' where text = 'A'"));
  EXPECT_EQ(reselectRow(*visits, 0), VN_DONE) << log;
  EXPECT_EQ(viewOf(*visits).cells(0)[textColumn].text(), "aa");

  storeItem(*visits, 1, textColumn, "C");
  EXPECT_EQ(updateDatabase(*visits), VNE_FAILED);
  EXPECT_EQ(query("select text from visits order by day"), "aa c d ");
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
