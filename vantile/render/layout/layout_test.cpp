#include "vantile/render/layout/layout.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "platform/print/printer.h"
#include "vantile/render/layout/layoutbuilder.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

std::string countTo(int last) {
  std::string numbers;
  for (int number = 1; number <= last; number++) numbers += (number > 1 ? "," : "") + std::to_string(number);
  return numbers;
}

// A Vantile with one column named "n" and no objects.
std::unique_ptr<VnInstance> makeBandsOnly(const std::string& settings, const std::string& bands, const std::string& data) {
  return makeVantile("release 8; vantile(" + settings + ") table(column=(type=long name=n dbname='n')) " + bands + " data(" + data + ")");
}

// Lists the first row and the top of each page, for example "0@0 3@100".
std::string pagesOf(const Layout& layout) {
  std::string text;
  for (const Page& page : layout.pages())
    text += (text.empty() ? "" : " ") + std::to_string(page.firstRow) + "@" + std::to_string(page.top);
  return text;
}

std::string detailTopsOf(const Layout& layout) {
  std::string text;
  for (long row = 0; row < layout.rowCount(); row++) text += (text.empty() ? "" : " ") + std::to_string(layout.detailTop(row));
  return text;
}

constexpr Target pixelTarget(Target::Mode mode, int pageHeight) {
  return {.mode = mode, .scale = {.units = 1}, .page = {1000, pageHeight}};
}

constexpr Target paper100 = pixelTarget(Target::paper, 100);
constexpr Target screen100 = pixelTarget(Target::screen, 100);
constexpr Target endlessPicture = pixelTarget(Target::picture, std::numeric_limits<int>::max());

TEST(Layout, PaperHoldsWholeRowsBetweenItsMargins) {
  // Letter paper is 11 inches high. Two inches of margin and the gap below the header leave space for 11 rows of 0.8 inches.
  const auto vantile =
      makeBandsOnly("units=2 print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000",
                    "detail(height=800)", countTo(103));
  const Device printer = Printer{}.deviceFor({});
  const Target letter = paperTarget(*vantile, printer);

  // The printer has 600 dpi, and cannot print on the outermost 100 pixels anyway.
  EXPECT_EQ(letter.margins, (Rect{500, 500, 500, 500}));
  EXPECT_EQ(letter.page, (Size{3900, 5399}));

  const Layout layout = buildLayout(*vantile, viewOf(*vantile), letter);
  EXPECT_EQ(layout.pages().size(), 10);
  EXPECT_EQ(layout.pages()[5].firstRow, 55);

  // A negative right margin asks for a width of two inches, to which the unprintable border is added.
  vantile->print.marginLeft = 0;
  vantile->print.marginRight = -2000;
  EXPECT_EQ(paperTarget(*vantile, printer).page.cx, 1300);
}

TEST(Layout, RowsFillPagesInOrder) {
  const std::string detail = "detail(height=30) ";
  const std::string summary = "summary(height=20) text(band=summary x='0' y='0' height='9' width='9' text='')";
  const std::string group = "group(level=1 by=('n') header.height=10 trailer.height=5)";
  const std::string newPageGroup = "group(level=1 by=('n') header.height=10 trailer.height=5 newpage=yes)";
  const struct {
    Target target;
    std::string bands;
    const char* data;
    const char* pages;
    const char* detailTops;
  } cases[] = {
      {paper100, detail, "", "0@0", ""},
      {paper100, detail, "1,2,3,4", "0@0 3@90", "0 30 60 90"},
      {screen100, detail, "1,2,3,4", "0@0 3@90", "0 30 60 90"},
      {endlessPicture, detail, "1,2,3,4", "0@0", "0 30 60 90"},

      // The last row stays on the page of the summary.
      {paper100, detail + summary, "1,2,3", "0@0 2@90", "0 30 90"},
      {screen100, detail + summary, "1,2,3", "0@0 2@60", "0 30 60"},

      // A tall row continues on the following sheets. If it fills them exactly, no empty sheet follows.
      {paper100, "detail(height=250)", "1,2", "0@0 0@100 0@200 1@300 1@400 1@500", "0 300"},
      {paper100, "detail(height=200)", "1,2", "0@0 0@100 1@200 1@300", "0 200"},
      {screen100, "detail(height=250)", "1,2", "0@0 1@250", "0 250"},

      // A trailer stays with the last row of its group, and every page repeats the group header.
      {paper100, detail + group, "1,1,2,2,2,3", "0@0 2@100 4@200", "10 40 110 140 210 255"},
      {screen100, detail + group, "1,1,2,2,2,3", "0@0 2@100 4@200", "10 40 110 140 210 255"},
      {paper100, detail + newPageGroup, "1,2,2", "0@0 1@100", "10 110 140"},
      {endlessPicture, detail + newPageGroup, "1,2,2", "0@0", "10 55 85"},
  };
  for (const auto& [target, bands, data, pages, detailTops] : cases) {
    const auto vantile = makeBandsOnly("units=1", bands, data);
    const Layout layout = buildLayout(*vantile, viewOf(*vantile), target);
    EXPECT_EQ(pagesOf(layout), pages) << bands << data;
    EXPECT_EQ(detailTopsOf(layout), detailTops) << bands << data;
  }
}

// Each customer and each invoice is a group. Where a customer ends, so does an invoice.
TEST(Layout, InnerGroupsStartPagesWhereOuterOnesChange) {
  const auto vantile =
      makeBandsOnly("units=1", "detail(height=30) group(level=1 by=('int(n / 10)')) group(level=2 by=('n') newpage=yes resetpagecount=yes)",
                    "11,11,11,11,12,21");
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper100);
  EXPECT_EQ(pagesOf(layout), "0@0 3@100 4@200 5@300");

  std::string numbers;
  for (const Page& page : layout.pages()) numbers += std::to_string(page.numberInSection);
  EXPECT_EQ(numbers, "1211");
}

TEST(Layout, RowsBelongToThePageOnWhichTheyBegin) {
  const struct {
    const char* bands;
    const char* data;
    std::vector<VisibleRows> rowsOfPages;
  } cases[] = {
      {"detail(height=150)", "1,2", {{0, 1}, {1, 1}, {1, 2}, {2, 2}}},
      {"detail(height=0)", "1,2,3", {{0, 3}}},
      {"detail(height=0) group(level=1 by=('n') trailer.height=50)", "1,1,1,2,3,3", {{0, 4}, {4, 6}}},
  };
  for (const auto& [bands, data, rowsOfPages] : cases) {
    const auto vantile = makeBandsOnly("units=1", bands, data);
    const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper100);
    std::vector<VisibleRows> found;
    for (const Page& page : layout.pages()) found.push_back(layout.rowsStartingFrom(page.top));
    EXPECT_EQ(found, rowsOfPages) << bands << ": " << pagesOf(layout) << ", " << detailTopsOf(layout);
  }
}

TEST(Layout, RowsWithoutAHeightAreInSightTogether) {
  for (const char* bands : {"detail(height=0)", "detail(height=0) group(level=1 by=('n') trailer.height=20)"}) {
    const auto vantile = makeBandsOnly("units=1", bands, "1,1,1,2,2");
    EXPECT_EQ(buildLayout(*vantile, viewOf(*vantile), screen100).visibleRowsFrom(0), (VisibleRows{0, 5})) << bands;
  }
}

TEST(Layout, RowsSideBySideShareALine) {
  const auto ungrouped = makeBandsOnly("units=1 rows_per_detail=3", "detail(height=30)", countTo(7));
  for (const Target& target : {paper100, screen100}) {
    const Layout layout = buildLayout(*ungrouped, viewOf(*ungrouped), target);
    EXPECT_EQ(detailTopsOf(layout), "0 0 0 30 30 30 60");
    EXPECT_EQ(layout.height(), 90);
    EXPECT_EQ(layout.firstRowOfNextLine(1), 3);
    EXPECT_EQ(layout.firstRowOfNextLine(6), 7);
    EXPECT_EQ(layout.rowAt(59), 3);
  }

  const auto grouped =
      makeBandsOnly("units=1 rows_per_detail=3", "detail(height=30) group(level=1 by=('n') header.height=10)", "1,1,1,1,2,2");
  EXPECT_EQ(detailTopsOf(buildLayout(*grouped, viewOf(*grouped), endlessPicture)), "10 10 10 40 80 80");
}

TEST(Layout, FindsRowsAndPagesByPosition) {
  const auto vantile =
      makeBandsOnly("units=1", "detail(height=30) group(level=1 by=('n') header.height=10 resetpagecount=yes newpage=yes)", "1,1,1,1,2,2");
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper100);
  EXPECT_EQ(detailTopsOf(layout), "10 40 70 110 210 240");

  const struct {
    long y;
    long row;
  } cases[] = {{-5, 0}, {0, 0}, {39, 0}, {40, 1}, {99, 2}, {100, 3}, {199, 3}, {200, 4}, {999, 5}};
  for (const auto& [y, row] : cases) EXPECT_EQ(layout.rowAt(y), row) << y;

  EXPECT_EQ(layout.pageOf(3).number, 2);
  EXPECT_EQ(layout.pageOf(3).numberInSection, 2);
  EXPECT_EQ(layout.pageOf(5).number, 3);
  EXPECT_EQ(layout.pageOf(5).numberInSection, 1);
  EXPECT_EQ(layout.blockTop(4), 200);
  EXPECT_EQ(layout.blockTop(5), 240);
}

TEST(Layout, IsRebuiltOnlyWhenItWouldDiffer) {
  const auto vantile = makeBandsOnly("units=1", "detail(height=30)", "1,2,3");
  const auto original = layoutOf(*vantile, paper100);

  // Neither a changed item nor a layout for another target invalidates it.
  viewOf(*vantile).rows->set(0, 1, 7.0);
  EXPECT_EQ(layoutOf(*vantile, screen100)->pages().size(), 1);
  EXPECT_EQ(layoutOf(*vantile, paper100), original);

  viewOf(*vantile).setCustomHeight(1, 50);
  EXPECT_EQ(detailTopsOf(*layoutOf(*vantile, paper100)), "0 30 100");

  removeRow(*vantile, 0);
  EXPECT_EQ(detailTopsOf(*layoutOf(*vantile, paper100)), "0 50");

  vantile->detail.height = 60;
  markDefinitionChanged(*vantile);
  EXPECT_EQ(detailTopsOf(*layoutOf(*vantile, paper100)), "0 100");
}

}  // namespace
}  // namespace vn
