#include "vantile/render/layout/pagegeometry.h"

#include <algorithm>
#include <cstddef>

#include "vantile/rows/store/groups.h"

namespace vn {

namespace {

// A row can be billions of pixels outside the viewport. Its coordinates are limited to this, so that arithmetic on them cannot overflow.
constexpr long maxDeviceOffset = 1L << 29;

}  // namespace

PageGeometry::PageGeometry(VnInstance& vantile, const View& view, const Target& target, const Layout& layout, const Viewport& viewport)
    : vantile_(vantile),
      view_(view),
      layout_(layout),
      mode_(target.mode),
      scale_(target.scale),
      viewport_(viewport),
      visibleRows_(layout.visibleRowsFrom(viewport.scrollY)),
      rowsArea_(viewport.deviceRect) {
  const Rect& device = viewport.deviceRect;
  rowsArea_.top += headersHeight(vantile, scale_);
  footerTop_ = std::max(device.bottom - bandHeight(vantile.footer, scale_), rowsArea_.top);

  // In a window a page can be taller than the window, if a single row is.
  const bool isWindow = mode_ == Target::screen && !target.isNested;
  const int usedHeight = isWindow ? std::min(layout.pageHeight(), target.page.cy) : layout.usedHeightOfPageAt(viewport.scrollY);
  rowsArea_.bottom = layout.pageHeight() > 0 ? int(std::min<long>(rowsArea_.top + long(usedHeight), footerTop_)) : footerTop_;
}

int PageGeometry::deviceY(long layoutY) const {
  return rowsArea_.top + int(std::clamp(layoutY - viewport_.scrollY, -maxDeviceOffset, maxDeviceOffset));
}

Rect PageGeometry::detailRect(long row) const { return fullWidth(deviceY(layout_.detailTop(row)), deviceY(layout_.detailBottom(row))); }

std::vector<PlacedBand> PageGeometry::headers() const {
  std::vector<PlacedBand> bands;
  int top = viewport_.deviceRect.top;
  for (const auto& header : vantile_.headers) {
    const int bottom = top + bandHeight(*header, scale_);
    bands.push_back(place(*header, top, bottom, visibleRows_.first));
    top = std::min(bottom + gapBelowHeader, rowsArea_.top);
  }
  return bands;
}

PlacedBand PageGeometry::footer() const {
  return place(vantile_.footer, footerTop_, footerTop_ + bandHeight(vantile_.footer, scale_), lastVisibleRow());
}

PlacedBand PageGeometry::layer(VnBand& band) const {
  return place(band, viewport_.deviceRect.top, viewport_.deviceRect.bottom, lastVisibleRow());
}

// The order is: group headers from the outermost inwards, the detail band, group trailers from the innermost outwards, the summary.
void PageGeometry::appendBandsOfLine(long row, std::vector<PlacedBand>& bands) const {
  const std::size_t levelCount = view_.criteria ? 0 : vantile_.groups.size();
  const long endRow = layout_.firstRowOfNextLine(row);
  const Rect detail = detailRect(row);

  const auto headerTop = [&](std::size_t level) { return detail.top - groupBandsHeight(vantile_, &VnGroup::header, level, scale_); };
  for (std::size_t level = std::size_t(layout_.firstHeaderLevel(row)); level < levelCount; level++) {
    bands.push_back(place(vantile_.groups[level]->header, headerTop(level), headerTop(level + 1), row));
  }

  bands.push_back({&vantile_.detail, detail, row, endRow});

  const std::size_t endingLevel = levelCount > 0 ? std::size_t(view_.groups().levelEndingAt(endRow - 1)) : 0;
  for (std::size_t level = levelCount; level-- > endingLevel;) {
    const int bottom = detail.bottom + groupBandsHeight(vantile_, &VnGroup::trailer, level, scale_);
    bands.push_back(place(vantile_.groups[level]->trailer, bands.back().rect.bottom, bottom, endRow - 1));
  }

  if (endRow == layout_.rowCount() && !vantile_.summary.objects.empty()) {
    const int top = bands.back().rect.bottom;
    bands.push_back(place(vantile_.summary, top, top + summaryHeight(vantile_, scale_), endRow - 1));
  }
}

std::vector<PlacedBand> PageGeometry::rowBandsBetween(int top, int bottom) const {
  std::vector<PlacedBand> bands;
  long row = top > rowsArea_.top ? layout_.rowAt(viewport_.scrollY + top - rowsArea_.top) : visibleRows_.first;
  while (row >= 0 && row < layout_.rowCount() && deviceY(layout_.blockTop(row)) < std::min(bottom, rowsArea_.bottom)) {
    appendBandsOfLine(row, bands);

    // The rows of a graph have no height, and there may be millions of them.
    if (bands.back().band == &vantile_.detail && bands.back().rect.height() == 0) bands.pop_back();
    row = layout_.firstRowOfNextLine(row);
  }
  return bands;
}

std::optional<PlacedBand> PageGeometry::findBand(const VnBand& band, long row) const {
  if (band.kind == VnBand::background) return layer(*vantile_.background);
  if (band.kind == VnBand::foreground) return layer(*vantile_.foreground);
  if (band.kind == VnBand::footer) return footer();

  std::vector<PlacedBand> candidates;
  if (band.kind == VnBand::header) {
    candidates = headers();
  } else if (row >= 0 && row < layout_.rowCount()) {
    appendBandsOfLine(layout_.firstRowOfLine(row), candidates);
  }

  const auto found = std::ranges::find(candidates, &band, &PlacedBand::band);
  return found == candidates.end() ? std::nullopt : std::optional(*found);
}

std::optional<PlacedBand> PageGeometry::bandAt(int y) const {
  const auto contains = [y](const Rect& rect) { return y >= rect.top && y < rect.bottom; };

  // The gap below a header counts as part of that header.
  for (const PlacedBand& header : headers()) {
    if (header.rect.height() > 0 && y >= header.rect.top && y < header.rect.bottom + gapBelowHeader) return header;
  }
  if (contains(footer().rect)) return footer();
  if (!contains(rowsArea_)) return std::nullopt;

  for (const PlacedBand& placed : rowBands()) {
    if (contains(placed.rect)) return placed;
  }
  return std::nullopt;
}

}  // namespace vn
