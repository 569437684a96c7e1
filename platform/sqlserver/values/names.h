#pragma once
// Comparison of keywords and names. Names are in UTF-8.

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {

constexpr char asciiLower(char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; }

// Compares keywords, or names as SQLite compares those of tables, with `compareTexts`. The case of letters does not count, and neither do
// blanks at the end.
inline bool sameName(std::string_view a, std::string_view b) {
  const auto [restOfA, restOfB] = std::ranges::mismatch(a, b, {}, asciiLower, asciiLower);
  if (restOfA == a.end() && restOfB == b.end()) return true;

  // Most keywords and names differ in an ASCII character, so that they cannot be the same.
  const char differentA = restOfA == a.end() ? ' ' : *restOfA;
  const char differentB = restOfB == b.end() ? ' ' : *restOfB;
  const bool areBeyondAscii = (differentA & differentB & 0x80) != 0;
  return (areBeyondAscii || differentA == differentB) && compareTexts(a, b) == 0;
}

// Converts only ASCII letters: those of keywords, and of a database's name, which is also that of its file.
inline std::string lowerCase(std::string_view name) {
  std::string result(name);
  for (char& c : result) c = asciiLower(c);
  return result;
}

inline bool sameDatabase(std::string_view a, std::string_view b) { return lowerCase(a) == lowerCase(b); }

// Returns `name` as a statement can always use it.
inline std::string inBrackets(std::string_view name) {
  std::string quoted = "[";
  for (const char c : name) quoted.append(c == ']' ? 2 : 1, c);
  return quoted + "]";
}

}  // namespace platform::sqlserver
