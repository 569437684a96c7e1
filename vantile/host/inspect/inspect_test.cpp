#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvne80info.h"
#include "platform/controls/controls.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/templates.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/file.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

std::string shown(const char* text) { return text ? text : "-"; }
std::string shown(int number) { return std::to_string(number); }

std::string shown(const VnInfoList& list) {
  std::string text;
  for (int i = 0; i < list.count; ++i) text += (i > 0 ? ";" : "") + shown(list.texts[i]);
  return "[" + text + "]";
}

std::string shown(const VnInfoSort& sort) {
  std::string text;
  for (int i = 0; i < sort.count; ++i) text += (i > 0 ? ";" : "") + shown(sort.keys[i].text) + " " + sort.keys[i].direction;
  return "[" + text + "]";
}

// Joins members of a record with "|"; a null text appears as "-".
template <class... T>
std::string joined(const T&... members) {
  return (("|" + shown(members)) + ...).substr(1);
}

// A definition with an open context.
struct Inspected {
  explicit Inspected(const std::string& statements) {
    char error[VN_ERROR_SIZE] = "";
    vantile = vnCompile(("release 8; " + statements).c_str(), error, nullptr, 0);
    if (!vantile) throw std::invalid_argument(error);
    vnInfoBegin(vantile, &context);
  }

  ~Inspected() {
    vnInfoEnd(&context);
    vnFree(vantile);
  }

  VnInstance& instance() const { return *reinterpret_cast<VnInstance*>(vantile); }

  // Returns the record of the first object that the walk finds and the function accepts.
  template <class Info>
  Info record(int (*function)(VnInfoContext*, const void*, Info*), int expectedType) {
    Info info{};
    VnInfoRegion region;
    for (int found = vnInfoRegionFirst(&context, &region); found; found = vnInfoRegionNext(&context, &region)) {
      for (const void* object = vnInfoGetFirstObject(&context); object; object = vnInfoGetNextObject(&context)) {
        if (!function(&context, object, &info)) continue;
        EXPECT_EQ(vnInfoGetObjectType(&context, object), expectedType);
        return info;
      }
    }
    ADD_FAILURE() << "no object of type " << expectedType;
    return info;
  }

  VnVantile* vantile = nullptr;
  VnInfoContext context{};
};

const std::string twoColumns = R"(table(column=(type=long name=a dbname="t.a") column=(type=char(5) name=s dbname="t.s")) )";
const std::string placed = R"( band=detail x="1" y="2" width="3" height="4" )";

TEST(Inspection, WalksRegionsInDisplayOrderAndSkipsGeneratedObjects) {
  Inspected tool(twoColumns + R"vn(header(height=1 color="255") header[3](height=2) detail(height=3 height.autosize=yes pointer="Cross!")
    summary(height=4) footer(height=5)
    group(level=1 header.height=6 trailer.height=7 by=("a", "left(s, 1)") newpage=yes trailer.color="9")
    group(level=2 header.height=8 trailer.height=9 by=("s") sort="a D, len(s) A" resetpagecount=yes)
    line(name=l1 band=detail x1="0" y1="0" x2="0" y2="0") line(name=copy band=detail x1="0" y1="0" x2="0" y2="0")
    line(name=l2 band=detail x1="0" y1="0" x2="0" y2="0") line(name=t band=trailer.1 x1="0" y1="0" x2="0" y2="0")
    line(name=f band=foreground x1="0" y1="0" x2="0" y2="0") line(name=b band=background x1="0" y1="0" x2="0" y2="0"))vn");
  tool.instance().findObject("copy")->generated = true;
  EXPECT_FALSE(vnInfoGetFirstObject(&tool.context));

  std::vector<std::string> regions;
  VnInfoRegion r;
  VnInfoLine line;
  for (int found = vnInfoRegionFirst(&tool.context, &r); found; found = vnInfoRegionNext(&tool.context, &r)) {
    regions.push_back(joined(r.kind, r.number, r.height, r.heightAutosize, r.color, r.pointer, r.by, r.sort, r.newPage, r.resetPageCount));
    while (vnInfoLine(&tool.context, vnInfoGetNextObject(&tool.context), &line)) regions.back() += " " + shown(line.name);
  }
  const std::vector<std::string> expected = {
      "7|0|0|0|-|-|[]|[]|0|0 b",
      "1|0|1|0|255|-|[]|[]|0|0",
      "1|2|2|0|-|-|[]|[]|0|0",
      "5|1|6|0|-|-|[a;left(s, 1)]|[]|1|0",
      "5|2|8|0|-|-|[s]|[a d;len(s) a]|0|1",
      "2|0|3|1|-|Cross!|[]|[]|0|0 l1 l2",
      "6|1|9|0|-|-|[]|[]|0|0",
      "6|2|7|0|9|-|[]|[]|0|0 t",
      "3|0|4|0|-|-|[]|[]|0|0",
      "4|0|5|0|-|-|[]|[]|0|0",
      "8|0|0|0|-|-|[]|[]|0|0 f",
  };
  EXPECT_EQ(regions, expected);
  EXPECT_EQ(vnInfoGetObjectType(&tool.context, vnInfoGetFirstObject(&tool.context)), -1);
}

TEST(Inspection, TextsAreUnevaluatedCopiesThatOutliveTheirObject) {
  Inspected tool(twoColumns + "text(name=t text=\"say ~\"hi~\"\tupper(s)\"" + placed + R"( tag="" visible="0" slideup=directlyabove
    height.autosize=yes moveable=1 font.face="Arial" font.orientation="900" background.mode="2" html.linkargs="k=a" alignment="1"))");
  const VnInfoText t = tool.record(vnInfoText, VNIO_TEXT);
  tool.instance().removeObject(*tool.instance().findObject("t"));

  EXPECT_EQ(joined(t.name, t.text, t.x, t.y, t.width, t.height, t.tag, t.visible, t.border), "t|say \"hi\"\tupper(s)|1|2|3|4||0|-");
  EXPECT_EQ(joined(t.font.face, t.font.orientation, t.font.height, t.background.mode, t.html.linkArgs, t.alignment), "Arial|900|-|2|k=a|1");
  const VnInfoSwitches& s = t.switches;
  EXPECT_EQ(joined(s.moveable, s.resizeable, s.heightAutosize, s.slideUpAllAbove, s.slideUpDirectlyAbove), "1|0|1|0|1");
  EXPECT_FALSE(vnInfoGetNextObject(&tool.context));
}

TEST(Inspection, EachTypeOfObjectHasItsRecord) {
  std::string definition = R"vn(vantile(processing=4 crosstab.dynamic=yes)
    table(column=(type=long name=a dbname="t.a") column=(type=char(5) name=s dbname="t.s") column=(type=blob name=b dbname="t.b"))
    line(band=detail x1="1" y1="2" x2="3" y2="4" pen.style="5" pen.width="6")
    crosstab(band=foreground columns="s" rows="a" values="sum(a for crosstab)" sourcenames="p, q, r" crosstabonly=yes))vn";
  for (const char* start : {
           R"(bitmap(filename="a.bmp" invert="1" html.link="l")",
           R"(tableblob(id=3 table="t" keyclause="a = :a" template="f" clientname="s")",
           R"(button(text="Go" action="2" htextalign="1" defaultpicture=yes)",
           R"vn(compute(expression="today()" format="yy" crosstab.repeat=yes)vn",
           R"vn(graph(category="s" values="a, s" range=1 sizetodisplay=1 series.sort="2" values.roundto="5"
             category.labeldispattr.font.face="Small" pie.dispattr.format="0%")vn",
           R"(groupbox(text="Box" righttoleft=1)",
           R"(ole(target="a, s" clientname="c" binaryindex=2 activation=1)",
           R"(ellipse(brush.hatch="6")",
           R"(rectangle(pen.color="7")",
           R"(roundrectangle(ellipsewidth="8" ellipseheight="9")",
           R"(report(dataobject="child" nest_arguments=(("a"),("s + 'x'")) trail_footer=yes)",
       })
    definition += start + placed + ")";
  Inspected tool(definition);

  const auto line = tool.record(vnInfoLine, VNIO_LINE);
  EXPECT_EQ(joined(line.x1, line.y1, line.x2, line.y2, line.pen.style, line.pen.width), "1|2|3|4|5|6");
  const auto crosstab = tool.record(vnInfoCrosstab, VNIO_CROSSTAB);
  EXPECT_EQ(joined(crosstab.columns, crosstab.rows, crosstab.sourceNames, crosstab.crosstabOnly, crosstab.dynamic), "s|a|[p;q;r]|1|1");
  const auto bitmap = tool.record(vnInfoBitmap, VNIO_BITMAP);
  EXPECT_EQ(joined(bitmap.fileName, bitmap.invert, bitmap.html.link), "a.bmp|1|l");
  const auto blob = tool.record(vnInfoBlob, VNIO_BLOB);
  EXPECT_EQ(joined(blob.table, blob.keyClause, blob.templateFile, blob.clientName, blob.dbName), "t|a = :a|f|s|t.b");
  const auto button = tool.record(vnInfoButton, VNIO_BUTTON);
  EXPECT_EQ(joined(button.text, button.action, button.hTextAlign, button.defaultPicture, button.suppressEventProcessing), "Go|2|1|1|0");
  const auto field = tool.record(vnInfoCompute, VNIO_COMPUTE);
  EXPECT_EQ(joined(field.expression, field.format, field.resultType, field.crosstabRepeat), "today()|yy|3|1");
  const auto graph = tool.record(vnInfoGraph, VNIO_GRAPH);
  EXPECT_EQ(joined(graph.values, graph.seriesType, graph.categoryType, graph.valuesType, graph.range, graph.switches.sizeToDisplay,
                   graph.seriesSort, graph.valuesAxis.roundTo, graph.categoryAxis.labelDispAttr.font.face, graph.pieDispAttr.format),
            "a, s|0|1|2|1|1|2|5|Small|0%");
  const auto box = tool.record(vnInfoGroupBox, VNIO_GROUPBOX);
  EXPECT_EQ(joined(box.text, box.switches.rightToLeft), "Box|1");
  const auto ole = tool.record(vnInfoOle, VNIO_OLE);
  EXPECT_EQ(joined(ole.target, ole.groupBy, ole.clientName, ole.binaryIndex, ole.activation), "a, s|-|c|2|1");
  EXPECT_STREQ(tool.record(vnInfoOval, VNIO_OVAL).brush.hatch, "6");
  EXPECT_STREQ(tool.record(vnInfoRect, VNIO_RECT).pen.color, "7");
  const auto rounded = tool.record(vnInfoRoundRect, VNIO_ROUNDRECT);
  EXPECT_EQ(joined(rounded.ellipseWidth, rounded.ellipseHeight), "8|9");
  const auto report = tool.record(vnInfoReport, VNIO_REPORT);
  EXPECT_EQ(joined(report.dataObject, report.nestArguments, report.trailFooter, report.newPage), "child|[a;s + 'x']|1|0");
}

TEST(Inspection, AColumnObjectShowsOnlyItsOwnEditStyle) {
  const struct {
    std::string keywords;
    std::uint32_t word;
    std::string members;
  } cases[] = {
      {R"(tabsequence=5 edit.format="@" edit.limit=4 edit.case=lower edit.imemode=2)", 0x60000001, "5|@|4|2|-|0"},
      {"ddlb.sorted=yes ddlb.limit=3 ddlb.imemode=2", 0x80000002, "20|-|3|0|-|0"},
      {R"(checkbox.text="" checkbox.on="y" checkbox.off="n" checkbox.other="")", 0x50000004, "20|-|0|0|-|0"},
      {"radiobuttons.lefttext=yes radiobuttons.scale=no", 0x80000008, "20|-|0|0|-|0"},
      {"ddvn.name=list ddvn.datacolumn=k ddvn.displaycolumn=v ddvn.lines=7 ddvn.limit=2", 0x00300010, "20|-|2|0|list|7"},
      {R"(editmask.mask="!!" editmask.required=yes)", 0x80000020, "20|!!|0|0|-|0"},
  };
  for (const auto& [keywords, word, members] : cases) {
    Inspected tool(twoColumns + "column(id=2" + placed + keywords + ")");
    const VnInfoColumn c = tool.record(vnInfoColumn, VNIO_COLUMN);
    EXPECT_EQ(c.editStyle, word) << keywords;
    EXPECT_EQ(joined(c.tabSequence, c.editFormat, c.limit, c.imeMode, c.ddvnName, c.ddvnLines), members) << keywords;
  }
}

TEST(Inspection, DescribesTheTableAndWalksItsColumnsUpToTheFirstBlob) {
  Inspected tool(R"vn(table(column=(type=char(5) name=s dbname="t.s" key=yes update=yes initial="x" validation="len(gettext()) > 0")
      column=(type=decimal(2) name=d dbname="t.d" updatewhereclause=no) column=(type=date name=due dbname="t.due")
      column=(type=blob name=b dbname="t.b")
      retrieve="select * from t where s in (:names)" arguments=(("names", stringlist), ("day", date)) update="t" updatewhere=1
      sort="d D" filter="d > 1" retrieve.asneeded=yes
      delete.method.type=sp delete.method="remove" delete.method.arguments=(("@s", column=("s", orig, inout)), ("@n", expression=("1 + 1"))))
    data("a~"b", 12.5, 2024-02-05, null, null, null))vn");

  std::vector<std::string> columns;
  VnInfoColumnEntry c;
  for (int found = vnInfoGetFirstColumn(&tool.context, &c); found; found = vnInfoGetNextColumn(&tool.context, &c))
    columns.push_back(joined(c.number, c.name, c.dbName, c.type, c.length, c.scale, c.key, c.updateWhereClause, c.initial, c.validation));
  const std::vector<std::string> expected = {"1|s|t.s|1|5|0|1|1|x|len(gettext()) > 0", "2|d|t.d|10|16|2|0|0|-|-",
                                             "3|due|t.due|4|12|0|0|1|-|-"};
  EXPECT_EQ(columns, expected);

  VnInfoTable t;
  ASSERT_TRUE(vnInfoTable(&tool.context, &t));
  EXPECT_EQ(joined(t.columnCount, t.source, t.sql, t.sort, t.filter), "4|2|select * from t where s in (:names)|[d d]|d > 1");
  EXPECT_EQ(joined(t.update, t.updatable, t.updateWhere, t.retrieveAsNeeded, t.dataInMemory, t.insertMethod.name), "t|1|1|1|1|-");
  EXPECT_STREQ(t.data, R"(data("a~"b", 12.50, 2024-02-05, null , null , null ) )");
  ASSERT_EQ(joined(t.arguments.count, t.deleteMethod.name, t.deleteMethod.count), "2|remove|2");
  EXPECT_EQ(joined(t.arguments.arguments[0].name, t.arguments.arguments[0].type, t.arguments.arguments[1].type), "names|4|7");
  const VnInfoMethodArgument* const a = t.deleteMethod.arguments;
  EXPECT_EQ(joined(a[0].name, a[0].source, a[0].column, a[0].direction, a[0].original, a[1].source, a[1].expression), "@s|s|1|3|1|-|1 + 1");

  EXPECT_TRUE(vnInfoGetNextColumn(&tool.context, &c) && c.number == 1) << "vnInfoTable restarts the walk";
  EXPECT_TRUE(vnInfoTableExtract(tool.vantile));

  Inspected bare("detail(height=1)");
  EXPECT_FALSE(vnInfoTable(&bare.context, &t) || vnInfoGetFirstColumn(&bare.context, &c) || vnInfoTableExtract(bare.vantile));
}

TEST(Inspection, SettingsDependOnThePresentationStyle) {
  const std::string labels = R"(label.name="A4" label.width=9 label.rows=2 label.columns=3 label.shape=oval)";
  VnInfoVantile v;

  Inspected form("vantile(units=1 rows_per_detail=2 print.margin.top=7 print.documentname=\"" + std::string(40, 'n') + "\" " + labels +
                 ")" + twoColumns + R"(sparse(names="a	s") htmlgen(selflinkargs="k=1" pagesize="5"))");
  vnInfoVantile(&form.context, &v);
  EXPECT_EQ(joined(v.units, v.rowsPerDetail, v.print.marginTop, v.label.name, v.label.width, v.richText.wordWrap), "1|2|7|A4|0|0");
  EXPECT_EQ(joined(v.htmlGen.selfLinkArgs, v.htmlGen.pageSize, v.htmlTable.border, vnInfoSparse(&form.context)), "k=1|5|-|a\ts");
  EXPECT_EQ(v.print.documentName, std::string(31, 'n'));

  Inspected sheet("vantile(processing=2 " + labels + ")");
  vnInfoVantile(&sheet.context, &v);
  EXPECT_EQ(joined(v.rowsPerDetail, v.label.width, v.label.columns, v.label.shape, vnInfoSparse(&sheet.context)), "1|9|3|3|-");
  EXPECT_EQ(joined(vnInfoProcessType(sheet.vantile), vnInfoProcessType(nullptr)), "2|0");

  Inspected letter(R"(vantile(processing=7 richtext.toolbar=yes) detail(text="Dear") )" + twoColumns + R"(column(id=2 multiline=yes)
    compute(name=c1 expression="1") compute(name=c2 expression="2") compute(name=c3 expression="3"))");
  vnInfoVantile(&letter.context, &v);
  const VnInfoRichText& rich = v.richText;
  ASSERT_EQ(joined(rich.detailText, rich.toolBar, rich.tabBar, rich.unitsPerInch, rich.computes.count, rich.columns.count),
            "Dear|1|0|2540|3|1");
  const VnInfoField* const f = rich.computes.fields;
  EXPECT_EQ(joined(f[0].name, f[1].name, f[2].expression, rich.columns.fields->id, rich.columns.fields->multiLine), "c3|c1|2|2|1");
}

TEST(Inspection, TheWidthIncludesBordersAndInvisibleObjects) {
  const std::string objects = R"(text(band=detail text="" x="100" y="0" width="50" height="9" border="2" visible="0")
    ole(band=detail x="0" y="0" width="900" height="9" sizetodisplay=1))";
  EXPECT_EQ(vnInfoGetVNWidth(WindowFixture("release 8; vantile(units=1)" + objects).window.id()), 151);
  EXPECT_EQ(vnInfoGetVNWidth(WindowFixture("release 8; vantile(units=2 print.columns=3 print.columns.width=1000)").window.id()), 288);
  EXPECT_EQ(vnInfoGetVNWidth(0), VNE_BADWINDOW);
}

struct InspectionChecks : testing::Test {
  VnInfoCheck* checking(const char* text) {
    check = {};
    check.text = text;
    check.columnCount = 3;
    check.columns = columns;
    check.computeCount = 1;
    check.computes = &total;
    check.arguments = {2, arguments};
    check.groupCount = 1;
    return &check;
  }

  VnInfoCheckColumn columns[3] = {{"A", VNT_LONG, 0, 0}, {"s", VNT_CHAR, 20, 0}, {nullptr, VNT_TIME, 0, 0}};
  const VnInfoCheckField total{"total", VNIR_NUMBER};
  const VnSynArg arguments[2] = {{"since", VNSA_DATE}, {"ids", VNSA_NUMBER + VNSA_LIST}};
  VnInfoCheck check{};
};

TEST_F(InspectionChecks, AFilterIsBooleanAndHasNoAggregate) {
  const struct {
    const char* text;
    std::string error;
  } cases[] = {
      {"a > total and since < today()", ""},
      {"a + 1", "Expression does not evaluate to true/false."},
      {"sum(a for all) > 0", "Expression cannot contain an aggregate function."},
      {"a = s", "Types of expressions must match."},
      {"a = ids", "Expression is not valid."},
      {"unknown(a)", "Expression is not valid."},
      {nullptr, "Expression is not valid."},
  };
  for (const auto& [text, error] : cases) {
    EXPECT_EQ(vnInfoVerifyFilter(checking(text)), error.empty()) << shown(text);
    EXPECT_EQ(check.message, error) << shown(text);
  }
  EXPECT_EQ(joined(columns[0].referenced, columns[1].referenced), "1|0");
}

TEST_F(InspectionChecks, AComputedFieldReportsItsTypeAndLength) {
  const struct {
    const char* text;
    std::string result;
  } cases[] = {
      {"sum(a for group 1)", "1|2|8"},
      {"sum(a for group 2)", "0|0|0"},
      {"#3", "1|5|12"},
      {"upper(s) + 'abc'", "1|1|23"},
      {"if(a > 0, left(s, 4), 'x')", "1|1|4"},
      {"left(s, a)", "1|1|255"},
      {"replace(max(s), 1, 1, 'ab')", "1|1|22"},
      {"fill(s, 1e30)", "1|1|32000"},
  };
  for (const auto& [text, result] : cases) {
    const int isValid = vnInfoVerifyCompute(checking(text));
    EXPECT_EQ(joined(isValid, check.resultType, check.maxLength), result) << text;
  }
}

TEST_F(InspectionChecks, AListIsSplitIntoItsExpressions) {
  VnInfoList* const list = vnInfoVerifyStmt(checking("a + 1,  left(s, 2), 'x,y'"));
  ASSERT_TRUE(list);
  EXPECT_EQ(shown(*list), "[a + 1;left(s, 2);'x,y']");
  vnInfoFreeList(list);

  VnInfoStmt* const statement = vnInfoParseStmt(checking("since, a"));
  ASSERT_TRUE(statement);
  EXPECT_EQ(joined(statement->count, statement->texts[1], statement->resultTypes[0], statement->resultTypes[1]), "2|a|3|2");
  vnInfoFreeStmt(statement);

  EXPECT_FALSE(vnInfoVerifyStmt(checking("a s")));
  EXPECT_FALSE(vnInfoParseStmt(checking("")));
  EXPECT_STREQ(check.message, "Expression is not valid.");
}

TEST(Inspection, ListsTheTemplatesOfTheBuiltInFunctions) {
  const auto templates = functionTemplates();
  const auto sumIndex = std::ranges::find(templates, std::string_view("sum( #x for %s )")) - templates.begin();
  std::int16_t count = 0;
  VnInfoList* list = nullptr;
  vnInfoFunctions(0, 0, 2, &count, &list);
  EXPECT_EQ(count, std::ssize(templates));
  EXPECT_TRUE(std::ranges::equal(std::span(list->texts, list->count), templates));
  for (int i = 0; i < count; ++i) EXPECT_TRUE(hostFunctionsCalledIn(list->texts[i]).empty()) << list->texts[i] << " is not built in";
  vnInfoFreeList(list);

  const struct {
    int range;
    std::string_view text;
  } cases[] = {{2, "group 2"}, {VNIF_PAGE, "page"}, {VNIF_CROSSTAB, "crosstab"}, {VNIF_ALL, "all"}, {-1, "all"}};
  const platform::Person person;
  for (const auto& [range, text] : cases) {
    const Window box = platform::createWindow({.className = "listbox", .style = platform::WS_POPUP, .width = 99, .height = 99});
    vnInfoFunctions(0, box.id(), range, nullptr, nullptr);
    char item[99] = "";
    box.sendMessage(platform::LB_GETTEXT, sumIndex, reinterpret_cast<Param>(item));
    EXPECT_EQ(item, "sum( #x for " + std::string(text) + " )");
  }
}

TEST(Inspection, ListsResourcesWithoutTheHostThatHasTheFunctions) {
  const Inspected tool(
      R"vn(table(column=(type=long name=a dbname="a" validation="valid(a)" validationmsg="why(a)") filter="keep(a)" sort="rank(a) D")
    group(level=1 header.height=1 trailer.height=1 by=("bucket(a)"))
    compute(band=summary expression="if(not (a in (1)), Outer(inner(a) + 'quoted(1)'), upper('x'))" x="0" y="0" width="1" height="1")
    report(dataobject="lines")vn" +
      placed + ") column(id=1 ddvn.name=list ddvn.datacolumn=k ddvn.displaycolumn=v" + placed + R"vn()
    bitmap(band=footer filename="logo.bmp	'other.bmp'" x="0" y="0" width="1" height="1"))vn");
  const char* const library = std::getenv("VANTILE_DATA");
  ASSERT_TRUE(vnSaveLibrary(tool.vantile, library, "needs.vno"));

  VnInfoList* const names = vnInfoResourceNames(0, 0, library, "needs");
  ASSERT_TRUE(names);
  EXPECT_EQ(shown(*names), "[logo.bmp;lines.vno;list.vno;outer.fun;inner.fun;bucket.fun;valid.fun;why.fun;keep.fun;rank.fun]");
  vnInfoFreeList(names);
  EXPECT_FALSE(vnInfoResourceNames(0, 0, library, "missing"));
}

TEST(Inspection, IgnoredValuesNameTheFieldsThatAreNestedTooDeeply) {
  std::string definition = "detail(height=1) table(column=(type=long name=c0 dbname=\"c0\")) data(1) ";
  const auto addField = [&](int number) {
    definition +=
        "compute(band=detail name=c" + std::to_string(number) + " expression=\"c" + std::to_string(number - 1) + " + 1\"" + placed + ") ";
  };
  for (int number = 501; number > 0; number--) addField(number);

  const Inspected inspected(definition);
  VnInfoList* const lines = vnInfoIgnoredValues(inspected.vantile);
  ASSERT_TRUE(lines);
  EXPECT_EQ(lines->count, 2);
  EXPECT_EQ(std::string_view(lines->texts[1]).substr(0, 13), "compute c500:");
  vnInfoFreeList(lines);

  // Each field in front of those has a value.
  const WindowFixture fixture("release 8; " + definition);
  EXPECT_EQ(fixture.describe("evaluate('c499', 1) evaluate('c500', 1)"), "500\n");
}

TEST(Inspection, TheFirstReportFileNamedSuppliesTheNestedDefinitions) {
  const std::string file = std::getenv("VANTILE_DATA") + std::string("/parent.hvr");
  const Inspected parent("detail(height=1)");
  vnInfoSetHVRFileName(parent.vantile, file.c_str(), 0);
  vnInfoSetHVRFileName(parent.vantile, "other.hvr", 0);
  EXPECT_FALSE(vnLoadVN(parent.vantile, "child")) << "the file does not exist yet";

  auto stored = StoredFile::create(file, StoredFile::compound);
  stored->root()->createStorage(nestedStorageName);
  Storage& nested = *stored->root()->storage(nestedStorageName);
  putDefinition(nested, "", Inspected("detail(height=7)").instance(), 1);
  nested.createStream("vnlookup") = std::string("\1\0\0\0child", 9) + std::string(37, '\0') + std::string("\1\0", 2);
  ASSERT_TRUE(stored->commit());

  const auto child = loadNamed(parent.instance(), "child");
  ASSERT_TRUE(child);
  EXPECT_EQ(child->detail.height, 7);
  EXPECT_TRUE(loadNamed(*child, "child")) << "descendants use the same file";
}

}  // namespace
}  // namespace vn
