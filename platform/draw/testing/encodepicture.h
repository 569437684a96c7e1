#pragma once
// Writes bitmaps as picture files, for the tests of what reads them.

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/testing/samplepictures.h"

namespace platform {

// `type` is one of gdk-pixbuf's formats: "ico", "jpeg", "png" or "tiff".
inline std::string encodeAs(const char* type, const Bitmap& bitmap) {
  const auto [width, height] = bitmap.size();
  std::string bytes;
  for (int y = 0; y < height; y++) {
    for (int x = 0; x < width; x++) {
      const Color color = bitmap.getPixel({x, y});
      bytes += bytesOf({int(color & 0xFF), int(color >> 8 & 0xFF), int(color >> 16), int(bitmap.pixels()[y * width + x] >> 24)});
    }
  }
  const auto* const pixels = reinterpret_cast<const guchar*>(bytes.data());
  GdkPixbuf* const pixbuf = gdk_pixbuf_new_from_data(pixels, GDK_COLORSPACE_RGB, true, 8, width, height, width * 4, nullptr, nullptr);
  char* buffer = nullptr;
  gsize size = 0;
  EXPECT_TRUE(gdk_pixbuf_save_to_buffer(pixbuf, &buffer, &size, type, nullptr, nullptr));
  const std::string file(buffer, size);
  g_free(buffer);
  g_object_unref(pixbuf);
  return file;
}

// Joins the icons into one file. Each has its header of 6 bytes and its entry of 16 in front.
inline std::string joinIcons(const std::vector<std::string>& icons) {
  std::string entries = wordsOf({0, 1, int(icons.size())});
  std::string pictures;
  for (const std::string& icon : icons) {
    const int offset = int(6 + 16 * icons.size() + pictures.size());
    entries += icon.substr(6, 12) + wordsOf({offset, 0});
    pictures += icon.substr(22);
  }
  return entries + pictures;
}

}  // namespace platform
