// Tests of rows that were new, or whose key nobody knew, when they were stored or passed on. An update must not take another row for them.
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/rows/database/update.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/rows/transfer/changes.h"
#include "vantile/storage/savedrows.h"

namespace vn {
namespace {

void copyThroughFile(VnInstance& from, VnInstance& to) {
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, from, RowState::dropped) && takeRows(storage, to, RowState::dropped));
}

void copyPrimaryRowsThroughFile(VnInstance& from, VnInstance& to) {
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putPrimaryRows(*storage, from) && takeRows(storage, to, RowState::dropped));
}

void copyWithState(VnInstance& from, VnInstance& to) {
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, from, RowState::kept) && takeRows(storage, to, RowState::kept));
}

void copyTwice(VnInstance& from, VnInstance& to) {
  copyThroughFile(from, to);
  copyWithState(to, to);
}

void sendChanges(VnInstance& from, VnInstance& to) {
  std::string blob;
  ASSERT_GT(getChanges(from, blob), 0);
  ASSERT_EQ(setChanges(to, blob), VN_OK);
}

struct UnsavedRows : EmployeeFixture {
  enum Column { idColumn = 1, nameColumn, townColumn };
  static constexpr const char* teamDefinition =
      "release 8; table(column=(type=long key=yes update=yes name=id dbname='id') column=(type=char(20) update=yes name=name "
      "dbname='name') "
      "column=(type=char(20) update=yes name=town dbname='town') retrieve='SELECT id, name, town FROM team' update='team' updatewhere=0)";

  std::unique_ptr<VnInstance> team;

  // Nemo really has no number.
  void makeTeam() {
    runAndCommit("if object_id('team') is not null drop table team");
    runAndCommit("create table team (id int null, name varchar(20), town varchar(20) default 'Bern')");
    runAndCommit("insert team values (1, 'Ann', 'Chur') insert team values (null, 'Nemo', 'Chur')");
    reply = [](int, NotificationArgs) { return 0; };
    team = makeConnectedVantile(teamDefinition);
    ASSERT_EQ(retrievalOf(*team).start({}, /*yields=*/false), 2) << log;
    storeItem(*team, insertRow(*team, atEnd), nameColumn, "Dora");
  }

  // Replaces the INSERT of an update by one that gives the row a number which only the program knows.
  void saveWithHiddenKey() {
    reply = [&](int code, NotificationArgs arguments) {
      if (!isUpdatePreview(code, arguments)) return 0;
      EXPECT_TRUE(database.run("insert team values (41, 'Dora', 'Bern')"));
      return int(VNR_SQL_SKIP);
    };
    ASSERT_EQ(updateDatabase(*team), VN_OK) << log;
    reply = [](int, NotificationArgs) { return 0; };
    ASSERT_TRUE(database.commit());
  }

  static long findDora(VnInstance& vantile) {
    for (long row = 0; row < viewOf(vantile).rowCount(); row++)
      if (viewOf(vantile).cells(row)[nameColumn].text() == "Dora") return row;
    ADD_FAILURE() << "Dora is missing";
    return 0;
  }

  std::string namesInDatabase() { return query("select name from team order by name"); }
};

TEST_F(UnsavedRows, NeverChangeAnotherRowAfterTheyWereStored) {
  enum Kind { withHiddenKey, withoutKey, withKeyOfHugo };
  struct Case {
    const char* name;
    void (*copy)(VnInstance& from, VnInstance& to);
    Kind kind;
    const char* namesAfterEdit;
    const char* namesAfterDeletion;
  };
  const Case cases[] = {
      {"file, hidden key", copyThroughFile, withHiddenKey, "Ann Dora Hugo Nemo ", "Ann Dora Hugo Nemo "},
      {"file, no key", copyThroughFile, withoutKey, "Ann Hugo Nemo ", "Ann Hugo Nemo "},
      {"file, taken key", copyThroughFile, withKeyOfHugo, "Ann Hugo Nemo ", "Ann Hugo Nemo "},
      {"primary rows, hidden key", copyPrimaryRowsThroughFile, withHiddenKey, "Ann Dora Hugo Nemo ", "Ann Dora Hugo Nemo "},
      {"primary rows, taken key", copyPrimaryRowsThroughFile, withKeyOfHugo, "Ann Hugo Nemo ", "Ann Hugo Nemo "},
      {"state, hidden key", copyWithState, withHiddenKey, "Ann Dora Hugo Nemo ", "Ann Dora Hugo Nemo "},
      {"state, no key", copyWithState, withoutKey, "Ann Dorothea Hugo Nemo ", "Ann Hugo Nemo "},
      {"file and state, taken key", copyTwice, withKeyOfHugo, "Ann Hugo Nemo ", "Ann Hugo Nemo "},
      {"changes, hidden key", sendChanges, withHiddenKey, "Ann Dora Hugo Nemo ", "Ann Dora Hugo Nemo "},
      {"changes, no key", sendChanges, withoutKey, "Ann Dorothea Hugo Nemo ", "Ann Hugo Nemo "},
  };
  for (const Case& tested : cases) {
    for (const bool isDeleted : {false, true}) {
      SCOPED_TRACE(std::string(tested.name) + (isDeleted ? ", deletion" : ", edit"));
      makeTeam();
      if (tested.kind == withKeyOfHugo) storeItem(*team, 2, idColumn, 9.0);
      if (tested.kind == withHiddenKey) {
        saveWithHiddenKey();
        // Only changed rows travel among the changes.
        if (tested.copy == sendChanges) storeItem(*team, 2, townColumn, "Basel");
      }

      const auto copy = makeConnectedVantile(teamDefinition);
      tested.copy(*team, *copy);
      runAndCommit("insert team values (9, 'Hugo', 'Chur')");
      const long dora = findDora(*copy);
      if (isDeleted)
        removeRow(*copy, dora);
      else
        storeItem(*copy, dora, nameColumn, "Dorothea");

      updateDatabase(*copy);
      EXPECT_EQ(namesInDatabase(), isDeleted ? tested.namesAfterDeletion : tested.namesAfterEdit) << takeLog();
      ASSERT_TRUE(database.rollback());
    }
  }
}

TEST_F(UnsavedRows, ADeletedOneTakesNoOtherRowWithIt) {
  for (const auto copy : {copyThroughFile, copyWithState, sendChanges}) {
    makeTeam();
    saveWithHiddenKey();
    storeItem(*team, 2, townColumn, "Basel");
    removeRow(*team, 2);
    const auto loaded = makeConnectedVantile(teamDefinition);
    copy(*team, *loaded);
    EXPECT_EQ(updateDatabase(*loaded), VNE_FAILED);
    EXPECT_EQ(namesInDatabase(), "Ann Dora Nemo ");
    ASSERT_TRUE(database.rollback());
  }
}

TEST_F(UnsavedRows, AreFoundIfTheyHaveBeenSavedSince) {
  makeTeam();
  storeItem(*team, 2, idColumn, 9.0);
  storeItem(*team, 2, townColumn, "Chur");
  const auto copy = makeConnectedVantile(teamDefinition);
  copyThroughFile(*team, *copy);
  EXPECT_EQ(viewOf(*copy).rows->status(viewOf(*copy).rows->row(2)), VNST_NOTMODIFIED);
  ASSERT_EQ(updateDatabase(*team), VN_OK) << log;
  ASSERT_TRUE(database.commit());

  // The second update finds what the first has stored.
  storeItem(*copy, 2, nameColumn, "Dorothea");
  ASSERT_EQ(updateDatabase(*copy, {.resetsFlags = false}), VN_OK) << log;
  storeItem(*copy, 2, nameColumn, "Doris");
  ASSERT_EQ(updateDatabase(*copy), VN_OK) << log;
  ASSERT_TRUE(database.commit());

  // From now on this is a row like any other, and "updatewhere=0" ignores what others change in it.
  runAndCommit("update team set town = 'Thun' where id = 9");
  storeItem(*copy, 2, nameColumn, "Dorli");
  EXPECT_EQ(updateDatabase(*copy), VN_OK) << log;
  EXPECT_EQ(query("select name, town from team where id = 9"), "Dorli Thun ");
}

TEST_F(UnsavedRows, PartnerDoesNotKnowTheKeysOfTheRowsThatWereSavedForIt) {
  makeTeam();
  removeRow(*team, 2);
  const auto client = makeConnectedVantile(teamDefinition);
  copyWithState(*team, *client);
  storeItem(*client, insertRow(*client, atEnd), nameColumn, "Dora");
  sendChanges(*client, *team);
  saveWithHiddenKey();
  sendChanges(*team, *client);

  storeItem(*client, findDora(*client), nameColumn, "Dorothea");
  EXPECT_EQ(updateDatabase(*client), VNE_FAILED);
  EXPECT_EQ(namesInDatabase(), "Ann Dora Nemo ");
}

// A new row is stored in a file, or sent to a partner that saves it. Whoever changes or deletes it afterwards must notice what others have
// entered since, and must not take its number for that of another row.
TEST_F(UnsavedRows, AreOnlyChangedIfNobodyElseHasChangedThem) {
  enum Way { throughFile, throughPartner, throughPartnerThatSendsItAgain };
  struct Case {
    const char* name;
    Way way;
    const char* columns;
    const char* keyOptions;
    double id;
    const char* statementOfColleague;
    bool isAccepted;
  };
  constexpr const char* plain = "id int primary key, name varchar(20) null, town varchar(20) null";
  constexpr const char* numbered = "id int identity primary key, name varchar(20) null, town varchar(20) null";
  constexpr const char* withDefault = "id int primary key, name varchar(20) null, town varchar(20) null default 'Bern'";
  constexpr const char* withStamp = "id int primary key, name varchar(20) null, town varchar(20) null, stamp timestamp";
  constexpr const char* fillsIn = "update team set town = 'Chur' where name = 'Ann' and id > 1";
  constexpr const char* entersAgain = "delete team where id = 9 insert team (id, name, town) values (9, 'Ann', 'Chur')";
  const Case cases[] = {
      {"file", throughFile, plain, "update=yes", 9, "", true},
      {"file, filled in", throughFile, plain, "update=yes", 9, fillsIn, false},
      {"file, entered by a colleague", throughFile, plain, "update=yes", 9, entersAgain, false},
      {"file, default", throughFile, withDefault, "update=yes", 9, "", false},
      {"file, copied number", throughFile, numbered, "update=yes identity=yes", 1, "", false},
      {"file, copied number, undeclared identity", throughFile, numbered, "update=no", 1, "", false},
      {"file, timestamp", throughFile, withStamp, "update=yes", 9, "", true},
      {"file, timestamp, filled in", throughFile, withStamp, "update=yes", 9, fillsIn, false},
      {"partner", throughPartner, plain, "update=yes", 9, "", true},
      {"partner, filled in", throughPartner, plain, "update=yes", 9, fillsIn, false},
      {"partner, copied number", throughPartner, numbered, "update=yes identity=yes", 1, "", false},
      {"partner, number sent later", throughPartnerThatSendsItAgain, numbered, "update=yes identity=yes", 1, "", true},
      {"partner, number sent later, filled in", throughPartnerThatSendsItAgain, numbered, "update=yes identity=yes", 1, fillsIn, false},
  };
  reply = [](int, NotificationArgs) { return 0; };
  for (const Case& tested : cases) {
    for (const bool isDeleted : {false, true}) {
      SCOPED_TRACE(std::string(tested.name) + (isDeleted ? ", deletion" : ", edit"));
      const bool hasStamp = tested.columns == withStamp;
      const bool isNumbered = tested.columns == numbered;
      runAndCommit("if object_id('team') is not null drop table team create table team (" + std::string(tested.columns) + ")");
      runAndCommit(isNumbered ? "insert team (name) values ('Ann')" : "insert team (id, name, town) values (1, 'Ann', null)");
      const std::string teamWithOptions =
          "release 8; table(column=(type=long key=yes " + std::string(tested.keyOptions) +
          " name=id dbname='id') column=(type=char(20) update=yes name=name dbname='name') column=(type=char(20) update=yes name=town "
          "dbname='town') " +
          (hasStamp ? "column=(type=timestamp name=stamp dbname='stamp') " : "") + "retrieve='SELECT id, name, town" +
          (hasStamp ? ", stamp" : "") + " FROM team ORDER BY id' update='team' updatewhere=1)";
      team = makeConnectedVantile(teamWithOptions);
      ASSERT_EQ(retrievalOf(*team).start({}, /*yields=*/false), 1) << log;

      // The new row is like that of Ann, and only its key may differ.
      const auto copy = makeConnectedVantile(teamWithOptions);
      if (tested.way != throughFile) copyWithState(*team, *copy);
      VnInstance& author = tested.way == throughFile ? *team : *copy;
      const long row = insertRow(author, atEnd);
      storeItem(author, row, idColumn, tested.id);
      storeItem(author, row, nameColumn, "Ann");
      tested.way == throughFile ? copyThroughFile(*team, *copy) : sendChanges(*copy, *team);
      ASSERT_EQ(updateDatabase(*team), VN_OK) << log;
      ASSERT_TRUE(database.commit());
      if (tested.way != throughFile) sendChanges(*team, *copy);
      if (tested.way == throughPartnerThatSendsItAgain) {
        storeItem(*team, row, nameColumn, "Anna");
        storeItem(*team, row, nameColumn, "Ann");
        sendChanges(*team, *copy);
      }
      if (*tested.statementOfColleague) runAndCommit(tested.statementOfColleague);

      const std::string before = query("select id, name, town from team order by id");
      takeLog();
      if (isDeleted)
        removeRow(*copy, row);
      else
        storeItem(*copy, row, townColumn, "Thun");
      EXPECT_EQ(updateDatabase(*copy), tested.isAccepted ? VN_OK : VNE_FAILED) << log;
      const std::string changed = "1 Ann null " + (isDeleted ? "" : std::to_string(isNumbered ? 2 : 9) + " Ann Thun ");
      EXPECT_EQ(query("select id, name, town from team order by id"), tested.isAccepted ? changed : before) << log;
      ASSERT_TRUE(database.rollback());
    }
  }
}

// Its client has typed a number, but the database has given another one to the row.
TEST_F(UnsavedRows, AreNotMistakenByAProcedure) {
  const std::string definition =
      "release 8; table(column=(type=long key=yes update=yes identity=yes name=id dbname='id') column=(type=char(20) update=yes name=name "
      "dbname='name') retrieve='SELECT id, name FROM team' update='team' update.method.type=SP update.method='rename' "
      "update.method.arguments=(('name', COLUMN=('name', NEW, IN))";
  const std::string definitions[] = {definition + ", ('id', COLUMN=('id', ORIG, IN))))", definition + "))"};
  runAndCommit("create table team (id int identity, name varchar(20))");
  runAndCommit("create procedure rename @name varchar(20), @id int = 2 as update team set name = @name where id = @id");
  reply = [](int, NotificationArgs) { return 0; };
  for (const std::string& text : definitions) {
    const bool passesNumber = text == definitions[0];
    runAndCommit("drop table team create table team (id int identity, name varchar(20)) insert team values ('Ann')");
    team = makeConnectedVantile(text);
    const auto client = makeConnectedVantile(text);
    ASSERT_EQ(retrievalOf(*team).start({}, /*yields=*/false), 1) << log;
    copyWithState(*team, *client);
    storeItem(*client, insertRow(*client, atEnd), idColumn, 1.0);
    storeItem(*client, 1, nameColumn, "Dora");
    sendChanges(*client, *team);
    ASSERT_EQ(updateDatabase(*team), VN_OK) << log;
    ASSERT_TRUE(database.commit());
    sendChanges(*team, *client);

    storeItem(*client, 1, nameColumn, "Doris");
    EXPECT_EQ(updateDatabase(*client), passesNumber ? VNE_FAILED : VN_OK) << log;
    EXPECT_EQ(query("select name from team order by id"), passesNumber ? "Ann Dora " : "Ann Doris ") << log;
    ASSERT_TRUE(database.commit());
  }
}

TEST_F(UnsavedRows, AreNamedIfTheyAreNotFound) {
  for (const bool hasKey : {true, false}) {
    makeTeam();
    if (hasKey) storeItem(*team, 2, idColumn, 9.0);
    const auto copy = makeConnectedVantile(teamDefinition);
    copyThroughFile(*team, *copy);
    storeItem(*copy, 2, townColumn, "Thun");
    EXPECT_EQ(updateDatabase(*copy), VNE_FAILED);
    EXPECT_NE(takeLog().find(hasKey ? "The row with id = 9 was" : "The row with id IS NULL, name = 'Dora' was"), std::string::npos) << log;
  }
}

}  // namespace
}  // namespace vn
