#pragma once
// Makes the fields of a statement by asking the database for its columns, their tables and keys, and their stored attributes.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/generate/field.h"
#include "vantile/generate/request.h"

namespace vn::generator {

FieldsOrError describedFields(vm::Transaction& database, const Request& request, const Style& style);

// Returns the columns of the statement's result, or nullopt if it has none or the database refuses it.
std::optional<std::vector<DbColumnInfo>> describeColumns(vm::Transaction& database, const Request& request);

// Returns the type of a table column that stores the values of a result column. It is a blob if no other type can.
VnColumnType columnTypeOf(const DbColumnInfo& column);

// Replaces each reference to an argument with some literal of its type, so that the statement can be described. Returns nullopt if an
// argument is not declared.
std::optional<std::string> withDefaultArguments(std::string_view sql, const std::vector<VnRetrieveArgument>& arguments,
                                                const vm::Transaction& database);

}  // namespace vn::generator
