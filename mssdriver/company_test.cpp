// A small company's database, from nothing to its totals, through a transaction.
#include "hostapi/database/transaction.h"

namespace {

using vm::Transaction;

Transaction::Settings shop() { return {.dbms = "MSS", .database = "shop", .dbParm = "secure=1"}; }

std::string rowsOf(Transaction& database, const char* sql) {
  std::string text;
  if (!database.prepare(sql) || !database.execute()) return std::to_string(database.returnCode()) + " " + database.message();
  while (database.fetch()) {
    for (const DbColumnInfo& column : database.columns()) {
      if (const auto* number = std::get_if<std::int64_t>(&column.value)) text += std::to_string(*number);
      if (const auto* exact = std::get_if<vm::Decimal>(&column.value)) text += exact->toString();
      if (const auto* word = std::get_if<std::string>(&column.value)) text += *word;
      text += &column == &database.columns().back() ? "\n" : "|";
    }
  }
  return database.returnCode() == 1 ? text : database.message();
}

struct Company : testing::Test {
  Transaction database{shop()};

  Company() {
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

}  // namespace

TEST_F(Company, TotalsOfFiveThousandOrdersAreExact) {
  for (int id = 1; id <= 5000; id++) {
    const std::string order = std::to_string(id);
    ASSERT_TRUE(database.run("insert orders values (" + order + ", " + (id % 2 ? "1" : "2") + ", '2024-0" + (id % 4 < 2 ? "1" : "2") +
                             "-15') insert lines values (" + order + ", 1, " + (id % 2 ? "1" : "2") + ", 1.001)"))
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

TEST_F(Company, NothingOfARolledBackTransactionIsLeft) {
  ASSERT_TRUE(database.commit());
  ASSERT_TRUE(database.run("insert orders values (1, 1, '2024-01-15')") && database.run("update customers set city = 'Linz'"));
  EXPECT_EQ(database.rowsAffected(), 2);
  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(rowsOf(database, "select (select count(*) from orders), count(*) from customers where city = 'Linz'"), "0|0\n");
}

TEST_F(Company, ATransactionThatTheServerHasEndedIsOver) {
  ASSERT_TRUE(database.commit());
  Transaction other(shop());
  ASSERT_TRUE(other.connect() && other.run("insert orders values (1, 1, '2024-01-15')"));
  EXPECT_FALSE(database.run("insert orders values (2, 1, '2024-01-15')"));
  EXPECT_EQ(database.returnCode(), 1205);
  ASSERT_TRUE(other.rollback());
  ASSERT_TRUE(database.run("insert orders values (3, 1, '2024-01-15')") && database.rollback()) << database.message();
  EXPECT_EQ(rowsOf(database, "select count(*) from orders"), "0\n") << "the next statement has begun a new one";

  // Statements may begin and end transactions, too.
  ASSERT_TRUE(database.run("begin tran insert orders values (4, 1, '2024-01-15')") && database.commit()) << database.message();
  ASSERT_TRUE(other.run("insert orders values (5, 1, '2024-01-15') commit tran") && other.commit()) << other.message();
  EXPECT_EQ(rowsOf(other, "select count(*) from orders"), "2\n");
}

TEST_F(Company, FailuresTellWhatWasWrong) {
  const std::tuple<const char*, int, const char*> cases[] = {{"select * from custmers", 208, "custmers"},
                                                             {"insert customers values (1, 'Again', 'Graz')", 2627, "customers"},
                                                             {"insert customers values (3, replicate('x', 41), 'Graz')", 8152, "name"},
                                                             {"insert lines values (1, 1, 1, 12345678.5)", 8115, "decimal"},
                                                             {"select name form customers", 170, "customers"}};
  for (const auto& [sql, code, item] : cases) {
    EXPECT_FALSE(database.run(sql)) << sql;
    EXPECT_EQ(database.returnCode(), code) << sql << ": " << database.message();
    EXPECT_NE(database.message().find(item), std::string::npos) << database.message();
  }
}

TEST_F(Company, EveryStatementOfATextIsRun) {
  ASSERT_TRUE(database.run("select id from customers insert orders values (1, 1, '2024-01-15') select id from orders"));
  EXPECT_EQ(rowsOf(database, "select count(*) from orders"), "1\n");

  ASSERT_TRUE(database.prepare("select id from customers order by id select name from products") && database.execute());
  while (database.fetch()) {}
  ASSERT_TRUE(database.nextResult() && database.execute() && database.fetch());
  EXPECT_EQ(std::get<std::string>(database.columns()[0].value), "Bolt");
}

TEST_F(Company, ASiblingSharesTheTransactionButNotTheRows) {
  ASSERT_TRUE(database.prepare("select id from customers order by id") && database.execute() && database.fetch());
  const auto sibling = database.sibling();
  ASSERT_NE(sibling, nullptr) << database.message();
  EXPECT_TRUE(sibling->run("insert orders values (1, 1, '2024-01-15')")) << sibling->message();
  EXPECT_TRUE(database.fetch()) << "the second customer still waits";
  EXPECT_EQ(std::get<std::int64_t>(database.columns()[0].value), 2);
  EXPECT_FALSE(database.fetch());
  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(rowsOf(*sibling, "select count(*) from customers"), "208 Invalid object name 'customers'.")
      << "the tables were not kept either";
}

TEST_F(Company, TellsIdentitiesTimestampsAndNames) {
  ASSERT_TRUE(database.run("create table notes (id int identity primary key, body varchar(20) null, timestamp)") &&
              database.run("insert notes (body) values ('a') insert notes (body) values ('b')"));
  EXPECT_EQ(std::get<std::int64_t>(database.fetchIdentity("notes", "id").value()), 2);
  EXPECT_FALSE(database.newTimestamp());

  ASSERT_TRUE(database.prepare("select timestamp from notes where id = 1") && database.execute() && database.fetch());
  const std::string before = std::get<std::string>(database.columns()[0].value);
  ASSERT_TRUE(database.cancel());
  ASSERT_TRUE(database.run("update notes set body = 'c' where id = 1 and tsequal(timestamp, " + before + ")")) << database.message();
  const auto after = database.newTimestamp();
  ASSERT_TRUE(after);
  EXPECT_EQ(rowsOf(database, "select timestamp from notes where id = 1"), *after + "\n");

  EXPECT_EQ(database.qualifyName("city"), "city");
  EXPECT_EQ(database.qualifyName("Order"), "[Order]");
  EXPECT_EQ(database.qualifyName("unit ]price"), "[unit ]]price]");
  EXPECT_EQ(database.dateTimeLiteral({7000, 100, 1, 29, 6, 5, 4, 0}), "'2-29-2000 6:5:4.007'");
  EXPECT_EQ(database.capability(194), 1);
  EXPECT_EQ(database.userName(), "dbo");
}
