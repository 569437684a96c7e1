#include "vantile/window/mouse/margindrag.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "vantile/rows/notifications.h"
#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

struct DraggableMargin {
  int VnPrint::*setting;
  int VnPrint::*oppositeSetting;

  // The edge of PreviewFrame::insideMargins at which the marker stands.
  int Rect::*edge;

  bool movesHorizontally() const { return edge == &Rect::left || edge == &Rect::right; }
  bool isAtStart() const { return edge == &Rect::left || edge == &Rect::top; }

  // These select the coordinate that changes when the margin is dragged, or the other one.
  int along(Point point) const { return movesHorizontally() ? point.x : point.y; }
  int along(Size size) const { return movesHorizontally() ? size.cx : size.cy; }
  int across(Point point) const { return movesHorizontally() ? point.y : point.x; }
  int across(Size size) const { return movesHorizontally() ? size.cy : size.cx; }
};

constexpr DraggableMargin draggableMargins[] = {
    {&VnPrint::marginLeft, &VnPrint::marginRight, &Rect::left},
    {&VnPrint::marginRight, &VnPrint::marginLeft, &Rect::right},
    {&VnPrint::marginTop, &VnPrint::marginBottom, &Rect::top},
    {&VnPrint::marginBottom, &VnPrint::marginTop, &Rect::bottom},
};

Point pointInFrame(const Preview& preview, Point point) { return {point.x + preview.offset().x, point.y + preview.offset().y}; }

bool isOnMarker(const DraggableMargin& margin, const PreviewFrame& frame, Point point) {
  constexpr int reach = 2;
  const int distance = margin.along(point) - frame.insideMargins().*margin.edge;
  const int depth = std::min(margin.across(point), margin.across(frame.size) - 1 - margin.across(point));
  return distance >= -reach && distance < reach && depth >= 0 && depth < margin.across(frame.rulers);
}

class MarginDrag : public Drag {
 public:
  MarginDrag(VnInstance& vantile, const DraggableMargin& margin, Point start)
      : vantile_(vantile), margin_(margin), start_(start), pointer_(start) {}

  void moveTo(Point point) override {
    windowOf(vantile_).invalidateRect(guideLine());
    pointer_ = point;
    windowOf(vantile_).invalidateRect(guideLine());
  }

  void paint(Dc& dc) const override { dc.invertRgn(guideLine()); }

  // A click without a move leaves the margin alone, although it is rarely exactly on it.
  void drop(Point point) override {
    if (margin_.along(point) == margin_.along(start_)) return;

    vantile_.print.*margin_.setting = marginAt(point);
    vantile_.isSyntaxModified = true;
    markDefinitionChanged(vantile_);
    refresh(vantile_, Effects::device);
    notify(vantile_, previewMarginChanged);
  }

  bool survivesDefinitionChange() const override { return true; }

 private:
  Rect guideLine() const {
    const Rect area = contentArea(vantile_);
    const auto [x, y] = pointer_;
    return margin_.movesHorizontally() ? Rect{x, area.top, x + 1, area.bottom} : Rect{area.left, y, area.right, y + 1};
  }

  // Returns the margin in the units of the definition. It stops short of the opposite margin.
  int marginAt(Point point) const {
    const Preview preview(vantile_);
    const PreviewFrame& frame = preview.frame();
    const int position = margin_.along(pointInFrame(preview, point));
    const int fromEdge = margin_.isAtStart() ? position + 1 : margin_.along(frame.size) - position;
    const int wanted = (fromEdge - margin_.along(frame.rulers)) * unscaledPreviewZoom / frame.zoom;

    const Target& paper = preview.sheets().target();
    const Scale unzoomed{.units = vantile_.units, .screenDpiX = paper.scale.screenDpiX, .screenDpiY = paper.scale.screenDpiY};
    const Size printable{paper.device.horzRes * unzoomed.screenDpiX / paper.device.logPixelsX,
                         paper.device.vertRes * unzoomed.screenDpiY / paper.device.logPixelsY};
    const int opposite = std::max(vantile_.print.*margin_.oppositeSetting, 0);
    const int limit = margin_.along(printable) - margin_.along(Size{unzoomed.toPixelsX(opposite), unzoomed.toPixelsY(opposite)});

    const int pixels = std::max(wanted > limit ? limit - 1 : wanted, 0);
    return margin_.movesHorizontally() ? unzoomed.toUnitsX(pixels) : unzoomed.toUnitsY(pixels);
  }

  VnInstance& vantile_;
  const DraggableMargin& margin_;
  const Point start_;
  Point pointer_;
};

}  // namespace

std::optional<Handle> findMarginHandle(VnInstance& vantile, Point point) {
  if (!isInPreview(vantile)) return std::nullopt;

  const Preview preview(vantile);
  for (const DraggableMargin& margin : draggableMargins) {
    if (!isOnMarker(margin, preview.frame(), pointInFrame(preview, point))) continue;
    return Handle{.cursor = loadDragPointer(margin.movesHorizontally() ? DragPointer::columnBorder : DragPointer::rowBorder),
                  .begin = [&vantile, &margin, point] { return std::make_shared<MarginDrag>(vantile, margin, point); }};
  }
  return std::nullopt;
}

}  // namespace vn
