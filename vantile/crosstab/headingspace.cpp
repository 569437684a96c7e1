#include "vantile/crosstab/headingspace.h"

#include <algorithm>
#include <cstddef>
#include <memory>

#include "vantile/record/gridtable.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/view.h"

namespace vn::crosstab {

namespace {

HeaderMeasure::Function measureHeader = nullptr;

// The last header band, after it has been raised. If the user has set another height since, that one is the defined height.
struct RaisedHeader {
  int definedHeight = 0;
  int height = 0;
};

HeaderSpace measure(VnInstance& shown) {
  return callForeign(shown, [&] {
    const DefinitionInUse guard(shown);
    return measureHeader(shown);
  });
}

void widenColumns(VnInstance& shown, const HeaderSpace& space) {
  GridTable& grid = *gridTableOf(shown);
  const Scale scale = gridScaleOf(shown);
  for (const HeaderSpace::Heading& heading : space.headings) {
    const auto entry = std::ranges::find_if(
        grid.entries(), [&](const GridTable::Entry& candidate) { return std::ranges::count(candidate.members, heading.text) > 0; });
    const int columnWidth = entry == grid.entries().end() ? 0 : scale.toPixelsX(entry->column->width.integer());
    if (columnWidth > 0 && columnWidth < heading.width)
      grid.resize(std::size_t(entry - grid.entries().begin()), scale.toUnitsX(heading.width));
  }
  markDefinitionChanged(shown);
}

}  // namespace

HeaderMeasure::HeaderMeasure(Function function) { measureHeader = function; }

void makeSpaceForHeadings(VnInstance& shown) {
  VnBand& header = *shown.headers.back();
  const int definedHeight = definedHeightOf(header, shown);
  header.height = definedHeight;
  forgetSpaceForHeadings(shown);

  const HeaderSpace space = measure(shown);
  if (space.headings.empty()) return;

  widenColumns(shown, space);
  const int height = gridScaleOf(shown).toUnitsY(measure(shown).height);
  if (height <= definedHeight) return;

  shown.state.set(std::make_shared<RaisedHeader>(RaisedHeader{definedHeight, height}));
  shown.headers.back()->height = height;
  markDefinitionChanged(shown);
}

int definedHeightOf(const VnBand& band, const VnInstance& shown) {
  const RaisedHeader* const raised = shown.state.find<RaisedHeader>();
  const bool isRaised = raised && &band == shown.headers.back().get() && band.height == raised->height;
  return isRaised ? raised->definedHeight : band.height;
}

void forgetSpaceForHeadings(VnInstance& shown) { shown.state.set<RaisedHeader>(nullptr); }

}  // namespace vn::crosstab
