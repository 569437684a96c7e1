#include "vantile/window/scrolling/scroll.h"

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;

namespace {

constexpr int track = 10000;  // the range of every bar

ScrollPosition& stateOf(VnInstance& vantile) { return vantile.state.get<ScrollPosition>(); }

struct TopRow {  // what shows at the top, so that it can stay there
  long row = 0, hidden = 0;
};

struct Bar {
  int bar;
  unsigned style;  // without it there is none
  long page, reach, position, line = 0;
  int thumbSize() const { return int(page * track / std::max(page + reach, 1L)); }
  int thumb() const { return reach ? int((track - thumbSize()) * position / reach) : 0; }
  long positionAt(int thumb) const {
    const long rest = track - thumbSize();
    return rest ? std::min(long(double(thumb) * double(reach) / double(rest) + 0.99999), reach) : 0;
  }
};

int rightEdge(const VnObject& object) {
  if (const auto* line = cast<VnLine>(&object)) return std::max(line->x1.integer(), line->x2.integer());
  return object.sizeToDisplay ? 0 : object.x.integer() + object.width.integer();
}

int widthOf(VnInstance& vantile) {  // of all that shows, in pixels
  Evaluation at(vantile, viewOf(vantile), 0);
  int widest = 0;
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects)
      if (rightEdge(*object) > widest && evalInt(object->visible, at, 1)) widest = rightEdge(*object);
  const int closingLine = vantile.processing == gridStyle;
  return screenTargetOf(vantile).scale.toPixelsX(widest) + closingLine;
}

int summaryHeight(const VnInstance& vantile, const Scale& scale) {
  return vantile.summary.objects.empty() ? 0 : scale.toPixelsY(vantile.summary.height);
}

long reachInRow(VnInstance& vantile, const Layout& layout, const Target& screen) {
  const long row = std::max(currentCell(vantile).firstRowOfLine(), 0L), next = layout.firstRowOfNextLine(row);
  const long end = next < layout.rowCount() ? layout.blockTop(next) : layout.height() + summaryHeight(vantile, screen.scale);
  return std::max(end - layout.blockTop(row) - screen.page.cy, 0L);
}

long reachDown(VnInstance& vantile) {
  const Target screen = screenTargetOf(vantile);
  const auto layout = layoutOf(vantile, screen);
  const long page = layout->pageHeight();
  if (layout->rowCount() == 0 || page <= 0) return 0;
  if (isRowTallerThanWindow(vantile)) return reachInRow(vantile, *layout, screen);
  const long total = layout->height() + (vantile.groups.empty() ? summaryHeight(vantile, screen.scale) : 0);
  if (total <= page) return 0;
  if (total - layout->blockTop(layout->rowCount() - 1) >= page) return total - page;
  if (!vantile.groups.empty()) return (total - 1) / page * page;
  const long row = layout->rowAt(total - page);
  return layout->blockTop(layout->blockTop(row) < total - page ? layout->firstRowOfNextLine(row) : row);
}

Bar barDown(VnInstance& vantile) {
  const ScrollPosition& state = stateOf(vantile);
  const bool inRow = isRowTallerThanWindow(vantile);
  const long page = inRow ? screenTargetOf(vantile).page.cy : detailArea(vantile).height();
  return {SB_VERT, WS_VSCROLL, page, reachDown(vantile), inRow ? state.offsetInRow : state.y, std::max(page / 5, 1L)};
}

Bar barAcross(VnInstance& vantile) {
  const int page = screenTargetOf(vantile).page.cx;
  return {SB_HORZ, WS_HSCROLL, page, std::max(widthOf(vantile) - page, 0), stateOf(vantile).x, std::max(page / 8, 10)};
}

// The bar's coming and going changes the size of the window, and that is told.
void show(VnInstance& vantile, const Bar& bar) {
  if (!(windowStyleOf(vantile) & bar.style)) return;
  const Window window = windowOf(vantile);
  const ScrollInfo now = window.getScrollInfo(bar.bar);
  const ScrollInfo wanted = bar.reach ? ScrollInfo{0, track, bar.thumbSize(), bar.thumb()} : ScrollInfo{};
  if (now.max == wanted.max && now.page == wanted.page) return window.setScrollPos(bar.bar, wanted.pos);
  callForeign(vantile, [&] { window.setScrollInfo(bar.bar, wanted); });
}

void keepInRange(VnInstance& vantile) {
  ScrollPosition& state = stateOf(vantile);
  const long reach = reachDown(vantile), across = barAcross(vantile).reach;
  state.x = windowStyleOf(vantile) & VNS_RIGHTTOLEFT ? int(across) : int(std::clamp(long(state.x), 0L, across));
  if (isRowTallerThanWindow(vantile)) {
    const auto layout = screenLayout(vantile);
    const long row = std::clamp(currentCell(vantile).firstRowOfLine(), 0L, std::max(layout->rowCount() - 1, 0L));
    state.y = layout->rowCount() ? layout->blockTop(row) : 0;
    state.offsetInRow = int(std::clamp(long(state.offsetInRow), 0L, reach));
  } else {
    state.offsetInRow = 0;
    state.y = std::clamp(state.y, 0L, reach);
  }
  const auto layout = screenLayout(vantile);
  const long top = layout->rowAt(state.y);
  vantile.state.get<TopRow>() = {top, top < 0 ? 0 : state.y - layout->blockTop(top)};
}

}  // namespace

const ScrollPosition& scrollPositionOf(VnInstance& vantile) { return stateOf(vantile); }

ScrollPosition maxScrollPosition(VnInstance& vantile) { return {.y = barDown(vantile).reach, .x = int(barAcross(vantile).reach)}; }

void followTopRow(VnInstance& vantile, long changed, int by) {
  const TopRow& top = vantile.state.get<TopRow>();
  const auto layout = screenLayout(vantile);
  if (changed < top.row && top.row + by < layout->rowCount()) stateOf(vantile).y = layout->blockTop(top.row + by) + top.hidden;
}

bool isRowTallerThanWindow(VnInstance& vantile) {
  const Target screen = screenTargetOf(vantile);
  const bool areEqual = !vantile.detail.heightAutosize && viewOf(vantile).heightsVersion() == 0;
  return areEqual && screen.page.cy < screen.scale.toPixelsY(vantile.detail.height);
}

// In a window that has grown each bar may be there only for the room that the other one takes.
void hideUnneededScrollBars(VnInstance& vantile) {
  const Window window = windowOf(vantile);
  if (!window.getScrollInfo(SB_HORZ).max || !window.getScrollInfo(SB_VERT).max) return;
  const long room = screenTargetOf(vantile).page.cy + getSystemMetrics(SM_CYHSCROLL);
  const long height = screenLayout(vantile)->height() + summaryHeight(vantile, screenTargetOf(vantile).scale);
  const Bar across = barAcross(vantile);
  if (height > room || across.reach > getSystemMetrics(SM_CXVSCROLL)) return;
  callForeign(vantile, [&] { window.setScrollInfo(SB_HORZ, {}); });
  callForeign(vantile, [&] { window.setScrollInfo(SB_VERT, {}); });
}

// A bar takes room from the rows, which may need the other one then.
void updateScrollBars(VnInstance& vantile) {
  if (windowStyleOf(vantile) & (VNS_SILENT | VNS_NOACTIVATE)) return keepInRange(vantile);
  for (int pass = 0; pass < 2; pass++) {
    const Rect before = windowOf(vantile).getClientRect();
    keepInRange(vantile);
    show(vantile, barAcross(vantile));
    show(vantile, barDown(vantile));
    if (windowOf(vantile).getClientRect() == before) return;
  }
  keepInRange(vantile);
}

void scrollTo(VnInstance& vantile, ScrollPosition wanted) {
  ScrollPosition& state = stateOf(vantile);
  const ScrollPosition before = std::exchange(state, wanted);
  keepInRange(vantile);
  const ScrollPosition now = state;
  const long down = now.y + now.offsetInRow;
  const bool hasMovedDown = down != before.y + before.offsetInRow, hasMovedAcross = now.x != before.x;
  if (!hasMovedDown && !hasMovedAcross) return;
  refresh(vantile, {});
  updateScrollBars(vantile);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  const Scale scale = screenTargetOf(vantile).scale;
  if (hasMovedAcross) notify(vantile, scrolledHorizontally, scale.toUnitsX(now.x), 1);
  if (hasMovedDown) notify(vantile, scrolledVertically, scale.toUnitsY(int(down)));
}

std::pair<long, long> visibleRows(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  if (layout->rowCount() == 0) return {-1, -1};
  const long top = stateOf(vantile).y, end = top + layout->pageHeight();
  const long first = layout->rowAt(top), last = layout->rowAt(std::max(end - 1, top));
  const bool showsWhole = layout->detailTop(last) + layout->rowHeight(last) <= end;
  return {first, showsWhole || last <= first ? layout->firstRowOfNextLine(last) : last};
}

long rowsToFillWindow(VnInstance& vantile) {
  const Target screen = screenTargetOf(vantile);
  const int height = screen.scale.toPixelsY(vantile.detail.height);
  return height > 0 ? (screen.page.cy / height + 1) * std::max(vantile.rowsPerDetail, 1) : 1;
}

long nextPagePosition(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = stateOf(vantile).y, page = layout->pageHeight(), next = visibleRows(vantile).second;
  const long last = next < layout->rowCount() ? layout->blockTop(next) : layout->height();
  return last - top > page ? top + page : last;  // a row higher than the page goes on
}

long previousPagePosition(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = stateOf(vantile).y, wanted = top - layout->pageHeight();
  if (wanted <= 0) return 0;
  const long row = layout->rowAt(wanted), next = layout->firstRowOfNextLine(row);
  if (layout->blockTop(row) == wanted) return wanted;
  return next < layout->rowCount() && layout->blockTop(next) < top ? layout->blockTop(next) : wanted;
}

namespace {

long lineBelow(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = stateOf(vantile).y, page = layout->pageHeight(), row = layout->rowAt(top), next = layout->firstRowOfNextLine(row);
  const long end = next < layout->rowCount() ? layout->blockTop(next) : layout->height();
  return end - top > page ? top + std::max(page / 5, 1L) : end;
}

long lineAbove(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = stateOf(vantile).y;
  if (top <= 0) return 0;
  const long page = layout->pageHeight(), above = layout->blockTop(layout->rowAt(top - 1));
  return top - above > page ? top - std::max(page / 5, 1L) : above;
}

// Where rows begin, or inside one that is higher than the page.
long nearest(VnInstance& vantile, long position) {
  const auto layout = screenLayout(vantile);
  if (layout->rowCount() == 0) return 0;
  const long row = layout->rowAt(position), top = layout->blockTop(row),
             rest = layout->detailTop(row) + layout->rowHeight(row) - layout->pageHeight();
  return rest > top ? std::min(position, rest) : top;
}

long targetOf(const Bar& bar, int code, int thumb) {  // by pixels
  switch (code) {
    case SB_LINEUP:
      return bar.position - bar.line;
    case SB_LINEDOWN:
      return bar.position + bar.line;
    case SB_PAGEUP:
      return bar.position - bar.page;
    case SB_PAGEDOWN:
      return bar.position + bar.page;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
      return bar.positionAt(thumb);
    case SB_TOP:
      return 0;
    case SB_BOTTOM:
      return bar.reach;
    case scrollToPixelCode:
      return thumb;
    default:
      return bar.position;
  }
}

long targetDown(VnInstance& vantile, const Bar& bar, int code, int thumb) {
  switch (code) {
    case SB_LINEUP:
      return lineAbove(vantile);
    case SB_LINEDOWN:
      return lineBelow(vantile);
    case SB_PAGEUP:
      return previousPagePosition(vantile);
    case SB_PAGEDOWN:
      return nextPagePosition(vantile);
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
    case scrollToPixelCode:
      return nearest(vantile, targetOf(bar, code, thumb));
    default:
      return targetOf(bar, code, thumb);
  }
}

bool followsThumb(const VnInstance& vantile, int code) { return code != SB_THUMBTRACK || windowStyleOf(vantile) & VNS_LIVESCROLL; }

}  // namespace

Param onVerticalScroll(VnInstance& vantile, int code, int thumb) {
  if (!followsThumb(vantile, code)) return 0;
  ScrollPosition wanted = stateOf(vantile);
  const Bar bar = barDown(vantile);
  if (isRowTallerThanWindow(vantile)) {
    wanted.offsetInRow = int(targetOf(bar, code, thumb));
  } else {
    wanted.y = targetDown(vantile, bar, code, thumb);
    if (wanted.y >= bar.reach && retrievalOf(vantile).state() == Retrieval::pending && retrievalOf(vantile).fetchMore(code == SB_BOTTOM))
      if (code == SB_BOTTOM) wanted.y = reachDown(vantile);
  }
  scrollTo(vantile, wanted);
  return 0;
}

Param onHorizontalScroll(VnInstance& vantile, int code, int thumb) {
  if (!followsThumb(vantile, code) || (code > SB_THUMBTRACK && code != scrollToPixelCode)) return 0;
  ScrollPosition wanted = stateOf(vantile);
  wanted.x = int(targetOf(barAcross(vantile), code, thumb));
  scrollTo(vantile, wanted);
  return 0;
}

}  // namespace vn
