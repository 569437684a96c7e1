#pragma once
// Asks the server which tables and views the current database has, and for the columns and indexes of a table.

#include <optional>
#include <string_view>
#include <vector>

#include "hostapi/database/dbcatalog.h"
#include "mssdriver/query.h"

namespace mss {

// Whether the owner's tables and procedures are those of the server itself, which are left out of all lists.
bool isHiddenOwner(const DbTransaction& block, std::string_view owner);

// Returns all tables and views, without their columns, or nullopt if the server cannot be asked.
std::optional<std::vector<DbTableInfo>> readTables(DbTransaction& block, OnFailure onFailure = OnFailure::report);

// Returns the columns without their defaults and extended attributes, or nullopt if the request has failed.
std::optional<std::vector<DbColumnInfo>> readColumns(DbTransaction& block, const DbTableInfo& table);

// Returns the indexes including those of constraints, or nullopt if the server cannot be asked. The table must have its columns.
std::optional<std::vector<DbIndexInfo>> readAllIndexes(DbTransaction& block, const DbTableInfo& table, OnFailure onFailure);

// Appends the position of the column with this name, counted from 1, to `positions`. An unknown name is left out.
void appendColumnPosition(std::vector<int>& positions, const std::vector<DbColumnInfo>& columns, std::string_view name);

// ---- Request handlers; see the DbOperation of the same name ----

void listAllTables(DbTransaction& block);
void listTables(DbTransaction& block);
void listTablesWithAttributes(DbTransaction& block);
void listColumns(DbTransaction& block);
void lookUpColumn(DbTransaction& block);
void listIndexes(DbTransaction& block);

}  // namespace mss
