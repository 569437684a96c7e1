#include "platform/draw/textlines.h"

#include "platform/draw/constants.h"
#include "platform/draw/fontrecord.h"

namespace platform {
namespace {

constexpr std::string_view blanks = " \t", lineEnds = "\r\n";

// A character of two bytes is a word of its own: such texts have no blanks.
std::size_t endOfWord(const CodePage& page, std::string_view text, std::size_t begin) {
  if (page.maxCharSize() == 1) return std::min(text.find_first_of(blanks, begin), text.size());
  std::size_t end = begin;
  while (end < text.size() && blanks.find(text[end]) == std::string_view::npos) {
    const bool pair = page.isLeadByte(static_cast<unsigned char>(text[end])) && end + 1 < text.size();
    if (pair) return end == begin ? begin + 2 : end;
    end++;
  }
  return end;
}

void wrapParagraph(const FontRecord& font, std::string_view text, int width, std::vector<TextLine>& lines) {
  std::size_t begin = 0;
  do {
    std::size_t end = begin;
    int filled = 0;
    while (true) {
      const std::size_t word = text.find_first_not_of(blanks, end);
      if (word == std::string_view::npos) break;
      const std::size_t next = endOfWord(font.codePage, text, word);
      const int wider = filled + font.width(text.substr(end, next - end));
      if (wider > width && end > begin) break;
      filled = wider;
      end = next;
    }
    const std::size_t rest = std::min(text.find_first_not_of(blanks, end), text.size());
    lines.push_back({text.substr(begin, end - begin), filled, rest < text.size()});
    begin = rest;
  } while (begin < text.size());
}

}  // namespace

MnemonicText::MnemonicText(std::string_view marked, unsigned format) : text(marked) {
  if (format & DT_NOPREFIX || marked.find('&') == std::string_view::npos) return;
  stripped_.reserve(marked.size());
  for (std::size_t i = 0; i < marked.size(); i++) {
    if (marked[i] == '&') {
      if (++i == marked.size()) break;
      if (marked[i] != '&') underlined.push_back(stripped_.data() + stripped_.size());
    }
    stripped_ += marked[i];
  }
  text = stripped_;
}

std::vector<TextLine> breakIntoLines(const FontRecord& font, std::string_view text, int width, unsigned format) {
  std::vector<TextLine> lines;
  if (text.empty()) return lines;
  if (format & DT_SINGLELINE) return {{text, font.width(text), false}};
  for (std::size_t begin = 0; begin < text.size();) {
    const std::size_t end = std::min(text.find_first_of(lineEnds, begin), text.size());
    const std::string_view paragraph = text.substr(begin, end - begin);
    if (format & DT_WORDBREAK) {
      wrapParagraph(font, paragraph, width, lines);
    } else {
      lines.push_back({paragraph, font.width(paragraph), false});
    }
    begin = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
  }
  return lines;
}

}  // namespace platform
