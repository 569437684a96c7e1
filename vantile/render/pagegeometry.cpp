#include "vantile/render/pagegeometry.h"

#include <algorithm>
#include <cstddef>

#include "vantile/render/bandstack.h"
#include "vantile/render/upperheadings.h"
#include "vantile/rows/ordering/groups.h"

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
      repeatedHeadersHeight_(layout.repeatedHeadersHeightAt(viewport.scrollY)),
      headerHeights_(headerHeightsOf(vantile, target)),
      rowsArea_(viewport.deviceRect) {
  const Rect& device = viewport.deviceRect;
  rowsArea_.top += headersHeight(vantile, target) + repeatedHeadersHeight_;
  footerTop_ = std::max(device.bottom - bandHeight(vantile.footer, scale_), rowsArea_.top);

  // On the screen a page can be taller than the window, if a single row is.
  const int usedHeight =
      mode_ == Target::screen ? std::min(layout.pageHeight(), target.page.cy) : layout.usedHeightOfPageAt(viewport.scrollY);
  const long rowsHeight = std::min<long>(layout.pageHeight() > 0 ? usedHeight : footerTop_ - rowsArea_.top, viewport.rowsHeight);
  rowsArea_.bottom = int(std::min<long>(rowsArea_.top + rowsHeight, footerTop_));
}

int PageGeometry::deviceY(long layoutY) const {
  return rowsArea_.top + int(std::clamp(layoutY - viewport_.scrollY, -maxDeviceOffset, maxDeviceOffset));
}

Rect PageGeometry::detailRect(long row) const { return fullWidth(deviceY(layout_.detailTop(row)), deviceY(layout_.detailBottom(row))); }

std::vector<PlacedBand> PageGeometry::headers() const {
  std::vector<PlacedBand> bands;
  int top = viewport_.deviceRect.top;
  for (std::size_t index = 0; index < headerHeights_.size(); index++) {
    const int bottom = top + headerHeights_[index];
    bands.push_back(place(*vantile_.headers[index], top, bottom, visibleRows_.first));
    top = std::min(bottom + gapBelowHeader, rowsArea_.top);
  }
  return bands;
}

std::vector<PlacedBand> PageGeometry::repeatedGroupHeaders() const {
  std::vector<PlacedBand> bands;
  if (repeatedHeadersHeight_ > 0) appendGroupHeaders(0, rowsArea_.top, visibleRows_.first, bands);
  return bands;
}

PlacedBand PageGeometry::footer() const {
  return place(vantile_.footer, footerTop_, footerTop_ + bandHeight(vantile_.footer, scale_), lastVisibleRow());
}

PlacedBand PageGeometry::layer(VnBand& band) const {
  return place(band, viewport_.deviceRect.top, viewport_.deviceRect.bottom, lastVisibleRow());
}

// Places the headers of the groups from `firstLevel` inwards, the last of which ends at `bottom`.
void PageGeometry::appendGroupHeaders(std::size_t firstLevel, int bottom, long row, std::vector<PlacedBand>& bands) const {
  if (groupCount() == 0) return;
  visitGroupHeaders(vantile_, firstLevel, scale_, bottom,
                    [&](VnBand& header, int top, int end) { bands.push_back(place(header, top, end, row)); });
}

// The order is: group headers from the outermost inwards, the detail band, group trailers from the innermost outwards, the summary.
void PageGeometry::appendBandsOfLine(long row, std::vector<PlacedBand>& bands) const {
  const long endRow = layout_.firstRowOfNextLine(row);
  const Rect detail = detailRect(row);

  appendGroupHeaders(std::size_t(layout_.firstHeaderLevel(row)), detail.top, row, bands);
  bands.push_back({&vantile_.detail, detail, row, endRow});

  const std::size_t endingLevel = groupCount() > 0 ? std::size_t(view_.groups().levelEndingAt(endRow - 1)) : vantile_.groups.size();
  visitBandsBelow(vantile_, endingLevel, endRow == layout_.rowCount(), scale_, detail.bottom,
                  [&](VnBand& band, int top, int bottom) { bands.push_back(place(band, top, bottom, endRow - 1)); });
}

std::vector<PlacedBand> PageGeometry::rowBandsBetween(int top, int bottom) const {
  std::vector<PlacedBand> bands;
  long row = top == rowsArea_.top ? visibleRows_.first : layout_.rowAt(viewport_.scrollY + top - rowsArea_.top);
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
  for (const PlacedBand& header : repeatedGroupHeaders()) {
    if (contains(header.rect)) return header;
  }
  if (contains(footer().rect)) return footer();
  if (!contains(rowsArea_)) return std::nullopt;

  for (const PlacedBand& placed : rowBands()) {
    if (contains(placed.rect)) return placed;
  }
  return std::nullopt;
}

}  // namespace vn
