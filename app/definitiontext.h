#pragma once
// Changes single values in the text of a definition, and leaves everything else as its author has written it.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace app {

class DefinitionText {
 public:
  explicit DefinitionText(std::string text) : text_(std::move(text)) {}

  const std::string& text() const { return text_; }

  bool has(std::string_view statement) const { return findStatement(statement).has_value(); }

  // Returns a value as it is written, such as "Price" with its quotes, or nullopt if the statement or its keyword is missing.
  std::optional<std::string> value(std::string_view statement, std::string_view keyword) const;

  // Sets a value that is written as in a definition. A missing keyword is added to its statement, and a missing statement follows that of
  // the Vantile, which must be there.
  void setValue(std::string_view statement, std::string_view keyword, const std::string& written);

 private:
  struct Range {
    std::size_t begin;
    std::size_t end;
  };

  // Returns what stands between the parentheses of a statement.
  std::optional<Range> findStatement(std::string_view name) const;
  std::optional<Range> findValue(const Range& statement, std::string_view keyword) const;

  std::string text_;
};

}  // namespace app
