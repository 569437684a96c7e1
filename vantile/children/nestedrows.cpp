#include "vantile/children/nestedrows.h"

#include <algorithm>
#include <list>
#include <unordered_set>

#include "vantile/children/child.h"
#include "vantile/rows/transfer/attached.h"

namespace vn {

namespace {

// This lives in the state of the parent's view.
struct ChildrenOfView {
  // The epoch to which the row ids belong.
  long idEpoch = 0;

  long version = 0;
  std::list<ReportChildren> reports{};
};

ReportChildren* findChildren(const View& parent, const VnReport& report) {
  ChildrenOfView* const all = parent.state.find<ChildrenOfView>();
  if (!all || all->idEpoch != parent.rows->idEpoch()) return nullptr;

  const auto found = std::ranges::find_if(
      all->reports, [&](const ReportChildren& children) { return children.report == &report && !children.definition.expired(); });
  return found == all->reports.end() ? nullptr : &*found;
}

void discardChildrenWithoutRow(ReportChildren& children, const Rows& rows) {
  const long rowCount = rows.count() + rows.count(Rows::filtered) + rows.count(Rows::deleted);
  if (std::ssize(children.byRow) <= rowCount) return;

  std::unordered_set<RowId> ids{0};
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) ids.insert(rows.row(index, buffer).id());
  }
  std::erase_if(children.byRow, [&](const auto& entry) { return !ids.contains(entry.first) && !entry.second.outlivesRow; });
}

// A modify statement can give the child's table other columns than its rows have.
bool matchesTable(const NestedChild& child) {
  const VnTable* const table = child.view->vantile().table.get();
  return child.view->rows->columnCount() == (table ? std::ssize(table->columns) : 0);
}

void walkNestedReports(VnInstance& parent, View& view, const AttachedVisitor& visit) {
  if (!hasNestedReports(parent)) return;

  forEachObject(parent, [&](const VnObject& object) {
    const auto* const report = cast<VnReport>(&object);
    const ReportChildren* const children = report ? findChildren(view, *report) : nullptr;
    if (!children) return;

    VnInstance& child = *childOf(object);
    for (const auto& [row, nested] : children->byRow) {
      if (matchesTable(nested))
        visit({.name = childLinkOf(child)->name, .vantile = child, .view = *nested.view, .shownBy = object, .row = row});
    }
  });
}

const Attaching attachingNestedReports(walkNestedReports);

}  // namespace

bool isNestedReport(const VnInstance& vantile) {
  const ChildLink* const link = childLinkOf(vantile);
  return link && link->shownBy.type == VnObjectType::report;
}

bool hasChildForEachRow(const VnReport& report) {
  return report.band->kind == VnBand::detail || !report.nestArguments.values.empty() || report.criteria.find(':') != std::string::npos;
}

RowId childKeyOf(const View& parent, long row, const VnReport& report) {
  return hasChildForEachRow(report) ? parent.rows->row(row).id() : 0;
}

ReportChildren& childrenOf(View& parent, const VnReport& report) {
  ChildrenOfView& all = parent.state.get<ChildrenOfView>();
  if (all.idEpoch != parent.rows->idEpoch()) all.reports.clear();
  all.idEpoch = parent.rows->idEpoch();
  all.reports.remove_if([&](const ReportChildren& children) {
    return children.definition.expired() || (children.report == &report && children.criteria != report.criteria);
  });

  ReportChildren* const children = findChildren(parent, report);
  if (!children) return all.reports.emplace_back(ReportChildren{&report, lifetimeOf(*childOf(report)), report.criteria});

  discardChildrenWithoutRow(*children, *parent.rows);
  return *children;
}

NestedChild* findNestedChild(const View& parent, long row, const VnReport& report) {
  ReportChildren* const children = !parent.criteria && row >= 0 && row < parent.rowCount() ? findChildren(parent, report) : nullptr;
  if (!children) return nullptr;

  const auto found = children->byRow.find(childKeyOf(parent, row, report));
  return found != children->byRow.end() && matchesTable(found->second) ? &found->second : nullptr;
}

std::optional<NestedRows> findNestedRows(const View& parent, long row, const VnReport& report) {
  const NestedChild* const child = findNestedChild(parent, row, report);
  if (!child || child->view->rowCount() == 0) return std::nullopt;
  return NestedRows{*childOf(report), child->view};
}

long nestedVersionOf(const View& parent) {
  const ChildrenOfView* const all = parent.state.find<ChildrenOfView>();
  return all ? all->version : 0;
}

void markNestedChanged(View& parent) { parent.state.get<ChildrenOfView>().version++; }

}  // namespace vn
