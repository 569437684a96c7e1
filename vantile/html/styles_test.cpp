#include "vantile/html/styles.h"

#include <gtest/gtest.h>

#include <regex>

#include "platform/testing/browser.h"
#include "vantile/html/markup.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn::html {

namespace {

// Class names and element ids hold numbers that are unique in the process. They are replaced by "#1", "#2" and so on.
std::string withShortNames(std::string page) {
  std::smatch match;
  for (int number = 1; std::regex_search(page, match, std::regex("(d-emp|htmlvn|layer)[0-9A-F]+")); number++) {
    const std::string name = match.str();
    for (std::size_t at; (at = page.find(name)) != std::string::npos;) page.replace(at, name.size(), "#" + std::to_string(number));
  }
  return page;
}

std::string attributesOf(Styles& styles, const Element& element, bool isControl = false) {
  std::string attributes;
  styles.appendAttributes(attributes, element, isControl);
  return attributes;
}

}  // namespace

TEST(HtmlStyles, EqualLooksShareAClass) {
  const VnInstance vantile;
  const Settings settings{.styling = Styling::classes, .objectName = "d_emp"};
  Styles styles(vantile, settings);

  const Element text{.look = {.textColor = 0xFF,
                              .backColor = 0x40000000,
                              .alignment = 1,
                              .weight = 700,
                              .border = 5,
                              .isUnderlined = true,
                              .isStruckOut = true,
                              .isTransparent = false,
                              .font = "10pt \"Arial\", sans-serif"}};
  const Element hollow{.look = {.backColor = 0xFFFFFF, .isTransparent = true}};
  std::string written;
  for (const Element& element : {text, hollow, text}) written += attributesOf(styles, element);
  EXPECT_EQ(withShortNames(written + "\n" + styles.styleBlock()),
            " CLASS=#1 CLASS=#2 CLASS=#1\n"
            "<STYLE TYPE=\"text/css\">\r\n<!--\r\n"
            ".#1{;background-color:silver;COLOR:#ff0000;FONT:10pt \"Arial\", sans-serif;FONT-STYLE:normal;FONT-WEIGHT:bold"
            ";TEXT-DECORATION:underline line-through;TEXT-ALIGN:right;BORDER-STYLE:inset;border-width:1px}\r\n"
            ".#2{}\r\n"
            "-->\r\n</STYLE>\r\n");
}

TEST(HtmlStyles, EachBrowserGetsItsPositions) {
  const std::string gridRules =
      "TABLE[CLASS^=\"htmlvn\"]>TBODY>TR>*{border-color:#c0c0c0}\r\n"
      "TABLE[CLASS^=\"htmlvn\"]>TBODY>TR>:not([CLASS]){border-style:none}\r\n"
      "TABLE[CLASS^=\"htmlvn\"]>TBODY>TR:first-child>TD{padding-block:0;border-block-width:0}\r\n";
  const Element input{.x = 1234, .y = 5, .width = 12345, .tabIndex = 7, .isReadOnly = true};
  const struct {
    Browser browser;
    bool isGrid;
    int units;
    std::string attributes, rules;
  } cases[] = {
      {Browser::unknown, false, inchUnits, " STYLE=\"position:absolute; left:1.234in; top:0.005in; width:12.345in\" READONLY", ".#1{}\r\n"},
      {Browser::explorer, true, inchUnits, " STYLE=\"; width:12.345in\" READONLY",
       ".#1{;background-color:transparent;empty-cells:hide}\r\n" + gridRules},
      {Browser::unknown, true, pixelUnits, " STYLE=\"; width:12345px\" READONLY", ".#1{;empty-cells:hide}\r\n" + gridRules},
      {Browser::mozilla, false, inchUnits, " ID=#2 READONLY",
       ".#1{}\r\n##2 {position:absolute; left:1.234in; top:0.005in; width:12.345in}\r\n"},
  };
  for (const auto& expected : cases) {
    VnInstance vantile;
    vantile.units = expected.units;
    const Settings settings{.browser = expected.browser, .styling = Styling::positions, .isGrid = expected.isGrid};
    Styles styles(vantile, settings);
    std::string written = attributesOf(styles, input, true);
    written += "\n" + styles.styleBlock();
    EXPECT_EQ(withShortNames(written), " CLASS=#1 TABINDEX=7" + expected.attributes + "\n<STYLE TYPE=\"text/css\">\r\n<!--\r\n" +
                                           expected.rules + "-->\r\n</STYLE>\r\n");
  }
}

// A part of a number or a date reads as another one. Where every field has its own place, "#" stands for one that is too wide.
TEST(HtmlStyles, FieldsShowWholeNumbersOrNone) {
  TestTable table{.columns = {{"room", "long", "width='18'"},
                              {"price", "decimal(2)", "x='40' width='30'"},
                              {"since", "date", "x='80' width='24' format='dd.mm.yyyy'"},
                              {"rate", "number", "x='120' width='60'"}}};
  table.data = "112, 1234567.89, 2026-12-31, 0.5, 7, 8, 2026-01-01, 12";
  const struct {
    std::string processing;
    std::string options;
  } pages[] = {{"0", "browser='Mozilla/5.0 (X11; Linux x86_64)'"},
               {"0", "htmlversion='4.0'"},
               {"0", "browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='1'"},
               {"1", "browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='1'"}};
  platform::Browser browser;
  for (const auto& [processing, options] : pages) {
    table.vantile = "htmlvn=yes processing=" + processing;
    table.statements = "htmltable(generatecss='yes') htmlgen(clientscriptable='1' " + options + ")";
    browser.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
    EXPECT_EQ(browser.run(R"(
      const fields = Array.from(document.querySelectorAll('INPUT[SIZE]'));
      const isCut = field => field.scrollWidth > field.clientWidth + 1 && !/^#+$/.test(field.value);
      return fields.length + ' fields, cut:' + fields.filter(isCut).map(field => ' ' + field.name).join('');)"),
              "8 fields, cut:")
        << options << " processing=" << processing;
  }
}

// Otherwise the next field could cover the end of a number.
TEST(HtmlStyles, FieldsAreAsWideAsTheirPlacesAlsoInAFormOfThePagesOwner) {
  TestTable table{.columns = {{"stock", "long", "width='50'"}}, .data = "100850"};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='yes')";
  const WindowFixture fixture(table.definition());
  platform::Browser browser;
  for (const std::string hasOwner : {"no", "yes"}) {
    ASSERT_TRUE(fixture.modify("vantile.htmlgen.fourglweb=" + hasOwner));
    browser.openText(fixture.describe("vantile.data.html"));
    EXPECT_EQ(browser.run("return document.querySelector('[name=stock_0]').offsetWidth"), "50") << hasOwner;
  }
}

TEST(HtmlStyles, NumbersWithPlacesOfTheirOwnStayOnOneLine) {
  TestTable table{.columns = {{"stock", "long", "format=\"0 'pieces'\""}}, .data = "5"};
  table.statements = "htmlgen(htmlversion='4.0')";
  platform::Browser browser;
  browser.openText(WindowFixture(table.definition()).describe("vantile.data.htmltable"));
  EXPECT_EQ(browser.run(R"(
    const field = Array.from(document.querySelectorAll('SPAN')).find(span => span.textContent == '5 pieces');
    const height = field.scrollHeight;
    field.style.width = '20px';
    return field.scrollHeight == height ? 'one line' : 'two lines';)"),
            "one line");
}

TEST(HtmlStyles, TheHeadingsOfAGridBeginAtItsFrame) {
  TestTable table{.columns = {{"room", "long"}}, .data = "112"};
  table.vantile = "processing=1";
  table.statements = "htmltable(cellspacing='0' cellpadding='4' generatecss='yes')";
  platform::Browser browser;
  browser.openText(WindowFixture(table.definition()).describe("vantile.data.htmltable"));
  EXPECT_EQ(browser.run(R"(
    const table = document.querySelector('TABLE'), heading = table.rows[1];
    return table.rows[0].cells[0].textContent + (heading.getBoundingClientRect().top - table.getBoundingClientRect().top);)"),
            "1");
}

// As in a window, a number that is too wide becomes "#", a text that grows stays in its band, and a field of one line has no second one.
TEST(HtmlStyles, TextsWithPlacesOfTheirOwnCoverNothing) {
  TestTable table{.columns = {{"note", "char(99)", "height.autosize=yes font.face='Arial' font.height='-10'"},
                              {"price", "decimal(2)", "width='40' font.face='Arial' font.height='-10' format='#,##0.00'"},
                              {"stock", "long", "x='104' font.face='Arial' font.height='-10'"},
                              {"place", "char(99)", "x='200' width='90' font.face='Arial' font.height='-10'"}}};
  table.data =
      "'A note that needs several lines', 1234567.89, 12, 'Mill Lane\r\nUlm', 'short', 7, 13, 'A place of which only a part fits', "
      "'Another note of some length', 8, 14, 'Ely'";
  platform::Browser browser;
  for (const std::string band : {"", "height.autosize=yes"}) {
    table.statements = "htmltable(generatecss='yes') htmlgen(htmlversion='4.0')";
    std::string definition = table.definition();
    definition.insert(definition.find("detail(height=20") + std::string("detail(height=20").size(), " " + band);
    browser.openText(WindowFixture(definition).describe("vantile.data.htmltable"));
    const std::string result = browser.run(R"(
      const texts = Array.from(document.querySelectorAll('SPAN:not(:has(SPAN))')).filter(span => span.textContent.trim());
      const rects = texts.map(span => {
        const band = span.parentElement.getBoundingClientRect(), {left, right, top, bottom} = span.getBoundingClientRect();
        return {left, right, top, bottom: Math.min(bottom, band.bottom)};
      });
      const overlap = (a, b) => a.left < b.right - 1 && b.left < a.right - 1 && a.top < b.bottom - 1 && b.top < a.bottom - 1;
      const covered = texts.filter((text, i) => rects.some((rect, j) => i != j && overlap(rect, rects[i])));
      return texts.length + ' texts, covered: ' + covered.map(text => text.textContent).join() + '; ' + texts[1].textContent.replace(/#+/, '#') + ' ' +
             (Math.max(...rects.map(rect => rect.bottom)) < 300 ? 'on one sheet' : 'spread');)");
    EXPECT_EQ(result, "12 texts, covered: ; # on one sheet") << band;
  }
}

TEST(HtmlStyles, FieldsBeyondTheWindowCanBeReached) {
  TestTable table{.columns = {{"near"}, {"far", "long", "x='3000'"}}, .data = "1, 2"};
  table.vantile = "htmlvn=yes";
  platform::Browser browser;
  for (const char* const options : {"browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='yes'", "htmlversion='4.0'"}) {
    table.statements = "htmlgen(" + std::string(options) + ")";
    browser.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
    browser.click("[name=far_0]");
    EXPECT_EQ(browser.run("return document.activeElement.name"), "far_0") << options;
  }
}

TEST(HtmlStyles, AHiddenFieldMakesThePageNoWider) {
  TestTable table{.columns = {{"near"}, {"hidden", "long", "x='9000' visible='0'"}}, .data = "1, 2"};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='yes')";
  platform::Browser browser;
  browser.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
  EXPECT_EQ(browser.run("return document.scrollingElement.scrollWidth <= window.innerWidth ? 'fits' : 'scrolls'"), "fits");
}

// As in a window, an empty field has a border around its line, or nothing at all if it grows with its text.
TEST(HtmlStyles, EmptyFieldsWithPlacesOfTheirOwnHaveTheHeightOfALineOrNone) {
  TestTable table{.columns = {{"fixed", "char(9)", "border='2'"}, {"growing", "char(9)", "border='2' x='200' height.autosize=yes"}}};
  table.data = "'full', 'full', '', ''";
  table.statements = "htmltable(generatecss='yes') htmlgen(htmlversion='4.0')";
  platform::Browser browser;
  browser.openText(WindowFixture(table.definition()).describe("vantile.data.htmltable"));
  EXPECT_EQ(browser.run(R"(
      const fields = Array.from(document.querySelectorAll('SPAN:not(:has(SPAN))'));
      const framed = fields.filter(field => getComputedStyle(field).borderTopStyle == 'solid');
      return framed.map(field => field.textContent.trim() + (field.offsetHeight > 12 ? ' line' : ' bar')).join();)"),
            "full line,full line, line");
}

// A field of two lines that does not grow is cut after the second one.
TEST(HtmlStyles, LongTextsEndAboveTheNextRow) {
  std::string note;
  for (int word = 0; word < 60; word++) note += "inspection ";
  platform::Browser browser;
  for (const std::string size : {"height.autosize=yes", "height='34'"}) {
    TestTable table{.columns = {{"note", "char(999)", "width='200' font.face='Times New Roman' font.height='-10' " + size}}};
    table.data = "'" + note + "', 'next'";
    table.statements = "htmltable(generatecss='yes') htmlgen(htmlversion='4.0')";
    std::string definition = table.definition();
    const std::string_view defaultHeight = "detail(height=20";
    definition.replace(definition.find(defaultHeight), defaultHeight.size(), "detail(height=36 height.autosize=yes");
    browser.openText(WindowFixture(definition).describe("vantile.data.htmltable"));
    EXPECT_EQ(browser.run(R"(
      const [note, next] = Array.from(document.querySelectorAll('SPAN')).filter(span => /^(inspection|next)/.test(span.textContent));
      const gap = next.getBoundingClientRect().top - note.getBoundingClientRect().bottom;
      return gap >= 0 && gap < 50 ? 'below' : 'a gap of ' + gap;)"),
              "below")
        << size;
  }
}

TEST(HtmlStyles, EmptyListsAreAsHighAsOthers) {
  TestTable table{.columns = {{"kind", "char(1)", "ddlb.limit=0", "values='Saw~ts/Axe~ta'"}}};
  table.data = "'s', null";
  table.vantile = "htmlvn=yes";
  platform::Browser browser;
  for (const char* const layers : {"", " netscapelayers='1'"}) {
    table.statements =
        std::string("htmltable(generatecss='yes') htmlgen(clientscriptable='1' browser='Mozilla/5.0 (X11; Linux x86_64)'") + layers + ")";
    browser.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
    EXPECT_EQ(browser.run(R"(
      const [filled, empty] = Array.from(document.querySelectorAll('SELECT')).map(list => list.offsetHeight);
      return filled > 9 && empty == filled ? 'equal' : empty + ' instead of ' + filled;)"),
              "equal")
        << layers;
  }
}

TEST(HtmlStyles, GrowingFieldsAreAsHighAsTheirTextWhileSomebodyTypes) {
  TestTable table{.columns = {{"note", "char(999)", "width='99' height.autosize=yes edit.autohscroll=no"}}};
  table.data = "'" + std::string(300, 'i') + "'";
  table.vantile = "htmlvn=yes";
  table.statements = "htmltable(generatecss='yes') htmlgen(clientscriptable='1' browser='Mozilla/5.0 (X11; Linux x86_64)')";
  platform::Browser browser;
  browser.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
  EXPECT_EQ(browser.run(R"(
      const field = document.querySelector('TEXTAREA');
      const missingHeight = text => {
        field.value = text;
        const height = field.clientHeight;
        field.style.height = 0;
        field.style.overflow = 'hidden';
        const missing = field.scrollHeight - height;
        field.style.height = field.style.overflow = '';
        return missing;
      };
      return [field.value, '', 'Some words. '.repeat(30)].map(missingHeight).join(' ');)"),
            "0 0 0");
}

// The rows do not move while somebody types, and a text area must not cover the next one.
TEST(HtmlStyles, GrowingFieldsWithPlacesAreAsHighAsTheirRows) {
  const std::string report = "The tenant has called twice since Tuesday about the heating, and wants the money back that was paid";
  TestTable table{
      .columns = {{"note", "char(999)", "width='130' height.autosize=yes edit.autohscroll=no font.face='Arial' font.height='-10'"}}};
  table.data = "'" + report + "', 'next', null, '" + report + "'";
  table.vantile = "htmlvn=yes";
  platform::Browser browser;
  for (const std::string alignment : {"0", "1"}) {
    for (const std::string options : {"htmlversion='4.0'", "browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='1'"}) {
      table.statements = "htmltable(generatecss='yes') htmlgen(clientscriptable='1' " + options + ")";
      std::string definition = table.definition();
      definition.replace(definition.find("detail(height=20"), std::string("detail(height=20").size(),
                         "detail(height=20 height.autosize=yes");
      definition.insert(definition.find("width='130'"), "alignment='" + alignment + "' ");
      browser.openText(WindowFixture(definition).describe("vantile.data.html"));
      EXPECT_EQ(browser.run(R"(
        const areas = Array.from(document.querySelectorAll('TEXTAREA')), rects = areas.map(area => area.getBoundingClientRect()), lineHeight = 16;
        const faults = areas.map((area, row) => [area.scrollHeight > area.clientHeight + lineHeight && 'scrolls', rects[row].left > 20 && 'not at its place',
                                                 area.clientHeight < lineHeight / 2 && 'has no line', row > 0 && rects[row - 1].bottom > rects[row].top + 1 && 'covered']);
        return areas.length + ' areas' + faults.flat().filter(fault => fault).map(fault => ', ' + fault).join('');)"),
                "4 areas")
          << alignment << " " << options;
    }
  }
}

TEST(HtmlStyles, AnEmptyGrowingFieldWithAPlaceTakesUpALineOnlyForTyping) {
  const struct {
    const char* properties;
    bool hasLine;
    bool hasLineForCriteria;
  } cases[] = {{"", true, true},
               {"protect='0~t1'", false, false},
               {"edit.displayonly=yes", false, false},
               {"edit.displayonly=yes criteria.override_edit=yes", false, true}};
  for (const auto& [properties, hasLine, hasLineForCriteria] : cases) {
    const WindowFixture fixture(
        "release 8; vantile(units=1 htmlvn=yes) detail(height=0 height.autosize=yes) htmlgen(htmlversion='4.0')"
        "table(column=(type=char(9) name=name dbname='name') column=(type=char(99) name=note dbname='note')"
        "retrieve='SELECT name, note FROM people') data('Anna', '')"
        "column(id=1 x='0' y='0' width='50' height='16' tabsequence=10)"
        "column(id=2 x='0' y='20' width='50' height='16' height.autosize=yes tabsequence=20 " +
        std::string(properties) + ")");
    const auto rowEndsAboveNote = [&] {
      return fixture.describe("vantile.data.html").find("break-inside:avoid; height:20px") != std::string::npos;
    };
    EXPECT_EQ(rowEndsAboveNote(), !hasLine) << properties;
    fixture.modify("vantile.querymode=yes");
    EXPECT_EQ(rowEndsAboveNote(), !hasLineForCriteria) << properties;
  }
}

TEST(HtmlStyles, AnEmptyGrowingFieldInAHeaderTakesUpNoLine) {
  const WindowFixture fixture(
      "release 8; vantile(units=1 htmlvn=yes) header(height=60) detail(height=20) htmlgen(htmlversion='4.0')"
      "table(column=(type=char(99) name=note dbname='note')) data('')"
      "column(id=1 x='0' y='0' width='50' height='16' tabsequence=10)"
      "column(band=header id=1 x='0' y='0' width='50' height='16' height.autosize=yes tabsequence=20)"
      "text(band=header text='Below' x='10' y='20' width='50' height='16' slideup=directlyabove)");
  EXPECT_TRUE(fixture.describe("vantile.data.html").find("left:10px; top:0px") != std::string::npos);
}

// The definition gives the texts a light color, because the page is dark.
TEST(HtmlStyles, FieldsOnADarkPageAreReadable) {
  TestTable table{.columns = {{"name", "char(9)", "color='16777215' background.mode='1'"},
                              {"notes", "char(99)", "x='40' height='60' color='16777215' background.mode='1'"},
                              {"kind", "char(1)", "x='80' ddlb.limit=0 color='16777215' background.mode='1'", "values='Saw~ts/Axe~ta'"},
                              {"white", "char(9)", "x='120' color='0' background.mode='2' background.color='16777215'"}}};
  table.data = "'Anna', 'x', 's', 'b'";
  table.vantile = "htmlvn=yes color=4194304";
  platform::Browser browser;
  for (const char* const options : {"browser='Mozilla/5.0 (X11; Linux x86_64)'", "htmlversion='4.0'", "clientevents='1'",
                                    "browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='1'"}) {
    table.statements = std::string("htmltable(generatecss='yes') htmlgen(") + options + ")";
    browser.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
    EXPECT_EQ(browser.run(R"(
      const styleOf = element => getComputedStyle(element);
      const colorBehind = part => styleOf(part).backgroundColor == 'rgba(0, 0, 0, 0)' ? colorBehind(part.parentElement) : styleOf(part).backgroundColor;
      const colors = part => styleOf(part).color + ' on ' + colorBehind(part);
      return ['name_0', 'notes_0', 'kind_0', 'white_0'].map(name => colors(document.getElementsByName(name)[0])).join('; ') +
             '; ' + colors(document.querySelector('option'));)"),
              "rgb(255, 255, 255) on rgb(0, 0, 64); rgb(255, 255, 255) on rgb(0, 0, 64); rgb(255, 255, 255) on rgb(0, 0, 64); "
              "rgb(0, 0, 0) on rgb(255, 255, 255); rgb(0, 0, 0) on rgb(255, 255, 255)")
        << options;
  }
}

TEST(HtmlStyles, OnlyInternetExplorerKnowsSystemColors) {
  const struct {
    Color color;
    std::string_view explorer, others;
  } cases[] = {
      {0x332211, "#112233", "#112233"},          {0x40000000, "window", "silver"},      {0x04000000, "buttonface", "silver"},
      {0x08000014, "buttonhighlight", "silver"}, {0x08000005, "transparent", "silver"},
  };
  for (const auto& [color, explorer, others] : cases) {
    EXPECT_EQ(colorText(color, Browser::explorer), explorer);
    EXPECT_EQ(colorText(color, Browser::mozilla), others);
  }
}

}  // namespace vn::html
