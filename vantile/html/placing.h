#pragma once
// Lists the objects that a band shows, with their places and rows. A detail band may show several rows side by side.

#include "vantile/expr/evaluation.h"
#include "vantile/html/cellgrid.h"
#include "vantile/record/instance.h"
#include "vantile/record/units.h"

namespace vn::html {

// Returns the objects in the order in which they are painted, measured in pixels of `scale`. The detail band of a label sheet has its
// objects once for each label.
PlacedObjects placeObjects(const VnInstance& vantile, const VnBand& band, const Scale& scale, Evaluation& evaluation);

// Whether objects of this type have a cell in a table. Lines and shapes do not, nor do graphs and other Vantiles.
bool hasCell(const VnObject& object);

// Whether the object is a rectangle with straight or round corners.
bool isRectangle(const VnObject& object);

// A band that is lower than two units has nothing to show.
constexpr int minimumBandHeight = 2;

}  // namespace vn::html
