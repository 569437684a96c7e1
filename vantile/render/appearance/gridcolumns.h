#pragma once
// Says where the columns of a grid are on a target. The definition holds only their positions on the unzoomed screen (see
// record/gridtable.h). With a zoom the gaps keep their width, and on paper a column moves to the next sheet rather than being cut.

#include <span>
#include <vector>

#include "vantile/record/gridtable.h"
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

  // The objects of all bands that belong to the column, including `object`. The span is valid until the definition changes.
  std::span<const VnObject* const> members = {};

  int right() const { return left + width; }

  // A column that is not hidden takes up no space either if the user has closed it by dragging its border.
  bool takesUpSpace() const { return !isHidden && width > 0; }
};

// Returns the columns in the order of the GridTable. The result is empty if the Vantile is not a grid.
std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target);

// Whether a column has an expression for its width.
bool hasComputedGridWidths(const VnInstance& vantile);

// Evaluates the expressions that the columns have for their widths, for the first row. If a width has changed, places the columns again and
// returns true.
bool evaluateGridWidths(VnInstance& vantile);

// The width in pixels of the gap between two columns, in which the grid line is drawn.
int gapBetweenColumns(const Scale& scale);

// Whether the Vantile is a grid whose "grid.lines" property gives it lines on the target. Only then can the user drag its columns.
bool showsGridLines(const VnInstance& vantile, const Target& target);

}  // namespace vn
