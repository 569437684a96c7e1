#include "platform/com/olepicture.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace platform {
namespace {

// A metafile without the header of a file is drawn in the window that it sets itself.
std::optional<PlaceableMetafile> decodeMetafile(std::string_view contents) {
  if (auto placeable = PlaceableMetafile::fromFile(contents)) return placeable;

  const std::size_t size = Metafile::statedSize(contents);
  if (size == 0 || size > contents.size()) return std::nullopt;
  auto metafile = Metafile::fromBits(std::string(contents.substr(0, size)));
  if (!metafile) return std::nullopt;

  const Size extent = metafile->windowExt();
  return PlaceableMetafile{.bounds = {0, 0, extent.cx, extent.cy}, .metafile = std::move(*metafile)};
}

void drawMetafile(Dc& dc, const PlaceableMetafile& picture, const Rect& rect) {
  const Rect viewport = Rect::spanning(dc.LPtoDP({rect.left, rect.top}), dc.LPtoDP({rect.right, rect.bottom}));
  dc.setMapping({.windowOrg = {picture.bounds.left, picture.bounds.top},
                 .windowExt = {picture.bounds.width(), picture.bounds.height()},
                 .viewportOrg = {viewport.left, viewport.top},
                 .viewportExt = {viewport.width(), viewport.height()}});
  picture.metafile.playMetaFile(dc);
}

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
  if (auto metafile = decodeMetafile(contents)) {
    picture_ = std::move(*metafile);
    return;
  }
  if (auto frames = Bitmap::decode(contents); !frames.empty()) picture_ = std::move(frames.front().bitmap);
}

void OlePicture::draw(Dc& dc, const Rect& rect, std::string_view name) const {
  if (rect.isRectEmpty()) return;
  const auto saved = dc.saveDC();
  dc.intersectClipRect(rect);
  if (const auto* const metafile = std::get_if<PlaceableMetafile>(&picture_)) return drawMetafile(dc, *metafile, rect);
  if (const auto* const bitmap = std::get_if<Bitmap>(&picture_))
    return dc.bitBlt(rect, *bitmap, {0, 0, bitmap->size().cx, bitmap->size().cy});
  drawNamedFrame(dc, name, rect);
}

void OlePicture::reduceTo(Size size) {
  auto* const bitmap = std::get_if<Bitmap>(&picture_);
  if (!bitmap) return;

  const Size reduced{std::min(bitmap->size().cx, size.cx), std::min(bitmap->size().cy, size.cy)};
  if (reduced != bitmap->size()) *bitmap = bitmap->resize(reduced);
}

std::size_t OlePicture::memorySize() const {
  if (const auto* const metafile = std::get_if<PlaceableMetafile>(&picture_)) return metafile->metafile.bits().size();
  const auto* const bitmap = std::get_if<Bitmap>(&picture_);
  return bitmap ? std::size_t(bitmap->size().cx) * std::size_t(bitmap->size().cy) * sizeof(std::uint32_t) : 0;
}

}  // namespace platform
