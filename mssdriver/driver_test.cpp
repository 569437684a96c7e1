// The driver as its host calls it: one block, one routine.
#include "hostapi/database/driver.h"

#include "include/kqmss80.h"

namespace {

class Driver {
 public:
  DbTransaction block;

  Driver() {
    block.dbParm = "secure=1";
    request(35);
    request(5, "create database shop");
    block.database = "shop";
    request(3);
  }
  int request(int operation, const char* text = "", DbArgument arg1 = 1) {
    block.operation = operation;
    block.argText = text;
    block.arg1 = arg1;
    KQ_DB_Rout(&block);
    return block.returnCode;
  }
  int run(const char* sql) { return request(5, sql); }
  std::int64_t number(const char* sql) {
    run(sql);
    request(22);
    request(25);
    request(23);
    const DbValue value = block.description->at(0).value;
    request(71);
    return std::get<std::int64_t>(value);
  }
};

}  // namespace

TEST(Driver, RetrievesStepByStep) {
  Driver driver;
  EXPECT_EQ(driver.run("create table part (no int not null, name varchar(20) null, price money null, weight decimal(10,3) null, "
                       "made datetime null, used bit not null, code varbinary(4) null, timestamp)"),
            0);
  EXPECT_EQ(driver.run("insert part values (1, 'Bolt', -12.5, 1.25, '2-29-2000 6:5:4.007', 1, 0x0a00ff, null) "
                       "insert part values (2, null, null, null, null, 0, null, null)"),
            0);
  EXPECT_EQ(driver.request(38), 0);
  EXPECT_EQ(driver.block.result, 1);

  ASSERT_EQ(driver.run("select * from part order by no"), 0);
  ASSERT_EQ(driver.request(22), 0);
  const std::vector<DbColumnInfo>& columns = *driver.block.description;
  const std::tuple<const char*, int, int, int> described[] = {// name, value type, server type, room
                                                              {"no", 5, 3, 4},       {"name", 2, 2, 21},      {"price", 17, 12, 44},
                                                              {"weight", 4, 18, 88}, {"made", 9, 13, 20},     {"used", 16, 11, 1},
                                                              {"code", 15, 9, 8},    {"timestamp", 18, 14, 8}};
  ASSERT_EQ(columns.size(), std::size(described));
  for (std::size_t i = 0; i < columns.size(); i++)
    EXPECT_EQ(std::tuple(columns[i].name, columns[i].valueType, columns[i].serverType, columns[i].bufferLength),
              std::tuple(std::string(std::get<0>(described[i])), std::get<1>(described[i]), std::get<2>(described[i]),
                         std::get<3>(described[i])));

  driver.block.description->at(0).valueType = 3;  // the host wants a double
  driver.block.description->at(2).valueType = 4;  // and a plain decimal
  ASSERT_EQ(driver.request(25), 0);
  ASSERT_EQ(driver.request(23), 0);
  EXPECT_EQ(std::get<double>(columns[0].value), 1);
  EXPECT_EQ(std::get<std::string>(columns[1].value), "Bolt");
  EXPECT_EQ(std::get<vm::Decimal>(columns[2].value).toString(), "-12.5000");
  EXPECT_EQ(std::get<vm::Decimal>(columns[3].value).toString(), "1.250");
  const auto made = std::get<VnDateTime>(columns[4].value);
  EXPECT_EQ(std::tuple(made.year, made.month, made.day, made.hour, made.minute, made.second, made.microseconds),
            std::tuple(100, 1, 29, 6, 5, 4, 6000u));  // 2 of 300 parts of a second
  EXPECT_EQ(std::get<std::int64_t>(columns[5].value), 1);
  EXPECT_EQ(std::get<std::string>(columns[6].value), std::string("\x0a\0\xff", 3));
  EXPECT_EQ(std::get<std::string>(columns[7].value).size(), 18u);
  EXPECT_EQ(std::get<std::string>(columns[7].value).substr(0, 2), "0x");

  ASSERT_EQ(driver.request(23), 0);
  for (const int empty : {1, 2, 3, 4, 6}) EXPECT_EQ(columns[empty].value.index(), 0u) << columns[empty].name;
  EXPECT_EQ(driver.request(23), 1);
  EXPECT_EQ(driver.block.sqlCode, 100);
}

TEST(Driver, AnswersFailuresWithNumberAndText) {
  Driver driver;
  driver.run("create table n (a int not null primary key)");
  const std::pair<const char*, int> cases[] = {{"select * from nosuch", 208},
                                               {"selec a from n", 170},
                                               {"insert n values (1) insert n values (1)", 2627},
                                               {"insert n values (3000000000)", 220},
                                               {"select 1/0", 8134}};
  for (const auto& [sql, code] : cases) {
    EXPECT_EQ(driver.run(sql), code) << sql;
    EXPECT_NE(driver.block.messageText, "") << sql;
    EXPECT_EQ(driver.block.sqlCode, -1) << sql;
  }
  EXPECT_EQ(driver.number("select count(*) from n"), 1);

  EXPECT_EQ(driver.run("select a from n"), 0);
  EXPECT_EQ(driver.run("delete n"), 10038) << "a row is pending";
  driver.request(71);
  EXPECT_EQ(driver.number("select count(*) from n"), 1);
}

TEST(Driver, RefusedLoginsLeaveNothingBehind) {
  DbTransaction block;
  const auto connect = [&](const char* login, const char* password, const char* server) {
    block.operation = 35;
    block.logId = login;
    block.logPass = password;
    block.serverName = server;
    KQ_DB_Rout(&block);
    return block.returnCode;
  };
  EXPECT_EQ(connect("", "", ""), 10002);
  EXPECT_EQ(block.messageText, "Invalid login id entered");
  EXPECT_EQ(connect("sa", "secret", ""), 0) << "the first login of a server is its administrator's";
  EXPECT_EQ(connect("sa", "guess", ""), 4002);
  EXPECT_NE(block.messageText, "");
  EXPECT_FALSE(block.connected);
  EXPECT_EQ(block.connection, nullptr);
  EXPECT_EQ(connect("sa", "secret", "nosuch"), 10004);
}

TEST(Driver, AsksWithoutChanging) {
  Driver driver;
  driver.run("create table n (a int not null) insert n values (1)");

  EXPECT_EQ(driver.request(21, "delete n", 0), 0);
  EXPECT_EQ(driver.request(22, "", 0), 0);
  EXPECT_EQ(driver.number("select count(*) from n"), 1);
  EXPECT_EQ(driver.request(21, "delete n", 0), 0);
  EXPECT_EQ(driver.run("insert n values (2)"), 0) << "though nobody has looked at the columns";
  EXPECT_EQ(driver.number("select count(*) from n"), 2);
  driver.run("delete n where a = 2");
  EXPECT_EQ(driver.request(21, "select a, a + 1 b from n", 0), 0);
  EXPECT_EQ(driver.request(22, "", 0), 0);
  EXPECT_EQ(driver.block.description->size(), 2u);

  // However the checked text ends, the next statement runs.
  const std::pair<const char*, bool> texts[] = {
      {"delete n", true}, {"delete n /* open", false}, {"delete n delet n", false}, {"select b from n", false}, {"delete n -- why", true}};
  for (const auto& [text, isGood] : texts) {
    EXPECT_EQ(driver.request(76, text) == 0, isGood) << text << ": " << driver.block.messageText;
    EXPECT_EQ(driver.number("select count(*) from n"), 1) << text;
  }
}

TEST(Driver, CancelsWhileTheServerWorks) {
  Driver driver;
  driver.run("create table n (a int not null) insert n values (1) insert n values (2)");
  for (int i = 0; i < 9; i++) driver.run("insert n select a from n");  // 1024 rows
  driver.block.dbParm = "secure=1,Async=1";
  driver.request(35);
  driver.request(3);

  DbTransaction sibling;
  sibling.joinWith = &driver.block;
  sibling.operation = 35;
  KQ_DB_Rout(&sibling);
  sibling.argText = "delete n";
  sibling.operation = 5;

  int refused = 0;
  driver.block.idleCallback = [&] {
    driver.request(5, "delete n");
    refused = driver.block.returnCode;
    KQ_DB_Rout(&sibling);
    driver.request(71);
  };
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(driver.run("select count(*) from n a, n b, n c, n d where a.a + b.a + c.a + d.a = 0"), 999);  // would take days
  EXPECT_EQ(driver.block.messageText, "Request has been cancelled.");
  EXPECT_EQ(refused, 999) << "only a cancel is allowed meanwhile";
  EXPECT_EQ(sibling.returnCode, 999) << "in the whole session";
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5));
  EXPECT_EQ(driver.block.state, DbTransaction::idle);
  driver.block.idleCallback = nullptr;
  EXPECT_EQ(driver.number("select count(*) from n"), 1024);
}

TEST(Driver, WritesDatesAndTypesAsTheServerReadsThem) {
  Driver driver;
  const auto text = [&](int operation, DbArgument arg1, DbArgument arg2) {
    driver.block.arg2 = arg2;
    driver.request(operation, "", arg1);
    return driver.block.result ? std::string(reinterpret_cast<const char*>(driver.block.result)) : std::string();
  };
  const VnDateTime both{123456, 99, 11, 31, 23, 59, 58, 0}, time{123456, -32767, 0, 0, 23, 59, 58, 0}, date{0, 99, 11, 31, 255, 0, 0, 0};
  EXPECT_EQ(text(49, 0, DbArgument(&both)), "'12-31-1999 23:59:58.123'");
  EXPECT_EQ(text(49, 0, DbArgument(&time)), "'23:59:58.123'");
  EXPECT_EQ(text(49, 0, DbArgument(&date)), "'12-31-1999'");
  EXPECT_EQ(text(14, 19, 10 + (2 << 16)), "numeric(10,2)");
  EXPECT_EQ(text(14, 22, 0), "int");
  EXPECT_EQ(text(14, 8, 16), "binary(16)");
  EXPECT_EQ(text(14, 25, 0), "");
}

TEST(Driver, NamesWhatItDoesNotOffer) {
  DbTransaction block;
  block.operation = 120;
  KQ_DB_Rout(&block);
  EXPECT_EQ(block.returnCode, 999);
  EXPECT_NE(block.messageText.find("large values"), std::string::npos);
  for (const int nothing : {0, -5, 18, 284, 316}) {
    block.operation = nothing;
    KQ_DB_Rout(&block);
    EXPECT_EQ(block.returnCode, 0) << nothing;
  }
}
