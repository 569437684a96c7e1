#include "vantile/render/nestedpages.h"

#include <memory>
#include <optional>
#include <vector>

#include "vantile/children/nestedloader.h"
#include "vantile/children/nestedrows.h"
#include "vantile/render/layout.h"
#include "vantile/render/layoutcache.h"
#include "vantile/render/printersettings.h"
#include "vantile/rows/attached.h"

namespace vn {

namespace {

// The layout for whose pages the reports have been loaded. Any change to the rows or the definition replaces it.
struct LoadedPages {
  std::weak_ptr<const Layout> layout{};
};

// A saved report must print without the database.
void loadReportsToSave(VnInstance& root) {
  if (!hasNestedReports(root)) return;

  loadRowReports(root, WithoutConnection::report);
  const std::optional<Printer> printer = hasPageReports(root) ? printerOf(root) : std::nullopt;
  if (printer) loadNestedReports(root, paperTarget(root, printer->deviceFor(paperSettings(root))));
}

const AttachedLoader nestedReportsToSave(loadReportsToSave);

void loadReportsOfPages(VnInstance& root, const Target& target) {
  if (!hasPageReports(root) || isLoadingNestedReports(root)) return;

  const std::shared_ptr<const Layout> layout = layoutOf(root, target);
  std::weak_ptr<const Layout>& loadedLayout = root.state.get<LoadedPages>().layout;
  if (loadedLayout.lock() == layout) return;
  loadedLayout = layout;

  std::vector<RowSpan> pages;
  for (const Page& page : layout->pages()) {
    const VisibleRows rows = layout->visibleRowsFrom(page.top);
    pages.push_back({rows.first, rows.end});
  }
  loadPageReports(root, pages);
}

}  // namespace

bool loadNestedReports(VnInstance& root, const Target& target) {
  const long formerErrors = nestedErrorCount(root);
  loadRowReports(root, WithoutConnection::report);
  loadReportsOfPages(root, target);
  return nestedErrorCount(root) == formerErrors;
}

}  // namespace vn
