#include "vantile/render/layout/placedreport.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/layout/nestedtarget.h"

namespace vn {

namespace {

// Whether a child may need several pages even where its rows would fit on one.
bool mayForcePageBreak(const VnInstance& child) {
  if (std::ranges::any_of(child.groups, [](const auto& group) { return group->newPage; })) return true;

  return hasNestedReports(child) && std::ranges::any_of(child.detail.objects, [](const auto& object) {
           const auto* const report = cast<VnReport>(object.get());
           return report && childOf(*report) && breaksAcrossPages(*report) && mayForcePageBreak(*childOf(*report));
         });
}

// Whoever makes an object as high as the bands in it does not know of the gaps below the headers, nor that each band is rounded to whole
// pixels. So the bands may be higher than the object by these gaps and a little more. That much is cut off at the end.
int heightToleranceOf(const VnInstance& child, const Target& target) {
  constexpr int thousandthsForRounding = 20;
  Scale inches = target.scale;
  inches.units = inchUnits;
  return int(child.headers.size()) * gapBelowHeader + inches.toPixelsY(thousandthsForRounding);
}

}  // namespace

PlacedReport::PlacedReport(const VnReport& report, const NestedRows& rows, const Target& parent, PagePosition origin, const Rect& wanted)
    : rows_(rows),
      target_(nestedTarget(report, rows.vantile, parent)),
      layout_(layoutOf(rows.vantile, *rows.view, target_)),
      rect_(wanted),
      headersHeight_(headersHeight(rows.vantile, target_.scale)),
      footerHeight_(bandHeight(rows.vantile.footer, target_.scale)),
      heightTolerance_(heightToleranceOf(rows.vantile, target_)) {
  const NewspaperColumns columns = newspaperColumnsOf(report, rows.vantile, parent, target_);
  columnCount_ = columns.count;
  columnWidth_ = columns.width;

  if (!growsWithRows(report)) {
    placeFirstPage(wanted.height());
  } else if (!breaksAcrossPages(report)) {
    // A layer has no height of its own.
    const int limit = report.band->height > 0 ? bandHeight(*report.band, parent.scale) - origin.offsetInBand(wanted.top) : wanted.height();
    placeFirstPage(std::clamp(limit, 0, naturalHeight()));
  } else if (origin.pageHeight > fixedBandsHeight()) {
    placeOnPages(origin, !report.trailFooter && isCompositeRoot(childLinkOf(rows.vantile)->parent));
  } else {
    rect_.bottom = rect_.top + naturalHeight();
  }
}

int PlacedReport::naturalHeight() const { return int(std::min<long>(layout_->height() + fixedBandsHeight(), Target::endlessPage)); }

int PlacedReport::fragmentCount() const {
  return parentPageHeight_ > 0 ? (int(layout_->pages().size()) + columnCount_ - 1) / columnCount_ : 1;
}

void PlacedReport::layOutOnPages(int pageHeight, int start) {
  target_.page.cy = pageHeight - fixedBandsHeight();
  target_.start.y = start;
  target_.shortPageCount = columnCount_;
  layout_ = layoutOf(rows_.vantile, *rows_.view, target_);
}

void PlacedReport::placeFirstPage(int height) {
  rect_.bottom = rect_.top + height;
  const bool isCutOff = naturalHeight() > height + heightTolerance_;
  const bool mayBreak = target_.hasSheets() && mayForcePageBreak(rows_.vantile);
  if (height <= fixedBandsHeight() || !(isCutOff || mayBreak)) return;

  target_.showsOnlyFirstPage = true;
  layOutOnPages(height + heightTolerance_, 0);
}

// The first row must fit between the headers and the footer. Of a row that no page can hold, the height of its band must fit.
int PlacedReport::heightNeededToBegin() const {
  const long wholeRow = layout_->nextBlockTop(0) + fixedBandsHeight();
  const long startOfRow = layout_->detailTop(0) + std::max(bandHeight(rows_.vantile.detail, target_.scale), 1) + fixedBandsHeight();
  return int(std::min<long>(wholeRow <= parentPageHeight_ ? wholeRow : startOfRow, parentPageHeight_));
}

void PlacedReport::placeOnPages(PagePosition origin, bool fillsLastPage) {
  int space = origin.spaceBelow(rect_.top);
  const bool fits = naturalHeight() <= space;
  if (fits && !mayForcePageBreak(rows_.vantile)) {
    rect_.bottom = rect_.top + (fillsLastPage ? space : naturalHeight());
    return;
  }

  parentPageHeight_ = origin.pageHeight;
  if (space <= fixedBandsHeight() || space < heightNeededToBegin()) {
    rect_.top += space;
    space = parentPageHeight_;
  }
  layOutOnPages(parentPageHeight_, parentPageHeight_ - space);

  // The footer of the last fragment follows the rows, unless a column before theirs is full.
  const long lastPageEnd = space + long(fragmentCount() - 1) * parentPageHeight_;
  const long lastTop = fragmentCount() > 1 ? lastPageEnd - parentPageHeight_ : 0;
  const bool hasFullColumn = (std::ssize(layout_->pages()) - 1) % columnCount_ > 0;
  const long rowsEnd = lastTop + layout_->height() - layout_->pages().back().top + fixedBandsHeight();
  rect_.bottom = rect_.top + int(std::min<long>(fillsLastPage || hasFullColumn ? lastPageEnd : rowsEnd, Target::endlessPage));
}

std::vector<PlacedReport::Fragment> PlacedReport::fragmentsBetween(int top, int bottom) const {
  std::vector<Fragment> fragments;
  const int firstPageTop = rect_.top - target_.start.y;
  const int first = parentPageHeight_ > 0 ? std::max(top - firstPageTop, 0) / parentPageHeight_ : 0;
  for (int index = first; index < fragmentCount(); index++) {
    Rect area = rect_;
    if (parentPageHeight_ > 0) {
      area.top = std::max(firstPageTop + index * parentPageHeight_, rect_.top);
      area.bottom = std::min(firstPageTop + (index + 1) * parentPageHeight_, rect_.bottom);
    }
    if (area.top >= bottom || area.bottom <= top) break;

    Fragment& fragment = fragments.emplace_back(Fragment{.rect = area});
    const std::span<const Page> pages = layout_->pages().subspan(std::size_t(index * columnCount_));
    for (int column = 0; column < columnCount_ && column < std::ssize(pages); column++) {
      fragment.viewports.push_back({.deviceRect = area, .scrollY = pages[std::size_t(column)].top, .newspaperColumn = column});
      area.left += columnWidth_;
    }
  }
  return fragments;
}

}  // namespace vn
