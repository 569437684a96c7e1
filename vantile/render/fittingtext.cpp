#include "vantile/render/fittingtext.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <ranges>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "hostapi/text.h"
#include "platform/draw/constants.h"

namespace vn {

using namespace platform;

namespace {

constexpr std::string_view digits = "0123456789";
constexpr std::string_view digitsExceptZero = "123456789";

bool contains(std::string_view text, std::string_view characters) { return text.find_first_of(characters) != text.npos; }

int widthOf(const TextSpace& space, std::string_view text) { return space.font.calcRect(text, 0, space.flags & DT_NOPREFIX).cx; }

// A text may be a fraction of a digit too wide, because it can be slightly wider on paper than on the screen.
int tolerance(const Font& font) { return font.getCharWidth()['0'] / 4; }

// Rotated text does not follow its rectangle.
bool isCutOff(const TextSpace& space) { return !(space.flags & DT_NOCLIP) && space.font.logFont().escapement == 0; }

bool surelyFits(const TextSpace& space, std::string_view text) {
  return std::ssize(text) * space.font.getTextMetrics().maxCharWidth <= space.area.width();
}

bool fitsOnOneLine(const TextSpace& space, std::string_view text) {
  return surelyFits(space, text) || widthOf(space, text) <= space.area.width() + tolerance(space.font);
}

// Whether the lines of a wrapped text are all visible, except for the descent of the last.
bool fitsWrapped(const TextSpace& space, std::string_view text) {
  if (!(space.flags & DT_WORDBREAK)) return false;

  const Size size = space.font.calcRect(text, space.area.width(), space.flags);
  return size.cx <= space.area.width() + tolerance(space.font) && size.cy - space.font.getTextMetrics().descent <= space.area.height();
}

std::string filling(const Font& font, int width) {
  return std::string(std::size_t(std::max(width / std::max<int>(font.getCharWidth()['#'], 1), 1)), '#');
}

// Rounds the number to as many decimals as fit. Returns nullopt if its format fixes them, if its whole part does not fit, or if only zeros
// would be left.
std::optional<FormattedText> withFewerDecimals(const VnObject& object, std::string_view text, const TextSpace& space,
                                               Evaluation& evaluation) {
  const std::size_t point = text.rfind(vm::localeSettings().decimalSeparator);
  if (point == text.npos) return std::nullopt;

  for (auto decimals = int(std::ranges::count_if(text.substr(point), vm::isDigit)) - 1; decimals >= 0; decimals--) {
    const FormattedText shorter = displayText(object, evaluation, {.significant = vm::readableDigits.significant, .decimals = decimals});
    if (shorter.text == text || !contains(shorter.text, digitsExceptZero)) return std::nullopt;
    if (fitsOnOneLine(space, shorter.text)) return shorter;
  }
  return std::nullopt;
}

// A number or a code such as "AB-12". Words in small letters are not mistaken for another word because they lack their end.
bool mayBeMisread(std::string_view word) {
  return contains(word, digits) && std::ranges::none_of(word, [](char c) { return c >= 'a' && c <= 'z'; });
}

struct Word {
  std::size_t begin;
  std::size_t end;
};

std::vector<Word> wordsWithDigits(std::string_view text) {
  constexpr std::string_view blanks = " \t\r\n";
  std::vector<Word> words;
  for (std::size_t begin = text.find_first_not_of(blanks); begin < text.size();) {
    const std::size_t end = std::min(text.find_first_of(blanks, begin), text.size());
    if (mayBeMisread(text.substr(begin, end - begin))) words.push_back({begin, end});
    begin = text.find_first_not_of(blanks, end);
  }
  return words;
}

std::string fitWrappedText(std::string_view text, const TextSpace& space) {
  std::string result(text);
  for (const Word& word : wordsWithDigits(text) | std::views::reverse) {
    const std::size_t length = word.end - word.begin;
    if (!fitsOnOneLine(space, text.substr(word.begin, length))) result.replace(word.begin, length, filling(space.font, space.area.width()));
  }
  return result;
}

std::string fitSingleLine(std::string_view text, const TextSpace& space) {
  // The part of the text that is visible, in pixels from its beginning.
  const int excess = widthOf(space, text) - space.area.width();
  const int left = space.flags & DT_RIGHT ? excess : space.flags & DT_CENTER ? excess / 2 : 0;
  const int right = left + space.area.width();
  const int slack = tolerance(space.font);

  for (const Word& word : wordsWithDigits(text)) {
    const int wordLeft = widthOf(space, text.substr(0, word.begin));
    const int wordRight = widthOf(space, text.substr(0, word.end));
    const bool isCutAtLeft = wordLeft < left - slack && wordRight > left;
    const bool isCutAtRight = wordLeft < right && wordRight > right + slack;
    if (!isCutAtLeft && !isCutAtRight) continue;

    // A centered text is cut at both sides, and would move if one of them became shorter.
    if (space.flags & DT_CENTER) return filling(space.font, space.area.width());
    if (isCutAtLeft) return filling(space.font, wordRight - left) + std::string(text.substr(word.end));
    return std::string(text.substr(0, word.begin)) + filling(space.font, right - wordLeft);
  }
  return std::string(text);
}

}  // namespace

FormattedText fittingDisplayText(const VnObject& object, const TextSpace& space, Evaluation& evaluation) {
  using enum FormattedText::Kind;
  FormattedText value = displayText(object, evaluation);
  if (value.kind == text || !contains(value.text, digits) || !isCutOff(space) || fitsOnOneLine(space, value.text)) return value;

  // A number that is wrapped would read as two.
  if (value.kind == dateTime && fitsWrapped(space, value.text)) return value;
  if (value.kind == number) {
    if (const std::optional<FormattedText> shorter = withFewerDecimals(object, value.text, space, evaluation)) return *shorter;
  }
  value.text = evaluation.storeText(filling(space.font, space.area.width()));
  return value;
}

std::string fittingText(std::string_view text, const TextSpace& space) {
  if (!contains(text, digits) || !isCutOff(space) || fitsOnOneLine(space, text)) return std::string(text);
  return space.flags & DT_WORDBREAK ? fitWrappedText(text, space) : fitSingleLine(text, space);
}

}  // namespace vn
