#include "vantile/render/border.h"

#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace vn {

using namespace platform;

namespace {

struct Factors {
  double across, down;
};
Factors factorsOf(const Scale& scale) {
  double zoom = scale.zoom ? scale.zoom / 100.0 : 1;
  if (scale.previewZoom) zoom *= scale.previewZoom / 100.0;
  if (!scale.printing) return {zoom, zoom};
  return {zoom * scale.deviceDpiX / scale.screenDpiX, zoom * scale.deviceDpiY / scale.screenDpiY};
}
int scaled(int length, double factor) { return std::max(int(length * factor), 1); }

// How many pixels of a device have one shade.
int bevelStep(const Scale& scale) {
  if (!scale.printing) return 1;
  const int factor = std::min(scale.deviceDpiX / scale.screenDpiX, scale.deviceDpiY / scale.screenDpiY);
  return factor >= 3 ? (factor + 1) / 2 : 1;
}

Rect allSides(int width) { return {width, width, width, width}; }

void fill(Dc& dc, const Rect& rect, const Rect& spared, Color color) {
  const Rect hole = rect.intersectRect(spared);
  if (hole.isRectEmpty()) return dc.fillRect(rect, color);
  dc.fillRect({rect.left, rect.top, rect.right, hole.top}, color);
  dc.fillRect({rect.left, hole.bottom, rect.right, rect.bottom}, color);
  dc.fillRect({rect.left, hole.top, hole.left, hole.bottom}, color);
  dc.fillRect({hole.right, hole.top, rect.right, hole.bottom}, color);
}

// The corners that both sides meet in belong to the right and bottom ones.
void drawRing(Dc& dc, const Rect& ring, int width, const Rect& spared, Color leftTop, Color rightBottom) {
  const int right = ring.right - width, bottom = ring.bottom - width;
  fill(dc, {ring.left, bottom, ring.right, ring.bottom}, spared, rightBottom);
  fill(dc, {right, ring.top, ring.right, bottom}, spared, rightBottom);
  fill(dc, {ring.left, ring.top, ring.left + width, bottom}, spared, leftTop);
  fill(dc, {ring.left + width, ring.top, right, ring.top + width}, spared, leftTop);
}

struct Shades {
  Color first, last;
  Color at(int band, int bands) const {
    const auto channel = [&](int shift) {
      const int from = first >> shift & 0xFF, way = int(last >> shift & 0xFF) - from;
      if (bands == 1) return Color(from + way / 2) << shift;
      const int step = way / (bands - 1), rest = way % (bands - 1);  // the rest is spread over the first bands
      return Color(from + step * band + std::clamp(rest, -band, band)) << shift;
    };
    return channel(0) | channel(8) | channel(16);
  }
};

void drawResizeFrame(Dc& dc, const Rect& outside, int width, int step) {
  const int usual = std::max(getSystemMetrics(SM_CXFRAME), 1), times = width / usual;
  const int bevel = times < 1 ? std::min(width, 2) : 2 * times, line = times < 1 ? width > 2 : times;
  const int band = width - bevel - line;
  const Color light = getSysColor(COLOR_3DLIGHT), middle = getSysColor(COLOR_INACTIVEBORDER);
  drawBevel(dc, outside, bevel, step,
            {light, getSysColor(COLOR_BTNHIGHLIGHT), getSysColor(COLOR_3DDKSHADOW), getSysColor(COLOR_BTNSHADOW)});
  if (band > 0) drawRing(dc, outside.inflateRect(-bevel, -bevel), band, {}, middle, middle);
  if (line > 0) drawRing(dc, outside.inflateRect(-bevel - band, -bevel - band), line, {}, light, light);
}

BevelColors edgeOf(int border, bool isGroupBox) {
  const Color highlight = getSysColor(COLOR_BTNHIGHLIGHT), light = getSysColor(COLOR_3DLIGHT), shadow = getSysColor(COLOR_BTNSHADOW),
              dark = getSysColor(COLOR_3DDKSHADOW);
  switch (border) {
    case loweredBorder:
      return isGroupBox ? BevelColors{shadow, highlight, highlight, shadow} : BevelColors{shadow, dark, highlight, light};
    case raisedBorder:
      return isGroupBox ? BevelColors{highlight, shadow, shadow, highlight} : BevelColors{light, highlight, dark, shadow};
    case raisedButtonBorder:
      return {highlight, light, dark, shadow};
    default:
      return {shadow, light, shadow, light};
  }
}

}  // namespace

Size scaledPixels(int length, const Scale& scale) {
  const Factors factors = factorsOf(scale);
  return {scaled(length, factors.across), scaled(length, factors.down)};
}

Rect borderWidths(int border, const Scale& scale) {
  switch (border) {
    case shadowBoxBorder: {
      const Size shadow = scaledPixels(4, scale);
      return {1, 1, shadow.cx, shadow.cy};
    }
    case boxBorder:
      return allSides(1);
    case underlineBorder:
      return {0, 0, 0, 1};
    case resizeBorder: {
      const Size frame = scaledPixels(std::min(getSystemMetrics(SM_CXFRAME), getSystemMetrics(SM_CYFRAME)), scale);
      return allSides(std::min(frame.cx, frame.cy));
    }
    case loweredBorder:
    case raisedBorder:
    case raisedButtonBorder:
    case loweredFlatBorder: {
      const Size bevel = scaledPixels(2, scale);
      return allSides(std::min(bevel.cx, bevel.cy));
    }
    default:
      return {};
  }
}

Rect withBorder(Rect place, int border, const Scale& scale) {
  const Rect widths = borderWidths(border, scale);
  return {place.left - widths.left, place.top - widths.top, place.right + widths.right, place.bottom + widths.bottom};
}

void drawBevel(Dc& dc, const Rect& outside, int width, int step, const BevelColors& edge, const Rect& spared) {
  const int bands = (width + step - 1) / step;
  const bool isShaded = width == 1 || width / step > 2;
  const Shades leftTop{edge.leftTop, isShaded ? edge.leftTopInside : edge.leftTop};
  const Shades rightBottom{edge.rightBottom, isShaded ? edge.rightBottomInside : edge.rightBottom};
  for (int band = 0; band < bands; band++) {
    const int inwards = band * step;
    drawRing(dc, outside.inflateRect(-inwards, -inwards), std::min(step, width - inwards), spared, leftTop.at(band, bands),
             rightBottom.at(band, bands));
  }
}

void drawBorder(Dc& dc, const Scale& scale, const Rect& place, int border, bool isGroupBox, const Rect& spared) {
  if (border <= noBorder || border > loweredFlatBorder || place.isRectEmpty()) return;
  const Rect widths = borderWidths(border, scale);
  const Rect outside = place.inflateRect(widths.left, widths.top);
  switch (border) {
    case underlineBorder:
      return fill(dc, {place.left, place.bottom, place.right, place.bottom + 1}, spared, 0);
    case shadowBoxBorder:
    case boxBorder: {
      const int right = widths.right - widths.left, down = widths.bottom - widths.top;
      drawRing(dc, outside, 1, spared, 0, 0);
      if (right < 1 && down < 1) return;
      const Color shadow = getSysColor(COLOR_BTNSHADOW);
      dc.fillRect({outside.left + right, outside.bottom, outside.right + right, outside.bottom + down}, shadow);
      return dc.fillRect({outside.right, outside.top + down, outside.right + right, outside.bottom}, shadow);
    }
    case resizeBorder:
      return drawResizeFrame(dc, outside, widths.left, bevelStep(scale));
    default:
      return drawBevel(dc, outside, widths.left, bevelStep(scale), edgeOf(border, isGroupBox), spared);
  }
}

}  // namespace vn
