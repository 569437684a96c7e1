// vnFitColumn, which makes a column as wide as its heading and its longest value.
#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "hostapi/fittingtext.h"
#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/props/props.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/viewport/screentarget.h"

using namespace vn;

namespace {

// Finds the widest of the texts that objects of one band display.
class TextWidthMeter {
 public:
  TextWidthMeter(VnInstance& vantile, const VnBand& band, const Target& target)
      : evaluation_(vantile, viewOf(vantile)), appearances_(vantile, band, target) {}

  // `format` holds the DT_ flags with which the text is drawn.
  void measure(const VnObject& object, long row, unsigned format) {
    evaluation_.moveTo(row);
    const Appearance& appearance = appearances_.of(object, evaluation_);
    const std::string_view text = displayText(object, evaluation_).text;

    if (!vm::surelyFits(text, appearance.font, maxPixels_)) maxPixels_ = std::max(maxPixels_, appearance.font.calcRect(text, 0, format).cx);
  }

  int maxPixels() const { return maxPixels_; }

 private:
  Evaluation evaluation_;
  BandAppearances appearances_;
  int maxPixels_ = 0;
};

// A heading is a text in a header band that is named after the column, with "_t" appended, or that lies in the same grid column.
bool isHeadingOf(const VnInstance& vantile, const VnObject& object, const VnColumnObject& column) {
  if (object.type != VnObjectType::text) return false;
  if (!column.name.empty() && object.name == column.name + "_t") return true;

  // A text in one of the upper header bands may span several grid columns.
  if (object.band != vantile.headers.back().get()) return false;
  for (const GridColumn& gridColumn : gridColumnsOf(vantile, screenTargetOf(vantile)))
    if (gridColumn.object == &column) return std::ranges::count(gridColumn.members, &object) > 0;
  return false;
}

int headingPixels(VnInstance& vantile, const VnColumnObject& column, const Target& target) {
  int pixels = 0;
  for (const auto& band : vantile.headers) {
    TextWidthMeter meter(vantile, *band, target);
    for (const auto& object : band->objects)
      if (isHeadingOf(vantile, *object, column)) meter.measure(*object, 0, platform::DT_LEFT);
    pixels = std::max(pixels, meter.maxPixels());
  }
  return pixels;
}

// Returns how much of a drop-down list's width goes to its arrow button and border.
int dropDownOverheadPixels(const VnColumnObject& column, const Scale& scale) {
  constexpr int ampleWidth = 1000;
  const Rect bounds{0, 0, ampleWidth, scale.toPixelsY(column.height.integer())};
  return ampleWidth - dropDownRects(column, column.style, bounds, scale).field.width();
}

int itemPixels(VnInstance& vantile, const VnColumnObject& column, const Target& target) {
  // The size of pictures, check boxes and radio buttons does not follow from a text, so they keep their width.
  const Scale& scale = target.scale;
  if (column.bitmapName || std::holds_alternative<VnCheckBox>(column.style) || std::holds_alternative<VnRadioButtons>(column.style))
    return scale.toPixelsX(column.width.integer());

  TextWidthMeter meter(vantile, *column.band, target);
  const long rowCount = viewOf(vantile).rowCount();
  for (long row = column.rowInDetail - 1; row < rowCount; row += vantile.rowsPerDetail) meter.measure(column, row, platform::DT_NOPREFIX);

  const bool isDropDown = dropDownOptionsOf(column.style).isDropDown;
  return meter.maxPixels() + (isDropDown ? dropDownOverheadPixels(column, scale) : 0);
}

// Returns the width in report units that shows the heading and every item whole.
int fittingWidth(VnInstance& vantile, const VnColumnObject& column, const Target& target) {
  // No object is wider than maxPixels, however long its text is.
  const int pixels = std::min(std::max(headingPixels(vantile, column, target), itemPixels(vantile, column, target)), Scale::maxPixels);

  // Converting to units may round down, which would clip the last character.
  int width = target.scale.toUnitsX(pixels);
  while (target.scale.toPixelsX(width) < pixels) width++;
  return width;
}

const VnColumnObject* objectDisplaying(const VnInstance& vantile, int column) {
  for (const VnColumnObject* object : vantile.columnObjects())
    if (object->column.value == column) return object;
  return nullptr;
}

}  // namespace

int vnFitColumn(VnWindow window, int column) {
  return withVantile(window, [&](VnInstance& vantile) -> int {
    const VnColumnObject* const object = objectDisplaying(vantile, column);
    if (!object) return VNE_BADCOLUMN;

    // On the screen, each character is a whole number of pixels wide, so a text can be narrower there than on paper.
    int width = fittingWidth(vantile, *object, screenTargetOf(vantile));
    if (const std::optional<Printer> printer = printerOf(vantile))
      width = std::max(width, fittingWidth(vantile, *object, paperTarget(vantile, printer->deviceFor(paperSettings(vantile)))));

    modify(vantile, "#" + std::to_string(column) + ".width=" + std::to_string(width));
    return width;
  });
}
