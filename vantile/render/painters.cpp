#include "vantile/render/painters.h"

#include "vantile/render/painters/common.h"

namespace vn {

const Painter painters[] = {
    paintBitmap,          // bitmap
    paintColumn,          // column
    paintCompute,         // compute
    paintEllipse,         // ellipse
    paintLine,            // line
    paintRectangle,       // rectangle
    paintRoundRectangle,  // round rectangle
    paintText,            // text
    nullptr,              // blob of a table
    nullptr,              // graph
    nullptr,              // crosstab: its rows are shown
    nullptr,              // report
    nullptr,              // OLE object
    paintButton,          // button
    paintGroupBox,        // group box
};

}  // namespace vn
