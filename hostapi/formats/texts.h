#pragma once
// The two notations in which a value can be written. Each function that turns a text into a value takes one of these types, so that a text
// cannot be parsed by the rules of the wrong notation.

#include <string_view>

namespace vm {

// A value written for programs, as in definitions, code tables and files. It means the same under every locale setting: numbers have a
// decimal point and no thousands separators, and dates begin with the year. In a date without a four-digit year in front, the day comes
// first if dots separate the parts, as in "31.1.2024"; otherwise the month does.
struct ProgramText {
  explicit ProgramText(std::string_view writtenText) : text(writtenText) {}
  std::string_view text;
};

// A value as a person writes or reads it, by the locale settings.
struct UserText {
  explicit UserText(std::string_view writtenText) : text(writtenText) {}
  std::string_view text;
};

}  // namespace vm
