#pragma once
// The lines between the cells of a grid.

#include <vector>

#include "vantile/render/gridcolumns.h"
#include "vantile/render/pagegeometry.h"
#include "vantile/render/painters.h"

namespace vn {

bool showsGridLines(const VnInstance& vantile, const Target& target);

class GridLines {
 public:
  GridLines(PaintContext& painting, const PageGeometry& scene);
  void addBand(const VnBand& band, int top, int bottom, long row);  // each strip that stands among the rows, from top to bottom
  void draw();

 private:
  struct Strip {
    const VnBand* band;
    int top, bottom;
    long row;
  };
  int lineXOf(const GridColumn& column) const { return column.left + column.width + gap_ / 2 - 1; }  // where its line stands
  void drawLine(const Rect& line, const Rect& inside);
  void drawBelow(const Strip& strip);
  void drawBetweenRows(const Strip& strip, long next);
  void drawVerticalLines(int top, int bottom, const Rect& inside);

  PaintContext& context_;
  const PageGeometry& geometry_;
  std::vector<GridColumn> columns_;  // those that are shown; none: there are no lines
  std::vector<Strip> strips_;
  int gap_ = 0, left_ = 0, right_ = 0;
  Color color_ = 0;
};

}  // namespace vn
