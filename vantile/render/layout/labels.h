#pragma once
// The label style prints each row on one label. The detail band describes a single label. It is made as high as `label.rows` labels below
// each other, so that one line of the layout holds a block of labels, and its objects are painted once for each row of that line.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/labelsettings.h"
#include "vantile/record/objects.h"
#include "vantile/record/units.h"

namespace vn {

inline bool isLabelBand(const VnInstance& vantile, const VnBand& band) {
  return vantile.processing == labelStyle && &band == &vantile.detail;
}

// The rectangle of the label with this index, from 0, in pixels relative to the detail band.
Rect labelRect(const VnLabel& label, long index, const Scale& scale);

// Returns the top of the lowest row of labels that begins at or above `y`. Both are in pixels relative to the detail band.
int topOfLabelsAt(const VnLabel& label, int y, const Scale& scale);

// The width in pixels from the left edge of the first label to the right edge of the last in a row of labels.
int labelSheetWidth(const VnLabel& label, const Scale& scale);

// Cuts the rectangle of an object, which is relative to its label, to that label. Returns nullopt if nothing is left to paint.
std::optional<Rect> cutToLabel(const VnObject& object, const Rect& rect, const VnLabel& label, const Scale& scale);

// The length of paper in tenths of a millimeter that one sheet of labels takes with its margins, or nullopt unless the labels are on
// continuous paper.
std::optional<int> continuousPaperLength(const VnInstance& vantile);

}  // namespace vn
