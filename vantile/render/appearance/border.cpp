#include "vantile/render/appearance/border.h"

#include <algorithm>

#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace vn {

using namespace platform;

namespace {

constexpr Color borderColor = 0x000000;

// These widths are pixels of an unzoomed screen.
constexpr int shadowWidth = 4;
constexpr int bevelWidth = 2;

// On a printer with many pixels, each shade of a bevel is several pixels wide.
int bevelRingWidth(const Scale& scale) {
  if (!scale.printing) return 1;
  const int factor = std::min(scale.deviceDpiX / scale.screenDpiX, scale.deviceDpiY / scale.screenDpiY);
  return factor >= 3 ? (factor + 1) / 2 : 1;
}

Rect onAllSides(int width) { return {width, width, width, width}; }

Rect onAllSidesScaled(int width, const Scale& scale) {
  const Size scaled = scaledPixels(width, scale);
  return onAllSides(std::min(scaled.cx, scaled.cy));
}

void fillExcluding(Dc& dc, const Rect& rect, const Rect& excluded, Color color) {
  const Rect hole = rect.intersectRect(excluded);
  if (hole.isRectEmpty()) return dc.fillRect(rect, color);

  dc.fillRect({rect.left, rect.top, rect.right, hole.top}, color);
  dc.fillRect({rect.left, hole.bottom, rect.right, rect.bottom}, color);
  dc.fillRect({rect.left, hole.top, hole.left, hole.bottom}, color);
  dc.fillRect({hole.right, hole.top, rect.right, hole.bottom}, color);
}

// The two corners in which the colors meet get the color `rightBottom`.
void drawRing(Dc& dc, const Rect& outer, int width, Color leftTop, Color rightBottom, const Rect& excluded = {}) {
  const Rect inner = outer.inflateRect(-width, -width);
  fillExcluding(dc, {outer.left, inner.bottom, outer.right, outer.bottom}, excluded, rightBottom);
  fillExcluding(dc, {inner.right, outer.top, outer.right, inner.bottom}, excluded, rightBottom);
  fillExcluding(dc, {outer.left, outer.top, inner.left, inner.bottom}, excluded, leftTop);
  fillExcluding(dc, {inner.left, outer.top, inner.right, inner.top}, excluded, leftTop);
}

// The color of one ring in a gradient of `ringCount` rings. A single ring gets the color halfway between the two ends.
Color gradientColor(Color first, Color last, int ring, int ringCount) {
  const auto channel = [&](int shift) {
    const int start = first >> shift & 0xFF;
    const int distance = int(last >> shift & 0xFF) - start;
    if (ringCount == 1) return Color(start + distance / 2) << shift;

    // The remainder of the division is spread over the first rings.
    const int step = distance / (ringCount - 1);
    const int remainder = distance % (ringCount - 1);
    return Color(start + step * ring + std::clamp(remainder, -ring, ring)) << shift;
  };
  return channel(0) | channel(8) | channel(16);
}

// The shades of 3D controls, from the brightest to the darkest.
struct SystemShades {
  Color highlight = getSysColor(COLOR_BTNHIGHLIGHT);
  Color light = getSysColor(COLOR_3DLIGHT);
  Color shadow = getSysColor(COLOR_BTNSHADOW);
  Color dark = getSysColor(COLOR_3DDKSHADOW);
};

enum class BevelStyle { plain, etched };

BevelColors bevelColorsOf(int border, BevelStyle style) {
  const auto [highlight, light, shadow, dark] = SystemShades{};
  const bool isEtched = style == BevelStyle::etched;
  switch (border) {
    case loweredBorder:
      return isEtched ? BevelColors{shadow, highlight, highlight, shadow} : BevelColors{shadow, dark, highlight, light};
    case raisedBorder:
      return isEtched ? BevelColors{highlight, shadow, shadow, highlight} : BevelColors{light, highlight, dark, shadow};
    case raisedButtonBorder:
      return {highlight, light, dark, shadow};
    default:
      return {shadow, light, shadow, light};
  }
}

// From the outside in, the frame consists of a raised bevel, a flat strip and a light line.
void drawResizeFrame(Dc& dc, const Rect& outer, int width, int ringWidth) {
  const int magnification = width / std::max(getSystemMetrics(SM_CXFRAME), 1);
  const bool isReduced = magnification < 1;
  const int bevel = isReduced ? std::min(width, bevelWidth) : bevelWidth * magnification;
  const int line = isReduced ? int(width > bevelWidth) : magnification;
  const int strip = width - bevel - line;

  const Color stripColor = getSysColor(COLOR_INACTIVEBORDER);
  const Color lineColor = getSysColor(COLOR_3DLIGHT);
  drawBevel(dc, outer, bevel, ringWidth, bevelColorsOf(raisedBorder, BevelStyle::plain));
  if (strip > 0) drawRing(dc, outer.inflateRect(-bevel, -bevel), strip, stripColor, stripColor);
  if (line > 0) drawRing(dc, outer.inflateRect(-bevel - strip, -bevel - strip), line, lineColor, lineColor);
}

void drawShadow(Dc& dc, const Rect& box, Size offset) {
  if (offset.cx < 1 && offset.cy < 1) return;

  const Color color = getSysColor(COLOR_BTNSHADOW);
  dc.fillRect({box.left + offset.cx, box.bottom, box.right + offset.cx, box.bottom + offset.cy}, color);
  dc.fillRect({box.right, box.top + offset.cy, box.right + offset.cx, box.bottom}, color);
}

void drawStyledBorder(Dc& dc, const Scale& scale, const Rect& rect, int border, BevelStyle style, const Rect& excluded) {
  if (border <= noBorder || border > loweredFlatBorder || rect.isRectEmpty()) return;

  const Rect widths = borderWidths(border, scale);
  const Rect outer = rect.inflateRect(widths.left, widths.top);
  switch (border) {
    case underlineBorder:
      return fillExcluding(dc, {rect.left, rect.bottom, rect.right, rect.bottom + 1}, excluded, borderColor);
    case shadowBoxBorder:
    case boxBorder:
      drawRing(dc, outer, 1, borderColor, borderColor, excluded);
      return drawShadow(dc, outer, {widths.right - widths.left, widths.bottom - widths.top});
    case resizeBorder:
      return drawResizeFrame(dc, outer, widths.left, bevelRingWidth(scale));
    default:
      return drawBevel(dc, outer, widths.left, bevelRingWidth(scale), bevelColorsOf(border, style), excluded);
  }
}

}  // namespace

Size scaledPixels(int length, const Scale& scale) {
  const double zoom = scale.zoom ? scale.zoom / 100.0 : 1;

  const auto scaled = [&](int deviceDpi, int screenDpi) {
    const double factor = scale.printing ? zoom * deviceDpi / screenDpi : zoom;
    return int(std::clamp<double>(length * factor, 1, Scale::maxPixels));
  };
  return {scaled(scale.deviceDpiX, scale.screenDpiX), scaled(scale.deviceDpiY, scale.screenDpiY)};
}

Rect borderWidths(int border, const Scale& scale) {
  switch (border) {
    case shadowBoxBorder: {
      const Size shadow = scaledPixels(shadowWidth, scale);
      return {1, 1, shadow.cx, shadow.cy};
    }
    case boxBorder:
      return onAllSides(1);
    case underlineBorder:
      return {0, 0, 0, 1};
    case resizeBorder:
      return onAllSidesScaled(std::min(getSystemMetrics(SM_CXFRAME), getSystemMetrics(SM_CYFRAME)), scale);
    case loweredBorder:
    case raisedBorder:
    case raisedButtonBorder:
    case loweredFlatBorder:
      return onAllSidesScaled(bevelWidth, scale);
    default:
      return {};
  }
}

TextPadding textPaddingInside(int border, bool isBesideGridLine, const Scale& scale) {
  constexpr int paddingOnScreen = 3;
  const int padding = scaledPixels(paddingOnScreen, scale).cx;
  if (isBesideGridLine) return {.right = padding};

  const bool hasSides = border > noBorder && border <= loweredFlatBorder && border != underlineBorder;
  return hasSides ? TextPadding{padding, padding} : TextPadding();
}

Rect withBorder(Rect rect, int border, const Scale& scale) {
  const Rect widths = borderWidths(border, scale);
  return {rect.left - widths.left, rect.top - widths.top, rect.right + widths.right, rect.bottom + widths.bottom};
}

void drawBorder(Dc& dc, const Scale& scale, const Rect& rect, int border) {
  drawStyledBorder(dc, scale, rect, border, BevelStyle::plain, {});
}

void drawGroupBoxBorder(Dc& dc, const Scale& scale, const Rect& rect, int border, const Rect& title) {
  drawStyledBorder(dc, scale, rect, border, BevelStyle::etched, title);
}

void drawBevel(Dc& dc, const Rect& outer, int width, int ringWidth, const BevelColors& colors, const Rect& excluded) {
  const int ringCount = (width + ringWidth - 1) / ringWidth;

  // A bevel of two rings uses only the outer shades.
  const bool hasGradient = width == 1 || width / ringWidth > 2;
  const Color leftTopInside = hasGradient ? colors.leftTopInside : colors.leftTop;
  const Color rightBottomInside = hasGradient ? colors.rightBottomInside : colors.rightBottom;

  for (int ring = 0; ring < ringCount; ring++) {
    const int inset = ring * ringWidth;
    drawRing(dc, outer.inflateRect(-inset, -inset), std::min(ringWidth, width - inset),
             gradientColor(colors.leftTop, leftTopInside, ring, ringCount),
             gradientColor(colors.rightBottom, rightBottomInside, ring, ringCount), excluded);
  }
}

}  // namespace vn
