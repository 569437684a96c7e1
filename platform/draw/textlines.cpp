#include "platform/draw/textlines.h"

#include <algorithm>
#include <cstddef>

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

constexpr std::string_view digits = "0123456789";

// Returns the end of the first number in a text of digits and marks, such as "12:1,250.00", "31.12.2025:1.250,00" and "1.5..2.5". A colon
// belongs to a time, where only the seconds can have decimals.
std::size_t endOfFirstNumber(std::string_view text) {
  // "#" fills the place of a number that does not fit.
  constexpr std::string_view marks = ".,'#\xA0";
  text = text.substr(0, text.find(".."));
  const std::size_t colon = text.find(':');
  if (colon == text.npos || text.find_first_of(marks) < colon) return std::min(colon, text.size());

  const std::size_t lastColon = text.rfind(':');
  const std::string_view last = text.substr(lastColon + 1);
  const std::size_t mark = last.find_first_of(marks);
  const bool areSeconds = lastColon > colon && mark == 2 && last.find_last_of(marks) == mark;
  return mark == last.npos || areSeconds ? text.size() : lastColon;
}

// Returns the offset behind the mark at `offset` if it stands before a digit, otherwise `offset`. A line that began with the mark would
// read as a negative number or as a fraction.
std::size_t skipMark(std::string_view text, std::size_t offset) {
  constexpr std::string_view marks = "-.,:'";
  const bool isBeforeDigit = offset + 1 < text.size() && digits.find(text[offset + 1]) != digits.npos;
  return isBeforeDigit && marks.find(text[offset]) != marks.npos ? offset + 1 : offset;
}

// Returns the end of the digits at `begin` and of the mark behind them, or `begin` if there are none.
std::size_t endOfDigits(std::string_view text, std::size_t begin) {
  const std::size_t end = std::min(text.find_first_not_of(digits, begin), text.size());
  return end == begin ? begin : skipMark(text, end);
}

// Whether a line shows the whole text. Only the blank beside its first or last character may be outside.
bool fitsLine(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
  const int excess = font.width(text) - maxWidth;
  if (excess <= 0) return true;

  const int left = format & DT_RIGHT ? excess : format & DT_CENTER ? excess / 2 : 0;
  const HorizontalExtent ink = font.inkExtent(text);
  return ink.left >= left && ink.right <= left + maxWidth;
}

// Returns the line that holds as many characters from the start of `text` as fit, but at least the first after its blanks. A number is
// divided only if no line can hold it, and then between its groups of digits if possible.
TextLine fitCharacters(const FontRecord& font, std::string_view text, int maxWidth, unsigned format) {
  const std::size_t begin = skipBlanks(text, 0);
  std::size_t end = begin;
  std::size_t endOfDividedNumber = begin;
  std::size_t endOfDividedDigits = begin;
  int width = font.width(text.substr(0, begin));
  const auto fits = [&](std::size_t next) { return fitsLine(font, text.substr(end, next - end), maxWidth, format); };
  while (end < text.size()) {
    std::size_t next = end;
    if (end >= endOfDividedDigits) {
      const std::size_t digitsEnd = endOfDigits(text, end);
      next = end < endOfDividedNumber ? digitsEnd : std::max(endOfNumber(text, end), digitsEnd);
      if (!fits(next)) {
        endOfDividedNumber = next;
        next = digitsEnd;
      }
      if (!fits(next)) {
        // The last two characters are one digit with its mark, or two digits.
        endOfDividedDigits = std::max(next, end + 2) - 2;
        next = end;
      }
    }
    if (next == end) next = skipMark(text, end + font.codePage.charSize(text, end));

    const int widthWithNext = width + font.width(text.substr(end, next - end));
    if (widthWithNext > maxWidth && end > begin) break;
    width = widthWithNext;
    end = next;
  }
  return {.text = text.substr(0, end), .width = width, .isWrapped = end < text.size()};
}

// Whether a character is a hyphen or one of the longer dashes. None of them has two bytes within a word.
bool isHyphen(const CodePage& page, char character) {
  constexpr std::u16string_view hyphens = u"-\u2010\u2013\u2014";
  return hyphens.find(page.toUnicode(static_cast<unsigned char>(character))) != hyphens.npos;
}

// Returns the line of a divided word as far as its last hyphen, or the whole line if there is none within the word. The hyphen must stand
// before a letter, as in "Anne-Marie", because that of "10-12" belongs to the number, but the line may already end behind any hyphen.
TextLine endAtHyphen(const FontRecord& font, const TextLine& line, std::string_view text) {
  const CodePage& page = font.codePage;
  const std::size_t first = skipBlanks(text, 0);
  const auto canEndAt = [&](std::size_t end) {
    const bool isLineEnd = end == line.text.size();
    return isHyphen(page, text[end - 1]) && (isLineEnd || page.isCharAlpha(static_cast<unsigned char>(text[end])));
  };
  std::size_t end = line.text.size();
  while (end > first + 1 && !canEndAt(end)) end--;
  if (!line.isWrapped || end <= first + 1) return line;
  return {.text = text.substr(0, end), .width = font.width(text.substr(0, end)), .isWrapped = true};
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
    const bool isDivided =
        widthWithWord > maxWidth && format & DT_EDITCONTROL && !fitsLine(font, text.substr(0, wordEnd), maxWidth, format);
    if (isDivided) {
      const TextLine line = fitCharacters(font, text, maxWidth, format);
      return format & DT_HYPHENBREAK ? endAtHyphen(font, line, text) : line;
    }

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
    const std::string_view sample = text.substr(0, font.codePage.charStart(text, size));
    const TextLine line = fitWords(font, sample, maxWidth, format);

    // The line can depend on whether the next number fits a line of its own, so the sample must contain more than another line.
    const std::string_view rest = sample.substr(line.text.size());
    if (line.isWrapped && line.text.size() <= size / 2 && font.width(rest) / 2 > maxWidth) return line;
  }
  return fitWords(font, text, maxWidth, format);
}

void appendWrappedLines(const FontRecord& font, std::string_view paragraph, int maxWidth, unsigned format, std::vector<TextLine>& lines) {
  bool isBehindDigit = false;
  do {
    // A mark between digits, such as the dash of "10:30-12:45", has its own line if the one before has no space for it.
    const std::string_view mark = paragraph.substr(0, isBehindDigit ? skipMark(paragraph, 0) : 0);
    const TextLine line =
        mark.empty() ? fitLine(font, paragraph, maxWidth, format) : TextLine{.text = mark, .width = font.width(mark), .isWrapped = true};
    lines.push_back(line);
    const std::size_t next = skipBlanks(paragraph, line.text.size());
    isBehindDigit = next > 0 && next == line.text.size() && digits.find(line.text.back()) != digits.npos;
    paragraph.remove_prefix(next);
  } while (lines.back().isWrapped);
}

}  // namespace

std::size_t endOfDate(std::string_view text, std::size_t begin) {
  const auto skipDigits = [&](std::size_t index) {
    return std::min(text.find_first_not_of(digits, std::min(index, text.size())), text.size());
  };
  const std::size_t firstMark = skipDigits(begin);
  const std::size_t secondMark = skipDigits(firstMark + 1);
  if (secondMark == text.size() || text[firstMark] != text[secondMark] || (text[firstMark] != '-' && text[firstMark] != '/')) return begin;

  const std::size_t end = skipDigits(secondMark + 1);
  const auto isDayOrMonth = [](std::size_t size) { return size == 1 || size == 2; };
  const std::size_t first = firstMark - begin;
  const std::size_t last = end - secondMark - 1;
  const bool hasYear = (first == 4 && isDayOrMonth(last)) || (isDayOrMonth(first) && (last == 4 || last == 2));
  return hasYear && isDayOrMonth(secondMark - firstMark - 1) ? end : begin;
}

std::size_t endOfNumber(std::string_view text, std::size_t begin) {
  // "#" fills the place of a number that does not fit, and the last character is the no-break space.
  constexpr std::string_view digits = "0123456789#";
  constexpr std::string_view numberCharacters = "0123456789#.,:'\xA0";
  const auto isDigitAt = [&](std::size_t index) { return index < text.size() && digits.find(text[index]) != digits.npos; };

  const bool hasSign = begin == 0 && (text.starts_with('-') || text.starts_with('+'));
  const std::size_t first = begin + hasSign;
  if (!isDigitAt(first)) return begin;

  std::size_t end = std::min(text.find_first_not_of(numberCharacters, first), text.size());
  while (!isDigitAt(end - 1)) end--;
  end = first + endOfFirstNumber(text.substr(first, end - first));

  // In "Q1:12/31/2025", the date is behind the colon, but "10:30/12/31/2025" begins with a time.
  const std::size_t colon = text.substr(first, end - first).rfind(':');
  const std::size_t date = colon == text.npos ? end : first + colon + 1;
  const std::size_t dateEnd = endOfDate(text, date);
  if (dateEnd > date && !text.substr(dateEnd).starts_with('/')) end = date - 1;
  return std::max(end, endOfDate(text, first));
}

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
