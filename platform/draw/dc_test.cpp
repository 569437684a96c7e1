#include "platform/draw/dc.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/draw/testing/asciiart.h"

namespace platform {
namespace {

TEST(Dc, ShapesCoverExactlyTheExpectedPixels) {
  const struct {
    const char* name;
    void (*draw)(Dc&);
    const char* pixels;
  } cases[] = {
      {"the outline lies inside the box, the brush inside the outline",
       [](Dc& dc) {
         dc.selectObject(Brush(red));
         dc.rectangle({1, 1, 7, 5});
       },
       "........\n"
       ".######.\n"
       ".#rrrr#.\n"
       ".#rrrr#.\n"
       ".######.\n"
       "........\n"},
      {"without a pen the brush leaves out two edges",
       [](Dc& dc) {
         dc.selectObject(nullPen);
         dc.selectObject(Brush(red));
         dc.rectangle({1, 1, 7, 5});
       },
       "........\n"
       ".rrrrr..\n"
       ".rrrrr..\n"
       ".rrrrr..\n"
       "........\n"
       "........\n"},
      {"a wide pen is centred on the edge, PS_INSIDEFRAME keeps inside",
       [](Dc& dc) {
         dc.selectObject(nullBrush);
         dc.selectObject(Pen{PS_SOLID, 3, red});
         dc.rectangle({1, 1, 8, 6});
         dc.selectObject(Pen{PS_INSIDEFRAME, 2, blue});
         dc.rectangle({0, 0, 8, 6});
       },
       "bbbbbbbb\n"
       "bbbbbbbb\n"
       "bbrrrrbb\n"
       "bbr...bb\n"
       "bbbbbbbb\n"
       "bbbbbbbb\n"},
      {"lines leave out their last point, whichever way they go",
       [](Dc& dc) {
         dc.moveTo({0, 0});
         dc.lineTo({4, 0});
         dc.lineTo({4, 3});
         dc.moveTo({7, 5});
         dc.lineTo({1, 2});
       },
       "#####...\n"
       "....#...\n"
       "..#.#...\n"
       "...##...\n"
       ".....##.\n"
       ".......#\n"},
      {"the gaps of a dotted line are filled only in opaque mode",
       [](Dc& dc) {
         dc.setBkColor(green);
         dc.selectObject(Pen{PS_DOT, 1, red});
         dc.moveTo({0, 1});
         dc.lineTo({8, 1});
         dc.setBkMode(TRANSPARENT);
         dc.moveTo({7, 3});
         dc.lineTo({-1, 3});
       },
       "........\n"
       "rrrgggrr\n"
       "........\n"
       "rr...rrr\n"
       "........\n"
       "........\n"},
      {"an ellipse touches all four edges",
       [](Dc& dc) {
         dc.selectObject(Brush(red));
         dc.ellipse({0, 0, 8, 6});
       },
       "..####..\n"
       ".#rrrr#.\n"
       "#rrrrrr#\n"
       "#rrrrrr#\n"
       ".#rrrr#.\n"
       "..####..\n"},
      {"hatches are aligned to the origin, and their gaps are filled only in opaque mode",
       [](Dc& dc) {
         dc.setBkColor(green);
         dc.fillRect({1, 0, 5, 3}, Brush::hatch(HS_FDIAGONAL, red));
         dc.setBkMode(TRANSPARENT);
         dc.fillRect({1, 3, 5, 6}, Brush::hatch(HS_FDIAGONAL, red));
       },
       ".gggg...\n"
       ".rggg...\n"
       ".grgg...\n"
       "...r....\n"
       "....r...\n"
       "........\n"},
      {"the clip region is part of the saved state, and a rectangle with swapped corners is empty",
       [](Dc& dc) {
         {
           const auto saved = dc.saveDC();
           Region clip(Rect{0, 0, 4, 4});
           clip -= Rect{1, 1, 3, 3};
           dc.selectClipRgn(clip);
           dc.fillRect({-5, -5, 50, 50}, red);
         }
         dc.fillRect({6, 4, 100, 100}, blue);
         dc.fillRect({6, 2, 4, 0}, green);
       },
       "rrrr....\n"
       "r..r....\n"
       "r..r....\n"
       "rrrr....\n"
       "......bb\n"
       "......bb\n"},
      {"inverting twice restores the pixels",
       [](Dc& dc) {
         dc.fillRect({0, 0, 8, 3}, red);
         const Region all(Rect{0, 0, 8, 6});
         for (int i = 0; i < 2; i++) {
           dc.invertRgn(all, 0x123456);
           dc.drawFocusRect({1, 1, 7, 5});
         }
         dc.invertRgn(Rect{0, 0, 2, 6});
         dc.drawFocusRect({3, 3, 8, 6});
       },
       "??rrrrrr\n"
       "??rrrrrr\n"
       "??rrrrrr\n"
       "##.#.#.#\n"
       "##......\n"
       "##.#.#.#\n"},
      {"stretching picks the nearest pixel, and transparent pixels are not drawn",
       [](Dc& dc) {
         Bitmap small(3, 2, green);
         Dc(small).fillRect({0, 0, 1, 1}, red);
         Dc(small).fillRect({2, 1, 3, 2}, blue);
         small.setTransparentColor(green);
         dc.fillRect({0, 0, 1, 6}, blackColor);
         dc.bitBlt({0, 0, 6, 4}, small, {0, 0, 3, 2});
         dc.bitBlt({6, 4, 8, 6}, small.rotate(1), {0, 0, 2, 2});
       },
       "rr......\n"
       "rr......\n"
       "#...bb..\n"
       "#...bb..\n"
       "#......r\n"
       "#.......\n"},
      {"coordinates can have any 32-bit value",
       [](Dc& dc) {
         constexpr int far = 2147483647;
         dc.selectObject(Brush(red));
         dc.rectangle({-far, 1, far, far});
         dc.moveTo({-far, -far});
         dc.lineTo({far, far});
         dc.setTextColor(whiteColor);
         dc.setBkMode(TRANSPARENT);
         dc.drawText("far", {-far, -far, far, far}, DT_SINGLELINE | DT_RIGHT);
         dc.textOut({far, far}, "far");
       },
       "#.......\n"
       "########\n"
       "rr#rrrrr\n"
       "rrr#rrrr\n"
       "rrrr#rrr\n"
       "rrrrr#rr\n"},
  };
  for (const auto& [name, draw, pixels] : cases) {
    Bitmap bitmap(8, 6);
    Dc dc(bitmap);
    draw(dc);
    EXPECT_EQ(toAsciiArt(bitmap), pixels) << name;
  }
}

TEST(Dc, SlantedLineStaysInsideTheClip) {
  Bitmap surface(8, 8);
  Dc dc(surface);
  dc.selectClipRgn(Rect{0, 0, 4, 4});
  dc.selectObject(Pen{PS_SOLID, 3, red});
  dc.moveTo({0, 0});
  dc.lineTo({8, 8});
  EXPECT_EQ(surface.getPixel({3, 3}), red);
  EXPECT_NE(surface.getPixel({4, 4}), red);
}

// Draws as on paper, but into a bitmap.
struct PaperDc : Dc {
  PaperDc(const Device& device, const Bitmap& sheet) : Dc(device) { setPaper(sheet.surface()); }
};

TEST(Dc, PaperGetsTheSamePictureAsTheScreen) {
  const auto draw = [](Dc& dc) {
    Bitmap picture(2, 1, green);
    Dc(picture).fillRect({0, 0, 1, 1}, red);
    const auto saved = dc.saveDC();
    Region clip(Rect{0, 0, 12, 10});
    clip -= Rect{10, 0, 12, 2};
    dc.selectClipRgn(clip);
    dc.selectObject(Brush(blue));
    dc.rectangle({-3, 1, 11, 9});
    dc.selectObject(Pen{PS_SOLID, 2, red});
    dc.moveTo({1, 3});
    dc.lineTo({20, 3});
    dc.bitBlt({2, 5, 6, 7}, picture, {0, 0, 2, 1});
    dc.invertRgn(Rect{5, 4, 9, 9});
  };

  Bitmap screen(12, 12);
  Dc onScreen(screen);
  draw(onScreen);

  // At 72 dpi a pixel of the printer is one point, and so one pixel of the bitmap.
  Device printer{.technology = DT_RASPRINTER, .logPixelsX = 72, .logPixelsY = 72, .horzRes = 12, .vertRes = 12};
  Bitmap sheet(12, 12);
  PaperDc onPaper(printer, sheet);
  draw(onPaper);
  EXPECT_EQ(toAsciiArt(sheet), toAsciiArt(screen));

  printer.monochrome = true;
  Bitmap graySheet(12, 12);
  PaperDc(printer, graySheet).fillRect({0, 0, 12, 12}, red);
  EXPECT_EQ(graySheet.getPixel({5, 5}), 0x4C4C4Cu) << "red has 29.9% of the brightness of white";
}

TEST(Dc, PolygonsFramesAndTransparentBitmaps) {
  Bitmap bitmap(14, 6);
  Dc dc(bitmap);
  dc.selectObject(Brush(red));
  dc.polygon(std::vector<Point>{{0, 0}, {4, 4}, {0, 4}});
  dc.polyline(std::vector<Point>{{5, 0}, {7, 0}, {7, 3}});
  dc.frameRect({9, 0, 13, 3}, green);

  Bitmap picture(2, 1, blue);
  Dc(picture).fillRect({0, 0, 1, 1}, whiteBrush);
  picture.setTransparentColor(whiteColor);
  dc.bitBlt({9, 4, 13, 6}, picture, {0, 0, 2, 1});
  EXPECT_EQ(toAsciiArt(bitmap),
            "#....###.gggg.\n"
            "##.....#.g..g.\n"
            "#r#....#.gggg.\n"
            "#rr#..........\n"
            "#####......bb.\n"
            "...........bb.\n");
}

TEST(Dc, MappingScalesShapesAndClipAndIsSaved) {
  Bitmap bitmap(8, 4);
  Dc dc(bitmap);
  {
    const auto saved = dc.saveDC();
    dc.setMapping({.windowOrg = {100, 0}, .windowExt = {10, -10}, .viewportOrg = {1, 4}, .viewportExt = {1, 1}});
    EXPECT_EQ(dc.LPtoDP({130, 10}), (Point{4, 3}));
    EXPECT_EQ(dc.DPtoLP({4, 3}), (Point{130, 10}));
    EXPECT_EQ(dc.getClipBox(), (Rect{90, 0, 170, 40}));

    dc.intersectClipRect({100, 0, 150, 40});
    dc.fillRect({0, 0, 500, 20}, red);
    dc.fillRect({100, 40, 120, 41}, blue);
  }
  dc.fillRect({7, 0, 8, 1}, green);
  EXPECT_EQ(toAsciiArt(bitmap), ".bb....g\n........\n.rrrrr..\n.rrrrr..\n");
}

TEST(Dc, AlignedAndScaledTextEqualsTextPlacedByHand) {
  const Font font({.height = -20, .faceName = "Courier New"});
  const auto draw = [&](Font font, Point point, unsigned align, const Mapping& mapping) {
    Bitmap bitmap(80, 50);
    Dc dc(bitmap);
    dc.selectObject(font);
    dc.setTextAlign(align);
    dc.setMapping(mapping);
    dc.textOut(point, "Ag5");
    return bitmap.toPng();
  };
  const TextMetrics& metrics = font.getTextMetrics();
  const std::string expected = draw(font, {10, 10}, TA_LEFT, {});
  EXPECT_EQ(draw(font, {28, 10 + metrics.ascent}, TA_CENTER | TA_BASELINE, {}), expected);
  EXPECT_EQ(draw(font, {46, 10 + metrics.height}, TA_RIGHT | TA_BOTTOM, {}), expected);
  EXPECT_EQ(draw(Font({.height = -100, .faceName = "Courier New"}), {50, 50}, TA_LEFT, {.windowExt = {5, 5}}), expected);
}

}  // namespace
}  // namespace platform
