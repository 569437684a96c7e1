// Says where the shapes, pictures, buttons and graphs of a grid stand on a target. They have no column of their own, and follow the columns
// that they cover, wherever a zoom or the edges of the sheets have moved these.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "vantile/record/objects.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/target.h"

namespace vn {

class CoveredColumns {
 public:
  // `columns` are those of gridColumnsOf for the same target.
  CoveredColumns(std::span<const GridColumn> columns, const Target& target);

  // Returns the places of an object to which the definition gives the place `defined`. On paper a shape has one on each sheet that shows
  // some of its columns. Anything else has only one, and keeps its width. The result is empty if the object does not follow any columns.
  std::vector<Span> placesOf(const VnObject& object, Span defined) const;

 private:
  struct Column {
    Span defined;
    Span placed;

    int toPlaced(int x) const;
  };

  // The first and the last column below a shape.
  struct Range {
    std::size_t first;
    std::size_t last;
  };

  Range columnsUnder(Span shape) const;
  std::size_t columnOf(Span object) const;
  Span onSheetsOf(Range columns, Span shape) const;
  std::vector<Span> placesOfShape(Span defined) const;
  int sheetAt(int x) const { return sheetWidth_ > 0 ? (start_ + x) / sheetWidth_ : 0; }

  // The columns that take up space, from left to right.
  std::vector<Column> columns_;

  const int start_;
  const int sheetWidth_;

  // A shape that reaches no further than this into a column does not cover it.
  const int overlapOfNeighbours_;
};

}  // namespace vn
