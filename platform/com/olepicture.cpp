#include "platform/com/olepicture.h"

#include <algorithm>
#include <cstdint>
#include <utility>

namespace platform {
namespace {

void drawNamedFrame(Dc& dc, std::string_view name, const Rect& rect) {
  constexpr int margin = 2;
  dc.frameRect(rect, Brush(blackColor));
  const Rect inner = Rect(rect).inflateRect(-margin, -margin);
  if (inner.isRectEmpty()) return;

  dc.setBkMode(TRANSPARENT);
  dc.setTextColor(blackColor);
  constexpr unsigned format = DT_CENTER | DT_WORDBREAK | DT_NOPREFIX;
  const int textHeight = dc.font().calcRect(name, inner.width(), format).cy;
  const int top = inner.top + std::max(0, (inner.height() - textHeight) / 2);
  dc.drawText(name, {inner.left, top, inner.right, inner.bottom}, format);
}

}  // namespace

OlePicture::OlePicture(std::string_view contents) {
  if (auto metafile = PlaceableMetafile::fromAnyFile(contents)) {
    picture_ = std::move(*metafile);
    return;
  }
  if (auto frames = Bitmap::decode(contents); !frames.empty()) picture_ = std::move(frames.front().bitmap);
}

void OlePicture::draw(Dc& dc, const Rect& rect, std::string_view name) const {
  if (rect.isRectEmpty()) return;
  if (const auto* const metafile = std::get_if<PlaceableMetafile>(&picture_)) return metafile->draw(dc, rect);

  const auto saved = dc.saveDC();
  dc.intersectClipRect(rect);
  if (const auto* const bitmap = std::get_if<Bitmap>(&picture_))
    return dc.bitBlt(rect, *bitmap, {0, 0, bitmap->size().cx, bitmap->size().cy});
  drawNamedFrame(dc, name, rect);
}

void OlePicture::reduceTo(Size size, bool keepsJpegFile) {
  auto* const bitmap = std::get_if<Bitmap>(&picture_);
  if (!bitmap || (keepsJpegFile && bitmap->hasJpegFile())) return;

  const Size reduced{std::min(bitmap->size().cx, size.cx), std::min(bitmap->size().cy, size.cy)};
  if (reduced != bitmap->size()) *bitmap = bitmap->resize(reduced);
}

std::size_t OlePicture::memorySize() const {
  if (const auto* const metafile = std::get_if<PlaceableMetafile>(&picture_)) return metafile->metafile.bits().size();
  const auto* const bitmap = std::get_if<Bitmap>(&picture_);
  return bitmap ? std::size_t(bitmap->size().cx) * std::size_t(bitmap->size().cy) * sizeof(std::uint32_t) : 0;
}

}  // namespace platform
