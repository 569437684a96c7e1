#include "platform/draw/textlines.h"

#include <algorithm>
#include <cstddef>
#include <list>

#include "platform/draw/constants.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/geometry.h"

namespace platform {
namespace {

constexpr std::string_view blanks = " \t";
constexpr std::string_view lineBreaks = "\r\n";

std::size_t skipBlanks(std::string_view text, std::size_t offset) { return std::min(text.find_first_not_of(blanks, offset), text.size()); }

// A double-byte character is a word by itself, because the languages that use them do not put blanks between words.
std::size_t endOfWord(const CodePage& page, std::string_view text, std::size_t begin) {
  if (page.maxCharSize() == 1) return std::min(text.find_first_of(blanks, begin), text.size());
  if (page.charSize(text, begin) == 2) return begin + 2;

  std::size_t end = begin;
  while (page.charSize(text, end) == 1 && blanks.find(text[end]) == std::string_view::npos) end++;
  return end;
}

// Returns the line that holds as many characters from the start of `text` as fit, but at least the first after its blanks.
TextLine fitCharacters(const FontRecord& font, std::string_view text, int maxWidth) {
  std::size_t end = skipBlanks(text, 0);
  end += font.codePage.charSize(text, end);
  int width = font.width(text.substr(0, end));
  while (end < text.size()) {
    const std::size_t size = font.codePage.charSize(text, end);
    const int widthWithCharacter = width + font.width(text.substr(end, size));
    if (widthWithCharacter > maxWidth) break;

    width = widthWithCharacter;
    end += size;
  }
  return {.text = text.substr(0, end), .width = width, .isWrapped = end < text.size()};
}

// Returns the line that holds as many words from the start of `text` as fit, but at least one. With DT_EDITCONTROL in `format` that one is
// split if it is too wide.
TextLine fitWords(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
  std::size_t end = 0;
  int width = 0;
  for (std::size_t word = skipBlanks(text, 0); word < text.size(); word = skipBlanks(text, end)) {
    const std::size_t wordEnd = endOfWord(font.codePage, text, word);
    const int widthWithWord = width + font.width(text.substr(end, wordEnd - end));
    if (widthWithWord > maxWidth && end > 0) return {.text = text.substr(0, end), .width = width, .isWrapped = true};
    if (widthWithWord > maxWidth && format & DT_EDITCONTROL) return fitCharacters(font, text, maxWidth);

    width = widthWithWord;
    end = wordEnd;
  }
  return {.text = text.substr(0, end), .width = width};
}

// Does the same as fitWords, but examines only as much of `text` as the line needs. A word can be so long that it fills thousands of lines,
// and measuring the rest of it for each of them would take minutes.
TextLine fitLine(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
  constexpr std::size_t firstSampleSize = 512;
  for (std::size_t size = firstSampleSize; size < text.size(); size *= 2) {
    const TextLine line = fitWords(font, text.substr(0, font.codePage.charStart(text, size)), maxWidth, format);
    if (line.isWrapped) return line;
  }
  return fitWords(font, text, maxWidth, format);
}

void appendWrappedLines(const FontRecord& font, std::string_view paragraph, int maxWidth, unsigned format, std::vector<TextLine>& lines) {
  do {
    lines.push_back(fitLine(font, paragraph, maxWidth, format));
    paragraph.remove_prefix(skipBlanks(paragraph, lines.back().text.size()));
  } while (lines.back().isWrapped);
}

std::vector<TextLine> breakText(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
  std::vector<TextLine> lines;
  for (std::size_t begin = 0; begin < text.size();) {
    const std::size_t end = std::min(text.find_first_of(lineBreaks, begin), text.size());
    const std::string_view paragraph = text.substr(begin, end - begin);
    if (format & DT_WORDBREAK) {
      appendWrappedLines(font, paragraph, maxWidth, format, lines);
    } else {
      lines.push_back({.text = paragraph, .width = font.width(paragraph)});
    }
    if (end == text.size()) break;
    begin = endOfLineBreak(text, end);
  }
  return lines;
}

// The long texts that were broken last. Such a text is measured and drawn again for each page on which it continues.
class RecentLongTexts {
 public:
  static constexpr std::size_t shortestText = 10'000;

  std::vector<TextLine> linesOf(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
    const unsigned breakFormat = format & (DT_WORDBREAK | DT_EDITCONTROL);
    const auto isSame = [&](const BrokenText& broken) {
      return broken.font == &font && broken.maxWidth == maxWidth && broken.format == breakFormat && broken.text == text;
    };
    const auto found = std::ranges::find_if(texts_, isSame);
    if (found != texts_.end()) {
      texts_.splice(texts_.begin(), texts_, found);
    } else {
      BrokenText& broken = texts_.emplace_front(BrokenText{&font, maxWidth, breakFormat, std::string(text), {}});
      broken.lines = breakText(font, broken.text, maxWidth, format);
      if (texts_.size() > maxTexts) texts_.pop_back();
    }

    // The caller gets parts of its own text.
    const BrokenText& broken = texts_.front();
    std::vector<TextLine> lines = broken.lines;
    for (TextLine& line : lines) line.text = text.substr(std::size_t(line.text.data() - broken.text.data()), line.text.size());
    return lines;
  }

 private:
  // A text is measured for two widths, and two of them can stand side by side.
  static constexpr std::size_t maxTexts = 4;

  struct BrokenText {
    const FontRecord* font;
    int maxWidth;
    unsigned format;
    std::string text;
    std::vector<TextLine> lines;
  };

  // The one that was used last comes first.
  std::list<BrokenText> texts_;
};

}  // namespace

DrawnText::DrawnText(std::string_view source, unsigned format) : text(source) {
  const bool hasMnemonics = !(format & DT_NOPREFIX) && source.find('&') != source.npos;
  const bool joinsLines = format & DT_SINGLELINE && (source.find('\n') != source.npos || source.find('\r') != source.npos);
  if (!hasMnemonics && !joinsLines) return;

  // A line break at the end separates nothing.
  if (joinsLines) source = source.substr(0, source.find_last_not_of(lineBreaks) + 1);

  // The buffer must not be reallocated, since `mnemonics` points into it.
  storage_.reserve(source.size());
  for (std::size_t i = 0; i < source.size(); i++) {
    if (hasMnemonics && source[i] == '&') {
      i++;
      if (i == source.size()) break;
      if (source[i] != '&') mnemonics.push_back(storage_.data() + storage_.size());
    }
    const bool isLineBreak = joinsLines && lineBreaks.find(source[i]) != lineBreaks.npos;
    if (isLineBreak && source.substr(i).starts_with("\r\n")) i++;
    storage_ += isLineBreak ? ' ' : source[i];
  }
  text = storage_;
}

std::size_t endOfLineBreak(std::string_view text, std::size_t position) {
  const std::string_view rest = text.substr(position);
  if (rest.starts_with("\r\n")) return position + 2;
  return position + (!rest.empty() && lineBreaks.find(rest.front()) != lineBreaks.npos ? 1 : 0);
}

std::string_view lineBreakOf(std::string_view text) {
  const bool hasCarriageReturn = text.find('\r') != text.npos;
  const bool hasLineFeed = text.find('\n') != text.npos;
  if (hasCarriageReturn == hasLineFeed) return "\r\n";
  return hasLineFeed ? "\n" : "\r";
}

std::string withLineBreaks(std::string_view text, std::string_view lineBreak) {
  std::string converted;
  for (std::size_t begin = 0; begin < text.size();) {
    const std::size_t end = std::min(text.find_first_of(lineBreaks, begin), text.size());
    converted += text.substr(begin, end - begin);
    begin = endOfLineBreak(text, end);
    if (begin > end) converted += lineBreak;
  }
  return converted;
}

std::vector<TextLine> breakIntoLines(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
  if (text.empty()) return {};
  if (format & DT_SINGLELINE) return {{.text = text, .width = font.width(text)}};

  if (text.size() < RecentLongTexts::shortestText) return breakText(font, text, maxWidth, format);

  // The list is never destroyed, because windows may still draw while static objects are destroyed.
  static RecentLongTexts& recentTexts = *new RecentLongTexts;
  return recentTexts.linesOf(font, text, maxWidth, format);
}

int PlacedLine::addedToBlanks(int count) const {
  // Taking the difference of two of these rounded totals keeps the rounding errors from adding up.
  return addedWidth == 0 ? 0 : mulDiv(addedWidth, count, blankCount);
}

PlacedLine placeLine(const TextLine& line, int left, int right, unsigned format) {
  const int spare = right - left - line.width;
  if (format & DT_JUSTIFY && line.isWrapped && spare > 0) {
    const int blankCount = int(std::ranges::count(line.text, ' '));
    if (blankCount > 0) return {left, right, blankCount, spare};
  }
  const int begin = left + (format & DT_CENTER ? spare / 2 : format & DT_RIGHT ? spare : 0);
  return {.left = begin, .right = begin + line.width};
}

}  // namespace platform
