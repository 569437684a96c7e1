#pragma once
// Foreign keys. SQLite's own cannot be added to an existing table and do not name the violated constraint, so they are made of triggers.
// A trigger only records a key value that seems to have lost its referenced row. All such values are checked when the statement ends,
// because until then the statement may still mend them.

#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/functions/context.h"
#include "platform/sqlserver/storage/catalog.h"

namespace platform::sqlserver {

// The `childColumns` of `child` refer to the `parentColumns` of `parent`, pair by pair.
struct ForeignKey {
  const Table& child;
  std::vector<std::string> childColumns;
  const Table& parent;
  std::vector<std::string> parentColumns;
};

// Returns the unique index of `parent` that has these columns in any order, or its primary key if `columns` is empty, or null.
// Of several such indexes, the primary key is preferred.
const Index* findReferencedIndex(const Table& parent, const std::vector<std::string>& columns);

// Returns nullopt if the constraint does not exist.
std::optional<ForeignKey> loadForeignKey(Catalog& catalog, const std::string& database, int constraintId);

// Returns whether a row that exists already violates a resolved key.
bool hasOrphanedRows(Sqlite& sqlite, const ForeignKey& key);

// Checks the columns of a new foreign key, and fills in the parent's primary key if `parentColumns` is empty.
// Throws a ServerError if they are no unique key of the parent or do not match the child's.
void resolveForeignKey(ForeignKey& key);

// Adds a resolved key to sysreferences and creates its triggers.
void createForeignKey(Sqlite& sqlite, int constraintId, const ForeignKey& key);

// Throws a ServerError if a row still has one of these key values and no referenced row has it.
void verifyForeignKeys(Catalog& catalog, const std::string& database, const std::vector<PossibleOrphan>& orphans);

}  // namespace platform::sqlserver
