// Each type of object has a painter: a function that draws one object on one row. The painters themselves are in the folder painters/.
// A painter sets everything that it needs in the device context, and keeps no state between calls.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance.h"
#include "vantile/render/cellselection.h"
#include "vantile/render/layout.h"
#include "vantile/render/strips.h"
#include "vantile/render/target.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Identifies one occurrence of an object by the row whose values it displays.
struct ObjectOnRow {
  const VnObject* object = nullptr;
  long row = -1;

  bool operator==(const ObjectOnRow&) const = default;
};

// What an object of a band fills, so that nothing below it can be seen, or where it only has letters.
struct PaintedArea {
  Rect rect;
  bool isEllipse = false;
  bool hasOnlyLetters = false;

  // Whether it is a picture through which one can read what is below.
  bool isTransparent = false;

  // This is unknown for a picture.
  std::optional<Color> color{};

  // The field of a text that one of the edges has moved inwards. Other texts end before it.
  std::optional<Span> fieldOfMoved{};

  // Whether it is painted after the object that asks for it.
  bool isAbove = false;
};

using PaintedAreaSearch = std::function<std::vector<PaintedArea>(const Rect& place, int strip)>;

// Everything that one pass of painting works with.
struct PaintContext {
  Dc& dc;
  VnInstance& vantile;
  View& view;
  const Target& target;

  // When a painter is called, this is positioned on the row to paint.
  Evaluation& evaluation;

  // The part of the device that has to be painted.
  Region dirtyRegion;

  ObjectOnRow focusedCell{};

  // The button on which the user has pressed the mouse. It looks pushed in only while the pointer is still over it.
  ObjectOnRow pressedButton{};
  bool isButtonDown = false;

  // Only a window has selected cells.
  const CellSelection* selectedCells = nullptr;

  // If one of these is set, nothing is painted. The first becomes true if there is a word or a picture to paint. The second receives what
  // the objects would paint in the dirty region, from the lowest to the highest.
  bool* hasContent = nullptr;
  std::vector<PaintedArea>* foundAreas = nullptr;

  bool isPainting() const { return !hasContent && !foundAreas; }

  // The strip of the page on which the object being painted is displayed.
  VisibleStrip strip{};

  // The visible part of the band being painted, and where the band ends, be it visible or not. A label is a band of its own.
  Rect bandArea{};
  int bandBottom = 0;

  // The edges that cut whatever a band draws further left or right: those of the sheet, of the label, or of the nested report on it. They
  // do not depend on the part of the device that has to be painted.
  Span sides{-Scale::maxPixels, Scale::maxPixels};

  // Where the next newspaper column begins, which repeats most objects of this one.
  int nextNewspaperColumn = Scale::maxPixels;

  // Returns what other objects paint near a rectangle, from the lowest to the highest. `strip` is the index of the page's strip that is
  // asked for, as if it were the one on the device. This moves the evaluation, which discards the texts stored there.
  PaintedAreaSearch paintedAreas{};

  // The position of the device's origin on the pages, which nested reports need.
  PagePosition deviceOrigin{};
};

// `rect` is the object's final rectangle in device coordinates.
using PainterFunction = void(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect);
using Painter = PainterFunction*;

// Call this after foreign code has run, with the version that the rows had before. If they have changed, the rest of this paint is out of
// date, and the window is invalidated.
void paintAgainIfRowsChanged(PaintContext& context, long rowsVersion);

// Returns null for the types that are not painted.
Painter painterOf(VnObjectType type);

}  // namespace vn
