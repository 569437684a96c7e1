#include "vantile/window/embedded/nestedwindow.h"

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/children/child.h"
#include "vantile/children/nestedloader.h"
#include "vantile/children/nestedrows.h"
#include "vantile/render/layout/loadreports.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/embedded/childwindow.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// This lives in the state of a nested report that has a window.
struct RowBinding {
  // The view of the parent's current row, which has the children of the next level.
  std::weak_ptr<View> view{};
};

// The root's owner learns of a nested report's updates and of its need for a connection. All other notifications would look like the
// root's own, and are dropped.
class NestedOwner : public Owner {
 public:
  int onNotification(VnInstance& child, int code, std::span<const NotificationArg> arguments) override {
    VnInstance& root = rootOf(child);
    if (code == VNN_UPDATESTART) return notify(root, code, updateStart.mask, arguments);
    if (code == VNN_UPDATEEND) return notify(root, code, updateEnd.mask, arguments);
    if (code == VNN_NOTRANSACTION) return notify(root, transactionMissing);

    const bool previewsUpdate = code == VNN_SQLPREVIEW && std::get<Param>(arguments[0]) == VNQ_UPDATE;
    return previewsUpdate ? previewUpdate(child, VnSqlKind(std::get<Param>(arguments[1]))) : 0;
  }

 private:
  // The owner reads and replaces the statement through the root's window.
  static int previewUpdate(VnInstance& child, VnSqlKind kind) {
    std::string sql = connectionOf(child).sql;
    const int reply = callForeign(child, [&] { return previewSql(rootOf(child), VNQ_UPDATE, kind, sql); });
    connectionOf(child).sql = std::move(sql);
    return reply;
  }
};

bool hasNestedWindow(const VnObject& object) { return childOf(object) && childOf(object)->state.find<RowBinding>(); }

// Returns the view that has the parent's children, or null if the parent is itself nested and bound to no row.
View* viewWithChildren(VnInstance& parent) {
  const RowBinding* const binding = parent.state.find<RowBinding>();
  return binding ? binding->view.lock().get() : &viewOf(parent);
}

long rowToBind(VnInstance& parent) { return std::max(currentRow(parent), 0L); }

const NestedChild* childOfCurrentRow(VnInstance& parent, const VnReport& report) {
  const View* const view = viewWithChildren(parent);
  return view ? findNestedChild(*view, rowToBind(parent), report) : nullptr;
}

bool isBoundToRow(const VnInstance& child) {
  const RowBinding* const binding = child.state.find<RowBinding>();
  return binding && !binding->view.expired();
}

void bindToCurrentRow(VnInstance& parent, const VnReport& report) {
  VnInstance& child = *childOf(report);
  const NestedChild* const nested = childOfCurrentRow(parent, report);
  const std::shared_ptr<View> view = nested ? nested->view : nullptr;
  std::weak_ptr<View>& boundView = child.state.get<RowBinding>().view;
  const bool isUnchanged = !boundView.owner_before(view) && !view.owner_before(boundView);
  boundView = view;
  if (isUnchanged || !child.table) return;

  if (nested) {
    viewOf(child).arguments = view->arguments;
    useItemsInCriteria(child, nested->inputs);
  }
  if (&primaryVantile(child) != &child) return;

  const std::shared_ptr<Rows> rows = view ? view->rows : std::make_shared<Rows>(*child.table, Rows::onHeap);
  noteShownInParent(child, *rows);
  callChild(parent, [&] { viewOf(child).setRows(rows); });
}

// The first and the last visible row fill the header and the footer, and a page that begins among them repeats the group headers.
std::vector<RowSpan> visiblePages(VnInstance& vantile) {
  const VisibleRows visible = visibleRows(vantile);
  const std::shared_ptr<const Layout> layout = screenLayout(vantile);
  std::vector<RowSpan> pages{{visible.first, visible.end}};
  if (vantile.groups.empty() || visible.first < 0) return pages;

  for (long row = visible.first + 1; row <= visible.end && row < layout->rowCount(); row++) {
    if (layout->pageOf(row).firstRow == row) pages.push_back({row, visible.end});
  }
  return pages;
}

}  // namespace

bool updateNestedReports(VnInstance& vantile) {
  const bool isRetrieving = hasNestedReports(vantile) && retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch();
  const bool hasLoaded = loadRowReports(vantile, isRetrieving ? WithoutConnection::report : WithoutConnection::wait);
  bindNestedWindows(vantile);
  return hasLoaded;
}

void loadVisibleReports(VnInstance& vantile) {
  if (!hasNestedReports(vantile)) return;

  if (loadRowReports(vantile, WithoutConnection::report)) refresh(vantile, Effects::layout);
  if (!hasPageReports(vantile)) return;

  if (isInPreview(vantile)) {
    loadNestedReports(vantile, previewSheetsOf(vantile)->target());
  } else {
    loadPageReports(vantile, visiblePages(vantile));
  }
  bindNestedWindows(vantile);
}

void bindNestedWindows(VnInstance& vantile) {
  if (!hasNestedReports(vantile)) return;

  std::vector<Tracked<VnReport>> reports;
  forEachObject(vantile, [&](VnObject& object) {
    if (object.type == VnObjectType::report && hasNestedWindow(object)) reports.emplace_back(cast<VnReport>(&object));
  });
  for (const Tracked<VnReport>& report : reports) {
    const auto isStillThere = [&] { return report.get() && hasNestedWindow(*report.get()); };
    if (isStillThere()) bindToCurrentRow(vantile, *report.get());
    if (isStillThere()) callChild(vantile, [&] { bindNestedWindows(*childOf(*report.get())); });
  }
}

Window nestedWindowOf(VnInstance& parent, VnReport& report) {
  const Tracked<VnReport> tracked(&report);
  const LifetimeToken parentLifetime = lifetimeOf(parent);
  VnInstance& root = rootOf(parent);
  if (updateNestedReports(root)) refresh(root, Effects::layout);

  // The children in headers and footers are otherwise loaded only when their page is painted.
  const RowSpan currentRowAsPage[] = {{rowToBind(root), rowToBind(root) + 1}};
  if (hasPageReports(root)) {
    loadPageReports(root, currentRowAsPage);
    bindNestedWindows(root);
  }
  if (parentLifetime.expired()) throw VantileGone{};
  if (!tracked.get()) return {};

  loadChild(parent, report, report.dataObject);
  VnInstance* const child = childOf(report);
  if (!child || windowOf(*child).isWindow()) return child ? windowOf(*child) : Window();

  child->noUserPrompt |= root.noUserPrompt;
  connectionOf(*child).ownerTransaction = connectionOf(parent).ownerTransaction;
  connectionOf(*child).ownSettings = connectionOf(parent).ownSettings;
  const Window window = childWindowOf(*child, VNS_BORDER | VNS_NOACTIVATE);
  if (!window) return {};

  setOwner(*child, makeChildOwner(std::make_shared<NestedOwner>()));
  bindToCurrentRow(parent, report);
  return window;
}

bool bindForNewRows(VnInstance& child) {
  if (isBoundToRow(child)) return true;

  VnInstance& parent = childLinkOf(child)->parent;
  const VnReport& report = *cast<VnReport>(&childLinkOf(child)->shownBy);
  const auto hasRow = [&] {
    const View* const view = viewWithChildren(parent);
    return view && !view->criteria && rowToBind(parent) < view->rowCount();
  };
  if (!child.table || child.processing == richTextStyle || !hasRow()) return false;

  // With the row's own inputs, the loader leaves the new child alone until they change.
  NestedChild nested{.view = std::make_shared<View>(child, std::make_shared<Rows>(*child.table, Rows::onHeap))};
  callForeign(child, [&] {
    const DefinitionInUse inUse(parent);
    Evaluation evaluation(parent, viewOf(parent));
    evaluation.moveTo(rowToBind(parent));
    nested.inputs = evaluateInputs(report, child, evaluation);
  });
  if (!hasRow()) return false;

  View& parentView = *viewWithChildren(parent);
  childrenOf(parentView, report).byRow[childKeyOf(parentView, rowToBind(parent), report)] = std::move(nested);
  callForeign(child, [&] { bindToCurrentRow(parent, report); });
  return isBoundToRow(child);
}

void onNestedRowsChanged(VnInstance& child) {
  if (!isBoundToRow(child)) return;

  child.state.find<RowBinding>()->view.lock()->arguments = viewOf(child).arguments;
  callForeign(child, [&] { windowOf(rootOf(child)).sendMessage(platform::WM_VSCROLL, platform::SB_TOP); });
}

}  // namespace vn
