// Tests the driver as a host uses it, through one block and the exported routine.
#include "hostapi/database/driver.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdint>
#include <string>
#include <tuple>
#include <variant>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "include/kqmss80.h"
#include "platform/sqlserver/errorcode.h"
#include "platform/window/display.h"
#include "platform/window/messages.h"

namespace {

using Op = DbOperation;
using platform::sqlserver::ErrorCode;

// Makes a request and returns its return code.
int request(DbTransaction& block, DbOperation operation) {
  block.operation = operation;
  KQ_DB_Rout(&block);
  return block.returnCode;
}

// The block is connected to a new, empty database.
class Driver : public testing::Test {
 protected:
  // The values of arg1 for Op::executeOrDescribe and Op::describeColumns.
  static constexpr DbArgument describeOnly = 0;
  static constexpr DbArgument reallyRun = 1;

  // With the table of connectAsynchronously(), this query would run for days.
  static constexpr const char* endlessQuery = "select count(*) from n a, n b, n c, n d where a.a + b.a + c.a + d.a = 0";

  DbTransaction block;

  Driver() {
    block.dbParm = "secure=1";
    send(Op::connect);
    run("create database shop");
    block.database = "shop";
    send(Op::prepareSession);
  }

  int send(DbOperation operation, const char* text = "", DbArgument arg1 = reallyRun) {
    block.argText = text;
    block.arg1 = arg1;
    return request(block, operation);
  }

  int run(const char* sql) { return send(Op::execute, sql); }

  std::int64_t selectNumber(const char* sql) {
    run(sql);
    send(Op::describeColumns);
    send(Op::bindColumns);
    send(Op::fetch);
    const DbValue value = block.description->at(0).value;
    send(Op::cancel);
    return std::get<std::int64_t>(value);
  }

  // Returns the text result of a request, or an empty string if the result is null.
  std::string requestText(DbOperation operation, DbArgument arg1, DbArgument arg2) {
    block.arg2 = arg2;
    send(operation, "", arg1);
    return block.result ? reinterpret_cast<const char*>(block.result) : "";
  }

  // Creates the table n with 1024 rows and connects again in asynchronous mode.
  void connectAsynchronously() {
    run("create table n (a int not null) insert n values (1) insert n values (2)");
    for (int i = 0; i < 9; i++) run("insert n select a from n");

    block.dbParm = "secure=1,Async=1,DbGetTime=30";
    send(Op::connect);
    send(Op::prepareSession);
  }

  void expectEndlessQueryIsCancelledQuickly() {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(run(endlessQuery), dbFailed);
    EXPECT_EQ(block.messageText, "Request has been cancelled.");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20)) << "the time limit has ended it instead";
    EXPECT_EQ(block.state, DbTransaction::idle);

    block.idleCallback = nullptr;
    EXPECT_EQ(selectNumber("select count(*) from n"), 1024);
  }
};

TEST_F(Driver, DescribesBindsAndFetchesEachType) {
  EXPECT_EQ(run("create table part (no int not null, name varchar(20) null, price money null, weight decimal(10,3) null, "
                "made datetime null, used bit not null, code varbinary(4) null, timestamp)"),
            dbSuccess);
  EXPECT_EQ(run("insert part values (1, 'Bolt', -12.5, 1.25, '2-29-2000 6:5:4.007', 1, 0x0a00ff, null) "
                "insert part values (2, null, null, null, null, 0, null, null)"),
            dbSuccess);
  EXPECT_EQ(send(Op::countRows), dbSuccess);
  EXPECT_EQ(block.result, 1);

  ASSERT_EQ(run("select * from part order by no"), dbSuccess);
  ASSERT_EQ(send(Op::describeColumns), dbSuccess);
  std::vector<DbColumnInfo>& columns = *block.description;
  enum { no, name, price, weight, made, used, code, timestamp };
  const struct {
    const char* name;
    DbValueType valueType;
    DbServerType serverType;
    int bufferLength;
  } expected[] = {
      {"no", DbValueType::int32, DbServerType::integer, 4},        {"name", DbValueType::varchar, DbServerType::varchar, 21},
      {"price", DbValueType::money, DbServerType::money, 44},      {"weight", DbValueType::decimal, DbServerType::decimal, 88},
      {"made", DbValueType::dateTime, DbServerType::dateTime, 20}, {"used", DbValueType::bit, DbServerType::bit, 1},
      {"code", DbValueType::binary, DbServerType::varbinary, 8},   {"timestamp", DbValueType::timestamp, DbServerType::timestamp, 8},
  };
  ASSERT_EQ(columns.size(), std::size(expected));
  for (std::size_t i = 0; i < columns.size(); i++) {
    EXPECT_EQ(columns[i].name, expected[i].name);
    EXPECT_EQ(columns[i].valueType, expected[i].valueType) << expected[i].name;
    EXPECT_EQ(columns[i].serverType, expected[i].serverType) << expected[i].name;
    EXPECT_EQ(columns[i].bufferLength, expected[i].bufferLength) << expected[i].name;
  }

  // The host may ask for other value types before it binds.
  columns[no].valueType = DbValueType::float64;
  columns[price].valueType = DbValueType::decimal;
  ASSERT_EQ(send(Op::bindColumns), dbSuccess);

  ASSERT_EQ(send(Op::fetch), dbSuccess);
  EXPECT_EQ(std::get<double>(columns[no].value), 1);
  EXPECT_EQ(std::get<std::string>(columns[name].value), "Bolt");
  EXPECT_EQ(std::get<vm::Decimal>(columns[price].value).toString(), "-12.5000");
  EXPECT_EQ(std::get<vm::Decimal>(columns[weight].value).toString(), "1.250");
  EXPECT_EQ(std::get<std::int64_t>(columns[used].value), 1);
  EXPECT_EQ(std::get<std::string>(columns[code].value), std::string("\x0a\0\xff", 3));
  EXPECT_EQ(std::get<std::string>(columns[timestamp].value).size(), 18u);
  EXPECT_EQ(std::get<std::string>(columns[timestamp].value).substr(0, 2), "0x");

  // The server stores 7 milliseconds as 2/300 of a second, which come back as 6 milliseconds.
  const auto date = std::get<VnDateTime>(columns[made].value);
  EXPECT_EQ(std::tuple(date.year, date.month, date.day, date.hour, date.minute, date.second, date.microseconds),
            std::tuple(100, 1, 29, 6, 5, 4, 6000u));

  ASSERT_EQ(send(Op::fetch), dbSuccess);
  for (const int column : {name, price, weight, made, code}) {
    EXPECT_TRUE(std::holds_alternative<std::monostate>(columns[column].value)) << columns[column].name;
  }

  EXPECT_EQ(send(Op::fetch), dbNoMoreRows);
  EXPECT_EQ(block.sqlCode, dbSqlNotFound);
}

TEST_F(Driver, ReportsFailuresWithTheServersNumberAndText) {
  run("create table n (a int not null primary key)");
  const struct {
    const char* sql;
    ErrorCode error;
  } cases[] = {
      {"select * from nosuch", ErrorCode::invalidObjectName},
      {"selec a from n", ErrorCode::syntaxError},
      {"insert n values (1) insert n values (1)", ErrorCode::duplicateKeyInConstraint},
      {"insert n values (3000000000)", ErrorCode::valueOutOfRange},
      {"select 1/0", ErrorCode::divisionByZero},
  };
  for (const auto& [sql, error] : cases) {
    EXPECT_EQ(run(sql), int(error)) << sql;
    EXPECT_NE(block.messageText, "") << sql;
    EXPECT_EQ(block.sqlCode, dbSqlError) << sql;
  }
  EXPECT_EQ(selectNumber("select count(*) from n"), 1);

  EXPECT_EQ(run("select a from n"), dbSuccess);
  EXPECT_EQ(run("delete n"), int(ErrorCode::resultsPending));
  send(Op::cancel);
  EXPECT_EQ(selectNumber("select count(*) from n"), 1);
}

TEST_F(Driver, IgnorableMessageLeavesItsNumberInTheBlock) {
  EXPECT_EQ(run("commit tran"), dbSuccess);
  EXPECT_EQ(block.arg5, DbArgument(ErrorCode::commitWithoutBegin));
  EXPECT_EQ(block.result, 1);
}

TEST_F(Driver, RefusesNullAddresses) {
  run("create table n (id int identity, a int null) insert n (a) values (1)");
  DbValue identity;
  const struct {
    DbOperation operation;
    const void* arg2;
    const char* arg3;
  } cases[] = {{Op::dateTimeLiteral, nullptr, nullptr}, {Op::readIdentity, nullptr, "n"}, {Op::readIdentity, &identity, nullptr}};
  for (const auto& [operation, arg2, arg3] : cases) {
    block.arg2 = toDbArgument(arg2);
    block.arg3 = toDbArgument(arg3);
    EXPECT_EQ(send(operation), dbFailed) << int(operation);
    EXPECT_NE(block.messageText, "");
  }
}

TEST_F(Driver, DescribingAStatementChangesNothing) {
  run("create table n (a int not null) insert n values (1)");

  EXPECT_EQ(send(Op::executeOrDescribe, "delete n", describeOnly), dbSuccess);
  EXPECT_EQ(send(Op::describeColumns, "", describeOnly), dbSuccess);
  EXPECT_EQ(selectNumber("select count(*) from n"), 1);

  // The next statement really runs even if the host has not asked for the description.
  EXPECT_EQ(send(Op::executeOrDescribe, "delete n", describeOnly), dbSuccess);
  EXPECT_EQ(run("insert n values (2)"), dbSuccess);
  EXPECT_EQ(selectNumber("select count(*) from n"), 2);
  EXPECT_EQ(send(Op::executeOrDescribe, "delete n", describeOnly), dbSuccess);
  EXPECT_EQ(send(Op::executeToResultSet, "insert n values (3) select a from n", 1), dbSuccess);
  send(Op::cancel);
  EXPECT_EQ(selectNumber("select count(*) from n"), 3);

  EXPECT_EQ(send(Op::executeOrDescribe, "select a, a + 1 b from n", describeOnly), dbSuccess);
  EXPECT_EQ(send(Op::describeColumns, "", describeOnly), dbSuccess);
  EXPECT_EQ(block.description->size(), 2u);
}

TEST_F(Driver, CheckingAStatementChangesNothingAndLetsTheNextOneRun) {
  run("create table n (a int not null) insert n values (1)");
  const struct {
    const char* sql;
    bool isValid;
  } cases[] = {
      {"delete n", true}, {"delete n /* open", false}, {"delete n delet n", false}, {"select b from n", false}, {"delete n -- why", true}};
  for (const auto& [sql, isValid] : cases) {
    EXPECT_EQ(send(Op::checkStatement, sql) == dbSuccess, isValid) << sql << ": " << block.messageText;
    EXPECT_EQ(selectNumber("select count(*) from n"), 1) << sql;
  }
}

TEST_F(Driver, AllowsOnlyACancelDuringAnAsynchronousStatement) {
  connectAsynchronously();
  DbTransaction sibling;
  sibling.joinWith = &block;
  request(sibling, Op::connect);
  sibling.argText = "delete n";

  int nestedReturnCode = dbSuccess;
  block.idleCallback = [&] {
    nestedReturnCode = run("delete n");
    request(sibling, Op::execute);
    send(Op::cancel);
  };
  expectEndlessQueryIsCancelledQuickly();
  EXPECT_EQ(nestedReturnCode, dbFailed);
  EXPECT_EQ(sibling.returnCode, dbFailed) << "the whole session is busy";
}

TEST_F(Driver, CtrlCCancelsAnAsynchronousStatement) {
  connectAsynchronously();
  for (const bool isDown : {true, false}) {
    platform::keyInput(platform::VK_CONTROL, isDown);
    platform::keyInput('C', isDown);
  }
  expectEndlessQueryIsCancelledQuickly();
}

TEST_F(Driver, WritesDateLiteralsAndTypeDeclarations) {
  const auto literal = [&](VnDateTime value) { return requestText(Op::dateTimeLiteral, 0, toDbArgument(&value)); };
  EXPECT_EQ(literal({123456, 99, 11, 31, 23, 59, 58, 0}), "'12-31-1999 23:59:58.123'");
  EXPECT_EQ(literal({123456, VN_NO_YEAR, 0, 0, 23, 59, 58, 0}), "'23:59:58.123'");
  EXPECT_EQ(literal({0, 99, 11, 31, VN_NO_HOUR, 0, 0, 0}), "'12-31-1999'");

  EXPECT_EQ(literal({0, 45 - VN_BASE_YEAR, 11, 31, VN_NO_HOUR, 0, 0, 0}), "'12-31-0045'") << "With two digits, it would be 2045.";

  EXPECT_EQ(literal({998999, 99, 11, 31, 23, 59, 59, 0}), "'12-31-1999 23:59:59.998'");
  EXPECT_EQ(literal({999999, 99, 11, 31, 23, 59, 59, 0}), "'12-31-1999 23:59:59.997'") << "The server would round it up to the next day.";

  // The server would read the usual order as another day.
  send(Op::execute, "set dateformat dmy");
  EXPECT_EQ(literal({0, 99, 2, 4, VN_NO_HOUR, 0, 0, 0}), "'4-3-1999'");

  const auto declaration = [&](DbServerType type, int length = 0, int scale = 0) {
    return requestText(Op::typeDeclaration, DbArgument(type), length | scale << 16);
  };
  EXPECT_EQ(declaration(DbServerType::numeric, 10, 2), "numeric(10,2)");
  EXPECT_EQ(declaration(DbServerType::identityInteger), "int");
  EXPECT_EQ(declaration(DbServerType::binary, 16), "binary(16)");
  EXPECT_EQ(declaration(DbServerType(25)), "") << "there is no such type";
}

TEST_F(Driver, CapabilitiesFollowTheSettingsAndTheUser) {
  struct Case {
    DbOperation question;
    DbArgument byDefault;
    DbArgument afterChange;
  };
  const Case cases[] = {
      {Op::textLimit, 3999, 32768}, {Op::bindsStatically, 1, 0}, {Op::excludesDateTimesFromWhere, 1, 0}, {Op::isVersion7OrLater, 0, 0},
      {Op::isBeforeVersion6, 0, 0}, {Op::canManageUsers, 1, 0},  {Op::canManageSecurity, 1, 0},
  };
  const auto resultOf = [&](DbOperation question) {
    EXPECT_EQ(request(block, question), dbSuccess) << int(question);
    return block.result;
  };

  request(block, Op::findUserName);
  for (const Case& test : cases) EXPECT_EQ(resultOf(test.question), test.byDefault) << int(test.question);

  const vm::DbParm parm = vm::DbParm::parse("dbtextlimit='32768',StaticBind=0,DateTimeAllowed='Yes'");
  block.arg2 = toDbArgument(&parm);
  request(block, Op::applyDbParm);
  block.userName = "lena";
  for (const Case& test : cases) EXPECT_EQ(resultOf(test.question), test.afterChange) << int(test.question);
}

TEST(DriverWithoutConnection, RefusedLoginLeavesNoConnection) {
  DbTransaction block;
  const auto connect = [&](const char* login, const char* password, const char* server = "") {
    block.logId = login;
    block.logPass = password;
    block.serverName = server;
    return request(block, Op::connect);
  };
  EXPECT_EQ(connect("", ""), dbLoginNameMissing);
  EXPECT_EQ(block.messageText, "Invalid login id entered");
  EXPECT_EQ(connect("sa", "secret"), dbSuccess) << "the first login of a new server becomes its administrator";

  EXPECT_EQ(connect("sa", "guess"), int(ErrorCode::loginFailed));
  EXPECT_NE(block.messageText, "");
  EXPECT_FALSE(block.connected);
  EXPECT_EQ(block.connection, nullptr);

  EXPECT_EQ(connect("sa", "secret", "nosuch"), int(ErrorCode::unknownServer));
}

TEST(DriverWithoutConnection, FailsRequestsThatNeedOneAndIgnoresUnknownOperations) {
  DbTransaction block;
  EXPECT_EQ(request(block, Op::selectBlob), dbFailed);
  EXPECT_NE(block.messageText.find("no connection"), std::string::npos);

  for (const int unknownCode : {0, -5, 18, 284, 316}) EXPECT_EQ(request(block, DbOperation(unknownCode)), dbSuccess) << unknownCode;
}

}  // namespace
