#pragma once
// A PlacedReport says where a nested report is in the band of its parent. The child is laid out like any Vantile, on pages that are the
// parent's less the child's own headers and footer, and of which the first is partly used. What the child shows on one page of the parent
// is a "fragment".
//
// A row is as high as the reports in it, and a report as high as its rows. So layoutOf, LayoutBuilder, ObjectPlacer and PlacedReport call
// each other, once for each level of nesting.

#include <memory>
#include <vector>

#include "vantile/children/nestedrows.h"
#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/pagegeometry.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/render/target.h"

namespace vn {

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

  struct Fragment {
    Rect rect{};

    // There is one for each newspaper column.
    std::vector<Viewport> viewports{};
  };

  // Returns the fragments that reach into the heights from `top` to `bottom`.
  std::vector<Fragment> fragmentsBetween(int top, int bottom) const;

 private:
  int fixedBandsHeight() const { return headersHeight_ + footerHeight_; }
  int naturalHeight() const;
  int fragmentCount() const;
  void layOutOnPages(int pageHeight, int start);
  int heightNeededToBegin() const;
  void placeFirstPage(int height);
  void placeOnPages(PagePosition origin, bool fillsLastPage);

  const NestedRows rows_;
  Target target_;
  std::shared_ptr<const Layout> layout_;
  Rect rect_;
  int headersHeight_ = 0;
  int footerHeight_ = 0;

  // By how much the bands may be higher than the object and still count as fitting.
  int heightTolerance_ = 0;

  int columnCount_ = 1;
  int columnWidth_ = 0;

  // The height of the parent's pages, or 0 if there is a single fragment.
  int parentPageHeight_ = 0;
};

}  // namespace vn
