// Sheets distributes the pages of a layout over sheets of paper and paints them. The print job and the print preview both use it, so a
// previewed sheet is the printed one.
//
// A page that is wider than the paper is divided into "strips", each on a sheet of its own. With newspaper columns it is the other way
// round: one printed page holds several pages of the layout side by side. Printed pages and strips are counted from 0.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "platform/draw/dc.h"
#include "platform/draw/region.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/contentwidth.h"
#include "vantile/render/layout.h"
#include "vantile/render/pagegeometry.h"
#include "vantile/render/painters.h"
#include "vantile/render/strips.h"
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

// Whether the bands that are repeated on each page leave enough space on the paper for each line of text in the rows. The nested reports
// must have been loaded (nestedpages.h).
bool hasSpaceForRows(VnInstance& vantile, const Target& paper);

// What the user is doing with a sheet in the preview. The members are those of PaintContext.
struct SheetHighlights {
  ObjectOnRow pressedButton{};
  bool isButtonDown = false;
  const CellSelection* selectedCells = nullptr;
};

// The strips and columns are fixed at their first use, but the pages follow the rows. The Vantile must outlive the object.
class Sheets {
 public:
  // `mode` is Target::paper or Target::preview.
  Sheets(VnInstance& vantile, const Device& printer, Target::Mode mode);

  const Target& target() const { return target_; }
  std::shared_ptr<const Layout> layout() const { return layoutOf(vantile_, target_); }

  // Both counts are at least 1.
  int pageCount() const;
  int stripCount() const { return int(strips().lefts.size()); }

  // Returns the strips that show a word or a picture on a printed page, but at least one. No other sheet is worth its paper.
  std::vector<int> stripsToPrint(int page) const;

  // The printed page on which a row begins. The row must exist.
  int pageOfRow(long row) const;

  // The rows on a printed page, in all its newspaper columns.
  VisibleRows rowsOn(int page) const;

  // The rows that aggregates "for page" cover on a printed page. Those that continue from the page before are left out.
  VisibleRows rowsBeginningOn(int page) const;

  // The numbers that a strip of one page of the layout displays. Sheets that are not printed do not count.
  SheetNumbers numbersOf(const Page& page, int strip) const;

  // The numbers that an existing sheet displays.
  SheetNumbers numbersOn(Sheet sheet) const;

  // Returns a viewport for each newspaper column of the sheet, or none if there is no such sheet.
  std::vector<Viewport> viewportsOf(Sheet sheet) const;

  // Paints the part of a sheet that lies in `dirtyRegion`, which is in pixels of the printer.
  void paint(Dc& dc, Sheet sheet, const Region& dirtyRegion, const SheetHighlights& highlights = {}) const;

 private:
  const NewspaperColumns& columns() const;
  int columnCount() const { return columns().count; }
  const PageStrips& strips() const;
  bool showsContent(Sheet sheet) const;

  // If `hasContent` is not null, nothing is painted; see PaintContext.
  void paint(Dc& dc, Sheet sheet, const Region& dirtyRegion, const SheetHighlights& highlights, bool* hasContent) const;

  VnInstance& vantile_;
  Target target_;

  // All printed sheets display the same time.
  const VnDateTime startTime_ = vm::currentDateTime();

  // These are empty until they are first needed. With more than one newspaper column there is a single strip.
  mutable std::optional<NewspaperColumns> columns_;
  mutable std::optional<PageStrips> strips_;

  // The results of stripsToPrint for the pages of one layout.
  mutable std::weak_ptr<const Layout> knownLayout_;
  mutable std::map<int, std::vector<int>> knownStrips_;
};

}  // namespace vn
