#pragma once
// Sheets distributes the pages of a layout over sheets of paper and paints them. The print job and the print preview both use it, so a
// previewed sheet is the printed one.
//
// A page that is wider than the paper is divided into "strips", each on a sheet of its own. With newspaper columns it is the other way
// round: one printed page holds several pages of the layout side by side. Printed pages and strips are counted from 0.

#include <memory>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "platform/draw/dc.h"
#include "platform/draw/region.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/layout/pagegeometry.h"
#include "vantile/render/painting/paintcontext.h"
#include "vantile/render/target.h"

namespace vn {

struct Sheet {
  int page = 0;
  int strip = 0;

  bool operator==(const Sheet&) const = default;
};

// The values of page(), pagecount(), pageacross() and pagecountacross() on one sheet.
struct SheetNumbers {
  int page = 1;
  int pageCount = 1;
  int pageAcross = 1;
  int pageCountAcross = 1;
};

// What the user is doing with a sheet in the preview. The members are those of PaintContext.
struct SheetHighlights {
  ObjectOnRow pressedButton{};
  bool isButtonDown = false;
  const CellSelection* selectedCells = nullptr;
};

// The strips and columns are fixed, but the pages follow the rows. The Vantile must outlive the object.
class Sheets {
 public:
  // `mode` is Target::paper or Target::preview.
  Sheets(VnInstance& vantile, const Device& printer, Target::Mode mode);

  const Target& target() const { return target_; }
  std::shared_ptr<const Layout> layout() const { return layoutOf(vantile_, target_); }

  // Whether the margins, headers and footer leave any space for rows.
  bool hasSpaceForRows() const { return target_.page.cy > 0; }

  // Both counts are at least 1.
  int pageCount() const;
  int stripCount() const { return int(target_.stripLefts.size()); }

  // The printed page on which a row begins. The row must exist.
  int pageOfRow(long row) const;

  // The rows on a printed page, in all its newspaper columns.
  VisibleRows rowsOn(int page) const;

  // The rows that begin on a printed page, in all its newspaper columns. Aggregates "for page" cover them.
  VisibleRows rowsBeginningOn(int page) const;

  // The numbers that a strip of one page of the layout displays.
  SheetNumbers numbersOf(const Page& page, int strip) const;

  // The numbers that an existing sheet displays.
  SheetNumbers numbersOn(Sheet sheet) const;

  // Returns a viewport for each newspaper column of the sheet, or none if there is no such sheet.
  std::vector<Viewport> viewportsOf(Sheet sheet) const;

  // Paints the part of a sheet that lies in `dirtyRegion`, which is in pixels of the printer.
  void paint(Dc& dc, Sheet sheet, const Region& dirtyRegion, const SheetHighlights& highlights = {}) const;

 private:
  void placeNewspaperColumns();

  VnInstance& vantile_;
  Target target_;

  // All printed sheets display the same time.
  const VnDateTime startTime_ = vm::currentDateTime();

  // The newspaper columns and the distance in pixels from one to the next. With more than one column there is a single strip.
  int columnCount_ = 1;
  int columnDistance_ = 0;
};

}  // namespace vn
