// A grid displays its columns side by side, whatever space the definition leaves between them. The objects of other bands, such as
// headings and totals, are assigned to the column they are closest to and move with it.
#pragma once

#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"

namespace vn {

struct GridColumn {
  // The column or computed field in the detail band.
  const VnObject* object;

  // The position in pixels of the target.
  int left = 0;
  int width = 0;

  // Hiding a column also hides all its members.
  bool isHidden = false;

  // The objects of all bands that belong to the column, including `object`.
  std::vector<const VnObject*> members = {};
};

// Whether the Vantile has the grid or the crosstab style.
bool isGrid(const VnInstance& vantile);

// Returns the columns from left to right, followed by the hidden ones. The result is empty if the Vantile is not a grid.
std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target);

// Whether a member of a column takes the column's position. Other members, such as lines and pictures, stay where they were defined.
bool movesWithGridColumn(const VnObject& object);

// The width in pixels of the gap between two columns, in which the grid line is drawn.
int gapBetweenColumns(const Scale& scale);

}  // namespace vn
