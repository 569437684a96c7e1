#pragma once
// The records in which a driver describes the objects of a database, and in which a host asks it to create or change them. A list is a
// std::vector; the host reads it with dbResult(). DbOperation says which request takes or returns which record.

#include <array>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "platform/draw/font.h"

struct DbIndexInfo {
  std::string name{};

  // The positions of the key columns among the table's columns, counted from 1.
  std::vector<int> columns{};

  bool unique = false;
  bool clustered = false;
};

// A table or view.
struct DbTableInfo {
  // The indexes of `fonts`.
  enum Font { dataFont, headingFont, labelFont };

  std::string name{};
  std::string owner{};
  std::string comment{};

  // The name that DbOperation::renameTable replaces with `name`.
  std::string formerName{};

  // A font whose weight is 0 has not been set.
  std::array<platform::LogFont, 3> fonts{{{.weight = 0}, {.weight = 0}, {.weight = 0}}};

  // The host stores the results of DbOperation::listColumns and DbOperation::listIndexes here.
  std::vector<DbColumnInfo> columns{};
  std::vector<DbIndexInfo> indexes{};

  bool view = false;

  // Whether this is a table of the server or one of those that hold extended attributes.
  bool system = false;

  // Whether DbOperation::listColumns has looked for the comment and the fonts.
  bool attributesRead = false;
};

struct DbPrimaryKeyInfo {
  std::string name{};
  std::string owner{};

  // The positions of the key columns among the table's columns, counted from 1.
  std::vector<int> columns{};

  // The host sets the table before it asks for the key to be created.
  const DbTableInfo* table = nullptr;

  bool clustered = false;
};

// A foreign key, which refers to the primary key of another table.
struct DbForeignKeyInfo {
  std::string name{};
  std::string owner{};
  std::string referencedTable{};
  std::string referencedOwner{};

  // The positions of the key columns among the table's columns, counted from 1.
  std::vector<int> columns{};

  // The host sets the table before it asks for the key to be created.
  const DbTableInfo* table = nullptr;

  // Whether the host has changed the key since it was read.
  bool changed = false;
};

// A stored procedure.
struct DbProcInfo {
  std::string name{};
  std::string owner{};

  // The number within a group of procedures that share a name.
  int number = 1;

  // Whether the procedure is in the database master instead of the current one.
  bool fromMaster = false;

  // Whether DbOperation::procedureSource has read its text.
  bool sourceRead = false;
};

// A display format, a validation rule or one row of an edit style, as the tables of extended attributes store it.
struct DbCatalogEntry {
  std::string name{};

  // The format, the rule or the mask.
  std::string text{};

  // The type of the columns that the entry suits, or the kind of an edit style. Only the host interprets it.
  int type = 0;

  // Counts the changes to a row of an edit style, so that a row that somebody else has changed is not overwritten.
  int counter = 0;

  // The option bits of an edit style, and the position of this row among the rows of the style.
  int flag = 0;
  int sequence = 0;

  // The error message of a validation rule, or further settings of an edit style.
  std::string extra{};

  bool operator==(const DbCatalogEntry&) const = default;
};

// One condition of a WHERE or HAVING clause.
struct DbCondition {
  // Where the star of an outer join stands: "*=" or "=*".
  enum OuterJoin { noOuterJoin, leftOuterJoin, rightOuterJoin };

  std::string left{};
  std::string comparison{};
  std::string value{};

  // The word before the next condition: "and", "or" or empty.
  std::string connector{};

  int outerJoin = noOuterJoin;
};

// The condition of an outer join between two columns.
struct DbOuterJoin {
  std::string left{};
  std::string right{};
  std::string comparison{};

  // A copy of the operand whose table keeps all its rows.
  std::string preserved{};
};
