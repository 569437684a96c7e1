#include "vantile/window/viewport/preview.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// Everything that the division into sheets depends on.
struct SheetsKey {
  long definitionVersion = 0;
  const Rows* rows = nullptr;
  long rowsVersion = 0;
  DevMode paper{};
  bool hasMargins = true;

  bool operator==(const SheetsKey&) const = default;
};

struct PreviewState {
  // The position may lie beyond the sheets after a change, so it is read only through Preview.
  long sheetNumber = 0;
  Point offset{};

  bool fitsWindow = false;

  SheetsKey key{};
  std::shared_ptr<const Sheets> sheets{};
};

PreviewState& previewStateOf(VnInstance& vantile) { return vantile.state.get<PreviewState>(); }

bool showsRulers(const VnInstance& vantile) { return vantile.print.previewRulers && hasPrintMargins(vantile); }

Device letterPaperOnScreen() {
  Device paper = screenDevice();
  paper.horzRes = paper.logPixelsX * 17 / 2;
  paper.vertRes = paper.logPixelsY * 11;
  paper.physicalWidth = paper.horzRes;
  paper.physicalHeight = paper.vertRes;
  return paper;
}

// The scroll bars that are shown at present are not counted, because they come and go with the zoom that is being chosen.
Size areaForFittedSheet(VnInstance& vantile, long sheetCount) {
  Size area = sizeWithoutScrollBars(vantile);
  if (sheetCount > 1 && windowStyleOf(vantile) & VNS_VSCROLL) area.cx -= getSystemMetrics(SM_CXVSCROLL);
  return area;
}

}  // namespace

bool hasPrintMargins(const VnInstance& vantile) { return !(windowStyleOf(vantile) & VNS_NOPRINTMARGINS); }

std::shared_ptr<const Sheets> previewSheetsOf(VnInstance& vantile) {
  const std::shared_ptr<const Rows> rows = viewOf(vantile).displayedRows();
  const SheetsKey key{.definitionVersion = definitionVersion(vantile),
                      .rows = rows.get(),
                      .rowsVersion = rows->version(),
                      .paper = paperSettings(vantile),
                      .hasMargins = hasPrintMargins(vantile)};

  PreviewState& state = previewStateOf(vantile);
  if (!state.sheets || state.key != key) {
    const std::optional<Printer> printer = printerOf(vantile);
    state.sheets =
        std::make_shared<const Sheets>(vantile, printer ? printer->deviceFor(key.paper) : letterPaperOnScreen(), Target::preview);
    state.key = key;
  }
  return state.sheets;
}

Preview::Preview(VnInstance& vantile)
    : sheets_(previewSheetsOf(vantile)), frame_(previewFrameOf(sheets_->target(), showsRulers(vantile), vantile.print.previewZoom)) {
  const Rect area = contentArea(vantile);
  maxOffset_ = {std::max(frame_.size.cx - area.width(), 0), std::max(frame_.size.cy - std::max(area.height(), 1), 0)};

  const PreviewState& state = previewStateOf(vantile);
  sheetNumber_ = std::clamp(state.sheetNumber, 0L, sheetCount() - 1);
  offset_ = {std::clamp(state.offset.x, 0, maxOffset_.x), std::clamp(state.offset.y, 0, maxOffset_.y)};
}

Rect Preview::toClient(const Rect& rect) const {
  const Rect inFrame = Rect::spanning(frame_.fromPrinter({rect.left, rect.top}), frame_.fromPrinter({rect.right, rect.bottom}));
  return inFrame.offsetRect(-offset_.x, -offset_.y);
}

void storePreviewPosition(VnInstance& vantile, const ScrollPosition& position) {
  const Preview preview(vantile);
  const long y = std::clamp(position.y, 0L, preview.maxPosition());
  const int height = preview.frame().size.cy;

  PreviewState& state = previewStateOf(vantile);
  state.sheetNumber = y / height;
  state.offset = {std::clamp(position.x, 0, preview.maxOffset().x), std::min(int(y % height), preview.maxOffset().y)};

  const Preview moved(vantile);
  setRowsOfPage(viewOf(vantile), moved.sheets().rowsBeginningOn(moved.sheet().page));
}

void fitPreview(VnInstance& vantile) {
  // An expression that is evaluated while the rows are being laid out sees an empty layout, which must not turn the page.
  const Preview preview(vantile);
  if (preview.sheets().layout()->rowCount() != viewOf(vantile).rowCount()) return;

  if (previewStateOf(vantile).fitsWindow) {
    const Size area = areaForFittedSheet(vantile, preview.sheetCount());
    vantile.print.previewZoom = zoomToFit(preview.sheets().target(), showsRulers(vantile), area);
  }
  storePreviewPosition(vantile, Preview(vantile).position());
}

void storePreviewZoom(VnInstance& vantile, int zoom) {
  previewStateOf(vantile).fitsWindow = zoom < 0;
  vantile.print.previewZoom = std::max(zoom, 0);
}

PreviewMovement rewindPreview(VnInstance& vantile) {
  PreviewState& state = previewStateOf(vantile);
  const PreviewMovement movement{.isHorizontal = state.offset.x > 0, .isVertical = state.sheetNumber > 0 || state.offset.y > 0};
  state.sheetNumber = 0;
  state.offset = {};
  return movement;
}

}  // namespace vn
