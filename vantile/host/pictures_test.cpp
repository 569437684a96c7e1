// Tests of a Vantile as a metafile, of the outlines of labels, and of the pictures that move in a window.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <optional>
#include <string>

#include "platform/draw/metafile.h"
#include "platform/files/file.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace std::string_literals;

std::optional<platform::MetafilePict> metafileOf(const WindowFixture& fixture, Size size = {}) {
  VnMetafilePict* const block = vnMetaFile(fixture.window.id(), 0, size.cx, size.cy);
  if (!block) return std::nullopt;

  constexpr std::size_t metafileHeaderSize = 18;
  const auto* const bytes = reinterpret_cast<const char*>(block);
  const std::size_t bitsSize = platform::Metafile::statedSize({bytes + sizeof *block, metafileHeaderSize});
  auto picture = platform::MetafilePict::fromBytes({bytes, sizeof *block + bitsSize});
  vnStgFree(0, block);
  return picture;
}

platform::Bitmap playedBack(const platform::MetafilePict& picture) {
  const Size size = picture.metafile.windowExt();
  platform::Bitmap bitmap(size.cx, size.cy);
  Dc dc(bitmap);
  dc.setMapping({.windowExt = size, .viewportExt = size});
  picture.metafile.playMetaFile(dc);
  return bitmap;
}

TEST(VantileMetafile, HasAllRowsAndLooksLikeTheWindow) {
  WindowFixture fixture(
      "release 8; vantile(units=1 color=12632256) header(height=20 color='65535') detail(height=20) "
      "table(column=(type=char(9) name=name dbname='name')) data('Ann', 'Bob', 'Cid',) "
      "text(band=header text='Name' x='0' y='0' width='200' height='20' font.weight='700' background.mode='1') "
      "column(band=detail id=1 x='4' y='1' width='90' height='16' border='2') "
      "compute(band=detail expression='getrow() * 100 / rowcount()' format='0.0' x='100' y='1' width='90' height='16' alignment='1')",
      {208, 81});
  const auto picture = metafileOf(fixture);
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->mm, 8);
  EXPECT_EQ((Size{picture->xExt, picture->yExt}), (Size{5503, 2143}));
  EXPECT_TRUE(haveSamePixels(playedBack(*picture), fixture.window.picture()));
  EXPECT_EQ(metafileOf(fixture, {96, 48})->yExt, 1270);

  fixture.send(platform::WM_SETREDRAW, 0);
  for (int row = 3; row < 1700; row++) fixture.send(VNM_INSERTROW);
  EXPECT_FALSE(metafileOf(fixture));
}

TEST(VantileMetafile, WithAnOleObjectIsAsLargeAsTheWindow) {
  const WindowFixture fixture(
      "release 8; vantile(units=1 processing=6) table(column=(type=char(9) name=name dbname='name')) data('Ann') "
      "ole(band=foreground x='0' y='0' width='10' height='10' sizetodisplay=1)",
      {300, 200});
  EXPECT_EQ(metafileOf(fixture).value().metafile.windowExt(), (Size{300, 200}));
}

TEST(LabelOutlines, HaveTheirShapeAndAppearOnlyInThePreview) {
  WindowFixture fixture(
      "release 8; vantile(units=2 processing=2 print.margin.left=1000 print.margin.top=1000 label.sheet=yes label.width=1000 "
      "label.height=1000 label.columns=2 label.rows=2 label.columns.spacing=500 label.rows.spacing=500 label.ellipse_width=500 "
      "label.ellipse_height=500) detail(height=10) table(column=(type=long name=n dbname='n')) data(1)",
      {400, 400});

  // Returns # for each of three places on the upper edge of the last label that has ink: the corner, a quarter of the way, and the middle.
  const auto inkOnEdge = [&](Point corner) {
    fixture.settle();
    const platform::Bitmap picture = fixture.window.picture();
    std::string ink;
    for (const int x : {0, 26, 48}) {
      const auto hasInk = [&](int y) { return picture.getPixel({corner.x + x, corner.y + y}) != 0xFFFFFF; };
      ink += hasInk(-1) || hasInk(0) || hasInk(1) ? '#' : '.';
    }
    return ink;
  };
  const auto inkInPreview = [&](const std::string& shape) {
    EXPECT_TRUE(fixture.modify("vantile.label.shape=" + shape));
    return inkOnEdge({240, 240});
  };
  EXPECT_EQ(inkInPreview("rectangle"), "###");
  EXPECT_EQ(inkInPreview("roundrectangle"), ".##");
  EXPECT_EQ(inkInPreview("oval"), "..#");

  ASSERT_TRUE(fixture.modify("vantile.print.preview=no"));
  EXPECT_EQ(inkOnEdge({144, 144}), "...");
}

struct AnimatedPictures : testing::Test {
  static constexpr Color red = 0x0000FF;
  static constexpr Color green = 0x00FF00;

  // The file has one pixel, which is red for 50 milliseconds and then green for 100.
  AnimatedPictures() {
    std::ofstream(file) << "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\xFF\0!\xF9\4\0\5\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"
                           "!\xF9\4\0\x0A\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x4C\1\0;"s;
  }
  ~AnimatedPictures() override { std::filesystem::remove(file); }

  std::string definition() const {
    return "release 8; vantile(units=1) header(height=40) detail(height=20) table(column=(type=char(200) name=picture dbname='picture')) "
           "data('" +
           file + "', '" + file +
           "',) "
           "bitmap(band=header filename='" +
           file +
           "' x='0' y='0' width='40' height='40') "
           "button(band=header text='' filename='" +
           file +
           "' x='50' y='0' width='40' height='40') "
           "column(band=detail id=1 name=picture bitmapname=yes x='0' y='0' width='20' height='20')";
  }

  // Returns R or G for the bitmap, the button and the two rows.
  static std::string colorsIn(const platform::Bitmap& picture) {
    std::string colors;
    for (const Point point : {Point{20, 20}, {70, 20}, {10, 50}, {10, 70}}) {
      const Color color = picture.getPixel(point);
      colors += color == red ? 'R' : color == green ? 'G' : '?';
    }
    return colors;
  }

  const std::string file = platform::createTemporaryFile("animation").value();
};

TEST_F(AnimatedPictures, MoveInAWindowAndStandStillElsewhere) {
  WindowFixture fixture(definition());
  const auto colorsAfter = [&](int milliseconds) {
    // Each wait paints a window only once, but several timers may invalidate it at the same moment.
    for (int elapsed = 0; elapsed < milliseconds; elapsed++) {
      fixture.person.wait(1);
      fixture.settle();
    }
    fixture.settle();
    return colorsIn(fixture.window.picture());
  };
  EXPECT_EQ(colorsAfter(40), "RRRR");
  EXPECT_EQ(colorsAfter(20), "GGGG");
  EXPECT_EQ(colorsIn(playedBack(*metafileOf(fixture))), "RRRR");
  EXPECT_EQ(colorsAfter(80), "GGGG");
  EXPECT_EQ(colorsAfter(20), "RRRR");

  // An animation that is out of sight is freed, so it begins again when it comes back.
  EXPECT_EQ(colorsAfter(50), "GGGG");
  ASSERT_TRUE(fixture.modify("picture.visible=0"));
  EXPECT_EQ(colorsAfter(450), "GG??");
  ASSERT_TRUE(fixture.modify("picture.visible=1"));
  EXPECT_EQ(colorsAfter(0), "GGRR");
}

TEST_F(AnimatedPictures, HaveACompleteBorderInThePreview) {
  WindowFixture fixture("release 8; vantile(units=1) header(height=60) bitmap(band=header filename='" + file +
                            "' x='10' y='10' width='35' height='35' border='2')",
                        {120, 120});
  ASSERT_TRUE(fixture.modify("vantile.print.preview=yes"));
  fixture.settle();

  // The sheet begins with a border of 16 pixels on which nothing is printed, and has a frame of its own.
  const platform::Bitmap picture = fixture.window.picture();
  const auto blackPixelsAlong = [&](Point step) {
    int count = 0;
    for (int i = 20; i < 100; i++) count += picture.getPixel({step.x ? i : 42, step.y ? i : 42}) == 0;
    return count;
  };
  EXPECT_EQ(blackPixelsAlong({1, 0}), 2);
  EXPECT_EQ(blackPixelsAlong({0, 1}), 2);
}

}  // namespace
}  // namespace vn
