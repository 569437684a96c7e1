#include "vantile/rows/store/view.h"

#include "vantile/rows/ordering/groups.h"

namespace vn {

namespace {

struct Definition {  // in the state of an instance
  long version = 0;
};

const VnTable& tableOf(const VnInstance& vantile) {
  static const VnTable none;
  return vantile.table ? *vantile.table : none;
}

}  // namespace

View::View(const VnInstance& vantile, std::shared_ptr<Rows> rows) : rows(std::move(rows)), vantile_(&vantile) {}
View::~View() = default;

void View::setListener(std::weak_ptr<RowsListener> watcher) {
  const auto isOurs = [&](const auto& other) { return !other.owner_before(watcher_) && !watcher_.owner_before(other); };
  std::erase_if(rows->listeners_, isOurs);
  watcher_ = std::move(watcher);
  if (!watcher_.expired()) rows->listeners_.push_back(watcher_);
}

void View::setRows(std::shared_ptr<Rows> others) {
  const auto watcher = watcher_;
  setListener({});
  rows = std::move(others);
  setListener(watcher);
  if (const auto alive = watcher.lock()) alive->rowsReplaced();
}

const Groups& View::groups() const {
  const std::pair now(shown().version(), definitionVersion(*vantile_));
  if (!groups_ || madeOf_ != now) {
    groups_ = std::make_shared<const Groups>(*this);
    madeOf_ = now;
  }
  return *groups_;
}

Cell View::aggregateValue(const Aggregate& aggregate, long row) const { return groups().value(aggregate, row); }
Cell View::retrievalArgument(int index) const {
  return index >= 0 && index < int(arguments.size()) ? cellOf(arguments[std::size_t(index)]) : Cell();
}

void View::knowRows() {
  if (knowsRows()) return;
  selected_.clear();
  heights_.clear();
  firstId_ = rows->idEpoch();
}

bool View::isSelected(long row) const {
  const RowId id = rows->row(row).id();
  return knowsRows() && id < selected_.size() && selected_[id];
}

void View::select(long row, bool on) {
  knowRows();
  const RowId id = rows->row(row).id();
  if (id >= selected_.size()) selected_.resize(id + 1);
  selected_[id] = on;
  if (groups_ && groups_->dependsOnSelection()) groups_ = nullptr;
}

void View::clearSelection() {
  selected_.clear();
  if (groups_ && groups_->dependsOnSelection()) groups_ = nullptr;
}

std::optional<int> View::customHeight(long row) const {
  const auto height = heights_.find(rows->row(row).id());
  return height != heights_.end() && knowsRows() ? std::optional(height->second) : std::nullopt;
}

void View::setCustomHeight(long row, std::optional<int> height) {
  knowRows();
  heightsVersion_++;
  const RowId id = rows->row(row).id();
  if (height)
    heights_[id] = *height;
  else
    heights_.erase(id);
}

View& viewOf(VnInstance& vantile) {
  if (View* view = vantile.state.find<View>()) return *view;
  const auto view = std::make_shared<View>(vantile, std::make_shared<Rows>(tableOf(vantile)));
  vantile.state.set<View>(view);
  vantile.state.set<CellReader>(view);
  return *view;
}

void markDefinitionChanged(VnInstance& vantile) {
  static long last = 0;
  vantile.state.get<Definition>().version = ++last;
  if (&primaryVantile(vantile) == &vantile) viewOf(vantile).rows->adoptTable(tableOf(vantile));
}

long definitionVersion(const VnInstance& vantile) {
  const Definition* definition = vantile.state.find<Definition>();
  return definition ? definition->version : 0;
}

}  // namespace vn
