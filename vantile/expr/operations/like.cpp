#include "vantile/expr/operations/like.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

#include "mbcs/mbcs.h"

namespace vn {

namespace {

// A compiled pattern is a sequence of character codes and these wildcards, which lie above all characters.
enum LikeWildcard : unsigned { anyCharacter = 0x10000, anySequence };

// Returns nullopt if the pattern ends with an escape character.
std::optional<std::vector<unsigned>> compileLikePattern(std::string_view pattern, std::optional<std::string_view> escape) {
  const bool hasEscape = escape && !escape->empty();
  std::vector<unsigned> elements;
  for (std::size_t offset = 0; offset < pattern.size(); offset += mbcs::charSize(pattern, offset)) {
    const unsigned character = mbcs::charAt(pattern, offset);
    if (hasEscape && character == static_cast<unsigned char>(escape->front())) {
      if (++offset == pattern.size()) return std::nullopt;
      elements.push_back(mbcs::charAt(pattern, offset));
    } else if (character == '%') {
      elements.push_back(anySequence);
    } else {
      elements.push_back(character == '_' ? unsigned(anyCharacter) : character);
    }
  }
  return elements;
}

bool hasOnlyBlanks(std::string_view text) { return text.find_first_not_of(' ') == text.npos; }

// After a mismatch, the last sequence absorbs one more character and matching resumes behind it. Earlier ones never need to be revisited.
bool matchesElements(std::string_view text, std::span<const unsigned> pattern) {
  struct Position {
    std::string_view text;
    std::span<const unsigned> pattern;
  };
  std::optional<Position> afterSequence;

  while (!text.empty()) {
    if (pattern.empty() && hasOnlyBlanks(text)) return true;
    if (!pattern.empty() && pattern.front() == anySequence) {
      pattern = pattern.subspan(1);
      afterSequence = Position{text, pattern};
    } else if (!pattern.empty() && (pattern.front() == anyCharacter || pattern.front() == mbcs::charAt(text, 0))) {
      text.remove_prefix(mbcs::charSize(text, 0));
      pattern = pattern.subspan(1);
    } else {
      if (!afterSequence) return false;
      afterSequence->text.remove_prefix(mbcs::charSize(afterSequence->text, 0));
      text = afterSequence->text;
      pattern = afterSequence->pattern;
    }
  }
  return std::ranges::all_of(pattern, [](unsigned element) { return element == anySequence; });
}

}  // namespace

bool matchesLikePattern(std::string_view text, std::string_view pattern, std::optional<std::string_view> escape) {
  const auto elements = compileLikePattern(pattern, escape);
  return elements && matchesElements(text, *elements);
}

}  // namespace vn
