// Tests large values through vm::Transaction.
#include <gtest/gtest.h>

#include <cstddef>
#include <optional>
#include <string>

#include "hostapi/database/transaction.h"
#include "platform/sqlserver/errorcode.h"

namespace {

struct Blobs : testing::Test {
  using ErrorCode = platform::sqlserver::ErrorCode;

  Blobs() {
    vm::Transaction server({.dbms = "MSS", .dbParm = "secure=1"});
    EXPECT_TRUE(server.connect() && server.run("create database files") && database.connect());
    EXPECT_TRUE(database.run("create table docs (id int not null, body text null, photo image null, code varbinary(4) null, timestamp) "
                             "insert docs (id) values (1) insert docs (id, body) values (2, 'second') insert docs (id) values (3)") &&
                database.commit());
  }

  static std::string everyByteValue(std::size_t size) {
    std::string bytes(size, '\0');
    for (std::size_t i = 0; i < size; i++) bytes[i] = char(i + i / 256);
    return bytes;
  }

  std::optional<std::string> read(const char* column, int id) {
    return database.selectBlob(column, "from docs where id = " + std::to_string(id));
  }

  vm::Transaction database{{.dbms = "MSS", .database = "files", .dbParm = "secure=1,DBTEXTLIMIT=100"}};
};

TEST_F(Blobs, RoundTripInsideATransactionWhileRowsArePending) {
  const struct {
    const char* column;
    std::string value;
  } cases[] = {{"photo", everyByteValue(5'000'000)}, {"body", everyByteValue(1000)}, {"code", {"\x0a\0\xff", 3}}};
  const auto timestamp = read("timestamp", 1);

  ASSERT_TRUE(database.prepare("select id from docs") && database.execute() && database.fetch());
  for (const auto& [column, value] : cases) {
    EXPECT_EQ(read("timestamp", 1), timestamp) << "before " << column;
    EXPECT_TRUE(database.updateBlob("docs", column, " FROM docs WHERE id = 1", value)) << database.message();
    EXPECT_EQ(database.rowsAffected(), 1);
    EXPECT_TRUE(read(column, 1) == value) << column;
    EXPECT_EQ(read(column, 3), std::nullopt);
  }
  EXPECT_TRUE(database.fetch() && database.fetch() && !database.fetch());

  ASSERT_TRUE(database.rollback());
  for (const auto& written : cases) EXPECT_EQ(read(written.column, 1), std::nullopt);
  EXPECT_EQ(database.returnCode(), dbSuccess);
}

TEST_F(Blobs, EmptyValueAndMissingRowAreNoFailures) {
  for (const char* column : {"body", "photo", "code"}) {
    EXPECT_TRUE(database.updateBlob("docs", column, "where id = 1", "")) << database.message();
    EXPECT_EQ(read(column, 1), "");
    EXPECT_TRUE(database.updateBlob("docs", column, "where id = 9", "x"));
    EXPECT_EQ(database.rowsAffected(), 0);
    EXPECT_EQ(read(column, 9), std::nullopt);
    EXPECT_EQ(database.returnCode(), dbSuccess);
  }
}

// The client library for the network cannot read a byte that the code page leaves free, and warns.
TEST_F(Blobs, UnreadableLetterIsNoFailureOfTheNextRequest) {
  EXPECT_TRUE(database.updateBlob("docs", "body", "where id = 1", "a\x81")) << database.message();
  EXPECT_TRUE(read("body", 1));
  EXPECT_TRUE(database.updateBlob("docs", "body", "where id = 1", "b")) << database.message();
}

TEST_F(Blobs, MisuseFailsAndWritesNothing) {
  const struct {
    const char* column;
    const char* where;
    std::size_t size;
    int returnCode;
  } cases[] = {
      {"body", "", 1, dbFailed},
      {"body", " FROM docs /* where */", 1, dbFailed},
      {"code", "where id = 2", 256, dbFailed},
      {"id", "where id = 2", 1, dbBlobMisused},
      {"body", "where nosuch = 2", 1, int(ErrorCode::invalidColumnName)},
      {"body", "where id = 2 delete docs", 1, int(ErrorCode::notSupported)},
  };
  for (const auto& [column, where, size, returnCode] : cases) {
    EXPECT_FALSE(database.updateBlob("docs", column, where, std::string(size, 'x')));
    EXPECT_EQ(database.returnCode(), returnCode) << column << " " << where;
  }
  EXPECT_EQ(read("body", 2), "second");

  EXPECT_EQ(database.selectBlob("body", "from docs where id > 1"), std::nullopt);
  EXPECT_EQ(database.message(), "Long read operation detected multiple rows present");
  EXPECT_EQ(read("id", 1), std::nullopt);
  EXPECT_EQ(database.message(), "Column 'id' must be text or image data type.");
}

TEST_F(Blobs, WhateverAColumnOrTableIsCalledIsOnlyAName) {
  ASSERT_TRUE(database.run("create table [or'ders] (id int, [a \"b\"] text null, [x]] from docs] image null) "
                           "insert [or'ders] values (1, null, null)") &&
              database.commit());
  const struct {
    const char* table;
    const char* column;
  } places[] = {{"or'ders", "a \"b\""}, {"dbo.or'ders", "x] from docs"}, {"[or'ders]", "[a \"b\"]"}};
  for (const auto& [table, column] : places) {
    EXPECT_TRUE(database.updateBlob(table, column, "where id = 1", table)) << database.message();
    EXPECT_EQ(database.selectBlob(column, "from [or'ders] where id = 1"), table) << database.message();
  }

  EXPECT_FALSE(database.updateBlob("docs", "body = null where id = 2 delete docs --", "where id = 2", "x"));
  EXPECT_FALSE(database.updateBlob("docs set body = null --", "body", "where id = 2", "x"));
  EXPECT_EQ(database.selectBlob("body from docs where id = 2 delete docs --", "from docs where id = 2"), std::nullopt);
  EXPECT_EQ(read("body", 2), "second");
}

TEST_F(Blobs, SecondTransactionIsUsedUnlessReadsAreOptimized) {
  vm::Transaction other({.dbms = "MSS", .database = "files", .dbParm = "secure=1,OptSelectBlob=1"});
  ASSERT_TRUE(other.connect());
  other.block().secondTransaction = &database.block();
  ASSERT_TRUE(database.begin() && other.updateBlob("docs", "body", "where id = 2", "uncommitted"));
  EXPECT_EQ(read("body", 2), "uncommitted");
  EXPECT_EQ(other.selectBlob("body", "from docs where id = 2"), "second");
}

}  // namespace
