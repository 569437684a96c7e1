// A column as wide as what it shows.
#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/props/props.h"
#include "vantile/render/appearance.h"
#include "vantile/render/celltext.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/screentarget.h"

using namespace platform;
using namespace vn;

namespace {

class Widest {  // of texts, in pixels
 public:
  Widest(VnInstance& vantile, const VnBand& band) : at_(vantile, viewOf(vantile)), looks_(vantile, band, screenTargetOf(vantile)) {}
  void add(const VnObject& object, long row, unsigned format) {
    at_.moveTo(row);
    const Appearance& look = looks_.of(object, at_);
    const std::string_view text = displayText(object, at_).text;
    const bool mayBeWider = long(text.size()) * look.font.getTextMetrics().maxCharWidth > width;
    if (mayBeWider) width = std::max(width, look.font.calcRect(text, 0, format).cx);
  }
  int width = 0;

 private:
  Evaluation at_;
  BandAppearances looks_;
};

bool isHeadingOf(const VnInstance& vantile, const VnObject& object, const VnColumnObject& column) {
  if (object.type != VnObjectType::text || object.band->kind != VnBand::header) return false;
  if (!column.name.empty() && object.name == column.name + "_t") return true;
  if (object.band != vantile.headers.back().get()) return false;  // it may go over several columns
  for (const GridColumn& each : gridColumnsOf(vantile, screenTargetOf(vantile)))
    if (each.object == &column) return std::ranges::find(each.members, &object) != each.members.end();
  return false;
}

int widthOfHeading(VnInstance& vantile, const VnColumnObject& column) {
  int width = 0;
  for (const auto& band : vantile.headers)
    for (const auto& object : band->objects) {
      if (!isHeadingOf(vantile, *object, column)) continue;
      Widest heading(vantile, *band);
      heading.add(*object, 0, DT_LEFT);
      width = std::max(width, heading.width);
    }
  return width;
}

int widthOfItems(VnInstance& vantile, const VnColumnObject& column) {
  const Scale scale = screenTargetOf(vantile).scale;
  const bool hasMarks = std::holds_alternative<VnCheckBox>(column.style) || std::holds_alternative<VnRadioButtons>(column.style);
  if (column.bitmapName || hasMarks) return scale.toPixelsX(column.width.integer());  // whose size does not follow from a text
  Widest items(vantile, *column.band);
  const long count = viewOf(vantile).rowCount();
  for (long row = column.rowInDetail - 1; row < count; row += vantile.rowsPerDetail) items.add(column, row, DT_NOPREFIX);
  if (!std::holds_alternative<VnDropDownList>(column.style)) return items.width;
  const Rect place{0, 0, items.width + 100, scale.toPixelsY(column.height.integer())};
  return items.width + place.width() - dropDownRects(column, place, scale).field.width();
}

const VnColumnObject* shownColumn(const VnInstance& vantile, int number) {
  for (const VnColumnObject* column : vantile.columnObjects())
    if (column->column.value == number) return column;
  return nullptr;
}

}  // namespace

int vnFitColumn(VnWindow window, int column) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const VnColumnObject* const shown = shownColumn(vantile, column);
    if (!shown) return -2;
    const int pixels = std::max(widthOfHeading(vantile, *shown), widthOfItems(vantile, *shown));
    const Scale scale = screenTargetOf(vantile).scale;
    int width = scale.toUnitsX(pixels);
    while (scale.toPixelsX(width) < pixels) width++;
    modify(vantile, "#" + std::to_string(column) + ".width=" + std::to_string(width));
    return width;
  }));
}
