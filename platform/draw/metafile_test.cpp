#include "platform/draw/metafile.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "platform/draw/testing/asciiart.h"
#include "platform/draw/testing/damage.h"
#include "platform/draw/testing/samplepictures.h"

namespace platform {
namespace {

constexpr Size sceneSize{120, 80};

// Uses every call that a metafile records, with changes of the state and of the clip in between.
void drawScene(Dc& dc) {
  dc.selectObject(Brush::hatch(HS_CROSS, green));
  dc.rectangle({2, 2, 30, 20});
  dc.selectObject(Pen{PS_DOT, 1, blue});
  dc.moveTo({0, 25});
  dc.lineTo({50, 30});
  {
    const auto saved = dc.saveDC();
    dc.intersectClipRect({35, 0, 60, 15});
    dc.selectObject(Brush(red));
    dc.ellipse({32, 2, 70, 22});
  }
  dc.roundRect({72, 2, 100, 22}, 10, 14);
  dc.selectObject(Pen{PS_SOLID, 3, red});
  dc.polygon(std::vector<Point>{{5, 35}, {30, 40}, {10, 55}});
  dc.polyline(std::vector<Point>{{35, 35}, {50, 50}, {60, 35}});
  dc.fillRect({65, 30, 75, 40}, blue);
  dc.bitBlt({80, 30, 100, 40}, *Bitmap::fromDib(fourPixelDib()), {0, 0, 2, 1});

  dc.selectObject(Font({.height = -13, .italic = 1, .faceName = "Times New Roman"}));
  dc.setTextColor(blue);
  dc.setBkColor(green);
  dc.textOut({5, 60}, "Odd", 0, {}, std::vector<int>{15, 9, 9});
  dc.setBkMode(TRANSPARENT);
  dc.drawText("cut short", {45, 60, 75, 72}, DT_SINGLELINE);
  dc.selectObject(Font({.height = -12, .escapement = 900, .faceName = "Arial"}));
  dc.textOut({102, 75}, "turned");
  dc.invertRgn(Rect{70, 35, 90, 45});
}

Metafile recordScene() {
  MetafileDc dc(sceneSize);
  drawScene(dc);
  return dc.closeMetaFile();
}

Bitmap playInto(const Metafile& metafile, Size size) {
  Bitmap bitmap(size.cx, size.cy);
  Dc dc(bitmap);
  dc.setMapping({.windowExt = size, .viewportExt = size});
  metafile.playMetaFile(dc);
  return bitmap;
}

TEST(Metafile, PlaysBackWhatWasRecorded) {
  Bitmap direct(sceneSize.cx, sceneSize.cy);
  Dc dc(direct);
  drawScene(dc);

  const Metafile metafile = MetafilePict::fromBytes(MetafilePict{.metafile = recordScene()}.toBytes()).value().metafile;
  EXPECT_EQ(metafile.windowExt(), sceneSize);
  EXPECT_EQ(toAsciiArt(playInto(metafile, sceneSize)), toAsciiArt(direct));
  EXPECT_EQ(playInto(metafile, {360, 160}).getPixel({200, 62}), blue);

  MetafileDc copy(sceneSize);
  copy.setMapping({.viewportExt = sceneSize});
  metafile.playMetaFile(copy);
  EXPECT_EQ(toAsciiArt(playInto(copy.closeMetaFile(), sceneSize)), toAsciiArt(direct));
}

struct RecordCase {
  const char* name;
  std::string records;
  const char* pixels;
};

// These are records that only other programs write. They are played into 4 x 4 pixels.
std::vector<RecordCase> foreignRecords() {
  using enum MetaFunction;
  const auto operation = [](RasterOperation value) { return wordsOf({int(value), int(value) >> 16}); };
  const std::string copy = operation(RasterOperation::copySource);
  const std::string redBrush = makeRecord(createPalette, "") + makeRecord(createBrush, wordsOf({0, 0xFF, 0, 0})) +
                               makeRecord(selectObject, wordsOf({1})) + makeRecord(createPen, wordsOf({PS_NULL, 0, 0, 0, 0})) +
                               makeRecord(selectObject, wordsOf({2}));
  const std::string fillAll = makeRecord(patBlt, operation(RasterOperation::copyBrush) + wordsOf({4, 4, 0, 0}));
  const std::string mask = wordsOf({0, 2, 1, 2}) + bytesOf({1, 1, 0x80, 0});
  return {
      {"a hole", redBrush + makeRecord(polyPolygon, wordsOf({2, 4, 4, 0, 0, 4, 0, 4, 4, 0, 4, 1, 1, 3, 1, 3, 3, 1, 3})),
       "rrrr\nr..r\nr..r\nrrrr\n"},
      {"a quarter of a pie", redBrush + makeRecord(pie, wordsOf({-9, 2, 2, 9, 12, 12, -8, -8})), "..rr\n..rr\n....\n....\n"},
      {"a reversed axis mirrors a bitmap",
       makeRecord(setWindowOrg, wordsOf({2, 0})) + makeRecord(setWindowExt, wordsOf({-2, 2})) +
           makeRecord(dibBitBlt, copy + wordsOf({0, 0, 2, 2, 0, 0}) + fourPixelDib()),
       "bbrr\nbbrr\nrrgg\nrrgg\n"},
      {"so does a negative width", makeRecord(dibStretchBlt, copy + wordsOf({1, 2, 0, 0, 1, -4, 0, 4}) + fourPixelDib()),
       "ggrr\n....\n....\n....\n"},
      {"rows count from the bottom", makeRecord(setDibitsToDevice, wordsOf({0, 2, 0, 0, 0, 1, 2, 1, 1}) + fourPixelDib()),
       "....\n.br.\n....\n....\n"},
      {"masks",
       redBrush + fillAll + makeRecord(bitBlt, operation(RasterOperation::andSource) + wordsOf({0, 0, 1, 2, 0, 0}) + mask) +
           makeRecord(bitBlt, operation(RasterOperation::orSource) + wordsOf({0, 0, 1, 2, 1, 0}) + mask) +
           makeRecord(bitBlt, operation(RasterOperation::orInvertedSource) + wordsOf({0, 0, 1, 2, 2, 0}) + mask),
       "r#rr\n.rrr\nr.rr\nrrrr\n"},
      {"the viewport is relative to the frame",
       redBrush + makeRecord(setViewportExt, wordsOf({400, 400})) + makeRecord(setViewportOrg, wordsOf({300, 100})) + fillAll,
       "....\n....\n....\n.rrr\n"},
      {"unknown and short records are skipped",
       makeRecord(MetaFunction(0x7777), "ab") + makeRecord(polygon, wordsOf({30000, 0, 0, 4, 4})) + makeRecord(restoreDc, wordsOf({-3})) +
           makeRecord(textOut, wordsOf({0})) + makeRecord(selectObject, wordsOf({9})),
       "....\n....\n....\n....\n"},
  };
}

TEST(Metafile, PlaysTheRecordsOfOtherPrograms) {
  for (const auto& [name, records, pixels] : foreignRecords()) {
    EXPECT_EQ(toAsciiArt(playInto(Metafile::fromBits(makeMetafile(records)).value(), {4, 4})), pixels) << name;
  }
}

TEST(Metafile, FilesWithUnusualHeadersFillTheirRectangle) {
  using enum MetaFunction;
  const auto fill = [](RasterOperation operation, int left, int width) {
    return makeRecord(patBlt, wordsOf({int(operation), int(operation) >> 16, 20, width, -10, left}));
  };
  const std::string records = fill(RasterOperation::black, 100, 30) + fill(RasterOperation::white, 130, 10);
  const std::string metafile = makeMetafile(records);

  // The header of 22 bytes in front is 11 words long.
  std::string countsFileHeader = metafile;
  countsFileHeader[6] = char(countsFileHeader[6] + 11);
  const struct {
    const char* name;
    std::string file;
  } cases[] = {
      {"usual file", makePlaceableFile({100, -10, 140, 10}, 96, metafile)},
      {"the size includes the file's header", makePlaceableFile({100, -10, 140, 10}, 96, countsFileHeader)},
      {"neither a file's header nor an extent", metafile},
  };
  for (const auto& [name, file] : cases) {
    SCOPED_TRACE(name);
    Bitmap bitmap(6, 2, red);
    Dc dc(bitmap);
    PlaceableMetafile::fromAnyFile(file).value().draw(dc, {1, 0, 5, 2});
    EXPECT_EQ(toAsciiArt(bitmap), "r###.r\nr###.r\n");
  }
}

TEST(Metafile, FilesWithoutASizeAreAsLargeAsWhatTheyDraw) {
  using enum MetaFunction;
  const std::string records = makeRecord(setBkMode, wordsOf({TRANSPARENT})) + makeRecord(textOut, wordsOf({2}) + "Hi" + wordsOf({10, 20}));
  const Rect bounds = PlaceableMetafile::fromAnyFile(makeMetafile(records)).value().bounds;
  EXPECT_TRUE(bounds.left >= 20 && bounds.top >= 10 && bounds.width() > 2 && bounds.height() > 5)
      << bounds.width() << " x " << bounds.height();
}

TEST(Metafile, RefusesSizesThatDoNotFit) {
  const std::string valid = makeMetafile(makeRecord(MetaFunction::saveDc, ""));
  EXPECT_EQ(Metafile::fromBits(valid).value().bits(), valid);
  for (const std::string& bits : {std::string(), valid + "xx", valid.substr(0, valid.size() - 2), makeMetafile(wordsOf({2, 0, 0x1E})),
                                  makeMetafile(wordsOf({7, 0, 0x1E})), makeMetafile(wordsOf({3, 0x8000, 0x1E}))}) {
    EXPECT_FALSE(Metafile::fromBits(bits));
  }
}

TEST(Metafile, DamagedFilesStayWithinTheClipAndLeaveTheDcAlone) {
  std::vector<std::string> files(8, recordScene().bits());
  for (const RecordCase& foreign : foreignRecords()) files.push_back(makeMetafile(foreign.records));

  forEachSeed(4000, [&](RandomSource& random) {
    const std::optional<Metafile> metafile = Metafile::fromBits(damageBytes(random.pick(files), random));
    if (!metafile) return;
    Bitmap bitmap(61, 40);
    Dc dc(bitmap);
    const Mapping mapping{.windowExt = {4, 4}, .viewportExt = {60, 40}};
    dc.intersectClipRect({1, 0, 61, 40});
    dc.setMapping(mapping);
    metafile->playMetaFile(dc);

    EXPECT_EQ(dc.mapping(), mapping);
    EXPECT_EQ(dc.getClipBox(), (Rect{0, 0, 4, 4}));
    for (int y = 0; y < 40; y++) ASSERT_EQ(bitmap.getPixel({0, y}), whiteColor);
  });
}

}  // namespace
}  // namespace platform
