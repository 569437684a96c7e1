#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnPen> penProperties[] = {
    {"pen.style", &VnPen::style},
    {"pen.width", &VnPen::width},
    {"pen.color", &VnPen::color},
};
constexpr PropertyOf<VnBrush> brushProperties[] = {
    {"brush.hatch", &VnBrush::hatch},
    {"brush.color", &VnBrush::color},
};
constexpr PropertyOf<VnShape> shapeProperties[] = {
    {commonProperties},
    {penProperties, part<&VnShape::pen>},
    {brushProperties, part<&VnShape::brush>},
    {backgroundProperties, part<&VnShape::background>},
    {placeProperties, required},
};
constexpr PropertyOf<VnRoundRectangle> roundRectangleProperties[] = {
    {shapeProperties},
    {"ellipseheight", &VnRoundRectangle::ellipseHeight},
    {"ellipsewidth", &VnRoundRectangle::ellipseWidth},
};
constexpr PropertyOf<VnLine> lineProperties[] = {
    {commonProperties},
    {backgroundProperties, part<&VnLine::background>},
    {penProperties, part<&VnLine::pen>},
    {"x1", &VnLine::x1, required | layout},
    {"y1", &VnLine::y1, required | layout},
    {"x2", &VnLine::x2, required | layout},
    {"y2", &VnLine::y2, required | layout},
};

PropertyList rectangleRows() { return shapeProperties; }
PropertyList ellipseRows() { return shapeProperties; }
PropertyList roundRectangleRows() { return roundRectangleProperties; }
PropertyList lineRows() { return lineProperties; }

}  // namespace vn
