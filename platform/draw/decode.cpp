// Picture files become bitmaps.
#include <SDL_image.h>
#include <cairo.h>

#include "platform/draw/bitmap.h"

namespace platform {
namespace {

using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;

// Formats that say what they are. Others that the library knows stay out: some of them are programs more than pictures.
constexpr struct {
  int (*recognises)(SDL_RWops*);
  SDL_Surface* (*load)(SDL_RWops*);
} formats[] = {
    {IMG_isPNG, IMG_LoadPNG_RW}, {IMG_isBMP, IMG_LoadBMP_RW}, {IMG_isJPG, IMG_LoadJPG_RW}, {IMG_isTIF, IMG_LoadTIF_RW},
    {IMG_isPCX, IMG_LoadPCX_RW}, {IMG_isICO, IMG_LoadICO_RW}, {IMG_isCUR, IMG_LoadCUR_RW},
};

// A TGA file has no mark; its kind, depth and size must make sense together.
bool looksLikeTga(std::string_view file) {
  if (file.size() < 18) return false;
  const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(file[at]); };
  const int kind = byte(2), depth = byte(16), width = byte(12) | byte(13) << 8, height = byte(14) | byte(15) << 8;
  const bool knownKind = (kind >= 1 && kind <= 3) || (kind >= 9 && kind <= 11);
  const bool knownDepth = depth == 8 || depth == 15 || depth == 16 || depth == 24 || depth == 32;
  return byte(1) <= 1 && knownKind && knownDepth && width > 0 && height > 0;
}

std::optional<Bitmap> bitmapOf(SDL_Surface* picture) {
  constexpr int largest = 32767;
  if (!picture || picture->w < 1 || picture->h < 1 || picture->w > largest || picture->h > largest) return {};
  const Surface plain(SDL_ConvertSurfaceFormat(picture, SDL_PIXELFORMAT_ARGB8888, 0), SDL_FreeSurface);
  if (!plain) return {};
  Bitmap bitmap(picture->w, picture->h);
  auto* to = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(bitmap.surface()));
  for (int y = 0; y < picture->h; y++) {
    const auto* from = reinterpret_cast<const std::uint32_t*>(static_cast<const char*>(plain->pixels) + std::ptrdiff_t(y) * plain->pitch);
    for (int x = 0; x < picture->w; x++) {
      const std::uint32_t pixel = from[x], opacity = pixel >> 24;
      const auto multiplied = [&](int shift) { return ((pixel >> shift & 0xFF) * opacity + 127) / 255 << shift; };
      *to++ = opacity << 24 | multiplied(16) | multiplied(8) | multiplied(0);
    }
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

std::vector<ImageFrame> framesOf(SDL_RWops* source) {
  std::vector<ImageFrame> frames;
  const std::unique_ptr<IMG_Animation, decltype(&IMG_FreeAnimation)> animation(IMG_LoadGIFAnimation_RW(source), IMG_FreeAnimation);
  for (int i = 0; animation && i < animation->count; i++) {
    if (auto bitmap = bitmapOf(animation->frames[i])) frames.push_back({std::move(*bitmap), animation->delays[i]});
  }
  return frames;
}

}  // namespace

std::vector<ImageFrame> Bitmap::decode(std::string_view file) {
  const std::unique_ptr<SDL_RWops, decltype(&SDL_RWclose)> source(
      SDL_RWFromConstMem(file.data(), int(std::min<std::size_t>(file.size(), INT_MAX))), SDL_RWclose);
  if (!source) return {};
  if (IMG_isGIF(source.get())) return framesOf(source.get());
  auto* load = looksLikeTga(file) ? IMG_LoadTGA_RW : nullptr;
  for (const auto& format : formats) {
    if (!format.recognises(source.get())) continue;
    load = format.load;
    break;
  }
  std::vector<ImageFrame> frames;
  const Surface picture(load ? load(source.get()) : nullptr, SDL_FreeSurface);
  if (auto bitmap = bitmapOf(picture.get())) frames.push_back({std::move(*bitmap), 0});
  return frames;
}

}  // namespace platform
