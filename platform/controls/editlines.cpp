#include "platform/controls/editlines.h"

#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr std::string_view lineBreak = "\r\n";

bool isBlank(char character) { return character == ' ' || character == '\t' || character == '\r' || character == '\n'; }

// Fills the line with whole words; blanks at its end hang over. A word wider than the line is cut.
std::size_t endOfLine(std::string_view text, std::size_t begin, std::size_t end, const Font& font, int width) {
  int used = 0;
  std::size_t afterBlank = begin;
  for (std::size_t at = begin; at < end;) {
    const std::size_t next = nextCharacter(text, at);
    used += font.getTextExtent(text.substr(at, next - at)).cx;
    const bool blank = isBlank(text[at]);
    if (used > width && !blank && at > begin) return afterBlank > begin ? afterBlank : at;
    at = next;
    if (blank) afterBlank = at;
  }
  return end;
}

}  // namespace

std::vector<EditLine> breakLines(std::string_view text, const Font& font, int width) {
  std::vector<EditLine> lines;
  for (std::size_t begin = 0;;) {
    const std::size_t found = text.find(lineBreak, begin), end = std::min(found, text.size());
    while (width > 0) {
      const std::size_t broken = endOfLine(text, begin, end, font, width);
      if (broken == end) break;
      lines.push_back({begin, broken});
      begin = broken;
    }
    lines.push_back({begin, end});
    if (found == std::string_view::npos) return lines;
    begin = end + lineBreak.size();
  }
}

std::size_t nextCharacter(std::string_view text, std::size_t at) {
  if (at >= text.size()) return text.size();
  const bool pair = text.substr(at, 2) == lineBreak || CodePage::active().isLeadByte(std::uint8_t(text[at]));
  return std::min(text.size(), at + (pair ? 2 : 1));
}

std::size_t previousCharacter(std::string_view text, std::size_t at) {
  if (!at) return 0;
  if (CodePage::active().maxCharSize() == 1) return at - (at >= 2 && text.substr(at - 2, 2) == lineBreak ? 2 : 1);
  std::size_t before = text.rfind('\n', at - 1);  // no second byte of a pair
  before = before == std::string_view::npos || before + 1 >= at ? 0 : before + 1;
  for (std::size_t next; (next = nextCharacter(text, before)) < at;) before = next;
  return before;
}

std::size_t nextWord(std::string_view text, std::size_t at) {
  while (at < text.size() && !isBlank(text[at])) at = nextCharacter(text, at);
  while (at < text.size() && isBlank(text[at])) at = nextCharacter(text, at);
  return at;
}

std::size_t previousWord(std::string_view text, std::size_t at) {
  while (at && isBlank(text[previousCharacter(text, at)])) at = previousCharacter(text, at);
  while (at && !isBlank(text[previousCharacter(text, at)])) at = previousCharacter(text, at);
  return at;
}

}  // namespace platform
