#include "richtext/widgets/buttonface.h"

#include <optional>

namespace richtext {
namespace {

using namespace platform;

// The distance between the edge of a button and its bitmap or text.
constexpr int contentInset = 3;

// The contents of a pressed button move right and down by this many pixels.
constexpr int pressedShift = 2;

constexpr Color buttonShadowColor = 0x808080;

// The face of a button is too light for the sunken frame alone to stand out.
constexpr Color pressedFaceColor = 0xF7DCC0;

// Positions something of this size within the button. `defaults` supplies the placement for a direction in which `placement` has none.
Rect placeContent(Size size, const ButtonSpec& button, const Rect& rect, unsigned placement, unsigned defaults) {
  constexpr unsigned horizontal = placeLeft | placeRight | centerHorizontally;
  constexpr unsigned vertical = placeTop | placeBottom | centerVertically;
  if (!(placement & horizontal)) placement |= defaults & horizontal;
  if (!(placement & vertical)) placement |= defaults & vertical;

  Point corner{rect.left + (rect.width() - size.cx) / 2, rect.top + (rect.height() - size.cy) / 2};
  if (placement & placeRight) corner.x = rect.right - contentInset - size.cx;
  if (placement & placeLeft) corner.x = rect.left + contentInset;
  if (placement & placeBottom) corner.y = rect.bottom - contentInset - size.cy;
  if (placement & placeTop) corner.y = rect.top + contentInset;

  const int shift = button.pressed ? pressedShift : 0;
  return Rect{0, 0, size.cx, size.cy}.offsetRect(corner.x + shift, corner.y + shift);
}

unsigned captionFormat(const ButtonSpec& button) { return button.textPlacement & singleLineText ? 0 : DT_WORDBREAK; }

Rect captionRect(const Font& font, const ButtonSpec& button, const Rect& rect) {
  const Size size = font.calcRect(button.text, rect.width() / 2, captionFormat(button));
  return placeContent(size, button, rect, button.textPlacement, placeRight | placeBottom).intersectRect(rect);
}

const std::optional<Bitmap>& shownBitmap(const ButtonSpec& button) { return button.enabled ? button.bitmap : button.disabledBitmap; }

Rect bitmapRect(const Bitmap& bitmap, const ButtonSpec& button, const Rect& rect) {
  const int lowering = button.bitmapPlacement & centerVertically ? 1 : 0;
  return placeContent(bitmap.size(), button, rect, button.bitmapPlacement, placeLeft | placeTop).offsetRect(0, lowering);
}

void drawTopLeftEdges(Dc& dc, const Rect& rect, Color color) {
  dc.fillRect({rect.left, rect.top, rect.right, rect.top + 1}, color);
  dc.fillRect({rect.left, rect.top, rect.left + 1, rect.bottom}, color);
}

void drawBottomRightEdges(Dc& dc, const Rect& rect, Color color) {
  dc.fillRect({rect.left, rect.bottom - 1, rect.right, rect.bottom}, color);
  dc.fillRect({rect.right - 1, rect.top, rect.right, rect.bottom}, color);
}

void drawBevel(Dc& dc, const Rect& rect, Color topLeft, Color bottomRight) {
  drawTopLeftEdges(dc, rect, topLeft);
  drawBottomRightEdges(dc, rect, bottomRight);
}

void drawButtonFrame(Dc& dc, const ButtonSpec& button, const Rect& rect, unsigned groupStyle) {
  drawBevel(dc, rect, blackColor, blackColor);
  const Rect inner = rect.inflateRect(-1, -1);
  if (button.pressed) {
    drawBottomRightEdges(dc, inner, pressedFaceColor);
    drawTopLeftEdges(dc, inner, buttonShadowColor);
    return;
  }
  drawBevel(dc, inner, whiteColor, buttonShadowColor);
  if (groupStyle & doubleBevel) drawBevel(dc, inner.inflateRect(-1, -1), whiteColor, buttonShadowColor);
}

}  // namespace

void drawButton(Dc& dc, const ButtonSpec& button, const Rect& rect, unsigned groupStyle) {
  const auto saved = dc.saveDC();
  dc.intersectClipRect(rect);
  if (button.pressed) dc.fillRect(rect, pressedFaceColor);
  dc.setBkMode(TRANSPARENT);
  dc.setTextColor(button.enabled ? blackColor : buttonShadowColor);
  dc.drawText(button.text, captionRect(dc.font(), button, rect), DT_CENTER | DT_NOCLIP | captionFormat(button));

  if (const std::optional<Bitmap>& bitmap = shownBitmap(button)) {
    dc.bitBlt(bitmapRect(*bitmap, button, rect), *bitmap, {0, 0, bitmap->size().cx, bitmap->size().cy});
  }
  drawButtonFrame(dc, button, rect, groupStyle);
}

void drawButtonFocus(Dc& dc, const ButtonSpec& button, const Rect& rect, unsigned groupStyle) {
  if (groupStyle & blackFocusFrame) drawBevel(dc, rect.inflateRect(1, 1), blackColor, blackColor);

  const std::optional<Bitmap>& bitmap = shownBitmap(button);
  if (groupStyle & noFocusRect || (button.text.empty() && !bitmap)) return;
  const Rect content = button.text.empty() ? bitmapRect(*bitmap, button, rect) : captionRect(dc.font(), button, rect);
  dc.drawFocusRect({content.left, content.top, content.right + 1, content.bottom + 1});
}

}  // namespace richtext
