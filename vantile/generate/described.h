#pragma once
// Makes the fields of a statement by asking the database for its columns, their tables and keys, and their stored attributes.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/generate/field.h"
#include "vantile/generate/generate.h"

namespace vn::generator {

FieldsOrError describedFields(vm::Transaction& database, const Request& request, const Style& style);

// Replaces each reference to an argument with some literal of its type, so that the statement can be described. Returns nullopt if an
// argument is not declared.
std::optional<std::string> withDefaultArguments(std::string_view sql, const std::vector<VnRetrieveArgument>& arguments,
                                                const vm::Transaction& database);

}  // namespace vn::generator
