#pragma once
// Keeps passwords out of error messages and logs.

#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>

namespace app {

// Returns the word by which `text` reveals that it may contain a password, or an empty text. The password can then stand anywhere in it.
inline std::string_view findPasswordWord(std::string text) {
  std::ranges::transform(text, text.begin(), [](unsigned char byte) { return char(std::tolower(byte)); });
  for (const std::string_view word : {"sp_addlogin", "password"}) {
    if (text.find(word) != text.npos) return word;
  }
  return {};
}

}  // namespace app
