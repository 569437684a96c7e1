#include "vantile/window/editing/checkbox.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>

#include "vantile/record/checkboxvalues.h"
#include "vantile/record/columns.h"
#include "vantile/render/appearance/markrects.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/preview/preview.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;

namespace {

void chooseValue(VnInstance& vantile, const std::string& value) {
  if (isInPreview(vantile)) return;

  acceptChosenValue(vantile, value);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
}

// Returns the value as the definition writes it.
std::string nextCheckBoxValue(VnInstance& vantile, const CellPosition& cell, const VnCheckBox& box) {
  Evaluation evaluation(vantile, viewOf(vantile), cell.row);
  const auto isCurrent = [&](const std::string& value) {
    return !value.empty() && itemHasValue(*cell.object, value, evaluation, LetterCase::ignored);
  };
  if (isCurrent(box.on)) return box.off.empty() ? std::string(nullValueText) : box.off;
  return isCurrent(box.off) && box.threeState ? box.other : box.on;
}

// A code table with fewer than two entries gives no buttons at all, and neither does a style without columns.
int radioButtonCount(const VnInstance& vantile, const CellPosition& cell) {
  const auto* const style = cell.style<VnRadioButtons>();
  const CodeTable* const codes = style && style->columns > 0 ? codeTableOf(vantile, cell.column()) : nullptr;
  return codes && codes->count() >= 2 ? codes->count() : 0;
}

std::optional<int> selectedRadioButton(VnInstance& vantile, const CellPosition& cell) {
  if (radioButtonCount(vantile, cell) == 0) return std::nullopt;
  Evaluation evaluation(vantile, viewOf(vantile), cell.row);
  return codeOfItem(*cell.object, evaluation);
}

// The buttons fill the first column from top to bottom, then the next one.
std::optional<int> radioButtonAt(const Rect& cellRect, int count, int columns, Point point) {
  if (count == 0) return std::nullopt;

  const int rows = (count - 1) / columns + 1;
  const int width = cellRect.width() / columns;
  const int height = cellRect.height() / rows;
  if (width <= 0 || height <= 0) return std::nullopt;
  return (point.x - cellRect.left) / width * rows + (point.y - cellRect.top) / height;
}

struct CheckLabel {
  std::string text{};
  Rect area{};
};

CheckLabel checkLabelOf(VnInstance& vantile, const CellPosition& cell, const Appearance& appearance, const Rect& cellRect) {
  const Target screen = screenTargetOf(vantile);
  if (const auto* const box = cell.style<VnCheckBox>()) return {box->text, checkBoxRects(*cell.object, appearance, cellRect, screen).label};

  const int count = radioButtonCount(vantile, cell);
  if (count == 0) return {};

  const int index = selectedRadioButton(vantile, cell).value_or(count - 1);
  const auto buttons = radioButtonRects(*cell.object, count, appearance, cellRect, screen);
  if (index >= int(buttons.size())) return {};
  return {codeTableOf(vantile, cell.column())->displayOf(index), buttons[std::size_t(index)].label};
}

std::optional<Rect> checkCellRect(VnInstance& vantile, const CellPosition& cell) {
  return cell.object ? objectRect(vantile, *cell.object, cell.firstRowOfLine()) : std::nullopt;
}

}  // namespace

void toggleCheckBox(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  const auto* const box = cell.style<VnCheckBox>();
  if (!box || !hasValues(*box)) return;

  const std::string next = nextCheckBoxValue(vantile, cell, *box);
  chooseValue(vantile, typedText(next, columnAt(vantile, cell.column())->type));
}

void selectRadioButton(VnInstance& vantile, int index) {
  const CellPosition cell = currentCell(vantile);
  if (index < 0 || index >= radioButtonCount(vantile, cell) || index == selectedRadioButton(vantile, cell)) return;
  chooseValue(vantile, codeTableOf(vantile, cell.column())->valueOf(index));
}

void stepRadioButton(VnInstance& vantile, RadioStep step) {
  const CellPosition cell = currentCell(vantile);
  if (!cell.style<VnRadioButtons>()) return;

  const std::optional<int> selected = selectedRadioButton(vantile, cell);
  selectRadioButton(vantile, selected ? *selected + (step == RadioStep::next ? 1 : -1) : 0);
}

void clickCheckBoxOrRadio(VnInstance& vantile, Point point) {
  const CellPosition cell = currentCell(vantile);
  const std::optional<Rect> rect = checkCellRect(vantile, cell);
  if (!rect || !rect->ptInRect(point)) return;

  const auto* const radio = cell.style<VnRadioButtons>();
  if (!radio) return toggleCheckBox(vantile);

  if (const auto index = radioButtonAt(*rect, radioButtonCount(vantile, cell), radio->columns, point)) selectRadioButton(vantile, *index);
}

std::optional<Rect> checkLabelRect(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  const std::optional<Rect> cellRect = checkCellRect(vantile, cell);
  if (!cellRect) return std::nullopt;

  const Appearance appearance = appearanceOf(vantile, *cell.object, cell.row);
  const CheckLabel label = checkLabelOf(vantile, cell, appearance, *cellRect);
  if (label.text.empty()) return std::nullopt;

  // The rectangle encloses only the text, not the whole area that is available for it.
  const Size textSize = appearance.font.calcRect(label.text, 0, DT_SINGLELINE);
  Rect rect = label.area;
  if (cell.object->rightToLeft) rect.left = std::max(rect.left, rect.right - textSize.cx);
  rect.right = std::min(rect.right, rect.left + textSize.cx);
  rect.bottom = std::min(rect.bottom, rect.top + textSize.cy);
  return rect.inflateRect(1, 1);
}

}  // namespace vn
