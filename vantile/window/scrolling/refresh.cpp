#include "vantile/window/scrolling/refresh.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <utility>

#include "include/kqvne80.h"
#include "vantile/children/child.h"
#include "vantile/children/lists.h"
#include "vantile/crosstab/expand.h"
#include "vantile/ole/objectdocuments.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/typingwindow.h"
#include "vantile/window/childwindow.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/editing/selectedcells.h"
#include "vantile/window/editing/taborder.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/nestedwindow.h"
#include "vantile/window/preview/paging.h"
#include "vantile/window/preview/preview.h"
#include "vantile/window/rowschange.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/scrolling/scrollbars.h"
#include "vantile/window/scrolling/windowviewport.h"

namespace vn {

namespace {

// The effects that can change the scroll ranges.
constexpr Effects rangeEffects = Effects::layout | Effects::bands | Effects::names | Effects::device;

// The scroll bars need not settle, for example if the owner changes the definition whenever a bar resizes the window.
constexpr int maxRangeUpdates = 8;

void updateScrollRanges(VnInstance& vantile) {
  if (windowStyleOf(vantile) & VNS_RIGHTTOLEFT) {
    for (const PaneSide side : {PaneSide::left, PaneSide::right})
      viewportOf(vantile).position.xOf(side) = maxHorizontalScroll(vantile, side);
  }
  updateScrollBars(vantile);
}

// The parent of a drop-down list may look up any row, and that of a nested report displays them all.
bool needsAllRows(const VnInstance& vantile) { return childLinkOf(vantile) || displayNeedsAllRows(vantile); }

// The rows must go on below the window, or there would be no scroll bar with which to reach the others. The owner may have added a total
// or another window that needs all rows. The loop also ends if the new rows take up no space, because the window would then never be full.
void fetchRowsToFillWindow(VnInstance& vantile) {
  if (isInPreview(vantile)) return fetchRowsToFillSheet(vantile);

  long previousHeight = -1;
  while (hasRemainingRows(vantile)) {
    // A page is higher than the window if a row is.
    const auto layout = screenLayout(vantile);
    const long height = layout->height();
    const long pageHeight = std::max<long>(layout->pageHeight(), screenTargetOf(vantile).page.cy);
    const bool isFull = height - scrollPositionOf(vantile).y > pageHeight && !needsAllRows(vantile);
    if (isFull || height == previousHeight || !fetchMoreRows(vantile)) return;
    previousHeight = height;
  }
}

void updateGridWidths(VnInstance& vantile) {
  if (!evaluateGridWidths(vantile)) return;

  if (vantile.processing == crosstabStyle) crosstab::fitHeadingsToColumns(vantile);
  markDefinitionChanged(vantile);
}

// Reports the scrolling that was a side effect of new rows or a new zoom.
void notifyPostponedScrolling(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (std::exchange(viewport.mustNotifyHorizontalScroll, false)) {
    notifyHorizontalScroll(vantile, scrollPositionOf(vantile).x, PaneSide::left);
  }
  if (std::exchange(viewport.mustNotifyVerticalScroll, false)) notifyVerticalScroll(vantile, scrollPositionOf(vantile).y);
}

void addEffectsAndApply(VnInstance& vantile, Effects effects) {
  WindowViewport& viewport = viewportOf(vantile);
  if (viewport.isRedrawOn && updateNestedReports(vantile)) effects |= Effects::layout;
  viewport.pendingEffects |= effects | Effects::paint;
  if (!viewport.isRedrawOn || viewport.isRefreshing) return;

  // A scroll bar that appears resizes the window, which leads here again. The loop takes over the effects of such nested calls.
  viewport.isRefreshing = true;
  for (int round = 0; round < maxRangeUpdates; round++) {
    const Effects effects = std::exchange(viewport.pendingEffects, Effects::none);
    if (!hasAny(effects, rangeEffects)) break;
    if (hasAny(effects, Effects::layout)) updateGridWidths(vantile);
    if (round == 0) hideUnneededScrollBars(vantile);
    updateScrollRanges(vantile);
  }
  viewport.isRefreshing = false;

  windowOf(vantile).invalidateRect();
  fetchRowsToFillWindow(vantile);
  placeEditWindow(vantile);
  notifyPostponedScrolling(vantile);
}

// Returns true if redraw is off. The whole window is then repainted when redraw is turned on again.
bool postponePainting(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (!viewport.isRedrawOn) viewport.pendingEffects |= Effects::paint;
  return !viewport.isRedrawOn;
}

// The lists of drop-down columns are also retrieved for query mode, and when the first row is inserted.
bool needsLookups(VnInstance& vantile, const RowsChange& change) {
  if (change.kind == RowsChange::replaced) return viewOf(vantile).criteria != nullptr;
  return change.kind == RowsChange::inserted && viewOf(vantile).rowCount() == 1;
}

// The viewport comes first because the editor may notify the owner, who then finds the right rows in view.
void onRowsChanged(VnInstance& vantile, const RowsChange& change) {
  cutSelectedCellsToRows(vantile);
  updateViewportForRows(vantile, change);
  if (needsLookups(vantile, change)) prepareLookups(vantile);

  // A retrieve includes the nested reports even while redraw is off.
  if (retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch()) updateNestedReports(vantile);
  updateEditorForRows(vantile, change);

  if (change.kind == RowsChange::itemChanged && !layoutDependsOnItems(vantile) && !isInPreview(vantile)) {
    invalidateObjects(vantile, dependentsOf(vantile).ofColumn(change.column), change.row);
  } else {
    addEffectsAndApply(vantile, Effects::layout);
  }
  updateParentOf(vantile);
}

// Every call enters the window separately. If the owner destroys this window, other windows that share the rows are still notified.
class WindowRowsListener : public RowsListener, public TypingWindow {
 public:
  explicit WindowRowsListener(Window window) : window_(window) {}

  void retrieveStarting() override {
    enterVantile(window_, [](VnInstance& vantile) { prepareLookups(vantile); });
  }
  void rowsReplaced() override { forward({RowsChange::replaced}); }
  void rowsAppended() override { forward({RowsChange::appended}); }
  void rowsMoved(const RowMapping&) override { forward({RowsChange::moved}); }
  void rowInserted(long row) override { forward({RowsChange::inserted, row}); }
  void rowRemoved(long row) override { forward({RowsChange::removed, row}); }
  void cellChanged(long row, int column) override { forward({RowsChange::itemChanged, row, column}); }

  // Expressions can ask whether a row is new or modified.
  void changesAccepted() override {
    enterVantile(window_, [](VnInstance& vantile) { addEffectsAndApply(vantile, Effects::layout); });
  }

  bool acceptText() override { return accept(vn::acceptText); }
  bool acceptTypedText() { return accept(vn::acceptTypedText); }

  void discardTypedText(long row, int column, Window otherWindow) override {
    if (window_ == otherWindow) return;
    enterVantile(window_, [&](VnInstance& vantile) { updateEditorForRows(vantile, {RowsChange::itemChanged, row, column}); });
  }

  bool awaitsFirstCell() const override {
    VnInstance* const vantile = instanceOf(window_);
    return vantile && hasFocus(*vantile) && currentRow(*vantile) == noRow && !tabStops(*vantile).empty();
  }

  long rowsThatFit() const override {
    VnInstance* const vantile = instanceOf(window_);
    if (!vantile) return 0;

    // Another Vantile may retrieve the rows and share them with this one.
    return needsAllRows(*vantile) ? std::numeric_limits<long>::max() : rowsToFillWindow(*vantile);
  }

 private:
  // A window that no longer exists has no text that could be rejected.
  bool accept(bool (*acceptIn)(VnInstance&)) const {
    return !instanceOf(window_) || enterVantile(window_, [&](VnInstance& vantile) { return acceptIn(vantile); }) > 0;
  }

  void forward(const RowsChange& change) const {
    enterVantile(window_, [&](VnInstance& vantile) { onRowsChanged(vantile, change); });
  }

  Window window_;
};

}  // namespace

void refresh(VnInstance& vantile, Effects effects) {
  if (LiveDocument* const document = liveDocumentOf(vantile)) {
    if (hasRemainingRows(vantile) && needsAllRows(vantile)) fetchRemainingRows(vantile);
    return document->definitionChanged();
  }

  addEffectsAndApply(vantile, effects);
  updateParentOf(vantile);
}

void setRedraw(VnInstance& vantile, bool on) {
  WindowViewport& viewport = viewportOf(vantile);
  viewport.isRedrawOn = on;
  if (on && viewport.pendingEffects != Effects::none) addEffectsAndApply(vantile, Effects::none);
}

bool isRedrawOn(VnInstance& vantile) { return viewportOf(vantile).isRedrawOn; }

void listenToRows(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  viewport.rowsListener = std::make_shared<WindowRowsListener>(windowOf(vantile));
  viewOf(vantile).setListener(viewport.rowsListener);
}

bool acceptTypedTextInAllWindows(VnInstance& vantile) {
  bool isAccepted = true;
  notifyDisplayListeners(vantile, [&](RowsListener& listener) {
    auto* const window = dynamic_cast<WindowRowsListener*>(&listener);
    isAccepted = isAccepted && (window ? window->acceptTypedText() : listener.acceptText());
  });
  return isAccepted;
}

void discardTypedTextInOtherWindows(VnInstance& vantile, long row, int column) {
  const Window window = windowOf(vantile);
  notifyDisplayListeners(vantile, [&](RowsListener& listener) {
    if (auto* const other = dynamic_cast<TypingWindow*>(&listener)) other->discardTypedText(row, column, window);
  });
}

const Dependents& dependentsOf(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (!viewport.dependents || viewport.dependentsVersion != definitionVersion(vantile)) {
    viewport.dependents.emplace(vantile);
    viewport.dependentsVersion = definitionVersion(vantile);
  }
  return *viewport.dependents;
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
