#include "hostapi/fittingtext.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "hostapi/formats/amount.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/draw/constants.h"
#include "platform/draw/textlines.h"

namespace vm {

using namespace platform;

namespace {

constexpr std::string_view digits = "0123456789";

bool contains(std::string_view text, std::string_view characters) { return text.find_first_of(characters) != text.npos; }

int widthOf(const TextSpace& space, std::string_view text) {
  return space.font.calcRect(text, 0, space.flags & (DT_NOPREFIX | DT_SINGLELINE)).cx;
}

struct Part {
  std::size_t begin;
  std::size_t end;
};

// Returns the part of a text that its field shows, in pixels from the beginning of the text.
HorizontalExtent shownExtent(const TextSpace& space, std::string_view text) {
  const int excess = widthOf(space, text) - space.area.width();
  const int left = space.flags & DT_RIGHT ? excess : space.flags & DT_CENTER ? excess / 2 : 0;
  return {left, left + space.area.width()};
}

// Returns where the ink of a part lies, in pixels from the beginning of the text.
HorizontalExtent inkOf(const TextSpace& space, std::string_view text, const Part& part) {
  const std::string_view characters = text.substr(part.begin, part.end - part.begin);
  const HorizontalExtent ink = space.font.getInkExtent(characters);
  const int blankAtRight = space.font.getTextExtent(characters).cx - ink.right;
  return {widthOf(space, text.substr(0, part.begin)) + ink.left, widthOf(space, text.substr(0, part.end)) - blankAtRight};
}

constexpr std::string_view blanks = " \t\r\n";

// Dots would seem to continue a number directly before them.
constexpr std::string_view dotsBehindNumber = " ...";

std::string_view dotsBehind(std::string_view text) { return !text.empty() && isDigit(text.back()) ? dotsBehindNumber : "..."; }

bool isSmallLetter(char c) { return c >= 'a' && c <= 'z'; }

// Returns the parts of a text that read as others if they lack their beginning or their end: numbers, dates, and codes such as "AB-12". A
// word in small letters does not, but a number beside them does, as in "1500kg", and so does "12a".
std::vector<Part> partsWithDigits(std::string_view text) {
  const bool hasBlanksInNumbers = localeSettings().isThousandsSeparator(' ');
  const auto separatesThousands = [&](std::size_t index) {
    return hasBlanksInNumbers && index > 0 && index + 1 < text.size() && isDigit(text[index - 1]) && isDigit(text[index + 1]);
  };
  const auto isOutside = [&](std::size_t index) {
    return isSmallLetter(text[index]) || (contains(blanks, text.substr(index, 1)) && !separatesThousands(index));
  };
  std::vector<Part> parts;
  for (std::size_t digit = text.find_first_of(digits); digit < text.size(); digit = text.find_first_of(digits, parts.back().end)) {
    std::size_t begin = digit;
    while (begin > 0 && !isOutside(begin - 1)) begin--;
    if (begin > 0 && isSmallLetter(text[begin - 1])) begin = digit;

    std::size_t end = digit;
    while (end < text.size() && !isOutside(end)) end++;
    if (end < text.size() && isSmallLetter(text[end])) {
      const bool isLastLetter = end + 1 == text.size() || !isSmallLetter(text[end + 1]);
      const std::size_t numberEnd = text.find_last_of(digits, end) + 1;
      end = numberEnd == end && isLastLetter ? end + 1 : numberEnd;
    }
    parts.push_back({begin, end});
  }
  return parts;
}

// Whether the parts are groups of one number, such as those of "01603 123 456".
bool belongTogether(std::string_view text, const Part& part, const Part& next) {
  return text.substr(part.end, next.begin - part.end).find_first_not_of(blanks) == text.npos;
}

// A cut part is replaced as far as the field shows it. If that is too narrow for a "#", the group of digits beside it is replaced too,
// because it would read as the whole number.
std::string fitSingleLine(std::string_view text, const TextSpace& space) {
  const HorizontalExtent shown = shownExtent(space, text);
  const std::vector<Part> parts = partsWithDigits(text);
  const int markWidth = space.font.getCharWidth()['#'];
  const auto startOf = [&](const Part& part) { return widthOf(space, text.substr(0, part.begin)); };
  const auto endOf = [&](const Part& part) { return widthOf(space, text.substr(0, part.end)); };

  const bool losesEnd = !(space.flags & DT_RIGHT);
  const auto isCutAtRight = [&](const Part& part) { return inkOf(space, text, part).right > shown.right; };
  auto first = losesEnd ? std::ranges::find_if(parts, isCutAtRight) : parts.end();
  while (first != parts.end() && first != parts.begin() && belongTogether(text, first[-1], *first) &&
         startOf(*first) + markWidth > shown.right)
    --first;
  const bool isCutBehind = first != parts.end() && inkOf(space, text, *first).left < shown.right;

  const bool losesBeginning = space.flags & (DT_RIGHT | DT_CENTER);
  const auto isCutAtLeft = [&](const Part& part) { return inkOf(space, text, part).left < shown.left; };
  auto last = losesBeginning ? std::find_if(parts.rbegin(), parts.rend(), isCutAtLeft) : parts.rend();
  while (last != parts.rend() && last != parts.rbegin() && belongTogether(text, *last, last[-1]) && endOf(*last) - markWidth < shown.left)
    --last;
  const bool isCutBefore = last != parts.rend() && inkOf(space, text, *last).right > shown.left;

  // A centered text is cut at both sides, and would move if one of them became shorter.
  if (space.flags & DT_CENTER && (isCutBefore || isCutBehind)) return filling(space.font, space.area.width());
  if (isCutBefore) return filling(space.font, endOf(*last) - shown.left) + std::string(text.substr(last->end));
  if (isCutBehind) return std::string(text.substr(0, first->begin)) + filling(space.font, shown.right - startOf(*first));
  return std::string(text);
}

// Whether one of the characters separates two digits.
bool separatesDigits(std::string_view text, std::size_t index, std::string_view characters) {
  return index > 0 && index + 1 < text.size() && contains(text.substr(index, 1), characters) && isDigit(text[index - 1]) &&
         isDigit(text[index + 1]);
}

std::string fitDividedWord(std::string_view word, const TextSpace& space);

// Breaks a word into lines that end between its amounts, or beside their numbers where a currency or a unit does not fit, and fills the
// place of those that are too wide. The dash of a range does not begin a line with the next amount, because it would read as its sign.
std::string fitAmounts(const std::vector<Amount>& amounts, const TextSpace& space) {
  std::string result;
  std::string line;
  const auto endLine = [&] {
    if (!line.empty()) result += line + "\n";
    line.clear();
  };
  const auto append = [&](std::string_view part) {
    if (!fitsOnOneLine(space, line + std::string(part))) endLine();
    line += part;
  };
  for (const auto& [number, rest] : amounts) {
    const std::string amount = std::string(number) + std::string(rest);
    if (fitsOnOneLine(space, amount)) {
      append(amount);
      continue;
    }
    endLine();

    // The first amount can follow on the last line of a divided word, but its sign would stay there without the number.
    if (number.empty()) {
      const std::size_t mark = rest.find_last_not_of(":=") + 1;
      result += fitDividedWord(rest.substr(0, mark), space);
      const bool isReplaced = result.ends_with('#');
      if (!isReplaced) result += rest.substr(mark);
      if (isReplaced || contains(amounts[1].number.substr(0, 1), "-+")) result += "\n";
      continue;
    }
    const std::string_view currency = fitsOnOneLine(space, number) ? "" : currencyOf(number);
    const std::string_view withoutCurrency = number.substr(currency.size());
    line = currency;
    if (fitsOnOneLine(space, withoutCurrency)) {
      append(withoutCurrency);
      append(rest);
    } else {
      if (!result.empty() && !result.ends_with('\n')) result += "\n";
      line = filling(space.font, space.area.width());
    }
    if (&number != &amounts.back().number) endLine();
  }
  return result + line;
}

// Returns a word that may be divided, with "#" in place of the amounts that are too wide for a line. Digits without a separator are a part
// of the word.
std::string fitDividedWord(std::string_view word, const TextSpace& space) {
  constexpr std::string_view separators = ".,:'\xA0";
  constexpr std::string_view dateMarks = "-/";
  if (const std::vector<Amount> amounts = amountsOf(word); !amounts.empty()) return fitAmounts(amounts, space);

  // In "CHE-123.456.789", "12.345.678-9" and "12-34-5678-9", the groups of digits are those of a code.
  const auto isInCode = [&](std::size_t begin, std::size_t end) {
    constexpr std::size_t digitsOfGroup = 3;
    const std::string_view part = word.substr(begin, end - begin);
    const std::size_t lastSeparator = part.find_last_of(separators);
    const bool hasGroups = part.find_first_of(separators) < lastSeparator && part.size() - lastSeparator - 1 == digitsOfGroup;
    const bool isBehindMark = begin > 0 && contains(word.substr(begin - 1, 1), dateMarks);
    const bool isBeforeMark = separatesDigits(word, end, dateMarks) || (hasGroups && word.substr(end).starts_with('-'));
    return (hasGroups || contains(part, dateMarks)) && (isBehindMark || isBeforeMark);
  };
  std::string result;
  for (std::size_t begin = 0; begin < word.size();) {
    const std::size_t end = std::max(endOfNumber(word, begin), begin + 1);
    const std::string_view part = word.substr(begin, end - begin);
    const bool hasSeparator = contains(part, separators) || contains(part.substr(1), dateMarks);
    const bool mayHaveAmounts = hasSeparator && !isInCode(begin, end) && !fitsOnOneLine(space, part);
    const std::vector<Amount> amounts = mayHaveAmounts ? amountsOf(part) : std::vector<Amount>();
    result += amounts.empty() ? std::string(part) : fitAmounts(amounts, space);
    begin = end;
  }
  return result;
}

std::string_view wordEndingAt(std::string_view text, std::size_t end) {
  const std::string_view before = text.substr(0, end);
  return before.substr(before.find_last_of(blanks) + 1);
}

std::string_view wordStartingAt(std::string_view text, std::size_t begin) {
  const std::string_view rest = text.substr(std::min(begin, text.size()));
  return rest.substr(0, rest.find_first_of(blanks));
}

// Whether digits are the end of a word that is no number, such as "m2", "10:30" and "978-3". Those of "KW42:13 267,50" begin an amount.
bool endWord(std::string_view text, std::size_t begin) {
  const std::string_view word = wordEndingAt(text, begin);
  if (word.ends_with(':')) {
    const std::string_view label = word.substr(0, word.size() - 1);
    if (label.substr(label.rfind(':') + 1).find_first_not_of(digits) != label.npos) return false;
  }
  const auto dashes = std::ranges::count_if(word.substr(word.starts_with('-')), [](char c) { return c == '-' || c == '/'; });
  const bool isFactor = begin > 0 && separatesDigits(text, begin - 1, "x");
  return dashes > 1 || (!word.empty() && ((isSmallLetter(word.back()) && !isFactor) || separatesDigits(text, begin - 1, ".,:'")));
}

// Whether a number, which can have blanks between its thousands, is the first or second of a range such as "1 500-2 000" and "500-1 500".
bool isInRange(std::string_view text, std::size_t begin, std::size_t end) {
  constexpr std::size_t digitsOfGroup = 3;
  const auto hasNeedlessZero = [&](std::size_t index) { return text[index] == '0' && index + 1 < text.size() && isDigit(text[index + 1]); };
  const auto followsDigits = [&](std::size_t index) { return index > 0 && separatesDigits(text, index - 1, " "); };
  if (hasNeedlessZero(begin) || separatesDigits(text, end, " ") || followsDigits(begin)) return false;
  if (separatesDigits(text, end, "-/")) return !hasNeedlessZero(end + 1);
  if (begin == 0 || !separatesDigits(text, begin - 1, "-/")) return false;

  const std::size_t mark = begin - 1;
  std::size_t previous = mark;
  while (previous > 0 && isDigit(text[previous - 1])) previous--;
  if (followsDigits(previous)) return mark - previous == digitsOfGroup;
  return !hasNeedlessZero(previous) || (previous > 0 && separatesDigits(text, previous - 1, ".,"));
}

// Whether groups of digits can belong to a telephone number, as in "08 123 456 78" and "070-123 456".
bool mayBeTelephoneNumber(std::string_view text, std::size_t begin, std::size_t end) {
  const auto isGroup = [](std::string_view word) {
    constexpr std::size_t longestGroup = 7;
    return word.size() <= longestGroup && word.find_first_not_of("0123456789+()-/") == word.npos;
  };
  if (separatesDigits(text, end, ".,") || isInRange(text, begin, end)) return false;
  if (text[begin] == '0' || separatesDigits(text, end, "-/") || (begin > 0 && separatesDigits(text, begin - 1, "-/"))) return true;
  return (separatesDigits(text, end, " ") && isGroup(wordStartingAt(text, end + 1))) ||
         (begin > 0 && separatesDigits(text, begin - 1, " ") && isGroup(wordEndingAt(text, begin - 1)));
}

// A word that is too long for its line is divided, or else cut off like a text of a single line.
std::string fitWrappedText(std::string_view source, const TextSpace& space) {
  const auto fitWord = space.flags & DT_EDITCONTROL ? fitDividedWord : fitSingleLine;
  const std::string withNumbers = withWholeNumbers(source, space);
  const std::string_view text = withNumbers;
  std::string result;
  for (std::size_t end = 0; end < text.size();) {
    const std::size_t begin = std::min(text.find_first_not_of(blanks, end), text.size());
    result += text.substr(end, begin - end);
    end = std::min(text.find_first_of(blanks, begin), text.size());

    // In some languages, lines also end between words without a blank.
    for (const TextLine& word : space.font.linesOf(text.substr(begin, end - begin), /*width=*/1, DT_WORDBREAK))
      result += !contains(word.text, digits) || fitsOnOneLine(space, word.text) ? std::string(word.text) : fitWord(word.text, space);
  }
  return result;
}

// Returns as many characters as fit.
std::string_view beginningOf(std::string_view line, const Font& font, int width) {
  std::size_t end = 0;
  while (end < line.size()) {
    const std::size_t size = mbcs::charSize(line, end);
    width -= font.getTextExtent(line.substr(end, size)).cx;
    if (width < 0) break;
    end += size;
  }
  return line.substr(0, end);
}

// Returns a text in which each "&" is an ordinary character, as the definition of a static text writes it.
std::string withDoubledAmpersands(std::string_view text) {
  std::string result;
  for (const char character : text) result.append(character == '&' ? 2 : 1, character);
  return result;
}

// Dots replace the end of a line that is too long, if there is space for them.
std::string withDotsAtAnyLetter(std::string_view line, const Font& font, int width) {
  if (font.getTextExtent(line).cx <= width) return std::string(line);

  constexpr std::string_view dots = "...";
  constexpr std::size_t fewestLetters = 2;
  std::string_view beginning = beginningOf(line, font, width - font.getTextExtent(dots).cx);
  while (beginning.ends_with(' ')) beginning.remove_suffix(1);
  return beginning.size() < fewestLetters ? std::string(beginningOf(line, font, width)) : std::string(beginning) + std::string(dots);
}

}  // namespace

bool surelyFits(std::string_view text, const Font& font, int width) {
  return std::ssize(text) * font.getTextMetrics().maxCharWidth <= width;
}

bool isCutOff(const TextSpace& space) { return !(space.flags & DT_NOCLIP) && space.font.logFont().escapement == 0; }

bool fitsOnOneLine(const TextSpace& space, std::string_view text) {
  if (surelyFits(text, space.font, space.area.width()) || widthOf(space, text) <= space.area.width()) return true;

  const HorizontalExtent shown = shownExtent(space, text);
  const HorizontalExtent ink = inkOf(space, text, {0, text.size()});
  return ink.left >= shown.left && ink.right <= shown.right;
}

int readableExcess(const Font& font, std::string_view line) { return contains(line, digits) ? 0 : font.getCharWidth()['0'] / 4; }

int readableLinesIn(const Font& font, int height) {
  const TextMetrics& metrics = font.getTextMetrics();
  return std::max((height + metrics.descent) / std::max(metrics.height, 1), 1);
}

bool fitsWrapped(const TextSpace& space, std::string_view text) {
  if (!(space.flags & DT_WORDBREAK)) return false;

  // Where words are divided, no line is too wide, apart from the hair by which the lines of a printer may exceed the field.
  const Size size = space.font.calcRect(text, space.area.width(), space.flags);
  const bool isNarrowEnough = space.flags & DT_EDITCONTROL || size.cx <= space.area.width();
  return isNarrowEnough && size.cy - space.font.getTextMetrics().descent <= space.area.height();
}

std::string filling(const Font& font, int width) {
  return std::string(std::size_t(std::max(width / std::max<int>(font.getCharWidth()['#'], 1), 1)), '#');
}

std::string withWholeNumbers(std::string_view text, const TextSpace& space) {
  constexpr char noBreakSpace = '\xA0';
  constexpr std::size_t digitsOfGroup = 3;
  std::string result(text);
  if (!localeSettings().isThousandsSeparator(' ')) return result;

  const auto endOfDigits = [&](std::size_t begin) { return std::min(text.find_first_not_of(digits, begin), text.size()); };
  std::size_t end = 0;
  for (std::size_t begin = text.find_first_of(digits); begin < text.size(); begin = text.find_first_of(digits, end)) {
    end = endOfDigits(begin);
    const bool mayHaveGroups = end - begin <= digitsOfGroup && !endWord(text, begin);
    while (mayHaveGroups && end < text.size() && text[end] == ' ' && endOfDigits(end + 1) == end + 1 + digitsOfGroup)
      end += 1 + digitsOfGroup;

    const std::size_t wordEnd = end + wordStartingAt(text, end).size();
    if (!mayBeTelephoneNumber(text, begin, end) || fitsOnOneLine(space, text.substr(begin, wordEnd - begin)))
      std::replace(result.begin() + std::ptrdiff_t(begin), result.begin() + std::ptrdiff_t(end), ' ', noBreakSpace);
    if (separatesDigits(text, end, ".,")) end = endOfDigits(end + 1);
  }
  return result;
}

std::string fittingText(std::string_view text, const TextSpace& space) {
  const bool dividesWords = space.flags & DT_WORDBREAK && space.flags & DT_EDITCONTROL;
  if (!contains(text, digits)) return std::string(text);
  if (!isCutOff(space) && !dividesWords) return space.flags & DT_WORDBREAK ? withWholeNumbers(text, space) : std::string(text);

  // A text that is wider by the blank beside a character is wrapped, although it would fit.
  const bool isWrapped =
      space.flags & DT_WORDBREAK && !surelyFits(text, space.font, space.area.width()) && widthOf(space, text) > space.area.width();
  if (!isWrapped && fitsOnOneLine(space, text)) return std::string(text);
  return space.flags & DT_WORDBREAK ? fitWrappedText(text, space) : fitSingleLine(text, space);
}

std::string withDotsAtEnd(std::string_view line, const Font& font, int width) {
  if (!contains(line, digits) || font.getTextExtent(line).cx <= width) return withDotsAtAnyLetter(line, font, width);

  std::size_t end = beginningOf(line, font, width - font.getTextExtent(dotsBehindNumber).cx).size();
  const std::vector<Part> parts = partsWithDigits(line);
  std::size_t endOfNumber = 0;
  for (std::size_t index = parts.size(); index-- > 0;) {
    const bool continuesNumber = index + 1 < parts.size() && belongTogether(line, parts[index], parts[index + 1]);
    if (!continuesNumber) endOfNumber = parts[index].end;
    if (parts[index].begin < end && end < endOfNumber) end = parts[index].begin;
  }
  const std::string_view beginning = trimTrailingBlanks(line.substr(0, end));
  if (!beginning.empty()) return std::string(beginning) + std::string(dotsBehind(beginning));

  const std::string_view withoutDots = beginningOf(line, font, width);
  return contains(withoutDots, digits) ? filling(font, width) : std::string(withoutDots);
}

std::string withDotsWhereCut(std::string_view text, const TextSpace& space) {
  if (!contains(text, "\r\n") && surelyFits(text, space.font, space.area.width())) return std::string(text);

  const DrawnText drawn(text, space.flags);
  const std::string withNumbers = space.flags & DT_WORDBREAK ? withWholeNumbers(drawn.text, space) : std::string(drawn.text);
  const std::string_view shown = std::string_view(withNumbers).substr(0, withNumbers.find_last_not_of(blanks) + 1);
  const std::vector<TextLine> lines = space.font.linesOf(shown, space.area.width(), space.flags);
  const int wholeLines = readableLinesIn(space.font, space.area.height());
  const TextSpace lineSpace{space.font, space.area, (space.flags & ~DT_WORDBREAK) | DT_NOPREFIX | DT_SINGLELINE};
  const bool cutsLines = isCutOff(space) && !(space.flags & DT_EDITCONTROL);
  bool isCut = false;
  std::string result;
  for (int index = 0; index < std::min<int>(wholeLines, int(lines.size())); index++) {
    const std::string_view line = lines[std::size_t(index)].text;
    const bool isLastOfMore = index + 1 == wholeLines && std::ssize(lines) > wholeLines;
    const bool isTooWide = cutsLines && lines[std::size_t(index)].width > space.area.width() + readableExcess(space.font, line) &&
                           !fitsOnOneLine(lineSpace, line);
    const DrawnText rest(isLastOfMore ? shown.substr(std::size_t(line.data() - shown.data())) : line, lineSpace.flags);
    isCut |= isLastOfMore || isTooWide;
    if (index > 0) result += '\n';
    result += isLastOfMore || isTooWide ? withDotsAtEnd(rest.text, space.font, space.area.width()) : std::string(line);
  }
  if (!isCut) return std::string(text);
  return space.flags & DT_NOPREFIX ? result : withDoubledAmpersands(result);
}

std::string withDotsForMissingLines(std::string_view text, const TextSpace& space) {
  if (!contains(text, "\r\n") && surelyFits(text, space.font, space.area.width())) return std::string(text);

  const std::string_view shown = text.substr(0, text.find_last_not_of(blanks) + 1);
  const std::vector<TextLine> lines = space.font.linesOf(shown, space.area.width(), space.flags | DT_NOPREFIX);
  const int readableLines = readableLinesIn(space.font, space.area.height());
  if (std::ssize(lines) <= readableLines) return std::string(text);

  const std::string_view last = lines[std::size_t(readableLines) - 1].text;
  const std::string withDots = std::string(last) + std::string(dotsBehind(last));
  if (space.font.getTextExtent(withDots).cx > space.area.width()) return std::string(text);
  return std::string(text.substr(0, std::size_t(last.data() - text.data()))) + withDots;
}

}  // namespace vm
