#pragma once
// Patterns of the MATCH function: ^ $ . [a-z] [^0-9] * + ? and \\ before a plain character. Case counts.

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace vm {

class MatchPattern {
 public:
  static std::optional<MatchPattern> compile(std::string_view pattern);
  bool matches(std::string_view text) const;  // somewhere in the text; time grows with text x pattern

 private:
  struct Item {
    std::vector<std::pair<unsigned, unsigned>> ranges{};
    bool negated = false;
    bool optional = false, repeated = false;
    bool takes(unsigned character) const;
  };
  using States = std::vector<std::uint8_t>;  // 1: the items before this one are matched
  bool reach(States& states, std::size_t item) const;

  std::vector<Item> items_;
  bool fromStart_ = false, toEnd_ = false;
};

}  // namespace vm
