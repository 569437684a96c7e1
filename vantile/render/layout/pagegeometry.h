#pragma once
// PageGeometry stacks the bands of a Vantile on a device: the headers at the top, the footer at the bottom, and between them the rows with
// their group headers, group trailers and summary. Painting and hit testing both take their positions from here, so they cannot disagree.

#include <optional>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/target.h"

namespace vn {

// Says which part of a layout is displayed, and where on the device.
struct Viewport {
  // The area of the device to fill, including the header and footer bands.
  Rect deviceRect{};

  // The position in the layout that appears directly below the header bands.
  long scrollY = 0;

  // The number of device pixels that are scrolled out of view on the left.
  int scrollX = 0;

  // The newspaper column being printed, counted from 0. Some objects appear only in the first.
  int newspaperColumn = 0;
};

// One occurrence of a band on the device.
struct PlacedBand {
  VnBand* band = nullptr;
  Rect rect{};

  // The rows whose values the band displays: a whole line for the detail band, otherwise a single row. `row` is -1 if there are no rows.
  long row = -1;
  long endRow = 0;
};

// All rectangles are in device pixels. The object refers to the Vantile and the layout, which must outlive it.
class PageGeometry {
 public:
  PageGeometry(VnInstance& vantile, const View& view, const Target& target, const Layout& layout, const Viewport& viewport);

  // Uses the Vantile's own view.
  PageGeometry(VnInstance& vantile, const Target& target, const Layout& layout, const Viewport& viewport)
      : PageGeometry(vantile, viewOf(vantile), target, layout, viewport) {}

  const Layout& layout() const { return layout_; }
  const Viewport& viewport() const { return viewport_; }

  // The area between the header and footer bands, to which the rows are clipped.
  Rect rowsArea() const { return rowsArea_; }

  // The rows that make up this page. A further row may be partly visible below them.
  VisibleRows visibleRows() const { return visibleRows_; }

  // The rectangle of a row's detail band, which may lie outside rowsArea(). The row must exist.
  Rect detailRect(long row) const;

  std::vector<PlacedBand> headers() const;
  PlacedBand footer() const;

  // Places the background or foreground band, which covers the whole viewport.
  PlacedBand layer(VnBand& band) const;

  // The bands of all lines that are at least partly inside rowsArea(), from top to bottom. Rows without height may be left out.
  std::vector<PlacedBand> rowBands() const { return rowBandsBetween(rowsArea_.top, rowsArea_.bottom); }

  // Leaves out the lines that lie completely above `top` or below `bottom`.
  std::vector<PlacedBand> rowBandsBetween(int top, int bottom) const;

  // Places `band` for the line that contains `row`, whether or not that line is visible. The row is ignored for bands that do not scroll.
  // Returns nullopt if the row does not exist or the band does not occur with it.
  std::optional<PlacedBand> findBand(const VnBand& band, long row) const;

  // The band that is painted at height `y`, not counting the background and foreground.
  std::optional<PlacedBand> bandAt(int y) const;

  // Converts a rectangle that is relative to a band into device coordinates.
  Rect toDevice(const Rect& rect, const PlacedBand& placed) const {
    return rect.offsetRect(placed.rect.left - viewport_.scrollX, placed.rect.top);
  }

 private:
  int deviceY(long layoutY) const;
  Rect fullWidth(int top, int bottom) const { return {viewport_.deviceRect.left, top, viewport_.deviceRect.right, bottom}; }
  PlacedBand place(VnBand& band, int top, int bottom, long row) const { return {&band, fullWidth(top, bottom), row, row + 1}; }
  long lastVisibleRow() const { return visibleRows_.first < 0 ? -1 : visibleRows_.end - 1; }
  void appendBandsOfLine(long row, std::vector<PlacedBand>& bands) const;

  VnInstance& vantile_;
  const View& view_;
  const Layout& layout_;
  const Target::Mode mode_;
  const Scale scale_;
  const Viewport viewport_;
  const VisibleRows visibleRows_;
  Rect rowsArea_;
  int footerTop_ = 0;
};

}  // namespace vn
