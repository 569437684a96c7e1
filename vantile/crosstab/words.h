#pragma once
// The names and headings that a crosstab derives from the texts of its expressions, such as "sum(amount for crosstab)".

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/generate/names.h"

namespace vn::crosstab {

constexpr std::size_t maxNameLength = 40;

// The placeholder for a level of column headers whose expression cannot serve as its name.
constexpr std::string_view anyLevelPlaceholder = "@col";

// Returns whether a definition accepts the text as the name of a column or an object.
bool isName(std::string_view text);

// Returns "sum", "min", "max", "count" or "avg" if the value is a single call of that function, and otherwise an empty text. Only such
// values get subtotals and totals, because ratios do not add up.
std::string_view totalFunctionOf(std::string_view value);

// Returns "amount" for "sum(amount for crosstab)", and nullopt for a text of another form.
std::optional<std::string_view> aggregateArgumentOf(std::string_view value);

// For "sum(amount for crosstab)" these return "sum of amount" and "amount". Where there is no plain argument, "val" takes its place.
std::string valueCaption(std::string_view value);
std::string valueColumnName(std::string_view value);

// Returns what stands for the headers of a column expression in the design of a dynamic crosstab, such as "@sold".
std::string placeholderOf(std::string_view columnExpression);

using generator::asHeading;

}  // namespace vn::crosstab
