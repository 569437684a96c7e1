// Tests the exported functions that generate pages and text files laid out like them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <regex>
#include <string>
#include <vector>

#include "include/kqvne80.h"
#include "platform/draw/geometry.h"
#include "platform/files/file.h"
#include "platform/testing/seededruns.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

namespace {

// Two headings above two columns without tab stops, and one row.
const std::string toolsDefinition = R"(release 8; vantile(units=2) header(height=250) detail(height=250)
  table(column=(type=char(40) name=name dbname="name") column=(type=number name=price dbname="price"))
  text(band=header text="Tool" x="0" y="0" width="1000" height="250")
  text(band=header text="Price" alignment="1" x="1000" y="0" width="500" height="250")
  column(id=1 x="0" y="0" width="1000" height="250")
  column(id=2 alignment="1" format="0.00" x="1000" y="0" width="500" height="250") )";

std::string temporaryFile() { return (std::filesystem::path(std::getenv("VANTILE_SETTINGS")) / "tools.txt").string(); }

std::string savedText(const WindowFixture& fixture, const char* separator, const char* quote, const char* lineEnd) {
  const std::string file = temporaryFile();
  EXPECT_EQ(vnSaveAsAscii(fixture.window.id(), file.c_str(), separator, quote, lineEnd), VN_DONE);
  return platform::readFile(file).value_or("no file");
}

struct Form {
  int result = 0;
  std::string text;
};

Form generateForm(const WindowFixture& fixture, int firstRow, int lastRow, int firstColumn, int lastColumn) {
  char* text = nullptr;
  char* style = nullptr;
  Form form;
  form.result = vnGenerateHTMLForm(fixture.window.id(), &text, &style, "save.cgi?a=1", firstRow, lastRow, firstColumn, lastColumn, 0);
  if (text) form.text = text;
  EXPECT_STREQ(style, text ? "  " : nullptr);
  vnStgFree(fixture.window.id(), text);
  vnStgFree(fixture.window.id(), style);
  return form;
}

// Returns which of the words "r1" to "r9" occur in the text.
std::string wordsIn(const std::string& text) {
  std::string found;
  for (const char digit : std::string("123456789"))
    if (text.find(std::string("r") + digit) != text.npos) found += digit;
  return found;
}

}  // namespace

TEST(TextGrid, WritesQuotedFieldsLaidOutLikeTheVantile) {
  const WindowFixture tools(toolsDefinition + R"(data("Saw & file", 24.5))");
  EXPECT_EQ(savedText(tools, ";", "'", "\n"), "'Tool';'Price';\n'Saw & file';'24.50';\n");
  EXPECT_EQ(savedText(tools, nullptr, nullptr, nullptr), "ToolPriceSaw & file24.50");

  const WindowFixture breaks(toolsDefinition + "data(\"a~r~nb~n~nc\", 1)");
  EXPECT_EQ(savedText(breaks, ";", "", "\n"), "Tool;Price;\na b  c;1.00;\n");

  const WindowFixture pages(toolsDefinition + R"-(summary(height=250) htmlgen(pagesize="1") data("a", 1, "b", 2)
    compute(band=summary expression="string(page()) + '/' + string(pagecount())" x="0" y="0" width="900" height="250")
    text(band=summary text="hidden" visible="0" x="1000" y="0" width="500" height="250"))-");
  EXPECT_EQ(savedText(pages, ";", "", "\n"), "Tool;Price;\na;1.00;\nb;2.00;\n1/1;;\n");
}

TEST(TextGrid, AFailedExportLeavesTheOldFile) {
  const WindowFixture tools(toolsDefinition);
  EXPECT_EQ(vnSaveAsAscii(tools.window.id(), "/no/such/folder/file", "", "", ""), VNE_FAILED);
  EXPECT_EQ(vnSaveAsAscii(tools.window.id(), nullptr, "", "", ""), VNE_FAILED);
  EXPECT_EQ(vnSaveAsAscii(0, temporaryFile().c_str(), "", "", ""), VNE_BADWINDOW);

  ASSERT_EQ(savedText(tools, "", "", ""), "ToolPrice");
  const WindowFixture graph("release 8; vantile(processing=3) table(column=(type=number name=n dbname='n'))");
  EXPECT_EQ(vnSaveAsAscii(graph.window.id(), temporaryFile().c_str(), "", "", ""), VNE_FAILED);
  EXPECT_EQ(platform::readFile(temporaryFile()), "ToolPrice");
}

TEST(HtmlForm, HoldsTheGivenRowsAndColumns) {
  const WindowFixture tools(toolsDefinition + R"(data("r1", 1, "r2", 2, "r3", 3, "r4", 4, "r5", 5))");
  struct Case {
    int firstRow, lastRow, firstColumn, lastColumn;
    const char* rows;
    bool hasPrices;
  };
  const Case cases[] = {
      {0, 0, 0, 0, "12345", true}, {3, 4, 0, 0, "34", true},     {3, 0, 0, 0, "345", true},
      {0, 2, 0, 0, "12", true},    {1, 9, 1, 1, "12345", false}, {9, 9, 0, 0, "", false},
  };
  for (const auto& [firstRow, lastRow, firstColumn, lastColumn, rows, hasPrices] : cases) {
    const Form form = generateForm(tools, firstRow, lastRow, firstColumn, lastColumn);
    EXPECT_EQ(form.result, VN_OK);
    EXPECT_EQ(wordsIn(form.text), rows) << firstRow << " to " << lastRow;
    EXPECT_EQ(form.text.find(".00") != std::string::npos, hasPrices) << firstRow << " to " << lastRow;
    EXPECT_TRUE(form.text.find("METHOD=\"POST\" ACTION=\"save.cgi?a=1\"") != std::string::npos) << form.text;
    EXPECT_TRUE(form.text.ends_with("</TABLE>\r\n</FORM>\r\n"));
  }
}

// Texts that do not overlap in the definition all appear, however close they are and however they lie. Each is at least a fiftieth of an
// inch wide and high, because a text without any height is on the line of its neighbor.
TEST(HtmlPage, RandomLayoutsLoseNoText) {
  struct Unit {
    int units;
    double perInchX, perInchY;
  };
  constexpr Unit allUnits[] = {{0, 439, 384}, {1, 96, 96}, {2, 1000, 1000}, {3, 2540, 2540}};

  platform::forEachSeed(20, [&](platform::RandomSource& random) {
    const Unit unit = random.pick(allUnits);
    const auto randomEdge = [&](double perInch, int inches) { return int(random.below(std::size_t(perInch * inches))); };
    std::vector<platform::Rect> places;
    std::string texts;
    for (int attempt = 0; attempt < 200; attempt++) {
      const int left = randomEdge(unit.perInchX, 6);
      const int top = randomEdge(unit.perInchY, 2);
      const int width = randomEdge(unit.perInchX, 1) + int(unit.perInchX / 50) + 1;
      const int height = randomEdge(unit.perInchY, 1) / 2 + int(unit.perInchY / 50) + 1;
      const platform::Rect place{left, top, left + width, top + height};
      const auto overlaps = [&](const platform::Rect& other) { return !other.intersectRect(place).isRectEmpty(); };
      if (std::ranges::any_of(places, overlaps)) continue;

      texts += "text(band=detail text='[" + std::to_string(places.size()) + "]' x='" + std::to_string(left) + "' y='" +
               std::to_string(top) + "' width='" + std::to_string(width) + "' height='" + std::to_string(height) + "')";
      places.push_back(place);
    }

    const WindowFixture fixture("release 8; vantile(units=" + std::to_string(unit.units) +
                                ") detail(height=9999) table(column=(type=long name=id dbname='id')) column(id=1 x='0' y='9000' width='99' "
                                "height='99') data(1)" +
                                texts);
    const std::string page = fixture.describe("vantile.data.html");
    const std::string text = savedText(fixture, ";", "", "\n");
    for (std::size_t index = 0; index < places.size(); index++) {
      const std::string word = "[" + std::to_string(index) + "]";
      EXPECT_TRUE(page.find(word) != page.npos) << word << " is not in the page of " << texts;
      EXPECT_TRUE(text.find(word) != text.npos) << word << " is not in the text file of " << texts;
    }
  });
}

TEST(HtmlPage, HiddenObjectsGiveTheirCellsToOthers) {
  const WindowFixture fixture(R"-(release 8; vantile(units=2) detail(height=250)
    table(column=(type=char(40) name=name dbname="name") column=(type=number name=price dbname="price"))
    column(id=1 x="0" y="0" width="1000" height="250" visible="1~tif(price > 10, 1, 0)")
    text(band=detail text="cheap" x="0" y="0" width="1000" height="250" visible="1~tif(price > 10, 0, 1)")
    data("Saw", 24, "Awl", 6, "Axe", 40))-");
  const std::string page = fixture.describe("vantile.data.html");
  std::string cells;
  for (const char* text : {"Saw", "Awl", "Axe", "cheap"})
    if (page.find(std::string("<TD>") + text + "</TD>") != page.npos) cells += std::string(text) + " ";
  EXPECT_EQ(cells, "Saw Axe cheap ");
}

TEST(HtmlPage, ACellHasTheColorOfTheRectangleInWhichItLies) {
  const WindowFixture fixture(R"(release 8; vantile(units=2) header(height=250) detail(height=0) htmltable(generatecss="yes")
    table(column=(type=long name=id dbname="id"))
    rectangle(band=header x="0" y="0" width="1500" height="250" brush.hatch="6" brush.color="255")
    text(band=header name=left text="Left" x="250" y="0" width="250" height="250" background.mode="1")
    bitmap(band=header filename="a.gif" x="750" y="0" width="250" height="250")
    text(band=header text="Right" x="1000" y="0" width="500" height="250" background.mode="1")
    text(band=header text="Outside" x="2000" y="0" width="500" height="250" background.mode="1"))");
  const std::string page = fixture.describe("vantile.data.html");
  const std::regex cells(
      "<TD CLASS=(\\w+)></TD>\r\n.*Left</TH>\r\n    <TD CLASS=\\1></TD>\r\n    <TH CLASS=\\1 ALIGN=left><IMG.*\r\n.*Right</TH>\r\n    "
      "<TD></TD>\r\n.*Outside");
  EXPECT_TRUE(std::regex_search(page, cells)) << page;
}

TEST(HtmlPage, ALayoutWithPlacesHasTheFilledRectanglesOnWhichSomethingLies) {
  const WindowFixture fixture(R"(release 8; vantile(units=2) header(height=250) detail(height=250) htmlgen(htmlversion="4.0")
    table(column=(type=long name=id dbname="id")) column(id=1 x="0" y="0" width="500" height="250")
    text(band=header text="Below" x="900" y="0" width="500" height="200" background.mode="1")
    rectangle(band=header x="100" y="0" width="1500" height="250" brush.hatch="6" brush.color="255")
    rectangle(band=header x="1700" y="0" width="200" height="250" brush.hatch="6" brush.color="255")
    text(band=header text="Left" x="100" y="20" width="500" height="200" background.mode="1")
    text(band=header text="Right" x="1000" y="20" width="500" height="200" background.mode="1"))");
  const std::string page = fixture.describe("vantile.data.html");
  const std::regex spans(
      "Below</SPAN>\\s*<SPAN CLASS=(\\w+) STYLE=\"position:absolute; left:0.100in; top:0.000in; width:1.500in; "
      "height:0.250in\"></SPAN>\\s*<SPAN[^>]*>Left</SPAN>\\s*<SPAN[^>]*>Right</SPAN>");
  std::smatch match;
  ASSERT_TRUE(std::regex_search(page, match, spans)) << page;
  EXPECT_NE(page.find("." + match[1].str() + "{;background-color:#ff0000"), page.npos) << page;
}

// A browser that prints the page keeps each row of labels on one sheet, because it is an element of its own.
TEST(HtmlPage, APrintedPageCutsNoLabelInTwo) {
  const auto placesOf = [](const std::string& settings) {
    const WindowFixture fixture(
        "release 8; vantile(units=2 processing=2 label.width=2000 label.height=3000 label.rows=4 label.rows.spacing=100 "
        "label.columns=2 label.columns.spacing=0 label.sheet=yes " +
        settings +
        ") header(height=0) detail(height=3000) htmlgen(htmlversion='4.0') table(column=(type=long name=id dbname='id'))"
        "column(id=1 x='100' y='200' width='500' height='250') data(1, 2, 3, 4, 5)");
    const std::string page = fixture.describe("vantile.data.html");
    const std::regex places("(break-inside:avoid; height:3.100in)|left:([0-9.]+)in; top:([0-9.]+)in[^>]*>([0-9])<");
    std::string found;
    for (std::sregex_iterator match(page.begin(), page.end(), places), end; match != end; ++match)
      found += (*match)[1].matched ? "| " : match->format("$4 at $2 $3 ");
    return found;
  };
  EXPECT_EQ(placesOf("label.topdown=no"), "| 1 at 0.100 0.200 2 at 2.100 0.200 | 3 at 0.100 0.200 4 at 2.100 0.200 | 5 at 0.100 0.200 ");
  EXPECT_EQ(placesOf("label.topdown=yes"), "| 1 at 0.100 0.200 5 at 2.100 0.200 | 2 at 0.100 0.200 | 3 at 0.100 0.200 | 4 at 0.100 0.200 ");
}

// As in a window, black is a color like any other, and what has no color has no background.
TEST(HtmlPage, BlackBackgroundsAreShown) {
  const struct {
    const char* band;
    const char* text;
    bool hasBlack;
  } cases[] = {{"", "", false}, {"color='0'", "background.mode='1'", true}, {"", "background.mode='2' background.color='0'", true}};
  for (const auto& [band, text, hasBlack] : cases) {
    const WindowFixture fixture(std::string("release 8; vantile(units=2) header(height=250 ") + band +
                                ") detail(height=250) htmltable(generatecss='yes') table(column=(type=long name=id dbname='id'))" +
                                "column(id=1 x='0' y='0' width='500' height='250')" +
                                "text(band=header text='x' x='0' y='0' width='500' height='250' color='16777215' " + text + ")");
    const std::string page = fixture.describe("vantile.data.html");
    const bool isBlack = std::regex_search(page, std::regex("background-color:(black|#000000)"));
    EXPECT_EQ(isBlack, hasBlack) << page;

    // A colored band has no gaps between its cells.
    EXPECT_EQ(page.find("CELLSPACING=0") != page.npos, *band != '\0') << page;
  }
}

// The columns themselves, such as a purchase price, are nobody's business.
TEST(HtmlPage, ShowsOnlyTheComputedFieldsOfAReportWithoutColumns) {
  const WindowFixture fixture(
      "release 8; vantile(units=1) detail(height=20) table(column=(type=number name=cost dbname='cost')) "
      "compute(band=detail expression='cost * 2' x='0' y='0' width='60' height='18') data(12.5)");
  const std::string page = fixture.describe("vantile.data.htmltable");
  EXPECT_NE(page.find(">25<"), page.npos) << page;
  EXPECT_EQ(page.find("12.5"), page.npos) << page;
}

TEST(HtmlForm, NeedsBandsWithColumns) {
  for (const char* definition : {"release 8; vantile(processing=5) table(column=(type=long name=a dbname='a'))",
                                 "release 8; vantile() table(column=(type=long name=a dbname='a')) detail(height=9)"}) {
    const WindowFixture fixture(definition);
    EXPECT_EQ(generateForm(fixture, 0, 0, 0, 0).result, VNE_BADARGUMENT) << definition;
    EXPECT_EQ(fixture.describe("vantile.data.htmltable"), "<TABLE NOWRAP BORDER>\r\n<TR><TH>a</TH></TR></TABLE>\r\n") << definition;
  }
  char* text = nullptr;
  EXPECT_EQ(vnGenerateHTMLForm(0, &text, nullptr, nullptr, 0, 0, 0, 0, 0), VNE_BADWINDOW);
}

}  // namespace vn
