#include "vantile/render/nestedlayout.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "vantile/children/child.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/contentwidth.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/objectplacer.h"
#include "vantile/render/upperheadings.h"

namespace vn {

namespace {

bool isCompositeRoot(const VnInstance& vantile) { return vantile.processing == compositeStyle && !childLinkOf(vantile); }

// Whether a child may need several pages even where its rows would fit on one.
bool mayForcePageBreak(const VnInstance& child) {
  if (std::ranges::any_of(child.groups, [](const auto& group) { return group->newPage; })) return true;

  return hasNestedReports(child) && std::ranges::any_of(child.detail.objects, [](const auto& object) {
           const auto* const report = cast<VnReport>(object.get());
           return report && childOf(*report) && breaksAcrossPages(*report) && mayForcePageBreak(*childOf(*report));
         });
}

// Returns the target with an endless page. The columns of a grid avoid the edges of the sheets only if the object reaches one.
Target nestedTarget(const VnReport& report, const VnInstance& child, const Target& parent, int left, int width = 0) {
  Target target = parent;
  target.isNested = true;
  target.scale.units = child.units;
  target.start = {parent.start.x + left, 0};
  target.reportWidth = widthWithinParent(parent, left, width);
  target.page.cy = Target::endlessPage;

  const bool reachesEdge = target.start.x + parent.scale.toPixelsX(report.width.integer()) > parent.page.cx;
  if (!parent.hasSheets() || target.start.x < 0 || !(reachesEdge || child.processing == crosstabStyle)) target.page.cx = 0;
  return target;
}

// Whoever makes an object as high as the bands in it does not know of the gaps below the headers, nor that lengths are rounded to whole
// pixels, which the layout only levels out between its rows. So the bands may be higher than the object by these gaps and a little more.
// That much is cut off at the end.
int heightToleranceOf(const VnInstance& child, const Target& target) {
  constexpr int thousandthsForRounding = 20;
  Scale inches = target.scale;
  inches.units = inchUnits;
  return int(child.headers.size()) * gapBelowHeader + inches.toPixelsY(thousandthsForRounding);
}

NewspaperColumns columnsInObject(const VnReport& report, VnInstance& child, const Target& parent, const Target& target) {
  if (!target.hasSheets()) return {};

  // The edge of a sheet that the object reaches would cut the reports in the newspaper columns.
  const bool reachesEdge = target.page.cx > 0;
  if (reachesEdge && hasNestedReports(child)) return {};
  return newspaperColumnsOf(child, target, std::max(parent.scale.toPixelsX(report.width.integer()), 1));
}

}  // namespace

bool fillsObject(const VnInstance& child) { return child.processing == graphStyle || child.processing == oleStyle; }

bool growsWithRows(const VnReport& report) {
  const VnInstance* const child = childOf(report);
  return report.heightAutosize && !(child && fillsObject(*child));
}

bool breaksAcrossPages(const VnReport& report) {
  return growsWithRows(report) && report.band->kind == VnBand::detail && report.band->heightAutosize;
}

bool startsNewPage(const VnInstance& parent, const VnReport& report, const Target& target) {
  if (!report.newPage || !target.hasSheets() || !isCompositeRoot(parent) || !report.band->heightAutosize) return false;

  return std::ranges::any_of(report.band->objects, [&](const auto& other) {
    return other->type == VnObjectType::report && other->y.integer() < report.y.integer();
  });
}

int reportWidth(const VnReport& report, const Target& parent, Span place) {
  VnInstance* const child = childOf(report);
  if (!child || !(isGrid(*child) || hasNestedReports(*child))) return place.width();

  Target target = nestedTarget(report, *child, parent, place.left);

  // The line behind the last column is in the middle of the gap before the next.
  if (child->processing == crosstabStyle) return contentWidth(*child, target) + gapBetweenColumns(target.scale) / 2;
  if (target.page.cx == 0) return place.width();

  // The object becomes wider by as much as the columns of a grid, at any depth, have moved to avoid the edges of the sheets.
  const int widthOnSheets = contentWidth(*child, target);
  target.page.cx = 0;
  return place.width() + widthOnSheets - contentWidth(*child, target);
}

int drawnReportWidth(const VnReport& report, const Target& parent, Span place) {
  VnInstance* const child = childOf(report);
  if (!child) return 0;

  const int width = reportWidth(report, parent, place);
  if (fillsObject(*child) || report.border.integer() != 0) return width;

  const Target target = nestedTarget(report, *child, parent, place.left);
  const NewspaperColumns columns = columnsInObject(report, *child, parent, target);
  return std::min(width, (columns.count - 1) * columns.width + contentWidth(*child, target));
}

int widthWithinParent(const Target& parent, int left, int width) {
  return parent.reportWidth > left ? std::min(width, parent.reportWidth - left) : width;
}

PlacedReport::PlacedReport(const VnReport& report, const NestedRows& rows, const Target& parent, PagePosition origin, const Rect& wanted)
    : report_(report),
      rows_(rows),
      width_(reportWidth(report, parent, {wanted.left - origin.bandLeft, wanted.right - origin.bandLeft})),
      target_(nestedTarget(report, rows.vantile, parent, wanted.left - origin.bandLeft, width_)),
      layout_(layoutOf(rows.vantile, *rows.view, target_)),
      rect_(wanted),
      headersHeight_(headersHeight(rows.vantile, target_)),
      footerHeight_(bandHeight(rows.vantile.footer, target_.scale)),
      heightTolerance_(heightToleranceOf(rows.vantile, target_)) {
  const NewspaperColumns columns = columnsInObject(report, rows.vantile, parent, target_);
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
  if (height <= fixedBandsHeight()) return;

  const bool isCutOff = naturalHeight() > height + heightTolerance_;
  const bool mayBreak = target_.hasSheets() && mayForcePageBreak(rows_.vantile);
  if (!isCutOff && !mayBreak) return;

  const int available = height - fixedBandsHeight();
  const long lastRow = isCutOff && !mayBreak && columnCount_ == 1 ? lastWholeLineAbove(available) : -1;
  if (lastRow < 0) return layOutOnPages(height + heightTolerance_, 0);

  // The page is high enough for the bands below the last line, but if these are cut off, they are left out.
  const long end = layout_->nextBlockTop(lastRow);
  if (end > available + heightTolerance_) rowsHeight_ = int(std::min<long>(layout_->detailBottom(lastRow), available));
  layOutOnPages(int(end) + fixedBandsHeight(), 0);
}

// Whether the objects of a line end above a position in the layout. The band below them need not.
bool PlacedReport::isLineWholeAbove(long row, long limit) const {
  if (layout_->detailBottom(row) <= limit + heightTolerance_) return true;

  Evaluation evaluation(rows_.vantile, *rows_.view, row);
  const std::shared_ptr<BandObjects> objects = bandObjectsOf(rows_.vantile, rows_.vantile.detail, target_);
  objects->placer.placeObjects(evaluation, layout_->firstRowOfNextLine(row));
  return std::ranges::all_of(rows_.vantile.detail.objects, [&](const auto& object) {
    const Rect rect = objects->placer.rectOf(*object, objects->appearances.frameOf(*object, evaluation));
    return layout_->detailTop(row) + rect.bottom <= limit || !objects->placer.isVisible(*object, evaluation);
  });
}

// Returns the first row of the line, or -1 if there are no rows. The first line counts as whole, because its beginning says more than an
// empty object.
long PlacedReport::lastWholeLineAbove(long limit) const {
  const long row = layout_->rowAt(limit - 1);
  return row <= 0 || isLineWholeAbove(row, limit) ? row : layout_->firstRowOfLine(row - 1);
}

// The first row must fit between the headers and the footer. Of a row that no page can hold, the height of its band must fit, or half a
// page if not even the band does. A sheet of labels that is too high begins its own page.
int PlacedReport::heightNeededToBegin() const {
  const long wholeRow = layout_->nextBlockTop(0) + fixedBandsHeight();
  const long startOfRow = layout_->detailTop(0) + std::max(bandHeight(rows_.vantile.detail, target_.scale), 1) + fixedBandsHeight();
  for (const long height : {wholeRow, startOfRow}) {
    if (height <= parentPageHeight_) return int(height);
  }
  return rows_.vantile.processing == labelStyle ? parentPageHeight_ : parentPageHeight_ / 2;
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
  const long lastPageTop = layout_->pages().back().top;
  const long rowsEnd = lastTop + layout_->repeatedHeadersHeightAt(lastPageTop) + layout_->height() - lastPageTop + fixedBandsHeight();
  rect_.bottom = rect_.top + int(std::min<long>(fillsLastPage || hasFullColumn ? lastPageEnd : rowsEnd, Target::endlessPage));
}

std::vector<PlacedReport::Fragment> PlacedReport::fragmentsBetween(int top, int bottom) const {
  std::vector<Fragment> fragments;
  const int firstPageTop = rect_.top - target_.start.y;
  const int first = parentPageHeight_ > 0 ? std::max(top - firstPageTop, 0) / parentPageHeight_ : 0;
  for (int index = first; index < fragmentCount(); index++) {
    Rect area = rect_;
    area.right = area.left + width_;
    if (parentPageHeight_ > 0) {
      area.top = std::max(firstPageTop + index * parentPageHeight_, rect_.top);
      area.bottom = std::min(firstPageTop + (index + 1) * parentPageHeight_, rect_.bottom);
    }
    if (area.top >= bottom || area.bottom <= top) break;

    Fragment& fragment = fragments.emplace_back(Fragment{.rect = area});
    const std::size_t firstPage = std::size_t(index * columnCount_);
    const std::span<const Page> pages = layout_->pages().subspan(firstPage);
    for (int column = 0; column < columnCount_ && column < std::ssize(pages); column++) {
      const bool hasNext = column + 1 < columnCount_ && column + 1 < std::ssize(pages);
      fragment.viewports.push_back({.deviceRect = area,
                                    .scrollY = pages[std::size_t(column)].top,
                                    .rowsHeight = rowsHeight_,
                                    .newspaperColumn = column,
                                    .nextNewspaperColumn = hasNext ? area.left + columnWidth_ : Scale::maxPixels,
                                    .rowsOfPage = layout_->rowsBeginningOnPages(firstPage, std::size_t(columnCount_))});
      area.left += columnWidth_;
    }
  }
  return fragments;
}

}  // namespace vn
