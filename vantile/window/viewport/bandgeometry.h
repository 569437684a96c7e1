#pragma once
// Says where rows, cells and other objects are in a window. All rectangles are pixels of the client area, and come from the same
// PageGeometry and ObjectPlacer that the painting uses. Where rows are displayed side by side, any row of a line stands for that line.
// Rows are counted from 0.

#include <memory>
#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/layout/objectplacer.h"
#include "vantile/render/layout/pagegeometry.h"
#include "vantile/window/viewport/panes.h"
#include "vantile/window/viewport/preview.h"

namespace vn {

// The geometry of a pane at its present size and scroll position. It must not be used after a call to the owner.
class WindowGeometry {
 public:
  WindowGeometry(VnInstance& vantile, const Pane& pane);

  // Describes the active pane, as do objectRect and cellRect below.
  explicit WindowGeometry(VnInstance& vantile) : WindowGeometry(vantile, activePane(vantile)) {}

  const Target& target() const { return target_; }

  // The page is in pixels of the target, which in the print preview are the printer's. The next two functions convert them.
  const PageGeometry& page() const { return page_; }
  Point toTarget(Point point) const { return preview_ ? preview_->toPrinter(point) : point; }
  Rect toClient(const Rect& rect) const { return preview_ ? preview_->toClient(rect) : rect; }

  // The band at a point of the client area. Its rectangle is in pixels of the target.
  std::optional<PlacedBand> bandAt(Point point) const { return page_.bandAt(toTarget(point).y); }

  // The rectangle of an object in one occurrence of its band, or nullopt if the object is not displayed there.
  std::optional<Rect> objectRect(const VnObject& object, const PlacedBand& placed) const;
  std::optional<Rect> objectRectOnTarget(const VnObject& object, const PlacedBand& placed) const;

 private:
  // A line whose objects have been placed. That measures all texts that grow, so it is not repeated for each object.
  struct PlacedLine {
    std::shared_ptr<BandObjects> objects{};
    long row = 0;
    long placementNumber = 0;

    bool operator==(const PlacedLine&) const = default;
  };

  void placeObjects(const std::shared_ptr<BandObjects>& objects, const PlacedBand& placed) const;

  VnInstance& vantile_;
  const std::optional<Preview> preview_;
  const Target target_;
  const std::shared_ptr<const Layout> layout_;
  const PageGeometry page_;
  mutable PlacedLine lastLine_{};
};

// The area between the header and footer bands in which the rows are painted, across all panes.
Rect detailArea(VnInstance& vantile);

// The rectangle of a row's detail band across all panes, or nullopt if no part of it is visible. The print preview has no
// row to edit or to mark, so it always gives nullopt there.
std::optional<Rect> rowRect(VnInstance& vantile, long row);

// The rectangle of an object on a row, even if that row is scrolled out of view. Returns nullopt if the object is hidden on that row.
// The row is ignored for objects in bands that do not scroll.
std::optional<Rect> objectRect(VnInstance& vantile, const VnObject& object, long row);

// The rectangle that a cell needs while it is edited, even if its row is scrolled out of view. Returns nullopt if the cell is hidden.
std::optional<Rect> wholeCellRect(VnInstance& vantile, const VnColumnObject& column, long row);

// The part of a cell that an edit window may occupy, which excludes whatever the foreground covers. Returns nullopt if the row is not
// visible, or the cell is hidden, outside its row or completely covered.
std::optional<Rect> cellRect(VnInstance& vantile, const VnColumnObject& column, long row);

// Returns the current cell's rectangle, or nullopt if the cell is not visible.
std::optional<Rect> currentCellRect(VnInstance& vantile);

// The appearance of an object when it displays the values of `row`. This does not lay out the rows.
Appearance appearanceOf(VnInstance& vantile, const VnObject& object, long row);

}  // namespace vn
