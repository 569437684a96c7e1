#pragma once
// Comparison of keywords and of the names of databases, tables and columns. The case of ASCII letters does not count in them.

#include <algorithm>
#include <string>
#include <string_view>

namespace platform::sqlserver {

constexpr char asciiLower(char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; }

inline bool sameName(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, {}, asciiLower, asciiLower); }

inline std::string lowerCase(std::string_view name) {
  std::string result(name);
  for (char& c : result) c = asciiLower(c);
  return result;
}

// Returns `name` as a statement can always use it.
inline std::string inBrackets(std::string_view name) {
  std::string quoted = "[";
  for (const char c : name) quoted.append(c == ']' ? 2 : 1, c);
  return quoted + "]";
}

}  // namespace platform::sqlserver
