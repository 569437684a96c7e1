#include "vantile/window/editing/checkcell.h"

#include <algorithm>
#include <cstddef>
#include <string>

#include "vantile/render/appearance/markrects.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

using namespace platform;

namespace {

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

}  // namespace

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

std::optional<Rect> checkCellRect(VnInstance& vantile, const CellPosition& cell) {
  return cell.object ? objectRect(vantile, *cell.object, cell.firstRowOfLine()) : std::nullopt;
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
