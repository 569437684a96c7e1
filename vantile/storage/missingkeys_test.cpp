// Rows that come from a file or a partner without their keys.
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/rows/database/update.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/rows/transfer/changes.h"
#include "vantile/storage/savedrows.h"

namespace vn {
namespace {

using platform::Storage;
using MissingKeys = EmployeeFixture;

void copyThroughStorage(VnInstance& from, VnInstance& to, RowState state) {
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, from, state) && takeRows(storage, to, state));
}

void sendAsReport(VnInstance& from, VnInstance& to) { copyThroughStorage(from, to, RowState::dropped); }
void sendAsFullState(VnInstance& from, VnInstance& to) { copyThroughStorage(from, to, RowState::kept); }

void sendChanges(VnInstance& from, VnInstance& to) {
  std::string blob;
  ASSERT_GT(getChanges(from, blob), 0);
  ASSERT_EQ(setChanges(to, blob), VN_OK);
}

// Nemo really has no number, and Dora has got hers from the database.
TEST_F(MissingKeys, NeverStandForTheRowThatReallyHasNone) {
  const std::string definition =
      "release 8; table(column=(type=long key=yes update=yes name=id dbname='id') column=(type=char(20) update=yes name=name "
      "dbname='name') retrieve='SELECT id, name FROM team' update='team' updatewhere=0)";
  for (const auto send : {sendAsReport, sendAsFullState, sendChanges}) {
    for (const bool isDeleted : {false, true}) {
      runAndCommit("create table team (id int null default 41, name varchar(20)) insert team values (null, 'Nemo')");
      const auto team = makeConnectedVantile(definition);
      storeItem(*team, insertRow(*team, atEnd), 2, "Dora");
      ASSERT_EQ(updateDatabase(*team), VN_OK) << log;
      ASSERT_TRUE(database.commit());
      if (send == sendChanges) storeItem(*team, 0, 2, "Doris");

      const auto copy = makeConnectedVantile(definition);
      send(*team, *copy);
      isDeleted ? removeRow(*copy, 0) : storeItem(*copy, 0, 2, "Dorothea");
      takeLog();
      EXPECT_EQ(updateDatabase(*copy), VNE_FAILED);
      EXPECT_NE(log.find("nobody knows its value of id"), std::string::npos) << log;
      EXPECT_EQ(query("select name from team order by name"), "Dora Nemo ");
      runAndCommit("drop table team");
    }
  }
}

// The new row is a copy of the first one, together with its number. Nobody here knows that the database has given it a kind.
TEST_F(MissingKeys, ClientGoesOnWithARowThatTheDatabaseHasNumbered) {
  const std::string definition =
      "release 8; table(column=(type=long key=yes identity=yes name=id dbname='id') column=(type=char(9) update=yes name=text "
      "dbname='text') column=(type=char(1) update=yes name=kind dbname='kind') retrieve='SELECT id, text, kind FROM notes' update='notes' "
      "updatewhere=1)";
  runAndCommit(
      "create table notes (id int identity primary key, text varchar(9), kind char(1) default 'x') insert notes (text) values ('one')");
  const auto server = makeConnectedVantile(definition);
  const auto client = makeConnectedVantile(definition);
  ASSERT_EQ(retrievalOf(*server).start({}, /*yields=*/false), 1) << log;
  sendAsFullState(*server, *client);

  const long row = insertRow(*client, atEnd);
  storeItem(*client, row, 1, 1.0);
  for (const char* const text : {"new", "edited"}) {
    storeItem(*client, row, 2, text);
    sendChanges(*client, *server);
    ASSERT_EQ(updateDatabase(*server), VN_OK) << log;
    ASSERT_TRUE(database.commit());
    sendChanges(*server, *client);
    EXPECT_EQ(query("select id, text from notes"), "1 one 2 " + std::string(text) + " ");
  }

  // Only changed rows travel.
  storeItem(*client, row, 2, "gone");
  removeRow(*client, row);
  sendChanges(*client, *server);
  EXPECT_EQ(updateDatabase(*server), VN_OK) << log;
  EXPECT_EQ(query("select id, text from notes"), "1 one ");
}

}  // namespace
}  // namespace vn
