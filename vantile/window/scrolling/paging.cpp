#include "vantile/window/scrolling/paging.h"

#include <algorithm>
#include <limits>
#include <string>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/window/messages.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scrollaxis.h"
#include "vantile/window/scrolling/scrollto.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// ---- Fetching rows ----

void fetchRowsThroughRow(VnInstance& vantile, long row) {
  while (row >= viewOf(vantile).rowCount() && hasRemainingRows(vantile) && fetchMoreRows(vantile)) continue;
}

// ---- Moving ----

constexpr int endOfFrame = std::numeric_limits<int>::max();

// The sheet and the offset are limited to what exists. The owner may leave the preview while rows are fetched.
void showSheet(VnInstance& vantile, long sheetNumber, Point offset) {
  fetchRowsThroughSheet(vantile, sheetNumber);
  if (!isInPreview(vantile)) return;

  const Preview preview(vantile);
  const int offsetY = std::clamp(offset.y, 0, preview.maxOffset().y);
  scrollTo(vantile, {.x = offset.x, .y = preview.positionOf(std::clamp(sheetNumber, 0L, preview.sheetCount() - 1), offsetY)});
}

// A step stops at the edge of the sheet, and only the next one turns the page.
void stepThroughSheets(VnInstance& vantile, int distance) {
  const Preview preview(vantile);
  const long sheet = preview.sheetNumber();
  const auto [x, y] = preview.offset();
  if (distance > 0 && y == preview.maxOffset().y && sheet + 1 < preview.sheetCount()) return showSheet(vantile, sheet + 1, {x, 0});
  if (distance < 0 && y == 0 && sheet > 0) return showSheet(vantile, sheet - 1, {x, endOfFrame});
  showSheet(vantile, sheet, {x, y + distance});
}

void showPosition(VnInstance& vantile, long position) {
  const Preview preview(vantile);
  const int height = preview.frame().size.cy;
  position = std::clamp(position, 0L, preview.maxPosition());
  showSheet(vantile, position / height, {preview.offset().x, int(position % height)});
}

void showLastPage(VnInstance& vantile, Point offset) {
  const auto sheets = previewSheetsOf(vantile);
  showSheet(vantile, long(sheets->pageCount() - 1) * sheets->stripCount(), offset);
}

void showRow(VnInstance& vantile, long row, Point offset) {
  fetchRowsThroughRow(vantile, row);
  const auto sheets = previewSheetsOf(vantile);
  if (row >= sheets->layout()->rowCount()) return showLastPage(vantile, offset);
  showSheet(vantile, long(sheets->pageOfRow(row)) * sheets->stripCount(), offset);
}

// ---- The page tip ----

struct PageTip {
  Window window{};
};

// The tip is a static control, so that it can never take the focus.
void showPageTip(VnInstance& vantile) {
  constexpr Size tipSize{80, 25};
  constexpr int distanceFromRight = 100;

  // In a very small window the tip would cover the scroll bar.
  const Rect area = contentArea(vantile);
  if (area.height() < tipSize.cy || area.width() < distanceFromRight) return closePageTip(vantile);

  Window& tip = vantile.state.get<PageTip>().window;
  if (!tip)
    tip = createWindow({.className = "static", .style = WS_CHILD | WS_VISIBLE | WS_BORDER | SS_CENTER, .parent = windowOf(vantile)});
  tip.moveWindow(area.right - distanceFromRight, std::min(area.height() / 2, area.height() - tipSize.cy), tipSize.cx, tipSize.cy);

  const Preview preview(vantile);
  const std::string text = "Page: " + std::to_string(preview.sheets().numbersOn(preview.sheet()).page);
  callForeign(vantile, [&] { tip.setWindowText(text); });
}

}  // namespace

void scrollPreview(VnInstance& vantile, int code, long position) {
  constexpr int linesPerWindow = 5;
  const int windowHeight = std::max(contentArea(vantile).height(), 1);
  const int lineHeight = std::max(windowHeight / linesPerWindow, 1);
  if (code != SB_THUMBTRACK) closePageTip(vantile);

  switch (code) {
    case SB_LINEUP:
      return stepThroughSheets(vantile, -lineHeight);
    case SB_LINEDOWN:
      return stepThroughSheets(vantile, lineHeight);
    case SB_PAGEUP:
      return stepThroughSheets(vantile, -windowHeight);
    case SB_PAGEDOWN:
      return stepThroughSheets(vantile, windowHeight);
    case SB_BOTTOM:
      fetchRemainingRows(vantile);
      return showPosition(vantile, Preview(vantile).maxPosition());
    case SB_TOP:
    case SB_THUMBPOSITION:
    case scrollToPixelCode:
      return showPosition(vantile, position);
    case SB_THUMBTRACK:
      showPosition(vantile, position);
      if (isInPreview(vantile)) showPageTip(vantile);
      return;
  }
}

NavigationResult navigatePreview(VnInstance& vantile, NavigationAction action, long argument) {
  const Preview preview(vantile);
  const long sheet = preview.sheetNumber();
  const long firstStrip = sheet - preview.sheet().strip;
  const Point offset = preview.offset();

  switch (action) {
    case NavigationAction::priorRow:
    case NavigationAction::nextRow:
      scrollPreview(vantile, action == NavigationAction::nextRow ? SB_LINEDOWN : SB_LINEUP, 0);
      break;
    case NavigationAction::firstColumn:
      showSheet(vantile, firstStrip, {0, offset.y});
      break;
    case NavigationAction::lastColumn:
      showSheet(vantile, firstStrip + preview.sheets().stripCount() - 1, {endOfFrame, offset.y});
      break;
    case NavigationAction::firstRow:
      showSheet(vantile, 0, {offset.x, 0});
      break;
    case NavigationAction::lastRow:
      showLastPage(vantile, offset);
      break;
    case NavigationAction::priorPage:
      showSheet(vantile, sheet - 1, {offset.x, sheet > 0 ? offset.y : 0});
      break;
    case NavigationAction::nextPage:
      showSheet(vantile, sheet + 1, offset);
      break;
    case NavigationAction::toRow:
      showRow(vantile, std::max(argument, 1L) - 1, offset);
      break;
    default:
      return NavigationResult::atEdge;
  }
  return NavigationResult::done;
}

void closePageTip(VnInstance& vantile) {
  const Window tip = std::exchange(vantile.state.get<PageTip>().window, {});
  if (tip) callForeign(vantile, [&] { tip.destroyWindow(); });
}

}  // namespace vn
