#include "vantile/window/messages/listeners.h"

#include <limits>
#include <memory>

#include "vantile/children/lists.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/typingwindow.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/embedded/childwindow.h"
#include "vantile/window/embedded/nestedwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/viewport/selectedcells.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// The lists of drop-down columns are also retrieved for query mode, and when the first row is inserted.
bool needsLookups(VnInstance& vantile, const RowsChange& change) {
  if (change.kind == RowsChange::replaced) return viewOf(vantile).criteria != nullptr;
  return change.kind == RowsChange::inserted && viewOf(vantile).rowCount() == 1;
}

// The rows of a nested report also belong to a view of the parent.
void updateParent(VnInstance& vantile) {
  if (updateParentOf(vantile)) onNestedRowsChanged(vantile);
}

// The viewport comes first because the editor may notify the owner, who then finds the right rows in view.
void onRowsChanged(VnInstance& vantile, const RowsChange& change) {
  limitSelectedCellsToRows(vantile);
  updateViewportForRows(vantile, change);
  if (needsLookups(vantile, change)) prepareLookups(vantile);

  // A retrieve includes the nested reports even while redraw is off.
  if (retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch()) updateNestedReports(vantile);
  updateEditorForRows(vantile, change);

  if (change.kind == RowsChange::itemChanged && !layoutDependsOnItems(vantile) && !isInPreview(vantile)) {
    invalidateObjects(vantile, dependentsOf(vantile).ofColumn(change.column), change.row);
  } else {
    refreshWithoutParent(vantile, Effects::layout);
  }
  updateParent(vantile);
}

// Every call enters the window separately. If the owner destroys this window, other windows that share the rows are still notified.
class WindowRowsListener : public RowsListener, public TypingWindow {
 public:
  explicit WindowRowsListener(Window window) : window_(window) {}

  void retrieveStarting() override {
    enterVantile(window_, [](VnInstance& vantile) { prepareLookups(vantile); });
  }

  // A window shows the first rows of a retrieve early. Whoever is typing when all have come stays in the cell if its row is still there.
  void rowsReplaced() override {
    enterVantile(window_, [](VnInstance& vantile) {
      const bool isRetrieving = retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch();
      const bool staysInCell = isRetrieving && hasTypedText(vantile) && currentRow(vantile) != noRow;
      const TrackedRow row = currentCellState(vantile).row;
      onRowsChanged(vantile, {staysInCell ? RowsChange::moved : RowsChange::replaced});
      if (currentCellState(vantile).row == row) scrollCurrentRowIntoView(vantile);
    });
  }

  void rowsAppended() override { forward({RowsChange::appended}); }
  void rowsMoved(const RowMapping&) override { forward({RowsChange::moved}); }
  void rowInserted(long row) override { forward({RowsChange::inserted, row}); }
  void rowRemoved(long row) override { forward({RowsChange::removed, row}); }
  void cellChanged(long row, int column) override { forward({RowsChange::itemChanged, row, column}); }

  // Expressions can ask whether a row is new or modified.
  void changesAccepted() override {
    enterVantile(window_, [](VnInstance& vantile) { refreshWithoutParent(vantile, Effects::layout); });
  }

  bool acceptText() override { return accept(vn::acceptText); }
  bool acceptTypedText() override { return accept(vn::acceptTypedText); }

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

class WindowRefreshListener : public RefreshListener {
 public:
  explicit WindowRefreshListener(VnInstance& vantile) : vantile_(vantile) {}

  Effects refreshStarting() override { return updateNestedReports(vantile_) ? Effects::layout : Effects::none; }
  void rowsPlaced() override { placeEditWindow(vantile_); }
  void refreshEnded() override { updateParent(vantile_); }

 private:
  VnInstance& vantile_;
};

}  // namespace

void listenToChanges(VnInstance& vantile) {
  // The view holds only a weak reference to its listener.
  const auto rowsListener = std::make_shared<WindowRowsListener>(windowOf(vantile));
  vantile.state.set<WindowRowsListener>(rowsListener);
  viewOf(vantile).setListener(rowsListener);

  vantile.state.set<RefreshListener>(std::make_shared<WindowRefreshListener>(vantile));
}

}  // namespace vn
