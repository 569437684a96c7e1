// What a full disk does to transactions, and which disk the messages name.
#include "platform/files/testing/fulldisk.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/testing/disks.h"
#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

// Creates the databases shop and depot, each with an empty table.
void createShopAndDepot() {
  for (const char* database : {"shop", "depot"}) TestClient(database).run("create table moved (n int primary key, t varchar(250))");
}

std::string bookInBoth(TestClient& client, int number) {
  const std::string values = " values (" + std::to_string(number) + ", replicate('x', 200)) ";
  return client.run("begin tran insert shop..moved" + values + "insert depot..moved" + values + "commit tran");
}

std::string countsOf(int number) {
  const std::string condition = " where n = " + std::to_string(number) + " ";
  return TestClient("master").run("select count(*) from shop..moved" + condition + "select count(*) from depot..moved" + condition);
}

// For the lifetime of this object, the disk is full in the moment in which SQLite commits the database depot. That is when it writes a
// frame to the log whose header gives the size of the database.
class ScopedFailureAtCommit {
 public:
  ScopedFailureAtCommit() { replace(writeUnlessCommit); }
  ScopedFailureAtCommit(const ScopedFailureAtCommit&) = delete;
  ~ScopedFailureAtCommit() { replace(nullptr); }

 private:
  using Write = ssize_t (*)(int, const void*, size_t, off_t);

  // SQLite uses the first of these functions that it has been built with. The last one ignores the offset.
  static void replace(Write function) {
    sqlite3_vfs* const vfs = sqlite3_vfs_find(nullptr);
    for (const char* name : {"pwrite64", "pwrite", "write"}) {
      if (!vfs->xGetSystemCall(vfs, name)) continue;
      if (function) original = reinterpret_cast<Write>(vfs->xGetSystemCall(vfs, name));
      vfs->xSetSystemCall(vfs, name, reinterpret_cast<sqlite3_syscall_ptr>(function));
      return;
    }
  }

  static ssize_t writeUnlessCommit(int descriptor, const void* bytes, size_t size, off_t offset) {
    constexpr std::size_t frameHeaderSize = 24;
    const std::string_view header(static_cast<const char*>(bytes), size);
    const bool isCommit = size == frameHeaderSize && header.substr(4, 4) != std::string_view("\0\0\0\0", 4);
    const std::string file = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor));
    if (!isCommit || !file.ends_with("/depot.db-wal")) return original(descriptor, bytes, size, offset);
    errno = ENOSPC;
    return -1;
  }

  static inline Write original = nullptr;
};

TEST(FullDisk, InTheCommitOfTwoDatabasesMayLeaveTheChangesOfOne) {
  createShopAndDepot();
  TestClient client("master");
  {
    const ScopedFailureAtCommit failure;
    EXPECT_EQ(bookInBoth(client, 1), "(-1) ; (1) ; (1) ; !3950");
  }
  const std::string message = TestClient::lastMessage();
  EXPECT_NE(message.find("depot"), std::string::npos) << message;
  EXPECT_NE(message.find("may have their changes"), std::string::npos) << message;
  EXPECT_NE(message.find("The disk is full."), std::string::npos) << message;
  EXPECT_EQ(message.find("rolled back"), std::string::npos) << message;
  EXPECT_EQ(countsOf(1), "1 ; 0");
  EXPECT_EQ(bookInBoth(client, 2), "(-1) ; (1) ; (1) ; (1)");
}

TEST(FullDisk, LimitOnTheSizeOfFilesIsNamedAndUndoesTheChange) {
  TestClient client;
  client.run("create table n (a int not null)");
  for (const char* statements : {"insert n values (1)", "begin tran insert n values (1) commit tran"}) {
    {
      const ScopedFullDisk fullDisk(/*maxFileSize=*/1 << 12);
      EXPECT_NE(client.run(statements).find("!50000"), std::string::npos) << statements;
    }
    EXPECT_NE(TestClient::lastMessage().find("File too large (the limit is that of ulimit"), std::string::npos)
        << TestClient::lastMessage();
    EXPECT_EQ(client.run("select count(*) from n"), "0") << statements;
  }
}

TEST(FullDisk, OfTheTemporaryFilesIsNotThatOfTheDatabase) {
  TestClient client;
  client.run("create table h (id int identity, a varchar(100)) insert h (a) values ('x')");
  for (int i = 0; i < 16; i++) client.run("insert h (a) select replicate('z', 60) from h");

  const std::filesystem::path temporaryFolder = Server::folderOf("") / "temporary";
  runWithSmallDisk(temporaryFolder, /*kilobytes=*/100, [&] {
    sqlite3_temp_directory = sqlite3_mprintf("%s", temporaryFolder.c_str());
    TestClient ownClient;
    EXPECT_NE(ownClient.run("select a from h order by a, id").find("!50000"), std::string::npos);
    EXPECT_NE(TestClient::lastMessage().find("temporary files: The disk is full"), std::string::npos) << TestClient::lastMessage();
  });
}

}  // namespace
}  // namespace platform::sqlserver
