// Retrieve and update on a server that is reached through the network, where connections can break and others write at the same time.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/sqlserver/testing/testlistener.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/database/savedrow.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn {
namespace {

using platform::TransactionOutcome;
using platform::sqlserver::TestListener;

// The member `database` of the fixture reaches the server directly, and serves as that of another user.
class Network : public EmployeeFixture {
 protected:
  // Starts a listener with these options and connects the Vantile to it.
  void connect(std::vector<std::string> options = {}, bool autoCommit = false) {
    options.insert(options.end(), {"--log", messageFile_});
    listener_ = std::make_unique<TestListener>("(local)", std::move(options));
    const auto login = listener_->administrator();
    remoteSettings = {.dbms = "MSS",
                      .serverName = listener_->address(),
                      .logId = login.user,
                      .logPass = login.password,
                      .database = "shop",
                      .autoCommit = autoCommit};
    remote = std::make_unique<Transaction>(remoteSettings);
    ASSERT_TRUE(remote->connect()) << remote->message();
    use(*vantile);
  }

  void use(VnInstance& instance) { connectionOf(instance).ownerTransaction = remote.get(); }

  void TearDown() override { vantile.reset(); }

  // After a connection has been lost, the same object can connect again.
  void connectAgain() {
    remote->disconnect();
    EXPECT_TRUE(remote->connect()) << remote->message();
    EXPECT_EQ(retrieveAbove(0), 6) << log;
  }

  // What clients have sent to the listener, one line for each message.
  std::vector<std::string> messages() const {
    std::ifstream file(messageFile_);
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
  }

  Transaction::Settings remoteSettings;
  std::unique_ptr<Transaction> remote;

 private:
  const std::string messageFile_ = std::string(std::getenv("VANTILE_DATA")) + "/messages";
  std::unique_ptr<TestListener> listener_;
};

TEST_F(Network, RetrieveNeedsOneRoundTripBesidesItsStatement) {
  connect();
  for (const bool yields : {false, true}) {
    for (const bool isInTransaction : {false, true}) {
      const std::size_t before = messages().size();
      remote->dateTimeLiteral({});  // A retrieval argument can be a date.
      EXPECT_EQ(yields ? retrieveYieldingAbove(0) : retrieveAbove(0), 6) << log;
      const std::vector<std::string> sent = messages();
      std::string list;
      for (std::size_t index = before; index < sent.size(); index++) list += sent[index] + "\n";
      EXPECT_LE(sent.size() - before, 2u) << list << (isInTransaction ? "in a transaction" : "") << (yields ? ", yields" : "");
    }
    ASSERT_TRUE(remote->commit());
  }
}

TEST_F(Network, ServerEndsDuringARetrieve) {
  connect({"--drop-at-row", "3"});
  EXPECT_EQ(retrieveAbove(0), VNE_FAILED);
  EXPECT_NE(log.find("error: "), std::string::npos);
  EXPECT_EQ(retrieveAbove(4), VNE_FAILED) << "the connection is lost";

  remote->disconnect();
  EXPECT_TRUE(remote->connect()) << remote->message();
  EXPECT_EQ(retrieveAbove(4), 2) << log;
}

TEST_F(Network, PartOfTheRowsIsNotTakenForAll) {
  for (int count = 6; count < 1000; count *= 2)
    runAndCommit("insert emp select id + " + std::to_string(count) + ", name, dept, sal, lvl from emp");
  connect({"--drop-at-row", "500"});
  EXPECT_EQ(retrieveAbove(0), VNE_FAILED);
  EXPECT_GT(viewOf(*vantile).rows->count(), 0);
  for (int attempt = 0; attempt < 2; attempt++) {
    takeLog();
    EXPECT_FALSE(fetchAllRows(*vantile));
    EXPECT_NE(log.find("Not all rows are here"), std::string::npos) << log;
  }

  remote->disconnect();
  EXPECT_TRUE(remote->connect()) << remote->message();
  EXPECT_GT(retrieveAbove(1400), 0) << log;
  EXPECT_TRUE(fetchAllRows(*vantile));
}

TEST_F(Network, ServerEndsDuringAnUpdate) {
  connect({"--drop-before", "'Lost'"});
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Saved");
  storeItem(*vantile, 1, nameColumn, "Lost");
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(takeLog().find("error: "), std::string::npos);
  EXPECT_FALSE(remote->commit()) << "the first change is lost, too";
  EXPECT_EQ(query("select name from emp where id < 3 order by id"), "Ann O'Neil ");

  // Both rows are still modified, and are saved on the next connection.
  remote->disconnect();
  EXPECT_TRUE(remote->connect()) << remote->message();
  storeItem(*vantile, 1, nameColumn, "Found");
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_TRUE(remote->commit()) << remote->message();
  EXPECT_EQ(query("select name from emp where id < 3 order by id"), "Saved Found ");
}

TEST_F(Network, ServerEndsDuringAnUpdateWithoutATransaction) {
  const struct {
    const char* lastStatement;
    const char* saved;
  } cases[] = {{"'Anna'", "Ann "}, {"commit tran", "Anna "}};
  for (const auto& [lastStatement, saved] : cases) {
    connect({"--drop-after", lastStatement}, /*autoCommit=*/true);
    retrieveAll();
    storeItem(*vantile, 0, nameColumn, "Anna");
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
    EXPECT_EQ(query("select name from emp where id = 1"), saved);

    // After the commit, the change is saved although nobody has heard of it.
    const bool saysNothingIsSaved = takeLog().find("No changes made") != std::string::npos;
    EXPECT_EQ(saysNothingIsSaved, saved == std::string("Ann "));
    ASSERT_TRUE(database.commit());
  }
}

TEST_F(Network, ServerEndsDuringACommit) {
  const struct {
    const char* moment;
    const char* saved;
  } cases[] = {{"--drop-before", "Ann "}, {"--drop-after", "Anna "}};
  for (const auto& [moment, saved] : cases) {
    connect({moment, "commit tran"});
    retrieveAll();
    storeItem(*vantile, 0, nameColumn, "Anna");
    ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
    const auto outcome = remote->outcome();
    ASSERT_TRUE(outcome);

    // Nobody can know whether the server has still carried it out.
    EXPECT_FALSE(remote->commit()) << moment;
    EXPECT_NE(remote->message(), "");
    EXPECT_NE(*outcome, TransactionOutcome::committed);
    EXPECT_FALSE(remote->commit()) << "another attempt cannot save them either";
    EXPECT_EQ(query("select name from emp where id = 1"), saved) << moment;
    connectAgain();
  }
}

// Whether the COMMIT has arrived shows only on the next connection.
TEST_F(Network, NewRowIsStoredOnceIfTheServerEndsDuringACommit) {
  runAndCommit("create table notes (id int identity primary key, text varchar(20) null)");
  const struct {
    const char* moment;
    bool isStored;
  } cases[] = {{"--drop-before", false}, {"--drop-after", true}};
  Param insertedCount = 0;
  reply = [&](int code, NotificationArgs arguments) {
    if (code == VNN_UPDATEEND) insertedCount = std::get<Param>(arguments[0]);
    return 0;
  };
  for (const auto& [moment, isStored] : cases) {
    connect({moment, "commit tran"});
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes identity=yes name=id dbname=\"id\") "
        "column=(type=char(20) update=yes name=text dbname=\"text\") retrieve=\"SELECT id, text FROM notes\" update=\"notes\" "
        "updatewhere=1)");
    use(*notes);
    storeItem(*notes, insertRow(*notes, atEnd), 2, moment);
    const long newRow = insertRow(*vantile, atEnd);
    storeItem(*vantile, newRow, idColumn, isStored ? 8.0 : 9.0);
    storeItem(*vantile, newRow, nameColumn, "New");

    for (VnInstance* instance : {notes.get(), vantile.get()}) {
      ASSERT_EQ(updateDatabase(*instance, {.resetsFlags = false}), VN_OK) << log;
      EXPECT_FALSE(remote->commit()) << moment;
      remote->disconnect();
      ASSERT_TRUE(remote->connect()) << remote->message();

      takeLog();
      insertedCount = 0;
      EXPECT_EQ(updateDatabase(*instance), VN_OK) << log;
      EXPECT_EQ(log.find("INSERT") == std::string::npos, isStored) << moment << ": " << log;
      EXPECT_EQ(insertedCount, 1) << moment;
      EXPECT_TRUE(remote->rollback()) << remote->message();
    }
  }
  EXPECT_EQ(query("select text from notes"), "--drop-after ");
  EXPECT_EQ(query("select id from emp where id > 6"), "8 ");
}

// The connection breaks before or after each message in turn that saving sends. Whoever then saves again on a new connection must find each
// change in the database, and only once.
TEST_F(Network, SavingAgainAfterALostConnectionStoresEachChangeOnce) {
  enum { textColumn = 2 };
  const std::string dropFile = std::string(std::getenv("VANTILE_DATA")) + "/drops";
  const auto orderDrop = [&](const std::string& moment, int messageCount) {
    std::ofstream file(dropFile);
    for (int i = 0; i < messageCount; i++) file << "await batch\n";
    file << moment << " batch\n";
  };
  const auto takeOrder = [&] {
    std::ifstream file(dropFile);
    const bool isCarriedOut = file.peek() == std::ifstream::traits_type::eof();
    std::ofstream(dropFile).close();
    return isCarriedOut;
  };
  const auto save = [&](VnInstance& notes) {
    if (updateDatabase(notes, {.resetsFlags = false}) != VN_OK || !remote->commit()) return false;
    acceptCommittedUpdate(notes);
    return true;
  };

  connect({"--drop-once", dropFile});
  for (const bool isLent : {true, false}) {
    for (const std::string moment : {"before", "after"}) {
      bool isLost = true;
      for (int messageCount = 0; isLost; messageCount++) {
        SCOPED_TRACE(moment + " message " + std::to_string(messageCount) + (isLent ? "" : ", own connection"));
        runAndCommit(
            "create table notes (id int identity primary key, text varchar(9), size int default 5) "
            "insert notes values ('first', 1) insert notes values ('second', 2)");
        const auto notes = makeConnectedVantile(
            "release 8; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") "
            "column=(type=char(9) update=yes name=text dbname=\"text\") column=(type=long update=yes name=size dbname=\"size\") "
            "retrieve=\"SELECT id, text, size FROM notes ORDER BY id\" update=\"notes\" updatewhere=1)");
        connectionOf(*notes).ownerTransaction = isLent ? remote.get() : nullptr;
        connectionOf(*notes).ownSettings = remoteSettings;
        ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 2) << log;
        ASSERT_TRUE(remote->commit()) << remote->message();
        storeItem(*notes, 0, textColumn, "changed");
        removeRow(*notes, 1);
        storeItem(*notes, insertRow(*notes, atEnd), textColumn, "new");

        orderDrop(moment, messageCount);
        const bool isSaved = save(*notes);
        isLost = takeOrder();
        EXPECT_NE(isSaved, isLost) << log;
        if (!isSaved) {
          remote->disconnect();
          ASSERT_TRUE(remote->connect()) << remote->message();
          EXPECT_TRUE(save(*notes)) << log;
        }
        EXPECT_EQ(query("select text, size from notes order by id"), "changed 1 new 5 ") << takeLog();
        runAndCommit("drop table notes");
      }
    }
  }
}

// A server can give the number of a row that was rolled back to the next one, which may be that of another user. But others may also have
// changed the row itself.
TEST_F(Network, NumberOfANewRowDoesNotTellAloneWhetherItIsStored) {
  const auto orders = makeConnectedVantile(
      "release 8; table(column=(type=long update=yes key=yes identity=yes name=id dbname=\"id\") "
      "column=(type=char(20) update=yes name=customer dbname=\"customer\") column=(type=char(20) update=yes name=work dbname=\"work\") "
      "column=(type=char(9) update=yes name=state dbname=\"state\" initial=\"new\") column=(type=long update=yes name=hours "
      "dbname=\"hours\") "
      "retrieve=\"SELECT id, customer, work, state, hours FROM orders\" update=\"orders\" updatewhere=1)");
  const struct {
    const char* moment;
    const char* theirChange;
    bool isRecognised;
  } cases[] = {
      {"--drop-before", "insert orders values ('Anna', 'Tyres', 'new', 2)", false},
      {"--drop-before", "insert orders values ('Anna', 'Tyres', 'new', 1)", false},
      {"--drop-after", "update orders set state = 'done', hours = 3", false},
      {"--drop-after", "update orders set work = 'New brakes'", false},
      {"--drop-after", "insert orders values ('Anna', 'Tyres', 'new', 2)", true},
  };
  for (const auto& [moment, theirChange, isRecognised] : cases) {
    SCOPED_TRACE(theirChange);
    runAndCommit(
        "create table orders (id int identity primary key, customer varchar(20) null, work varchar(20) null, state varchar(9) null, "
        "hours int null)");
    connect({moment, "commit tran"});
    use(*orders);
    const long row = insertRow(*orders, atEnd);
    storeItem(*orders, row, 2, "Bert");
    storeItem(*orders, row, 3, "Brakes");
    storeItem(*orders, row, 5, 1.0);
    ASSERT_EQ(updateDatabase(*orders, {.resetsFlags = false}), VN_OK) << log;
    EXPECT_FALSE(remote->commit());
    runAndCommit(theirChange);
    remote->disconnect();
    ASSERT_TRUE(remote->connect()) << remote->message();

    takeLog();
    EXPECT_EQ(updateDatabase(*orders), isRecognised ? VN_OK : VNE_FAILED) << log;
    EXPECT_EQ(log.find("INSERT"), log.npos) << log;
    EXPECT_TRUE(remote->rollback()) << remote->message();
    viewOf(*orders).rows->clear();
    runAndCommit("drop table orders");
  }
}

// The answer to the COMMIT is lost, and others write to the table before the user saves again.
TEST_F(Network, NewRowsAreNotStoredTwiceWhateverOthersDoAfterALostCommit) {
  enum { keyColumn = 1, textColumn, stateColumn };
  const std::string typed = "int not null";
  const std::string numbered = "int identity";
  const std::string timed = "datetime default getdate()";
  const std::string guid = "varchar(36) default '6F9619FF-8B86-D011-B42D-00C04FC964FF'";
  const struct {
    std::string key;
    int newRowCount;
    const char* theirChange;
    bool isFoundOut;
  } cases[] = {
      {timed, 1, "update notes set state = 'done'", false},
      {timed, 1, "update notes set text = 'theirs', state = 'done'", false},
      {guid, 1, "update notes set text = 'theirs', state = 'done'", true},
      {numbered, 1, "update notes set text = 'theirs', state = 'done'", false},
      {numbered, 3, "update notes set text = 'theirs', state = 'done' where text = 'new 0'", false},
      {numbered, 3, "delete notes where text = 'new 0'", false},
      {typed, 1, "update notes set state = 'done'", false},
      {typed, 2, "update notes set state = 'done' where text = 'new 0'", false},
  };
  for (const auto& [key, newRowCount, theirChange, isFoundOut] : cases) {
    SCOPED_TRACE(key + ": " + theirChange);
    runAndCommit("create table notes (k " + key + ", text varchar(9), state varchar(9) null, hours int null)");
    connect({"--drop-after", "commit tran"});
    const auto notes = makeConnectedVantile(
        "release 8; table(column=(type=" +
        std::string(key == timed  ? "datetime"
                    : key == guid ? "char(36)"
                                  : "long") +
        " update=yes key=yes identity=" + (key == numbered ? "yes" : "no") +
        " name=k dbname=\"k\") column=(type=char(9) update=yes name=text dbname=\"text\") " +
        "column=(type=char(9) update=yes name=state dbname=\"state\") column=(type=long update=yes name=hours dbname=\"hours\") " +
        "retrieve=\"SELECT k, text, state, hours FROM notes\" update=\"notes\" updatewhere=1)");
    use(*notes);
    for (int i = 0; i < newRowCount; i++) {
      const long row = insertRow(*notes, atEnd);
      if (key == typed) storeItem(*notes, row, keyColumn, double(i));
      storeItem(*notes, row, textColumn, "new " + std::to_string(i));
      storeItem(*notes, row, stateColumn, "open");
      storeItem(*notes, row, stateColumn + 1, 7.0);
    }
    ASSERT_EQ(updateDatabase(*notes, {.resetsFlags = false}), VN_OK) << log;
    EXPECT_FALSE(remote->commit());
    runAndCommit(theirChange);
    const std::string stored = query("select text, state from notes order by k");
    ASSERT_TRUE(database.commit());

    // The server cannot be asked yet.
    takeLog();
    EXPECT_EQ(updateDatabase(*notes), VNE_FAILED);
    EXPECT_NE(log.find("may or may not be saved"), std::string::npos) << log;
    EXPECT_EQ(log.find("No changes made"), std::string::npos) << log;

    remote->disconnect();
    ASSERT_TRUE(remote->connect()) << remote->message();
    for (int attempt = 0; attempt < 2; attempt++) {
      takeLog();
      EXPECT_EQ(updateDatabase(*notes), isFoundOut ? VN_OK : VNE_FAILED) << log;
      EXPECT_EQ(log.find("nothing tells") == std::string::npos, isFoundOut) << log;
      EXPECT_EQ(log.find("INSERT"), std::string::npos) << log;
    }
    EXPECT_EQ(query("select text, state from notes order by k"), stored);
    ASSERT_TRUE(database.commit());
    EXPECT_TRUE(remote->rollback()) << remote->message();
    runAndCommit("drop table notes");
  }
}

// Whoever deletes a row after its COMMIT has got no answer wants it to be gone, whether it has been stored or not.
TEST_F(Network, RowsDeletedAfterALostCommitAreGone) {
  for (const bool isCommitted : {false, true}) {
    connect({isCommitted ? "--drop-after" : "--drop-before", "commit tran"});
    retrieveAll();
    storeItem(*vantile, 0, nameColumn, "Anna");
    const long newRow = insertRow(*vantile, atEnd);
    storeItem(*vantile, newRow, idColumn, 7.0);
    ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
    EXPECT_FALSE(remote->commit());
    removeRow(*vantile, newRow);
    removeRow(*vantile, 0);
    EXPECT_EQ(viewOf(*vantile).rows->count(Rows::deleted), 2) << "The application must see that there is something to save.";

    remote->disconnect();
    ASSERT_TRUE(remote->connect()) << remote->message();
    EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
    EXPECT_EQ(viewOf(*vantile).rows->count(Rows::deleted), 0);
    const auto idsSeenHere = [&] {
      std::string ids;
      EXPECT_EQ(retrieveAbove(0), 5) << log;
      for (long row = 0; row < 5; row++) ids += std::to_string(int(viewOf(*vantile).cells(row)[idColumn].number())) + " ";
      return ids;
    };
    EXPECT_EQ(idsSeenHere(), "2 3 4 5 6 ") << isCommitted;
    EXPECT_TRUE(remote->rollback()) << remote->message();
    runAndCommit("delete emp where id in (1, 7) insert emp values (1, 'Ann', 'A', 100, 3)");
  }
}

// The user's own change must not look like that of somebody else when it is sent again.
TEST_F(Network, ChangedAndDeletedRowsAreFoundAgainAfterACommitWithoutAnAnswer) {
  const struct {
    const char* description;
    std::function<void()> change;
  } changes[] = {
      {"changed", [&] { storeItem(*vantile, 0, nameColumn, "Anna"); }},
      {"renumbered", [&] { storeItem(*vantile, 0, idColumn, 10.0); }},
      {"deleted", [&] { removeRow(*vantile, 0); }},
  };
  for (const auto& [description, change] : changes) {
    for (const bool isCommitted : {false, true}) {
      SCOPED_TRACE(std::string(description) + (isCommitted ? ", committed" : ", rolled back"));
      const std::string before = query("select id, name from emp order by id");
      connect({isCommitted ? "--drop-after" : "--drop-before", "commit tran"});
      retrieveAll();
      change();
      ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
      EXPECT_FALSE(remote->commit());
      EXPECT_EQ(query("select id, name from emp order by id") != before, isCommitted);
      ASSERT_TRUE(database.commit());
      remote->disconnect();
      ASSERT_TRUE(remote->connect()) << remote->message();

      takeLog();
      EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
      EXPECT_EQ(takeLog().empty(), isCommitted);
      EXPECT_TRUE(remote->rollback()) << remote->message();
      runAndCommit("delete emp where id in (1, 10) insert emp values (1, 'Ann', 'A', 100, 3)");
    }
  }
}

// Others change rows between a COMMIT without an answer and the next attempt to save. Then the changes may only be reported as saved if the
// database has them all, and the rows must show what it has.
TEST_F(Network, ChangesAreNotReportedAsSavedIfOthersHaveReplacedThem) {
  enum { nameColumn = 2, feeColumn, remarkColumn };
  const std::string saved = "";
  const std::string conflict = "Row changed between";
  const std::string nothingTells = "nothing tells";
  VnInstance* visits = nullptr;
  const auto correct = [&](long row) { storeItem(*visits, row, nameColumn, "mine"); };
  const auto correctFirst = [&] { correct(0); };
  const auto correctBoth = [&] { correct(0), correct(1); };
  const auto deleteSecondAndCorrectFirst = [&] { removeRow(*visits, 1), correct(0), storeItem(*visits, 0, remarkColumn, "mine"); };
  const auto add = [&] {
    const long row = insertRow(*visits, atEnd);
    correct(row);
    storeItem(*visits, row, feeColumn, 5.0);
  };
  const auto addAndCorrectFirst = [&] { add(), correct(0); };
  const auto addAndDeleteSecond = [&] { add(), removeRow(*visits, 1); };
  const auto addTwo = [&] { add(), add(); };
  const struct {
    const char* moment;
    std::function<void()> change;
    const char* theirChange;
    std::string outcome;
  } cases[] = {
      {"before", deleteSecondAndCorrectFirst, "delete visits where id = 2 update visits set name = 'theirs' where id = 1", conflict},
      {"before", deleteSecondAndCorrectFirst, "delete visits where id = 2 update visits set name = 'mine' where id = 1", conflict},
      {"before", deleteSecondAndCorrectFirst, "delete visits", conflict},
      {"before", correctBoth, "update visits set name = 'mine' where id = 1 update visits set name = 'theirs' where id = 2", conflict},
      {"before", correctBoth, "update visits set name = 'mine'", saved},
      {"before", correctBoth, "update visits set fee = 1 where id = 3", saved},
      {"before", addAndCorrectFirst, "update visits set name = 'theirs' where id = 1 insert visits values ('mine', 5, null)", nothingTells},
      {"before", addAndCorrectFirst, "insert visits values ('mine', 5, null)", nothingTells},
      {"before", addAndDeleteSecond, "delete visits where id = 2 insert visits values ('theirs', 77, null)", nothingTells},
      {"after", correctBoth, "update visits set name = 'theirs' where id = 2", conflict},
      {"after", correctFirst, "update visits set fee = 77 where id = 1", saved},
      {"after", deleteSecondAndCorrectFirst, "update visits set fee = 77 where id = 1", saved},
      {"after", addAndCorrectFirst, "update visits set name = 'theirs' where id = 1", nothingTells},
      {"before", addTwo, "insert visits values ('mine', 5, null)", nothingTells},
      {"before", addTwo, "insert visits values ('theirs', 77, null) insert visits values ('mine', 5, null)", nothingTells},
      {"after", addTwo, "update visits set name = 'theirs', fee = 77 where id = 3", nothingTells},
      {"before", add, "insert visits values ('mine', 77, null)", nothingTells},
      {"before", add, "insert visits values ('mine', 5, 'theirs')", nothingTells},
      {"before", add, "delete visits where fee = 5", saved},
      {"after", add, "update visits set fee = 77 where id = 3", nothingTells},
      {"after", add, "delete visits where fee = 77", saved},
  };
  const std::string dropFile = std::string(std::getenv("VANTILE_DATA")) + "/drops";
  connect({"--drop-once", dropFile});
  for (const auto& [moment, change, theirChange, outcome] : cases) {
    SCOPED_TRACE(std::string(moment) + ", " + theirChange);
    runAndCommit(
        "create table visits (id int identity primary key, name varchar(9) null, fee int null, remark text null) "
        "insert visits values ('Rex', 1, 'old') insert visits values ('Mia', 2, 'old')");
    const auto instance = makeConnectedVantile(
        "release 8; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") "
        "column=(type=char(9) update=yes name=name dbname=\"name\") column=(type=long update=yes name=fee dbname=\"fee\") "
        "column=(type=char(0) update=yes name=remark dbname=\"remark\") "
        "retrieve=\"SELECT id, name, fee, remark FROM visits ORDER BY id\" update=\"visits\" updatewhere=2)");
    visits = instance.get();
    use(*visits);
    ASSERT_EQ(retrievalOf(*visits).start({}, /*yields=*/false), 2) << log;
    ASSERT_TRUE(remote->commit()) << remote->message();
    change();
    std::ofstream(dropFile) << moment << " commit tran";
    ASSERT_EQ(updateDatabase(*visits, {.resetsFlags = false}), VN_OK) << log;
    EXPECT_FALSE(remote->commit());
    runAndCommit(theirChange);
    remote->disconnect();
    ASSERT_TRUE(remote->connect()) << remote->message();

    takeLog();
    const bool isSaved = updateDatabase(*visits) == VN_OK;
    EXPECT_EQ(isSaved, outcome == saved) << log;
    EXPECT_NE(log.find(outcome), log.npos) << log;
    if (isSaved) {
      EXPECT_TRUE(remote->commit()) << remote->message();
      std::string shown;
      for (long row = 0; row < viewOf(*visits).rows->count(); row++) {
        const Cell* const cells = viewOf(*visits).cells(row);
        shown += std::string(cells[nameColumn].text()) + " " + std::to_string(int(cells[feeColumn].number())) + " ";
      }
      EXPECT_EQ(shown, query("select name, fee from visits order by id"));
      ASSERT_TRUE(database.commit());
    }
    EXPECT_TRUE(remote->rollback()) << remote->message();
    runAndCommit("drop table visits");
  }
}

TEST_F(Network, NewRowThatTheServerDoesNotStoreIsNotSaved) {
  connect({"--refuse", "INSERT INTO"});
  storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 7.0);
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(log.find("has not stored the new row"), std::string::npos) << log;
  EXPECT_TRUE(viewOf(*vantile).rows->row(0).hasFlag(Row::modified));
}

TEST_F(Network, ChangeThatTheServerRefusesWithoutAReasonIsNotSaved) {
  for (const std::string start : {"UPDATE emp", "DELETE FROM emp"}) {
    connect({"--refuse", start});
    retrieveAll();
    start.starts_with("UPDATE") ? storeItem(*vantile, 0, salaryColumn, 7.0) : removeRow(*vantile, 0);
    takeLog();
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
    EXPECT_NE(log.find("has not confirmed"), std::string::npos) << log;
    ASSERT_TRUE(remote->rollback());
  }
}

TEST_F(Network, TriggersMayPrintTexts) {
  for (const std::string start : {"INSERT INTO emp", "UPDATE emp", "DELETE FROM emp"}) {
    connect({"--print-at", start});
    retrieveAll();
    if (start.starts_with("INSERT")) storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 7.0);
    if (start.starts_with("UPDATE")) storeItem(*vantile, 0, salaryColumn, 7.0);
    if (start.starts_with("DELETE")) removeRow(*vantile, 0);
    EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
    EXPECT_FALSE(remote->run("if 1 = 1 print '" + start + "'")) << "A procedure reports its failures in this way.";
    ASSERT_TRUE(remote->rollback());
  }
}

// The server then sends the rows of a trigger's query and their count before the count of the statement, or no count at all.
TEST_F(Network, ChangedRowsAreCountedWhateverElseTheServerSends) {
  for (const std::string start : {"INSERT INTO emp", "UPDATE emp", "DELETE FROM emp"}) {
    for (const std::string script : {"", "set nocount on"}) {
      for (const bool hasConflict : {false, true}) {
        if (hasConflict && start.starts_with("INSERT")) continue;
        SCOPED_TRACE(start + " after '" + script + (hasConflict ? "', changed by another user" : "'"));
        connect({"--row-at", start});
        ASSERT_TRUE(remote->run(script)) << remote->message();
        retrieveAll();
        if (start.starts_with("INSERT")) storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 7.0);
        if (start.starts_with("UPDATE")) storeItem(*vantile, 0, salaryColumn, 7.0);
        if (start.starts_with("DELETE")) removeRow(*vantile, 0);
        ASSERT_TRUE(remote->commit()) << remote->message();
        if (hasConflict) runAndCommit("update emp set sal = sal + 1 where id = 1");

        takeLog();
        EXPECT_EQ(updateDatabase(*vantile), hasConflict ? VNE_FAILED : VN_OK) << log;
        EXPECT_EQ(log.find("error: Row changed between retrieve and update.") != std::string::npos, hasConflict) << log;
        ASSERT_TRUE(remote->rollback());
      }
    }
  }
}

TEST_F(Network, StatementOfTheProgramLeavesItsCountToTheNextOne) {
  connect();
  retrieveAll();
  storeItem(*vantile, 0, salaryColumn, 7.0);
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  ASSERT_TRUE(remote->run("update emp set sal = sal where id < 4")) << remote->message();
  ASSERT_TRUE(remote->prepare("select @@rowcount") && remote->execute() && remote->fetch()) << remote->message();
  EXPECT_EQ(std::get<std::int64_t>(remote->columns()[0].value), 3);
}

// A trigger has inserted the row in place of the statement, so the server does not return its number.
TEST_F(Network, FindsTheNumberOfARowThatATriggerHasInserted) {
  runAndCommit("create table notes (id int identity primary key, text varchar(9)) insert notes values ('theirs')");
  runAndCommit("create table history (number int identity, text varchar(9))");
  connect({"--version", "16.0.1000.6", "--null-for", "scope_identity()"});
  const auto notes = makeConnectedVantile(
      "release 8; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") column=(type=char(9) update=yes name=text "
      "dbname=\"text\") retrieve=\"SELECT id, text FROM notes\" update=\"notes\" updatewhere=1)");
  use(*notes);
  storeItem(*notes, insertRow(*notes, atEnd), 2, "mine");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  EXPECT_EQ(viewOf(*notes).cells(0)[idColumn].number(), 2);
  storeItem(*notes, 0, 2, "changed");
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;

  // The trigger has also written to another table, whose number is now the last one.
  storeItem(*notes, insertRow(*notes, atEnd), 2, "second");
  ASSERT_TRUE(remote->run("insert notes values ('second') insert history values ('new')")) << remote->message();
  const RowSqlBuilder builder(*notes->table, *remote);
  EXPECT_FALSE(SavedRowReader(*notes, *remote, builder).readChosenKey(viewOf(*notes).rows->row(1)));

  // If the owner's statement does so, the row is found by its values, although another one has the same.
  reply = [&](int code, NotificationArgs arguments) {
    if (isUpdatePreview(code, arguments)) connectionOf(*notes).sql += " insert history values ('new')";
    return 0;
  };
  ASSERT_EQ(updateDatabase(*notes), VN_OK) << log;
  reply = [](int, NotificationArgs) { return 0; };
  storeItem(*notes, 1, 2, "third");
  EXPECT_EQ(updateDatabase(*notes), VN_OK) << log;
  ASSERT_TRUE(remote->commit()) << remote->message();
  EXPECT_EQ(query("select id, text from notes order by id"), "1 theirs 2 changed 3 second 4 third ");
}

// The server has rounded 4.7e10 and 3e-30 to these numbers. The network client shows the shortest ones that are rounded to the same.
TEST_F(Network, FindsARowByALargeOrSmallReal) {
  runAndCommit("create table t (id int primary key, r real) insert t values (1, 46999998464) insert t values (2, 3.0000000031690773e-30)");
  connect();
  const auto table = makeConnectedVantile(
      "release 8; table(column=(type=long key=yes update=yes name=id dbname=\"id\") column=(type=real update=yes name=r dbname=\"r\") "
      "retrieve=\"SELECT id, r FROM t ORDER BY id\" update=\"t\" updatewhere=1)");
  use(*table);
  ASSERT_EQ(retrievalOf(*table).start({}, /*yields=*/false), 2) << log;
  EXPECT_EQ(viewOf(*table).cells(0)[2].number(), 4.7e10);
  storeItem(*table, 0, 2, 0.5);
  storeItem(*table, 1, 2, 0.25);
  EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
}

TEST_F(Network, ServerRefusesACommitWithoutAReason) {
  connect({"--refuse", "commit tran"});
  retrieveAll();
  storeItem(*vantile, 0, nameColumn, "Anna");
  ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
  EXPECT_FALSE(remote->commit());
  EXPECT_NE(remote->message().find("refused the COMMIT"), std::string::npos) << remote->message();
  EXPECT_TRUE(remote->rollback()) << remote->message();
  EXPECT_EQ(query("select name from emp where id = 1"), "Ann ");
}

// The table is in Cyrillic, and the code page of the program has none of its letters.
TEST_F(Network, RowWithForeignLettersCanBeSaved) {
  runAndCommit("update emp set name = '\xCF\xB8\xF2\xF0 [1]' where id = 1");
  connect({"--code-page", "1251", "--version", "16.0.1000.6"});
  retrieveAll();
  EXPECT_EQ(viewOf(*vantile).cells(0)[nameColumn].text(), "???? [1]");
  storeItem(*vantile, 0, salaryColumn, 101.0);
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  ASSERT_TRUE(remote->commit()) << remote->message();
  EXPECT_EQ(query("select name, sal from emp where id = 1"), "\xCF\xB8\xF2\xF0 [1] 101 ");

  // Another user changes the name.
  for (const std::string name : {"\xCF\xB8\xF2\xF0 [2]", "Petr [1]"}) {
    runAndCommit("update emp set name = '" + name + "' where id = 1");
    storeItem(*vantile, 0, nameColumn, "Peter");
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED) << name;
  }
}

// What follows is the same for the embedded server and for one of today that is reached through the network.
class ForeignText : public Network {
 protected:
  static constexpr int centralEuropean = 1250;
  enum { secondColumn = 2 };

  // Connects to one of the servers and retrieves the two columns of the table `t`.
  std::unique_ptr<VnInstance> retrieveTable(bool isRemote, const std::string& secondType, const std::string& keyType = "long",
                                            const std::string& second = "v") {
    if (isRemote) connect({"--version", "16.0.1000.6"});
    EXPECT_TRUE((isRemote ? *remote : database).changeSettings("DateTimeAllowed=Yes"));
    auto table = makeConnectedVantile(
        "release 8; table(column=(type=" + keyType + " update=yes key=yes name=k dbname=\"k\") column=(type=" + secondType +
        " update=yes name=v dbname=\"v\") retrieve=\"SELECT k, " + second + " FROM t ORDER BY v\" update=\"t\" updatewhere=1)");
    if (isRemote) use(*table);
    EXPECT_GT(retrievalOf(*table).start({}, /*yields=*/false), 0) << log;
    return table;
  }

  void commit(bool isRemote) { EXPECT_TRUE((isRemote ? *remote : database).commit()); }
};

TEST_F(ForeignText, AChangedKeyKeepsWhatTheCellsOfItsRowDoNotHold) {
  const struct {
    const char* databaseType;
    const char* cellType;
    const char* value;
  } cases[] = {
      {"datetime", "date", "2024-05-06 14:30:15.500"},
      {"datetime", "time", "2024-05-06 14:30:15.500"},
      {"datetime", "datetime", "2024-05-06 14:30:15.500"},
      {"varchar(30)", "char(30)", "Mu\xF1oz"},
  };
  for (const bool isRemote : {false, true}) {
    for (const auto& [databaseType, cellType, value] : cases) {
      SCOPED_TRACE(std::string(cellType) + (isRemote ? ", remote" : ""));
      runAndCommit("create table t (k int not null primary key, v " + std::string(databaseType) + ") insert t values (1, '" + value + "')");
      {
        const platform::ScopedCodePage page(centralEuropean);
        const auto table = retrieveTable(isRemote, cellType);
        storeItem(*table, 0, 1, 9.0);
        EXPECT_EQ(updateDatabase(*table), VN_OK) << log;

        // A newer server can have more digits behind the second than the cell.
        const bool isWhole = cellType == std::string("datetime") && !isRemote;
        EXPECT_EQ(takeLog().find("UPDATE") == std::string::npos, isWhole);
        commit(isRemote);
      }
      EXPECT_EQ(query("select k, convert(varchar(30), v, 121) from t"), "9 " + std::string(value) + " ");
      runAndCommit("drop table t");
    }
  }
}

// Today's servers write it into each row that is still valid, with more digits than a literal has. Nothing could follow it.
TEST_F(ForeignText, RowWithTheLastMomentOfAllIsFound) {
  runAndCommit("create table t (k int not null primary key, v varchar(30)) insert t values (1, '9999-12-31 23:59:59.9999999')");
  {
    const auto table = retrieveTable(/*isRemote=*/true, "datetime", "long", "v [v:datetime2]");
    storeItem(*table, 0, 1, 9.0);
    EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
    commit(/*isRemote=*/true);
  }
  EXPECT_EQ(query("select k, v from t"), "9 9999-12-31 23:59:59.9999999 ");
}

// A "datetime" would round the last thousandth of a second up, and the key would be that of the next day.
TEST_F(ForeignText, NewRowWithTheLastMomentOfADayIsFoundAgain) {
  for (const bool isRemote : {false, true}) {
    runAndCommit("create table t (k datetime not null primary key, v datetime null) insert t values ('2024-01-01', null)");
    {
      const auto table = retrieveTable(isRemote, "time", "datetime");
      const long row = insertRow(*table, atEnd);
      const VnDateTime lastMoment{999'999, 2026 - VN_BASE_YEAR, 11, 31, 23, 59, 59, 0};
      storeItem(*table, row, 1, lastMoment);
      storeItem(*table, row, secondColumn, lastMoment);
      EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
      storeItem(*table, row, secondColumn, VnDateTime{998'000, VN_NO_YEAR, 0, 0, 12, 0, 0, 0});
      EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
      storeItem(*table, row, secondColumn, lastMoment);
      EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
      commit(isRemote);
    }
    EXPECT_EQ(query("select convert(varchar(30), k, 121), convert(varchar(30), v, 114) from t where k > '2025-01-01'"),
              "2026-12-31 23:59:59.997 23:59:59:997 ");
    runAndCommit("drop table t");
  }
}

TEST_F(ForeignText, QuestionMarkInAKeyMeetsNoOtherRow) {
  runAndCommit(
      "create table t (k varchar(9) not null primary key, v int) "
      "insert t values ('Mu\xF1oz', 1) insert t values ('Mu?oz', 2) insert t values ('Why?', 3) insert t values ('\xF1', 4)");
  for (const bool isRemote : {false, true}) {
    {
      const platform::ScopedCodePage page(centralEuropean);
      const auto table = retrieveTable(isRemote, "long", "char(9)");
      for (const long row : {0, 1, 3}) {
        const auto expectRefusal = [&](int result) {
          EXPECT_LT(result, 0) << row;
          EXPECT_NE(takeLog().find("the code page 1250 lacks"), std::string::npos) << row;
        };
        expectRefusal(reselectRow(*table, row));
        storeItem(*table, row, secondColumn, 7.0);
        expectRefusal(updateDatabase(*table));
        storeItem(*table, row, secondColumn, double(row + 1));
        removeRow(*table, row);
        expectRefusal(updateDatabase(*table));
        ASSERT_EQ(retrievalOf(*table).start({}, /*yields=*/false), 4) << log;
      }

      // Here the question mark has been typed.
      storeItem(*table, 2, secondColumn, 3.0 + isRemote + 1);
      EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
      EXPECT_EQ(reselectRow(*table, 2), VN_DONE) << log;
      storeItem(*table, 2, secondColumn, 3.0);
      EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
      commit(isRemote);
    }
    EXPECT_EQ(query("select k, v from t order by v"), "Mu\xF1oz 1 Mu?oz 2 Why? 3 \xF1 4 ");
  }
}

// A question mark stands for any letter that the code page lacks, but for none that it has.
TEST_F(ForeignText, CorrectedQuestionMarkIsNotOverwritten) {
  constexpr int arabic = 1256;
  std::string words = "a";
  for (int i = 0; i < 80; i++) words += "\xF1 a";
  const struct {
    int codePage;
    std::string retrieved;
    std::string theirs;
    bool isSaved;
  } cases[] = {
      {1252, "M?ller", "M?ller", true},
      {1252, "M?ller", "M\xFCller", false},
      {1252, "M?ller", "M ller", false},
      {1252, "?", "\xDF", false},
      {centralEuropean, "50% [\xF1\xF1_?]", "50% [\xF1\xF1_?]", true},
      {centralEuropean, "\xF1\xF1?", "\xF1\xFC?", false},
      {centralEuropean, words, words, true},
      {centralEuropean, words, words.substr(0, words.size() - 2) + "-a", false},
      {arabic,
       "\xC9"
       "cole",
       "\xC9"
       "cole",
       true},  // The page has only the small letter.
  };
  for (const bool isRemote : {false, true}) {
    for (const auto& [codePage, retrieved, theirs, isSaved] : cases) {
      // The listener reads statements in its own code page, like an older server.
      if (isRemote && codePage != 1252 && !isSaved) continue;

      for (const bool deletes : {false, true}) {
        SCOPED_TRACE(theirs + (isRemote ? ", remote" : "") + (deletes ? ", deleted" : ""));
        runAndCommit("create table t (k int not null primary key, v varchar(255)) insert t values (1, '" + retrieved + "')");
        {
          const platform::ScopedCodePage page(codePage);
          const auto table = retrieveTable(isRemote, "char(255)");
          platform::CodePage::setActive(1252);
          runAndCommit("update t set v = '" + theirs + "'");
          platform::CodePage::setActive(codePage);
          storeItem(*table, 0, secondColumn, "Miller");
          if (deletes) removeRow(*table, 0);
          EXPECT_EQ(updateDatabase(*table), isSaved ? VN_OK : VNE_FAILED) << log;
          commit(isRemote);
        }
        EXPECT_EQ(query("select v from t"), !isSaved ? theirs + " " : deletes ? "" : "Miller ");
        runAndCommit("drop table t");
      }
    }
  }
}

TEST_F(Network, DateWithATimeZoneIsSavedOnlyIfItsDayIsClear) {
  enum { sentColumn = 2, noteColumn };

  // The listener describes the last column as another one with the name "sent" and this type.
  runAndCommit(
      "create table letters (id int primary key, sent varchar(34) null, note varchar(34) null, [sent:datetimeoffset] char(1) null) "
      "insert letters (id) values (1)");
  connect();
  const auto letters = makeConnectedVantile(
      "release 8; table(column=(type=long key=yes update=yes name=id dbname=\"id\") column=(type=char(34) update=yes name=sent "
      "dbname=\"sent\") column=(type=char(34) update=yes name=note dbname=\"note\") retrieve=\"SELECT id, sent, note FROM letters\" "
      "update=\"letters\" updatewhere=0)");
  use(*letters);
  ASSERT_EQ(retrievalOf(*letters).start({}, /*yields=*/false), 1) << log;

  const struct {
    const char* text;
    bool isClear;
  } cases[] = {{"2026-04-03 18:00 +02:00", true},   {"20260403 18:00 +02:00", true},
               {"3 April 2026 18:00 +02:00", true}, {"18:00 +02:00", true},
               {"03.04.2026 18:00 +02:00", false},  {"3/4/26", false},
               {" 3 - 4 - 2026 18:00", false}};
  for (const auto& [text, isClear] : cases) {
    takeLog();
    storeItem(*letters, 0, sentColumn, text);
    EXPECT_EQ(updateDatabase(*letters), isClear ? VN_OK : VNE_FAILED) << text << "\n" << log;
    EXPECT_EQ(log.find("The date in sent has to begin with the year") == log.npos, isClear) << log;
    ASSERT_TRUE(remote->commit());
    EXPECT_EQ(query("select count(*) from letters where sent = '" + std::string(text) + "'"), isClear ? "1 " : "0 ");
  }

  storeItem(*letters, 0, sentColumn, DbValue());
  storeItem(*letters, 0, noteColumn, "03.04.2026 18:00 +02:00");
  EXPECT_EQ(updateDatabase(*letters), VN_OK) << "This column has texts of any kind.\n" << log;
}

TEST_F(Network, AnotherUserWritesAtTheSameTime) {
  enum { identityColumn = 1, textColumn, timestampColumn };
  runAndCommit("create table notes (id int identity, text varchar(20) null, timestamp)");
  const auto makeNotes = [&] {
    auto notes = makeConnectedVantile(
        "release 8; table(column=(type=long update=yes key=yes identity=yes name=id dbname=\"id\") "
        "column=(type=char(20) update=yes name=text dbname=\"text\") column=(type=timestamp name=stamp dbname=\"timestamp\") "
        "retrieve=\"SELECT id, text, timestamp FROM notes\" update=\"notes\" updatewhere=1)");
    use(*notes);
    return notes;
  };

  // Without a transaction, others can write between a statement and the question for the values that it has generated.
  connect({"--rival-after", "INSERT", "--rival", "insert shop..notes (text) values ('theirs')"}, /*autoCommit=*/true);
  const auto inserted = makeNotes();
  storeItem(*inserted, insertRow(*inserted, atEnd), textColumn, "mine");
  ASSERT_EQ(updateDatabase(*inserted), VN_OK) << log;
  EXPECT_EQ(viewOf(*inserted).cells(0)[identityColumn].number(), 1);
  EXPECT_EQ(query("select id, text from notes order by id"), "1 mine 2 theirs ");

  connect({"--rival-after", "UPDATE", "--rival", "update shop..notes set text = 'theirs' where id = 1"}, /*autoCommit=*/true);
  const auto updated = makeNotes();
  ASSERT_EQ(retrievalOf(*updated).start({}, /*yields=*/false), 2) << log;
  storeItem(*updated, 0, textColumn, "second");
  ASSERT_EQ(updateDatabase(*updated), VN_OK) << log;
  storeItem(*updated, 0, textColumn, "third");
  EXPECT_EQ(updateDatabase(*updated), VNE_FAILED) << "this would undo the change of the other user";
  EXPECT_EQ(query("select text from notes where id = 1"), "theirs ");
}

TEST_F(Network, LargeImageArrivesWhole) {
#ifdef __SANITIZE_ADDRESS__
  constexpr std::size_t size = 1 << 20;  // With 32 MB, the sanitizers would take minutes.
#else
  constexpr std::size_t size = 32 << 20;
#endif
  runAndCommit("create table photos (id int not null primary key, photo image null) insert photos values (1, null)");
  connect();

  std::string image(size, '\0');
  unsigned state = 1;
  std::ranges::generate(image, [&] { return char((state = state * 1664525 + 1013904223) >> 24); });
  ASSERT_TRUE(remote->updateBlob("photos", "photo", "WHERE id = 1", image)) << remote->message();
  ASSERT_TRUE(remote->commit()) << remote->message();
  const auto read = remote->selectBlob("photo", "FROM photos WHERE id = 1");
  ASSERT_TRUE(read) << remote->message();
  EXPECT_TRUE(*read == image) << read->size() << " bytes";
}

}  // namespace
}  // namespace vn
