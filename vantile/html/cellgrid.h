#pragma once
// Turns the free layout of a band into the cells of a table. The edges of the objects become the borders between the table's columns and
// rows, and each object spans the cells between its own edges. A text file gets a coarser grid, in which every object has a single cell.

#include <span>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/record/objects.h"

namespace vn::html {

using platform::Rect;

struct PlacedObject {
  const VnObject* object = nullptr;

  // Which row of a line the object displays, counted from 0. It is always 0 unless several rows are side by side.
  int rowInLine = 0;

  // Where the label begins that the object belongs to. Other styles than that of label sheets have no labels.
  platform::Point labelCorner{};

  // The place in the band, in units of the grid. No edge is negative, and neither the width nor the height is 0.
  Rect rect{};

  // The same place in much smaller units. It tells whether two objects in one cell overlap, or are only too close for the grid.
  Rect preciseRect{};

  // An object that is never visible gives way to those that are.
  bool isHidden = false;

  // The columns of the table that the object spans. There are none if a text file leaves it out.
  int firstColumn = 0;
  int endColumn = 0;
};

// The objects of a band, in the order in which the band paints them.
using PlacedObjects = std::vector<PlacedObject>;

bool contains(const Rect& outer, const Rect& inner);

// Moves overlapping objects apart, to the right or downwards. An object inside another one stays where it is.
void moveApart(PlacedObjects& objects);

// Divides a table into columns so that every left and right edge is a border, and sets the columns of each object. Column n reaches from
// the nth to the next element of the result.
std::vector<int> makeTableColumns(std::span<PlacedObjects> bands);

// Gives each object the single column of text that matches its position best. Those of the detail band decide where the columns are, but
// objects side by side never share one. Returns the number of columns.
int makeTextColumns(PlacedObjects& detail, std::span<PlacedObjects> otherBands);

struct GridCell {
  // The object whose upper left corner is in this cell, or null.
  const PlacedObject* object = nullptr;

  int columns = 1;
  int rows = 1;

  // The cell belongs to an object that begins further left or above.
  bool isCovered = false;

  // The edges in units of the grid. The lines of a text file have none.
  int top = 0;
  int bottom = 0;
};

using CellGrid = std::vector<std::vector<GridCell>>;

// These return the rows of cells for a band. Where two objects share a cell, only the later one is in the result, unless it is hidden. The
// result refers to `objects`.
CellGrid tableRows(const PlacedObjects& objects, int columnCount);
CellGrid textLines(const PlacedObjects& objects, int columnCount);

}  // namespace vn::html
