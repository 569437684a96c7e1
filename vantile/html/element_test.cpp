#include "vantile/html/element.h"

#include <gtest/gtest.h>

#include "vantile/rows/testing/fixtures.h"

namespace vn::html {

namespace {

const std::string corner = " x='0' y='0' width='1000' ";
const std::string place = corner + "height='200' ";

constexpr Color white = 0xFFFFFF;

// Finds the elements of one Vantile on any row.
struct ElementFixture {
  explicit ElementFixture(const std::string& objects, Settings settings = {}, int pixelsPerInch = 96, int zoom = 100)
      : vantile(makeVantile(
            "release 8; vantile(units=2) detail(height=500)"
            "table(column=(type=long name=id dbname='id') column=(type=char(9) name=state dbname='state' values='Open\tO/Paid\tP')"
            " column=(type=char(9) name=note dbname='note') column=(type=number name=amount dbname='amount')) data(1,'O','x',-5, "
            "2,'P','y',7)" +
            objects)),
        settings(std::move(settings)),
        evaluation(*vantile, viewOf(*vantile)),
        elements(*vantile, this->settings, {.units = inchUnits, .screenDpiX = pixelsPerInch, .screenDpiY = pixelsPerInch, .zoom = zoom}) {}

  const Element& on(long row, std::string_view name = "o", Color bandColor = white) {
    evaluation.moveTo(row);
    return elements.elementOf(*vantile->findObject(name), evaluation, bandColor);
  }

  std::unique_ptr<VnInstance> vantile;
  Settings settings;
  Evaluation evaluation;
  Elements elements;
};

}  // namespace

TEST(HtmlElement, TextsAreThoseOfTheScreen) {
  ElementFixture page("column(id=4 name=amount" + place +
                      "format='0.00;[RED]0.00' color='65280' alignment='1')"
                      "column(id=2 name=state" +
                      place +
                      "radiobuttons.columns=2)"
                      "column(id=3 name=note" +
                      place +
                      "edit.password=yes)"
                      "bitmap(band=detail name=logo filename='a\\b.gif' x='1000' y='500' width='2000' height='500')"
                      "compute(band=detail name=twice" +
                      place + "expression='amount * 2')");
  EXPECT_EQ(page.on(0, "amount").text, "5.00");
  EXPECT_EQ(page.on(0, "amount").look.textColor, 0xFFu);
  EXPECT_EQ(page.on(1, "amount").look.textColor, 0xFF00u);
  EXPECT_EQ(page.on(1, "amount").look.alignment, ElementLook::right);
  EXPECT_EQ(page.on(1, "state").text, "Paid");
  EXPECT_EQ(page.on(0, "note").text, "*");
  EXPECT_EQ(page.on(5, "note").text, "");
  EXPECT_EQ(page.on(0, "twice").text, "-10");
  EXPECT_EQ(page.on(0, "logo").text, "a/b.gif");
  EXPECT_EQ(page.on(0, "logo").pictureSize, (platform::Size{192, 48}));

  page.vantile->showDefinition = true;
  EXPECT_EQ(page.on(0, "amount").text, "amount");
  EXPECT_EQ(page.on(0, "twice").text, "amount * 2");
}

TEST(HtmlElement, FontsDecideHowManyCharactersFit) {
  const struct {
    std::string font;
    Browser browser;
    int pixelsPerInch, zoom;
    std::string_view text;
    int fontHeight, charWidth;
  } cases[] = {
      {"font.height='-10' font.face='Arial' font.family='2'", Browser::unknown, 96, 100, "10pt \"Arial\", sans-serif", 13, 7},
      {"font.height='-10' font.face='Arial' font.family='2'", Browser::mozilla, 96, 100, "10pt Arial, sans-serif", 13, 11},
      {"font.height='-10' font.face='Arial'", Browser::unknown, 96, 200, "10pt \"Arial\"", 26, 15},
      {"font.height='-10' font.face='Mono' font.pitch='1'", Browser::unknown, 1000, 0, "10pt \"Mono\", monospaced", 138, 82},

      // A positive height is a length, and a face cannot end the style sheet.
      {"font.height='250' font.face='</STYLE>'", Browser::unknown, 96, 0, "18pt \"/STYLE\"", 24, 14},
  };
  for (const auto& expected : cases) {
    ElementFixture page("text(band=detail name=o text='x'" + place + expected.font + ")", {.browser = expected.browser},
                        expected.pixelsPerInch, expected.zoom);
    const Element& element = page.on(0);
    EXPECT_EQ(element.look.font, expected.text);
    EXPECT_EQ(element.fontHeight, expected.fontHeight);
    EXPECT_EQ(element.charWidth, expected.charWidth);
  }
}

TEST(HtmlElement, TallColumnsHaveSeveralLines) {
  const struct {
    std::string properties;
    bool isMultiLine;
    int lines;
  } cases[] = {
      {"height='200'", false, 1},
      {"height='600'", true, 4},
      {"height='600' edit.autohscroll=yes", true, 3},
      {"height='600' font.height='0'", true, 4},
  };
  for (const auto& expected : cases) {
    const bool hasFont = expected.properties.find("font") != std::string::npos;
    ElementFixture page("column(id=3 name=o" + corner + expected.properties + (hasFont ? ")" : " font.height='-10')"));
    EXPECT_EQ(page.on(0).isMultiLine, expected.isMultiLine) << expected.properties;
    EXPECT_EQ(page.on(0).lines, expected.lines) << expected.properties;
  }
}

TEST(HtmlElement, GrowingColumnsHaveTheLinesOfTheirText) {
  ElementFixture page("column(id=3 name=o height.autosize=yes font.height='-10'" + place + ")");
  viewOf(*page.vantile).rows->set(0, 3, Cell::text("one two three four five six seven"));
  viewOf(*page.vantile).rows->set(1, 3, Cell::text("1\r\n2"));
  EXPECT_TRUE(page.on(0).isMultiLine);
  EXPECT_EQ(page.on(0).lines, 3);
  EXPECT_EQ(page.on(1).lines, 2);
}

TEST(HtmlElement, OnlyEditableItemsHaveATabIndex) {
  const struct {
    std::string properties;
    std::optional<int> first, second;
  } cases[] = {
      {"tabsequence=20", 102, 107},
      {"tabsequence=20 protect='0\tif(id = 2, 1, 0)'", 102, std::nullopt},
      {"tabsequence=20 edit.displayonly=yes", std::nullopt, std::nullopt},
      {"tabsequence=20 editmask.mask='##' editmask.readonly=yes", std::nullopt, std::nullopt},
      {"", std::nullopt, std::nullopt},
  };
  for (const auto& [properties, first, second] : cases) {
    ElementFixture page("column(id=3 name=o" + place + properties + ")", {.tabIndexBase = 100});
    EXPECT_EQ(page.on(0).tabIndex, first) << properties;
    EXPECT_EQ(page.on(1).tabIndex, second) << properties;
    EXPECT_EQ(page.on(1).isReadOnly, !second) << properties;
  }
}

TEST(HtmlElement, OnlyAFilledRectangleHasAColor) {
  const std::string bar = "rectangle(band=detail name=o" + place + "brush.color='128' visible='0\tif(id = 1, 1, 0)' brush.hatch=";
  ElementFixture filled(bar + "'6')", {});
  EXPECT_EQ(filled.on(0).look.backColor, 128u);
  EXPECT_FALSE(filled.on(0).look.isTransparent);
  EXPECT_TRUE(filled.on(1).look.isTransparent);
  EXPECT_TRUE(ElementFixture(bar + "'7')", {}).on(0).look.isTransparent);
}

TEST(HtmlElement, TheBandShowsThroughATransparentObject) {
  constexpr Color transparent = 0x20000000;
  ElementFixture page("text(band=detail name=hollow text='x'" + place +
                      "background.mode='1' background.color='255')"
                      "text(band=detail name=striped text='x'" +
                      place +
                      "background.mode='2' background.color='0\tif(id = 2, 65280, 536870912)')"
                      "button(band=detail name=button text='x'" +
                      place + ")");
  EXPECT_TRUE(page.on(0, "button", 0xFF00FF).look.isTransparent);
  EXPECT_EQ(page.on(0, "hollow", 0xFF00FF).look.backColor, 0xFF00FFu);
  EXPECT_FALSE(page.on(0, "hollow", 0xFF00FF).look.isTransparent);
  EXPECT_TRUE(page.on(0, "hollow", transparent).look.isTransparent);
  EXPECT_TRUE(page.on(0, "striped", transparent).look.isTransparent);
  EXPECT_EQ(page.on(1, "striped", transparent).look.backColor, 0xFF00u);
}

}  // namespace vn::html
