// Crosstabs as an application sees them: generated, retrieved, modified, redefined, saved and nested.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "hostapi/quoting.h"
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
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/printing/sheets.h"
#include "vantile/render/testing/visibletexts.h"
#include "vantile/syntax/ignoredvalues.h"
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
           lists.source + ") crosstab(band=foreground columns=" + vm::quoteForStatement(lists.columns) +
           " rows=" + vm::quoteForStatement(lists.rows) + " values=" + vm::quoteForStatement(lists.values) +
           ") text(band=header text='x' x='" + unitsX(2) + look + " column(id=1 name=city x='" + unitsX(2) + look +
           " column(id=4 name=amount format='0.0' alignment='1' x='" + unitsX(80) + look;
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
        text += shown->describe("evaluate(" + vm::quoteForStatement(expression) + ", " + std::to_string(row) + ")") + ",";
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

// These tests are about places and texts. They are not repeated over the network.
struct CrosstabLayout : Crosstabs {};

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

TEST_F(Crosstabs, RatiosHaveNoTotals) {
  const std::string ratio = "sum(amount for crosstab) / count(amount for crosstab)";
  EXPECT_EQ(openGenerated(vnCrosstabDefDynamic, {.columns = "sold", .values = ratio}).describe("grand_sum_val.expression"), "!");
  EXPECT_EQ(cells(), "Graz,15,15.5;Linz,,7;Wien,5,;");
}

// The totals of the others would have to be computed from the rows.
TEST_F(Crosstabs, OnlyValuesThatAddUpHaveTotals) {
  const struct {
    const char* value;
    const char* total;
  } cases[] = {
      {"sum(amount for crosstab) + 100", ""},
      {"sum(amount for crosstab) ^ 2", ""},
      {"sum(amount for crosstab) > 10", ""},
      {"max(amount for crosstab) - min(amount for crosstab)", ""},
      {"max(amount for crosstab) * -1", ""},
      {"sum(amount for crosstab) / count(amount for crosstab)", ""},
      {"sum(amount for crosstab) * -1.19", ""},
      {"max(qtr for crosstab)", "crosstabmax(1)"},
      {"count(sold for crosstab)", "crosstabsum(1)"},
      {"max(amount for crosstab distinct)", "crosstabmax(1)"},
      {"sum(round(amount, 1) for crosstab)", "crosstabsum(1)"},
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
  EXPECT_EQ(values({"#2", "#3", "grand_max_amount"}), "123456789012345677,123456789012345679,1.23456789012346E+17;");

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
  EXPECT_EQ(fixture.describe("obj_2.text"), "2025") << "a heading without a name";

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

TEST_F(Crosstabs, AHeadingFollowsTheColumnsThatTheUserDrags) {
  constexpr int captionY = 55;
  WindowFixture& fixture = openGenerated(vnCrosstabDefDynamic);
  const VnObject& year = *fixture.vantile().findHeader(2)->objects.front();
  fixture.person.drag(fixture.window, {rightOf("amount_1"), captionY}, {rightOf("amount_1") + 30, captionY});
  EXPECT_EQ(year.x.integer() + year.width.integer(), rightOf("amount_1"));

  fixture.person.drag(fixture.window, {rightOf("amount_1") - 20, captionY}, {rightOf("amount_2") - 9, captionY});
  EXPECT_EQ(year.x.integer() + year.width.integer(), rightOf("amount"));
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
  execute("create procedure second @year int as begin select 0 exec since @year end");
  const double year = 2025;
  const void* const value = &year;
  const VnArgument argument{VNT_NUMBER, VN_SINGLE_VALUE, &value};
  const VnRetrieveArgs arguments{1, &argument};
  for (const std::string source : {"retrieve='select * from sales where sold >= :first'", "procedure='1 execute since;1 @year = :first'",
                                   "procedure='2 second :first'", "procedure='exec 2 second :first'"}) {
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
      {.columns = "datetime(relativedate(date(2000, 3, 5), sold), time('00:00')), qtr"},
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

TEST_F(Crosstabs, DaysAreWrittenWithoutTheirMidnightAndFindTheirColumns) {
  const std::string fifthOfJanuary = "datetime(date(sold, 1, 5), time('00:00'))";
  const struct {
    const char* settings;
    const char* day;
  } cases[] = {{"", "01/05/2024"}, {"sShortDate=dd-mm-yyyy\nsDate=-\nsTime=.\niDate=1\n", "05-01-2024"}};
  for (const auto& [settings, day] : cases) {
    const vm::ScopedCountry country({"", 1252, settings});
    for (const CrosstabGenerator generator : {vnCrosstabDef, vnCrosstabDefDynamic}) {
      openGenerated(generator, {.columns = fifthOfJanuary});
      EXPECT_NE(textsOfHeader(2).find("|" + std::string(day) + "|"), std::string::npos) << textsOfHeader(2);
      EXPECT_EQ(values({"crosstabsum(1, 1, '" + std::string(day) + "')"}), "30;0;5;") << day;
    }
  }

  // A definition that was saved with the time finds its columns, too.
  std::string older = generate(vnCrosstabDef, {.columns = fifthOfJanuary});
  for (const std::string day : {"01/05/2024", "01/05/2025"}) {
    const std::size_t place = older.find(day, older.find("crosstabdata"));
    ASSERT_NE(place, older.npos);
    older.replace(place, day.size(), day.substr(6) + "-01-05 00:00:00");
  }
  retrieve(open(older));
  EXPECT_EQ(cells(), "Graz,30,31;Linz,,7;Wien,5,;");
}

TEST_F(Crosstabs, FixedColumnsShowTheirOwnDayWhateverComesFirst) {
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    openGenerated(vnCrosstabDef, {.columns = januaryAndNovember});
    EXPECT_EQ(cells(), "Graz,30,31;Linz,,7;Wien,5,;") << country.country;

    // Later sales, of the 1st of November, have no column, although each day reads like a column where the other number comes first.
    std::string definition = generate(vnCrosstabDef, {.columns = "date(sold, 1, 11)"});
    const std::string columns = "columns=\"date(sold, 1, 11)\"";
    ASSERT_NE(definition.find(columns), definition.npos) << definition;
    retrieve(open(definition.replace(definition.find(columns), columns.size(), "columns=\"date(sold, 11, 1)\"")));
    EXPECT_EQ(cells(), "Graz,,;Linz,,;Wien,,;") << country.country;
  }

  // Dots show that the day comes first, also to a reader for whom it does not.
  std::string fromGermany;
  {
    const vm::ScopedCountry settings({"", 1252, "sShortDate=dd.mm.yyyy\niDate=1\n"});
    fromGermany = generate(vnCrosstabDef, {.columns = januaryAndNovember});
  }
  retrieve(open(fromGermany));
  EXPECT_EQ(cells(), "Graz,30,31;Linz,,7;Wien,5,;");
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
    ASSERT_TRUE(fixture.modify("vantile.footer.height=90"));
    retrieve(fixture);
    for (const char* columns : {"city", "qtr", "city"}) {
      const char* const rows = std::string(columns) == "city" ? "qtr" : "city";
      ASSERT_TRUE(fixture.modify("vantile.crosstab.values='count(sold for crosstab)' vantile.crosstab.rows='" + std::string(rows) +
                                 "' vantile.crosstab.columns='" + columns + "'"));
      EXPECT_EQ(fixture.describe("sorting.text rows.expression firm.band mark.text vantile.footer.height"),
                "Sort\nrowcount()\nforeground\nDraft\n90");
      EXPECT_EQ(fixture.describe("gone.expression"), "!");
      EXPECT_TRUE(fixture.matchesFreshPainting());
    }
  }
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
