#include "vantile/render/layout.h"

#include "platform/print/printer.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

std::string countTo(int last) {
  std::string numbers;
  for (int i = 1; i <= last; i++) numbers += (i > 1 ? "," : "") + std::to_string(i);
  return numbers;
}

std::unique_ptr<VnInstance> reportOf(const std::string& settings, const std::string& bands, const std::string& rows) {
  return makeVantile("release 8; vantile(" + settings + ") table(column=(type=long name=n dbname=\"n\")) " + bands + " data(" + rows + ")");
}

std::string pagesOf(const Layout& layout) {  // "0@0 3@100": the first row of each and where it begins
  std::string text;
  for (const Page& page : layout.pages())
    text += (page.number > 1 ? " " : "") + std::to_string(page.firstRow) + "@" + std::to_string(page.top);
  return text;
}

std::string topsOf(const Layout& layout) {
  std::string text;
  for (long row = 0; row < layout.rowCount(); row++) text += (row ? " " : "") + std::to_string(layout.detailTop(row));
  return text;
}

constexpr Target targetOf(Target::Mode mode, int height) { return {.mode = mode, .scale = {.units = 1}, .page = {1000, height}}; }
constexpr Target paper = targetOf(Target::paper, 100), screen = targetOf(Target::screen, 100),
                 picture = targetOf(Target::picture, 0x7FFFFFFF);

}  // namespace

TEST(Layout, PaperTakesWholeRowsBetweenItsMargins) {
  // Letter is 11 inches high; 2 of margins, a row of 0.8 inches and the line below the header band leave room for 11 rows.
  const auto vantile = reportOf("units=2 print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000",
                                "detail(height=800)", countTo(103));
  const Target letter = paperTarget(*vantile, Printer{}.deviceFor({}));
  EXPECT_EQ(letter.margins, (Rect{500, 500, 500, 500}));  // the printer leaves the rest of the inch free by itself
  EXPECT_EQ(letter.page, (Size{3900, 5399}));
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), letter);
  EXPECT_EQ(layout.pages().size(), 10);
  EXPECT_EQ(layout.pages()[5].firstRow, 55);

  vantile->print.marginLeft = 0, vantile->print.marginRight = -2000;  // two inches wide, and what the printer leaves free
  EXPECT_EQ(paperTarget(*vantile, Printer{}.deviceFor({})).page.cx, 1300);
}

TEST(Layout, RowsFillPagesInOrder) {
  const std::string rows30 = "detail(height=30) ",
                    sum = "summary(height=20) text(band=summary x=\"0\" y=\"0\" height=\"9\" width=\"9\" text=\"\")",
                    groups = "group(level=1 by=(\"n\") header.height=10 trailer.height=5";
  const struct {
    Target target;
    std::string bands, rows;
    const char *pages, *tops;
  } cases[] = {
      {paper, rows30, "", "0@0", ""},
      {paper, rows30, "1,2,3,4", "0@0 3@90", "0 30 60 90"},
      {screen, rows30, "1,2,3,4", "0@0 3@90", "0 30 60 90"},
      {picture, rows30, "1,2,3,4", "0@0", "0 30 60 90"},
      {paper, rows30 + sum, "1,2,3", "0@0 2@90", "0 30 90"},  // the last row stays with the sums below it
      {screen, rows30 + sum, "1,2,3", "0@0 2@60", "0 30 60"},
      {paper, "detail(height=250)", "1,2", "0@0 0@100 0@200 1@300 1@400 1@500", "0 300"},
      {paper, "detail(height=200)", "1,2", "0@0 0@100 1@200 1@300", "0 200"},  // no empty page behind either
      {screen, "detail(height=250)", "1,2", "0@0 1@250", "0 250"},
      // A trailer stays with its last row; every page begins with the headers again.
      {paper, rows30 + groups + ")", "1,1,2,2,2,3", "0@0 2@100 4@200", "10 40 110 140 210 255"},
      {screen, rows30 + groups + ")", "1,1,2,2,2,3", "0@0 2@100 4@200", "10 40 110 140 210 255"},
      {paper, rows30 + groups + " newpage=yes)", "1,2,2", "0@0 1@100", "10 110 140"},
      {picture, rows30 + groups + " newpage=yes)", "1,2,2", "0@0", "10 55 85"},
  };
  for (const auto& [target, bands, rows, pages, tops] : cases) {
    const auto vantile = reportOf("units=1", bands, rows);
    const Layout layout = buildLayout(*vantile, viewOf(*vantile), target);
    EXPECT_EQ(pagesOf(layout), pages) << bands << rows;
    EXPECT_EQ(topsOf(layout), tops) << bands << rows;
  }
}

TEST(Layout, RowsSideBySideShareALine) {
  const auto plain = reportOf("units=1 rows_per_detail=3", "detail(height=30)", countTo(7));
  for (const Target& target : {paper, screen}) {
    const Layout layout = buildLayout(*plain, viewOf(*plain), target);
    EXPECT_EQ(topsOf(layout), "0 0 0 30 30 30 60");
    EXPECT_EQ(layout.height(), 90);
    EXPECT_EQ(layout.firstRowOfNextLine(1), 3);
    EXPECT_EQ(layout.firstRowOfNextLine(6), 7);
    EXPECT_EQ(layout.rowAt(59), 3);
  }
  const auto grouped = reportOf("units=1 rows_per_detail=3", "detail(height=30) group(level=1 by=(\"n\") header.height=10)", "1,1,1,1,2,2");
  EXPECT_EQ(topsOf(buildLayout(*grouped, viewOf(*grouped), picture)), "10 10 10 40 80 80");
}

TEST(Layout, RowsAndPagesAreFoundByPosition) {
  const auto vantile =
      reportOf("units=1", "detail(height=30) group(level=1 by=(\"n\") header.height=10 resetpagecount=yes newpage=yes)", "1,1,1,1,2,2");
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper);
  EXPECT_EQ(topsOf(layout), "10 40 70 110 210 240");
  for (const auto& [y, row] : {std::pair{-5L, 0L}, {0, 0}, {39, 0}, {40, 1}, {99, 2}, {100, 3}, {199, 3}, {200, 4}, {999, 5}})
    EXPECT_EQ(layout.rowAt(y), row) << y;
  const Page &second = layout.pageOf(3), &third = layout.pageOf(5);
  EXPECT_EQ(second.number * 10 + second.numberInSection, 22);
  EXPECT_EQ(third.number * 10 + third.numberInSection, 31);
  EXPECT_EQ(layout.blockTop(4), 200);
  EXPECT_EQ(layout.blockTop(5), 240);
}

TEST(Layout, IsMadeAnewOnlyWhenItWouldDiffer) {
  const auto vantile = reportOf("units=1", "detail(height=30)", "1,2,3");
  const auto layout = layoutOf(*vantile, paper);
  viewOf(*vantile).rows->set(0, 1, 7.0);
  EXPECT_EQ(layoutOf(*vantile, screen)->pages().size(), 1);
  EXPECT_EQ(layoutOf(*vantile, paper), layout);

  viewOf(*vantile).setCustomHeight(1, 50);
  EXPECT_EQ(topsOf(*layoutOf(*vantile, paper)), "0 30 100");
  removeRow(*vantile, 0);
  EXPECT_EQ(topsOf(*layoutOf(*vantile, paper)), "0 50");
  vantile->detail.height = 60;
  markDefinitionChanged(*vantile);
  EXPECT_EQ(topsOf(*layoutOf(*vantile, paper)), "0 100");
}

}  // namespace vn
