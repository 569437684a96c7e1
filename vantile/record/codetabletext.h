#pragma once
// The text form of a code table, which maps the values of a column to the texts that the user sees: "Yes<TAB>Y/No<TAB>N".
// Slashes separate the entries, a tab separates the displayed text from the value, and a slash inside either is doubled.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vn {

// If only one of the two texts is given, it also stands for the other.
struct CodeTableEntry {
  std::optional<std::string> display{};
  std::optional<std::string> value{};

  std::string displayText() const { return display.value_or(value.value_or("")); }
  std::string valueText() const { return value.value_or(displayText()); }
};

// Every text is a valid code table.
std::vector<CodeTableEntry> parseCodeTable(std::string_view text);

// Returns the canonical form, in which every entry has both texts.
std::string formatCodeTable(std::span<const CodeTableEntry> entries);

}  // namespace vn
