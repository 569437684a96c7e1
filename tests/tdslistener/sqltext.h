#pragma once
// What SQL Server does with the text of a batch, and the embedded server does not.

#include <string>
#include <string_view>
#include <vector>

#include "tests/tdslistener/values.h"

namespace tds {

// Drops each backslash before a line break, together with that break.
std::string joinContinuedLines(std::string_view sql);

// Puts the arguments of sp_executesql into its statement. `arguments` begins with the statement and the declaration of the parameters;
// then come their values, by position or by name.
std::string withParameters(std::string_view sql, const std::vector<NamedArgument>& arguments);

// Returns `sql` without a SET statement at its beginning that is about options of newer servers only, after noting what it says about
// QUOTED_IDENTIFIER.
std::string_view takeOptions(std::string_view sql, bool& hasQuotedNames);

// Puts brackets in the place of double quotes.
std::string withBracketedNames(std::string_view sql);

// Replaces conversions to Unicode: those of sql_variant columns, which newertypes.h describes, and those for a comparison in a collation.
std::string withoutUnicode(const std::string& sql);

// Lets the column `number` of syscomments be 0 for everything but procedures.
std::string withNumbersOfProcedures(const std::string& sql);

// Puts `literal` in the place of a variable, whose name is in lower case.
std::string withVariable(std::string_view sql, const std::string& name, const std::string& literal);

}  // namespace tds
