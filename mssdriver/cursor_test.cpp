// Tests cursors and the host's slots through the driver's exported routine.
#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/database/driver.h"
#include "hostapi/database/transaction.h"
#include "include/kqmss80.h"
#include "platform/sqlserver/errorcode.h"

namespace {

struct Cursors : testing::Test {
  using enum DbOperation;
  using ErrorCode = platform::sqlserver::ErrorCode;

  Cursors() {
    EXPECT_TRUE(owner.connect() && owner.run("create database stock use stock"));
    EXPECT_TRUE(
        owner.run("create table part (no int not null primary key, name varchar(10) null) create table other (name char(1) null) "
                  "insert part values (3, 'cog') insert part values (1, 'axle') insert part values (2, 'bolt')"));
    EXPECT_TRUE(stranger.connect());
  }

  int send(DbOperation operation, const char* text = "") {
    block.operation = operation;
    block.argText = text;
    KQ_DB_Rout(&block);
    return block.returnCode;
  }

  void describeAndBind() {
    send(cursorColumnCount);
    slots.assign(block.result, {});
    block.describedColumns = &slots;
    EXPECT_EQ(send(cursorDescribe), dbSuccess);
    EXPECT_EQ(send(cursorBind), dbSuccess);
  }

  void open(const char* select, const char* settings = "") {
    const vm::DbParm parm = vm::DbParm::parse(settings);
    setArguments(owner.block(), dbrequest::applyDbParm, &parm);
    owner.request(DbOperation::applyDbParm);
    block.arg2 = toDbArgument(&owner.block());
    EXPECT_EQ(send(shareConnection), dbSuccess);
    EXPECT_EQ(send(execute, select), dbSuccess) << block.messageText;
    describeAndBind();
  }

  // Returns the values of the fetched row, or the return code after an exclamation mark.
  std::string row(DbOperation fetchOperation) {
    if (send(fetchOperation) != dbSuccess) return "!" + std::to_string(block.returnCode);

    std::string text;
    for (const DbColumnSlot& slot : slots) {
      if (&slot != &slots.front()) text += '|';
      if (const auto* number = std::get_if<std::int64_t>(&slot.value)) text += std::to_string(*number);
      if (const auto* decimal = std::get_if<vm::Decimal>(&slot.value)) text += decimal->toString();
      if (const auto* string = std::get_if<std::string>(&slot.value)) text += *string;
    }
    return text;
  }

  vm::Transaction owner{{.dbms = "MSS", .dbParm = "secure=1", .autoCommit = true}};
  vm::Transaction stranger{{.dbms = "MSS", .database = "stock", .dbParm = "secure=1", .autoCommit = true}};
  DbTransaction block;
  std::vector<DbColumnSlot> slots;
};

TEST_F(Cursors, ScrollAndReportEachEnd) {
  const struct {
    DbOperation fetch;
    const char* expected;
  } steps[] = {
      {cursorFetchLast, "3|cog"},  {cursorFetchPrevious, "2|bolt"}, {cursorFetchRelative, "2|bolt"}, {cursorFetchFirst, "1|axle"},
      {cursorFetchPrevious, "!3"}, {cursorFetchNext, "1|axle"},     {cursorFetchLast, "3|cog"},      {cursorFetchNext, "!3"},
      {cursorFetchNext, "!3"},     {cursorFetchPrevious, "3|cog"},  {cursorFetchAbsolute, "!3"},     {cursorFetchNext, "1|axle"},
  };
  for (const char* select : {"select * from part order by 2", "select no + 0, name from part order by no"}) {
    open(select);
    for (const auto& [fetch, expected] : steps) EXPECT_EQ(row(fetch), expected) << select << ", operation " << int(fetch);
  }

  open("select no from part where no > 9");
  for (const DbOperation fetch : {cursorFetchFirst, cursorFetchPrevious, cursorFetchLast}) EXPECT_EQ(row(fetch), "!3");
  open("select no from part order by no", "CursorScroll=forward");
  EXPECT_EQ(row(cursorFetchNext), "1");
  EXPECT_EQ(send(cursorFetchLast), int(ErrorCode::notSupported));
}

TEST_F(Cursors, ChangeAndDeleteOnlyTheCurrentRow) {
  open("select no, name from part order by no");
  EXPECT_EQ(send(execute, "delete part"), int(ErrorCode::cursorHasNoRow));
  row(cursorFetchFirst);
  EXPECT_EQ(send(execute, "update part set name = 'arm' where current of c"), dbSuccess) << block.messageText;
  EXPECT_EQ(send(execute, " UPDATE part set name = name + 's'"), dbSuccess);
  EXPECT_EQ(send(execute, "update part set no = 2"), int(ErrorCode::duplicateKeyInConstraint));
  EXPECT_EQ(send(execute, "update other set name = 'x'"), int(ErrorCode::tableNotInCursor));
  EXPECT_EQ(send(execute, "delete from other where current of c"), int(ErrorCode::tableNotInCursor));
  EXPECT_EQ(send(execute, "insert part values (4, 'disc')"), dbFailed);

  EXPECT_EQ(row(cursorFetchNext), "2|bolt");
  EXPECT_EQ(send(execute, " DELETE "), dbSuccess);
  send(countRows);
  EXPECT_EQ(block.result, 1);
  EXPECT_EQ(row(cursorFetchRelative), "!3");
  EXPECT_EQ(row(cursorFetchNext), "3|cog");
  EXPECT_EQ(row(cursorFetchPrevious), "1|arms");

  send(disconnect);
  EXPECT_TRUE(owner.run("delete part"));
  EXPECT_EQ(owner.rowsAffected(), 2);
}

TEST_F(Cursors, SettingsDecideWhatAChangeByAnotherUserMeans) {
  const struct {
    const char* settings;
    ErrorCode refusal;
    const char* refetched;
  } cases[] = {
      {"", ErrorCode::timestampChanged, "COG"},
      {"CursorLock=optval,CursorScroll=Keyset", ErrorCode::timestampChanged, "COG"},
      {"CursorLock=ReadOnly", ErrorCode::cursorIsReadOnly, "COG"},
      {"CursorLock=Opt,CursorScroll=-2", ErrorCode::cursorIsReadOnly, "cog"},
  };
  for (const auto& [settings, refusal, refetched] : cases) {
    ASSERT_TRUE(stranger.run("update part set name = 'cog' where no = 3"));
    open("select name from part where no = 3", settings);
    row(cursorFetchNext);
    ASSERT_TRUE(stranger.run("update part set name = 'COG' where no = 3"));
    EXPECT_EQ(send(execute, "update part set name = 'mine'"), int(refusal)) << settings;
    EXPECT_EQ(send(execute, "delete part"), int(refusal)) << settings;
    EXPECT_EQ(row(cursorFetchRelative), refetched) << settings;
  }
}

TEST_F(Cursors, LockingCursorKeepsOtherWritersOutUntilTheRollback) {
  vm::Transaction impatient({.dbms = "MSS", .database = "stock", .dbParm = "secure=1,Async=1", .autoCommit = true});
  ASSERT_TRUE(impatient.connect() && owner.begin());
  impatient.block().idleCallback = [&] { impatient.cancel(); };
  open("select name from part where no = 3", "CursorLock=Lock");
  EXPECT_FALSE(impatient.run("delete part"));

  row(cursorFetchNext);
  EXPECT_EQ(send(execute, "update part set name = 'mine'"), dbSuccess);
  ASSERT_TRUE(owner.rollback());
  EXPECT_EQ(row(cursorFetchRelative), "cog");
}

TEST_F(Cursors, LockingCursorDoesNotOverwriteAChangeFromBeforeItsTransaction) {
  open("select name from part where no = 3", "CursorLock=Lock");
  row(cursorFetchNext);
  ASSERT_TRUE(stranger.run("update part set name = 'theirs'") && owner.begin());
  EXPECT_EQ(send(execute, "update part set name = 'mine'"), int(ErrorCode::timestampChanged));
}

TEST_F(Cursors, NewTableOfTheSameNameIsNotTakenForTheOldOne) {
  ASSERT_TRUE(owner.run("insert other values ('a')"));
  open("select name from other");
  ASSERT_TRUE(stranger.run("drop table other create table other (name char(1) null) insert other values ('b')"));
  EXPECT_EQ(send(cursorFetchNext), int(ErrorCode::notSupported));
}

TEST_F(Cursors, FloatDeliveredAsDecimalKeepsTheDecimalsThatFit) {
  open("select convert(float, 1.1), convert(float, -1234.1), convert(float, 0.1)");
  for (DbColumnSlot& slot : slots) slot.valueType = DbValueType::decimal;
  send(cursorBind);
  EXPECT_EQ(row(cursorFetchNext), "1.10000000000000009|-1234.09999999999991|0.100000000000000006");
}

TEST_F(Cursors, SlotsReadTheResultSetsOfAProcedureCall) {
  ASSERT_TRUE(
      owner.run("create procedure two as select convert(money, 1.2345), convert(real, 0.375), name, 7.50 from part where no = 1 "
                "update part set name = name select count(*) from part"));
  open("select no from part");
  ASSERT_EQ(send(execute, "exec two"), dbSuccess);
  describeAndBind();

  const struct {
    int length;
    DbValueType valueType;
    DbServerType serverType;
  } expected[] = {{44, DbValueType::decimal, DbServerType::money},
                  {44, DbValueType::float32, DbServerType::floatingPoint},
                  {11, DbValueType::character, DbServerType::none},
                  {44, DbValueType::decimal, DbServerType::decimal}};
  ASSERT_EQ(slots.size(), std::size(expected));
  for (std::size_t i = 0; i < slots.size(); i++) {
    EXPECT_EQ(slots[i].length, expected[i].length) << i;
    EXPECT_EQ(slots[i].valueType, expected[i].valueType) << i;
    EXPECT_EQ(slots[i].serverType, expected[i].serverType) << i;
  }

  slots[1] = {.valueType = DbValueType::decimal, .decimals = 1};
  send(cursorBind);
  EXPECT_EQ(row(cursorFetchNext), "1.2345|0.4|axle|7.50");
  EXPECT_EQ(send(cursorFetchNext), dbNoMoreRows);
  EXPECT_EQ(send(cursorBind), dbFailed) << "there are more slots than columns now";
  describeAndBind();
  EXPECT_EQ(row(cursorFetchNext), "3");
  EXPECT_EQ(send(cursorFetchNext), dbNoMoreResults);
  EXPECT_EQ(send(cursorFetchFirst), dbFailed);
}

}  // namespace
