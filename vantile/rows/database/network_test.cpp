// Retrieve and update on a server that is reached through the network, where connections can break.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/sqlserver/testing/testlistener.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/sql/rowsql.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn {
namespace {

using platform::TransactionOutcome;
using platform::sqlserver::TestListener;

// The member `database` of the fixture reaches the server directly, and serves as that of another user.
class Network : public EmployeeFixture {
 protected:
  // Starts a listener with these options and connects the Vantile to it.
  void connect(std::vector<std::string> options = {}) {
    options.insert(options.end(), {"--log", messageFile_});
    listener_ = std::make_unique<TestListener>("(local)", std::move(options));
    const auto login = listener_->administrator();
    remoteSettings = {
        .dbms = "MSS", .serverName = listener_->address(), .logId = login.user, .logPass = login.password, .database = "shop"};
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

// If the first attempt has been carried out, the second one finds changed rows.
TEST_F(Network, ChangesAreSentAgainAfterACommitWithoutAnAnswer) {
  const std::string dropFile = std::string(std::getenv("VANTILE_DATA")) + "/drops";
  connect({"--drop-once", dropFile});
  for (const std::string stamp : {"", ", stamp"}) {
    for (const bool isCommitted : {false, true}) {
      SCOPED_TRACE(stamp + (isCommitted ? " committed" : " lost"));
      runAndCommit("create table notes (id int primary key, text varchar(9), stamp timestamp) insert notes (id, text) values (1, 'old')");
      const auto notes = makeConnectedVantile(
          "release 8; table(column=(type=long key=yes update=yes name=id dbname='id') column=(type=char(9) update=yes name=text "
          "dbname='text') " +
          std::string(stamp.empty() ? "" : "column=(type=timestamp name=stamp dbname='stamp') ") + "retrieve='SELECT id, text" + stamp +
          " FROM notes' update='notes' updatewhere=1)");
      use(*notes);
      ASSERT_EQ(retrievalOf(*notes).start({}, /*yields=*/false), 1) << log;
      storeItem(*notes, 0, 2, "new");
      ASSERT_EQ(updateDatabase(*notes, {.resetsFlags = false}), VN_OK) << log;
      std::ofstream(dropFile) << (isCommitted ? "after" : "before") << " commit tran";
      EXPECT_FALSE(remote->commit());

      remote->disconnect();
      ASSERT_TRUE(remote->connect()) << remote->message();
      EXPECT_EQ(updateDatabase(*notes), isCommitted ? VNE_FAILED : VN_OK) << log;
      EXPECT_TRUE(remote->commit()) << remote->message();
      EXPECT_EQ(query("select text from notes"), "new ");
      runAndCommit("drop table notes");
    }
  }
}

TEST_F(Network, ChangeThatTheServerRefusesWithoutAReasonIsNotSaved) {
  for (const std::string start : {"UPDATE emp", "DELETE FROM emp"}) {
    connect({"--refuse", start});
    retrieveAll();
    start.starts_with("UPDATE") ? storeItem(*vantile, 0, salaryColumn, 7.0) : removeRow(*vantile, 0);
    takeLog();
    EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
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

// Today's servers write the last moment of all into each row that is still valid. Nothing could follow it.
TEST_F(ForeignText, RowWithMoreDigitsThanALiteralIsFound) {
  const struct {
    const char* type;
    const char* serverType;
    std::string value;
  } cases[] = {
      {"datetime", "datetime2", "9999-12-31 23:59:59.9999999"},
      {"time", "time", "23:59:59.9999999"},
      {"time", "time", "10:51:15.8323760"},
  };
  for (const auto& [type, serverType, value] : cases) {
    runAndCommit("create table t (k int not null primary key, v varchar(30)) insert t values (1, '" + value + "')");
    {
      const auto table = retrieveTable(/*isRemote=*/true, type, "long", std::string("v [v:") + serverType + "]");
      storeItem(*table, 0, 1, 9.0);
      EXPECT_EQ(updateDatabase(*table), VN_OK) << log;
      commit(/*isRemote=*/true);
    }
    EXPECT_EQ(query("select k, v from t"), "9 " + value + " ");
    runAndCommit("drop table t");
  }
}

// A definition can say "real" for a column of another type. The embedded server would find each row by the plain number, too.
TEST_F(ForeignText, RealWithAnExponentIsFoundInColumnsOfAllTypes) {
  for (const std::string type : {"real", "float", "decimal(18)", "money"}) {
    runAndCommit("create table t (k int not null primary key, v " + type + ") insert t values (1, 3e10)");
    {
      const auto table = retrieveTable(/*isRemote=*/true, "real");
      storeItem(*table, 0, 1, 9.0);
      EXPECT_EQ(updateDatabase(*table), VN_OK) << type << log;
      commit(/*isRemote=*/true);
    }
    runAndCommit("drop table t");
  }
  EXPECT_TRUE(
      std::ranges::any_of(messages(), [](const std::string& line) { return line.find(" v = convert(real, 3.0e+10)") != line.npos; }));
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
