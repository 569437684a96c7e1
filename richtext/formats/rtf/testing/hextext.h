#pragma once
// Support for the tests of RTF. This folder also holds one letter as LibreOffice 7.4 and as pandoc 2.17 wrote it.

#include <string>
#include <string_view>

namespace richtext::rtf {

// Returns bytes in the form that a picture group holds them.
inline std::string hexText(std::string_view bytes) {
  constexpr char digits[] = "0123456789abcdef";
  std::string text;
  for (const unsigned char byte : bytes) text += {digits[byte / 16], digits[byte % 16]};
  return text;
}

}  // namespace richtext::rtf
