#include "vantile/render/objectplacer.h"

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/testing/seededruns.h"
#include "vantile/render/layout.h"
#include "vantile/render/strips.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

using platform::forEachSeed;
using platform::RandomSource;

namespace {

constexpr Target pixelScreen{.scale = {.units = 1}, .page = {1000, 1000}};

// A column object that is 16 pixels high. A line of its font takes 15 pixels.
std::string addressColumn(int id, const std::string& name, const std::string& keywords) {
  return " column(id=" + std::to_string(id) + " name=" + name + " " + keywords + " height='16' font.face='Arial' font.height='-10')";
}

// The second row has no street, and the third has a name that needs two lines.
std::unique_ptr<VnInstance> makeAddresses(const std::string& objects, int detailHeight = 100) {
  return makeVantile("release 8; vantile(units=1) detail(height=" + std::to_string(detailHeight) +
                     " height.autosize=yes) table(column=(type=char(99) name=name dbname='n') "
                     "column=(type=char(99) name=street dbname='s') column=(type=char(9) name=city dbname='c')) "
                     "data('Ann','Elm Road','Ely', 'Ann','','Ely', 'Bartholomew Featherstone','Elm Road','Ely')" +
                     objects);
}

// Lists "left,top-bottom" for each object of a row, followed by the height of the row.
std::string placementOf(VnInstance& vantile, long row) {
  BandObjects objects(vantile, vantile.detail, pixelScreen);
  Evaluation evaluation(vantile, viewOf(vantile), row);
  objects.placer.placeObjects(evaluation, row + 1);

  std::string text;
  for (const auto& object : vantile.detail.objects) {
    const Rect rect = objects.placer.rectOf(*object, objects.appearances.of(*object, evaluation));
    text += std::to_string(rect.left) + "," + std::to_string(rect.top) + "-" + std::to_string(rect.bottom) + " ";
  }
  return text + std::to_string(objects.placer.heightNeeded(evaluation, row + 1));
}

TEST(ObjectPlacer, ObjectsSlideUpBelowTextThatGrowsOrIsEmpty) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='75' height.autosize=yes") +
                                     addressColumn(2, "street", "x='10' y='30' width='60' height.autosize=yes slideup=directlyabove") +
                                     addressColumn(3, "city", "x='10' y='50' width='60' slideup=directlyabove") +
                                     addressColumn(3, "beside", "x='90' y='50' width='60' slideup=directlyabove"));
  EXPECT_EQ(placementOf(*vantile, 0), "10,10-25 10,29-44 10,48-64 90,50-66 100");
  EXPECT_EQ(placementOf(*vantile, 1), "10,10-25 10,29-29 10,29-45 90,50-66 100");

  // The 34 pixels below the lowest object stay free when the row grows.
  EXPECT_EQ(placementOf(*vantile, 2), "10,10-40 10,44-59 10,63-79 90,50-66 113");

  const Layout layout = buildLayout(*vantile, viewOf(*vantile), pixelScreen);
  EXPECT_EQ(layout.rowHeight(1), 100);
  EXPECT_EQ(layout.height(), 313);
}

TEST(ObjectPlacer, GrowingTextNeverCoversTheFieldDirectlyBelow) {
  forEachSeed(200, [](RandomSource& random) {
    const int top = random.between(0, 400);
    const int height = random.between(100, 400);
    const auto place = [](int y, int rowHeight) { return " x='0' y='" + std::to_string(y) + "' height='" + std::to_string(rowHeight); };
    const auto vantile =
        makeVantile("release 8; vantile(units=" + std::to_string(random.between(0, 3)) +
                    ") detail(height=2000 height.autosize=yes) table(column=(type=char(99) name=a dbname='a')) data('1\r\n2\r\n3\r\n4')" +
                    "column(id=1 width='2000' font.height='-30' height.autosize=yes name=a" + place(top, height) +
                    "') text(band=detail text='x' width='2000' slideup=directlyabove name=b" + place(top + height, height) + "')");
    const int resolution = random.pick(std::vector{96, 300, 600});
    const Target paper{.mode = Target::paper,
                       .scale = {.units = vantile->units, .deviceDpiX = resolution, .deviceDpiY = resolution, .printing = true},
                       .page = {10000, 100000}};
    BandObjects objects(*vantile, vantile->detail, paper);
    Evaluation evaluation(*vantile, viewOf(*vantile), 0);
    objects.placer.placeObjects(evaluation, 1);
    const auto rectOf = [&](const char* name) {
      const VnObject& object = *vantile->findObject(name);
      return objects.placer.rectOf(object, objects.appearances.of(object, evaluation));
    };

    EXPECT_GE(rectOf("b").top, rectOf("a").bottom) << top << " + " << height;
  });
}

// Rounding must not decide whether fields that touch, or overlap by less than a pixel of the screen, make room for each other.
TEST(ObjectPlacer, FieldsThatTouchSlideOnEveryTarget) {
  constexpr double unitsPerPixel[][2] = {{32 / 7.0, 4}, {1, 1}, {1000 / 96.0, 1000 / 96.0}, {2540 / 96.0, 2540 / 96.0}};
  forEachSeed(200, [&](RandomSource& random) {
    const int units = random.between(0, 3);
    const auto [pixelWidth, pixelHeight] = unitsPerPixel[units];
    const int start = random.between(0, 400);
    const int length = random.between(200, 400);
    const int overlap = random.between(-30, 30);
    const std::string first = std::to_string(start);
    const std::string second = std::to_string(start + length - overlap);
    const std::string size = std::to_string(length);
    const auto vantile =
        makeVantile("release 8; vantile(units=" + std::to_string(units) +
                    ") detail(height=9000 height.autosize=yes) table(column=(type=char(99) name=a dbname='a')) data('1\r\n2\r\n3\r\n4')" +
                    " column(id=1 name=tall font.height='-40' height.autosize=yes x='0' width='2000' y='" + first + "' height='" + size +
                    "')" + " text(band=detail text='x' name=below slideup=directlyabove x='0' width='2000' y='" + second + "' height='" +
                    size + "')" + " text(band=detail text='' name=empty x='" + first + "' width='" + size + "' y='5000' height='400')" +
                    " text(band=detail text='x' name=beside slideleft=yes x='" + second + "' width='" + size + "' y='5000' height='400')" +
                    " text(band=detail text='x' name=title x='" + first + "' width='" + size + "' y='6000' height='400')" +
                    " text(band=detail text='' name=none slideleft=yes x='" + second + "' width='" + size + "' y='6000' height='400')" +
                    " text(band=detail text='x' name=last slideleft=yes x='" + std::to_string(start + 2 * length - overlap) +
                    "' width='400' y='6000' height='400')");
    const int resolution = random.pick(std::vector{96, 300, 600});
    const Target targets[] = {{.scale = {.units = units}, .page = {1000, 1000}},
                              {.mode = Target::paper,
                               .scale = {.units = units, .deviceDpiX = resolution, .deviceDpiY = resolution, .printing = true},
                               .page = {10000, 100000}}};
    for (const Target& target : targets) {
      BandObjects objects(*vantile, vantile->detail, target);
      Evaluation evaluation(*vantile, viewOf(*vantile), 0);
      objects.placer.placeObjects(evaluation, 1);
      const auto rectOf = [&](const char* name) {
        const VnObject& object = *vantile->findObject(name);
        return objects.placer.rectOf(object, objects.appearances.of(object, evaluation));
      };
      const auto slides = [&](const char* name) {
        return !(rectOf(name) == objects.appearances.of(*vantile->findObject(name), evaluation).rect);
      };
      EXPECT_EQ(slides("below"), overlap < pixelHeight) << units << ": " << start << "+" << length << " overlaps by " << overlap;
      EXPECT_EQ(slides("beside"), overlap < pixelWidth) << units << ": " << start << "+" << length << " overlaps by " << overlap;
      if (overlap < pixelWidth) {
        constexpr int roundingError = 10;  // A pixel of the screen has several dots of a printer.
        EXPECT_LE(rectOf("last").left, rectOf("none").left + roundingError)
            << units << ": " << start << "+" << length << " overlaps by " << overlap;
      }
    }
  });
}

TEST(ObjectPlacer, ObjectsSlideLeftAfterShortText) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='80'") +
                                     addressColumn(3, "city", "x='95' y='10' width='40' slideleft=yes") +
                                     addressColumn(2, "street", "x='140' y='10' width='40' slideleft=yes"));
  const Font font({.height = -13, .faceName = "Arial"});
  constexpr int gap = 5;
  const int cityWidth = font.getTextExtent("Ely").cx;
  const int cityLeft = 10 + font.getTextExtent("Ann").cx + gap;
  EXPECT_EQ(placementOf(*vantile, 0),
            "10,10-26 " + std::to_string(cityLeft) + ",10-26 " + std::to_string(cityLeft + cityWidth + gap) + ",10-26 100");

  // A name that is too long does not push the city to the right.
  EXPECT_EQ(placementOf(*vantile, 2), "10,10-26 95,10-26 " + std::to_string(95 + cityWidth + gap) + ",10-26 100");
}

TEST(ObjectPlacer, EmptyFieldBetweenTwoThatTouchItLeavesNoGap) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='80'") +
                                     addressColumn(2, "street", "x='90' y='10' width='60' slideleft=yes") +
                                     addressColumn(3, "city", "x='150' y='10' width='60' slideleft=yes"));
  const std::string behindName = std::to_string(10 + Font({.height = -13, .faceName = "Arial"}).getTextExtent("Ann").cx);
  EXPECT_EQ(placementOf(*vantile, 1), "10,10-26 " + behindName + ",10-26 " + behindName + ",10-26 100");
}

TEST(ObjectPlacer, AutosizeBandHoldsEveryVisibleObject) {
  const std::string name = addressColumn(1, "name", "x='0' y='0' width='60'");
  const struct {
    int detailHeight;
    std::string objects;
    const char* rowHeights;
  } cases[] = {
      {0, name, "16 16 16"},
      {20, name + addressColumn(3, "city", "x='0' y='40' width='60'"), "56 56 56"},
      {20, name + addressColumn(3, "city", "x='0' y='40' width='60' visible='0'"), "20 20 20"},
      {20, name + addressColumn(2, "street", "x='0' y='40' width='60' visible='1~tlen(street)'"), "56 20 56"},
  };
  for (const auto& [detailHeight, objects, rowHeights] : cases) {
    const auto vantile = makeAddresses(objects, detailHeight);
    const Layout layout = buildLayout(*vantile, viewOf(*vantile), pixelScreen);
    EXPECT_EQ(std::to_string(layout.rowHeight(0)) + " " + std::to_string(layout.rowHeight(1)) + " " + std::to_string(layout.rowHeight(2)),
              rowHeights)
        << objects;
  }
}

TEST(ObjectPlacer, LineIsAsTallAsLongestTextOfItsRows) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1 rows_per_detail=2) detail(height=16 height.autosize=yes) "
      "table(column=(type=char(99) name=name dbname='n')) data('Ann','Bartholomew Featherstone','Bea')" +
      addressColumn(1, "left", "x='0' y='0' width='75' height.autosize=yes") +
      addressColumn(1, "right", "x='90' y='0' width='75' height.autosize=yes row_in_detail=2"));
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), pixelScreen);
  EXPECT_EQ(layout.rowHeight(0), 30);
  EXPECT_EQ(layout.rowHeight(2), 16);
}

TEST(ObjectPlacer, GrowingTextWrapsDespiteAutoHScroll) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='0' y='0' width='80' edit.autohscroll=yes height.autosize=yes"));
  removeRow(*vantile, 0);
  removeRow(*vantile, 0);

  // Some pixels of the second line of text must be painted.
  constexpr int width = 80;
  const std::string pixels = pixelsAsText(PaintedVantile(*vantile, {width, 30}).picture, {});
  EXPECT_NE(pixels.find('?', 16 * (width + 1)), pixels.npos);
}

// On paper the line stands in the middle of its field.
TEST(ObjectPlacer, PageBreakSparesALineInTheMiddleOfItsField) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=200) table(column=(type=long name=n dbname='n')) data(1) "
      "text(band=detail text='gy' x='0' y='100' width='60' height='18' font.face='Arial' font.height='-10')");
  const Target paper{.mode = Target::paper, .scale = {.units = 1, .printing = true}, .page = {1000, 1000}};
  BandObjects objects(*vantile, vantile->detail, paper);
  Evaluation evaluation(*vantile, viewOf(*vantile));
  objects.placer.placeObjects(evaluation, 1);
  for (const auto& [y, pageBreak] : {std::pair(100, 100), {101, 100}, {115, 100}, {118, 118}})
    EXPECT_EQ(objects.placer.pageBreakAbove(evaluation, y), pageBreak) << y;
}

// The text of the value, which is a short file name or a digit, must not decide how much space there is for what the object displays.
TEST(ObjectPlacer, PicturesMarksAndTurnedTextsHaveTheSpaceThatTheyNeed) {
  const struct {
    std::string object;
    int height;
    int width;
    int pageBreak;  // Where a break is moved that would fall at 70, in the middle of a high object
  } cases[] = {
      {"bitmap(band=detail filename='a.png' height='80'", 80, 100, 20},
      {"column(id=1 bitmapname=yes height='80'", 80, 100, 20},
      {"compute(band=detail expression=\"bitmap('a.png')\" height='80'", 80, 100, 20},
      {"column(id=1 bitmapname=yes height='16'", 16, 100, 70},
      {"column(id=2 radiobuttons.columns=1 height='120'", 120, 100, 20},
      {"column(id=2 radiobuttons.columns=1 height='16'", 5 * 15, 100, 20},
      {"column(id=2 radiobuttons.columns=2 height='16'", 3 * 15, 100, 70},
      {"column(id=2 checkbox.text='T' checkbox.on='1' checkbox.off='0' height='80'", 15, 100, 70},
      {"column(id=1 edit.limit=0 height='80'", 15, 32, 70},
      {"text(band=detail text='Turned text' font.escapement='900' height='16'", 66, 15, 20},
  };
  const Target paper{.mode = Target::paper, .scale = {.units = 1, .printing = true}, .page = {1000, 1000}};
  for (const auto& [object, height, width, pageBreak] : cases) {
    const std::string style = object.starts_with("bitmap") ? "" : " height.autosize=yes font.face='Arial' font.height='-10'";
    const auto vantile = makeVantile(
        "release 8; vantile(units=1) detail(height=200 height.autosize=yes) table(column=(type=char(9) name=picture dbname='p') "
        "column=(type=long name=choice dbname='c' values='A~t1/B~t2/C~t3/D~t4/E~t5/')) data('a.png',3) " +
        object + style +
        " name=shown x='10' y='20' width='100') text(band=detail name=beside text='x' x='110' y='20' width='20' height='10' "
        "slideleft=yes)");
    BandObjects objects(*vantile, vantile->detail, paper);
    Evaluation evaluation(*vantile, viewOf(*vantile), 0);
    objects.placer.placeObjects(evaluation, 1);
    const VnObject& shown = *vantile->findObject("shown");
    const Appearance& appearance = objects.appearances.of(shown, evaluation);
    const Rect rect = objects.placer.rectOf(shown, appearance);
    EXPECT_EQ(rect.height(), height) << object;
    EXPECT_EQ(objects.placer.pageBreakAbove(evaluation, 70), pageBreak) << object;

    const VnObject& beside = *vantile->findObject("beside");
    EXPECT_EQ(objects.placer.rectOf(beside, objects.appearances.of(beside, evaluation)).left, 10 + width) << object;
    const std::optional<Span> content = contentOf(shown, appearance, rect, paper, evaluation);
    EXPECT_EQ(content ? content->width() : 0, width) << object;

    // What is higher than a page is cut there, but not stretched.
    if (shown.type == VnObjectType::text) continue;
    objects.placer.placeObjects(evaluation, 1, {.pageHeight = 50});
    EXPECT_EQ(objects.placer.rectOf(shown, appearance).height(), height) << object;
  }
}

TEST(ObjectPlacer, TallRowBreaksBetweenLinesOfText) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='0' y='10' width='60' height.autosize=yes"));
  std::string lines = "1";
  for (int line = 2; line <= 20; line++) lines += "\r\n" + std::to_string(line);
  viewOf(*vantile).rows->set(0, 1, Cell::text(lines));

  // Six lines fit on the first page, below the object's top at 10, and seven on the second.
  constexpr Target paper{.mode = Target::paper, .scale = {.units = 1}, .page = {1000, 110}};
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper);
  EXPECT_EQ(layout.pages()[1].top, 100);
  EXPECT_EQ(layout.usedHeightOfPageAt(0), 100);
  EXPECT_EQ(layout.pages()[2].top, 205);
}

}  // namespace
}  // namespace vn
