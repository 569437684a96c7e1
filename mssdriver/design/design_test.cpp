// Tests the statements of table design: each is kept and compared, and then run.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "mssdriver/testing/catalogfixture.h"
#include "platform/sqlserver/errorcode.h"

namespace mss {
namespace {

using platform::sqlserver::ErrorCode;
using Keys = std::vector<DbForeignKeyInfo>;

DbColumnInfo newColumn(std::string name, DbServerType type, int length = 0, std::string defaultText = "") {
  return {.name = name, .serverType = type, .length = length, .nullSetting = DbNullSetting::notNull, .defaultText = defaultText};
}

class TableDesign : public CatalogFixture {
 protected:
  // Expects the request to keep exactly these statements, and runs them.
  void expectStatements(DbOperation operation, const void* arg2, const Texts& statements) {
    EXPECT_EQ(keep(operation, arg2), statements);
    runKept();
  }

  std::string constraintNames() { return rows("select object_name(constid) from sysconstraints order by constid"); }
};

TEST_F(TableDesign, CreatesExtendsRenamesAndDropsATable) {
  DbTableInfo table{.name = "t", .owner = "dbo"};
  table.columns = {newColumn("a", DbServerType::character, 10, "'x'"), newColumn("b", DbServerType::identityNumeric, 8, "1"),
                   newColumn("c", DbServerType::timestamp, 0, "1")};
  table.columns[0].nullSetting = DbNullSetting::nullable;
  expectStatements(Op::createTable, &table,
                   {"CREATE TABLE dbo.t \n(a char(10) NULL DEFAULT 'x',\nb numeric(8,0) IDENTITY NOT NULL,\nc timestamp NOT NULL)"});

  table.columns = {{.name = "d", .serverType = DbServerType::integer, .defaultText = "4"},
                   {.name = "e", .serverType = DbServerType::money}};
  expectStatements(Op::addColumns, &table, {"ALTER TABLE dbo.t   ADD \nd int NULL DEFAULT 4,\ne money NULL\n"});

  table.columns = {{.name = "title", .formerName = "a"}, {.name = "[the d]", .formerName = "d"}};
  expectStatements(Op::renameColumn, &table, {"EXECUTE sp_rename \"t.a\", title", "EXECUTE sp_rename \"t.d\", [the d]"});

  table.columns = {{.name = "title"}, {.name = "[the d]", .defaultText = "5"}, {.name = "e"}};
  expectStatements(Op::replaceDefaults, &table,
                   {"ALTER TABLE dbo.t\nDROP CONSTRAINT DF__t__1", "ALTER TABLE dbo.t\nDROP CONSTRAINT DF__t__2",
                    "ALTER TABLE dbo.t\nADD DEFAULT 5 FOR [the d]"});

  table = {.name = "part", .owner = "dbo", .formerName = "t"};
  expectStatements(Op::renameTable, &table, {"EXECUTE sp_rename t, part"});
  EXPECT_EQ(rows("insert part default values select title, b, [the d], e from part"), "null|1|5|null");

  run("create view v as select b from part");
  const DbTableInfo view{.name = "v", .owner = "dbo", .view = true};
  expectStatements(Op::dropTable, &view, {"DROP VIEW dbo.v"});
  expectStatements(Op::dropTable, &table, {"DROP TABLE dbo.part"});
}

TEST_F(TableDesign, ANameIsNeverMoreThanAName) {
  run("create table kept(a int)");
  const std::string name = "x] (a int) drop table kept --";
  const DbTableInfo table{.name = name, .owner = "dbo", .columns = {newColumn("order", DbServerType::integer)}};
  expectStatements(Op::createTable, &table, {"CREATE TABLE dbo.[x]] (a int) drop table kept --] \n([order] int NOT NULL)"});

  const DbTableInfo renamed{.name = "new name", .owner = "dbo", .formerName = name};
  expectStatements(Op::renameTable, &renamed, {"EXECUTE sp_rename [x]] (a int) drop table kept --], [new name]"});
  expectStatements(Op::dropTable, &renamed, {"DROP TABLE dbo.[new name]"});
  EXPECT_EQ(rows("select name from sysobjects where type = 'U'"), "kept");
}

TEST_F(TableDesign, WorksWithoutAConnectionOnlyIfStatementsAreKept) {
  request(Op::disconnect);
  DbTableInfo table{.name = "t", .owner = "dbo"};
  table.columns = {{.name = "a", .valueType = DbValueType::decimal, .scale = 2, .length = 9},
                   {.name = "b", .valueType = DbValueType::date}};

  EXPECT_EQ(request(Op::createTable, &table), dbFailed);
  EXPECT_EQ(keep(Op::createTable, &table), Texts{"CREATE TABLE dbo.t \n(a decimal(9,2) NULL,\nb ????? NULL)"});
}

TEST_F(TableDesign, AddsKeysToAKeptCreateTable) {
  run("create table p(k int primary key)");
  DbTableInfo table{.name = "t", .owner = "dbo", .columns = {newColumn("a", DbServerType::integer), newColumn("b", DbServerType::integer)}};
  const DbPrimaryKeyInfo key{.name = "pk", .columns = {2, 1}, .table = &table};
  const Keys keys = {{.name = "f", .referencedTable = "p", .referencedOwner = "dbo", .columns = {1}, .table = &table},
                     {.name = "g", .referencedTable = "t", .columns = {1, 2}, .table = &table}};

  keep(Op::createTable, &table);
  keep(Op::appendPrimaryKey, &key);
  expectStatements(Op::appendForeignKeys, &keys,
                   {"CREATE TABLE dbo.t \n(a int NOT NULL,\nb int NOT NULL , CONSTRAINT pk\n PRIMARY KEY  NONCLUSTERED \n(b, \na),\n"
                    " CONSTRAINT f\n FOREIGN KEY (a)\n REFERENCES dbo.p,\n CONSTRAINT g\n FOREIGN KEY (a, \nb)\n REFERENCES t\n)"});
  EXPECT_EQ(constraintNames(), "PK__p__1, pk, f, g");

  table.indexes = {{.name = "i", .columns = {1, 2}, .unique = true, .clustered = true}};
  expectStatements(Op::createIndex, &table, {"CREATE UNIQUE CLUSTERED INDEX i\n ON dbo.t\n(a ,\nb )"});
  expectStatements(Op::dropIndex, &table, {"DROP INDEX t.i"});
}

TEST_F(TableDesign, ReplacesThePrimaryKey) {
  run("create table t(a int constraint old primary key, b int) insert t values (1, 0) insert t values (2, 0)");
  const DbTableInfo table = describe("t");
  const DbPrimaryKeyInfo oldKey{.name = "old", .table = &table};
  DbPrimaryKeyInfo key{.name = "pk", .columns = {2, 1}, .table = &table, .clustered = true};

  block.arg5 = toDbArgument(&oldKey);
  expectStatements(
      Op::replacePrimaryKey, &key,
      {"ALTER TABLE dbo.t\n DROP CONSTRAINT old\n", "ALTER TABLE dbo.t\n ADD CONSTRAINT pk\n PRIMARY KEY  CLUSTERED \n(\nb, \na)"});

  // If the new key is refused, the old one stays, and so do the changes of a transaction that the host has begun.
  const DbPrimaryKeyInfo presentKey = key;
  key.columns = {2};
  block.arg5 = toDbArgument(&presentKey);
  EXPECT_EQ(request(Op::replacePrimaryKey, &key), int(ErrorCode::duplicateKeyInConstraint));
  EXPECT_EQ(constraintNames(), "pk");
  run("begin tran update t set b = 7");
  EXPECT_EQ(request(Op::replacePrimaryKey, &key), int(ErrorCode::duplicateKeyInConstraint));
  EXPECT_EQ(rows("select @@trancount, min(b) from t"), "1|7");
  run("commit tran");

  // An old key that is gone is the outcome, and nothing follows that failure.
  block.arg5 = toDbArgument(&oldKey);
  run("alter table t drop constraint pk");
  EXPECT_EQ(request(Op::replacePrimaryKey, &key), int(ErrorCode::notAConstraint));
  block.arg5 = 0;
  key.columns = {2};
  EXPECT_EQ(request(Op::replacePrimaryKey, &key), int(ErrorCode::duplicateKeyInConstraint));
  EXPECT_EQ(constraintNames(), "");
}

TEST_F(TableDesign, ReplacesOnlyTheForeignKeysThatHaveChanged) {
  run("create table p(k int primary key) create table t(a int constraint f references p, b int constraint g references p,"
      " c int constraint h references p)");
  const DbTableInfo table = describe("t");
  block.arg3 = toDbArgument(&table.columns);
  const Keys oldKeys = resultOf<Keys>(Op::listForeignKeys, &table);
  Keys keys = oldKeys;
  block.arg5 = toDbArgument(&oldKeys);
  expectStatements(Op::replaceForeignKeys, &keys, {});

  keys.at(0).name = "renamed";
  keys.at(1).changed = true;
  keys.at(2).columns = {1};
  const std::string alter = "ALTER TABLE dbo.t\n";
  expectStatements(Op::replaceForeignKeys, &keys,
                   {alter + " DROP CONSTRAINT f\n", alter + " ADD CONSTRAINT renamed\n FOREIGN KEY (a)\n REFERENCES dbo.p",
                    alter + " DROP CONSTRAINT g\n", alter + " ADD CONSTRAINT g\n FOREIGN KEY (b)\n REFERENCES dbo.p",
                    alter + " DROP CONSTRAINT h\n", alter + " ADD CONSTRAINT h\n FOREIGN KEY (a)\n REFERENCES dbo.p"});
  EXPECT_FALSE(keys[1].changed);
}

TEST_F(TableDesign, IncompleteRecordsAreRefusedBeforeAnythingIsKept) {
  const DbTableInfo table{.name = "t", .columns = {newColumn("a", DbServerType::integer)}};
  const DbPrimaryKeyInfo goodKey{.name = "pk", .columns = {1}, .table = &table};
  const DbPrimaryKeyInfo badKey{.name = "pk", .columns = {2}, .table = &table};
  const Keys keysWithoutTable = {{.name = "f", .columns = {1}}};
  block.collectMode = dbKeepStatements;
  EXPECT_EQ(request(Op::appendPrimaryKey, &goodKey), dbFailed);

  block.keptStatements = {"CREATE TABLE t (a int)"};
  block.arg5 = toDbArgument(&goodKey);
  EXPECT_EQ(request(Op::appendPrimaryKey, &badKey), dbFailed);
  EXPECT_EQ(request(Op::replacePrimaryKey, &badKey), dbFailed);
  EXPECT_EQ(request(Op::appendForeignKeys, &keysWithoutTable), dbFailed);
  EXPECT_EQ(request(Op::createIndex, &table), dbFailed);
  EXPECT_EQ(request(Op::dropTable), dbFailed);
  EXPECT_EQ(block.keptStatements, Texts{"CREATE TABLE t (a int)"});
}

}  // namespace
}  // namespace mss
