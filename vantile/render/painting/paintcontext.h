#pragma once
// A PaintContext holds everything that the painters need during one pass of painting.

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/render/target.h"
#include "vantile/render/texts/cellselection.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Identifies one occurrence of an object by the row whose values it displays.
struct ObjectOnRow {
  const VnObject* object = nullptr;
  long row = -1;

  bool operator==(const ObjectOnRow&) const = default;
};

struct PaintContext {
  Dc& dc;
  VnInstance& vantile;
  View& view;
  const Target& target;

  // When a painter is called, this is positioned on the row to paint.
  Evaluation& evaluation;

  // The strip of a wide page that is being painted.
  int strip = 0;

  // The position on the device where the nested report ends, or the first of those around it.
  int reportRight = Scale::maxPixels;

  // The part of the device that has to be painted.
  Region dirtyRegion;

  ObjectOnRow focusedCell{};

  // The button on which the user has pressed the mouse. It looks pushed in only while the pointer is still over it.
  ObjectOnRow pressedButton{};
  bool isButtonDown = false;

  // Only a window has selected cells.
  const CellSelection* selectedCells = nullptr;

  // The visible part of the band being painted, and the position of the device's origin on the pages. They say where nested reports and
  // long texts are divided.
  Rect bandArea{};
  PagePosition deviceOrigin{};

  // The position on the device where the text of the object ends at the latest.
  int endOfText = Scale::maxPixels;
};

bool isOnPaper(const PaintContext& context);

// Returns the edit style that the column has on the row being painted. Query mode may replace the column's own.
const VnEditStyle& editStyleOf(const PaintContext& context, const VnColumnObject& column);

// Whether a row is painted as selected, which happens only on the screen. The row need not exist.
bool isSelected(const PaintContext& context, long row);

// Converts a position on the device to pixels from the left edge of a page that is divided into strips.
int positionOnPage(const PaintContext& context, int deviceX);

// Whether the strip being painted shows anything of what lies between two positions on the device. What the strip before has shown to its
// end does not appear again, although the strips can overlap.
bool isOnStrip(const PaintContext& context, int left, int right);

// Call this after foreign code has run, with the version that the rows had before. If they have changed, the rest of this paint is out of
// date, and the window is invalidated.
void paintAgainIfRowsChanged(PaintContext& context, long rowsVersion);

}  // namespace vn
