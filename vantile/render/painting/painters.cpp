#include "vantile/render/painting/painters.h"

namespace vn {

Painter painterOf(VnObjectType type) {
  switch (type) {
    case VnObjectType::bitmap:
      return paintBitmap;
    case VnObjectType::column:
      return paintColumn;
    case VnObjectType::compute:
      return paintCompute;
    case VnObjectType::ellipse:
      return paintEllipse;
    case VnObjectType::line:
      return paintLine;
    case VnObjectType::rectangle:
      return paintRectangle;
    case VnObjectType::roundRectangle:
      return paintRoundRectangle;
    case VnObjectType::text:
      return paintText;
    case VnObjectType::button:
      return paintButton;
    case VnObjectType::groupBox:
      return paintGroupBox;
    case VnObjectType::graph:
      return paintGraph;
    case VnObjectType::report:
      return paintReport;
    case VnObjectType::tableBlob:
      return paintTableBlob;
    case VnObjectType::ole:
      return paintOle;
    default:
      return nullptr;
  }
}

}  // namespace vn
