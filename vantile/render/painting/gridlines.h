#pragma once
// Paints the lines between the cells of a grid.

#include <span>

#include "vantile/render/layout/pagegeometry.h"
#include "vantile/render/painting/paintcontext.h"

namespace vn {

// Paints the lines of the header bands and of `rowBands`, which is the result of geometry.rowBands().
// Nothing is painted if the Vantile is not a grid or its "grid.lines" property turns the lines off for the target.
void paintGridLines(PaintContext& context, const PageGeometry& geometry, std::span<const PlacedBand> rowBands);

}  // namespace vn
