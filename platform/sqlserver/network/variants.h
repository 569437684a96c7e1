#pragma once
// Columns of the type sql_variant, whose values the client library cannot convert. The server has to do that, in a SELECT that asks for it.

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform::sqlserver {

struct SelectedColumn {
  std::string name;  // in UTF-8, or empty
  bool isVariant = false;
};

// Returns a SELECT with the same result whose variants are converted to texts. `columns` describes the result. Returns nullopt if `sql` is
// more than a single SELECT, or does not show which expression belongs to which column.
std::optional<std::string> withVariantsAsTexts(std::string_view sql, std::span<const SelectedColumn> columns);

}  // namespace platform::sqlserver
