#include "vantile/render/layout/layoutcache.h"

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "vantile/children/nestedrows.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layout/layoutbuilder.h"

namespace vn {

namespace {

// Everything that a layout depends on.
struct LayoutKey {
  long structureVersion = 0;
  long rowsVersion = 0;
  long heightsVersion = 0;
  long nestedVersion = 0;
  Scale scale{};
  Size page{};
  std::vector<int> stripLefts{};
  int start = 0;
  int shortPageCount = 0;
  bool showsOnlyFirstPage = false;
  int reportWidth = 0;

  bool operator==(const LayoutKey&) const = default;
};

struct CachedLayout {
  LayoutKey key;
  std::weak_ptr<const Rows> rows;
  std::shared_ptr<Layout> layout;

  // Unlike the version in the key, this one changes with every item.
  long exactRowsVersion = 0;

  // This empty layout is alive only while the real one is being built. It ends the recursion when an expression asks for its page.
  std::weak_ptr<const Layout> placeholder;
};

// A Vantile may have a view for each of thousands of rows of its parent, so only the entries in use take up memory.
struct LayoutCache {
  std::map<Target::Mode, CachedLayout> paged;
  std::map<Target::Mode, CachedLayout> endless;
};

// Returns which rows have changed since the cached layout was made, or nullopt if anything else has changed that can move rows.
std::optional<ChangedRows> changeToRepair(const CachedLayout& cached, const LayoutKey& key, const Rows& rows) {
  LayoutKey comparable = key;
  comparable.rowsVersion = cached.key.rowsVersion;
  comparable.page = cached.key.page;
  if (!cached.layout || comparable != cached.key || cached.rows.lock().get() != &rows) return std::nullopt;
  return rows.changedSince(cached.exactRowsVersion);
}

}  // namespace

bool layoutDependsOnItems(const VnInstance& vantile) {
  return !vantile.groups.empty() || vantile.detail.heightAutosize || hasNestedReports(vantile) || hasComputedGridWidths(vantile);
}

std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target) { return layoutOf(vantile, viewOf(vantile), target); }

std::shared_ptr<const Layout> layoutOf(const VnInstance& vantile, View& view, const Target& target) {
  const std::shared_ptr<const Rows> rows = view.displayedRows();
  const LayoutKey key{.structureVersion = structureVersion(vantile),
                      .rowsVersion = layoutDependsOnItems(vantile) ? rows->version() : rows->generation(),
                      .heightsVersion = view.heightsVersion(),
                      .nestedVersion = nestedVersionOf(view),
                      .scale = target.scale,
                      .page = target.page,
                      .stripLefts = target.stripLefts,
                      .start = target.start.y,
                      .shortPageCount = target.shortPageCount,
                      .showsOnlyFirstPage = target.showsOnlyFirstPage,
                      .reportWidth = target.reportWidth};

  LayoutCache& cache = view.state.get<LayoutCache>();
  CachedLayout& cached = (target.page.cy == Target::endlessPage ? cache.endless : cache.paged)[target.mode];
  if (cached.layout && cached.key == key && cached.rows.lock() == rows) return cached.layout;
  if (const auto placeholder = cached.placeholder.lock()) return placeholder;

  const auto placeholder = std::make_shared<const Layout>();
  cached.placeholder = placeholder;

  // An aggregate can call the host, which may change the rows. This must not happen between the next two steps.
  if (!vantile.groups.empty()) view.groups();
  const long exactRowsVersion = rows->version();

  if (const std::optional<ChangedRows> changed = changeToRepair(cached, key, *rows); changed && canUpdateLayout(vantile, view, target)) {
    // The new layout takes over the tables of the old one, unless somebody still uses that.
    const std::shared_ptr<Layout> old = std::exchange(cached.layout, nullptr);
    cached.layout = std::make_shared<Layout>(updateLayout(old.use_count() == 1 ? std::move(*old) : *old, *changed, vantile, view, target));
  } else {
    cached.layout = std::make_shared<Layout>(buildLayout(vantile, view, target));
  }
  cached.key = key;
  cached.rows = rows;
  cached.exactRowsVersion = exactRowsVersion;
  return cached.layout;
}

}  // namespace vn
