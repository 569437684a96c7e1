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

bool isWildcard(unsigned element) { return element >= anyCharacter; }

std::optional<std::vector<unsigned>> compileLikePattern(std::string_view pattern, std::optional<std::string_view> escape) {
  const bool hasEscape = escape && !escape->empty();
  std::vector<unsigned> elements;
  for (std::size_t offset = 0; offset < pattern.size(); offset += mbcs::charSize(pattern, offset)) {
    const unsigned character = mbcs::charAt(pattern, offset);
    if (hasEscape && character == static_cast<unsigned char>(escape->front())) {
      if (++offset == pattern.size()) return std::nullopt;
      elements.push_back(mbcs::charAt(pattern, offset));
    } else if (character == '%') {
      if (!elements.empty() && elements.back() == anySequence) return std::nullopt;
      elements.push_back(anySequence);
    } else {
      elements.push_back(character == '_' ? unsigned(anyCharacter) : character);
    }
  }
  return elements;
}

// If the text begins with the literal characters, returns the text after them.
std::optional<std::string_view> skipLiteral(std::string_view text, std::span<const unsigned> literal) {
  for (const unsigned character : literal) {
    if (text.empty() || mbcs::charAt(text, 0) != character) return std::nullopt;
    text.remove_prefix(mbcs::charSize(text, 0));
  }
  return text;
}

// Returns the text after the first occurrence of the literal, or after the occurrence that ends the text if `mustEndText` is set.
std::optional<std::string_view> skipPastLiteral(std::string_view text, std::span<const unsigned> literal, bool mustEndText) {
  while (true) {
    const auto rest = skipLiteral(text, literal);
    if (rest && (!mustEndText || rest->empty())) return rest;
    if (text.empty()) return std::nullopt;
    text.remove_prefix(mbcs::charSize(text, 0));
  }
}

}  // namespace

bool matchesLikePattern(std::string_view text, std::string_view pattern, std::optional<std::string_view> escape) {
  const auto elements = compileLikePattern(pattern, escape);
  if (!elements) return false;

  auto next = elements->begin();
  const auto end = elements->end();
  while (next != end) {
    const unsigned element = *next++;
    if (element != anySequence) {
      if (text.empty() || (element != anyCharacter && element != mbcs::charAt(text, 0))) return false;
      text.remove_prefix(mbcs::charSize(text, 0));
      continue;
    }
    if (next == end) return true;

    const auto literalEnd = std::find_if(next, end, isWildcard);
    const auto rest = skipPastLiteral(text, {next, literalEnd}, /*mustEndText=*/literalEnd == end);
    if (!rest) return false;
    text = *rest;
    next = literalEnd;
  }
  return text.empty();
}

}  // namespace vn
