#pragma once
// What server and library say: every message with its number and severity.

#include <initializer_list>
#include <string>
#include <string_view>

namespace platform::sqlserver {

// Thrown where a statement cannot go on, caught where it was started: nobody between the two can help.
struct ServerError {
  explicit ServerError(int number, std::initializer_list<std::string_view> items = {});
  int number, severity;
  bool endsBatch;    // the statements behind it are not run either
  std::string text;  // UTF-8
};

}  // namespace platform::sqlserver
