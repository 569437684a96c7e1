#pragma once
// Patterns of the MATCH function: ^ $ . [a-z] [^0-9] * + ? and \\ before a plain character.

#include <optional>
#include <string_view>

namespace vm {

class Pattern {
 public:
  static std::optional<Pattern> compile(std::string_view pattern);
  bool matches(std::string_view text) const;  // somewhere in the text; time grows with text x pattern
};

}  // namespace vm
