// Tests vm::Transaction together with this driver and the embedded server, on the database of a small shop.
#include "hostapi/database/transaction.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <variant>

#include "hostapi/database/sqlname.h"
#include "mssdriver/connection.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/sqlserver/errorcode.h"
#include "platform/sqlserver/testing/testlistener.h"
#include "platform/text/testing/scopedcodepage.h"

namespace {

using platform::sqlserver::ErrorCode;
using vm::Transaction;

Transaction::Settings shopSettings() { return {.dbms = "MSS", .database = "shop", .dbParm = "secure=1"}; }

// Returns one line for each row, with "|" between the values, or the error if the query fails.
std::string rowsOf(Transaction& database, const std::string& sql) {
  if (!database.prepare(sql) || !database.execute()) return std::to_string(database.returnCode()) + " " + database.message();

  std::string text;
  while (database.fetch()) {
    for (const DbColumnInfo& column : database.columns()) {
      if (const auto* number = std::get_if<std::int64_t>(&column.value)) text += std::to_string(*number);
      if (const auto* decimal = std::get_if<vm::Decimal>(&column.value)) text += decimal->toString();
      if (const auto* string = std::get_if<std::string>(&column.value)) text += *string;
      text += &column == &database.columns().back() ? "\n" : "|";
    }
  }
  return database.returnCode() == dbNoMoreRows ? text : database.message();
}

// The tables and their first rows are created in a transaction that is still open when the test starts.
struct ShopDatabase : testing::Test {
  Transaction database{shopSettings()};

  ShopDatabase() {
    Transaction server({.dbms = "MSS", .dbParm = "secure=1"});
    EXPECT_TRUE(server.connect() && server.run("create database shop")) << server.message();
    EXPECT_TRUE(database.connect()) << database.message();
    EXPECT_TRUE(
        database.run("create table customers (id int not null primary key, name varchar(40) not null, city varchar(30) not null)"
                     "create table products (id int not null primary key, name varchar(40) not null, price money not null)"
                     "create table orders (id int not null primary key, customer int not null references customers, "
                     "ordered datetime not null)"
                     "create table lines (ordernumber int not null references orders, line int not null, product int not null "
                     "references products, amount decimal(9,3) not null, primary key (ordernumber, line))"))
        << database.message();
    EXPECT_TRUE(
        database.run("insert customers values (1, 'Moser', 'Graz') insert customers values (2, 'Dubois', 'Lyon')"
                     "insert products values (1, 'Bolt', 0.0001) insert products values (2, 'Press', 9999999.9999)"));
  }
};

TEST_F(ShopDatabase, CommitFailsAfterATimeoutHasRolledBackEarlierChanges) {
  ASSERT_TRUE(database.run("create table n (a int not null) insert n values (1)"));
  for (int i = 0; i < 8; i++) ASSERT_TRUE(database.run("insert n select a from n"));
  ASSERT_TRUE(database.commit());

  Transaction::Settings settings = shopSettings();
  settings.dbParm += ",Async=1,DbGetTime=1";
  Transaction timed(settings);
  ASSERT_TRUE(timed.connect() && timed.run("insert n values (2)"));
  EXPECT_FALSE(timed.run("update n set a = (select count(*) from n a, n b, n c, n d, n e)"));
  EXPECT_EQ(timed.message(), "Request has been cancelled. The transaction has been rolled back.");

  EXPECT_TRUE(timed.run("insert n values (3)"));
  EXPECT_FALSE(timed.commit());
  EXPECT_TRUE(timed.run("insert n values (4)") && timed.commit()) << timed.message();
  EXPECT_EQ(rowsOf(database, "select a from n where a > 1"), "4\n");
}

TEST_F(ShopDatabase, ATimeLimitCanBeSetOnAnOpenConnection) {
  const Transaction::Settings settings = shopSettings();
  Transaction timed(settings);
  ASSERT_TRUE(timed.connect() && timed.changeSettings("Async=1,DbGetTime=1"));
  EXPECT_FALSE(timed.run("declare @i int set @i = 0 while @i < 400000000 set @i = @i + 1"));
  EXPECT_EQ(timed.message(), "Request has been cancelled.");
}

TEST(Connecting, GivesUpAServerThatIsSilentAfterTheLogin) {
  const platform::sqlserver::TestListener listener("(local)", {"--silent-at", "@@version"});
  const platform::sqlserver::Login login = listener.administrator();
  Transaction database(
      {.dbms = "MSS", .serverName = listener.address(), .logId = login.user, .logPass = login.password, .dbParm = "DbGetTime=1"});
  EXPECT_FALSE(database.connect());
  EXPECT_NE(database.message().find("does not answer"), std::string::npos) << database.message();
}

TEST_F(ShopDatabase, CommitOnAFullDiskReportsTheCause) {
  ASSERT_TRUE(database.commit() && database.run("delete customers"));

  const bool isCommitted = [&] {
    const platform::ScopedFullDisk fullDisk(0);
    return database.commit();
  }();

  EXPECT_FALSE(isCommitted);
  EXPECT_EQ(database.message(),
            "Database engine: disk I/O error: File too large (the limit is that of ulimit -f or of the disk's format). "
            "The transaction has been rolled back.");
  EXPECT_TRUE(database.run("delete customers where id = 1") && database.commit()) << database.message();
  EXPECT_EQ(rowsOf(database, "select id from customers"), "2\n");
}

TEST_F(ShopDatabase, TotalsOfFiveThousandOrdersAreExact) {
  for (int id = 1; id <= 5000; id++) {
    const std::string order = std::to_string(id);
    const std::string customerAndProduct = id % 2 ? "1" : "2";
    const std::string date = id % 4 < 2 ? "'2024-01-15'" : "'2024-02-15'";
    ASSERT_TRUE(database.run("insert orders values (" + order + ", " + customerAndProduct + ", " + date + ") " + "insert lines values (" +
                             order + ", 1, " + customerAndProduct + ", 1.001)"))
        << database.message();
  }
  ASSERT_TRUE(database.commit());
  EXPECT_EQ(rowsOf(database,
                   "select c.city, datepart(month, o.ordered) month, sum(p.price) total, sum(l.amount) amount from customers c, orders o, "
                   "lines l, products p where o.customer = c.id and l.ordernumber = o.id and p.id = l.product "
                   "group by c.city, datepart(month, o.ordered) order by c.city desc, month"),
            "Lyon|1|12499999999.8750|1251.250\nLyon|2|12499999999.8750|1251.250\n"
            "Graz|1|0.1250|1251.250\nGraz|2|0.1250|1251.250\n");
}

TEST_F(ShopDatabase, RollbackUndoesAllStatements) {
  ASSERT_TRUE(database.commit());
  ASSERT_TRUE(database.run("insert orders values (1, 1, '2024-01-15')") && database.run("update customers set city = 'Linz'"));
  EXPECT_EQ(database.rowsAffected(), 2);
  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(rowsOf(database, "select (select count(*) from orders), count(*) from customers where city = 'Linz'"), "0|0\n");
}

TEST_F(ShopDatabase, NoticesWhenTheServerEndsTheTransaction) {
  ASSERT_TRUE(database.commit());
  Transaction other(shopSettings());
  ASSERT_TRUE(other.connect() && other.run("insert orders values (1, 1, '2024-01-15')"));
  EXPECT_FALSE(database.run("insert orders values (2, 1, '2024-01-15')"));
  EXPECT_EQ(database.returnCode(), int(ErrorCode::deadlock));
  ASSERT_TRUE(other.rollback());
  ASSERT_TRUE(database.run("insert orders values (3, 1, '2024-01-15')") && database.rollback()) << database.message();
  EXPECT_EQ(rowsOf(database, "select count(*) from orders"), "0\n") << "the second insert has begun a new transaction";

  // Statements may begin and end transactions, too.
  ASSERT_TRUE(database.run("begin tran insert orders values (4, 1, '2024-01-15')") && database.commit()) << database.message();
  ASSERT_TRUE(other.run("insert orders values (5, 1, '2024-01-15') commit tran") && other.commit()) << other.message();
  EXPECT_EQ(rowsOf(other, "select count(*) from orders"), "2\n");
}

TEST_F(ShopDatabase, ErrorMessagesNameTheItem) {
  const struct {
    const char* sql;
    ErrorCode code;
    const char* item;
  } cases[] = {
      {"select * from custmers", ErrorCode::invalidObjectName, "custmers"},
      {"insert customers values (1, 'Again', 'Graz')", ErrorCode::duplicateKeyInConstraint, "customers"},
      {"insert customers values (3, replicate('x', 41), 'Graz')", ErrorCode::textTooLong, "name"},
      {"insert lines values (1, 1, 1, 12345678.5)", ErrorCode::arithmeticOverflow, "decimal"},
      {"select name form customers", ErrorCode::syntaxError, "customers"},
  };
  for (const auto& [sql, code, item] : cases) {
    EXPECT_FALSE(database.run(sql)) << sql;
    EXPECT_EQ(database.returnCode(), int(code)) << sql << ": " << database.message();
    EXPECT_NE(database.message().find(item), std::string::npos) << database.message();
  }
}

TEST_F(ShopDatabase, RunsEveryStatementOfABatch) {
  ASSERT_TRUE(database.run("select id from customers insert orders values (1, 1, '2024-01-15') select id from orders"));
  EXPECT_EQ(rowsOf(database, "select count(*) from orders"), "1\n");

  ASSERT_TRUE(database.prepare("select id from customers order by id select name from products") && database.execute());
  while (database.fetch()) {}
  ASSERT_TRUE(database.nextResult() && database.execute() && database.fetch());
  EXPECT_EQ(std::get<std::string>(database.columns()[0].value), "Bolt");
}

TEST_F(ShopDatabase, SiblingSharesTheTransactionButNotTheResultSet) {
  ASSERT_TRUE(database.prepare("select id from customers order by id") && database.execute() && database.fetch());
  const auto sibling = database.sibling();
  ASSERT_NE(sibling, nullptr) << database.message();
  EXPECT_TRUE(sibling->run("insert orders values (1, 1, '2024-01-15')")) << sibling->message();
  EXPECT_TRUE(database.fetch()) << "the second customer is still pending";
  EXPECT_EQ(std::get<std::int64_t>(database.columns()[0].value), 2);
  EXPECT_FALSE(database.fetch());
  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(rowsOf(*sibling, "select count(*) from customers"), "208 Invalid object name 'customers'.")
      << "the rollback has removed the tables too";
}

TEST_F(ShopDatabase, SiblingStartsInTheCurrentDatabaseAndThenHasItsOwn) {
  ASSERT_TRUE(database.commit() && database.run("use master"));
  const auto sibling = database.sibling();
  ASSERT_NE(sibling, nullptr) << database.message();
  EXPECT_EQ(rowsOf(*sibling, "select db_name()"), "master\n");

  EXPECT_TRUE(database.run("use shop"));
  EXPECT_EQ(rowsOf(*sibling, "select db_name()"), "master\n");
  EXPECT_EQ(rowsOf(database, "select db_name()"), "shop\n");
}

TEST_F(ShopDatabase, ReturnsIdentitiesAndTimestamps) {
  ASSERT_TRUE(database.run("create table notes (id int identity primary key, body varchar(20) null, timestamp)") &&
              database.run("insert notes (body) values ('a') insert notes (body) values ('b')"));
  EXPECT_EQ(std::get<std::int64_t>(database.fetchIdentity("notes").value()), 2);
  ASSERT_TRUE(
      database.run("create table countdown (id int identity(9, -1), a int) insert countdown values (1) insert countdown values (2)"));
  EXPECT_EQ(std::get<std::int64_t>(database.fetchIdentity("countdown").value()), 8);
  EXPECT_FALSE(database.newTimestamp());

  // What a procedure inserts is found only by a query, and newer servers know which row was this session's.
  ASSERT_TRUE(database.run("create procedure count_on as insert countdown values (3)") && database.run("exec count_on"));
  EXPECT_EQ(std::get<std::int64_t>(database.fetchIdentity("countdown").value()), 9);
  for (const int version : {mss::serverVersion7, mss::serverVersion8}) {
    database.block().connection->serverVersion = version;
    EXPECT_EQ(std::get<std::int64_t>(database.fetchIdentity("countdown").value()), 7) << version;
  }

  ASSERT_TRUE(database.prepare("select timestamp from notes where id = 1") && database.execute() && database.fetch());
  const std::string before = std::get<std::string>(database.columns()[0].value);
  ASSERT_TRUE(database.cancel());
  ASSERT_TRUE(database.run("update notes set body = 'c' where id = 1 and tsequal(timestamp, " + before + ")")) << database.message();
  const auto after = database.newTimestamp();
  ASSERT_TRUE(after);
  EXPECT_EQ(rowsOf(database, "select timestamp from notes where id = 1"), *after + "\n");
}

TEST_F(ShopDatabase, WritesNamesAndLiteralsForTheServer) {
  EXPECT_EQ(database.qualifyName("city"), "city");
  EXPECT_EQ(database.qualifyName("Order"), "[Order]");
  EXPECT_EQ(database.qualifyName("unit ]price"), "[unit ]]price]");
  EXPECT_EQ(database.dateTimeLiteral({7000, 100, 1, 29, 6, 5, 4, 0}), "'2-29-2000 6:5:4.007'");
  EXPECT_EQ(database.capability(DbOperation::excludesDateTimesFromWhere), 1);
  EXPECT_EQ(database.userName(), "dbo");
}

TEST_F(ShopDatabase, QuotedNamesCannotBeBrokenOutOf) {
  const platform::ScopedCodePage codePage(platform::japaneseCodePage);

  // The bytes 0x95 and "]" form one character. Before a blank or at the end of the name, 0x95 is a lone lead byte.
  const struct {
    std::string name;
    std::string sql;
  } cases[] = {
      {"\x95] x", "[\x95] x]"},    {"\x95]] x", "[\x95]]] x]"}, {"[\x95] x]", "[\x95] x]"}, {"[a]] x]", "[a]] x]"},
      {"\x95 ] x", "[\x95 ]] x]"}, {"x \x95", "[x \x95 ]"},     {"\x95", "[\x95 ]"},        {"\x95]", "\x95]"},
  };
  for (const auto& [name, sql] : cases) {
    EXPECT_EQ(vm::sqlName(name, database), sql);
    EXPECT_EQ(rowsOf(database, "select 1 " + vm::sqlName(name, database) + ", ']'"), "1|]\n") << name;
  }
  EXPECT_EQ(vm::lastNamePart("dbo.[\x95].x]"), "[\x95].x]");
}

TEST_F(ShopDatabase, ComputedDecimalsAreRoundedButItemsAreNot) {
  ASSERT_TRUE(
      database.run("create table p (a decimal(12,2), b decimal(12,2), c decimal(30,20)) "
                   "insert p values (250000, 4, 1.2345678901234567890)"));
  EXPECT_EQ(rowsOf(database, "select a / b, -a / b, round((a + 1) / b, 1) from p"), "62500|-62500|62500.3\n");
  EXPECT_EQ(rowsOf(database, "select a / (b - 1), -2 * a / (b - 1), (a - 0.01) / (b - 1), c + 0 from p"),
            "83333.333333333333|-166666.66666666667|83333.33|1.2345678901234568\n");

  for (const char* tooManyDigits : {"select c from p", "select convert(decimal(30,2), 10000000000000000000)"})
    EXPECT_TRUE(rowsOf(database, tooManyDigits).starts_with("Decimal conversion error.")) << tooManyDigits;
}

TEST_F(ShopDatabase, RollbackSucceedsAfterARowThatCannotBeConverted) {
  ASSERT_TRUE(database.commit());
  const std::string error = rowsOf(database, "delete customers select convert(decimal(30,2), 10000000000000000000)");
  EXPECT_TRUE(error.starts_with("Decimal conversion error.")) << error;
  EXPECT_TRUE(database.rollback()) << database.message();
  EXPECT_EQ(rowsOf(database, "select count(*) from customers"), "2\n");
}

TEST_F(ShopDatabase, CreatesADatabaseOnlyBeforeTheFirstChangeOfATransaction) {
  int& serverVersion = database.block().connection->serverVersion;
  if (serverVersion < mss::serverVersion7) {
    EXPECT_FALSE(database.run("create database archive"));
    EXPECT_EQ(database.returnCode(), int(ErrorCode::notSupported));
    ASSERT_TRUE(database.commit());

    // A rollback undoes the statements after CREATE DATABASE, but not the database.
    ASSERT_TRUE(database.run("/* new */ create database archive delete customers") && database.rollback()) << database.message();
    EXPECT_EQ(rowsOf(database, "select count(*) from customers"), "2\n");
    EXPECT_EQ(rowsOf(database, "select count(*) from master.dbo.sysdatabases where name = 'archive'"), "1\n");
    EXPECT_TRUE(database.run("drop database archive")) << database.message();
    serverVersion = mss::serverVersion7;
    ASSERT_TRUE(database.changeSettings("")) << "what is known about the server is asked again";
  }
  ASSERT_TRUE(database.commit());

  // Newer servers want no transaction around it.
  EXPECT_TRUE(database.run(" create  database [old]")) << database.message();
  EXPECT_FALSE(database.outcome());
  EXPECT_TRUE(database.run("delete customers where name = 'nobody' drop database [old]")) << database.message();
  EXPECT_FALSE(database.outcome());
}

}  // namespace
