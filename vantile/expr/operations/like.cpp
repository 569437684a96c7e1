#include "vantile/expr/operations/like.h"

#include <vector>

#include "mbcs/mbcs.h"

namespace vn {

namespace {

// A pattern as characters and, beyond them, these marks.
enum Mark : unsigned { anyCharacter = 0x10000, floats, floatEnds, anyRest };

std::optional<std::vector<unsigned>> compile(std::string_view pattern, std::optional<std::string_view> escape) {
  const unsigned escapes = escape && !escape->empty() ? static_cast<unsigned char>(escape->front()) : unsigned(floatEnds);
  std::vector<unsigned> out;
  bool isFloating = false;
  for (std::size_t at = 0; at < pattern.size(); at += mbcs::charSize(pattern, at)) {
    const unsigned c = mbcs::charAt(pattern, at);
    if (c == escapes) {
      if (++at == pattern.size()) return std::nullopt;
      out.push_back(mbcs::charAt(pattern, at));
    } else if (c == '%') {
      if (isFloating && out.back() == floats) return std::nullopt;
      if (isFloating) out.push_back(floatEnds);
      out.push_back(floats);
      isFloating = true;
    } else if (c == '_') {
      if (isFloating) out.push_back(floatEnds);
      out.push_back(anyCharacter);
      isFloating = false;
    } else {
      out.push_back(c);
    }
  }
  if (!isFloating) return out;
  if (out.back() == floats)
    out.back() = anyRest;
  else
    out.push_back(floatEnds);
  return out;
}

}  // namespace

bool matchesLikePattern(std::string_view text, std::string_view pattern, std::optional<std::string_view> escape) {
  const auto compiled = compile(pattern, escape);
  if (!compiled) return false;
  std::size_t at = 0;  // in the text
  const auto fits = [&](unsigned c, std::size_t place) { return place < text.size() && mbcs::charAt(text, place) == c; };
  auto next = compiled->begin();
  const auto end = compiled->end();
  while (next != end && *next != anyRest && at < text.size()) {
    if (*next != floats) {
      if (*next != anyCharacter && !fits(*next, at)) return false;
      at += mbcs::charSize(text, at);
      ++next;
      continue;
    }
    const auto first = next + 1, last = std::find(first, end, unsigned(floatEnds));
    for (;; at += mbcs::charSize(text, at)) {
      std::size_t behind = at;
      auto part = first;
      for (; part != last && fits(*part, behind); ++part) behind += mbcs::charSize(text, behind);
      if (part == last && (last + 1 != end || behind == text.size())) {
        at = behind;
        break;
      }
      if (at >= text.size()) return false;
    }
    next = last + 1;
  }
  return next != end ? *next == anyRest : at == text.size();
}

}  // namespace vn
