#include "vantile/window/scrolling/refresh.h"

#include "platform/window/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

namespace {

struct Refreshing {
  Effects waiting{};
  bool redraw = true, isRunning = false;
};

void step(VnInstance& vantile, Effects effects) {
  if (hasAny(effects, Effects::layout | Effects::bands | Effects::names | Effects::device)) updateScrollBars(vantile);
  windowOf(vantile).invalidateRect();
}

}  // namespace

// A new size, or a bar that comes and goes, calls again: the first call takes the new steps over.
void refresh(VnInstance& vantile, Effects effects) {
  Refreshing& state = vantile.state.get<Refreshing>();
  state.waiting |= effects | Effects::paint;
  if (!state.redraw || state.isRunning) return;
  state.isRunning = true;
  if (hasAny(state.waiting, Effects::bands)) hideUnneededScrollBars(vantile);
  while (state.waiting != Effects::none) step(vantile, std::exchange(state.waiting, {}));
  state.isRunning = false;
}

void setRedraw(VnInstance& vantile, bool on) {
  Refreshing& state = vantile.state.get<Refreshing>();
  state.redraw = on;
  if (on && state.waiting != Effects::none) refresh(vantile, {});
}

const Dependents& dependentsOf(VnInstance& vantile) {
  struct Kept {
    long version = -1;
    std::optional<Dependents> dependents;
  };
  Kept& kept = vantile.state.get<Kept>();
  if (std::exchange(kept.version, definitionVersion(vantile)) != definitionVersion(vantile)) kept.dependents.reset();
  if (!kept.dependents) kept.dependents.emplace(vantile);
  return *kept.dependents;
}

void invalidateObjects(VnInstance& vantile, Dependents::List objects, std::optional<long> row) {
  if (objects.empty()) return;
  const auto standsOnRow = [&](const Dependents::Entry& entry) { return entry.object->band == &vantile.detail && !entry.readsOtherRows; };
  const bool onlyThere = row && std::all_of(objects.begin(), objects.end(), standsOnRow);
  if (!onlyThere) return windowOf(vantile).invalidateRect();
  if (const auto place = rowRect(vantile, *row)) windowOf(vantile).invalidateRect(*place);
}

namespace {

class ShownRows : public RowsListener {  // each change enters the window: one that dies ends only itself
 public:
  explicit ShownRows(Window window) : window_(window) {}
  void rowsReplaced() override {
    enterVantile(window_, [](VnInstance& vantile) {
      updateEditorForRows(vantile, {RowsChange::replaced});
      refresh(vantile, Effects::layout);
      scrollTo(vantile, {});
    });
  }
  void rowsAppended() override {
    enterVantile(window_, [](VnInstance& vantile) {
      updateEditorForRows(vantile, {RowsChange::appended});
      refresh(vantile, Effects::layout);
    });
  }
  void rowsMoved(const RowMapping&) override {
    enterVantile(window_, [&](VnInstance& vantile) {
      updateEditorForRows(vantile, {RowsChange::moved});
      refresh(vantile, Effects::layout);
    });
  }
  void rowInserted(long row) override {
    enterVantile(window_, [&](VnInstance& vantile) {
      updateEditorForRows(vantile, {RowsChange::inserted, row});
      followTopRow(vantile, row, 1);
      refresh(vantile, Effects::layout);
    });
  }
  void rowRemoved(long row) override {
    enterVantile(window_, [&](VnInstance& vantile) {
      updateEditorForRows(vantile, {RowsChange::removed, row});
      followTopRow(vantile, row, -1);
      refresh(vantile, Effects::layout);
    });
  }
  void cellChanged(long row, int column) override {
    enterVantile(window_, [&](VnInstance& vantile) {
      updateEditorForRows(vantile, {RowsChange::itemChanged, row, column});
      const bool movesRows = !vantile.groups.empty() || vantile.detail.heightAutosize;
      if (movesRows) return refresh(vantile, Effects::layout);
      invalidateObjects(vantile, dependentsOf(vantile).ofColumn(column), row);
    });
  }
  bool acceptText() override {
    return enterVantile(
               window_, [](VnInstance& vantile) { return vn::acceptText(vantile); }, 1) > 0;
  }
  long rowsThatFit() const override {
    return enterVantile(
        window_, [](VnInstance& vantile) { return rowsToFillWindow(vantile); }, 0);
  }

 private:
  Window window_;
};

}  // namespace

void listenToRows(VnInstance& vantile) {
  const auto shown = std::make_shared<ShownRows>(windowOf(vantile));
  vantile.state.set<ShownRows>(shown);
  viewOf(vantile).setListener(shown);
}

}  // namespace vn
