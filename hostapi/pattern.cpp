#include "hostapi/pattern.h"

#include <algorithm>
#include <utility>

#include "mbcs/mbcs.h"

namespace vm {

namespace {

bool takePatternSymbol(std::string_view& pattern, char symbol) {
  if (!pattern.starts_with(symbol)) return false;
  pattern.remove_prefix(1);
  return true;
}

// Takes one character, which may follow a backslash. Returns nullopt at the end of the pattern.
std::optional<unsigned> takePatternLiteral(std::string_view& pattern) {
  takePatternSymbol(pattern, '\\');
  if (pattern.empty()) return std::nullopt;

  const unsigned character = mbcs::charAt(pattern, 0);
  pattern.remove_prefix(mbcs::charSize(pattern, 0));
  return character;
}

bool beginsWithQuantifier(std::string_view pattern) {
  return pattern.starts_with('*') || pattern.starts_with('+') || pattern.starts_with('?');
}

}  // namespace

std::optional<MatchPattern> MatchPattern::compile(std::string_view pattern) {
  // "^" and "$" are anchors only at the ends of the pattern, and literals elsewhere.
  MatchPattern compiled;
  compiled.isAnchoredAtStart_ = takePatternSymbol(pattern, '^');
  while (!pattern.empty() && pattern != "$") {
    auto element = takeElement(pattern);
    if (!element) return std::nullopt;

    if (beginsWithQuantifier(pattern)) {
      element->isOptional = pattern.front() != '+';
      element->isRepeated = pattern.front() != '?';
      pattern.remove_prefix(1);
    }
    compiled.elements_.push_back(std::move(*element));
  }
  compiled.isAnchoredAtEnd_ = pattern == "$";
  return compiled;
}

std::optional<MatchPattern::Element> MatchPattern::takeElement(std::string_view& pattern) {
  if (beginsWithQuantifier(pattern)) return std::nullopt;
  if (takePatternSymbol(pattern, '.')) return Element{.isNegated = true};
  if (takePatternSymbol(pattern, '[')) return takeCharacterClass(pattern);

  const auto character = takePatternLiteral(pattern);
  if (!character) return std::nullopt;
  return Element{.ranges = {{*character, *character}}};
}

// The opening bracket has been taken already. A "-" just before the closing bracket is a literal.
std::optional<MatchPattern::Element> MatchPattern::takeCharacterClass(std::string_view& pattern) {
  Element element{.isNegated = takePatternSymbol(pattern, '^')};
  while (!takePatternSymbol(pattern, ']')) {
    const auto first = takePatternLiteral(pattern);
    const bool isRange = !pattern.starts_with("-]") && takePatternSymbol(pattern, '-');
    const auto last = isRange ? takePatternLiteral(pattern) : first;
    if (!first || !last || *first > *last) return std::nullopt;
    element.ranges.push_back({*first, *last});
  }
  if (element.ranges.empty()) return std::nullopt;
  return element;
}

bool MatchPattern::Element::accepts(unsigned character) const {
  const auto containsCharacter = [character](const CharacterRange& range) { return character >= range.first && character <= range.last; };
  return std::ranges::any_of(ranges, containsCharacter) != isNegated;
}

bool MatchPattern::activate(States& states, std::size_t index) const {
  for (; !states[index]; index++) {
    states[index] = true;
    if (index == elements_.size()) return true;
    if (!elements_[index].isOptional) return false;
  }
  return false;
}

// Follows all the ways in which the pattern can match at the same time, one character after the other.
bool MatchPattern::matches(std::string_view text) const {
  States current(elements_.size() + 1);
  States next(elements_.size() + 1);
  bool isComplete = activate(current, 0);

  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    if (isComplete && !isAnchoredAtEnd_) return true;

    const unsigned character = mbcs::charAt(text, offset);
    std::ranges::fill(next, 0);
    isComplete = false;
    for (std::size_t i = 0; i < elements_.size(); i++) {
      if (!current[i] || !elements_[i].accepts(character)) continue;
      isComplete |= activate(next, i + 1);
      if (elements_[i].isRepeated) next[i] = true;
    }

    // Without an anchor, a match may also begin at the next character.
    if (!isAnchoredAtStart_) isComplete |= activate(next, 0);
    current.swap(next);
  }
  return isComplete;
}

}  // namespace vm
