#pragma once
// Translates a structured SELECT into SQL. A definition may store its query as a list of parts, so that design tools can edit each part:
//
//   KQSELECT(TABLE(NAME="emp") COLUMN(NAME="emp.id") WHERE(EXP1="emp.sal" OP=">" EXP2="100")) ORDER(NAME="emp.id" ASC=no)
//
// becomes SELECT emp.id FROM emp WHERE emp.sal > 100 ORDER BY emp.id DESC. The grammar is described in kqselect.cpp.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/transaction.h"

namespace vm {

// Returns whether `text` begins with the word KQSELECT. The rest is not checked.
bool isKqselect(std::string_view text);

// Returns the SQL for a structured SELECT, or nullopt if it has a syntax error. `database` decides which names need quotes.
std::optional<std::string> kqselectToSql(std::string_view text, const Transaction& database);

// Like kqselectToSql, but a text that is not a structured SELECT is returned unchanged.
std::optional<std::string> selectToSql(const std::string& text, const Transaction& database);

}  // namespace vm
