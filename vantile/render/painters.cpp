#include "vantile/render/painters.h"

#include "vantile/render/painters/common.h"
#include "vantile/rows/owner.h"

namespace vn {

// The application may already have had the window painted, so it is not enough that this paint goes on with the new rows.
void paintAgainIfRowsChanged(PaintContext& context, long rowsVersion) {
  if (context.view.version() == rowsVersion) return;
  context.evaluation.moveTo(context.evaluation.row());
  if (const Window window = windowOf(context.vantile); window.isWindow()) window.invalidateRect();
}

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
