#pragma once
// Qualified names of tables and columns. Definitions store them as the user wrote them, such as "dbo.order lines", and a statement needs
// each part quoted as the database requires, such as dbo.[order lines].

#include <functional>
#include <string>
#include <string_view>

#include "hostapi/database/transaction.h"

namespace vm {

// Returns `name` in the form that a statement needs. A part may already be in square brackets or double quotes. Whatever `name` contains,
// the result is nothing but a name.
std::string sqlName(std::string_view name, const Transaction& database);

// The same for a database whose identifiers `quotePart` quotes.
std::string sqlName(std::string_view name, const std::function<std::string(std::string_view)>& quotePart);

// Returns an identifier as one part of a qualified name. It is put in square brackets only if sqlName() would otherwise split or unquote
// it.
std::string asNamePart(std::string_view identifier);

// Returns the last part of a qualified name, including any quotes around it: "id" for "dbo.emp.id".
std::string_view lastNamePart(std::string_view name);

}  // namespace vm
