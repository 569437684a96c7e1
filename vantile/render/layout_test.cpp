#include "vantile/render/layout.h"

#include "platform/print/printer.h"
#include "vantile/rows/testing.h"

using namespace vn;

namespace {

std::string numbers(int count) {  // the data statement of as many rows
  std::string text = "data(";
  for (int i = 1; i <= count; i++) text += (i > 1 ? "," : "") + std::to_string(i);
  return text + ")";
}

std::string definition(std::string_view settings, std::string_view bands, int rows, std::string_view more = "") {
  return "release 8; vantile(units=2 print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000 " +
         std::string(settings) + ") " + std::string(bands) + " table(column=(type=long name=n dbname=\"n\")) " + numbers(rows) + " " +
         std::string(more);
}

Target letter(const VnInstance& vantile) { return paperOf(vantile, Printer{"", "", ""}.deviceFor({})); }

// "0-10 11-21": the rows of each page, by where it begins.
std::string pagesOf(const Layout& layout) {
  std::string text;
  const auto pages = layout.pages();
  for (std::size_t i = 0; i < pages.size(); i++) {
    const long end = i + 1 < pages.size() ? pages[i + 1].first : layout.rowCount();
    text += (i ? " " : "") + std::to_string(pages[i].first) + "-" + std::to_string(end - 1);
  }
  return text;
}

}  // namespace

TEST(Layout, PaperTakesWholeRows) {
  // 11 inches less 2 of margins are 5400 pixels, less one below the header band; 480 a row.
  const auto vantile = vantileOf(definition("", "detail(height=800)", 103));
  const Target paper = letter(*vantile);
  EXPECT_EQ(paper.margins, (Rect{500, 500, 500, 500}));
  EXPECT_EQ(paper.page, (Size{3900, 5399}));
  const Layout layout = layOut(*vantile, viewOf(*vantile), paper);
  EXPECT_EQ(pagesOf(layout), "0-10 11-21 22-32 33-43 44-54 55-65 66-76 77-87 88-98 99-102");
  EXPECT_EQ(layout.top(12), 5280 + 480);
  EXPECT_EQ(layout.pageOf(21).number, 2);
  EXPECT_FALSE(layout.exceedsPage());
}
