#pragma once
// Reads and changes single values in the text of a definition, and leaves everything else as its author has written it.

#include <compare>
#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace app {

// All three are in lower case.
struct SettingName {
  std::string statement;

  // The id of a column or the name of a computed field. It is empty for the statements of which a definition has only one.
  std::string object;

  std::string keyword;

  auto operator<=>(const SettingName&) const = default;
};

// The values are as they are written, such as "Price" with its quotes.
using DefinitionSettings = std::map<SettingName, std::string>;

class DefinitionText {
 public:
  explicit DefinitionText(std::string text) : text_(std::move(text)) {}

  const std::string& text() const { return text_; }

  bool has(std::string_view statement) const { return findStatement(statement, "").has_value(); }

  // If a keyword occurs several times in a statement, this has the first of its values.
  DefinitionSettings settings() const;

  // Sets a value that is written as in a definition; nullopt removes the keyword. A missing keyword is added to its statement, and a
  // missing statement follows that of the Vantile, which must be there. Returns false, and changes nothing, if the statement of an object
  // is missing or there is no such keyword to remove.
  bool set(const SettingName& name, const std::optional<std::string>& written);

 private:
  struct Range {
    std::size_t begin;
    std::size_t end;
  };

  struct Setting {
    std::string keyword;
    Range value;

    // This includes the keyword.
    Range whole;
  };

  // Calls `visit` with the name of each statement and what stands between its parentheses, until that returns true.
  void visitStatements(const std::function<bool(std::string_view name, const Range& content)>& visit) const;

  // The same for the settings of a statement.
  void visitSettings(const Range& statement, const std::function<bool(const Setting&)>& visit) const;

  std::string objectOf(std::string_view statement, const Range& content) const;
  std::optional<Range> findStatement(std::string_view name, std::string_view object) const;
  std::optional<Setting> findSetting(const Range& statement, std::string_view keyword) const;
  std::string textOf(const Range& range) const { return text_.substr(range.begin, range.end - range.begin); }

  std::string text_;
};

}  // namespace app
