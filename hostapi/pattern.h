#pragma once
// The patterns of the MATCH function, a small subset of regular expressions: ^ $ . [a-z] [^0-9] * + ? and a backslash that makes the next
// character literal. Matching is case-sensitive and never backtracks, so it takes time proportional to the text's length times the
// pattern's.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace vm {

class MatchPattern {
 public:
  // Returns nullopt if the pattern is malformed.
  static std::optional<MatchPattern> compile(std::string_view pattern);

  // Returns whether the pattern matches anywhere in the text.
  bool matches(std::string_view text) const;

 private:
  struct CharacterRange {
    unsigned first;
    unsigned last;
  };

  // A set of characters and how often it may occur. A literal is a range of one character, and "." is the negated empty set.
  struct Element {
    std::vector<CharacterRange> ranges{};
    bool isNegated = false;
    bool isOptional = false;
    bool isRepeated = false;

    bool accepts(unsigned character) const;
  };

  // Entry i is nonzero if the text so far can match the first i elements.
  using States = std::vector<std::uint8_t>;

  // These parse from the start of `pattern` and remove what they have parsed.
  static std::optional<Element> takeElement(std::string_view& pattern);
  static std::optional<Element> takeCharacterClass(std::string_view& pattern);

  // Activates a state and those that follow from it by skipping optional elements. Returns whether this newly completes the pattern.
  bool activate(States& states, std::size_t index) const;

  std::vector<Element> elements_;
  bool isAnchoredAtStart_ = false;
  bool isAnchoredAtEnd_ = false;
};

}  // namespace vm
