// Tests the error messages for files of the server that cannot be created, read or written.

#include "platform/sqlserver/storage/server.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "platform/files/testing/fulldisk.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/testing/disks.h"
#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

TEST(ServerFiles, FullDiskAtTheStartIsNamed) {
  std::filesystem::create_directory("full");
  std::string message;
  setMessageHandler([&](DbProcess*, int, int, int, std::string_view text) { message = text; });
  {
    const ScopedFullDisk fullDisk(0);
    EXPECT_EQ(DbProcess::open({.integrated = true}, "./full"), nullptr);
  }
  EXPECT_NE(message.find("/full/master.db cannot be created: disk I/O error: File too large"), std::string::npos) << message;

  EXPECT_NE(DbProcess::open({.integrated = true}, "./full"), nullptr) << message;
  std::filesystem::remove_all("full");
}

TEST(ServerFiles, SavingFailsWhenTheFileHasBeenReplaced) {
  TestClient client;
  client.run("create table n(a int not null)");
  const std::filesystem::path file = Server::find("")->databaseFile("sales");
  const std::filesystem::path copy = file.string() + ".copy";

  client.run("begin tran insert n values (1)");
  std::filesystem::copy_file(file, copy);
  std::filesystem::rename(copy, file);
  EXPECT_EQ(client.run("commit tran"), "!945");
  EXPECT_EQ(client.run("rollback tran insert n values (2)"), "(-1) ; !945") << TestClient::lastMessage();
  EXPECT_EQ(TestClient("sales").run("select a from n"), "");
}

TEST(ServerFiles, FileThatIsNoDatabaseIsNamed) {
  for (const std::string content : {"", "no database"}) {
    const std::filesystem::path file = Server::find("")->databaseFile("other");
    std::ofstream(file) << content;
    EXPECT_EQ(TestClient("master").run("use other"), "!50000");
    EXPECT_NE(TestClient::lastMessage().find("/other.db"), std::string::npos) << TestClient::lastMessage();
    std::filesystem::remove(file);
  }
}

// SQLite would add the changes in the log to whatever file has the database's name.
TEST(ServerFiles, NoDatabaseIsCreatedBesideTheLogOfARemovedOne) {
  for (const std::string ending : {"-wal", "-journal"}) {
    const std::filesystem::path log = Server::find("")->databaseFile("other").string() + ending;
    std::ofstream(log) << "changes";
    TestClient client("master");
    EXPECT_EQ(client.run("create database other"), "!50000");
    EXPECT_NE(TestClient::lastMessage().find("/other.db" + ending), std::string::npos) << TestClient::lastMessage();

    std::filesystem::remove(log);
    EXPECT_EQ(client.run("create database other drop database other"), "(-1) ; (-1)") << TestClient::lastMessage();
  }
}

TEST(ServerFiles, OldLoginsDoNotReturnFromTheLogOfTheMasterDatabase) {
  std::filesystem::create_directory("old");
  std::ofstream("old/master.db-wal") << "logins";
  std::string message;
  setMessageHandler([&](DbProcess*, int, int, int, std::string_view text) { message += text; });
  EXPECT_EQ(DbProcess::open({.integrated = true}, "./old"), nullptr);
  EXPECT_NE(message.find("/old/master.db-wal"), std::string::npos) << message;
  EXPECT_FALSE(std::filesystem::exists("old/master.db"));
  std::filesystem::remove_all("old");
}

// A client may try to open a database while another one drops it.
TEST(ServerFiles, OpeningADroppedDatabaseDoesNotCreateItsFile) {
  const std::string file = Server::find("")->databaseFile("dropped").string();
  EXPECT_THROW(Sqlite{file}, SqliteFailure);
  EXPECT_THROW(Sqlite(":memory:").run("ATTACH ? AS dropped", {file}), SqliteFailure);
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST(ServerFiles, ListsFollowWhatIsCopiedIntoTheFolderAndRemoved) {
  { TestClient().run("create table n(a int not null) insert n values (1)"); }
  const std::filesystem::path file = Server::find("")->databaseFile("sales");
  const std::filesystem::path copy = Server::find("")->databaseFile("a_copy");
  const std::string listed = "select name from master..sysdatabases order by name";

  // Nobody has named the copy yet.
  std::filesystem::copy_file(file, copy);
  runOnReadOnlyMedium([] { EXPECT_EQ(TestClient("a_copy").run("select a from n"), "1") << TestClient::lastMessage(); });
  EXPECT_TRUE(TestClient("master").run("sp_databases").starts_with("a_copy|"));
  EXPECT_EQ(TestClient("sales").run(listed), "a_copy, master, sales");

  std::filesystem::remove(copy);
  EXPECT_TRUE(TestClient("master").run("sp_databases").starts_with("master|"));
  EXPECT_EQ(TestClient("sales").run(listed), "master, sales");
}

// For the lifetime of this object, nothing can be opened, and no folder can be listed.
class ScopedFileShortage {
 public:
  ScopedFileShortage() {
    getrlimit(RLIMIT_NOFILE, &previousLimit_);
    const rlimit limit{0, previousLimit_.rlim_max};
    setrlimit(RLIMIT_NOFILE, &limit);
  }
  ~ScopedFileShortage() { setrlimit(RLIMIT_NOFILE, &previousLimit_); }
  ScopedFileShortage(const ScopedFileShortage&) = delete;

 private:
  rlimit previousLimit_{};
};

TEST(ServerFiles, FolderThatCannotBeListedKeepsItsDatabasesAndLogins) {
  const std::string accounts = "select name from master..sysdatabases order by name select name from master..syslogins where name = 'lena'";
  TestClient client;
  client.run("exec sp_addlogin lena exec sp_adduser lena");
  ASSERT_EQ(client.run(accounts), "master, sales ; lena");
  {
    const ScopedFileShortage shortage;
    client.expect({{"use sales", "(-1)"}, {"sp_databases", "!50000"}, {"sp_droplogin lena", "!50000"}});
    const std::string reason = Server::folderOf("").native() + " cannot be listed: Too many open files";
    EXPECT_NE(TestClient::lastMessage().find(reason), std::string::npos) << TestClient::lastMessage();
  }
  EXPECT_EQ(TestClient().run(accounts), "master, sales ; lena");
}

TEST(ServerFiles, MasterStaysInTheListWhileItsFileIsMissing) {
  const std::filesystem::path file = Server::find("")->databaseFile("master");
  const std::filesystem::path elsewhere = file.string() + ".away";
  TestClient client;
  client.run("begin tran");
  std::filesystem::rename(file, elsewhere);
  client.run("use sales");
  EXPECT_EQ(client.run("select name, dbid from master..sysdatabases where dbid = 1"), "master|1") << TestClient::lastMessage();
  std::filesystem::rename(elsewhere, file);
  client.run("rollback tran");
}

TEST(ServerFiles, DatabaseOnAReadOnlyMediumCanBeRead) {
  { TestClient().run("create table n(a int not null) insert n values (1)"); }

  runOnReadOnlyMedium([] {
    TestClient client;
    EXPECT_EQ(client.run("select a from n"), "1");
    EXPECT_EQ(client.run("insert n values (2)"), "!50000");
    EXPECT_NE(TestClient::lastMessage().find("/sales.db: The database can only be read"), std::string::npos) << TestClient::lastMessage();
  });
}

TEST(ServerFiles, ReadingNeedsTheRightToWriteInTheFolder) {
  { TestClient().run("create table n(a int not null) insert n values (1)"); }

  runAsOrdinaryUser([] {
    using std::filesystem::perms;
    const std::filesystem::path folder = Server::folderOf("");
    std::filesystem::permissions(folder, perms::owner_read | perms::owner_exec);
    std::string message;
    setMessageHandler([&](DbProcess*, int, int, int, std::string_view text) { message = text; });
    EXPECT_EQ(DbProcess::open({.integrated = true}, ""), nullptr);
    EXPECT_NE(message.find("/master.db: Reading a database needs the right to write in its folder"), std::string::npos) << message;

    std::filesystem::permissions(folder, perms::owner_all);
    EXPECT_EQ(TestClient().run("select a from n"), "1") << TestClient::lastMessage();
  });
}

// SQLite gives the files beside a database its permissions, and leaves them behind if it could only read the database.
TEST(ServerFiles, WriteProtectedFileBesideADatabaseIsNamed) {
  { TestClient().run("create table n(a int not null) insert n values (1)"); }
  { TestClient("master"); }

  runAsOrdinaryUser([] {
    const std::filesystem::path file = Server::find("")->databaseFile("sales");
    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
    EXPECT_EQ(TestClient().run("select a from n"), "1");
    EXPECT_EQ(TestClient().run("insert n values (2)"), "!50000");

    std::filesystem::permissions(file, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    EXPECT_EQ(TestClient().run("insert n values (3)"), "!50000");
    EXPECT_NE(TestClient::lastMessage().find("/sales.db-"), std::string::npos) << TestClient::lastMessage();
  });
}

}  // namespace
}  // namespace platform::sqlserver
