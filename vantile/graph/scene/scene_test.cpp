#include "vantile/graph/scene/scene.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <string>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "platform/draw/testing/asciiart.h"
#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/graph/scene/markers.h"

namespace vn::graph {
namespace {

using platform::Bitmap;

Bitmap pixelsOfScene(Scene scene, Size size) {
  scene.finish();
  Bitmap bitmap(size.cx, size.cy);
  Dc dc(bitmap);
  scene.draw(dc, {0, 0});
  return bitmap;
}

int itemHitAt(const Scene& scene, Point point) { return scene.hitTest(point).value_or(HitInfo{}).item; }

Paint plainPaint(Color color) { return {.fill = {.color = color, .background = color}}; }

TextStyle sampleTextStyle(int angle = 0) {
  return TextStyle({.font = {.height = 20, .escapement = angle, .faceName = "Arial"}, .anchor = VerticalAnchor::top});
}

// Returns the bounding box of the pixels that are not white.
Rect inkBoundsOf(const Bitmap& bitmap) {
  Region ink;
  for (int y = 0; y < bitmap.size().cy; y++) {
    for (int x = 0; x < bitmap.size().cx; x++) {
      if (bitmap.getPixel({x, y}) != platform::whiteColor) ink |= Rect{x, y, x + 1, y + 1};
    }
  }
  return ink.getRgnBox();
}

TEST(GraphView, ProjectsAboutTheCenterOfTheBox) {
  Graph graph;
  graph.elevation = 0;
  graph.rotation = 0;
  graph.perspective = 25;
  const View3D straight(graph, {400, 300}, 100, {200, 150});
  EXPECT_EQ(roundToPixel(straight.project({200, 150, 50})), (Point{200, 150}));

  // The front lies at 0.1 and the back at 0.9 of the depth, so they are divided by 1.1 and 1.9.
  EXPECT_EQ(roundToPixel(straight.project({310, 40, 0})), (Point{280, 70}));
  EXPECT_EQ(roundToPixel(straight.project({390, 150, 100})), (Point{280, 150}));

  // Seen from above and from the right, the back of the box lies higher and further right.
  const View3D usual(Graph{}, {400, 300}, 400, {200, 150});
  EXPECT_EQ(roundToPixel(usual.project({200, 150, 400})), (Point{242, 105}));
  EXPECT_NEAR(usual.scale(), 1.3 * 300 / (300 * 0.9397 + 800 * 0.3420), 0.001);
}

TEST(GraphText, EscapesAreExpandedOnce) {
  const struct {
    const char* text;
    const char* expanded;
  } cases[] = {{"~065~h41~O101", "AAA"},
               {"a~nb~T~f", "a\nb\t\v"},
               {"~~n", "~n"},
               {"x~", "x"},
               {"~0651~h411", "A1A1"},
               {"~321", "A"},
               {"a~hzb", "a"},
               {"~q", "q"}};
  for (const auto& [text, expanded] : cases) EXPECT_EQ(expandEscapes(text), expanded) << text;

  // The second byte of this character looks like a tilde.
  const platform::ScopedCodePage japanese(932);
  EXPECT_EQ(expandEscapes("\x83~n~n"), "\x83~n\n");
}

TEST(GraphText, ExtentFollowsLinesAndRotation) {
  const Size line = sampleTextStyle().extent("bbbb");
  EXPECT_EQ(sampleTextStyle().extent(""), Size{});
  EXPECT_EQ(sampleTextStyle().extent("a~r~nbbbb"), (Size{line.cx, 2 * line.cy}));
  EXPECT_EQ(sampleTextStyle(1800).extent("bbbb"), line);
  EXPECT_EQ(sampleTextStyle(-900).extent("bbbb"), (Size{line.cy, line.cx}));
  EXPECT_NEAR(sampleTextStyle(450).extent("bbbb").cx, (line.cx + line.cy) / std::sqrt(2), 1);
}

TEST(GraphText, IsCenteredInItsBoxAtAnyAngle) {
  const Rect box{10, 20, 150, 160};
  for (const int angle : {0, 450, 900, 1800, 2700}) {
    for (const VerticalAnchor anchor : {VerticalAnchor::top, VerticalAnchor::bottom}) {
      const TextStyle style = sampleTextStyle(angle).placedBy(BGR_ALIGN_CENTER, anchor);
      const vm::FormattedValue text{"HHHH~nHHHH"};
      Scene scene;
      const Rect bounds = scene.addLabel(style.anchorIn(box, text.text), {text, style}, {}, {});

      const Rect ink = inkBoundsOf(pixelsOfScene(scene, {200, 200}));
      EXPECT_NEAR((ink.left + ink.right) / 2, 80, 3) << angle;
      EXPECT_NEAR((ink.top + ink.bottom) / 2, 90, 3) << angle;
      EXPECT_EQ(bounds.intersectRect(ink), ink) << angle;
    }
  }
}

TEST(GraphText, IsShortenedOrBrokenIntoLines) {
  const TextStyle style = sampleTextStyle();
  const auto shortened = [&](const char* text, const char* room) { return style.shortened(text, style.extent(room).cx); };
  EXPECT_EQ(shortened("Research", "Research"), "Research");
  EXPECT_EQ(shortened("Research and Development", "Research ..."), "Research...");
  EXPECT_EQ(shortened("Research", "Re"), "Re");

  const auto broken = [&](const char* text, const char* room) { return style.brokenIntoLines(text, style.extent(room).cx); };
  EXPECT_EQ(broken("a bb ccc d", "a bb ccc d"), "a bb ccc d");
  EXPECT_EQ(broken("a bb ccc d", "ccc d"), "a bb\nccc d");
  EXPECT_EQ(broken("a bb ccc d", "a"), "a\nbb\nccc\nd");
  EXPECT_EQ(broken("aaa  bbb", "a"), "aaa\n bbb");
}

TEST(GraphText, IsCutToItsBoxOrClippedToItsOutline) {
  const TextStyle style = sampleTextStyle();
  const auto pixelsOfLabel = [](const Label& label) {
    Scene scene;
    scene.addLabel({0, 0}, label, {}, {});
    return pixelsOfScene(scene, {120, 70});
  };
  const auto drawn = [&](const Label& label) { return toAsciiArt(pixelsOfLabel(label)); };

  const Rect threeLettersWide{0, 0, style.extent("abc").cx + 1, 20};
  EXPECT_EQ(drawn({{"abcdef~nabcd"}, style, threeLettersWide}), drawn({{"abc~nabc"}, style}));
  EXPECT_EQ(drawn({{"abcdef"}, style, Rect{}}), drawn({{"abcdef"}, style}));
  EXPECT_EQ(drawn({{"a~n~nb"}, style}), drawn({{"a"}, style}));
  EXPECT_NE(drawn({{"I", platform::red}, style}).find('r'), std::string::npos);

  const Rect clipped = inkBoundsOf(pixelsOfLabel({.text = {"HHHHHHH"}, .style = style, .clip = {{0, 0}, {30, 0}, {30, 10}, {0, 10}}}));
  EXPECT_TRUE(clipped.right > 20 && clipped.right <= 30 && clipped.bottom == 10);
}

TEST(GraphScene, FlatShapesAreDrawnAndHitByTheirOrder) {
  Scene scene;
  const auto addBar = [&](int left, int right, Color color, int item, Placement placement) {
    scene.addPolygon({{left, -1}, {right, -1}, {right, 2}, {left, 2}}, plainPaint(color), {.item = item}, placement);
  };
  addBar(0, 1, platform::blackColor, 1, {noOrder});
  addBar(0, 3, platform::red, 2, {-200000});
  addBar(0, 7, platform::green, 3, {5});
  addBar(6, 7, platform::blue, 4, {5});
  addBar(7, 9, platform::blue, 5, {.isHidden = true});
  scene.finish();

  EXPECT_EQ(toAsciiArt(pixelsOfScene(scene, {10, 1})), "##rrggbb..\n");
  std::string hits;
  for (int x = 0; x < 10; x++) hits += std::to_string(itemHitAt(scene, {x, 0}));
  EXPECT_EQ(hits, "1223334550");
}

TEST(GraphScene, LinesAreHitWithinTwoPixels) {
  Scene scene;
  scene.addLine({{0, 0}, {20, 10}}, {}, {.item = 1}, {});
  scene.addLine({{50, 0}, {50, 10}}, {}, {.item = 2}, {});
  scene.addLine({{100, 0}, {120, 20}, {140, 0}}, {}, {.item = 3}, {});
  scene.addMarker({200, 10}, 8, BGR_MARKER_NONE, {}, {.item = 4}, {});
  scene.finish();

  const struct {
    Point point;
    int item;
  } cases[] = {{{10, 7}, 1},   {{10, 8}, 0},  {{52, 12}, 2},  {{53, 5}, 0},  {{110, 9}, 3},
               {{110, 12}, 0}, {{120, 5}, 0}, {{204, 14}, 4}, {{205, 10}, 0}};
  for (const auto& [point, item] : cases) EXPECT_EQ(itemHitAt(scene, point), item) << point.x << "," << point.y;
}

TEST(GraphScene, FacesThatLookAwayAreLeftOut) {
  Scene scene;
  scene.addFace({{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {}, {.item = 1}, {});
  scene.addFace({{0, 0}, {0, 9}, {19, 9}, {19, 0}}, {}, {.item = 2}, {});
  scene.finish();
  EXPECT_EQ(itemHitAt(scene, {5, 5}), 1);
  EXPECT_EQ(itemHitAt(scene, {15, 5}), 0);
}

// The scene sorts and merges. The result must be that of inserting each shape before the first one that it lies behind.
TEST(GraphScene, SpatialOrderEqualsThatOfInsertion) {
  struct Sheet {
    int item;
    int order;
    int nearest;
    int farthest;
  };
  platform::forEachSeed(200, [](platform::RandomSource& random) {
    const bool isPie = random.oneIn(2);
    const auto goesBefore = [&](const Sheet& a, const Sheet& b) {
      if (a.order != noOrder && b.order != noOrder && a.order != b.order) return a.order > b.order;
      if (isPie) return a.nearest > b.nearest || (a.nearest == b.nearest && a.farthest >= b.farthest);
      return a.farthest > b.farthest || (a.farthest == b.farthest && a.nearest > b.nearest);
    };

    std::vector<Sheet> sheets(8);
    for (int i = 0; i < std::ssize(sheets); i++) {
      sheets[i] = {i + 1, random.oneIn(2) ? noOrder : random.between(1, 3), random.between(0, 2), random.between(2, 4)};
    }
    std::vector<Sheet> expected;
    for (const bool hasOrder : {true, false}) {
      for (const Sheet& sheet : sheets) {
        if ((sheet.order != noOrder) != hasOrder) continue;
        expected.insert(std::ranges::find_if(expected, [&](const Sheet& other) { return goesBefore(sheet, other); }), sheet);
      }
    }

    // Each sheet reaches one pixel further than the one that should cover it, so a wrong order hides it.
    Scene scene(View3D(), isPie ? Scene::DepthRule::nearestPoint : Scene::DepthRule::farthestPoint);
    for (const auto& [item, order, nearest, farthest] : sheets) {
      const auto width = expected.end() - std::ranges::find(expected, item, &Sheet::item);
      scene.addPolygon({{0, 0, nearest}, {width, 0, nearest}, {width, 1, farthest}, {0, 1, farthest}}, {}, {.item = item},
                       {.order = order, .isSpatial = true});
    }
    scene.finish();
    for (int x = 0; x < std::ssize(expected); x++) EXPECT_EQ(itemHitAt(scene, {x, 0}), expected.rbegin()[x].item);
  });
}

TEST(GraphScene, ManyPointsAreThinnedForDrawingButNotForHits) {
  Scene scene;
  std::vector<Point3D> line;
  for (int i = 0; i < 20'000; i++) {
    line.push_back({i / 1000, i == 5500 ? 2 : i == 5400 ? 38 : 20 + i % 3});
    scene.addMarker({30 + i % 2 * 10, 20}, 5, BGR_MARKER_SOLID_BOX, {}, {.item = i + 1}, {});
  }
  scene.addLine(line, {}, {}, {});
  scene.finish();

  const Bitmap pixels = pixelsOfScene(scene, {50, 40});
  for (const Point point : {Point{5, 3}, Point{5, 37}, Point{30, 20}, Point{40, 20}})
    EXPECT_EQ(pixels.getPixel(point), platform::blackColor);
  EXPECT_EQ(itemHitAt(scene, {40, 20}), 20'000);

  platform::MetafileDc recording({50, 40});
  scene.draw(recording, {0, 0});
  EXPECT_LT(recording.closeMetaFile().bits().size(), 1000u);
}

TEST(GraphMarkers, AllDifferAndStayInTheirSquare) {
  std::set<std::string> looks;
  for (int marker = BGR_MARKER_HOLLOW_BOX; marker <= BGR_MARKER_PLUS; marker++) {
    Scene scene;
    scene.addMarker({10, 10}, 11, marker, plainPaint(platform::red), {}, {});
    const Bitmap stamped = pixelsOfScene(scene, {21, 21});
    const Rect ink = inkBoundsOf(stamped);
    EXPECT_EQ(ink.intersectRect({4, 4, 17, 17}), ink) << marker;
    EXPECT_GE(ink.width(), 11) << marker;
    looks.insert(toAsciiArt(stamped));
  }
  EXPECT_EQ(looks.size(), 13u);
}

TEST(GraphPaint, MonochromePrintersGetHatchesInsteadOfColors) {
  const auto pixelsOfArea = [](const Paint& paint, bool isMonochrome) {
    struct DeviceDc : Dc {
      explicit DeviceDc(const Device& device) : Dc(device) {}
    } dc({.monochrome = isMonochrome});
    Bitmap bitmap(8, 8, platform::green);
    dc.attach(bitmap, {0, 0}, Rect{0, 0, 8, 8});
    selectAreaPaint(dc, paint);
    dc.fillRect({0, 0, 8, 8}, dc.brush());
    return toAsciiArt(bitmap);
  };
  const auto inColor = [&](const Fill& fill, Tone tone = Tone::color) { return pixelsOfArea({fill, tone}, /*isMonochrome=*/false); };
  const auto inBlack = [&](const Fill& fill) { return pixelsOfArea({fill}, /*isMonochrome=*/true); };
  const auto blackHatch = [&](int pattern) { return inColor({platform::whiteColor, platform::blackColor, 0, pattern}); };
  const auto colorsIn = [](const std::string& pixels) { return std::set<char>(pixels.begin(), pixels.end()); };

  for (int position = 1; position <= 6; position++) EXPECT_EQ(inBlack({paletteColor(position)}), blackHatch(position % 6 + 1));
  EXPECT_EQ(inBlack({0x123457}), blackHatch(2));
  EXPECT_EQ(inBlack({platform::red, platform::blue, 0, 5}), blackHatch(5));
  EXPECT_EQ(colorsIn(inBlack({platform::whiteColor})), colorsIn(".\n"));

  EXPECT_EQ(colorsIn(inColor({platform::blackColor, platform::blue, platform::red, 5}, Tone::shade)), colorsIn("rb\n"));
  EXPECT_EQ(colorsIn(inColor({transparentColor})), colorsIn("g\n"));
}

}  // namespace
}  // namespace vn::graph
