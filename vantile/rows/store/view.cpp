#include "vantile/rows/store/view.h"

#include <algorithm>
#include <utility>

#include "vantile/record/lifetime.h"
#include "vantile/rows/store/groups.h"
#include "vantile/rows/store/querytexts.h"
#include "vantile/rows/store/sharing.h"

namespace vn {

namespace {

struct DefinitionVersion {
  long value = 0;
  long structure = 0;
};

const VnTable& tableOrEmpty(const VnInstance& vantile) {
  static const VnTable empty;
  return vantile.table ? *vantile.table : empty;
}

}  // namespace

View::View(const VnInstance& vantile, std::shared_ptr<Rows> rows) : ViewedRows(vantile, std::move(rows)) {}
View::~View() = default;

void View::setListener(std::weak_ptr<RowsListener> listener) {
  displayedRows()->removeListener(listener_);
  listener_ = std::move(listener);
  if (!listener_.expired()) displayedRows()->addListener(listener_);
}

void View::showCriteria(std::shared_ptr<Rows> newCriteria) {
  if (newCriteria == criteria) return;

  displayedRows()->removeListener(listener_);
  criteria = std::move(newCriteria);
  if (!listener_.expired()) displayedRows()->addListener(listener_);
}

void View::setRows(std::shared_ptr<Rows> newRows) {
  rows->removeListener(listener_);
  rows = std::move(newRows);
  if (const auto listener = listener_.lock(); listener && !criteria) {
    rows->addListener(listener);
    listener->rowsReplaced();
  }
}

const Groups& View::groups() const {
  const long rowsVersion = displayed().version();
  const long currentDefinition = definitionVersion(vantile());
  const bool isDefinitionCurrent = groups_ && (groupsDefinitionVersion_ == currentDefinition || isSameForGroups());
  if (!isDefinitionCurrent || !updateGroups()) groups_ = std::make_shared<Groups>(*this);
  groupsRowsVersion_ = rowsVersion;
  groupsDefinitionVersion_ = currentDefinition;
  return *groups_;
}

// Returns whether only the look of objects has changed since the groups were made. Even then a new color can come with a new aggregate.
bool View::isSameForGroups() const { return groupsDefinitionVersion_ >= structureVersion(vantile()) && groups_->hasCurrentAggregates(); }

// Makes the cached groups reflect the current rows. Returns false if they have to be built anew.
bool View::updateGroups() const {
  if (groupsRowsVersion_ == displayed().version()) return true;

  // Whoever else holds the groups relies on them not to change.
  const auto changed = groups_.use_count() == 1 ? displayed().changedSince(groupsRowsVersion_) : std::nullopt;
  return changed && groups_->update(*changed);
}

// The aggregate may call a function of the host that changes the rows and has them painted, which replaces the view's groups.
Cell View::aggregateValue(const Aggregate& aggregate, long row) const {
  const std::shared_ptr<const Groups> groups = this->groups().shared_from_this();
  const Cell value = groups->value(aggregate, row);
  if (groups != groups_) replacedGroups_ = groups;
  return value;
}

void View::dropStaleIds() {
  if (areIdsCurrent()) return;
  selectedById_.clear();
  heightById_.clear();
  idEpoch_ = rows->idEpoch();
}

void View::invalidateSelectionAggregates() {
  if (groups_ && groups_->dependsOnSelection()) groups_ = nullptr;
}

void View::invalidateClockAggregates() {
  if (groups_ && groups_->dependsOnClock()) groups_ = nullptr;
}

bool View::isSelected(long row) const {
  if (criteria) return false;
  const RowId id = rows->row(row).id();
  return areIdsCurrent() && id < selectedById_.size() && selectedById_[id];
}

void View::select(long row, bool on) {
  if (criteria) return;
  dropStaleIds();
  const RowId id = rows->row(row).id();
  if (id >= selectedById_.size()) selectedById_.resize(id + 1);
  selectedById_[id] = on;
  invalidateSelectionAggregates();
}

void View::clearSelection() {
  if (criteria) return;
  selectedById_.clear();
  invalidateSelectionAggregates();
}

std::optional<int> View::customHeight(long row) const {
  if (criteria) return std::nullopt;
  const auto height = heightById_.find(rows->row(row).id());
  if (height == heightById_.end() || !areIdsCurrent()) return std::nullopt;
  return height->second;
}

void View::setCustomHeight(long row, std::optional<int> height) {
  if (criteria) return;
  dropStaleIds();
  heightsVersion_++;
  const RowId id = rows->row(row).id();
  if (height)
    heightById_[id] = *height;
  else
    heightById_.erase(id);
}

RowSpan rowsOfGroup(const View& view, int level, long row) {
  const Groups& groups = view.groups();
  if (groups.levelCount() == 0) return {0, view.rowCount()};

  const std::span<const long> starts = groups.firstRows(std::min(level, groups.levelCount() - 1));
  const auto next = std::ranges::upper_bound(starts, row);
  if (next == starts.begin()) return {};
  return {next[-1], next == starts.end() ? view.rowCount() : *next};
}

View& viewOf(VnInstance& vantile) {
  if (View* view = vantile.state.find<View>()) return *view;

  const auto view = std::make_shared<View>(vantile, std::make_shared<Rows>(tableOrEmpty(vantile)));
  vantile.state.set<View>(view);
  // Expressions find the rows under this type, because their layer does not know View.
  vantile.state.set<CellReader>(view);
  return *view;
}

bool acceptTextInAllWindows(VnInstance& vantile) {
  bool isAccepted = true;
  notifyRowsListeners(vantile, [&](RowsListener& listener) { isAccepted = isAccepted && listener.acceptText(); });
  return isAccepted;
}

void notifyRowsListeners(VnInstance& vantile, const std::function<void(RowsListener&)>& notification) {
  // The copy keeps the rows alive even if a listener destroys the Vantile.
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  callForeign(vantile, [&] { rows->notifyListeners(notification); });
}

void notifyDisplayListeners(VnInstance& vantile, const std::function<void(RowsListener&)>& notification) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).displayedRows();
  callForeign(vantile, [&] { rows->notifyListeners(notification); });
}

void markAppearanceChanged(VnInstance& vantile) {
  static long lastVersion = 0;
  vantile.state.get<DefinitionVersion>().value = ++lastVersion;
}

void markDefinitionChanged(VnInstance& vantile) {
  markAppearanceChanged(vantile);
  DefinitionVersion& version = vantile.state.get<DefinitionVersion>();
  version.structure = version.value;
  if (&primaryVantile(vantile) == &vantile) viewOf(vantile).rows->adoptTable(tableOrEmpty(vantile));
  adoptQueryColumns(vantile);
  if (const Query* const query = queryOf(vantile); query && viewOf(vantile).criteria) viewOf(vantile).showCriteria(query->texts);
}

long definitionVersion(const VnInstance& vantile) {
  const DefinitionVersion* version = vantile.state.find<DefinitionVersion>();
  return version ? version->value : 0;
}

long structureVersion(const VnInstance& vantile) {
  const DefinitionVersion* version = vantile.state.find<DefinitionVersion>();
  return version ? version->structure : 0;
}

}  // namespace vn
