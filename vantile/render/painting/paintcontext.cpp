#include "vantile/render/painting/paintcontext.h"

#include "vantile/rows/owner.h"
#include "vantile/rows/query/querystyle.h"

namespace vn {

bool isOnPaper(const PaintContext& context) { return context.target.scale.printing; }

const VnEditStyle& editStyleOf(const PaintContext& context, const VnColumnObject& column) {
  return editStyleOn(context.vantile, column, context.evaluation.row());
}

bool isSelected(const PaintContext& context, long row) {
  const View& view = context.view;
  return context.target.mode == Target::screen && row >= 0 && row < view.rowCount() && view.isSelected(row);
}

// The application may already have had the window painted, so it is not enough that this paint goes on with the new rows.
void paintAgainIfRowsChanged(PaintContext& context, long rowsVersion) {
  if (context.view.version() == rowsVersion) return;
  context.evaluation.moveTo(context.evaluation.row());
  if (const Window window = windowOf(context.vantile); window.isWindow()) window.invalidateRect();
}

}  // namespace vn
