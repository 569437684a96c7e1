#include "vantile/render/layout/loadreports.h"

#include <memory>
#include <vector>

#include "vantile/children/nestedloader.h"
#include "vantile/children/nestedrows.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/layoutcache.h"

namespace vn {

namespace {

// The layout for whose pages the reports have been loaded. Any change to the rows or the definition replaces it.
struct LoadedPages {
  std::weak_ptr<const Layout> layout{};
};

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
