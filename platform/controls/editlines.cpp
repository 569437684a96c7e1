#include "platform/controls/editlines.h"

#include <algorithm>

#include "platform/draw/textlines.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr std::string_view twoByteLineBreak = "\r\n";

bool isWhitespace(char character) { return character == ' ' || character == '\t' || character == '\r' || character == '\n'; }

// Returns where the text from `begin` has to wrap, or `end` if it fits. The line takes as many whole words as fit, and spaces at its
// end may hang over the edge. A word that is wider than the line is split.
std::size_t findWrapPosition(std::string_view text, std::size_t begin, std::size_t end, const Font& font, int wrapWidth) {
  int width = 0;
  std::size_t wordStart = begin;
  for (std::size_t position = begin; position < end;) {
    const std::size_t next = nextCharacter(text, position);
    const bool isSpace = isWhitespace(text[position]);
    width += font.getTextExtent(text.substr(position, next - position)).cx;
    if (width > wrapWidth && !isSpace && position > begin) return wordStart > begin ? wordStart : position;

    position = next;
    if (isSpace) wordStart = position;
  }
  return end;
}

}  // namespace

std::vector<EditLine> breakLines(std::string_view text, const Font& font, int wrapWidth) {
  std::vector<EditLine> lines;
  std::size_t begin = 0;
  while (true) {
    const std::size_t paragraphEnd = std::min(text.find_first_of("\r\n", begin), text.size());
    do {
      const std::size_t end = wrapWidth > 0 ? findWrapPosition(text, begin, paragraphEnd, font, wrapWidth) : paragraphEnd;
      lines.push_back({begin, end});
      begin = end;
    } while (begin < paragraphEnd);

    if (paragraphEnd == text.size()) return lines;
    begin = endOfLineBreak(text, paragraphEnd);
  }
}

std::size_t nextCharacter(std::string_view text, std::size_t position) {
  if (position >= text.size()) return text.size();
  if (const std::size_t end = endOfLineBreak(text, position); end > position) return end;
  return position + CodePage::active().charSize(text, position);
}

std::size_t previousCharacter(std::string_view text, std::size_t position) {
  if (position == 0) return 0;
  if (text.substr(0, position).ends_with(twoByteLineBreak)) return position - twoByteLineBreak.size();
  if (CodePage::active().maxCharSize() == 1) return position - 1;

  // Double-byte text can only be decoded forwards. A line feed is never a trail byte, so decoding can start after the last line feed.
  const std::size_t lineFeed = text.substr(0, position - 1).rfind('\n');
  std::size_t start = lineFeed == std::string_view::npos ? 0 : lineFeed + 1;
  while (nextCharacter(text, start) < position) start = nextCharacter(text, start);
  return start;
}

std::size_t nextWord(std::string_view text, std::size_t position) {
  while (position < text.size() && !isWhitespace(text[position])) position = nextCharacter(text, position);
  while (position < text.size() && isWhitespace(text[position])) position = nextCharacter(text, position);
  return position;
}

std::size_t previousWord(std::string_view text, std::size_t position) {
  while (position > 0 && isWhitespace(text[previousCharacter(text, position)])) position = previousCharacter(text, position);
  while (position > 0 && !isWhitespace(text[previousCharacter(text, position)])) position = previousCharacter(text, position);
  return position;
}

}  // namespace platform
