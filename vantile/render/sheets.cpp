#include "vantile/render/sheets.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "vantile/render/labels.h"
#include "vantile/render/nestedlayout.h"
#include "vantile/render/objectplacer.h"
#include "vantile/render/pageinfo.h"
#include "vantile/render/paintbands.h"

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

// Checks whether the pages of a layout have space for each line of text in the rows, and in the nested reports that run on over the pages.
class SpaceCheck {
 public:
  SpaceCheck(VnInstance& vantile, View& view, const Target& target, const Layout& layout)
      : vantile_(vantile), view_(view), target_(target), layout_(layout), inUse_(vantile) {}

  bool hasSpaceForRows() const;

 private:
  std::vector<PlacedBand> dividedBands() const;
  bool hasSpaceForTexts(const PlacedBand& placed) const;
  bool hasSpaceForReport(const VnReport& report, long row, const Rect& rect) const;

  VnInstance& vantile_;
  View& view_;
  const Target& target_;
  const Layout& layout_;

  // An expression can call a function of the host, which must not change the objects meanwhile.
  const DefinitionInUse inUse_;
};

bool SpaceCheck::hasSpaceForRows() const {
  return std::ranges::all_of(dividedBands(), [&](const PlacedBand& placed) { return hasSpaceForTexts(placed); });
}

// Returns the bands that no page can hold. Whatever fits on a page is printed whole.
std::vector<PlacedBand> SpaceCheck::dividedBands() const {
  std::vector<PlacedBand> bands;
  long lastRow = -1;
  for (const Page& page : layout_.pages()) {
    if (!page.continuesRow || page.firstRow == lastRow) continue;
    lastRow = page.firstRow;

    const Rect endlessArea{0, 0, 1, Target::endlessPage};
    const PageGeometry geometry(vantile_, view_, target_, layout_, {.deviceRect = endlessArea, .scrollY = page.top});
    std::ranges::copy_if(geometry.rowBands(), std::back_inserter(bands),
                         [&](const PlacedBand& placed) { return placed.rect.height() > layout_.heightForDividedRow(); });
  }
  return bands;
}

bool SpaceCheck::hasSpaceForTexts(const PlacedBand& placed) const {
  const VnBand& band = *placed.band;
  if (isLabelBand(vantile_, band)) return labelRect(vantile_.label, 0, target_.scale).height() <= layout_.heightForDividedRow();

  const std::shared_ptr<BandObjects> objects = bandObjectsOf(vantile_, band, target_);
  Evaluation evaluation(vantile_, view_, placed.row);
  objects->placer.placeObjects(evaluation, placed.endRow, band.kind == VnBand::detail ? layout_.positionOf(placed.row) : PagePosition{});
  if (objects->placer.heightOfHighestText(evaluation) > layout_.heightForDividedRow()) return false;

  return std::ranges::all_of(band.objects, [&](const auto& object) {
    const auto* const report = cast<VnReport>(object.get());
    if (!report || !breaksAcrossPages(*report) || !objects->placer.isVisible(*report, evaluation)) return true;
    return hasSpaceForReport(*report, placed.row, objects->placer.rectOf(*report, objects->appearances.of(*report, evaluation)));
  });
}

bool SpaceCheck::hasSpaceForReport(const VnReport& report, long row, const Rect& rect) const {
  const std::optional<NestedRows> rows = findNestedRows(view_, row, report);
  if (!rows) return true;

  const PlacedReport placed(report, *rows, target_, layout_.positionOf(row), rect);
  return placed.fixedBandsHeight() < layout_.heightForDividedRow() &&
         SpaceCheck(rows->vantile, *rows->view, placed.target(), placed.layout()).hasSpaceForRows();
}

}  // namespace

bool hasSpaceForRows(VnInstance& vantile, const Target& paper) {
  if (paper.page.cy <= 0) return false;

  const std::shared_ptr<const Layout> layout = layoutOf(vantile, paper);
  return SpaceCheck(vantile, viewOf(vantile), paper, *layout).hasSpaceForRows();
}

Sheets::Sheets(VnInstance& vantile, const Device& printer, Target::Mode mode) : vantile_(vantile), target_(paperTarget(vantile, printer)) {
  target_.mode = mode;
}

const NewspaperColumns& Sheets::columns() const {
  if (!columns_) {
    // Measuring the rows evaluates expressions, which may ask for their page.
    columns_ = NewspaperColumns{};
    columns_ = newspaperColumnsOf(vantile_, target_, std::max(target_.page.cx, 1));
  }
  return *columns_;
}

const PageStrips& Sheets::strips() const {
  if (!strips_) {
    // Finding the strips evaluates expressions, which may ask for their number.
    strips_ = {.width = target_.page.cx};
    if (columnCount() == 1) {
      std::optional<PaperInfo> info;
      strips_ = divideIntoStrips(vantile_, target_, [&](const Page& page) -> const LayoutInfo& {
        return info.emplace(vantile_, target_, numbersOf(page, /*strip=*/0), startTime_);
      });
    }
  }
  return *strips_;
}

std::vector<int> Sheets::stripsToPrint(int page) const {
  if (stripCount() == 1) return {0};

  const std::shared_ptr<const Layout> rows = layout();
  if (knownLayout_.lock() != rows) knownStrips_.clear();
  knownLayout_ = rows;

  const auto known = knownStrips_.find(page);
  if (known != knownStrips_.end()) return known->second;

  std::vector<int> result;
  for (int strip = 0; strip < stripCount(); strip++) {
    if (showsContent({page, strip})) result.push_back(strip);
  }
  if (result.empty()) result.push_back(0);
  return knownStrips_[page] = result;
}

bool Sheets::showsContent(Sheet sheet) const {
  platform::Bitmap unused(1, 1);
  Dc dc(unused);
  bool hasContent = false;
  paint(dc, sheet, Rect{0, 0, target_.device.horzRes, target_.device.vertRes}, {}, &hasContent);
  return hasContent;
}

int Sheets::pageCount() const { return divideRoundingUp(int(layout()->pages().size()), columnCount()); }

int Sheets::pageOfRow(long row) const { return (layout()->pageOf(row).number - 1) / columnCount(); }

VisibleRows Sheets::rowsOn(int page) const {
  const std::vector<Viewport> columns = viewportsOf({.page = page});
  if (columns.empty()) return {};

  const std::shared_ptr<const Layout> rows = layout();
  return {rows->visibleRowsFrom(columns.front().scrollY).first, rows->visibleRowsFrom(columns.back().scrollY).end};
}

VisibleRows Sheets::rowsBeginningOn(int page) const {
  return layout()->rowsBeginningOnPages(std::size_t(page) * std::size_t(columnCount()), std::size_t(columnCount()));
}

SheetNumbers Sheets::numbersOf(const Page& page, int strip) const {
  const int pagesOfLayout = int(PaperInfo(vantile_, target_).PageInfo::pageCount(page.firstRow));
  const std::vector<int> printed = stripsToPrint((page.number - 1) / columnCount());
  return {.page = divideRoundingUp(page.numberInSection, columnCount()),
          .pageCount = divideRoundingUp(pagesOfLayout, columnCount()),
          .pageAcross = std::max(int(std::ranges::upper_bound(printed, strip) - printed.begin()), 1),
          .pageCountAcross = int(printed.size())};
}

SheetNumbers Sheets::numbersOn(Sheet sheet) const {
  return numbersOf(layout()->pages()[std::size_t(sheet.page) * std::size_t(columnCount())], sheet.strip);
}

std::vector<Viewport> Sheets::viewportsOf(Sheet sheet) const {
  const std::shared_ptr<const Layout> rows = layout();
  const std::span<const Page> pages = rows->pages();
  const std::size_t first = std::size_t(sheet.page) * std::size_t(columnCount());
  const Rect& margins = target_.margins;

  if (sheet.strip < 0 || sheet.strip >= stripCount()) return {};
  const int left = strips().lefts[std::size_t(sheet.strip)];

  std::vector<Viewport> viewports;
  for (int column = 0; column < columnCount() && first + column < pages.size(); column++) {
    // A column is clipped by the right margin only, so that a title can extend over all columns.
    const Rect area{margins.left + column * columns().width, margins.top, margins.left + strips().width,
                    target_.device.vertRes - margins.bottom};
    const bool hasNext = column + 1 < columnCount() && first + column + 1 < pages.size();
    viewports.push_back({.deviceRect = area,
                         .scrollY = pages[first + column].top,
                         .scrollX = left,
                         .newspaperColumn = column,
                         .nextNewspaperColumn = hasNext ? area.left + columns().width : Scale::maxPixels,
                         .strip = stripCount() > 1 ? VisibleStrip{&strips(), sheet.strip, margins.left} : VisibleStrip{},
                         .rowsOfPage = rowsBeginningOn(sheet.page)});
  }
  return viewports;
}

void Sheets::paint(Dc& dc, Sheet sheet, const Region& dirtyRegion, const SheetHighlights& highlights) const {
  paint(dc, sheet, dirtyRegion, highlights, /*hasContent=*/nullptr);
}

void Sheets::paint(Dc& dc, Sheet sheet, const Region& dirtyRegion, const SheetHighlights& highlights, bool* hasContent) const {
  const VnDateTime time = target_.mode == Target::preview ? vm::currentDateTime() : startTime_;
  const std::shared_ptr<const Layout> rows = layout();
  View& view = viewOf(vantile_);

  for (const Viewport& viewport : viewportsOf(sheet)) {
    const Page& page = rows->pages()[std::size_t(sheet.page) * std::size_t(columnCount()) + std::size_t(viewport.newspaperColumn)];
    const SheetNumbers numbers = hasContent ? SheetNumbers{.page = sheet.page + 1} : numbersOf(page, sheet.strip);
    const PaperInfo info(vantile_, target_, numbers, time);
    Evaluation evaluation(vantile_, view, info);

    PaintContext context{.dc = dc,
                         .vantile = vantile_,
                         .view = view,
                         .target = target_,
                         .evaluation = evaluation,
                         .dirtyRegion = dirtyRegion,
                         .pressedButton = highlights.pressedButton,
                         .isButtonDown = highlights.isButtonDown,
                         .selectedCells = highlights.selectedCells,
                         .hasContent = hasContent};
    context.dirtyRegion &= Region(withSpaceForBorders(viewport.deviceRect, target_));
    paintBands(context, *rows, viewport);
  }
}

}  // namespace vn
