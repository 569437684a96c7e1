#pragma once
// Finds the places where a SELECT or a procedure call refers to a retrieval argument, as in "WHERE city = :city".

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "vantile/record/table.h"

namespace vn {

struct ArgumentReference {
  // The offsets of the colon and of the byte after the name.
  std::size_t begin;
  std::size_t end;

  // The index into the declared arguments.
  int argument;
};

// Returns the references in the order of the text, ignoring colons inside strings, quoted names and comments. Names match in any letter
// case. Returns nullopt if the text refers to an argument that is not declared.
std::optional<std::vector<ArgumentReference>> argumentReferences(std::string_view sql, const std::vector<VnRetrieveArgument>& declared);

// Returns whether `declared` contains every argument that the table's SELECT or procedure call refers to.
bool declaresAllArguments(const VnTable& table, const std::vector<VnRetrieveArgument>& declared);

}  // namespace vn
