#include "vantile/generate/longtexts.h"

#include <algorithm>
#include <vector>

#include "platform/draw/device.h"
#include "platform/draw/lengthunits.h"

namespace vn::generator {
namespace {

int sheetWidthOf(const Style& style) {
  // A4 is the narrower of the two usual kinds of paper. Rounding must not make a column wider than its sheet.
  constexpr int tenthsOfMillimetre = 2100;
  constexpr int roundingError = 1;
  const int pixels = platform::screenDevice().logPixelsX * tenthsOfMillimetre / platform::tenthsOfMillimetrePerInch - roundingError;

  const int paper = style.unitsX(pixels);
  const int width = paper - std::max(style.printMarginLeft, 0) - std::max(style.printMarginRight, 0) - style.leftMargin;
  return std::clamp(width, paper / 2, paper) / std::max(style.rowsPerDetail, 1);
}

bool canBreak(const Field& field) {
  const bool isPlainText = !field.editStyle || field.editStyle->flags & vm::StoredEditStyle::edit;
  return field.type.type == VnValueType::character && isPlainText && !field.isBitmap;
}

// The width of the column together with its heading, and in a group report with its sums.
int widthWithTexts(const Draft& draft, const Field& field) {
  const bool hasSums = draft.style.presentation == Presentation::group && field.isNumeric() && !field.isCode;
  return std::max({draft.widthOf(field), draft.textWidth(field.heading), hasSums ? draft.widthOfTotal(field) : 0});
}

}  // namespace

void breakLongTexts(const Draft& draft, Fields& fields) {
  constexpr int mostLongTextsOnSheet = 3;
  const int sheetWidth = sheetWidthOf(draft.style);
  const int spread = draft.style.horizontalSpread;

  // The columns that have no stored width share the spare width of their sheet.
  std::vector<Field*> sharing;
  int spareWidth = sheetWidth + spread;
  const auto endSheet = [&] {
    for (Field* const field : sharing) field->width += spareWidth / int(sharing.size());
    sharing.clear();
    spareWidth = sheetWidth + spread;
  };

  for (Field& field : fields.all) {
    field.breaksLines = canBreak(field) && std::max(draft.fullWidthOf(field), field.width) > sheetWidth;
    const bool isShared = field.breaksLines && (field.width == 0 || field.width > sheetWidth);
    if (isShared) field.width = sheetWidth / mostLongTextsOnSheet;

    const int width = widthWithTexts(draft, field) + spread;
    if (width > spareWidth) endSheet();
    spareWidth = std::max(spareWidth - width, 0);
    if (isShared) sharing.push_back(&field);
  }
  endSheet();
}

void writeGrowingHeight(Draft& draft, const Fields& fields) {
  if (std::ranges::any_of(fields.all, &Field::breaksLines)) draft << " height.autosize=yes";
}

int heightOfLongText(const Draft& draft, const Field& field) {
  constexpr int mostLines = 8;
  const int lines = std::clamp(1 + draft.fullWidthOf(field) / std::max(field.width, 1), 1, mostLines);
  return draft.rowHeight() * lines;
}

}  // namespace vn::generator
