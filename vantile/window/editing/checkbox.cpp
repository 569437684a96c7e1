#include "vantile/window/editing/checkbox.h"

#include <optional>
#include <string>

#include "vantile/record/checkboxvalues.h"
#include "vantile/record/columns.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/checkcell.h"
#include "vantile/window/windowstyle.h"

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

// The buttons fill the first column from top to bottom, then the next one.
std::optional<int> radioButtonAt(const Rect& cellRect, int count, int columns, Point point) {
  if (count == 0) return std::nullopt;

  const int rows = (count - 1) / columns + 1;
  const int width = cellRect.width() / columns;
  const int height = cellRect.height() / rows;
  if (width <= 0 || height <= 0) return std::nullopt;
  return (point.x - cellRect.left) / width * rows + (point.y - cellRect.top) / height;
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

}  // namespace vn
