#include "vantile/render/displayedcontent.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <variant>

#include "platform/draw/constants.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/painters/checkmarks.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/query/querystyle.h"

namespace vn {

using namespace platform;

namespace {

bool isBlankText(std::string_view text) { return text.find_first_not_of(' ') == text.npos; }

int heightOfLines(const VnObject& object, const FormattedText& value, const Appearance& appearance, const Scale& scale,
                  const VnInstance& vantile) {
  const std::string_view text = value.text;
  const int width = appearance.rect.width();
  const bool hasOneLine = vm::surelyFits(text, appearance.font, width) && text.find_first_of("\r\n") == text.npos;
  if (hasOneLine) return appearance.font.getTextMetrics().height;

  const GrowingText growing = growingText(vantile, object, value, appearance, scale);
  return appearance.font.calcRect(growing.text, width, growing.flags).cy;
}

int radioButtonLinesOf(const VnColumnObject& column, const VnInstance& vantile) {
  const CodeTable* const codes = codeTableOf(vantile, column.column.value);
  return radioButtonLines(column, codes ? codes->count() : 0);
}

bool hasSeveralLinesIn(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target) {
  return lineBreakFlags(target, object, appearance, rect) & DT_WORDBREAK;
}

// The lines of text that a field without a border has space for.
Rect linesIn(const VnObject& object, const Appearance& appearance, Rect rect, const Target& target) {
  const int lineHeight = std::max(appearance.font.getTextMetrics().height, 1);
  const int textHeight = hasSeveralLinesIn(object, appearance, rect, target) ? rect.height() / lineHeight * lineHeight : lineHeight;
  const bool isCentered = lineBreakFlags(target, object, appearance, rect) & DT_VCENTER;
  const int spaceAbove = isCentered ? (rect.height() - textHeight + 1) / 2 : 0;
  rect.bottom = std::min(rect.bottom, rect.top + spaceAbove + textHeight);
  return rect;
}

}  // namespace

bool showsText(const VnObject& object) {
  using enum VnObjectType;
  return object.type == column || object.type == compute || object.type == text;
}

bool isDecoration(const VnObject& object) {
  using enum VnObjectType;
  constexpr VnObjectType decorations[] = {line, rectangle, roundRectangle, ellipse, groupBox};
  return std::ranges::count(decorations, object.type) > 0;
}

bool namesPicture(const VnObject& object) {
  if (const auto* const column = cast<VnColumnObject>(&object)) return column->bitmapName;

  const auto* const compute = cast<VnCompute>(&object);
  return compute && compute->expression && compute->expression->expression && compute->expression->expression->type() == ResultType::bitmap;
}

bool displaysNamedPicture(const VnObject& object, const Evaluation& evaluation) {
  if (!namesPicture(object) || evaluation.vantile().showDefinition) return false;

  const auto* const column = cast<VnColumnObject>(&object);
  return !column || !(queryEditStyle(evaluation.vantile(), *column, evaluation.row()) || dropDownOptionsOf(column->style).useAsBorder);
}

ContentKind contentKindOf(const VnObject& object, const Appearance& appearance, const Evaluation& evaluation) {
  if (!showsText(object)) return ContentKind::other;

  if (const auto* const cell = cast<VnColumnObject>(&object)) {
    const VnEditStyle& style = editStyleOn(evaluation.vantile(), *cell, evaluation.row());
    if (std::holds_alternative<VnCheckBox>(style)) return ContentKind::checkBox;
    if (std::holds_alternative<VnRadioButtons>(style)) return ContentKind::radioButtons;
  }
  if (displaysNamedPicture(object, evaluation)) return ContentKind::picture;
  return appearance.font.logFont().escapement == 0 ? ContentKind::text : ContentKind::turnedText;
}

Size turnedTextSize(const VnObject& object, const Appearance& appearance, std::string_view text) {
  const unsigned prefix = cast<VnText>(&object) ? 0 : DT_NOPREFIX;
  const Size line = appearance.font.calcRect(text, 0, prefix | DT_SINGLELINE);
  const double sine = std::abs(std::sin(rotationOf(appearance.font)));
  const double cosine = std::abs(std::cos(rotationOf(appearance.font)));
  return {int(std::lround(line.cx * cosine + line.cy * sine)), int(std::lround(line.cx * sine + line.cy * cosine))};
}

int heightOfContent(const VnObject& object, const Appearance& appearance, const Target& target, Evaluation& evaluation) {
  const ContentKind kind = contentKindOf(object, appearance, evaluation);
  const auto* const column = cast<VnColumnObject>(&object);
  if (kind == ContentKind::checkBox) return markHeight(*column, appearance, target);
  if (kind == ContentKind::radioButtons)
    return std::max(appearance.rect.height(), radioButtonLinesOf(*column, evaluation.vantile()) * markHeight(*column, appearance, target));

  const FormattedText value = displayText(object, evaluation);
  if (isBlankText(value.text)) return 0;
  if (kind == ContentKind::picture) return appearance.rect.height();
  if (kind == ContentKind::turnedText) return turnedTextSize(object, appearance, value.text).cy;
  return heightOfLines(object, value, appearance, target.scale, evaluation.vantile());
}

int widthOfContent(const VnObject& object, const Appearance& appearance, Evaluation& evaluation) {
  const ContentKind kind = contentKindOf(object, appearance, evaluation);
  const int wholeWidth = appearance.rect.width();
  const bool hasText = kind == ContentKind::text || kind == ContentKind::turnedText;
  if (appearance.alignment != alignLeft || !(hasText || kind == ContentKind::picture)) return wholeWidth;

  const std::string_view text = displayText(object, evaluation).text;
  if (kind == ContentKind::picture) return isBlankText(text) ? 0 : wholeWidth;

  // In a static text "&" marks a mnemonic, and the text may be wider than its rectangle.
  const bool isStatic = object.type == VnObjectType::text;
  const bool isOneLine = !object.heightAutosize && !hasSeveralLines(appearance.font, appearance.rect);
  const unsigned flags = (isStatic ? 0 : DT_NOPREFIX) | (isOneLine ? DT_SINGLELINE : DT_LEFT);
  const int width =
      kind == ContentKind::turnedText ? turnedTextSize(object, appearance, text).cx : appearance.font.calcRect(text, 0, flags).cx;
  return isStatic ? width : std::min(width, wholeWidth);
}

Rect wholePartOf(const VnObject& object, const Appearance& appearance, Rect rect, const Target& target, Evaluation& evaluation) {
  const ContentKind kind = contentKindOf(object, appearance, evaluation);
  if (kind == ContentKind::turnedText) {
    // The text begins at the top of its field, and can be higher.
    const int textBottom = rect.top + turnedTextSize(object, appearance, displayText(object, evaluation).text).cy;
    rect.bottom = appearance.border == noBorder ? textBottom : std::max(rect.bottom, textBottom);
    return rect;
  }
  if (appearance.border != noBorder) return rect;
  if (kind == ContentKind::checkBox)
    rect.bottom = std::min(rect.bottom, rect.top + markHeight(*cast<VnColumnObject>(&object), appearance, target));
  return kind == ContentKind::text ? linesIn(object, appearance, rect, target) : rect;
}

int heightBetweenBreaks(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target,
                        const Evaluation& evaluation) {
  const ContentKind kind = contentKindOf(object, appearance, evaluation);
  if (kind == ContentKind::text && hasSeveralLinesIn(object, appearance, rect, target))
    return std::max(appearance.font.getTextMetrics().height, 1);

  if (kind != ContentKind::radioButtons || rect.height() <= target.page.cy) return 0;
  return rect.height() / radioButtonLinesOf(*cast<VnColumnObject>(&object), evaluation.vantile());
}

}  // namespace vn
