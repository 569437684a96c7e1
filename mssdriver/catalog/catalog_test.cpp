// Tests the requests that describe tables, columns, keys and procedures.

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "hostapi/database/driver.h"
#include "hostapi/database/transaction.h"
#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/connection.h"
#include "mssdriver/testing/catalogfixture.h"
#include "platform/sqlserver/errorcode.h"
#include "platform/text/testing/scopedcodepage.h"

namespace mss {
namespace {

class DriverCatalog : public CatalogFixture {
 protected:
  // A star marks a system table.
  Texts tableNames(DbOperation operation, const std::string& name, const std::string& owner = "") {
    block.argText = name;
    block.ownerText = owner;
    Texts names;
    for (const DbTableInfo& table : resultOf<std::vector<DbTableInfo>>(operation)) {
      names.push_back(table.name + (table.view ? " view" : "") + (table.system ? "*" : ""));
    }
    return names;
  }
};

TEST_F(DriverCatalog, ListsTablesByPattern) {
  run("create table [o\"dd'one](a int) create table kqcatfmt(kqf_name int, mine int)");
  run("create view overview as select mine from kqcatfmt");

  EXPECT_EQ(tableNames(Op::listTables, "o%"), (Texts{"o\"dd'one", "overview view"}));
  EXPECT_EQ(tableNames(Op::listTables, "o\"dd'one", "dbo"), Texts{"o\"dd'one"});
  EXPECT_EQ(tableNames(Op::listTables, "o%", "public"), Texts{});
  EXPECT_EQ(block.result, 0);
  EXPECT_EQ(tableNames(Op::listTables, "kq%"), Texts{"kqcatfmt*"});
  EXPECT_EQ(tableNames(Op::listTables, "sysus%"), Texts{"sysusers*"});
  EXPECT_EQ(tableNames(Op::listAllTables, "kq%").back(), "overview view");
  EXPECT_EQ(describe("o\"dd'one").columns.size(), 1u);

  DbTableInfo formats{.name = "kqcatfmt", .owner = "dbo", .system = true};
  const auto columns = resultOf<std::vector<DbColumnInfo>>(Op::listColumns, &formats);
  EXPECT_TRUE(columns.at(0).system);
  EXPECT_FALSE(columns.at(1).system);
}

TEST_F(DriverCatalog, LeavesOutTheObjectsOfNewerServersThemselves) {
  run("exec sp_addlogin a exec sp_addlogin b exec sp_adduser a, sys exec sp_adduser b, INFORMATION_SCHEMA");
  run("create table sys.z1(a int) create table INFORMATION_SCHEMA.z2(a int) create table z3(a int)");
  EXPECT_EQ(tableNames(Op::listTables, "z%").size(), 3u);
  block.connection->serverVersion = serverVersion8;
  EXPECT_EQ(tableNames(Op::listTables, "z%"), Texts{"z3"});
}

TEST_F(DriverCatalog, RecognizesEveryTypeWithAndWithoutNulls) {
  using enum DbServerType;
  struct Case {
    std::string declaration;
    DbServerType type;
    int length = 0;
    int scale = 0;
  };
  const Case cases[] = {
      {"char(7)", character, 7},
      {"varchar(9)", varchar, 9},
      {"int", integer},
      {"smallint", smallInt},
      {"tinyint", tinyInt},
      {"float", floatingPoint},
      {"real", real},
      {"text", text, 32767},
      {"binary(3)", binary, 3},
      {"varbinary(4)", varbinary, 4},
      {"image", image},
      {"money", money, 0, 4},
      {"smallmoney", smallMoney, 0, 4},
      {"datetime", dateTime},
      {"smalldatetime", smallDateTime},
      {"timestamp", timestamp},
      {"decimal(9,2)", decimal, 9, 2},
      {"numeric(30,5)", numeric, 30, 5},
  };
  for (const std::string nulls : {" null", " not null"}) {
    std::string columns;
    for (const Case& test : cases) columns += ", c" + std::to_string(&test - cases) + " " + test.declaration + nulls;
    run("create table t(flag bit" + columns + ")");

    const DbTableInfo table = describe("t");
    for (const Case& test : cases) {
      SCOPED_TRACE(test.declaration + nulls);
      const DbColumnInfo& column = table.columns.at(&test - cases + 1);
      EXPECT_EQ(column.serverType, test.type);
      EXPECT_EQ(column.length, test.length);
      EXPECT_EQ(column.scale, test.scale);
      EXPECT_EQ(column.number, &test - cases + 2);
      EXPECT_EQ(column.nullSetting, nulls == " null" ? DbNullSetting::nullable : DbNullSetting::notNull);
    }
    run("drop table t");
  }

  run("create table a(id int identity) create table b(id numeric(8,0) identity)");
  const DbColumnInfo id = describe("a").columns.at(0);
  EXPECT_TRUE(id.identity);
  EXPECT_EQ(id.serverType, identityInteger);
  EXPECT_EQ(id.valueType, DbValueType::int32);
  EXPECT_EQ(describe("b").columns.at(0).serverType, identityNumeric);
}

TEST_F(DriverCatalog, EveryDefaultKeywordComesBackAsItWasWritten) {
  Texts defaults = resultOf<Texts>(Op::listDefaultKeywords);
  ASSERT_EQ(defaults.size(), 11u);
  defaults.back() = "('" + std::string(254, 'x') + "')";  // This one is stored in two pieces.

  std::string columns;
  for (const std::string& text : defaults)
    columns += ", c" + std::to_string(&text - defaults.data()) + " varchar(255) null default " + text;
  run("create table t(plain int" + columns + ")");

  Texts found;
  for (const DbColumnInfo& column : describe("t").columns) found.push_back(column.defaultText);
  defaults.insert(defaults.begin(), "");
  EXPECT_EQ(found, defaults);
}

TEST_F(DriverCatalog, DescribesIndexesAndKeys) {
  run("create table P(a int, b int, c int unique, constraint pk primary key (b, a))"
      " create table c_1(x int, y int, z int, constraint one foreign key (z, x) references p, constraint two foreign key (y, z) references "
      "p)"
      " create table cx1(x int) create unique clustered index i on c_1(z, y) create index j on c_1(x)");

  const DbTableInfo parent = describe("P");
  block.arg3 = toDbArgument(&parent.columns);
  EXPECT_TRUE(resultOf<std::vector<DbIndexInfo>>(Op::listIndexes, &parent).empty());
  const auto expectKeyColumns = [&](const Texts& names) {
    const int ownVersion = block.connection->serverVersion;
    for (const int version : {serverVersion6, serverVersion7}) {
      block.connection->serverVersion = version;
      EXPECT_EQ(resultOf<Texts>(Op::listKeyColumns), names) << version;
    }
    block.connection->serverVersion = ownVersion;
  };
  expectKeyColumns({"b", "a"});
  const auto key = resultOf<DbPrimaryKeyInfo>(Op::primaryKey);
  EXPECT_EQ(key.name, "pk");
  EXPECT_EQ(key.columns, (std::vector{2, 1}));
  EXPECT_TRUE(key.clustered);
  request(Op::hasPrimaryKey, &parent);
  EXPECT_EQ(block.result, 1);
  EXPECT_EQ(tableNames(Op::listReferencingTables, "p"), Texts{"c_1"});

  const DbTableInfo child = describe("c_1");
  block.arg3 = toDbArgument(&child.columns);
  request(Op::hasPrimaryKey, &child);
  EXPECT_EQ(block.result, 0);
  expectKeyColumns({"z", "y"});

  const auto indexes = resultOf<std::vector<DbIndexInfo>>(Op::listIndexes, &child);
  ASSERT_EQ(indexes.size(), 2u);
  EXPECT_EQ(indexes[0].columns, (std::vector{3, 2}));
  EXPECT_TRUE(indexes[0].unique && indexes[0].clustered);
  EXPECT_FALSE(indexes[1].unique || indexes[1].clustered);

  const auto foreignKeys = resultOf<std::vector<DbForeignKeyInfo>>(Op::listForeignKeys, &child);
  ASSERT_EQ(foreignKeys.size(), 2u);
  EXPECT_EQ(foreignKeys[0].columns, (std::vector{3, 1}));
  EXPECT_EQ(foreignKeys[1].name + " " + foreignKeys[1].referencedOwner + "." + foreignKeys[1].referencedTable, "two dbo.p");
  EXPECT_EQ(foreignKeys[1].table, &child);
}

TEST_F(DriverCatalog, ReferencingTablesAreListedCompletelyOrNotAtAll) {
  run("create table p(a int primary key) create table q(a int references p) create table r(a int references p, b int references p)");
  EXPECT_EQ(tableNames(Op::listReferencingTables, "p"), (Texts{"q", "r"}));

  run("create proc sp_tables as select 'shop', 'dbo', 'q', 'TABLE', null");
  EXPECT_EQ(tableNames(Op::listReferencingTables, "p"), Texts{});
}

// The server orders the rows by KEY_SEQ, not by the keys.
TEST_F(DriverCatalog, KeysOfSeveralColumnsToOneTableStayApart) {
  run("create table moves (fromplace int, fromshelf int, toplace int, toshelf int)");
  std::string rows;
  for (const auto& [column, key] :
       {std::pair("fromplace", "source"), {"toplace", "target"}, {"fromshelf", "source"}, {"toshelf", "target"}}) {
    rows += std::string(" select 'shop', 'dbo', 'shelves', 'c', 'shop', 'dbo', 'moves', '") + column + "', 1, 1, 1, '" + key + "'";
  }
  run("create proc sp_fkeys @fktable_name varchar(30), @fktable_owner varchar(30) as" + rows);

  const DbTableInfo table = describe("moves");
  block.arg3 = toDbArgument(&table.columns);
  const auto keys = resultOf<std::vector<DbForeignKeyInfo>>(Op::listForeignKeys, &table);
  ASSERT_EQ(keys.size(), 2u);
  EXPECT_EQ(keys[0].columns, (std::vector{1, 2}));
  EXPECT_EQ(keys[1].columns, (std::vector{3, 4}));
}

TEST_F(DriverCatalog, TypesOfNewerServersBecomeTheNearest) {
  // What sp_columns returns about the type, and the declaration that a table gets.
  const struct {
    const char* name;
    int standardType;
    int precision;
    int oldNumber;
    const char* declaration;
  } cases[] = {
      {"date", -9, 10, 0, "datetime"},
      {"time", -9, 16, 0, "datetime"},
      {"datetime2", -9, 27, 0, "datetime"},
      {"datetimeoffset", -9, 34, 0, "datetime"},
      {"uniqueidentifier", -11, 36, 37, "char(36)"},
      {"bigint", -5, 19, 108, "numeric(19,0)"},
      {"nchar", -8, 5, 39, "char(5)"},
      {"nvarchar", -9, 40, 39, "varchar(40)"},
      {"nvarchar", -10, 1073741823, 39, "text"},
      {"varbinary", -4, 2147483647, 37, "image"},
      {"xml", -10, 1073741823, 0, "text"},
  };
  for (const auto& type : cases) {
    run("create proc sp_columns @table_name varchar(30), @table_owner varchar(30) as select 'shop', 'dbo', 't', 'c', " +
        std::to_string(type.standardType) + ", '" + type.name + "', " + std::to_string(type.precision) +
        ", 8, 0, 10, 1, null, null, 0, 0, 0, 1, 'YES', " + std::to_string(type.oldNumber));
    const DbTableInfo table{.name = "t", .owner = "dbo", .columns = describe("t").columns};
    const Texts statements = keep(Op::createTable, &table);
    ASSERT_EQ(statements.size(), 1u);
    EXPECT_NE(statements[0].find("(c " + std::string(type.declaration) + " "), std::string::npos) << type.name << ": " << statements[0];
    block.keptStatements.clear();
    run("drop proc sp_columns");
  }
}

TEST_F(DriverCatalog, TextsInUnicodeNeedALargerBufferWhereCharactersHaveTwoBytes) {
  const struct {
    const char* type;
    int codePage;
    int bufferLength;
  } cases[] = {{"nvarchar", 1252, 11}, {"nvarchar", platform::japaneseCodePage, 21}, {"varchar", platform::japaneseCodePage, 0}};
  for (const auto& [type, codePage, bufferLength] : cases) {
    run("create proc sp_columns @table_name varchar(30), @table_owner varchar(30) as select 'shop', 'dbo', 't', 'c', 12, '" +
        std::string(type) + "', 10, 20, 0, 10, 1, null, null, 0, 0, 0, 1, 'YES', 39");
    const platform::ScopedCodePage page(codePage);
    EXPECT_EQ(describe("t").columns.at(0).bufferLength, bufferLength) << type << " " << codePage;
    run("drop proc sp_columns");
  }
}

TEST_F(DriverCatalog, FindsNamesWithBracketsAndNationalLetters) {
  run("create table x(k int default 1 primary key) create table [[x]]](first int not null default 2, \xC4 int primary key)");
  const DbTableInfo table = describe("[x]");
  block.arg3 = toDbArgument(&table.columns);
  EXPECT_EQ(table.columns.at(0).defaultText, "(2)");
  EXPECT_EQ(resultOf<Texts>(Op::listKeyColumns), Texts{"\xC4"});
  EXPECT_EQ(resultOf<DbPrimaryKeyInfo>(Op::primaryKey).columns, std::vector{2});
  EXPECT_TRUE(resultOf<std::vector<DbIndexInfo>>(Op::listIndexes, &table).empty());

  // Table design takes the names as they stand in a statement.
  const DbTableInfo designed{.name = "[[x]]]", .owner = "[dbo]", .columns = {{.name = "first", .defaultText = "3"}}};
  EXPECT_EQ(request(Op::replaceDefaults, &designed), dbSuccess) << block.messageText;
  EXPECT_EQ(describe("[x]").columns.at(0).defaultText, "(3)");
}

TEST_F(DriverCatalog, ListsTheProceduresOfMasterUnlessTheyAreHidden) {
  for (const char* batch : {"use master", "create procedure both as return", "create procedure common as return", "use shop",
                            "create procedure both as return"}) {
    run(batch);
  }

  const auto procedures = resultOf<std::vector<DbProcInfo>>(Op::listProcedures);
  ASSERT_EQ(procedures.size(), 2u);
  EXPECT_TRUE(procedures[0].name == "both" && procedures[0].number == 1 && !procedures[0].fromMaster);
  EXPECT_TRUE(procedures[1].name == "common" && procedures[1].owner == "dbo" && procedures[1].fromMaster);
  EXPECT_EQ(rows("select db_name()"), "shop");

  const vm::DbParm parm = vm::DbParm::parse("SystemProcs=0");
  request(Op::applyDbParm, &parm);
  EXPECT_EQ(resultOf<std::vector<DbProcInfo>>(Op::listProcedures).size(), 1u);
}

TEST_F(DriverCatalog, LeavesPendingRowsAlone) {
  block.argText = "select name from sysobjects";
  request(Op::execute);
  EXPECT_EQ(request(Op::listDatabases), int(platform::sqlserver::ErrorCode::resultsPending));

  request(Op::describeColumns);
  request(Op::cancel);
  EXPECT_EQ(resultOf<Texts>(Op::listDatabases), (Texts{"master", "shop"}));
}

TEST_F(DriverCatalog, TransactionTracesResultColumnsToTheirTables) {
  run("create table a(id int primary key, name varchar(9) null) create table [b b](id int, price money)");
  vm::Transaction database({.dbms = "MSS", .database = "shop", .dbParm = "secure=1"});
  ASSERT_TRUE(database.connect());
  EXPECT_TRUE(database.noCatalog());
  EXPECT_TRUE(database.entries(Op::listFormats).empty());

  ensureAttributeTables(block);
  DbTableInfo table = describe("b b");
  table.comment = "Prices";
  table.columns[0].attributes.heading = "Number";
  request(Op::saveAttributes, &table);
  database.disconnect();
  ASSERT_TRUE(database.connect());
  EXPECT_EQ(database.entries(Op::listEditStyles).size(), 21u);
  EXPECT_EQ(database.keyColumns("a", ""), Texts{"id"});

  const auto sourcesOf = [&](const std::string& sql) {
    EXPECT_TRUE(database.prepareToDescribe(sql) && database.describe()) << database.message();
    std::string text = database.completeColumns().back().comment;
    for (const DbColumnInfo& column : database.columns()) {
      text += "|" + (column.computed ? "computed" : column.tableName) + column.attributes.heading;
    }
    return text;
  };
  EXPECT_EQ(sourcesOf("select x.id, a.id, price, name as title, price * 2 from a, dbo.[b b] x"),
            "Prices|b bNumber|a|b b|computed|computed");
  EXPECT_EQ(sourcesOf("select *, 1 one from a, [b b]"), "Prices|a|a|b bNumber|b b|computed");
  EXPECT_EQ(sourcesOf("select (select max(id) from a) top_id, id from [b b]"), "Prices|computed|b bNumber");
  EXPECT_EQ(database.returnCode(), dbSuccess);
}

}  // namespace
}  // namespace mss
