#pragma once
// Draws a Vantile: its bands, and in them the rows that a layout has placed.

#include "platform/draw/geometry.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/pagegeometry.h"
#include "vantile/render/painters.h"

namespace vn {

void paintBands(PaintContext& painting, const Layout& layout, const Viewport& sight);  // only what is due; nothing else is evaluated

}  // namespace vn
