#include "mssdriver/testing/catalogfixture.h"

#include <utility>

#include "include/kqmss80.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"

namespace mss {

CatalogFixture::CatalogFixture() {
  block.dbParm = "secure=1";
  block.noCatalog = true;
  request(Op::connect);
  run("create database shop");
  block.database = "shop";
  request(Op::prepareSession);
  request(Op::findUserName);
}

int CatalogFixture::request(DbOperation operation, const void* arg2) {
  block.operation = operation;
  block.arg2 = toDbArgument(arg2);
  KQ_DB_Rout(&block);
  return block.returnCode;
}

CatalogFixture::Texts CatalogFixture::keep(DbOperation operation, const void* arg2) {
  block.collectMode = dbKeepStatements;
  EXPECT_EQ(request(operation, arg2), dbSuccess) << block.messageText;
  block.collectMode = dbRunStatements;
  return block.keptStatements;
}

void CatalogFixture::runKept() {
  for (const std::string& statement : std::exchange(block.keptStatements, {})) run(statement);
}

void CatalogFixture::run(const std::string& sql) { EXPECT_TRUE(runCommand(block, sql)) << sql << "\n" << block.messageText; }

std::string CatalogFixture::rows(const std::string& sql) {
  const auto records = query(block, sql);
  if (!records) return block.messageText;

  std::string text;
  for (const Record& record : *records) {
    if (&record != &records->front()) text += ", ";
    for (const auto& value : record.values) text += (&value == &record.values.front() ? "" : "|") + value.value_or("null");
  }
  return text;
}

DbTableInfo CatalogFixture::describe(const std::string& name) {
  DbTableInfo table{.name = name, .owner = "dbo"};
  block.arg1 = 1;
  table.columns = resultOf<std::vector<DbColumnInfo>>(Op::listColumns, &table);
  block.argText = name;
  block.ownerText = "dbo";
  return table;
}

}  // namespace mss
