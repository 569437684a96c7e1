#include "richtext/edit/search.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"
#include "richtext/edit/words.h"

namespace richtext {
namespace {

constexpr int longestWildcardSpan = 10;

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

  // A blank also stands for one at which no line may end, because they look the same.
  unsigned fold(mbcs::Character character) const {
    if (character.code >= 0x80 && platform::CodePage::active().isBlank(character.code)) return ' ';
    return ignoresCase ? mbcs::toLower(character) : character;
  }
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

// The indexes of the first character and of the one behind the last.
struct Match {
  std::size_t start = 0;
  std::size_t end = 0;
};

// A part of a paragraph. Its characters are in the active code page, like the pattern.
struct SearchedText {
  SearchedText(const Tables& tables, const Paragraph& paragraph, int from, int to)
      : tables(tables), paragraph(paragraph), characters(charactersInActiveCodePage(tables, paragraph, from, to)), end(to) {}

  // Returns the offset in the paragraph of the character with this index. The last index is that of the end.
  int offsetOf(std::size_t index) const { return index < characters.size() ? characters[index].offset : end; }

  const Tables& tables;
  const Paragraph& paragraph;
  std::vector<PlacedCharacter> characters;
  int end = 0;
};

// Compares a pattern with a piece of text, both ends of which count as the ends of words.
class Matcher {
 public:
  Matcher(const Pattern& pattern, const SearchedText& searched)
      : pattern_(pattern), searched_(searched), size_(searched.characters.size()) {}

  // `index` is the place for the pattern's first character; a leading wildcard makes the match begin earlier.
  std::optional<Match> matchAt(std::size_t index) const {
    const std::optional<std::size_t> headEnd = compare(pattern_.head, index);
    if (!headEnd) return std::nullopt;

    const std::size_t start = extendLeft(index);
    if (pattern_.wantsWholeWord && followsWordCharacter(start)) return std::nullopt;

    const std::optional<std::size_t> end = pattern_.tail ? findTail(*headEnd) : finish(*headEnd);
    return end ? std::optional(Match{start, *end}) : std::nullopt;
  }

 private:
  std::size_t after(std::size_t index) const { return std::min(index + 1, size_); }
  std::size_t before(std::size_t index) const { return index == 0 ? 0 : index - 1; }

  // This looks at the document, because the converted text has "?" for letters that the active code page lacks.
  bool isWordCharacter(std::size_t index) const {
    return index < size_ && isLetterOrDigit(searched_.tables, searched_.paragraph, searched_.offsetOf(index));
  }
  bool followsWordCharacter(std::size_t index) const { return index > 0 && isWordCharacter(before(index)); }

  // Returns the index behind the characters if the text has them at `index`.
  std::optional<std::size_t> compare(const std::vector<PatternCharacter>& characters, std::size_t index) const {
    for (const PatternCharacter& character : characters) {
      if (index >= size_ || (character && *character != pattern_.fold(searched_.characters[index].code))) return std::nullopt;
      index++;
    }
    return index;
  }

  // Returns the end of the match for the shortest span of the inner "*" that begins at `from`.
  std::optional<std::size_t> findTail(std::size_t from) const {
    const int lastOffset = searched_.offsetOf(from) + longestWildcardSpan;
    for (std::size_t index = from; index < size_ && searched_.offsetOf(index + 1) <= lastOffset; index++) {
      if (pattern_.wantsWholeWord && !isWordCharacter(index)) break;

      const std::optional<std::size_t> tailEnd = compare(*pattern_.tail, index + 1);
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
  const SearchedText& searched_;
  std::size_t size_;
};

// Returns the first match in the text that does not begin before `earliest`, or for a backward search the last one.
std::optional<Match> searchStretch(const Pattern& pattern, const SearchedText& searched, std::size_t earliest, bool searchesBackward) {
  const Matcher matcher(pattern, searched);
  std::optional<Match> found;
  for (std::size_t index = 0; index < searched.characters.size() && (searchesBackward || !found); index++) {
    const std::optional<Match> match = matcher.matchAt(index);
    if (match && match->start >= earliest) found = match;
  }
  return found;
}

// What is searched at once: the visible lines that follow each other without a break of the author's. Where the window wraps them makes no
// difference to a match.
struct Stretch {
  LineView first{};
  LineView last{};

  int start() const { return first.start.offset; }
  int end() const { return last.start.offset + last.columns(); }

  Range rangeOf(const Match& match, const SearchedText& searched) const {
    const auto positionOf = [&](std::size_t index) { return Position{first.start.paragraph, searched.offsetOf(index)}; };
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

std::optional<Range> searchForward(const Document& document, const Pattern& pattern, Position from, bool skipsMatchAtStart) {
  const Text& text = document.text;
  const int firstNumber = text.lineOf(from).number;
  for (std::optional<LineView> line = text.line(firstNumber); line; line = text.next(*line)) {
    if (!isVisible(*line)) continue;

    const Stretch stretch = stretchOf(text, *line);
    const bool isFirst = line->number == firstNumber;
    const std::size_t earliest = isFirst && skipsMatchAtStart ? 1 : 0;
    const SearchedText searched(document.tables, *stretch.first.paragraph, isFirst ? from.offset : stretch.start(), stretch.end());
    if (const std::optional<Match> match = searchStretch(pattern, searched, earliest, /*searchesBackward=*/false))
      return stretch.rangeOf(*match, searched);
    line = stretch.last;
  }
  return std::nullopt;
}

std::optional<Range> searchBackward(const Document& document, const Pattern& pattern, Position from) {
  const Text& text = document.text;
  const int firstNumber = text.lineOf(from).number;
  for (std::optional<LineView> line = text.line(firstNumber); line; line = text.previous(*line)) {
    if (!isVisible(*line)) continue;

    const Stretch stretch = stretchOf(text, *line);
    const int end = line->number == firstNumber ? std::min(from.offset, stretch.end()) : stretch.end();
    const SearchedText searched(document.tables, *stretch.first.paragraph, stretch.start(), end);
    if (const std::optional<Match> match = searchStretch(pattern, searched, 0, /*searchesBackward=*/true))
      return stretch.rangeOf(*match, searched);
    line = stretch.first;
  }
  return std::nullopt;
}

}  // namespace

SearchResult findText(Editor& editor, std::string_view source, int options) {
  const std::optional<Pattern> pattern = parsePattern(source, options);
  if (!pattern) return SearchResult::badPattern;

  const Position caret = editor.selection().caret;
  const bool continues = !(options & newSearch);
  const bool startsAtCaret = continues || (options & fromCaret);
  const std::optional<Range> match = options & backward
                                         ? searchBackward(editor.document, *pattern, startsAtCaret ? caret : editor.text().end())
                                         : searchForward(editor.document, *pattern, startsAtCaret ? caret : Position{}, continues);
  if (!match) return SearchResult::notFound;

  editor.select(editor.allowsSelection() ? match->to : match->from, match->from);
  return SearchResult::found;
}

}  // namespace richtext
