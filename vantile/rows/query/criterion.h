#pragma once
// The grammar of a search criterion, the text of one cell in query mode:
//
//   [and | or]  [= | <> | < | <= | > | >= | like | not like]  value
//   [and | or]  in (value, ...)
//
// The same parser accepts a typed text, checks a required column and supplies the parts of the WHERE clause.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/record/table.h"

namespace vn {

struct Criterion {
  // This is "and" or "or" in the letter case in which it was typed, or empty.
  std::string connector{};

  // This is in lower case. It is "=" if the text names no comparison.
  std::string comparison{};

  // Only "in" has more than one value. Texts are without their quotes. For a numeric column, each value is a valid number of SQL.
  std::vector<std::string> values{};

  // If the value has the form ":name", this is the name, and `values` is empty.
  std::string reference{};

  bool operator==(const Criterion&) const = default;
};

// Returns nullopt if the text is empty or is no criterion for a column of this type.
std::optional<Criterion> parseCriterion(std::string_view text, VnValueType type);

// Returns whether the text is nothing but one of the words "and", "or", "in" and "like".
bool isCriterionKeyword(std::string_view text);

// Returns the criterion that asks for exactly this text. That is the text itself, or the text in quotes if it would be read as something
// else, as "OR", "<18" and "like new" would.
std::string criterionForText(std::string_view text);

// Undoes criterionForText. Any criterion that it cannot have produced is returned as it is.
std::string textOfCriterion(std::string_view criterion);

// Returns whether the criteria of one column, from the top row down, satisfy "criteria.required": there must be an equality, and any other
// comparison must be joined with "and".
bool meetsRequirement(std::span<const Criterion> criteria);

}  // namespace vn
