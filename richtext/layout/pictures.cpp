#include "richtext/layout/pictures.h"

#include <algorithm>
#include <cstdlib>

namespace richtext {
namespace {

Rect wholeBoxOf(const Picture& picture) { return {0, 0, picture.box.width, picture.box.ascent + picture.box.descent}; }

Rect naturalRectOf(const Picture& picture) {
  return Rect{0, 0, picture.natural.cx, picture.natural.cy}.offsetRect(picture.offset.x, picture.offset.y);
}

// Returns the part of the box that the image covers at its natural size.
Rect coveredRectOf(const Picture& picture) { return naturalRectOf(picture).intersectRect(wholeBoxOf(picture)); }

// A reversed axis has a negative extent, which does not make the bounds unknown.
bool hasBounds(const Picture& picture) { return picture.bounds.width() != 0 && picture.bounds.height() != 0; }

// Returns the largest rectangle with the proportions of `source` that fits into the top left corner of `target`.
Rect fitInto(Rect target, Size source) {
  if (target.isRectEmpty()) return target;

  constexpr long long precision = 1000;
  const long long width = std::llabs(source.cx) * precision;
  const long long height = std::llabs(source.cy) * precision;
  const long long reductionX = width / target.width();
  const long long reductionY = height / target.height();
  if (reductionX > reductionY) target.bottom = target.top + int(height / reductionX);
  if (reductionX < reductionY) target.right = target.left + int(width / reductionY);
  return target;
}

// Converts a rectangle from screen pixels within the picture's box to the coordinates in which that box is `box`.
Rect enlargeWithBox(const Rect& rect, const Picture& picture, const Rect& box) {
  const Rect whole = wholeBoxOf(picture);
  const auto x = [&](int value) { return box.left + platform::mulDiv(value, box.width(), whole.width()); };
  const auto y = [&](int value) { return box.top + platform::mulDiv(value, box.height(), whole.height()); };
  return {x(rect.left), y(rect.top), x(rect.right), y(rect.bottom)};
}

// The metafile's coordinates are those of its bounds, or else screen pixels, until it sets a window of its own.
void playInto(Dc& dc, const Picture& picture, const Rect& target) {
  const Rect viewport = Rect::spanning(dc.LPtoDP({target.left, target.top}), dc.LPtoDP({target.right, target.bottom}));
  if (viewport.isRectEmpty()) return;

  const Rect window = hasBounds(picture) ? picture.bounds : Rect{0, 0, std::max(picture.natural.cx, 1), std::max(picture.natural.cy, 1)};
  dc.setMapping({.windowOrg = {window.left, window.top},
                 .windowExt = {window.width(), window.height()},
                 .viewportOrg = {viewport.left, viewport.top},
                 .viewportExt = {viewport.width(), viewport.height()}});
  picture.image->metafile()->playMetaFile(dc);
}

}  // namespace

Rect imageRectOf(const Picture& picture) {
  if (picture.scaling == Scaling::natural) return naturalRectOf(picture);
  if (picture.scaling != Scaling::fitted) return wholeBoxOf(picture);
  if (!picture.image->metafile()) return fitInto(wholeBoxOf(picture), picture.image->bitmapSize());

  // A fitted metafile never grows beyond its natural size.
  return fitInto(coveredRectOf(picture), hasBounds(picture) ? Size{picture.bounds.width(), picture.bounds.height()} : picture.natural);
}

void drawPicture(Dc& dc, const Picture& picture, const Rect& box) {
  const auto saved = dc.saveDC();
  dc.intersectClipRect(box);
  if (wholeBoxOf(picture).isRectEmpty() || dc.getClipBox().isRectEmpty()) return;

  const Rect target = enlargeWithBox(imageRectOf(picture), picture, box);
  if (picture.image->metafile()) return playInto(dc, picture, target);

  const platform::Bitmap& bitmap = picture.image->bitmap();
  dc.bitBlt(target, bitmap, {0, 0, bitmap.size().cx, bitmap.size().cy});
}

void drawPictureBehindText(Dc& dc, Picture picture, const Rect& box) {
  picture.box = {.width = picture.natural.cx, .ascent = picture.natural.cy};
  picture.offset = {};
  drawPicture(dc, picture, box);
}

void drawPictureOutline(Dc& dc, const Picture& picture, const Rect& box) {
  const bool isFittedMetafile = picture.scaling == Scaling::fitted && picture.image->metafile();
  const Rect outline = isFittedMetafile ? wholeBoxOf(picture) : imageRectOf(picture).intersectRect(wholeBoxOf(picture));
  dc.frameRect(enlargeWithBox(outline, picture, box), platform::blackBrush);
}

}  // namespace richtext
