#include "vantile/window/editing/checkbox.h"

#include "mbcs/mbcs.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/checkmarks.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;

namespace {

constexpr const char* null = "null!";

std::string valueOf(VnInstance& vantile, const DataCell& cell) {
  if (viewOf(vantile).cells(cell.row)[cell.column].isNull()) return null;
  Evaluation at(vantile, viewOf(vantile), cell.row);
  return std::string(itemText(*cell.object, at).text);
}

void change(VnInstance& vantile, const std::string& value) {
  acceptText(vantile, value);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
}

std::string nextValue(const VnCheckBox& box, std::string_view now) {
  const auto is = [&](const std::string& value) { return !value.empty() && mbcs::compareNoCase(now, value) == 0; };
  if (is(box.on)) return box.off.empty() ? null : box.off;
  return is(box.off) && box.threeState ? box.other : box.on;
}

int valueCount(const VnInstance& vantile, int column) {
  const CodeTable* const codes = codeTableOf(vantile, column);
  return codes && codes->count() >= 2 ? codes->count() : 0;
}

std::string valueAt(const VnInstance& vantile, int column, int which) {
  const CodeTable::Entry& entry = codeTableOf(vantile, column)->entry(which);
  return entry.value.value_or(entry.display.value_or(""));
}

int chosenRadio(VnInstance& vantile, const DataCell& cell) {  // the count: none
  const std::string value = valueOf(vantile, cell);
  int which = 0;
  while (which < valueCount(vantile, cell.column) && valueAt(vantile, cell.column, which) != value) which++;
  return which;
}

}  // namespace

void toggleCheckBox(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  const auto* const box = cell.object ? std::get_if<VnCheckBox>(&cell.object->style) : nullptr;
  if (box) change(vantile, nextValue(*box, valueOf(vantile, cell)));
}

bool isRadioCell(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  return cell.object && std::holds_alternative<VnRadioButtons>(cell.object->style);
}

bool selectRadioButton(VnInstance& vantile, int which) {
  if (!isRadioCell(vantile)) return false;
  const DataCell cell = currentDataCell(vantile);
  const int count = valueCount(vantile, cell.column);
  const int now = chosenRadio(vantile, cell);
  const bool hasNone = now == count;
  if (which == previousRadio) which = hasNone ? 0 : std::max(now - 1, 0);
  if (which == nextRadio) which = hasNone ? 0 : std::min(now + 1, count - 1);
  if (which == now || which < 0 || which >= count) return false;
  change(vantile, valueAt(vantile, cell.column, which));
  return true;
}

std::optional<Rect> checkLabelRect(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  const auto place = cell.object ? objectRect(vantile, *cell.object, currentCell(vantile).row) : std::nullopt;
  if (!place) return {};
  const Appearance look = appearanceOf(vantile, *cell.object, cell.row);
  const Target screen = screenTargetOf(vantile);
  std::string text;
  Rect label{};
  if (const auto* box = std::get_if<VnCheckBox>(&cell.object->style)) {
    text = box->text;
    label = checkBoxRects(*cell.object, look, *place, screen).label;
  } else if (const int count = valueCount(vantile, cell.column)) {
    const int chosen = std::min(chosenRadio(vantile, cell), count - 1);
    const auto places = radioButtonRects(*cell.object, count, look, *place, screen);
    if (chosen >= int(places.size())) return {};
    text = codeTableOf(vantile, cell.column)->entry(chosen).display.value_or("");
    label = places[std::size_t(chosen)].label;
  }
  if (text.empty()) return {};
  const Size size = look.font.calcRect(text, 0, DT_SINGLELINE);
  if (cell.object->rightToLeft) label.left = std::max(label.left, label.right - size.cx);
  return Rect{label.left, label.top, std::min(label.right, label.left + size.cx), std::min(label.bottom, label.top + size.cy)}.inflateRect(
      1, 1);
}

void clickCheckBoxOrRadio(VnInstance& vantile, Point point) {
  const DataCell cell = currentDataCell(vantile);
  const auto place = cell.object ? objectRect(vantile, *cell.object, currentCell(vantile).row) : std::nullopt;
  if (!place || !place->ptInRect(point)) return;
  const auto* const radio = std::get_if<VnRadioButtons>(&cell.object->style);
  if (!radio) return toggleCheckBox(vantile);
  const int count = valueCount(vantile, cell.column), columns = radio->columns;
  if (count == 0 || columns < 1) return;
  const int rows = (count + columns - 1) / columns, width = place->width() / columns, height = place->height() / rows;
  if (width > 0 && height > 0) selectRadioButton(vantile, (point.x - place->left) / width * rows + (point.y - place->top) / height);
}

}  // namespace vn
