#include "vantile/render/printing/sheets.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "vantile/render/layout/pageinfo.h"
#include "vantile/render/painting/paintbands.h"
#include "vantile/render/printing/strips.h"

namespace vn {

namespace {

int divideRoundingUp(int dividend, int divisor) { return (dividend + divisor - 1) / divisor; }

// The LayoutInfo of a sheet. Questions that do not concern the paper are passed on to the window.
class PaperInfo : public PageInfo {
 public:
  PaperInfo(VnInstance& vantile, const Target& paper, const SheetNumbers& numbers = {}, const VnDateTime& time = {})
      : PageInfo(vantile), paper_(paper), numbers_(numbers), time_(time) {}

  double page(long) const override { return numbers_.page; }
  double pageCount(long) const override { return numbers_.pageCount; }
  double pageAcross() const override { return numbers_.pageAcross; }
  double pageCountAcross() const override { return numbers_.pageCountAcross; }
  VnDateTime now() const override { return time_; }

  long currentRow() const override { return layoutInfoOf(vantile_).currentRow(); }
  std::optional<std::string> editText() const override { return layoutInfoOf(vantile_).editText(); }
  std::optional<std::string> describe(std::string_view request) const override { return layoutInfoOf(vantile_).describe(request); }

 private:
  Target target() const override { return paper_; }

  const Target& paper_;
  const SheetNumbers numbers_;
  const VnDateTime time_;
};

}  // namespace

Sheets::Sheets(VnInstance& vantile, const Device& printer, Target::Mode mode) : vantile_(vantile), target_(paperTarget(vantile, printer)) {
  target_.mode = mode;
  target_.stripWidth = std::max(target_.page.cx, 1);
  if (vantile.print.columns > 1) {
    target_.stripLefts = {0};
    placeNewspaperColumns();
  } else {
    target_.stripLefts = stripLeftsOf(vantile, target_);
  }
}

void Sheets::placeNewspaperColumns() {
  const int sheetWidth = target_.stripWidth;
  const int requestedColumns = vantile_.print.columns;
  const int requestedWidth = target_.scale.toPixelsX(vantile_.print.columnsWidth);
  columnDistance_ = requestedWidth > 0 ? std::min(requestedWidth, sheetWidth) : std::max(sheetWidth / requestedColumns, 1);

  // Columns that would begin beyond the edge of the paper are not used, because their rows would be lost.
  columnCount_ = std::min(requestedColumns, divideRoundingUp(sheetWidth, columnDistance_));
  target_.columnWidth = std::min(columnDistance_, sheetWidth - (columnCount_ - 1) * columnDistance_);
}

int Sheets::pageCount() const { return divideRoundingUp(int(layout()->pages().size()), columnCount_); }

int Sheets::pageOfRow(long row) const { return (layout()->pageOf(row).number - 1) / columnCount_; }

VisibleRows Sheets::rowsOn(int page) const {
  const std::vector<Viewport> columns = viewportsOf({.page = page});
  if (columns.empty()) return {};

  const std::shared_ptr<const Layout> rows = layout();
  return {rows->visibleRowsFrom(columns.front().scrollY).first, rows->visibleRowsFrom(columns.back().scrollY).end};
}

VisibleRows Sheets::rowsBeginningOn(int page) const {
  const std::vector<Viewport> columns = viewportsOf({.page = page});
  if (columns.empty()) return {};

  const std::shared_ptr<const Layout> rows = layout();
  return {rows->rowsStartingFrom(columns.front().scrollY).first, rows->rowsStartingFrom(columns.back().scrollY).end};
}

SheetNumbers Sheets::numbersOf(const Page& page, int strip) const {
  const int pagesOfLayout = int(PaperInfo(vantile_, target_).PageInfo::pageCount(page.firstRow));
  return {.page = divideRoundingUp(page.numberInSection, columnCount_),
          .pageCount = divideRoundingUp(pagesOfLayout, columnCount_),
          .pageAcross = strip + 1,
          .pageCountAcross = stripCount()};
}

SheetNumbers Sheets::numbersOn(Sheet sheet) const {
  return numbersOf(layout()->pages()[std::size_t(sheet.page) * std::size_t(columnCount_)], sheet.strip);
}

std::vector<Viewport> Sheets::viewportsOf(Sheet sheet) const {
  const std::shared_ptr<const Layout> rows = layout();
  const std::span<const Page> pages = rows->pages();
  const std::size_t first = std::size_t(sheet.page) * std::size_t(columnCount_);
  const Rect& margins = target_.margins;

  if (sheet.strip < 0 || sheet.strip >= stripCount()) return {};
  const int left = target_.stripLefts[std::size_t(sheet.strip)];

  std::vector<Viewport> viewports;
  for (int column = 0; column < columnCount_ && first + column < pages.size(); column++) {
    // A column is clipped by the right margin only, so that a title can extend over all columns.
    const Rect area{margins.left + column * columnDistance_, margins.top, margins.left + target_.stripWidth,
                    target_.device.vertRes - margins.bottom};
    viewports.push_back({.deviceRect = area, .scrollY = pages[first + column].top, .scrollX = left, .newspaperColumn = column});
  }
  return viewports;
}

void Sheets::paint(Dc& dc, Sheet sheet, const Region& dirtyRegion, const SheetHighlights& highlights) const {
  const VnDateTime time = target_.mode == Target::preview ? vm::currentDateTime() : startTime_;
  const std::shared_ptr<const Layout> rows = layout();
  View& view = viewOf(vantile_);

  for (const Viewport& viewport : viewportsOf(sheet)) {
    const Page& page = rows->pages()[std::size_t(sheet.page) * std::size_t(columnCount_) + std::size_t(viewport.newspaperColumn)];
    const PaperInfo info(vantile_, target_, numbersOf(page, sheet.strip), time);
    Evaluation evaluation(vantile_, view, info);

    PaintContext context{.dc = dc,
                         .vantile = vantile_,
                         .view = view,
                         .target = target_,
                         .evaluation = evaluation,
                         .strip = sheet.strip,
                         .dirtyRegion = dirtyRegion,
                         .pressedButton = highlights.pressedButton,
                         .isButtonDown = highlights.isButtonDown,
                         .selectedCells = highlights.selectedCells};
    context.dirtyRegion &= Region(viewport.deviceRect);
    paintBands(context, *rows, viewport);
  }
}

}  // namespace vn
