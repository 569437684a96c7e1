#include "vantile/render/labels.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <string>

#include "include/kqvne80.h"
#include "vantile/render/contentwidth.h"
#include "vantile/render/print.h"
#include "vantile/render/printersettings.h"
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

TEST(Labels, SheetThatExceedsThePaperIsCutOff) {
  const auto vantile = makeLabels("units=2 label.sheet=yes label.width=6000 label.height=6000 label.columns=2 label.rows=2", "", 9);
  const Target paper = paperTarget(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)));
  EXPECT_EQ(layoutOf(*vantile, paper)->pages().size(), 3u);
  EXPECT_EQ(contentWidth(*vantile, paper), paper.page.cx);
}

// A sheet of six labels would fit on the paper several times.
TEST(Labels, EachSheetOfPaperIsASheetOfLabels) {
  const std::string settings = "units=2 label.width=2000 label.height=1000 label.columns=3 label.rows=2 label.sheet=";
  for (const std::string paper : {"yes", "no", "no print.orientation=1"}) {
    const auto vantile = makeLabels(settings + paper, "", 15);
    const Target target = paperTarget(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)));
    EXPECT_EQ(layoutOf(*vantile, target)->pages().size(), 3u) << paper;
    EXPECT_GE(target.page.cx, labelSheetWidth(vantile->label, target.scale)) << paper;
  }
}

TEST(Labels, FillEachSheetUnlessAGroupWantsANewOne) {
  const struct {
    const char* settings;
    const char* groups;
    std::size_t sheets;
  } cases[] = {
      {"label.columns=3 label.rows=2", "", 2},
      {"label.columns=3 label.rows=2", "group(level=1 by=('int(n / 4)'))", 2},
      {"label.columns=3 label.rows=2", "group(level=1 by=('int(n / 4)') newpage=yes)", 3},
      {"label.columns=3", "", 4},
      {"label.rows=2", "", 5},
  };
  for (const auto& [settings, groups, sheets] : cases) {
    const auto vantile = makeLabels(std::string("units=2 label.width=2000 label.height=1000 ") + settings, groups, 10);
    const Target paper = paperTarget(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)));
    EXPECT_EQ(layoutOf(*vantile, paper)->pages().size(), sheets) << settings << groups;
  }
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
    EXPECT_TRUE(labelsFitPage(*vantile, paper)) << settings;
  }
}

TEST(Labels, APrintThatCutsOffALabelFails) {
  const struct {
    const char* settings;
    int rows;
    bool isComplete;
  } cases[] = {
      // On A4, which is 210 mm wide and 297 mm high
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=3 label.rows=8", 24, true},
      {"units=3 print.paper.size=9 label.width=5250 label.height=2970 label.columns=4 label.rows=10", 40, true},
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=3 label.rows=9", 27, false},
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=3 label.rows=9", 24, true},
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=4 label.rows=8", 32, false},
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=3 label.rows=8 print.margin.top=500", 24, false},
      {"units=3 print.paper.size=1 label.width=7000 label.height=3700 label.columns=3 label.rows=8", 24, false},

      // Nothing is printed at the margins behind the last label, so they do not cut it.
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=3 label.rows=8 print.margin.right=300", 24, true},
      {"units=3 print.paper.size=9 label.width=7000 label.height=3700 label.columns=3 label.rows=8 print.margin.bottom=500", 24, true},
  };
  for (const auto& [settings, rows, isComplete] : cases) {
    const auto vantile = makeLabels(settings + std::string(" label.sheet=yes"), "", rows);
    const auto document = printerOf(*vantile)->createDC(paperSettings(*vantile));
    ASSERT_GT(document->startDoc("Labels"), 0);
    EXPECT_EQ(printInto(*vantile, *document), isComplete ? VN_OK : VNE_FAILED) << settings << " " << rows;
    document->abortDoc();
  }
}

TEST(Labels, ContinuousPaperIsAsLongAsASheetWithItsMargins) {
  const std::string settings = "units=2 label.height=1000 label.rows=3 label.rows.spacing=200 print.margin.top=250 print.margin.bottom=150";
  EXPECT_EQ(paperSettings(*makeLabels(settings, "", 0)).paperLength, 1016);
  EXPECT_EQ(paperSettings(*makeLabels(settings + " label.sheet=yes", "", 0)).paperLength, std::nullopt);
}

}  // namespace
}  // namespace vn
