// Places a nested report in the band of its parent. The child is laid out like any Vantile, on pages that are the parent's less the
// child's own headers and footer, and of which the first is partly used. What the child shows on one page of the parent is a "fragment".
//
// Only a report with "height.autosize" in a detail band with "height.autosize" grows and breaks. Any other shows its first page only.
#pragma once

#include <limits>
#include <memory>
#include <vector>

#include "vantile/children/nestedrows.h"
#include "vantile/record/instance.h"
#include "vantile/render/layout.h"
#include "vantile/render/pagegeometry.h"
#include "vantile/render/target.h"

namespace vn {

// Whether the child is a graph or a document, which always has the size of the object.
bool fillsObject(const VnInstance& child);

// Whether the report takes the height of its rows.
bool growsWithRows(const VnReport& report);

bool breaksAcrossPages(const VnReport& report);

// Whether the report of a composite Vantile begins a page of its own because of "newpage".
bool startsNewPage(const VnInstance& parent, const VnReport& report, const Target& target);

// The width in pixels of the area to which the child is clipped, and the width of what it draws there. They depend on where the object has
// its place in the band, because the columns of a grid are not cut by the edges of the sheets.
int reportWidth(const VnReport& report, const Target& parent, Span place);
int drawnReportWidth(const VnReport& report, const Target& parent, Span place);

// The width in pixels that a report's parent, which may be nested itself, leaves to it.
int widthWithinParent(const Target& parent, int left, int width);

// The result is a pure function of the constructor's arguments, so measuring and painting agree. Placing a report at the rectangle that it
// was given before changes nothing.
class PlacedReport {
 public:
  // `wanted` is the rectangle of the object. All rectangles are relative to the point whose position is `origin`.
  PlacedReport(const VnReport& report, const NestedRows& rows, const Target& parent, PagePosition origin, const Rect& wanted);

  // This includes the gaps between the fragments.
  const Rect& rect() const { return rect_; }

  const Target& target() const { return target_; }
  const Layout& layout() const { return *layout_; }

  // The height of the headers and the footer of the child, which every page repeats.
  int fixedBandsHeight() const { return headersHeight_ + footerHeight_; }

  struct Fragment {
    Rect rect{};

    // There is one for each newspaper column.
    std::vector<Viewport> viewports{};
  };

  // Returns the fragments that reach into the heights from `top` to `bottom`.
  std::vector<Fragment> fragmentsBetween(int top, int bottom) const;

 private:
  int naturalHeight() const;
  int fragmentCount() const;
  void layOutOnPages(int pageHeight, int start);
  int heightNeededToBegin() const;
  bool isLineWholeAbove(long row, long limit) const;
  long lastWholeLineAbove(long limit) const;
  void placeFirstPage(int height);
  void placeOnPages(PagePosition origin, bool fillsLastPage);

  const VnReport& report_;
  const NestedRows rows_;

  // The columns of a grid can need more than the object.
  int width_;
  Target target_;
  std::shared_ptr<const Layout> layout_;
  Rect rect_;
  int headersHeight_ = 0;
  int footerHeight_ = 0;

  // By how much the bands may be higher than the object and still count as fitting.
  int heightTolerance_ = 0;

  int columnCount_ = 1;
  int columnWidth_ = 0;

  // See Viewport::rowsHeight.
  int rowsHeight_ = std::numeric_limits<int>::max();

  // The height of the parent's pages, or 0 if there is a single fragment.
  int parentPageHeight_ = 0;
};

}  // namespace vn
