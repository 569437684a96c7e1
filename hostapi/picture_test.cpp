#include "hostapi/picture.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/file.h"

namespace {

std::string redAndBluePng() {
  platform::Bitmap bitmap(2, 1, 0x0000FF);
  platform::Dc dc(bitmap);
  dc.fillRect({1, 0, 2, 1}, 0xFF0000);
  return bitmap.toPng();
}

// Draws the picture at (1, 1) and returns four rows of four drawnPixels from there: "r" is red, "b" blue and "." the white background.
std::string drawnPixels(const vm::Picture* picture) {
  if (!picture) return "none";
  platform::Bitmap area(5, 5);
  platform::Dc dc(area);
  picture->draw(dc, {1, 1});
  std::string text;
  for (int y = 1; y < 5; y++) {
    for (int x = 1; x < 5; x++) {
      const platform::Color color = area.getPixel({x, y});
      text += color == 0x0000FF ? 'r' : color == 0xFF0000 ? 'b' : color == 0xFFFFFF ? '.' : '?';
    }
    text += ' ';
  }
  return text;
}

}  // namespace

TEST(Picture, IsFoundRotatedAndStretched) {
  const std::string folder = getenv("HOME");
  platform::FileWriter file(folder + "/flag.png");
  ASSERT_TRUE(file.write(redAndBluePng()) && file.commit());
  const std::string libraries[] = {folder + "/missing", folder};

  using vm::Picture;
  EXPECT_EQ(drawnPixels(Picture::load({.name = folder + "/flag.png"}).get()), "rb.. .... .... .... ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = "FLAG.png", .libraries = libraries, .rotation = 80}).get()), "r... b... .... .... ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = "flag.png", .libraries = libraries, .rotation = -180}).get()), "br.. .... .... .... ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = "flag.png", .libraries = libraries, .transparentColor = 0xFF0000}).get()),
            "r... .... .... .... ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = "flag.png", .libraries = libraries, .width = 4, .height = 3}).get()),
            "rrbb rrbb rrbb .... ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = "flag.png", .libraries = libraries, .page = 1}).get()), "none");
  EXPECT_EQ(drawnPixels(Picture::load({.name = "nosuch.png", .libraries = libraries}).get()), "none");

  const auto loaded = Picture::load({.name = "flag.png", .libraries = libraries});
  EXPECT_TRUE(loaded->isCurrent());
  platform::FileWriter replacement(folder + "/flag.png");
  ASSERT_TRUE(replacement.write(redAndBluePng()) && replacement.commit());
  EXPECT_FALSE(loaded->isCurrent());

  // A metafile stays sharp, unless it is turned.
  platform::MetafileDc recording({20, 10});
  recording.fillRect({0, 0, 10, 10}, 0x0000FF);
  recording.fillRect({10, 0, 20, 10}, 0xFF0000);
  const std::string metafile = recording.closeMetaFile().bits();
  platform::FileWriter metafileWriter(folder + "/flag.wmf");
  ASSERT_TRUE(metafileWriter.write(metafile) && metafileWriter.commit());
  EXPECT_EQ(drawnPixels(Picture::load({.name = folder + "/flag.wmf", .width = 4, .height = 2}).get()), "rrbb rrbb .... .... ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = folder + "/flag.wmf", .width = 2, .height = 4, .rotation = 90}).get()),
            "rr.. rr.. bb.. bb.. ");
  EXPECT_EQ(drawnPixels(Picture::load({.name = folder + "/flag.wmf", .width = 4, .height = 1, .transparentColor = 0xFF0000}).get()),
            "rr.. .... .... .... ");

  const vm::WebLoader web = [](std::string_view address) {
    return std::optional(address == "http://example.org/flag" ? redAndBluePng() : "");
  };
  EXPECT_EQ(drawnPixels(Picture::load({.name = "http://example.org/flag", .webLoader = web}).get()), "rb.. .... .... .... ");

  EXPECT_TRUE(vm::loadCursor("flag.png", libraries));
  EXPECT_FALSE(vm::loadCursor("nosuch.cur", libraries));
}
