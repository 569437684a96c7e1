#include "vantile/window/scrolling/invalidate.h"

#include <algorithm>

#include "vantile/ole/objectdocuments.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/windowviewport.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// Returns true if redraw is off. The whole window is then repainted when redraw is turned on again.
bool postponePainting(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (!viewport.isRedrawOn) viewport.pendingEffects |= Effects::paint;
  return !viewport.isRedrawOn;
}

}  // namespace

bool isRedrawOn(VnInstance& vantile) { return viewportOf(vantile).isRedrawOn; }

const Dependents& dependentsOf(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (!viewport.dependents || viewport.dependentsVersion != definitionVersion(vantile)) {
    viewport.dependents.emplace(vantile);
    viewport.dependentsVersion = definitionVersion(vantile);
  }
  return *viewport.dependents;
}

void keepDependents(VnInstance& vantile, const std::function<void()>& reportChange) {
  WindowViewport& viewport = viewportOf(vantile);
  const bool isCurrent = viewport.dependentsVersion == definitionVersion(vantile);
  reportChange();
  if (isCurrent) viewport.dependentsVersion = definitionVersion(vantile);
}

void invalidateRow(VnInstance& vantile, long row) {
  if (postponePainting(vantile)) return;
  if (isInPreview(vantile)) return windowOf(vantile).invalidateRect();

  // The borders of the row's objects reach into the row above.
  if (const std::optional<Rect> rect = rowRect(vantile, row)) windowOf(vantile).invalidateRect(rect->inflateRect(0, 1));
}

void invalidateObjects(VnInstance& vantile, Dependents::List objects, std::optional<long> changedRow) {
  for (const Dependents::Entry& entry : objects) {
    discardGraph(vantile, entry.object);
    if (const auto* const ole = cast<VnOle>(entry.object)) resendRows(*ole);
  }
  if (objects.empty() || postponePainting(vantile)) return;

  // Where repeated values are suppressed, a row also decides what the next row displays.
  const auto readsOnlyItsOwnRow = [&](const Dependents::Entry& entry) {
    return entry.object && entry.object->band == &vantile.detail && !entry.readsOtherRows;
  };
  if (changedRow && vantile.sparseNames.empty() && std::ranges::all_of(objects, readsOnlyItsOwnRow)) {
    invalidateRow(vantile, *changedRow);
  } else {
    windowOf(vantile).invalidateRect();
  }
}

}  // namespace vn
