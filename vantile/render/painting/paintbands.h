#pragma once
// The entry point for painting a Vantile on any device: it walks the visible bands and calls the painter of each object.

#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/pagegeometry.h"
#include "vantile/render/painting/paintcontext.h"

namespace vn {

// Paints the part of `layout` that `viewport` selects. Objects outside the context's dirty region are neither painted nor evaluated.
// The background color of the Vantile itself is left to the caller.
void paintBands(PaintContext& context, const Layout& layout, const Viewport& viewport);

}  // namespace vn
