#include "platform/sqlserver/values/like.h"

#include <optional>

#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// Removes the first character from `text` and returns it.
std::string_view takeCharacter(std::string_view& text) {
  const std::string_view character = text.substr(0, characterOffset(text, 1));
  text.remove_prefix(character.size());
  return character;
}

// `pattern` begins after the `[` of a set. The function removes the set from it.
bool matchesSet(std::string_view character, std::string_view& pattern) {
  const bool isInverted = pattern.starts_with('^');
  if (isInverted) pattern.remove_prefix(1);

  // The first character belongs to the set even if it is a `]`.
  bool isMember = false;
  do {
    const std::string_view low = takeCharacter(pattern);
    std::string_view high = low;
    if (pattern.size() > 1 && pattern[0] == '-' && pattern[1] != ']') {
      pattern.remove_prefix(1);
      high = takeCharacter(pattern);
    }
    isMember = isMember || (compareTexts(low, character) <= 0 && compareTexts(character, high) <= 0);
  } while (!pattern.empty() && !pattern.starts_with(']'));

  takeCharacter(pattern);
  return isMember != isInverted;
}

// Tests `character` against the first element of `pattern`, which is not `%`, and removes that element.
bool matchesElement(std::string_view character, std::string_view& pattern, std::string_view escape) {
  if (pattern.empty()) return false;

  const std::string_view element = takeCharacter(pattern);
  if (element == escape) return takeCharacter(pattern) == character;
  if (element == "_") return true;
  if (element == "[" && pattern.find(']') != std::string_view::npos) return matchesSet(character, pattern);
  return element == character;
}

// After a mismatch, the last `%` absorbs one more character and matching resumes behind it. Earlier ones never need to be revisited.
bool matchesLowerCase(std::string_view text, std::string_view pattern, std::string_view escape) {
  struct Position {
    std::string_view text;
    std::string_view pattern;
  };
  std::optional<Position> afterWildcard;

  while (!text.empty()) {
    if (pattern.starts_with('%')) {
      pattern.remove_prefix(1);
      afterWildcard = Position{text, pattern};
    } else if (!matchesElement(takeCharacter(text), pattern, escape)) {
      if (!afterWildcard) return false;
      takeCharacter(afterWildcard->text);
      text = afterWildcard->text;
      pattern = afterWildcard->pattern;
    }
  }
  return pattern.find_first_not_of('%') == std::string_view::npos;
}

}  // namespace

bool matchesLikePattern(std::string_view text, std::string_view pattern, std::string_view escape) {
  const std::size_t requiredBlanks = pattern.size() - trimTrailingBlanks(pattern).size();
  text = text.substr(0, trimTrailingBlanks(text).size() + requiredBlanks);
  return matchesLowerCase(toLowerCase(text), toLowerCase(pattern), toLowerCase(escape));
}

}  // namespace platform::sqlserver
