#include "vantile/render/layout/labels.h"

#include <gtest/gtest.h>

#include <string>

#include "vantile/render/layout/contentwidth.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/testing/paintedvantile.h"

namespace vn {
namespace {

// The rows have the numbers from 1 to `rowCount` in their column n.
std::unique_ptr<VnInstance> makeLabels(const std::string& settings, const std::string& objects, int rowCount) {
  auto vantile = makeVantile("release 8; vantile(processing=2 " + settings + ") header(height=50) detail(height=5) footer(height=50) " +
                             "table(column=(type=number name=n dbname='n')) " + objects);
  for (int number = 1; number <= rowCount; number++) viewOf(*vantile).rows->append(std::vector<Cell>{double(number)});
  applyLabelSettings(*vantile);
  return vantile;
}

TEST(Labels, EachShowsItsOwnRowAndCutsItsObjects) {
  const std::string settings =
      "units=1 label.width=3 label.height=1 label.columns=2 label.rows=2 label.columns.spacing=3 label.rows.spacing=2";
  const std::string objects =
      "text(band=detail text='' x='1' y='0' width='50' height='50' visible='0' background.mode='2' "
      "background.color='0\tif(n = 2, 255, 0)') "
      "text(band=detail text='' x='5' y='0' width='2' height='2' background.mode='2' background.color='65280')";
  const auto picture = [&](const std::string& order) {
    return pixelsAsText(PaintedVantile(*makeLabels(settings + order, objects, 3), {11, 7}).picture, {{0, '#'}, {255, 'R'}});
  };

  EXPECT_EQ(picture(""),
            "...........\n"
            ".###...RRR.\n"
            ".###...RRR.\n"
            "...........\n"
            ".###.......\n"
            ".###.......\n"
            "...........\n");
  EXPECT_EQ(picture(" label.topdown=yes"),
            "...........\n"
            ".###...###.\n"
            ".###...###.\n"
            "...........\n"
            ".RRR.......\n"
            ".RRR.......\n"
            "...........\n");
}

TEST(Labels, RotatedTextLeavesItsObjectButNotItsLabel) {
  const auto vantile = makeLabels("units=1 label.width=20 label.height=20 label.columns=2 label.columns.spacing=10 label.rows=1",
                                  "text(band=detail text='WWWWWWWWWW' x='0' y='0' width='5' height='20' font.escapement='1')", 1);
  const platform::Bitmap picture = PaintedVantile(*vantile, {60, 20}).picture;
  const auto hasInk = [&](int x) {
    for (int y = 0; y < 20; y++)
      if (picture.getPixel({x, y}) != 0xFFFFFF) return true;
    return false;
  };
  EXPECT_TRUE(hasInk(10) || hasInk(11));
  for (int x = 22; x < 60; x++) EXPECT_FALSE(hasInk(x)) << x;
}

TEST(Labels, AsManyLinesAsFitStandOnASheet) {
  const struct {
    const char* settings;
    std::size_t sheets;
  } cases[] = {
      {"label.sheet=yes label.rows=2", 3},  // Five lines of two rows, each four inches high
      {"label.sheet=yes label.rows=1", 2},
      {"label.sheet=yes", 2},
      {"label.rows=2", 5},  // On continuous paper each line is a page.
  };
  for (const auto& [settings, sheets] : cases) {
    const auto vantile = makeLabels(std::string("units=2 label.width=2000 label.height=2000 label.columns=3 ") + settings, "", 30);
    const Target paper = paperTarget(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)));
    EXPECT_EQ(layoutOf(*vantile, paper)->pages().size(), sheets) << settings;
  }
}

TEST(Labels, SheetThatExceedsThePaperIsCutOff) {
  const auto vantile = makeLabels("units=2 label.sheet=yes label.width=6000 label.height=6000 label.columns=2 label.rows=2", "", 9);
  const Target paper = paperTarget(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)));
  EXPECT_EQ(layoutOf(*vantile, paper)->pages().size(), 3u);
  EXPECT_EQ(contentWidth(*vantile, paper), paper.page.cx);
}

// Positions are pixels of the printer, 600 to an inch.
TEST(Labels, MarginsPlaceTheFirstLabelFromTheEdgeOfThePaper) {
  const std::string labels = "units=2 label.width=2000 label.height=1000 label.columns=2 label.rows=3 label.sheet=";
  const struct {
    const char* settings;
    int left;
    int top;
  } cases[] = {
      {"yes", 0, 0},
      {"yes print.margin.left=50 print.margin.top=100", 30, 60},
      {"no", 0, 0},
      {"no print.margin.left=300 print.margin.top=20 print.margin.bottom=10", 180, 12},
  };
  for (const auto& [settings, left, top] : cases) {
    const auto vantile = makeLabels(labels + settings, "", 6);
    const Target paper = paperTarget(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)));
    EXPECT_EQ(paper.device.physicalOffsetX + paper.margins.left, left) << settings;
    EXPECT_EQ(paper.device.physicalOffsetY + paper.margins.top, top) << settings;
  }
}

TEST(Labels, ContinuousPaperIsAsLongAsASheetWithItsMargins) {
  const std::string settings = "units=2 label.height=1000 label.rows=3 label.rows.spacing=200 print.margin.top=250 print.margin.bottom=150";
  EXPECT_EQ(paperSettings(*makeLabels(settings, "", 0)).paperLength, 1016);
  EXPECT_EQ(paperSettings(*makeLabels(settings + " label.sheet=yes", "", 0)).paperLength, std::nullopt);
  EXPECT_EQ(paperSettings(*makeLabels(settings, "", 0)).duplex, 1);
}

}  // namespace
}  // namespace vn
