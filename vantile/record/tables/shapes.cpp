// The properties of lines, rectangles and ellipses.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnPen> penRows[] = {
    {"pen.style", &VnPen::style},
    {"pen.width", &VnPen::width},
    {"pen.color", &VnPen::color, Effects::paint},
};

constexpr PropertyOf<VnBrush> brushRows[] = {
    {"brush.hatch", &VnBrush::hatch},
    {"brush.color", &VnBrush::color, Effects::paint},
};

constexpr PropertyOf<VnShape> shapeRows[] = {
    {commonRows},
    {penRows, subrecord<&VnShape::pen>},
    {brushRows, subrecord<&VnShape::brush>},
    {backgroundRows, subrecord<&VnShape::background>},
    {positionRows, required},
};

constexpr PropertyOf<VnRoundRectangle> roundRectangleRows[] = {
    {shapeRows},
    {"ellipseheight", &VnRoundRectangle::ellipseHeight},
    {"ellipsewidth", &VnRoundRectangle::ellipseWidth},
};

constexpr PropertyOf<VnLine> lineRows[] = {
    {commonRows},
    {backgroundRows, subrecord<&VnLine::background>},
    {penRows, subrecord<&VnLine::pen>},
    {"x1", &VnLine::x1, required, Effects::layout},
    {"y1", &VnLine::y1, required, Effects::layout},
    {"x2", &VnLine::x2, required, Effects::layout},
    {"y2", &VnLine::y2, required, Effects::layout},
};

PropertyList rowsOfShape() { return shapeRows; }
PropertyList rowsOfRoundRectangle() { return roundRectangleRows; }
PropertyList rowsOfLine() { return lineRows; }

}  // namespace vn::tables
