#pragma once
// Column types that newer servers have and the embedded server lacks. A query gets such a column by giving the name of the type behind
// that of the column, as in select '2024-05-06' [due:date]. The values are texts.

#include <string>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "tests/tdslistener/messages.h"

namespace tds {

// Returns the columns as the client gets to know them: without the names of types, but with their numbers as tokens.
std::vector<platform::sqlserver::Column> withNewerTypes(std::vector<platform::sqlserver::Column> columns);

bool isNewerType(const platform::sqlserver::Column& column);

// These work for newer types only. The text is null for a null.
void writeNewerType(ReplyWriter& reply, const platform::sqlserver::Column& column);
void writeNewerValue(ReplyWriter& reply, const platform::sqlserver::Column& column, const std::string* text);

}  // namespace tds
