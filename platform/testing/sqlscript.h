#pragma once
// Support for tests that run a script of several batches, such as samples/shop.sql.

#include <sstream>
#include <string>
#include <vector>

namespace platform {

// Splits `script` at the lines that consist of the word "go".
inline std::vector<std::string> batchesOf(const std::string& script) {
  std::vector<std::string> batches(1);
  std::istringstream lines(script);
  for (std::string line; std::getline(lines, line);) {
    if (line == "go" || line == "go\r") {
      batches.emplace_back();
    } else {
      batches.back() += line + "\n";
    }
  }

  if (batches.back().empty()) batches.pop_back();
  return batches;
}

}  // namespace platform
