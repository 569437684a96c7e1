#include "vantile/render/printing/previewframe.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "hostapi/formats/localesettings.h"
#include "platform/draw/font.h"
#include "platform/draw/lengthunits.h"

namespace vn {

using namespace platform;

namespace {

// A ruler is three sixteenths of an inch thick.
int rulerThickness(int dpi) { return dpi / 4 * 12 / 16; }

// The frame along one axis.
struct FrameAxis {
  int length;
  int startMargin;
  int endMargin;
};

// The lengths of a sheet along one axis, in pixels of the printer. The margins lie inside the printable area.
struct PrinterAxis {
  int dpi;
  int length;
  int printableOffset;
  int printableLength;
  int startMargin;
  int endMargin;
};

FrameAxis frameAxisOf(const PrinterAxis& printer, int screenDpi, int ruler, int zoom) {
  const auto onScreen = [&](long pixels) { return int(pixels * screenDpi / printer.dpi); };
  const auto zoomed = [&](long pixels) { return int(pixels * zoom / unscaledPreviewZoom); };

  const int startBorder = onScreen(printer.printableOffset);
  const int printable = onScreen(printer.printableLength);
  const int endBorder = std::max(onScreen(printer.length) - startBorder - printable, 0);
  return {.length = std::max(zoomed(startBorder + printable + endBorder), 1) + 2 * ruler,
          .startMargin = zoomed(onScreen(printer.startMargin) + startBorder) + ruler,
          .endMargin = zoomed(onScreen(printer.endMargin) + endBorder) + ruler};
}

// The ticks are sixteenths of an inch or millimetres.
int tickLength(int thickness, int tick, bool isMetric) {
  const int labelled = thickness * 7 / 8;
  const int unit = thickness * 3 / 4;
  if (isMetric) return tick % 10 == 0 ? labelled : unit * (tick % 5 == 0 ? 12 : 6) / 16;

  if (tick % 16 == 0) return labelled;
  if (tick % 8 == 0) return unit * 15 / 16;
  if (tick % 4 == 0) return unit * 12 / 16;
  return unit * (tick % 2 == 0 ? 9 : 6) / 16;
}

// One of the four rulers. A point on it is given by its distance along the edge of the frame and its depth from that edge.
struct Ruler {
  bool isHorizontal;

  // The coordinate of the frame's edge, and the direction that leads into the sheet, which is 1 or -1.
  int edge;
  int inwards;

  Point at(int along, int depth) const {
    const int across = edge + depth * inwards;
    return isHorizontal ? Point{along, across} : Point{across, along};
  }
};

class RulerPainter {
 public:
  RulerPainter(Dc& dc, const PreviewFrame& frame, Point origin, bool isMetric)
      : dc_(dc), frame_(frame), origin_(origin), isMetric_(isMetric) {}

  void paintAll() {
    constexpr int labelPoints = 7;
    dc_.selectObject(Font({.height = -labelPoints * screenDevice().logPixelsY / pointsPerInch, .faceName = "Arial"}));
    dc_.setTextColor(blackColor);
    dc_.setBkMode(TRANSPARENT);

    const Ruler rulers[] = {{.isHorizontal = true, .edge = 0, .inwards = 1},
                            {.isHorizontal = true, .edge = frame_.size.cy - 1, .inwards = -1},
                            {.isHorizontal = false, .edge = 0, .inwards = 1},
                            {.isHorizontal = false, .edge = frame_.size.cx - 1, .inwards = -1}};
    const Rect inside = frame_.insideMargins();
    for (const Ruler& ruler : rulers) {
      paintTicks(ruler);
      paintMarker(ruler, ruler.isHorizontal ? inside.left : inside.top);
      paintMarker(ruler, ruler.isHorizontal ? inside.right : inside.bottom);
    }
  }

 private:
  int thicknessOf(const Ruler& ruler) const { return ruler.isHorizontal ? frame_.rulers.cy : frame_.rulers.cx; }

  Point pointOn(const Ruler& ruler, int along, int depth) const {
    const Point point = ruler.at(along, depth);
    return {origin_.x + point.x, origin_.y + point.y};
  }

  void paintTicks(const Ruler& ruler) {
    constexpr double millimetresPerInch = 25.4;
    constexpr int zoomOfAllTicks = 50;
    const int ticksPerLabel = isMetric_ ? 10 : 16;
    const int dpi = ruler.isHorizontal ? screenDevice().logPixelsX : screenDevice().logPixelsY;
    const double spacing = dpi / (isMetric_ ? millimetresPerInch : ticksPerLabel) * frame_.zoom / unscaledPreviewZoom;
    const int start = ruler.isHorizontal ? frame_.rulers.cx : frame_.rulers.cy;
    const int length = (ruler.isHorizontal ? frame_.size.cx : frame_.size.cy) - 2 * start;

    dc_.selectObject(blackPen);
    for (int tick = 0; tick * spacing <= length; tick += frame_.zoom < zoomOfAllTicks ? 2 : 1) {
      const int along = start + int(tick * spacing);
      dc_.moveTo(pointOn(ruler, along, 0));
      dc_.lineTo(pointOn(ruler, along, tickLength(thicknessOf(ruler), tick, isMetric_)));
      if (tick > 0 && tick % ticksPerLabel == 0) paintLabel(ruler, along, tick / ticksPerLabel);
    }
  }

  // A label stands just before its tick, at the inner side of the ruler.
  void paintLabel(const Ruler& ruler, int along, int number) {
    const Point anchor = pointOn(ruler, along - 1, thicknessOf(ruler));
    const bool endsAtAnchorX = ruler.isHorizontal || ruler.inwards > 0;
    const bool endsAtAnchorY = !ruler.isHorizontal || ruler.inwards > 0;
    dc_.setTextAlign(unsigned(endsAtAnchorX ? TA_RIGHT : TA_LEFT) | unsigned(endsAtAnchorY ? TA_BOTTOM : TA_TOP));
    dc_.textOut(anchor, std::to_string(number));
  }

  // A marker is an arrowhead that points into the sheet.
  void paintMarker(const Ruler& ruler, int along) {
    constexpr int halfWidth = 5;
    const int tip = thicknessOf(ruler);
    const int shoulder = tip - halfWidth;
    const int base = shoulder - 2 * halfWidth;
    const Point outline[] = {pointOn(ruler, along, tip), pointOn(ruler, along - halfWidth, shoulder),
                             pointOn(ruler, along - halfWidth, base), pointOn(ruler, along + halfWidth, base),
                             pointOn(ruler, along + halfWidth, shoulder)};
    dc_.selectObject(whitePen);
    dc_.selectObject(grayBrush);
    dc_.polygon(outline);
  }

  Dc& dc_;
  const PreviewFrame& frame_;
  const Point origin_;
  const bool isMetric_;
};

}  // namespace

Point PreviewFrame::toPrinter(Point point) const {
  const auto convert = [&](int pixels) { return int(std::floor((pixels + 0.5) / scale)); };
  return {convert(point.x - rulers.cx) - printableOffset.x, convert(point.y - rulers.cy) - printableOffset.y};
}

Point PreviewFrame::fromPrinter(Point point) const {
  const auto convert = [&](int pixels) { return int(std::floor(pixels * scale + 0.5)); };
  return {convert(point.x + printableOffset.x) + rulers.cx, convert(point.y + printableOffset.y) + rulers.cy};
}

PreviewFrame previewFrameOf(const Target& paper, bool hasRulers, int zoom) {
  const Device& printer = paper.device;
  const Scale& scale = paper.scale;
  const Rect& margins = paper.margins;

  PreviewFrame frame{.zoom = zoom ? zoom : unscaledPreviewZoom, .printableOffset = {printer.physicalOffsetX, printer.physicalOffsetY}};
  frame.scale = double(scale.screenDpiX) * frame.zoom / unscaledPreviewZoom / printer.logPixelsX;
  if (hasRulers) frame.rulers = {rulerThickness(scale.screenDpiX), rulerThickness(scale.screenDpiY)};

  const PrinterAxis across{printer.logPixelsX, printer.physicalWidth, printer.physicalOffsetX,
                           printer.horzRes,    margins.left,          margins.right};
  const PrinterAxis down{printer.logPixelsY, printer.physicalHeight, printer.physicalOffsetY, printer.vertRes, margins.top, margins.bottom};
  const FrameAxis x = frameAxisOf(across, scale.screenDpiX, frame.rulers.cx, frame.zoom);
  const FrameAxis y = frameAxisOf(down, scale.screenDpiY, frame.rulers.cy, frame.zoom);
  frame.size = {x.length, y.length};
  frame.margins = {x.startMargin, y.startMargin, x.endMargin, y.endMargin};
  return frame;
}

int zoomToFit(const Target& paper, bool hasRulers, Size area) {
  const PreviewFrame frame = previewFrameOf(paper, hasRulers, unscaledPreviewZoom);
  if (frame.size.cx <= area.cx || frame.size.cy <= area.cy) return 0;

  const int zoom = std::min(area.cx * unscaledPreviewZoom / frame.size.cx, area.cy * unscaledPreviewZoom / frame.size.cy);
  return std::max(zoom, 1);
}

bool hasMetricRulers(int units) {
  if (units == inchUnits || units == centimetreUnits) return units == centimetreUnits;
  return vm::localeSettings().isMetric;
}

void paintPreviewFrame(Dc& dc, const PreviewFrame& frame, Point origin, const PreviewFrameStyle& style) {
  constexpr Color marginColor = makeColor(0, 0, 255);
  const auto savedDc = dc.saveDC();
  dc.selectObject(blackPen);
  dc.selectObject(whiteBrush);
  dc.rectangle(Rect{0, 0, frame.size.cx, frame.size.cy}.offsetRect(origin.x, origin.y));

  // The line runs around the area that is printed on, so that no object covers it.
  if (style.showsMargins) dc.frameRect(frame.insideMargins().offsetRect(origin.x, origin.y).inflateRect(1, 1), marginColor);
  if (frame.rulers.cx > 0) RulerPainter(dc, frame, origin, style.isMetric).paintAll();
}

}  // namespace vn
