#include "vantile/render/layout/labels.h"

#include <algorithm>

namespace vn {

namespace {

// A label includes the pixel on its right and on its bottom edge.
Size labelSize(const VnLabel& label, const Scale& scale) { return {scale.toPixelsX(label.width) + 1, scale.toPixelsY(label.height) + 1}; }

int topOfLabelRow(const VnLabel& label, long row, const Scale& scale) {
  return scale.toPixelsY((long(label.rowsSpacing) + label.height) * row);
}

}  // namespace

Rect labelRect(const VnLabel& label, long index, const Scale& scale) {
  const long column = label.topDown ? index / labelsDown(label) : index % labelsAcross(label);
  const long row = label.topDown ? index % labelsDown(label) : index / labelsAcross(label);
  const int left = scale.toPixelsX((long(label.columnsSpacing) + label.width) * column);
  const int top = topOfLabelRow(label, row, scale);
  const Size size = labelSize(label, scale);
  return {left, top, left + size.cx, top + size.cy};
}

int topOfLabelsAt(const VnLabel& label, int y, const Scale& scale) {
  const long rowCount = std::min(labelsDown(label), maxLabelSheetValue);
  long row = 0;
  while (row + 1 < rowCount && topOfLabelRow(label, row + 1, scale) <= y) row++;
  return topOfLabelRow(label, row, scale);
}

int labelSheetWidth(const VnLabel& label, const Scale& scale) {
  const long columns = std::min(labelsAcross(label), maxLabelSheetValue);
  return scale.toPixelsX((long(label.columnsSpacing) + label.width) * (columns - 1) + label.width) + 1;
}

std::optional<Rect> cutToLabel(const VnObject& object, const Rect& rect, const VnLabel& label, const Scale& scale) {
  const Size size = labelSize(label, scale);
  if (size.cx <= 0 || size.cy <= 0) return std::nullopt;

  // The rectangle of a line contains both of its ends, and each end moves to the nearest point of the label.
  if (object.type == VnObjectType::line) {
    return Rect{std::clamp(rect.left, 0, size.cx - 1), std::clamp(rect.top, 0, size.cy - 1), std::clamp(rect.right, 1, size.cx),
                std::clamp(rect.bottom, 1, size.cy)};
  }

  // An object that begins before the label moves into it.
  Rect cut = rect.offsetRect(std::max(-rect.left, 0), std::max(-rect.top, 0));
  cut.right = std::min(cut.right, size.cx);
  cut.bottom = std::min(cut.bottom, size.cy);
  return cut.isRectEmpty() ? std::nullopt : std::optional(cut);
}

std::optional<int> continuousPaperLength(const VnInstance& vantile) {
  if (vantile.processing != labelStyle || vantile.label.sheet) return std::nullopt;

  constexpr int tenthsOfMillimetersPerInch = 254;
  const Scale tenths{.units = vantile.units, .deviceDpiY = tenthsOfMillimetersPerInch, .printing = true};
  const int length = tenths.toPixelsY(labelSheetHeight(vantile.label) + vantile.print.marginTop + vantile.print.marginBottom);
  if (length <= 0) return std::nullopt;
  return int(std::min<long>(length, maxLabelSheetValue));
}

}  // namespace vn
