#include "vantile/render/fittingtext.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <optional>
#include <variant>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "platform/draw/constants.h"
#include "vantile/children/child.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/border.h"
#include "vantile/render/painters/dropdown.h"

namespace vn {

using namespace platform;

namespace {

constexpr std::string_view digits = "0123456789";
constexpr std::string_view digitsExceptZero = "123456789";

bool contains(std::string_view text, std::string_view characters) { return text.find_first_of(characters) != text.npos; }

// Rounds the number to as many decimals as fit, which in "1.25E+20" are those before the exponent. Returns nullopt if its format fixes
// them, if its whole part does not fit, or if only zeros would be left.
std::optional<FormattedText> withFewerDecimals(const VnObject& object, std::string_view text, const TextSpace& space,
                                               Evaluation& evaluation) {
  const std::size_t point = text.rfind(vm::localeSettings().decimalSeparator);
  if (point == text.npos) return std::nullopt;

  const std::size_t exponentStart = std::min(text.find('E', point), text.size());
  const int exponent = vm::parseExponent(text.substr(exponentStart), std::numeric_limits<double>::max_exponent10).value_or(0);
  const std::string_view fraction = text.substr(point, exponentStart - point);
  for (auto decimals = int(std::ranges::count_if(fraction, vm::isDigit)) - 1; decimals >= 0; decimals--) {
    const FormattedText shorter =
        displayText(object, evaluation, {.significant = vm::readableDigits.significant, .decimals = decimals - exponent});
    if (shorter.text == text || !contains(shorter.text, digitsExceptZero)) return std::nullopt;
    if (fitsOnOneLine(space, shorter.text)) return shorter;
  }
  return std::nullopt;
}

// The numbers of a crosstab stand close to each other, and without a format they give up decimals rather than touch the lines between them.
TextSpace withinLines(const TextSpace& space, const VnInstance& vantile) {
  if (vantile.processing != crosstabStyle) return space;

  const int gap = space.font.getCharWidth()['0'] / 4;
  return {space.font, {space.area.left + gap, space.area.top, space.area.right - gap, space.area.bottom}, space.flags & ~DT_NOCLIP};
}

constexpr std::string_view blanks = " \t\r\n";

// Whether the text has a word that is longer than those of any language, such as the address of a web page.
bool hasEndlessWord(std::string_view text) {
  constexpr std::size_t longestWord = 30;
  for (std::size_t begin = 0; text.size() - begin > longestWord;) {
    const std::size_t blank = text.find_last_of(blanks, begin + longestWord);
    if (blank == text.npos || blank < begin) return true;
    begin = blank + 1;
  }
  return false;
}

// Whether dots replace the end of a text that is too long. The totals of a crosstab are right-aligned, and would lack their beginning.
bool endsWithDots(const VnObject& object, const TextSpace& space, const VnInstance& vantile) {
  const bool isTotal = object.type == VnObjectType::compute && vantile.processing == crosstabStyle;
  return isTotal && space.flags & DT_SINGLELINE && isCutOff(space);
}

}  // namespace

FormattedText fittingDisplayText(const VnObject& object, FormattedText value, const TextSpace& space, Evaluation& evaluation) {
  using enum FormattedText::Kind;
  if (value.kind == text && endsWithDots(object, space, evaluation.vantile()))
    value.text = evaluation.storeText(vm::withDotsWhereCut(value.text, space));
  if (value.kind == text || !contains(value.text, digits)) return value;

  const bool isNumber = value.kind == number;
  const TextSpace inner = isNumber ? withinLines(space, evaluation.vantile()) : space;
  if (!isCutOff(inner) || fitsOnOneLine(inner, value.text)) return value;
  if (const auto shorter = isNumber ? withFewerDecimals(object, value.text, inner, evaluation) : std::nullopt) return *shorter;
  if (!isCutOff(space) || fitsOnOneLine(space, value.text)) return value;

  // A number that is wrapped would read as two.
  if (value.kind == dateTime && fitsWrapped(space, value.text)) return value;
  if (const auto shorter = isNumber ? withFewerDecimals(object, value.text, space, evaluation) : std::nullopt) return *shorter;
  value.text = evaluation.storeText(vm::filling(space.font, space.area.width()));
  return value;
}

unsigned wordSplittingFlags(const FormattedText& text, const TextSpace& space) {
  if (text.kind != FormattedText::Kind::text || !(space.flags & DT_WORDBREAK)) return 0;

  const bool isDividedAnyway = hasEndlessWord(text.text);
  if (!isDividedAnyway) {
    if (!isCutOff(space) || fitsOnOneLine(space, text.text)) return 0;

    const int longestWord = space.font.calcRect(vm::withWholeNumbers(text.text, space), /*width=*/1, space.flags).cx;
    if (longestWord <= space.area.width() + vm::readableExcess(space.font, text.text)) return 0;
  }

  // Lines that end at hyphens can be more than those that are filled with letters.
  for (const unsigned flags : {DT_EDITCONTROL | DT_HYPHENBREAK, DT_EDITCONTROL}) {
    const TextSpace dividing{space.font, space.area, space.flags | flags};
    if (fitsWrapped(dividing, fittingText(text.text, dividing))) return flags;
  }
  return isDividedAnyway ? DT_EDITCONTROL : 0;
}

bool cutsTextsOnPaper(const VnInstance& vantile) {
  const ChildLink* const link = childLinkOf(vantile);
  return vantile.print.clipText || (link && cutsTextsOnPaper(link->parent));
}

bool mayOverflow(const VnInstance& vantile, const VnObject& object, const Appearance& appearance, const Scale& scale) {
  const bool hasVisibleEdge = appearance.border != noBorder || isGrid(vantile) || appearance.isNarrower;
  return object.type == VnObjectType::text && scale.printing && !hasVisibleEdge && !cutsTextsOnPaper(vantile);
}

GrowingText growingText(const VnInstance& vantile, const VnObject& object, const FormattedText& value, const Appearance& appearance,
                        const Scale& scale) {
  unsigned flags = DT_WORDBREAK | DT_NOPREFIX | alignmentFlag(appearance.alignment);
  if (mayOverflow(vantile, object, appearance, scale)) flags |= DT_NOCLIP;
  const Rect endless{0, 0, appearance.rect.width(), Scale::maxPixels};
  flags |= wordSplittingFlags(value, {appearance.font, endless, flags});
  return {.text = fittingText(value.text, {appearance.font, endless, flags}), .flags = flags};
}

int widthOfLongestWord(const platform::Font& font, std::string_view text) {
  const TextSpace endless{font, {0, 0, Scale::maxPixels, Scale::maxPixels}, DT_WORDBREAK};
  return font.calcRect(vm::withWholeNumbers(text, endless), /*width=*/1, DT_WORDBREAK).cx;
}

int widthInFewLines(const platform::Font& font, std::string_view text) {
  // A longer heading gets more width instead of more lines.
  constexpr int usualLines = 4;
  return std::max(widthOfLongestWord(font, text), font.calcRect(text, 0, DT_LEFT).cx / usualLines);
}

bool hasSingleLine(const VnEditStyle& style) {
  const auto* const edit = std::get_if<VnEdit>(&style);
  return edit ? edit->autoHScroll : dropDownOptionsOf(style).autoHScroll;
}

bool growsWhileEdited(const VnInstance& vantile, const VnColumnObject& column, const VnEditStyle& style) {
  const auto* const edit = std::get_if<VnEdit>(&style);
  const bool breaksLines = edit && !edit->autoHScroll && !edit->password;
  const VnColumn* const data = columnOf(vantile, column);
  return column.heightAutosize && breaksLines && data && data->type.type == VnValueType::character;
}

}  // namespace vn
