#include "vantile/render/painting/paintcontext.h"

#include <cstddef>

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

int positionOnPage(const PaintContext& context, int deviceX) {
  return deviceX - context.target.margins.left + context.target.stripLefts[std::size_t(context.strip)];
}

bool isOnStrip(const PaintContext& context, int left, int right) {
  const Target& target = context.target;
  if (target.stripLefts.size() <= 1) return true;

  const int first = target.stripAt(positionOnPage(context, left));
  if (first >= context.strip) return first == context.strip;

  const int endOfPreviousStrip = target.stripLefts[std::size_t(context.strip - 1)] + target.stripWidth;
  return positionOnPage(context, right) > endOfPreviousStrip + Target::roundingError;
}

// The application may already have had the window painted, so it is not enough that this paint goes on with the new rows.
void paintAgainIfRowsChanged(PaintContext& context, long rowsVersion) {
  if (context.view.version() == rowsVersion) return;
  context.evaluation.moveTo(context.evaluation.row());
  if (const Window window = windowOf(context.vantile); window.isWindow()) window.invalidateRect();
}

}  // namespace vn
