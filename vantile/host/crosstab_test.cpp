// Crosstabs as an application sees them: generated, retrieved, modified, redefined, saved and nested.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "hostapi/text.h"
#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "platform/storage/testing/storagetools.h"
#include "platform/testing/seededruns.h"
#include "platform/window/input.h"
#include "vantile/dialogs/draglist.h"
#include "vantile/props/props.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/printersettings.h"
#include "vantile/render/sheets.h"
#include "vantile/render/testing/visibletexts.h"
#include "vantile/syntax/ignoredvalues.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/testing/nestedfixture.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

struct CrosstabLists {
  std::string columns = "sold, qtr";
  std::string rows = "city";
  std::string values = "sum(amount for crosstab)";
  std::string source = "retrieve='select city, sold, qtr, amount from sales'";
  std::string font = "font.face='Arial' font.height='-9'";
  VnUnits units = pixelUnits;

  // Statements that change the list from which the crosstab is generated.
  std::string changes{};
};

using CrosstabGenerator = VnWindow (*)(VnVantile*, VnVantile**);

class Crosstabs : public testing::Test {
 protected:
  Crosstabs() {
    execute("create table sales (city varchar(90) null, sold int null, qtr varchar(30) null, amount decimal(9,2) null)");
    insert({"'Graz',2024,'Q1',10", "'Graz',2024,'Q2',20", "'Wien',2024,'Q2',5", "'Graz',2025,'Q1',30", "'Linz',2025,'Q1',7",
            "'Graz',2025,'Q1',1"});
  }

  void execute(const std::string& sql) const { ASSERT_EQ(vmExecute(database.connection(), sql.c_str()), 0) << sql; }

  void insert(const std::vector<std::string>& rows) const {
    std::string batch;
    for (const std::string& row : rows) batch += "insert sales values (" + row + ") ";
    execute(batch);
  }

  static std::string sourceDefinition(const CrosstabLists& lists) {
    const Scale scale{.units = lists.units};
    const auto unitsX = [&](int pixels) { return std::to_string(scale.toUnitsX(pixels)); };
    const auto unitsY = [&](int pixels) { return std::to_string(scale.toUnitsY(pixels)); };
    const std::string bandHeight = "(height=" + unitsY(20) + ")";
    const std::string look =
        "' y='" + unitsY(2) + "' height='" + unitsY(16) + "' width='" + unitsX(70) + "' " + lists.font + " color='0' background.mode='1')";
    return "release 8; vantile(units=" + std::to_string(lists.units) + " processing=4 color=16777215) header" + bandHeight + " detail" +
           bandHeight +
           " table(column=(type=char(90) name=city dbname='city') column=(type=long name=sold dbname='sold') "
           "column=(type=char(30) name=qtr dbname='qtr') column=(type=decimal(2) name=amount dbname='amount') " +
           lists.source + ") crosstab(band=foreground columns=" + quoteForStatement(lists.columns) +
           " rows=" + quoteForStatement(lists.rows) + " values=" + quoteForStatement(lists.values) + ") text(band=header text='x' x='" +
           unitsX(2) + look + " column(id=1 name=city x='" + unitsX(2) + look + " column(id=4 name=amount format='0.0' alignment='1' x='" +
           unitsX(80) + look;
  }

  static std::string syntaxOf(VnWindow window) {
    char* const allocated = vnDescribe(window, "vantile.syntax");
    const std::string syntax = allocated ? allocated : "no window";
    vnStgFree(0, allocated);
    return syntax;
  }

  std::string generate(CrosstabGenerator generator, const CrosstabLists& lists = {}) {
    const WindowFixture source(sourceDefinition(lists));
    EXPECT_TRUE(source.modify(lists.changes));
    if (generator == vnCrosstabDef) retrieve(source);
    return syntaxOf(generator(handleOf(source), nullptr));
  }

  // A Person closes all windows in the end, so only one fixture exists at a time.
  WindowFixture& open(const std::string& definition) {
    shown.reset();
    shown = std::make_unique<WindowFixture>(definition, Size{900, 200});
    return *shown;
  }

  WindowFixture& openGenerated(CrosstabGenerator generator, const CrosstabLists& lists = {}) {
    shown.reset();
    WindowFixture& fixture = open(generate(generator, lists));
    retrieve(fixture);
    return fixture;
  }

  long retrieve(const WindowFixture& fixture, const VnRetrieveArgs* arguments = nullptr) const {
    vnSetTrans(fixture.window.id(), database.connection());
    return vnRetrieve(fixture.window.id(), 0, arguments);
  }

  static VnVantile* handleOf(const WindowFixture& fixture) { return reinterpret_cast<VnVantile*>(&fixture.vantile()); }

  // Returns the values of the expressions in every row. Rows end with a semicolon, and null is an empty text.
  std::string values(const std::vector<std::string>& expressions) const {
    std::string text;
    for (long row = 1; row <= shown->send(VNM_ROWCOUNT); row++) {
      for (const std::string& expression : expressions)
        text += shown->describe("evaluate(" + quoteForStatement(expression) + ", " + std::to_string(row) + ")") + ",";
      text.back() = ';';
    }
    return text;
  }

  std::string cells() const {
    std::vector<std::string> columns;
    for (int column = 1; column <= std::stoi(shown->describe("vantile.column.count")); column++)
      columns.push_back("#" + std::to_string(column));
    return values(columns);
  }

  // Returns the texts of a band, each followed by a bar.
  std::string textsOfHeader(int number) const {
    std::string texts;
    for (const auto& object : shown->vantile().findHeader(number)->objects) texts += cast<VnText>(object.get())->text->source + "|";
    return texts;
  }

  int rightOf(const std::string& name) const {
    const VnObject& object = *shown->vantile().findObject(name);
    return object.x.integer() + object.width.integer();
  }

  Color pixelAt(Window window, Point point) const {
    shown->settle();
    return window.picture().getPixel(point);
  }

  // Returns the text of the message box that the action brings up.
  template <class Action>
  std::string messageOf(Action action) {
    shown->person.modals.clear();
    shown->person.answer(platform::IDOK);
    action();
    return shown->person.modals.size() == 1 ? shown->person.modals.front().text : "not one message";
  }

  const NumbersDatabase database{400};
  std::unique_ptr<WindowFixture> shown;
};

constexpr const char* salesByQuarter = "Graz,10,20,31;Linz,,,7;Wien,,5,;";

TEST_F(Crosstabs, StaticAndDynamicOnesHaveTheSameCellsAndTotals) {
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    const WindowFixture& fixture = openGenerated(generator);
    EXPECT_EQ(fixture.describe("#1.name #2.name #3.name #4.name"), "city\namount\namount_1\namount_2");
    EXPECT_EQ(fixture.describe("vantile.table.crosstabdata vantile.table.crosstabdata(1)"), "Q1\tQ2\tQ1\n2024 2\t2025 1");
    EXPECT_EQ(fixture.describe("sum_amount_1.expression grand_sum_amount.expression"), "crosstabsum(1, 2, \"2025\")\ncrosstabsum(1)");
    EXPECT_EQ(cells(), salesByQuarter);
    EXPECT_EQ(values({"sum_amount", "grand_sum_amount", "sum(grand_sum_amount for all)"}), "30,61,73;0,7,73;5,5,73;");
    EXPECT_EQ(textsOfHeader(2), "2024|2025|");
    EXPECT_EQ(textsOfHeader(3), "city|Q1|Q2| |Q1| |Grand Total |");
    EXPECT_EQ(fixture.describe("amount_2.format"), "0.0");

    const VnObject& year = *fixture.vantile().findHeader(2)->objects.front();
    EXPECT_EQ(year.x.integer() + year.width.integer() + 2, fixture.vantile().findObject("sum_amount")->x.integer());
  }
}

TEST_F(Crosstabs, SortAndFilterStayWithTheirHeadings) {
  for (const bool usesName : {false, true}) {
    execute("delete sales where sold = 2023");
    WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
    const std::string column = usesName ? fixture.describe("#4.name") : "#4";
    ASSERT_TRUE(fixture.modify("vantile.table.sort='" + column + " D' vantile.table.filter='" + column + " > 1'"));

    // The new column comes first, and moves the sales of 2025 to column 5.
    insert({"'Linz',2023,'Q4',99"});
    retrieve(fixture);
    EXPECT_EQ(cells(), "Graz,,10,20,31;Linz,99,,,7;") << column;

    execute("update sales set sold = 2026 where sold = 2025");
    fixture.person.answer(platform::IDOK);
    fixture.person.answer(platform::IDOK);
    retrieve(fixture);
    EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3) << "The heading has gone, and the user is told so.";
    EXPECT_EQ(fixture.person.modals.size(), 2u);
    execute("update sales set sold = 2025 where sold = 2026");
  }
}

// New sales of 2023 come before all others, and those without a quarter before the others of their year.
TEST_F(Crosstabs, SortKeysAndConditionsFollowTheirColumnsToNewNames) {
  const struct {
    const char* before;
    const char* after;
  } cases[] = {
      {"amount_2", "amount_4"},          // the first quarter of 2025
      {"#4", "#6"},                      // the same
      {"amount", "amount_2"},            // the first quarter of 2024
      {"sum_amount_1", "sum_amount_2"},  // the subtotal of 2025
      {"share_1", "share_3"},            // a field that is repeated with its value
      {"grand_sum_amount", "grand_sum_amount"},
  };
  enum class Window { same, newOne, newOneWithoutRows };
  execute("create table moved (city varchar(90) null, sold int null, qtr varchar(30) null, amount decimal(9,2) null)");
  const std::string definition = generate(vnCrosstabDefDynamic);
  for (const Window window : {Window::same, Window::newOne, Window::newOneWithoutRows}) {
    for (const auto& [before, after] : cases) {
      execute("delete sales where sold = 2023 or qtr is null");
      open(definition);
      ASSERT_TRUE(shown->modify("create compute(band=detail name=share expression='amount / 2' x='900' y='2' width='40' height='16')"));
      retrieve(*shown);
      const std::string properties = "vantile.table.sort vantile.table.filter vantile.detail.color";
      const auto settings = [](const std::string& name) {
        return name + " D\nnot isnull(" + name + ")\n\"0\tif(" + name + " > 5, 255, 0)\"";
      };
      const std::string name = before;
      ASSERT_TRUE(shown->modify("vantile.table.sort='" + name + " D' vantile.table.filter='not isnull(" + name + ")'"));
      ASSERT_TRUE(shown->modify("vantile.detail.color='0~tif(" + name + " > 5, 255, 0)'"));
      if (window != Window::same) open(shown->describe("vantile.syntax"));
      EXPECT_EQ(ignoredValues(shown->vantile()), std::vector<std::string>());
      if (window == Window::newOneWithoutRows) {
        execute("insert moved select * from sales delete sales");
        EXPECT_EQ(retrieve(*shown), 0);
        EXPECT_EQ(shown->describe(properties), settings(before));
        execute("insert sales select * from moved delete moved");
      }
      insert({"'Linz',2023,'Q4',99", "'Linz',2024,null,3"});
      retrieve(*shown);
      EXPECT_EQ(shown->describe(properties), settings(after)) << int(window);
    }
  }
}

TEST_F(Crosstabs, AFilterOfADesignMayNameColumnsThatComeWithTheRows) {
  const struct {
    const char* filter;
    bool isIgnored;
  } cases[] = {{"amount_2 > 1", false}, {"amuont_2 > 1", true}, {"amount_x > 1", true}};
  const std::string definition = generate(vnCrosstabDefDynamic);
  for (const auto& [filter, isIgnored] : cases) {
    std::string withFilter = definition;
    withFilter.replace(withFilter.find("table("), 6, "table(filter=" + quoteForStatement(filter) + " ");
    open(withFilter);
    EXPECT_EQ(ignoredValues(shown->vantile()).size(), isIgnored ? 1u : 0u) << filter;
    shown->person.answer(platform::IDOK);
    retrieve(*shown);
    EXPECT_EQ(shown->describe("vantile.table.filter"), isIgnored ? "?" : filter);
  }
}

TEST_F(Crosstabs, ASavedSortOrderLosesOnlyTheColumnThatHasGone) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  ASSERT_TRUE(fixture.modify("vantile.table.sort='amount_2 D, city D' vantile.table.filter='amount_2 > 1'"));
  execute("delete sales where sold = 2025");
  insert({"'Graz',2026,'Q1',3"});
  open(fixture.describe("vantile.syntax"));
  shown->person.answer(platform::IDOK);
  shown->person.answer(platform::IDOK);
  retrieve(*shown);
  EXPECT_EQ(cells() + shown->describe("vantile.table.sort"), "Wien,,5,;Graz,10,20,3;city D");
  EXPECT_EQ(shown->person.modals.size(), 2u);
}

TEST_F(Crosstabs, ColumnsOfNullAndOfEmptyTextsAreToldApart) {
  insert({"'Graz',2024,null,1", "'Graz',2024,'',9", "'Linz',2024,null,8", "'Linz',2024,'',2"});
  openGenerated(vnCrosstabDefDynamic, {.columns = "qtr"});
  ASSERT_TRUE(shown->modify("vantile.table.sort='amount_1 D' vantile.table.filter='amount_1 > 2'"));
  retrieve(*shown);
  EXPECT_EQ(shown->describe("vantile.table.sort vantile.table.filter") + values({"city"}), "amount_1 D\namount_1 > 2Graz;");

  execute("delete sales where qtr is null");
  retrieve(*shown);
  EXPECT_EQ(shown->describe("vantile.table.sort vantile.table.filter") + values({"city"}), "amount D\namount > 2Graz;");
}

TEST_F(Crosstabs, ButtonsInTheFooterStay) {
  WindowFixture& fixture = open(generate(vnCrosstabDefDynamic) +
                                " footer(height=30) button(band=footer name=go text='Go' x='5' y='2' width='60' height='20' action='0')");
  for (int retrieval = 0; retrieval < 2; retrieval++) {
    retrieve(fixture);
    EXPECT_EQ(fixture.describe("go.text go.x"), "Go\n5");
  }
}

TEST_F(Crosstabs, OnlyADynamicOneFollowsTheData) {
  const std::string fixed = generate(vnCrosstabDef);
  WindowFixture& dynamic = openGenerated(vnCrosstabDefDynamic);
  const std::string design = dynamic.describe("vantile.syntax");
  insert({"'Graz',2026,'Q3',4"});
  dynamic.send(VNM_SETSORT, 0, platform::param("amount_2 D"));
  EXPECT_EQ(retrieve(dynamic), 3);
  EXPECT_EQ(values({"city", "amount_3", "sum_amount_2"}), "Wien,,0;Graz,4,4;Linz,,0;");

  execute("delete sales where sold <> 2025");
  retrieve(dynamic);
  EXPECT_EQ(cells(), "Graz,31;Linz,7;");
  EXPECT_EQ(textsOfHeader(2), "2025|");
  dynamic.send(VNM_SETSORT, 0, platform::param("city A"));
  EXPECT_EQ(dynamic.describe("vantile.syntax"), design);

  execute("delete sales");
  EXPECT_EQ(retrieve(dynamic), 0);
  EXPECT_EQ(textsOfHeader(2), "2025|");

  insert({"'Graz',2025,'Q1',30", "'Ulm',2026,'Q1',4"});
  retrieve(open(fixed));
  EXPECT_EQ(cells(), "Graz,,,30;Ulm,,,;");

  // Once it is declared dynamic, it gets a design with placeholders.
  ASSERT_TRUE(shown->modify("vantile.crosstab.staticmode=no"));
  retrieve(*shown);
  EXPECT_EQ(textsOfHeader(2), "2025|2026|");
}

TEST_F(Crosstabs, HeadingsAreEmptyUntilThereAreRows) {
  const std::string definition = generate(vnCrosstabDefDynamic);
  execute("delete sales");
  const std::string design = open(definition).describe("vantile.syntax");
  EXPECT_EQ(retrieve(*shown), 0);
  EXPECT_EQ(textsOfHeader(2) + textsOfHeader(3), "|city|| |Grand Total |");
  EXPECT_EQ(shown->describe("vantile.syntax"), design);

  insert({"'Graz',2024,'Q1',10", "'Graz',2025,'Q1',20"});
  EXPECT_EQ(retrieve(*shown), 1);
  EXPECT_EQ(textsOfHeader(2) + cells(), "2024|2025|Graz,10,20;");

  execute("delete sales");
  retrieve(open(definition));
  ASSERT_TRUE(shown->modify("vantile.crosstab.columns='qtr'"));
  EXPECT_EQ(textsOfHeader(2), "city||Grand Total |");
}

TEST_F(Crosstabs, SpaceForHeadingsFollowsTheData) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "city", .rows = "sold"});
  const std::string design = fixture.describe("vantile.syntax");
  const std::string sizes = "vantile.header[2].height amount_1.width amount_2.width";
  const std::string before = fixture.describe(sizes);
  EXPECT_EQ(before, "20\n70\n70");

  // The second column has a long word, and the third several short ones.
  insert({"'Kindergartenverwaltung',2024,'Q1',1", "'Lech, Zug and all around',2024,'Q1',1"});
  retrieve(fixture);
  const auto number = [&](const char* property) { return std::stoi(fixture.describe(property)); };
  EXPECT_GT(number("amount_1.width"), 120);
  EXPECT_EQ(number("amount_2.width"), 70);
  EXPECT_GT(number("vantile.header[2].height"), 40);
  EXPECT_TRUE(fixture.matchesFreshPainting());
  EXPECT_EQ(fixture.describe("vantile.syntax"), design);

  execute("delete sales where amount = 1");
  retrieve(fixture);
  EXPECT_EQ(fixture.describe(sizes), before);
}

// The second line of a white heading could not be read below its bar, and a rule that stayed would strike it through.
TEST_F(Crosstabs, BarsAndRulesFollowHeadingsThatGrow) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "city", .rows = "sold"});
  ASSERT_TRUE(
      fixture.modify("create rectangle(band=header[2] name=bar x='2' y='1' width='9000' height='18' brush.hatch='6') "
                     "create line(band=header[2] name=rule x1='2' y1='19' x2='9000' y2='19' pen.width='1')"));
  const auto rectOf = [&](const std::string& name) {
    return objectRect(fixture.vantile(), *fixture.vantile().findObject(name), 0).value_or(platform::Rect());
  };
  const auto highestHeading = [&] {
    platform::Rect highest;
    for (const auto& heading : fixture.vantile().findHeader(2)->objects) {
      const platform::Rect rect = rectOf(heading->name);
      if (heading->type == VnObjectType::text && rect.height() > highest.height()) highest = rect;
    }
    return highest;
  };
  retrieve(fixture);
  const int oneLine = highestHeading().height();
  const int bandTop = rectOf("bar").top - 1;
  EXPECT_EQ(rectOf("bar").bottom, bandTop + 19);
  EXPECT_EQ(rectOf("rule").top, bandTop + 19);

  insert({"'Lech, Zug and all around',2024,'Q1',1"});
  retrieve(fixture);
  const platform::Rect heading = highestHeading();
  EXPECT_GT(heading.height(), 2 * oneLine);
  EXPECT_EQ(rectOf("bar").top, bandTop + 1);
  EXPECT_GE(rectOf("bar").bottom, heading.bottom);
  EXPECT_GE(rectOf("rule").top, heading.bottom);
  EXPECT_LE(rectOf("rule").bottom, bandTop + fixture.vantile().findHeader(2)->height);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// White headings and totals can be read only in front of their bars.
TEST_F(Crosstabs, BarsGrowWithTheColumnsThatTheyCoverAndStayBehindTheTexts) {
  const struct {
    std::string bar;
    const char* places;
    const char* placesAfterDrag;
  } cases[] = {
      {"rectangle(band=header[1] x='84' width='60'", "84-206 208-268 ", "84-144 218-278 280-340 "},  // Behind each year
      {"rectangle(band=header[2] x='2' width='142'", "2-268 ", "2-144 218-340 "},
      {"line(band=header[2] x1='144' x2='2'", "2-268 ", "2-144 218-340 "},
      {"rectangle(band=summary x='0' width='218'", "0-342 ", "0-342 "},
      {"rectangle(band=summary x='2' width='500'", "2-502 ", "2-502 "},
      {"rectangle(band=summary x='82' width='64'", "82-146 144-208 206-270 ", "82-146 216-280 278-342 "},  // A frame around each value
      {"rectangle(band=detail x='146' width='70'", "270-340 ", "146-216 "},
  };
  const std::string height = " y='2' height='16')";
  for (const auto& [bar, places, placesAfterDrag] : cases) {
    WindowFixture& fixture = open(
        "release 8; vantile(units=1 processing=4 grid.lines=0 crosstab.dynamic=yes) header[1](height=20) header[2](height=20) "
        "summary(height=20) detail(height=20) table(column=(type=char(90) name=city dbname='city') "
        "column=(type=decimal(2) name=amount dbname='amount') retrieve='select city, sold, qtr, amount from sales') "
        "crosstab(band=foreground crosstabonly=yes columns='sold, qtr' rows='city' values='sum(amount for crosstab)' "
        "sourcenames='city, sold, qtr, amount') " +
        bar + (bar.starts_with("line") ? " y1='9' y2='9')" : height) + " text(band=header[1] text='@sold' x='84' width='60'" + height +
        " text(band=header[2] text='city' x='2' width='80'" + height + " text(band=header[2] text='@qtr' x='84' width='60'" + height +
        " compute(band=summary expression='sum(amount for all)' x='84' width='60'" + height + " column(id=1 x='2' width='80'" + height +
        " column(id=2 x='84' width='60'" + height + " compute(band=detail name=total expression='crosstabsum(1)' x='146' width='70'" +
        height);
    retrieve(fixture);

    const auto placesOfBars = [&] {
      std::string found;
      for (const VnBand* band : fixture.vantile().bands()) {
        bool isBehindTexts = true;
        for (const auto& object : band->objects) {
          isBehindTexts = isBehindTexts && !movesWithGridColumn(*object);
          if (movesWithGridColumn(*object) || object->type == VnObjectType::crosstab) continue;
          const GridSpan span = gridSpanOf(*object);
          found += std::to_string(span.left) + "-" + std::to_string(span.right()) + (isBehindTexts ? " " : " in front of texts ");
        }
      }
      return found;
    };
    EXPECT_EQ(placesOfBars(), places) << bar;

    // The total goes between the first two quarters.
    fixture.person.drag(fixture.window, {300, 30}, {146, 30});
    EXPECT_EQ(fixture.describe("total.x"), "146");
    EXPECT_EQ(placesOfBars(), placesAfterDrag) << bar;
    EXPECT_TRUE(fixture.matchesFreshPainting()) << bar;
  }
}

TEST_F(Crosstabs, HeadingsOfEveryLevelHaveSpace) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "city + ' and everything around', qtr", .rows = "sold"});
  for (const auto& heading : fixture.vantile().findHeader(2)->objects) EXPECT_GT(heading->width.integer(), 140) << heading->name;
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// What a person reads on each sheet of the first page, from the top of a text to its last line.
std::vector<std::vector<VisibleText>> readSheets(VnInstance& vantile) {
  const platform::Device paper = printerOf(vantile)->deviceFor(paperSettings(vantile));
  const Sheets sheets(vantile, paper, Target::paper);
  std::vector<std::vector<VisibleText>> contents;
  for (const int strip : sheets.stripsToPrint(0)) {
    platform::MetafileDc dc({paper.horzRes, paper.vertRes});
    sheets.paint(dc, {0, strip}, Rect{0, 0, paper.horzRes, paper.vertRes});
    contents.push_back(visibleTextsOf(dc.closeMetaFile()));
  }
  return contents;
}

std::string withoutBlanks(std::string text) {
  std::erase(text, ' ');
  return text;
}

// The headings of a group begin with the letter of the group. Where only a part of its columns is on a sheet, the heading can have several
// lines, all of which are above the headings of the columns.
TEST_F(Crosstabs, EveryHeadingIsWholeOnEachSheetOfPaper) {
  const std::string paperSizes[] = {"1", "9"};  // Letter and A4
  constexpr std::string_view letters = "aaccdeeeeehiiilmnnnoooprrsssttttuuvwy";
  platform::forEachSeed(200, [&](platform::RandomSource& random) {
    execute("delete sales");
    std::vector<std::string> headings;
    std::vector<std::string> rows;
    std::size_t columnCount = 0;
    for (char group = char('A' + random.between(0, 4)); group >= 'A'; group--) {
      std::string& heading = headings.emplace_back(1, group);
      const int length = random.between(40, 70);
      while (std::ssize(heading) < length) heading += random.oneIn(7) && heading.back() != ' ' ? ' ' : random.pick(letters);
      if (heading.back() == ' ') heading.back() = 'm';

      for (int key = random.between(1, 9); key > 0; key--, columnCount++) {
        const int amount = int(std::pow(10, random.between(0, 6)));
        rows.push_back("'" + heading + "',1,'" + group + std::to_string(key) + "'," + std::to_string(amount));
      }
    }
    insert(rows);

    const std::string values = random.oneIn(2) ? "sum(amount for crosstab)" : "sum(amount for crosstab) / count(amount for crosstab)";
    const std::string font = "font.face='Arial' font.weight='700' font.height='-" + std::to_string(random.between(8, 10)) + "'";
    const auto units = VnUnits(random.between(0, 3));
    openGenerated(vnCrosstabDefDynamic, {.columns = "city, qtr", .rows = "sold", .values = values, .font = font, .units = units});

    // The width of a column need not be a whole number of pixels.
    const int width = Scale{.units = units}.toUnitsX(random.between(30, 90)) + random.between(-2, 2);
    ASSERT_TRUE(shown->modify(shown->describe("#2.name") + ".width=" + std::to_string(width) +
                              " vantile.print.paper.size=" + random.pick(paperSizes)));
    const bool hasComputedColumn = random.oneIn(2);
    if (hasComputedColumn) {
      const Scale scale{.units = units};
      ASSERT_TRUE(shown->modify("create compute(band=detail name=twice expression='" + shown->describe("#2.name") + " * 2' x='" +
                                std::to_string(scale.toUnitsX(900)) + "' y='0' height='" + std::to_string(scale.toUnitsY(16)) +
                                "' width='" + std::to_string(scale.toUnitsX(random.between(30, 90))) + "' " + font + ")"));
    }
    retrieve(*shown);

    std::size_t printedColumns = 0;
    for (const std::vector<VisibleText>& sheet : readSheets(shown->vantile())) {
      for (const std::string& heading : headings) {
        const auto isColumn = [&](const VisibleText& text) {
          return text.text.size() == 2 && text.text[0] == heading[0] && vm::isDigit(text.text[1]);
        };
        const auto column = std::ranges::find_if(sheet, isColumn);
        if (column == sheet.end()) continue;
        printedColumns += std::size_t(std::ranges::count_if(sheet, isColumn));

        std::string textsAbove;
        for (const VisibleText& text : sheet) textsAbove += text.position.y < column->position.y ? withoutBlanks(text.text) : "";
        EXPECT_TRUE(textsAbove.find(withoutBlanks(heading)) != std::string::npos) << heading << " is cut: " << textsAbove;
      }
    }
    EXPECT_EQ(printedColumns, columnCount);
  });
}

// The paper is chosen after the columns have got their widths.
TEST_F(Crosstabs, NoHeadingMakesItsColumnWiderThanTheSheet) {
  const std::string sentence = " and every other town on the river, in the valley, on the road to the pass or behind the mountains";
  const std::string paragraph = sentence + sentence + sentence + sentence;
  const struct {
    std::string columns;
    const std::string& heading;
    int numberCount;
  } cases[] = {
      {"city + '" + sentence + "', qtr", sentence, 6},  // The heading stands over the column of a quarter and its total.
      {"city + '" + paragraph + "'", paragraph, 4},     // The heading is in the last header band.
  };
  execute("delete sales where city <> 'Linz'");
  for (const auto& [columns, heading, numberCount] : cases) {
    openGenerated(vnCrosstabDefDynamic, {.columns = columns, .rows = "sold", .font = "font.face='Arial' font.height='-10'"});
    for (const char* paper : {"size=11", "size=11 vantile.print.scale=150", "size=9 vantile.print.margin.left=250"}) {
      ASSERT_TRUE(shown->modify(std::string("vantile.print.orientation=2 vantile.print.paper.") + paper));
      int numbers = 0;
      int headings = 0;
      for (const std::vector<VisibleText>& sheet : readSheets(shown->vantile())) {
        std::string texts;
        for (const VisibleText& text : sheet) {
          EXPECT_GE(text.position.x, 0) << text.text << " begins on the sheet before, " << paper;
          texts += withoutBlanks(text.text);
        }
        const auto numbersOnSheet = int(std::ranges::count(sheet, "7.0", &VisibleText::text));
        numbers += numbersOnSheet;
        if (texts.find(withoutBlanks(heading)) == std::string::npos) continue;
        headings++;
        EXPECT_GT(numbersOnSheet, 0) << "Only the heading is on the sheet, " << paper;
      }
      EXPECT_GT(headings, 0) << paper;
      EXPECT_EQ(numbers, numberCount) << paper;
    }
  }
}

TEST_F(Crosstabs, NumbersThatAreAllZeroFitIntoTheirColumn) {
  execute("delete sales");
  insert({"'Graz',1,'Q1',5", "'Graz',2,'Q1',0", "'Wien',2,'Q1',0"});
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "sold"});
  ASSERT_TRUE(fixture.modify("amount.width=20 amount.format='0.00 \"pieces of gold\"'"));
  retrieve(fixture);
  EXPECT_GT(std::stoi(fixture.describe("amount_1.width")), 60);
}

// Headings are often smaller than the cells.
TEST_F(Crosstabs, ColumnsFitTheFontsOfTheirCellsAndTotals) {
  constexpr const char* everywhere = "-24";
  constexpr const char* inSecondRow = "-9~tif(getrow() = 2, -24, -9)";
  const CrosstabLists sums{.columns = "qtr"};
  const CrosstabLists texts{.columns = "qtr", .values = "max(city for crosstab)"};
  const struct {
    CrosstabLists lists;
    std::string enlargedObjects;
    const char* fontHeight;
    const char* column;
    std::string widestWord;
  } cases[] = {
      {sums, "column(name=amount ", everywhere, "amount", "1234567.5"},
      {sums, "column(name=amount ", inSecondRow, "amount", "1234567.5"},
      {sums, "compute(name=grand_sum_amount ", everywhere, "grand_sum_amount", "1234567.5"},
      {sums, "compute(band=summary ", everywhere, "amount", "1234574.5"},
      {texts, "column(name=city_1 ", everywhere, "city_1", "Wolkersdorf"},
      {texts, "column(name=city_1 ", inSecondRow, "city_1", "Wolkersdorf"},
      {texts, "compute(band=summary ", everywhere, "city_1", "Wolkersdorf"},
      {{.columns = "qtr", .rows = "amount"}, "column(name=amount ", everywhere, "amount", "1234567.5"},
      {{.columns = "qtr", .rows = "date(sold, 12, 31)"}, "column(name=row_column ", everywhere, "row_column", "12/31/25"},
      {{.columns = "qtr", .rows = "sold"}, "compute(band=summary ", everywhere, "sold", "Total"},
  };
  execute("delete sales");
  insert({"'Graz',2025,'Q1',7", "'Wolkersdorf',2025,'Q1',1234567.5"});
  for (const auto& [lists, enlargedObjects, fontHeight, column, widestWord] : cases) {
    std::string definition = generate(vnCrosstabDefDynamic, lists);
    const std::string generatedHeight = "font.height=\"-9\"";
    for (std::size_t object = 0; (object = definition.find(enlargedObjects, object)) != definition.npos; object++)
      definition.replace(definition.find(generatedHeight, object), generatedHeight.size(),
                         "font.height=\"" + std::string(fontHeight) + "\"");
    retrieve(open(definition));

    std::string printed;
    int wordWidth = 0;
    for (const PrintedWord& word : printWords(shown->window)) {
      printed += word.text + " ";
      if (word.text == widestWord) wordWidth = std::max(wordWidth, word.rect.width());
    }
    const int columnWidth = shown->vantile().findObject(column)->width.integer() * 1000 / platform::screenDevice().logPixelsX;
    EXPECT_GT(wordWidth, 0) << enlargedObjects << fontHeight << ": " << printed;
    EXPECT_LT(wordWidth, columnWidth) << enlargedObjects << fontHeight << ": " << printed;
  }
}

TEST_F(Crosstabs, ComputedColumnsGrowUntilTheirNumbersFit) {
  const struct {
    std::string cell;
    std::string totalOfGroup;
    std::string total;
    std::string widestNumber;
  } cases[] = {
      {"amount", "0", "0", "600,000.00"},
      {"amount * 1000", "0", "0", "600,000,000.00"},
      {"crosstabsum(1) / 0.001", "0", "0", "600,000,000.00"},
      {"amount * 1000", "0", "sum(big for all)", "600,035,000.00"},
      {"percent(amount for all)", "0", "sum(amount for all) * 10", "6,000,350.00"},

      // The rows of Graz are not together until they are sorted.
      {"crosstabsum(1) * 1", "1000 ^ count(big for group 1)", "0", "1,000,000,000,000.00"},
  };
  insert({"'Graz',2024,'Q3',600000", "'Graz',2025,'Q4',600000"});
  const std::string definition = generate(vnCrosstabDefDynamic, {.columns = "sold", .rows = "city, qtr"});
  for (const auto& [cell, totalOfGroup, total, widestNumber] : cases) {
    open(definition);
    const std::string place = "x='900' y='1' width='20' height='16' font.face='Arial' font.height='-9'";
    const std::string field = " create compute(format='#,##0.00' " + place;
    ASSERT_TRUE(shown->modify("create text(band=header[2] name=big_t text='Big' height.autosize=yes " + place + ")" + field +
                              " band=detail name=big expression='" + cell + "')" + field + " band=trailer.1 expression='" + totalOfGroup +
                              "')" + field + " band=summary expression='" + total + "')"));
    retrieve(*shown);

    std::string printed;
    for (const PrintedWord& word : printWords(shown->window)) printed += word.text + " ";
    EXPECT_NE(printed.find(" " + widestNumber + " "), printed.npos) << cell << ": " << printed;
    EXPECT_EQ(printed.find('#'), printed.npos) << cell << ": " << printed;
  }
}

TEST_F(Crosstabs, ColumnsFitTheTextsOfTheirCodes) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "qtr", .rows = "sold"});
  const auto width = [&] { return fixture.vantile().findObject("sold")->width.integer(); };
  const int widthOfNumbers = width();
  ASSERT_TRUE(fixture.modify("sold.edit.codetable=yes sold.values='The year before last~t2024/Last year~t2025/'"));
  retrieve(fixture);
  EXPECT_GT(width(), widthOfNumbers);
}

TEST_F(Crosstabs, LongTextsAreBrokenIntoLines) {
  const std::string name = "city + ' Neonatal and Intensive Care Unit of the Northern General Hospital'";
  const std::string greatest = "max(" + name + " for crosstab)";
  const CrosstabLists cases[] = {
      {.columns = "qtr", .rows = name},
      {.columns = "qtr", .rows = name + ", sold"},
      {.columns = "qtr", .rows = "sold", .values = greatest},
      {.columns = "qtr", .rows = "sold, city", .values = greatest},
  };

  // Returns the printed words that do not stand within a column, where they would be cut.
  const auto cutWords = [&] {
    EXPECT_TRUE(shown->modify("vantile.print.orientation=1 vantile.print.margin.left=96 vantile.print.margin.right=0"));
    const auto onPaper = [](int pixels) { return pixels * 1000 / platform::screenDevice().logPixelsX; };
    std::string words;
    for (const PrintedWord& word : printWords(shown->window)) {
      const auto holdsWord = [&](const GridTable::Entry& entry) {
        constexpr int tolerance = 20;
        const int left = onPaper(entry.column->x.integer());
        return left - tolerance <= word.rect.left && word.rect.right <= left + onPaper(entry.column->width.integer()) + tolerance;
      };
      if (std::ranges::none_of(gridTableOf(shown->vantile())->entries(), holdsWord)) words += word.text + " ";
    }
    return words;
  };

  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    for (const CrosstabLists& lists : cases) {
      openGenerated(generator, lists);
      EXPECT_EQ(cutWords(), "") << lists.rows << lists.values;
      ASSERT_TRUE(shown->modify("vantile.crosstab.columns='sold > 2024'"));
      EXPECT_EQ(cutWords(), "") << lists.rows << lists.values;
    }
  }
}

TEST_F(Crosstabs, OnlyTotalsThatDoNotFitEndWithDots) {
  const std::string fitting = "city + ' lent to the museum of Salzburg'";
  const std::string tooLong = "city + ' Neonatal and Intensive Care Unit of the Northern General Hospital'";
  const struct {
    CrosstabLists lists;
    bool haveDots;
  } cases[] = {
      {{.columns = "qtr", .rows = fitting + ", sold"}, false},
      {{.columns = "qtr", .rows = tooLong + ", sold"}, true},
      {{.columns = "qtr", .rows = "sold", .values = "max(" + fitting + " for crosstab)"}, false},
      {{.columns = "qtr", .rows = "sold", .values = "max(" + tooLong + " for crosstab)"}, true},
  };

  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    for (const auto& [lists, haveDots] : cases) {
      openGenerated(generator, lists);
      ASSERT_TRUE(shown->modify("vantile.print.orientation=1"));
      const std::vector<PrintedWord> words = printWords(shown->window);
      const auto count = [&](std::string_view end) {
        return std::ranges::count_if(words, [&](const PrintedWord& word) { return word.text.ends_with(end); });
      };
      EXPECT_EQ(count("...") > 0, haveDots) << lists.rows << lists.values;

      // Totals begin with the name of the city, like their rows.
      EXPECT_GT(count("Wien"), 1) << lists.rows << lists.values;
    }
  }
}

TEST_F(Crosstabs, RatiosHaveNoTotals) {
  const std::string ratio = "sum(amount for crosstab) / count(amount for crosstab)";
  EXPECT_EQ(openGenerated(vnCrosstabDefDynamic, {.columns = "sold", .values = ratio}).describe("grand_sum_val.expression"), "!");
  EXPECT_EQ(cells(), "Graz,15,15.5;Linz,,7;Wien,5,;");
}

TEST_F(Crosstabs, LastTextHasATotalOnlyBelowItsColumn) {
  const std::string syntax = generate(vnCrosstabDefDynamic, {.columns = "sold", .values = "max(qtr for crosstab)"});
  EXPECT_NE(syntax.find("max(qtr for all )"), syntax.npos) << syntax;
  EXPECT_EQ(syntax.find("crosstabmax"), syntax.npos);
}

// The totals of the others would have to be computed from the rows.
TEST_F(Crosstabs, OnlyValuesThatAddUpHaveTotals) {
  const struct {
    const char* value;
    const char* total;
  } cases[] = {
      {"count(qtr for crosstab distinct)", ""},
      {"sum(amount for crosstab distinct)", ""},
      {"sum(amount for crosstab) + 100", ""},
      {"sum(amount for crosstab) ^ 2", ""},
      {"sum(amount for crosstab) > 10", ""},
      {"max(amount for crosstab) - min(amount for crosstab)", ""},
      {"max(amount for crosstab) * -1", ""},
      {"max(qtr for crosstab)", ""},
      {"min(qtr for crosstab)", ""},
      {"count(sold for crosstab)", "crosstabsum(1)"},
      {"max(amount for crosstab distinct)", "crosstabmax(1)"},
      {"sum(amount for crosstab) * -1.19", "crosstabsum(1)"},
      {"sum(amount for crosstab) - count(amount for crosstab)", "crosstabsum(1)"},
  };
  for (const auto& [value, total] : cases) {
    const std::string syntax = generate(vnCrosstabDefDynamic, {.columns = "sold", .values = value});
    EXPECT_EQ(syntax.find("crosstabm") == syntax.npos && syntax.find("crosstabsum(") == syntax.npos, std::string(total).empty()) << value;
    EXPECT_NE(syntax.find(total), syntax.npos) << value;
    EXPECT_EQ(retrieve(open(syntax)), 3) << value;
  }
}

TEST_F(Crosstabs, InvalidExpressionsOfFieldsAreIgnored) {
  for (const char* const expression : {"'Total' + mylabel()", "nosuch", ""}) {
    WindowFixture& fixture = open(generate(vnCrosstabDefDynamic, {.columns = "sold"}));
    ASSERT_TRUE(fixture.modify("create compute(band=detail name=odd expression=\"" + std::string(expression) +
                               "\" x='400' y='0' width='50' height='16')"));
    EXPECT_EQ(retrieve(fixture), 3) << expression;
    EXPECT_EQ(fixture.describe("#2.name"), "amount") << expression;
  }
}

TEST_F(Crosstabs, CodesKeepTheirDigitsInCellsAndTotals) {
  execute("create table accounts (city varchar(30), sold int, qtr varchar(30), amount decimal(18,0))");
  execute("insert accounts values ('Graz', 1, '', 123456789012345677) insert accounts values ('Graz', 2, '', 123456789012345679)");
  std::string source = sourceDefinition({.columns = "sold", .values = "max(amount for crosstab)"});
  source.replace(source.find("decimal(2)"), 10, "decimal(0)");
  source.replace(source.find("sales"), 5, "accounts");
  const auto generateFrom = [](const WindowFixture& fixture) { return syntaxOf(vnCrosstabDefDynamic(handleOf(fixture), nullptr)); };
  std::string definition = generateFrom(WindowFixture(source));
  retrieve(open(definition));
  EXPECT_EQ(values({"#2", "#3", "grand_max_amount"}), "123456789012345677,123456789012345679,123456789012345679;");

  execute("create table subaccounts (city varchar(30), sold int, qtr varchar(30), amount decimal(18,2))");
  execute("insert subaccounts values ('Graz', 1, '', 1234567890123456.01) insert subaccounts values ('Graz', 1, '', 1234567890123456.02)");
  source = sourceDefinition({.columns = "sold", .rows = "amount", .values = "count(city for crosstab)"});
  source.replace(source.find("sales"), 5, "subaccounts");
  shown.reset();
  definition = generateFrom(WindowFixture(source));
  retrieve(open(definition));
  EXPECT_EQ(values({"string(amount)"}), "1234567890123456.01;1234567890123456.02;");
}

TEST_F(Crosstabs, ChangesOfTheDesignReachEveryCopy) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  ASSERT_TRUE(fixture.modify("amount.color='0~tif(amount > 15, 255, 0)' amount.width=50 amount_t.text='in @qtr' vantile.color=90"));
  ASSERT_TRUE(
      fixture.modify("create compute(band=detail name=share expression='#2 / grand_sum_amount' x='900' y='2' width='40' height='16')"));
  for (int pass = 0; pass < 2; pass++) {
    EXPECT_EQ(fixture.describe("amount_2.color amount_2.width"), "\"0\tif(amount_2 > 15, 255, 0)\"\n50");
    EXPECT_EQ(textsOfHeader(3), "city|in Q1|in Q2| |in Q1| |Grand Total |");
    EXPECT_EQ(fixture.vantile().findHeader(2)->objects.front()->width.integer(), pass == 0 ? 102 : 186);
    EXPECT_TRUE(fixture.matchesFreshPainting());
    retrieve(fixture);
  }
  EXPECT_EQ(values({"round(share_1, 2)"}), "0.33;;1;");

  retrieve(open(fixture.describe("vantile.syntax")));
  EXPECT_EQ(shown->describe("vantile.color amount_t.text share_2.expression"), "90\nin @qtr\n#4 / grand_sum_amount");
}

TEST_F(Crosstabs, ListsOfEveryKind) {
  insert({"null,null,'Q1',2"});
  const struct {
    CrosstabLists lists;
    std::vector<std::string> expressions;
    const char* expected;
  } cases[] = {
      {{"sold", "qtr, city"},
       {"qtr", "city", "amount", "amount_1", "sum(amount_2 for group 1)"},
       "Q1,,2,,38;Q1,Graz,,10,38;Q1,Linz,,,38;Q2,Graz,,20,0;Q2,Wien,,5,0;"},
      {{"sold, qtr, city", "1"}, {"sum_amount", "sum_amount_1", "grand_sum_amount"}, "2,2,75;"},
      {{"sold > 2024", "amount > 8", "count(city for crosstab), max(city for crosstab), qtr"},
       {"#1", "#2", "#3", "#4", "#5", "grand_count_city"},
       "false,1,Wien,Q1,2,3;true,2,Graz,Q2,1,3;"},
      {{"qtr", "date(2024, 1, 2)", "round(sum(amount for crosstab) / sum(amount for all), 2), avg(amount for crosstab)"},
       {"day(#1)", "#2", "#3", "#4", "#5"},
       "2,0.67,10,0.33,12.5;"},
  };
  for (const auto& each : cases) {
    for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
      openGenerated(generator, each.lists);
      EXPECT_EQ(values(each.expressions), each.expected) << each.lists.columns;
    }
  }
  EXPECT_EQ(shown->describe("#1.coltype"), "date");
}

TEST_F(Crosstabs, RowExpressionsMayReadOtherRows) {
  const struct {
    const char* rows;
    const char* cells;
  } cases[] = {
      {"getrow()", "1,10,;2,20,;3,5,;4,,30;5,,7;6,,1;"},
      {"if(amount[-1] > 9, 'behind more than 9', 'other')", "behind more than 9,25,7;other,10,31;"},
  };
  for (const auto& [rows, expectedCells] : cases) {
    openGenerated(vnCrosstabDefDynamic, {.columns = "sold", .rows = rows});
    EXPECT_EQ(cells(), expectedCells) << rows;
  }
}

TEST_F(Crosstabs, KeysAreData) {
  execute("delete sales");
  insert({"'a\"b~n',1,'R&D @x',1", "'a\"b~n',11,'t' + char(9) + 'u',2", "'it''s @city',1,' 1',4", "'it''s @city',1,'1',8"});
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    openGenerated(generator, {"city, qtr", "sold"});
    EXPECT_EQ(cells(), "1,1,,4,8;11,,2,,;");
    EXPECT_EQ(values({"sum_amount", "sum_amount_1"}), "1,12;2,0;");
    EXPECT_EQ(textsOfHeader(2), "a\"b~n|it's @city|");
    EXPECT_EQ(textsOfHeader(3), "sold|R&&D @x|t u| | 1|1| |Grand Total |");
  }
}

TEST_F(Crosstabs, SubtotalsTellApartHeadersThatReadTheSameWhenRunTogether) {
  execute("delete sales");
  insert({"'1',11,'Q1',1", "'11',1,'Q1',2"});
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    openGenerated(generator, {"city, sold, qtr", "1"});
    EXPECT_EQ(values({"sum_amount", "sum_amount_2", "crosstabsum(1, 2, '11~t1')"}), "1,2,2;");
    EXPECT_EQ(values({"crosstabsum(1, 2, '111')", "crosstabcount(1, 2, '111')", "crosstabmax(1, 2, '111')"}), ",,;")
        << "Nobody knows which of the two is meant.";
  }

  // Null and the empty text have the same header, and one subtotal for both.
  execute("update sales set city = case sold when 1 then null else '' end, sold = 2025");
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    openGenerated(generator, {"city, qtr", "1"});
    EXPECT_EQ(shown->describe("vantile.table.crosstabdata(1) sum_amount_1.name"), " 2\n!");
    EXPECT_EQ(values({"amount", "amount_1", "sum_amount", "grand_sum_amount"}), "2,1,3,3;");
  }
}

TEST_F(Crosstabs, AppendingAddsToTheSumsUntilAReset) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  fixture.owner->on(VNN_RETRIEVESTART, [] { return VNR_RETRIEVE_APPEND; });
  retrieve(fixture);
  EXPECT_EQ(cells(), "Graz,20,40,62;Linz,,,14;Wien,,10,;");

  fixture.send(VNM_RESET);
  ASSERT_TRUE(fixture.modify("vantile.crosstab.rows='city'"));
  EXPECT_EQ(cells(), "");
  retrieve(fixture);
  EXPECT_EQ(cells(), salesByQuarter);
}

TEST_F(Crosstabs, AnExpressionOutlastsTheAbsenceOfItsColumn) {
  constexpr Color red = 0x0000FF;
  constexpr Color yellow = 0x00FFFF;
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  ASSERT_TRUE(fixture.modify("vantile.detail.color='65535~tif(amount_2 > 0, 255, 0)'"));
  const auto firstRowColor = [&] {
    retrieve(fixture);
    return pixelAt(fixture.window, {rightOf("city") - 2, 75});
  };

  execute("delete sales where sold = 2025");
  EXPECT_EQ(firstRowColor(), yellow);
  insert({"'Graz',2025,'Q1',30"});
  EXPECT_EQ(firstRowColor(), red);
}

TEST_F(Crosstabs, NoGridLineRunsThroughAHeadingOrBetweenAGroupAndItsTotal) {
  const CrosstabLists lists{.columns = "sold", .rows = "city, qtr", .values = "sum(amount for crosstab), count(amount for crosstab)"};
  const std::string definition = generate(vnCrosstabDef, lists);
  WindowFixture& fixture = open(definition);
  const Window secondary(vnCreateWindow(0, "", platform::WS_POPUP | platform::WS_VISIBLE, 0, 300, 900, 200, 0, 0, 0,
                                        vnCompile(definition.c_str(), nullptr, nullptr, 0)));
  ASSERT_EQ(vnShareData(fixture.window.id(), secondary.id()), VN_OK);
  retrieve(fixture);

  // Header bands are 21 pixels apart and rows 20. Graz has two rows.
  constexpr int yearY = 24;
  constexpr int captionY = 46;
  constexpr int belowGrazY = 103;
  for (const Window window : {fixture.window, secondary}) {
    const auto hasLine = [&](int x, int y) { return pixelAt(window, {x, y}) == platform::getSysColor(platform::COLOR_BTNFACE); };
    EXPECT_FALSE(hasLine(rightOf("amount"), yearY));
    EXPECT_TRUE(hasLine(rightOf("amount"), captionY));
    EXPECT_TRUE(hasLine(rightOf("amount_1"), yearY));
    EXPECT_FALSE(hasLine(rightOf("city") - 2, belowGrazY));
    EXPECT_TRUE(hasLine(rightOf("qtr") - 2, belowGrazY));
  }
}

// The year stands over the amounts, their number and the computed share.
TEST_F(Crosstabs, NoGridLineRunsThroughAHeadingOverAComputedColumn) {
  WindowFixture& fixture =
      openGenerated(vnCrosstabDefDynamic, {.columns = "sold", .values = "sum(amount for crosstab), count(qtr for crosstab)"});
  ASSERT_TRUE(fixture.modify("create compute(band=detail name=share expression='amount / qtr' x='900' y='2' width='40' height='16')"));
  retrieve(fixture);

  const auto hasLine = [&](int x, int y) { return pixelAt(fixture.window, {x, y}) == platform::getSysColor(platform::COLOR_BTNFACE); };
  constexpr int yearY = 24;
  constexpr int belowYear = 41;
  constexpr int captionY = 46;
  EXPECT_FALSE(hasLine(rightOf("qtr"), yearY));
  EXPECT_TRUE(hasLine(rightOf("qtr"), captionY));
  EXPECT_TRUE(hasLine(rightOf("share"), yearY));
  EXPECT_TRUE(hasLine(rightOf("share") - 10, belowYear));
}

TEST_F(Crosstabs, AHeadingFollowsTheColumnsThatTheUserDrags) {
  constexpr int captionY = 55;
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  const VnObject& year = *fixture.vantile().findHeader(2)->objects.front();
  fixture.person.drag(fixture.window, {rightOf("amount_1"), captionY}, {rightOf("amount_1") + 30, captionY});
  EXPECT_EQ(year.x.integer() + year.width.integer(), rightOf("amount_1"));

  fixture.person.drag(fixture.window, {rightOf("amount_1") - 20, captionY}, {rightOf("amount_2") - 9, captionY});
  EXPECT_EQ(year.x.integer() + year.width.integer(), rightOf("amount"));
}

TEST_F(Crosstabs, EachColumnStandsUnderItsHeaderWhereverItIsDragged) {
  constexpr int captionY = 55;
  insert({"'Graz',2025,'Q2',3"});
  const std::string definition = generate(vnCrosstabDefDynamic);
  const struct {
    const char* dragged;
    const char* inFrontOf;
    const char* headings;
  } drags[] = {
      {"amount", "amount_3", "city, amount_1:2024, sum_amount, amount_2:2025, amount:2024, amount_3:2025"},
      {"amount_3", "amount_1", "city, amount_3:2025, amount_1:2024, sum_amount, amount_2:2025, amount:2024"},
      {"amount_1", "city", "amount_1:2024, city, amount_3:2025, sum_amount, amount_2:2025, amount:2024"},
      {"amount", "city", "amount_1:2024, amount:2024, city, amount_3:2025, sum_amount, amount_2:2025"},
      {"sum_amount", "city", "amount_1:2024, amount:2024, sum_amount, city, amount_3:2025, amount_2:2025"},
  };
  retrieve(open(definition));
  const std::string design = shown->describe("vantile.syntax");
  const auto object = [&](const char* name) -> const VnObject& { return *shown->vantile().findObject(name); };

  // Returns the names of the columns from left to right, each with the headings above it.
  const auto headings = [&] {
    std::string text;
    for (const GridTable::Entry& entry : gridTableOf(shown->vantile())->entries()) {
      if (entry.column->name.starts_with("sum_amount_1")) break;
      text += (text.empty() ? "" : ", ") + entry.column->name;
      for (const auto& heading : shown->vantile().findHeader(2)->objects) {
        const int left = heading->x.integer();
        if (left <= entry.column->x.integer() && entry.column->x.integer() < left + heading->width.integer())
          text += ":" + cast<VnText>(heading.get())->text->source;
      }
    }
    return text;
  };
  for (const auto& [dragged, inFrontOf, expected] : drags) {
    shown->person.drag(shown->window, {object(dragged).x.integer() + 20, captionY}, {object(inFrontOf).x.integer() + 9, captionY});
    EXPECT_EQ(headings(), expected) << dragged;
    EXPECT_TRUE(shown->matchesFreshPainting()) << dragged;
  }

  // Neighbours share one heading again, which follows the design.
  ASSERT_TRUE(shown->modify("vantile.color=90"));
  EXPECT_EQ(shown->vantile().findHeader(2)->objects.size(), 2u);
  ASSERT_TRUE(shown->modify("vantile.color=16777215"));
  EXPECT_EQ(shown->describe("vantile.syntax"), design);
}

TEST_F(Crosstabs, AnOuterHeadingGoesOnBehindTheSubtotalsOfInnerHeadings) {
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    WindowFixture& fixture = openGenerated(generator, {.columns = "city, sold, amount", .rows = "qtr"});
    const VnObject& graz = *fixture.vantile().findHeader(2)->objects.front();
    EXPECT_EQ(graz.x.integer() + graz.width.integer(), rightOf("amount_3")) << "the columns are 10 and 20 of 2024, and 1 and 30 of 2025";
  }
}

TEST_F(Crosstabs, OnlyACompositePassesArgumentsToANestedOne) {
  writeDefinition("since", generate(vnCrosstabDefDynamic,
                                    {.source = "retrieve='select * from sales where sold >= :first' arguments=(('first', number))"}));
  const auto openParent = [&](const std::string& style, const std::string& source) {
    shown.reset();
    shown = std::make_unique<WindowFixture>(
        reportHead(style) + "detail(height=200 height.autosize=yes) table(column=(type=long name=id dbname='id') " + source +
            ") report(band=detail dataobject='since' height.autosize=yes" + placeOf(0, 0, 6000, 200) + nestArguments({"2025"}) + ")",
        Size{900, 200}, 0, hostWithTestFolder());
  };

  openParent("processing=0", "retrieve='select id from numbers where id < 3'");
  EXPECT_EQ(messageOf([&] { retrieve(*shown); }),
            "Crosstab nested report since has retrieval arguments and can be used only in composites.");

  openParent("processing=5", "unbound='yes'");
  retrieve(*shown);
  std::string printed;
  for (const PrintedWord& word : printWords(shown->window)) printed += word.text + " ";
  EXPECT_NE(printed.find("38.0"), printed.npos) << printed;
  EXPECT_EQ(printed.find("2024"), printed.npos) << printed;
}

TEST_F(Crosstabs, ArgumentsAndProceduresSupplyTheRows) {
  execute("create procedure since @year int as select city, sold, qtr, amount from sales where sold >= @year");
  const double year = 2025;
  const void* const value = &year;
  const VnArgument argument{VNT_NUMBER, VN_SINGLE_VALUE, &value};
  const VnRetrieveArgs arguments{1, &argument};
  for (const std::string source : {"retrieve='select * from sales where sold >= :first'", "procedure='1 execute since;1 @year = :first'"}) {
    shown.reset();
    WindowFixture& fixture = open(generate(vnCrosstabDefDynamic, {.source = source + " arguments=(('first', number))"}));
    vnSetTrans(fixture.window.id(), database.connection());
    EXPECT_TRUE(fixture.modify("vantile.crosstab.columns='sold - first'")) << source;
    EXPECT_EQ(retrieve(fixture, &arguments), 2);
    EXPECT_EQ(cells() + textsOfHeader(2), "Graz,31;Linz,7;city|0|Grand Total |");
  }
}

TEST_F(Crosstabs, TheLimitCountsTheColumnsThatAreMade) {
  const CrosstabLists lists{.columns = "sold", .source = "retrieve=\"select 'a', id, 'b', 1.0 from numbers where id > 0\""};
  execute("delete numbers where id > 299");
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, lists);
  EXPECT_EQ(values({"grand_sum_amount"}), "299;");
  execute("insert numbers (id, amount) values (1000, 0)");
  EXPECT_EQ(messageOf([&] { retrieve(fixture); }), "Warning: Crosstab can only hold up to 300 columns.");
  EXPECT_EQ(fixture.describe("vantile.column.count"), "300");

  ASSERT_TRUE(fixture.modify("vantile.crosstab.dynamic=no vantile.table.select=\"select 'a', 299 - id, 'b', 1.0 from numbers\""));
  retrieve(open(fixture.describe("vantile.syntax")));
  EXPECT_EQ(values({"amount", "amount_297", "amount_298"}), "1,1,;");
}

TEST_F(Crosstabs, StoredColumnsThatDoNotFitGiveNoRows) {
  WindowFixture& fixture = openGenerated(vnCrosstabDef);
  const std::string file = platform::scratchFile("crosstab.hvr");
  const auto save = [&] { return fixture.send(VNM_SAVEAS, VNSAVE_REPORT, platform::param(file.c_str())); };
  const platform::Param saved = save();
  ASSERT_TRUE(fixture.modify("vantile.table.crosstabdata(1)='2024 3~t2025 1'"));
  EXPECT_EQ(messageOf([&] { EXPECT_EQ(retrieve(fixture), VNE_FAILED); }), "Please refresh your crosstab definition.");
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 0);

  // The crosstab would fail again, so nobody could load the report.
  EXPECT_GT(saved, 0);
  EXPECT_LT(save(), 0);
}

// The 11th of January for sales of 2024 and the 1st of November for those of 2025. Each reads like the other one where the day comes first.
constexpr const char* januaryAndNovember = "relativedate(date(2026, 1, 11), 294 * (sold - 2024))";

TEST_F(Crosstabs, StoredHeadersAreValuesUnderOtherSettings) {
  const std::string decimals = "retrieve='select city, sold, qtr, cast(amount / 8 as decimal(9, 3)) amount from sales'";
  CrosstabLists cases[] = {
      {.columns = "amount / 8"},
      {.columns = "amount", .source = decimals},
      {.columns = "relativedate(date(2000, 3, 5), sold)"},
      {.columns = "sold / 16, datetime(date(2024, 3, amount), time('00:00'))"},
      {.columns = "amount", .source = "retrieve='select city, sold, qtr, cast(amount + 1.25 as decimal(9, 3)) amount from sales'"},
      {.columns = januaryAndNovember},
      {.columns = "datetime(" + std::string(januaryAndNovember) + ", time('00:00')), qtr"},
  };
  for (CrosstabLists& lists : cases) {
    lists.values = "count(amount for crosstab)";
    for (const vm::CountrySettings& origin : vm::countrySettings) {
      std::string expected;
      std::string definition;
      {
        const vm::ScopedCountry settings(origin);
        openGenerated(vnCrosstabDef, lists);
        expected = cells();
        definition = shown->describe("vantile.syntax");
      }
      EXPECT_NE(expected.find("1"), expected.npos);
      for (const vm::CountrySettings& country : vm::countrySettings) {
        const vm::ScopedCountry settings(country);
        EXPECT_EQ(retrieve(open(definition)), 3);
        EXPECT_EQ(cells(), expected) << lists.columns << ", made in " << origin.country << ", used in " << country.country;
      }
    }
  }
}

TEST_F(Crosstabs, HeadersInFunctionsMayBeWrittenAsInADefinition) {
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    openGenerated(vnCrosstabDefDynamic, {.columns = "amount / 8", .values = "count(amount for crosstab)"});
    EXPECT_EQ(values({"crosstabsum(1, 1, '1.25')", "crosstabsum(1, 1, '9')"}), "1,0;0,0;0,0;") << country.country;
    openGenerated(vnCrosstabDefDynamic, {.columns = "relativedate(date(2000, 3, 5), sold), qtr", .values = "count(amount for crosstab)"});
    EXPECT_EQ(values({"crosstabsum(1, 2, '2005-09-19')", "crosstabsum(1, 1, 'Q1')"}), "2,3;0,1;1,0;") << country.country;
  }
}

TEST_F(Crosstabs, FunctionsFindTheDayThatADateMeansToTheUser) {
  constexpr const char* neutralText = "2026-01-11";
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
      openGenerated(generator, {.columns = "datetime(" + std::string(januaryAndNovember) + ", time('00:00'))"});
      const std::string usersText = shown->describe("evaluate('string(date(2026, 1, 11))', 1)");
      for (const std::string& text : {std::string(neutralText), usersText, usersText + " 00:00:00"})
        EXPECT_EQ(values({"crosstabsum(1, 1, '" + text + "')"}), "30;0;5;") << text << ", " << country.country;
    }

    // Older definitions have the dates of the user who made them.
    std::string older = generate(vnCrosstabDef, {.columns = januaryAndNovember});
    ASSERT_NE(older.find(neutralText), older.npos);
    for (const auto& [day, month] : {std::pair(11, 1), std::pair(1, 11)}) {
      const std::string date = std::to_string(month) + ", " + std::to_string(day);
      const std::string neutral = shown->describe("evaluate('string(date(2026, " + date + "), \"yyyy-mm-dd\")', 1)");
      const std::string ofUser = shown->describe("evaluate('string(date(2026, " + date + "))', 1)");
      older.replace(older.find(neutral), neutral.size(), ofUser);
    }
    retrieve(open(older));
    EXPECT_EQ(cells() + values({"crosstabsum(1, 1, '2026-01-11')"}), "Graz,30,31;Linz,,7;Wien,5,;30;0;5;") << country.country;
  }
}

TEST_F(Crosstabs, HeadingsOfFixedColumnsShowValuesAsTheirReaderWritesThem) {
  const std::string day = januaryAndNovember;
  const std::string moment = "datetime(" + day + ", time('14:30'))";
  const struct {
    std::string columns;
    std::vector<std::string> headings;
  } cases[] = {
      {day, {"string(date(2026, 1, 11))", "string(date(2026, 11, 1))"}},
      {day + ", " + moment, {"string(date(2026, 11, 1)) + ' sum of amount'", "string(datetime('2026-11-01 14:30'))"}},
      {"amount / -8", {"string(-0.125)", "string(-3.75)"}},
      {"amount * 123456789012.125, if(sold = 2024, time('10:30'), time('11:30'))",
       {"string(1234567890121.25) + ' sum of amount'", "string(time('10:30'))", "string(time('11:30'))"}},
  };
  constexpr vm::CountrySettings denmark = {"Denmark", 1252, "sDecimal=,\nsThousand=.\nsTime=.\nsDate=-\nsShortDate=dd-mm-yyyy\niDate=1\n"};
  const vm::CountrySettings countries[] = {vm::countrySettings[0], vm::countrySettings[1], vm::countrySettings[4], denmark};
  for (const auto& [columns, headings] : cases) {
    for (const vm::CountrySettings& origin : countries) {
      std::vector<std::string> definitions;
      {
        const vm::ScopedCountry settings(origin);
        for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
          openGenerated(generator, {.columns = columns, .font = "font.face='Arial' font.height='-16'"});
          if (generator == vnCrosstabDefDynamic) {
            ASSERT_TRUE(shown->modify("amount_t.text='@col net'"));
            retrieve(*shown);
          }
          ASSERT_TRUE(shown->modify("vantile.crosstab.dynamic=no"));
          definitions.push_back(shown->describe("vantile.syntax"));
        }
      }
      for (const vm::CountrySettings& country : countries) {
        const vm::ScopedCountry settings(country);
        for (const std::string& definition : definitions) {
          retrieve(open(definition));
          std::string printed;
          for (const PrintedWord& word : printWords(shown->window)) printed += word.text + " ";
          for (const std::string& heading : headings) {
            const std::string expected = shown->describe("evaluate(" + quoteForStatement(heading) + ", 1)");
            EXPECT_NE(printed.find(expected + " "), printed.npos)
                << expected << " is not in " << printed << "made in " << origin.country << ", used in " << country.country;
          }
        }
      }
    }
  }
}

TEST_F(Crosstabs, AFilterByTheColumnOfADayKeepsItsDayUnderOtherSettings) {
  for (const vm::CountrySettings& origin : vm::countrySettings) {
    std::string definition;
    {
      const vm::ScopedCountry settings(origin);
      openGenerated(vnCrosstabDefDynamic, {.columns = januaryAndNovember});
      ASSERT_TRUE(shown->modify("vantile.table.filter='amount_1 > 1'"));
      definition = shown->describe("vantile.syntax");
    }
    for (const vm::CountrySettings& country : vm::countrySettings) {
      const vm::ScopedCountry settings(country);
      retrieve(open(definition));
      EXPECT_EQ(shown->describe("vantile.table.filter") + " " + values({"city"}), "amount_1 > 1 Graz;Linz;")
          << "made in " << origin.country << ", used in " << country.country;
    }
  }
}

TEST_F(Crosstabs, ANullHeaderIsFoundBesideADateInTheNeutralForm) {
  insert({"'Graz',null,'Q1',100"});
  openGenerated(vnCrosstabDefDynamic, {.columns = "date(2026, 1, 20), sold, qtr"});
  EXPECT_EQ(values({"crosstabsum(1, 2, '2026-01-20~t')", "crosstabsum(1, 2, '2026-01-20~t2024')"}), "100,30;0,0;0,5;");
}

TEST_F(Crosstabs, HeadersThatAreRunTogetherMayBeWrittenAsInADefinition) {
  const CrosstabLists lists{.columns = "sold / 16, relativedate(date(2000, 3, 5), sold), qtr", .values = "count(amount for crosstab)"};
  for (const vm::CountrySettings& origin : vm::countrySettings) {
    for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
      std::string definition;
      {
        const vm::ScopedCountry settings(origin);
        openGenerated(generator, lists);
        definition = shown->describe("vantile.syntax");
      }
      for (const vm::CountrySettings& country : vm::countrySettings) {
        const vm::ScopedCountry settings(country);
        retrieve(open(definition));
        EXPECT_EQ(values({"crosstabsum(1, 3, '126.5')", "crosstabsum(1, 2, '126.5~t2005-09-19')", "crosstabsum(1, 2, '126.52005-09-19')"}),
                  "2,2,2;0,0,0;1,1,1;")
            << "made in " << origin.country << ", used in " << country.country;
      }
    }
  }
}

TEST_F(Crosstabs, TextsKeepTheirFormatAsHeadings) {
  insert({"'R&D',2024,'Q1',1", "null,2024,'Q1',1"});
  const struct {
    std::string format;
    const char* text;
    const char* textOfNull;
  } cases[] = {{"City:@;'(none)'", "City:R&amp;D", "(none)"}, {"[general];'no@city'", "R&amp;D", "no@city"}};
  for (const auto& [format, text, textOfNull] : cases) {
    WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "sold"});
    ASSERT_TRUE(fixture.modify("city.format=" + quoteForStatement(format)));
    const auto expectTexts = [&] {
      const std::vector<PrintedWord> words = printWords(fixture.window);
      std::string printed;
      for (const PrintedWord& word : words) printed += word.text + " ";
      EXPECT_EQ(std::ranges::count(words, text, &PrintedWord::text), 1) << printed;
      EXPECT_EQ(std::ranges::count(words, textOfNull, &PrintedWord::text), 1) << printed;
    };
    expectTexts();
    ASSERT_TRUE(fixture.modify("vantile.crosstab.rows='sold' vantile.crosstab.columns='city'"));
    expectTexts();
    ASSERT_TRUE(fixture.modify("vantile.crosstab.rows='city' vantile.crosstab.columns='sold'"));
    EXPECT_EQ(fixture.describe("city.format"), format);
  }
}

TEST_F(Crosstabs, HeadingsShowValuesAsCellsDoToEveryReader) {
  insert({"'Graz',2024,'Q3',12.5", "'Graz',2025,'Q3',1234.5", "null,null,'Q3',null", "'Graz',2024,'Q3',9"});
  const struct {
    std::string values;
    std::string codes;
    std::string format;
    std::vector<std::string> texts;
  } cases[] = {
      {"amount", "Reduced\t12.5/Full\t1234.50/Child\t7/Free\tnull!", "", {"'Reduced'", "'Full'", "'Child'", "'Free'"}},
      {"amount", "Full\t1234.5", "0.00;;;'free'", {"string(12.5, '0.00')", "'Full'", "'free'"}},
      {"amount / 8", "", "#,##0.000", {"string(1.125, '0.000')", "string(154.313, '0.000')"}},
      {januaryAndNovember, "Premiere\t2026-01-11/Last\t2026-11-01/Open\tnull!", "", {"'Premiere'", "'Last'", "'Open'"}},
      {"datetime(" + std::string(januaryAndNovember) + ", time('14:30'))",
       "Premiere\t2026-01-11 14:30/Open\tnull!",
       "",
       {"'Premiere'", "string(datetime('2026-11-01 14:30'))", "'Open'"}},
      {"if(sold = 2024, time('10:30'), time('11:30'))", "Morning\t10:30/Noon\t11:30:00", "", {"'Morning'", "'Noon'"}},
      {"city", "Styria\tGraz/Danube\tLinz/Nowhere\tnull!", "", {"'Styria'", "'Danube'", "'Nowhere'"}},
  };
  const vm::CountrySettings& unitedStates = vm::countrySettings[0];
  const vm::CountrySettings& germany = vm::countrySettings[1];
  for (const auto& [values, codes, format, texts] : cases) {
    const auto look = [&, &codes = codes, &format = format](const std::string& column) {
      return column + ".edit.codetable=yes " + column + ".values=" + quoteForStatement(codes) + " " + column +
             ".format=" + quoteForStatement(format);
    };
    const auto expectTexts = [&, &texts = texts](const std::string& where) {
      std::string printed;
      for (const PrintedWord& word : printWords(shown->window)) printed += " " + word.text;
      printed += " ";
      for (const std::string& text : texts) {
        const std::string expected = shown->describe("evaluate(" + quoteForStatement(text) + ", 1)");
        EXPECT_NE(printed.find(" " + expected + " "), printed.npos) << expected << " is missing " << where << ":" << printed;
      }
    };
    for (const auto& [origin, other] : {std::pair(unitedStates, germany), std::pair(germany, unitedStates)}) {
      std::vector<std::string> fixed;
      {
        const vm::ScopedCountry settings(origin);
        openGenerated(vnCrosstabDefDynamic, {.columns = "qtr", .rows = values, .values = "count(qtr for crosstab)"});
        ASSERT_TRUE(shown->modify(look(shown->describe("#1.name"))));
        ASSERT_TRUE(shown->modify("vantile.crosstab.rows='qtr' vantile.crosstab.columns=" + quoteForStatement(values)));
        expectTexts("in " + std::string(origin.country));

        ASSERT_TRUE(shown->modify("vantile.crosstab.dynamic=no"));
        fixed.push_back(shown->describe("vantile.syntax"));
        if (values == "amount" || values == "city") {
          shown.reset();
          fixed.push_back(
              generate(vnCrosstabDef, {.columns = values, .rows = "qtr", .values = "count(qtr for crosstab)", .changes = look(values)}));
        }
      }
      const vm::ScopedCountry settings(other);
      for (const std::string& definition : fixed) {
        retrieve(open(definition));
        expectTexts("in " + std::string(other.country) + ", made in " + origin.country);
      }
    }
  }
}

TEST_F(Crosstabs, HeadingsTellTheStatesOfACheckBoxApart) {
  const std::string box = "city.checkbox.text='Styria' city.checkbox.on='Graz' city.checkbox.off='Wien'";
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    openGenerated(generator, {.columns = "city", .rows = "qtr", .changes = box});
    EXPECT_EQ(textsOfHeader(2), "qtr|Graz|Linz|Wien|Grand Total |");
  }

  openGenerated(vnCrosstabDefDynamic);
  ASSERT_TRUE(shown->modify(box));
  ASSERT_TRUE(shown->modify("vantile.crosstab.columns='qtr'"));
  EXPECT_EQ(values({"lookupdisplay(city)"}), "Graz;Linz;Wien;") << "Subtotals begin with this text.";
}

TEST_F(Crosstabs, GroupsKeepTheirSettings) {
  const std::string generated = "group(level=1 ";
  const std::string settings = "header.color=\"90\" sort=\"city D\" newpage=yes resetpagecount=yes";
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    std::string definition = generate(generator, {.rows = "qtr, city"});
    const std::size_t group = definition.find(generated);
    ASSERT_NE(group, definition.npos) << definition;
    retrieve(open(definition.insert(group + generated.size(), settings + " ")));

    const auto settingsOfGroups = [&] {
      std::string text;
      for (const auto& each : shown->vantile().groups)
        text += std::to_string(each->header.color.integer()) + " " + each->sort.list.source + " " + std::to_string(each->newPage) + " " +
                std::to_string(each->resetPageCount) + ";";
      return text;
    };
    EXPECT_EQ(settingsOfGroups(), "90 city D 1 1;");
    ASSERT_TRUE(shown->modify("vantile.crosstab.values='max(amount for crosstab)'"));
    EXPECT_EQ(settingsOfGroups(), "90 city D 1 1;");
    EXPECT_EQ(shown->describe("vantile.crosstab.values"), "max(amount for crosstab)");

    // A group by another expression is a new one.
    ASSERT_TRUE(shown->modify("vantile.crosstab.rows='sold, city' vantile.crosstab.columns='qtr'"));
    EXPECT_EQ(settingsOfGroups(), "0  0 0;");
  }
}

TEST_F(Crosstabs, RedefiningRunsNoStatement) {
  WindowFixture& fixture = openGenerated(vnCrosstabDef);
  const std::string before = fixture.describe("vantile.syntax");
  for (const char* wrong : {"vantile.crosstab.rows=''", "vantile.crosstab.rows='sold' vantile.crosstab.values='nothing'",
                            "vantile.crosstab.sourcenames='a, b, c, d'"}) {
    EXPECT_FALSE(fixture.modify(wrong)) << wrong;
    EXPECT_EQ(fixture.describe("vantile.syntax") + cells(), before + salesByQuarter);
  }

  fixture.owner->takeLog();
  ASSERT_TRUE(fixture.modify("amount.format='0.000' vantile.crosstab.rows='sold, qtr' vantile.crosstab.columns='city'"));
  const std::string log = fixture.owner->takeLog();
  std::size_t position = 0;
  for (const char* text : {"Reading data.", "Calculating crosstab columns.", "Calculating crosstab rows.", "Populating", "Building"})
    position = log.find(text, position);
  EXPECT_NE(position, log.npos) << log;
  EXPECT_EQ(log.find("SQLPREVIEW"), log.npos);
  EXPECT_EQ(cells(), "2024,Q1,10,,;2024,Q2,20,,5;2025,Q1,31,7,;");
  EXPECT_EQ(fixture.describe("amount_2.format vantile.crosstab.staticmode vantile.crosstab.rows"), "0.000\nno\nsold, qtr");
  EXPECT_TRUE(fixture.matchesFreshPainting());

  ASSERT_TRUE(fixture.modify("vantile.crosstab.values='avg(amount for crosstab), count(amount for crosstab)'"));
  EXPECT_EQ(fixture.describe("amount.format amount_1.format"), "0.000\n[general]");
}

TEST_F(Crosstabs, WhatStandsAroundTheRowsOutlastsARedefinition) {
  for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
    const std::string place = " x='10' y='0' width='500' height='80')";
    std::string definition = generate(generator);
    definition += " button(band=footer name=sorting text='Sort' action='8'" + place +
                  " compute(band=footer name=rows expression='rowcount()'" + place +
                  " compute(band=footer name=gone expression='sum(amount)'" + place + " text(band=foreground name=firm text='Vineyard'" +
                  place + " text(band=background name=mark text='Draft'" + place;
    WindowFixture& fixture = open(definition);
    ASSERT_TRUE(
        fixture.modify("vantile.footer.height=90 vantile.summary.color=7 vantile.detail.color='8~tif(mod(getrow(), 2) = 0, 9, 8)'"));
    retrieve(fixture);
    for (const char* columns : {"city", "qtr", "city"}) {
      const char* const rows = std::string(columns) == "city" ? "qtr" : "city";
      ASSERT_TRUE(fixture.modify("vantile.crosstab.values='count(sold for crosstab)' vantile.crosstab.rows='" + std::string(rows) +
                                 "' vantile.crosstab.columns='" + columns + "'"));
      EXPECT_EQ(fixture.describe("sorting.text rows.expression firm.band mark.text vantile.footer.height"),
                "Sort\nrowcount()\nforeground\nDraft\n90");
      EXPECT_EQ(fixture.describe("gone.expression"), "!");
      EXPECT_EQ(fixture.describe("vantile.summary.color vantile.detail.color"), "7\n\"8\tif(mod(getrow(), 2) = 0, 9, 8)\"");
      EXPECT_TRUE(fixture.matchesFreshPainting());
    }
  }
}

TEST_F(Crosstabs, ASortOrderOutlastsNewListsThatLeaveItsColumns) {
  const std::string sum = "sum(amount for crosstab)";
  const struct {
    std::string sort;
    std::string change;
    const char* cities;
  } cases[] = {
      {"grand_sum_amount A", "values='" + sum + ", count(qtr for crosstab)'", "Wien;Linz;Graz;"},
      {"grand_sum_amount A", "columns='sold'", "Wien;Linz;Graz;"},
      {"city D", "columns='sold'", "Wien;Linz;Graz;"},
      {"grand_sum_amount A", "values='max(amount for crosstab)'", "Graz;Linz;Wien;"},
      {"amount A", "columns='sold'", "Graz;Linz;Wien;"},  // Now this is the whole year, and no longer its first quarter.
      {"#2 A", "columns='sold'", "Graz;Linz;Wien;"},
      {"sum_amount A", "columns='qtr, sold'", "Graz;Linz;Wien;"},
      {"grand_sum_amount A", "rows='city, sold' vantile.crosstab.columns='qtr'", "Graz;Graz;Linz;Wien;"},
  };
  const std::string definition = generate(vnCrosstabDefDynamic);
  for (const auto& [sort, change, cities] : cases) {
    retrieve(open(definition));
    ASSERT_TRUE(shown->modify("vantile.table.sort='" + sort + "'"));
    ASSERT_TRUE(shown->modify("vantile.crosstab." + change));
    EXPECT_EQ(values({"city"}), cities) << sort << " " << change;
    retrieve(*shown);
    EXPECT_EQ(values({"city"}), cities) << sort << " " << change;
  }
}

// The first column stands for sales without a quarter, and the headings of a crosstab without rows are just as empty.
TEST_F(Crosstabs, AFilterOutlastsNewListsThatLeaveItsColumns) {
  const std::string sum = "sum(amount for crosstab)";
  const std::string lastYear = "max(sold for crosstab)";
  const struct {
    std::string filter;
    std::string change;
    const char* remaining;
  } cases[] = {
      {"amount > 5", "values='" + lastYear + "'", ""},
      {"amount > 5", "values='" + lastYear + ", " + sum + "'", ""},
      {"amount > 5", "columns='sold'", ""},
      {"amount > 5", "rows='amount'", ""},
      {"#3 > 5", "rows='city, sold, amount'", ""},
      {"grand_sum_amount > 5", "values='" + lastYear + "'", ""},
      {"grand_sum_amount > 5", "values='" + lastYear + ", " + sum + "'", "grand_sum_amount > 5"},
      {"grand_sum_amount > 5", "columns='sold'", "grand_sum_amount > 5"},
      {"city > 'G'", "rows='sold, city'", "city > 'G'"},
      {"#1 > 'G'", "rows='sold, city'", "#2 > 'G'"},
      {"city > 'G'", "rows='sold'", ""},
  };
  insert({"'Graz',2024,null,10", "'Linz',2024,null,1"});
  const std::string definition = generate(vnCrosstabDefDynamic, {.columns = "qtr"});
  for (const auto& [filter, change, remaining] : cases) {
    retrieve(open(definition));
    ASSERT_TRUE(shown->modify("vantile.table.filter=\"" + filter + "\""));
    if (std::string(remaining).empty()) shown->person.answer(platform::IDOK);
    ASSERT_TRUE(shown->modify("vantile.crosstab." + change));
    const std::string none = "?";
    EXPECT_EQ(shown->describe("vantile.table.filter"), std::string(remaining).empty() ? none : remaining) << filter << " " << change;
    EXPECT_EQ(shown->person.modals.size(), std::string(remaining).empty() ? 1u : 0u) << "The user is told so.";
  }
}

TEST_F(Crosstabs, CellsKeepTheirExpressionsInARedefinitionAndTotalsHaveNone) {
  const struct {
    std::string change;
    const char* visible;
  } cases[] = {
      {"rows='qtr, city'", "if(#3 < 6 and len(#2) > 0, 0, 1)"},
      {"values='max(sold for crosstab), sum(amount for crosstab)'", "if(#4 < 6 and len(#2) > 0, 0, 1)"},
      {"rows='city'", "if(#3 < 6 and len(#1) > 0, 0, 1)"},
  };
  openGenerated(vnCrosstabDefDynamic, {.columns = "sold", .rows = "city, qtr"});
  ASSERT_TRUE(
      shown->modify("amount.format=\"0~tif(amount < 6, '<6', '0')\" amount.color='8~tif(amount < 6, 255, 0)' "
                    "amount.visible='1~tif(#3 < 6 and len(#1) > 0, 0, 1)'"));
  const std::string format = shown->describe("amount.format amount.color");
  for (const auto& [change, visible] : cases) {
    ASSERT_TRUE(shown->modify("vantile.crosstab." + change));
    EXPECT_EQ(shown->describe("amount.format amount.color"), format) << change;
    EXPECT_EQ(shown->describe("amount.visible"), "\"1\t" + std::string(visible) + "\"") << change;

    int totalCount = 0;
    forEachObject(shown->vantile(), [&](const VnObject& object) {
      const auto* const total = cast<VnCompute>(&object);
      if (!total) return;
      totalCount++;
      const bool hasExpression = (total->format && total->format->expression) || (total->color && total->color->expression) ||
                                 (total->visible && total->visible->expression);
      EXPECT_FALSE(hasExpression) << change << " " << total->expression->source;
    });
    EXPECT_GT(totalCount, 0);
  }
}

// Returns the looks of all objects except the columns whose names begin with `column`.
std::string looksBeside(const VnInstance& vantile, const std::string& column) {
  constexpr const char* properties[] = {"format",      "color",     "background.color", "font.height",
                                        "font.weight", "alignment", "visible",          "border"};
  std::string looks;
  forEachObject(vantile, [&](const VnObject& object) {
    if (object.type == VnObjectType::column && object.name.starts_with(column)) return;
    looks += object.name + ":";
    for (const char* const property : properties) {
      const PropertyEntry* const entry = propertiesOf(object.type).find(property);
      looks += " " + (entry ? formatProperty(vantile, *entry, object).value_or("") : std::string());
    }
    looks += "\n";
  });
  return looks;
}

// The constant before an expression may be a filler that no cell has ever displayed.
TEST_F(Crosstabs, PropertiesWithExpressionsGiveNothingToTotalsAndNewColumns) {
  const char* const conditions[] = {
      "format=\"'none'~tif(1 = 1, '0.0', '')\"",
      "color='255~tif(1 = 1, 7, 0)'",
      "background.color='255~tif(1 = 1, 7, 0)'",
      "font.height='-40~tif(1 = 1, -9, 0)'",
      "font.weight='900~tif(1 = 1, 400, 0)'",
      "alignment='2~tif(1 = 1, 1, 0)'",
      "visible='0~tif(1 = 1, 1, 0)'",
      "border='2~tif(1 = 1, 0, 0)'",
  };
  for (const std::string column : {"city", "amount"}) {
    for (const std::string change : {"rows='qtr, city'", "columns='qtr'", "values='sum(amount for crosstab), count(city for crosstab)'"}) {
      const auto looksAfter = [&](const std::string& modification) {
        openGenerated(vnCrosstabDefDynamic, {.columns = "sold", .rows = "city, qtr"});
        EXPECT_TRUE(shown->modify(modification)) << modification;
        EXPECT_TRUE(shown->modify("vantile.crosstab." + change)) << change;
        return looksBeside(shown->vantile(), column);
      };
      const std::string expected = looksAfter(column + ".tag='plain'");
      for (const std::string condition : conditions)
        EXPECT_EQ(looksAfter(column + "." + condition), expected) << column << "." << condition << " " << change;
    }
  }
}

TEST_F(Crosstabs, TotalsOfNewValuesAreAsBoldAsTheOthers) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  const std::string weight = fixture.describe("grand_sum_amount.font.weight");
  ASSERT_TRUE(fixture.modify("vantile.crosstab.values='count(qtr for crosstab), sum(amount for crosstab)'"));
  EXPECT_EQ(fixture.describe("grand_sum_amount.font.weight"), weight);
  EXPECT_EQ(fixture.describe("grand_count_qtr.font.weight count_qtr.font.weight"), weight + "\n" + weight);
}

TEST_F(Crosstabs, HeadingsKeepTheirAlignmentInARedefinition) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  ASSERT_TRUE(fixture.modify("city_t.alignment=2 amount_t.alignment=1"));
  ASSERT_TRUE(fixture.modify("vantile.crosstab.columns='qtr'"));
  EXPECT_EQ(fixture.describe("city_t.alignment amount_t.alignment"), "2\n1");
  ASSERT_TRUE(fixture.modify("vantile.crosstab.values='count(amount for crosstab)'"));
  EXPECT_EQ(fixture.describe("amount_t.alignment grand_count_amount_t.alignment"), "1\n1");

  // New values have their headings beside them, too.
  ASSERT_TRUE(fixture.modify("vantile.crosstab.values='count(amount for crosstab), max(qtr for crosstab), sum(sold for crosstab)'"));
  EXPECT_EQ(fixture.describe("amount_t.alignment qtr_t.alignment sold_t.alignment"), "1\n0\n1");
  ASSERT_TRUE(fixture.modify("city_t.alignment=0 vantile.crosstab.values='count(qtr for crosstab)'"));
  ASSERT_TRUE(fixture.modify("vantile.crosstab.values='max(qtr for crosstab)'"));
  EXPECT_EQ(fixture.describe("qtr_t.alignment"), "0");
}

TEST_F(Crosstabs, ACallerRedefinesThroughTheExports) {
  VnVantile* const crosstab = handleOf(openGenerated(vnCrosstabDefDynamic));
  EXPECT_EQ(vnCrosstabBuildModel(crosstab, "city", "", "amount", nullptr, nullptr), nullptr);
  VnCrosstabChange* const change = vnCrosstabBuildModel(crosstab, "city", "sold", "sum(amount for crosstab)", nullptr, nullptr);
  const std::string syntaxes[] = {syntaxOf(vnCrosstabModifyStatic(crosstab, nullptr, change, nullptr)),
                                  syntaxOf(vnCrosstabModifyDynamic(crosstab, nullptr, change, nullptr))};
  EXPECT_EQ(cells(), salesByQuarter);

  for (const std::string& syntax : syntaxes) {
    open(syntax);
    VnVantile* const rows = vnCompile(sourceDefinition({}).c_str(), nullptr, nullptr, 0);
    const VnWindow window = vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 9, 9, 0, 0, 0, rows);
    vnSetTrans(window, database.connection());
    vnRetrieve(window, 0, nullptr);
    EXPECT_EQ(vnCrosstabCalcData(handleOf(*shown), rows), VN_OK);
    EXPECT_EQ(cells() + shown->describe("amount_1.format"), "2024,30,,5;2025,31,7,;0.0");
  }
}

TEST_F(Crosstabs, FixedColumnsFitTheRowsThatTheyAreMadeFrom) {
  execute("delete sales");
  insert({"'Graz',2025,'Q1',1234567.5"});
  const double year = 2024;
  const void* const value = &year;
  const VnArgument argument{VNT_NUMBER, VN_SINGLE_VALUE, &value};
  const VnRetrieveArgs arguments{1, &argument};
  open(generate(vnCrosstabDefDynamic, {.source = "retrieve='select * from sales where sold > :n' arguments=(('n', number))"}));
  ASSERT_TRUE(shown->modify("amount.width=20"));
  retrieve(*shown, &arguments);

  VnVantile* const crosstab = handleOf(*shown);
  VnCrosstabChange* const change = vnCrosstabBuildModel(crosstab, "sold - n", "city", "sum(amount for crosstab)", nullptr, nullptr);
  retrieve(open(syntaxOf(vnCrosstabModifyStatic(crosstab, nullptr, change, nullptr))), &arguments);
  EXPECT_EQ(shown->describe("vantile.crosstab.dynamic"), "no");

  // These are the cell and its totals.
  EXPECT_EQ(std::ranges::count(printWords(shown->window), "1234567.5", &PrintedWord::text), 4);
}

TEST_F(Crosstabs, APersonRedefinesByDragging) {
  using namespace platform;
  WindowFixture& fixture = openGenerated(vnCrosstabDef);
  Person& person = fixture.person;
  person.onNextModal([&](Dialog dialog) {
    const DragList columns = dialog.getDlgItem(111);
    const DragList rows = dialog.getDlgItem(112);
    const DragList valueList = dialog.getDlgItem(113);
    const DragList sources = dialog.getDlgItem(114);
    const auto drag = [&](DragList from, int row, DragList to, int before) {
      person.drag(from, {30, row * 20 - 9}, from.screenToClient(to.clientToScreen({30, before * 20 - 17})));
    };

    drag(sources, 2, valueList, 1);
    drag(sources, 3, valueList, 3);
    EXPECT_EQ(valueList.text(1) + valueList.text(3), "sum(sold for crosstab)count(qtr for crosstab)");
    drag(rows, 1, sources, 1);
    EXPECT_FALSE(dialog.getDlgItem(IDOK).isWindowEnabled());
    drag(valueList, 1, rows, 1);
    drag(columns, 2, columns, 1);
    drag(columns, 2, sources, 1);
    person.onNextModal([&](Dialog) { person.type("lower(qtr)\r"); });
    person.doubleClick(columns, {30, 11});
    rows.setFocus();
    person.press(VK_RETURN);
  });
  EXPECT_EQ(vnCrosstabDLG(fixture.window.id()), 1);
  EXPECT_EQ(cells() + textsOfHeader(2), "2024,10,1,25,2;2025,38,3,,;q1|q2|");

  person.answer(IDCANCEL);
  EXPECT_EQ(vnCrosstabDLG(fixture.window.id()), 0);

  std::string renamed = fixture.describe("vantile.syntax");
  renamed.replace(renamed.rfind("city, sold"), 10, "city, gone");
  vnSetTrans(open(renamed).window.id(), database.connection());
  EXPECT_TRUE(messageOf([&] { vnCrosstabDLG(shown->window.id()); }).starts_with("Cannot recreate the base environment."));
}

TEST_F(Crosstabs, OnlyADialogWithAChangeOrForAMisfitMakesANewDesign) {
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  ASSERT_TRUE(fixture.modify("create compute(band=detail name=share expression='amount / 2' x='900' y='2' width='40' height='16')"));
  const std::string design = fixture.describe("vantile.syntax");
  fixture.person.answer(platform::IDOK);
  EXPECT_EQ(vnCrosstabDLG(fixture.window.id()), 1);
  EXPECT_EQ(fixture.describe("vantile.syntax"), design);

  // The table has no column for the second value.
  std::string misfit = design;
  misfit.replace(misfit.rfind("sum(amount for crosstab)"), 0, "max(qtr for crosstab), ");
  open(misfit);
  EXPECT_EQ(messageOf([&] { retrieve(*shown); }), "Please refresh your crosstab definition.");
  shown->person.answer(platform::IDOK);
  EXPECT_EQ(vnCrosstabDLG(shown->window.id()), 1);
  EXPECT_EQ(cells(), "Graz,Q1,10,Q2,20,Q1,31;Linz,,,,,Q1,7;Wien,,,Q2,5,,;");
}

TEST_F(Crosstabs, APersonFixesTheColumns) {
  constexpr int rebuildColumnsId = 118;
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic, {.columns = "sold"});
  ASSERT_TRUE(fixture.modify("create compute(band=detail name=half expression='amount / 2' x='900' y='2' width='40' height='16')"));
  retrieve(fixture);
  const auto runDialog = [&](bool wasChecked, bool isChecked) {
    fixture.person.onNextModal([&](platform::Dialog dialog) {
      EXPECT_EQ(dialog.isDlgButtonChecked(rebuildColumnsId) != 0, wasChecked);
      if (isChecked != wasChecked) fixture.person.click(dialog.getDlgItem(rebuildColumnsId), {5, 5});
      fixture.person.press(platform::VK_RETURN);
    });
    EXPECT_EQ(vnCrosstabDLG(fixture.window.id()), 1);
    return fixture.describe("vantile.crosstab.dynamic");
  };
  EXPECT_EQ(runDialog(true, false), "no");
  EXPECT_EQ(runDialog(false, false), "no");
  const std::string saved = fixture.describe("vantile.syntax");
  EXPECT_EQ(runDialog(false, true), "yes");

  // There is no column for 2023.
  insert({"'Graz',2023,'Q1',9"});
  retrieve(open(saved));
  EXPECT_EQ(values({"#1", "#2", "#3", "half_1"}), "Graz,30,31,15.5;Linz,,7,3.5;Wien,5,,;");
}

TEST_F(Crosstabs, TheOwnerMayDoAnythingAtAProgressText) {
  const std::string definition = generate(vnCrosstabDefDynamic);
  for (int step = 1; step <= 4; step++) {
    for (const bool closes : {true, false}) {
      WindowFixture& fixture = open(definition);
      int count = 0;
      fixture.owner->on(VNN_STATUSTEXT, [&] {
        if (++count == step) closes ? void(fixture.window.destroyWindow()) : void(fixture.modify("vantile.crosstab.columns='sold'"));
        return 0;
      });
      EXPECT_EQ(retrieve(fixture), closes ? VNE_FAILED : 3);
      if (!closes) {
        EXPECT_EQ(cells(), "Graz,30,31;Linz,,7;Wien,5,;");
      }
    }
  }
}

TEST_F(Crosstabs, EveryCellAndTotalEqualsThatOfTheDatabase) {
  const std::string definition = generate(vnCrosstabDefDynamic, {.values = "sum(amount for crosstab), count(amount for crosstab)"});
  platform::RandomSource random(7);
  const auto pick = [&](const char* quote, int count) {
    return random.oneIn(8) ? "null" : quote + std::to_string(random.between(1, count)) + quote;
  };
  std::vector<std::string> rows;
  for (int row = 0; row < 300; row++) rows.push_back(pick("'", 12) + "," + pick("", 3) + "," + pick("'", 11) + "," + pick("", 99));
  execute("delete sales");
  insert(rows);
  retrieve(open(definition));

  const auto query = [&](const std::string& sql) {
    std::vector<std::string> lines;
    vmQuery(
        database.connection(), sql.c_str(), [](void* all, const char* line) { static_cast<decltype(lines)*>(all)->push_back(line); },
        &lines);
    std::string text;
    for (std::size_t line = 1; line < lines.size(); line++) text += lines[line] + ";";
    return text;
  };
  execute("create table cities (c varchar(30)) create table periods (s int, q varchar(30))");
  execute("insert cities select isnull(city, '') from sales group by city");
  execute("insert periods select isnull(sold, 0), isnull(qtr, '') from sales group by sold, qtr");
  const auto expected = [&](const std::string& keys, const std::string& condition) {
    const std::string where = " from sales where isnull(city, '') = c" + condition + ")";
    return query("select (select convert(int, isnull(sum(amount), 0)) * 1000 + count(amount)" + where + " as total from " + keys);
  };
  const auto actual = [&](const std::string& sum, const std::string& count) {
    return values({"if(isnull(" + sum + "), 0, " + sum + ") * 1000 + if(isnull(" + count + "), 0, " + count + ")"});
  };

  std::string cellsByKey;
  for (int column = 2; column < std::stoi(shown->describe("vantile.column.count")); column += 2)
    cellsByKey += actual("#" + std::to_string(column), "#" + std::to_string(column + 1));
  EXPECT_EQ(cellsByKey, expected("cities, periods order by s, q, c", " and isnull(sold, 0) = s and isnull(qtr, '') = q"));
  EXPECT_EQ(actual("sum_amount", "count_amount"), expected("cities order by c", " and sold is null"));
  EXPECT_EQ(actual("sum_amount_2", "count_amount_2"), expected("cities order by c", " and sold = 2"));
  EXPECT_EQ(actual("grand_sum_amount", "grand_count_amount"), expected("cities order by c", ""));
}

TEST_F(Crosstabs, DamagedDefinitionsAreRefusedOrGiveAMessage) {
  const CrosstabLists lists{"sold, qtr", "city, qtr", "sum(amount for crosstab), max(city for crosstab)"};
  const std::string definitions[] = {generate(vnCrosstabDef, lists), generate(vnCrosstabDefDynamic, lists)};
  const std::string targets[] = {"2024",  "\t", "amount",    "qtr",    "type=number", "id=3",
                                 ", 2, ", "@",  "header[2]", "detail", "city, ",      "group("};
  const std::string replacements[] = {"",          "\t",   " 9",    "-1",   "city",      "sold, city",
                                      "type=date", "id=1", ", 7, ", "@col", "header[9]", "footer"};
  const std::string statements[] = {"destroy amount",
                                    "amount.band=footer",
                                    "amount.id=1",
                                    "amount.name=z",
                                    "vantile.crosstab.dynamic=yes",
                                    "vantile.crosstab.dynamic=no",
                                    "vantile.crosstab.rows='sold'",
                                    "amount.visible=0",
                                    "destroy column amount_1",
                                    "vantile.detail.color='0~tamount_2'",
                                    "vantile.table.filter='#6 > 1'",
                                    "vantile.print.preview=yes"};
  platform::forEachSeed(30, [&](platform::RandomSource& random) {
    std::string text = random.pick(definitions);
    for (auto edits = random.below(3); edits > 0; edits--) {
      const std::string target = random.pick(targets);
      if (const std::size_t found = text.find(target, random.below(text.size() / 2)); found != text.npos)
        text.replace(found, target.size(), random.pick(replacements));
    }
    if (!compileSyntax(text).vantile) return;

    WindowFixture& fixture = open(text);
    fixture.vantile().noUserPrompt = true;
    for (const char* select : {"sales", "sales where sold = 2025", "sales"}) {
      fixture.modify(std::string("vantile.table.select='select city, sold, qtr, amount from ") + select + "'");
      const long count = retrieve(fixture);
      EXPECT_EQ(fixture.send(VNM_ROWCOUNT), std::max(count, 0L));
      fixture.modify(random.pick(statements));
      EXPECT_TRUE(fixture.matchesFreshPainting());
      EXPECT_TRUE(compileSyntax(fixture.describe("vantile.syntax")).vantile);
    }
  });
}

// The rows of a crosstab are computed, whichever Vantile displays them.
TEST_F(Crosstabs, RowsCanOnlyChangePlaces) {
  const WindowFixture& crosstab = openGenerated(vnCrosstabDefDynamic);
  const std::string before = cells();
  const VnWindow window = crosstab.window.id();
  const VnWindow copy =
      vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 99, 99, 0, 0, 0, vnCompile(syntaxOf(window).c_str(), nullptr, nullptr, 0));
  const auto move = [](VnWindow from, VnWindow to, int mode) { return vnRowsMove(from, 1, 1, VNB_PRIMARY, to, 0, VNB_PRIMARY, mode); };
  EXPECT_EQ(move(window, window, VN_ROWS_COPY), VNE_BADARGUMENT);
  EXPECT_EQ(move(window, copy, VN_ROWS_MOVE), VNE_BADARGUMENT);
  EXPECT_EQ(cells(), before);
  EXPECT_EQ(move(window, window, VN_ROWS_MOVE), VN_DONE);
}

}  // namespace
}  // namespace vn
