#pragma once
// CREATE, ALTER and DROP of tables and indexes: the table itself and its rows in the system tables. All inside a transaction that writes to
// the database.

#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

void createTable(const StatementContext& scene, const CreateTable& statement);
void addColumns(const StatementContext& scene, const CreateTable& statement);
void createIndex(const StatementContext& scene, const CreateIndex& statement);
void dropTable(const StatementContext& scene, const ObjectName& name);
void dropIndex(const StatementContext& scene, const ObjectName& name);

void makeIndex(Catalog& catalog, const Table& table, const Index& index);  // without rows in the system tables
void checkReferences(Catalog& catalog, const std::string& database, const std::vector<Orphan>& orphans);  // throws 547
void checkName(std::string_view name);  // throws 40000 when it cannot name an object

}  // namespace platform::sqlserver
