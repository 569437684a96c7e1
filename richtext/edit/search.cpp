#include "richtext/edit/search.h"

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "mbcs/mbcs.h"

namespace richtext {
namespace {

constexpr std::size_t longestWildcardSpan = 10;

// A character of a pattern. Without a value it matches any character.
using PatternCharacter = std::optional<unsigned>;

enum class Wildcard { none, oneCharacter, restOfWord };

struct Pattern {
  // A wildcard at either end adds to a match, but is no condition for it.
  Wildcard leading = Wildcard::none;
  Wildcard trailing = Wildcard::none;

  // The characters before and behind an inner "*". Without one there is no tail.
  std::vector<PatternCharacter> head{};
  std::optional<std::vector<PatternCharacter>> tail{};

  bool ignoresCase = false;
  bool wantsWholeWord = false;

  unsigned fold(mbcs::Character character) const { return ignoresCase ? mbcs::toLower(character) : character; }
};

// Returns nullopt if the pattern has no characters, or another "*" behind an inner one.
std::optional<Pattern> parsePattern(std::string_view source, int options) {
  Pattern pattern{.ignoresCase = bool(options & ignoreCase), .wantsWholeWord = bool(options & wholeWord)};
  for (std::size_t offset = 0; offset < source.size(); offset += mbcs::charSize(source, offset)) {
    std::vector<PatternCharacter>& part = pattern.tail ? *pattern.tail : pattern.head;
    const char byte = source[offset];
    const bool isMark = byte == '*' || byte == '?';
    const bool isLast = offset + 1 == source.size();
    const Wildcard wildcard = byte == '*' ? Wildcard::restOfWord : Wildcard::oneCharacter;

    if (!isMark) {
      part.push_back(pattern.fold(mbcs::charAt(source, offset)));
    } else if (!isLast && source[offset + 1] == byte) {
      part.push_back(unsigned(byte));
      offset++;
    } else if (byte == '*' && pattern.tail) {
      return std::nullopt;
    } else if (offset == 0) {
      pattern.leading = wildcard;
    } else if (isLast) {
      pattern.trailing = wildcard;
    } else if (byte == '*') {
      pattern.tail.emplace();
    } else {
      part.emplace_back();
    }
  }
  if (pattern.head.empty() && !pattern.tail) return std::nullopt;
  return pattern;
}

struct Match {
  std::size_t start = 0;
  std::size_t end = 0;
};

// Compares a pattern with a piece of text, both ends of which count as the ends of words.
class Matcher {
 public:
  Matcher(const Pattern& pattern, std::string_view text) : pattern_(pattern), text_(text) {}

  // `offset` is the place for the pattern's first character; a leading wildcard makes the match begin earlier.
  std::optional<Match> matchAt(std::size_t offset) const {
    const std::optional<std::size_t> headEnd = compare(pattern_.head, offset);
    if (!headEnd) return std::nullopt;

    const std::size_t start = extendLeft(offset);
    if (pattern_.wantsWholeWord && followsWordCharacter(start)) return std::nullopt;

    const std::optional<std::size_t> end = pattern_.tail ? findTail(*headEnd) : finish(*headEnd);
    return end ? std::optional(Match{start, *end}) : std::nullopt;
  }

 private:
  std::size_t after(std::size_t offset) const { return offset + mbcs::charSize(text_, offset); }
  std::size_t before(std::size_t offset) const { return offset == 0 ? 0 : mbcs::charStart(text_, offset - 1); }

  bool isWordCharacter(std::size_t offset) const { return mbcs::charSize(text_, offset) > 1 || mbcs::isAlnum(mbcs::charAt(text_, offset)); }
  bool followsWordCharacter(std::size_t offset) const { return offset > 0 && isWordCharacter(before(offset)); }

  // Returns the offset behind the characters if the text has them at `offset`.
  std::optional<std::size_t> compare(const std::vector<PatternCharacter>& characters, std::size_t offset) const {
    for (const PatternCharacter& character : characters) {
      if (offset >= text_.size() || (character && *character != pattern_.fold(mbcs::charAt(text_, offset)))) return std::nullopt;
      offset = after(offset);
    }
    return offset;
  }

  // Returns the end of the match for the shortest span of the inner "*" that begins at `from`.
  std::optional<std::size_t> findTail(std::size_t from) const {
    for (std::size_t offset = from; offset < text_.size() && after(offset) - from <= longestWildcardSpan; offset = after(offset)) {
      if (pattern_.wantsWholeWord && !isWordCharacter(offset)) break;

      const std::optional<std::size_t> tailEnd = compare(*pattern_.tail, after(offset));
      if (const std::optional<std::size_t> end = tailEnd ? finish(*tailEnd) : std::nullopt) return end;
    }
    return std::nullopt;
  }

  std::size_t extendLeft(std::size_t start) const {
    if (pattern_.leading == Wildcard::oneCharacter) return before(start);
    while (pattern_.leading == Wildcard::restOfWord && followsWordCharacter(start)) start = before(start);
    return start;
  }

  // Adds what a trailing wildcard takes. Returns nullopt if a whole word is wanted and the word goes on.
  std::optional<std::size_t> finish(std::size_t end) const {
    if (pattern_.trailing == Wildcard::oneCharacter) end = after(end);
    while (pattern_.trailing == Wildcard::restOfWord && isWordCharacter(end)) end = after(end);
    return pattern_.wantsWholeWord && isWordCharacter(end) ? std::nullopt : std::optional(end);
  }

  const Pattern& pattern_;
  std::string_view text_;
};

// Returns the first match in `text` that does not begin before `earliest`, or for a backward search the last one.
std::optional<Match> searchStretch(const Pattern& pattern, std::string_view text, std::size_t earliest, bool searchesBackward) {
  const Matcher matcher(pattern, text);
  std::optional<Match> found;
  for (std::size_t offset = 0; offset < text.size() && (searchesBackward || !found); offset += mbcs::charSize(text, offset)) {
    const std::optional<Match> match = matcher.matchAt(offset);
    if (match && match->start >= earliest) found = match;
  }
  return found;
}

// What is searched at once: the visible lines that follow each other without a break of the author's. Where the window wraps them makes no
// difference to a match.
struct Stretch {
  LineView first{};
  LineView last{};

  std::string_view text() const {
    const int start = first.start.offset;
    return std::string_view(first.paragraph->bytes).substr(start, last.start.offset + last.columns() - start);
  }

  Range rangeOf(const Match& match, int column) const {
    const auto positionOf = [&](std::size_t offset) { return Position{first.start.paragraph, first.start.offset + column + int(offset)}; };
    return {positionOf(match.start), positionOf(match.end)};
  }
};

bool isVisible(const LineView& line) { return !line.isHidden(); }

Stretch stretchOf(const Text& text, const LineView& line) {
  Stretch stretch{line, line};
  while (stretch.first.start.offset > 0) {
    const LineView above = *text.previous(stretch.first);
    if (!above.line->isWrapped() || !isVisible(above)) break;
    stretch.first = above;
  }
  while (stretch.last.line->isWrapped()) {
    const LineView below = *text.next(stretch.last);
    if (!isVisible(below)) break;
    stretch.last = below;
  }
  return stretch;
}

std::optional<Range> searchForward(const Text& text, const Pattern& pattern, Position from, bool skipsMatchAtStart) {
  const int firstNumber = text.lineOf(from).number;
  for (std::optional<LineView> line = text.line(firstNumber); line; line = text.next(*line)) {
    if (!isVisible(*line)) continue;

    const Stretch stretch = stretchOf(text, *line);
    const bool isFirst = line->number == firstNumber;
    const int column = isFirst ? from.offset - stretch.first.start.offset : 0;
    const std::size_t earliest = isFirst && skipsMatchAtStart ? 1 : 0;
    if (const std::optional<Match> match = searchStretch(pattern, stretch.text().substr(column), earliest, /*searchesBackward=*/false))
      return stretch.rangeOf(*match, column);
    line = stretch.last;
  }
  return std::nullopt;
}

std::optional<Range> searchBackward(const Text& text, const Pattern& pattern, Position from) {
  const int firstNumber = text.lineOf(from).number;
  for (std::optional<LineView> line = text.line(firstNumber); line; line = text.previous(*line)) {
    if (!isVisible(*line)) continue;

    const Stretch stretch = stretchOf(text, *line);
    const std::size_t columns = line->number == firstNumber ? from.offset - stretch.first.start.offset : std::string_view::npos;
    if (const std::optional<Match> match = searchStretch(pattern, stretch.text().substr(0, columns), 0, /*searchesBackward=*/true))
      return stretch.rangeOf(*match, 0);
    line = stretch.first;
  }
  return std::nullopt;
}

}  // namespace

SearchResult findText(Editor& editor, std::string_view source, int options) {
  const std::optional<Pattern> pattern = parsePattern(source, options);
  if (!pattern) return SearchResult::badPattern;

  const Text& text = editor.text();
  const Position caret = editor.selection().caret;
  const bool continues = !(options & newSearch);
  const bool startsAtCaret = continues || (options & fromCaret);
  const std::optional<Range> match = options & backward ? searchBackward(text, *pattern, startsAtCaret ? caret : text.end())
                                                        : searchForward(text, *pattern, startsAtCaret ? caret : Position{}, continues);
  if (!match) return SearchResult::notFound;

  editor.select(editor.allowsSelection() ? match->to : match->from, match->from);
  return SearchResult::found;
}

}  // namespace richtext
