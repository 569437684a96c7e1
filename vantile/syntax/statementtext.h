#pragma once
// Looks at the statement from which a definition takes its rows: a SELECT, or the call of a stored procedure.

#include <string>
#include <string_view>

namespace vn {

struct ProcedureCall {
  // The result set that supplies the rows, counted from 1.
  int resultSet;
  std::string sql;
};

// Takes the optional number of the result set out of a text such as "2 execute totals" or "execute 2 totals".
ProcedureCall parseProcedureCall(std::string_view text);

// White space and the number of a result set may precede the keyword.
bool isProcedureCall(std::string_view sql);

// Turns line breaks into blanks. A statement with a "--" comment keeps them, because the comment would otherwise swallow the rest.
std::string withoutLineBreaks(std::string sql);

}  // namespace vn
