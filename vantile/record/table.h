#pragma once
// The "table(" statement of a definition: the columns, where the rows come from, and how changes are sent back to the database.
// The rows themselves belong to the rows module.

#include <cstddef>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "include/kqvne80.h"
#include "platform/support/stateslots.h"
#include "vantile/record/attr.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

enum class VnValueType {
  none = 0,
  character = VNT_CHAR,
  number = VNT_NUMBER,
  dateTime = VNT_DATETIME,
  date = VNT_DATE,
  time = VNT_TIME,
  timestamp = VNT_TIMESTAMP,
  blob = VNT_BLOB,
  decimal = VNT_DECIMAL,
  real = VNT_REAL,
  long_ = VNT_LONG,
  ulong = VNT_ULONG,
};

struct VnColumnType {
  VnValueType type = VnValueType::none;

  // The maximum length of a text (0 for no limit), or the number of places of a decimal.
  int size = 0;
};

// A column of the table. It says what is stored; a VnColumnObject says how that is displayed.
struct VnColumn : Record {
  // The name in expressions and requests, in lower case; may be empty.
  std::string name;

  // The name in the database, such as "emp.salary".
  std::string dbName;

  // The item's value in a new row, as text.
  std::string initial;

  // The code table, in the form of codetabletext.h.
  std::string values;

  VnColumnType type;

  // The expression of a computed column. The compiler replaces such columns by computed fields.
  AnyAttr compute;

  // The rule that a typed value must meet, and the expression for the message that appears if it does not.
  ConditionAttr validation;
  AnyAttr validationMessage;

  bool key = false;

  // The database numbers the new rows in this column.
  bool identity = false;

  // Changes of the column are sent to the database.
  bool update = false;

  // The column may appear in the WHERE clause that detects changes by other users.
  bool updateWhereClause = true;

  // The user is asked for a criterion on this column before a retrieve.
  bool criteriaDialog = false;

  // "destroy column" has removed the column. It keeps its number and its items, but is neither written nor updated.
  bool dropped = false;

  // The number that the definition gives. It has no effect, since a column is numbered by its position.
  int id = 0;

  // The first column object or tableblob object that displays the column, or null.
  VnObject* object = nullptr;

  platform::StateSlots state;
};

struct VnSortKey {
  AnyAttr expression;
  bool descending = false;
};

// A sort order such as "city A, amount D". `keys` is empty if `source` could not be parsed.
struct VnSortList {
  std::string source;
  std::vector<VnSortKey> keys;
};

// The declaration of a value that the caller passes to a retrieve. The SELECT refers to it as ":name".
struct VnRetrieveArgument {
  std::string name;

  // From VNT_CHAR to VNT_TIME.
  VnType type = VNT_CHAR;

  bool isList = false;
};

// One argument of a stored procedure that inserts, updates or deletes a row.
struct VnUpdateArgument {
  enum class Kind { column = 1, compute = 2, expression = 3, unused = 6 };
  enum class Direction { in = 1, out = 2, inOut = 3 };
  enum class Version { original = 4, current = 5 };

  std::string name;
  Kind kind = Kind::unused;

  // The name of the column or computed field that supplies the value.
  std::string source;

  // These three apply to Kind::column. `column` is 0 if no column has the name in `source`.
  Direction direction = Direction::in;
  Version version = Version::current;
  int column = 0;

  // This applies to Kind::expression.
  AnyAttr expression;
};

enum class MethodType { sql, procedure };

// Replaces the generated INSERT, UPDATE or DELETE statement. An empty name means that there is no such method.
struct VnUpdateMethod : Record {
  MethodType type = MethodType::sql;
  std::string name;
  std::vector<VnUpdateArgument> arguments;
};

enum class DataStorage { memory, disk };

struct VnTable : Record {
  static constexpr std::size_t maxColumns = 1000;

  // Column 1 is columns[0].
  std::vector<VnColumn> columns;

  // The SELECT as it was when a column was last created or destroyed, and the number of columns for which it had been written.
  std::string outdatedSelect;
  std::size_t outdatedSelectColumns = 0;

  // The source of the rows: a SELECT, a procedure call, or "yes" if the application supplies them. At most one is not empty.
  std::string retrieve;
  std::string procedure;
  std::string unbound;

  std::string language;

  // The database table that receives changes; empty if the rows cannot be updated.
  std::string updateTable;

  // The property "sort.sequence", which is stored but has no effect.
  std::string sortSequence;

  // What the WHERE clause of an update compares: 0 the key, 1 also the updatable columns, 2 also the modified columns.
  int updateWhere = 0;

  // A changed key is saved by an UPDATE instead of a DELETE and an INSERT.
  bool updateKeyInPlace = false;

  // Rows are fetched only as the user scrolls to them.
  bool retrieveAsNeeded = false;

  DataStorage dataStorage = DataStorage::memory;
  VnUpdateMethod insertMethod;
  VnUpdateMethod deleteMethod;
  VnUpdateMethod updateMethod;
  std::vector<VnRetrieveArgument> arguments;
  VnSortList sort;
  ConditionAttr filter;

  // The values from which a static crosstab has made its columns.
  std::vector<std::string> crosstabData;

  // The rows of the "data(" statement, each with one value for every column.
  std::vector<std::vector<DbValue>> data;

  bool hasUpdateMethods() const { return !insertMethod.name.empty() || !updateMethod.name.empty() || !deleteMethod.name.empty(); }

  // Returns whether there is a table or a procedure that can receive changes.
  bool isUpdatable() const { return !updateTable.empty() || hasUpdateMethods(); }
};

}  // namespace vn
