#include <gtest/gtest.h>

#include <cstdint>
#include <fstream>
#include <functional>
#include <iterator>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/quoting.h"
#include "vantile/props/lookup.h"
#include "vantile/props/testing/propertyfixture.h"
#include "vantile/syntax/testing/samplefiles.h"
#include "vantile/syntax/writer.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/taborder.h"

namespace vn {
namespace {

using namespace platform;
using namespace vm;

struct FailureCase {
  const char* statements;
  const char* position;
};

struct ChangeCase {
  const char* statements;
  const char* requests;
  const char* expected;
};

TEST(Modify, FailingStatementChangesNothingAndEndsTheList) {
  const PropertyFixture fixture(staffDefinition);
  const std::string before = fixture.describe("vantile.syntax vantile.bands");
  const FailureCase cases[] = {
      {"sal.x=", "7"},
      {"nosuch.x=5", "1"},
      {"sal.x 5", "7"},
      {"sal.x='abc'", "7"},
      {"total.expression=\"Sales 98\"", "18"},
      {"total.expression=''", "18"},
      {"sal.edit.limit=x", "16"},
      {"sal.ddlb.limit=x", "16"},
      {"sal.type=text", "10"},
      {"#1.coltype='char(5)'", "12"},
      {"sal.name=name", "10"},
      {"sal.name='a.b'", "10"},
      {"sal.row_in_detail=2", "19"},
      {"sal.band=header.2", "10"},
      {"vantile.units=2", "15"},
      {"vantile.print.orientation=-1", "27"},
      {"vantile.print.copies=-1", "22"},
      {"vantile.header[2].height=80", "1"},
      {"vantile.detail.height=-1", "23"},
      {"vantile.detail.height='1", "23"},
      {"vantile.table.select='SELECT a FROM t WHERE b = :x'", "22"},
      {"vantile.table.sort='nosuch A'", "20"},
      {"vantile.firstrowonpage=2", "24"},
      {"total.expression=' '", "18"},
      {"total.expression='nosuchfunction()'", "18"},
      {"name_t.color='0\t'", "14"},
      {"name_t.x=(5.5)", "10"},
      {"total.expression=(sal+1)", "18"},
      {"name_t.band='background x'", "13"},
      {"vantile.table.arguments=()", "25"},
      {"vantile.crosstab.dynamic=yes", "26"},
      {"vantile.crosstab.ignorenew=no", "28"},
      {"vantile.htmltable.border=wide", "26"},
      {"create text(band=background nosuch=1)", "1"},
      {"create line(band=foreground name=sal x1=\"0\" y1=\"0\" x2=\"1\" y2=\"1\")", "1"},
      {"destroy nosuch", "1"},
      {"create text(band=header name=sal text=\"\" x=\"0\" y=\"0\" height=\"1\" width=\"1\")", "1"},
      {"create tablecolumn(type=long name=more dbname=\"more\")", "1"},
  };
  for (const auto& [statements, position] : cases) {
    EXPECT_EQ(fixture.modify(statements), position) << statements;
    EXPECT_EQ(fixture.describe("vantile.syntax vantile.bands"), before) << statements;
    EXPECT_EQ(fixture.describe("vantile.syntax.modified"), "no") << statements;
  }
  EXPECT_EQ(fixture.modify("sal.x=5 b.nosuch=1 name.x=5"), "9");
  EXPECT_EQ(fixture.describe("sal.x name.x"), "5\n0");
  EXPECT_EQ(modify(fixture.vantile(), "sal.y=1\r\n sal.y=").message, "Line 2  Column 8: incorrect syntax.");
}

TEST(Modify, AcceptsValuesInEveryForm) {
  const PropertyFixture fixture(staffDefinition);
  const ChangeCase cases[] = {
      {"vantile.color=67108864", "vantile.color", "67108864"},
      {"sal.y=-52 sal.x = '7' ", "sal.y sal.x", "-52\n7"},
      {"name_t.text='~242'", "name_t.text", "\xF2"},
      {"#2.format='#,##0' #2.alignment=1", "sal.format #2.alignment", "#,##0\n1"},
      {"#1.dbname=\"emp.first\" ", "#1.dbname", "emp.first"},
      {"#2.key=yes", "#2.key", "yes"},
      {"#2.validation='sal > 0' #2.validationmsg='\"Too low\"'", "#2.validation #2.validationmsg", "sal > 0\n\"Too low\""},
      {"#2.validation='' #2.validationmsg=''", "#2.validation #2.validationmsg", "?\n?"},
      {"#1.values=\"Yes\tY/No\tN\"", "#1.values", "Yes\tY/No\tN"},
      {"total.expression=\"~\"Sales 98~\"\"", "total.expression evaluate('total', 1)", "\"Sales 98\"\nSales 98"},
      {"vantile.print.filename='c:\\out~~1.prn'", "vantile.print.filename", "c:\\out~1.prn"},
      {"vantile.print.filename=''", "vantile.print.filename", "?"},
      {"vantile.print.page.range='1-3,7' vantile.print.collate=no", "vantile.print.page.range vantile.print.collate", "1-3,7\nno"},
      {"vantile.sparse = \"name\tsal\"", "vantile.sparse", "name\tsal"},
      {"vantile.table.sort = \"sal Aname D\"", "vantile.table.sort", "sal A, name D"},
      {"vantile.table.sort=''", "vantile.table.sort", "?"},
      {"vantile.table.filter=\"sal > 10\"", "vantile.table.filter", "sal > 10"},
      {"vantile.table.filter=''", "vantile.table.filter", "?"},
      {"vantile.table.data.storage=disk", "vantile.table.data.storage", "disk"},
      {"vantile.table.arguments=((\"a\", string), (\"least\", date))", "vantile.table.arguments", "((\"a\", string), (\"least\", date))"},
      {"vantile.table.procedure='execute p :a'", "vantile.table.procedure vantile.table.select", "execute p :a\n?"},
      {"vantile.table.crosstabdata='x' vantile.table.crosstabdata(1)='y'", "vantile.table.crosstabdata(1)", "y"},
      {"vantile.header.1.height=30", "vantile.header.1.height", "30"},
      {"vantile.pointer=''", "vantile.pointer", "?"},
      {"vantile.pointer='CROSS!'", "vantile.pointer", "\"CROSS!\""},
      {"#2.ddlb.limit=5", "#2.edit.style #2.ddlb.limit #2.edit.limit", "ddlb\n5\n?"},
      {"#2.edit.imemode=3", "#2.edit.style #2.ddlb.imemode", "ddlb\n3"},
      {"#2.edit.style=ddvn #2.ddvn.name=d_dept", "#2.edit.style #2.ddvn.name #2.ddvn.percentwidth", "ddvn\nd_dept\n100"},
      {"#1.values='' #1.checkbox.text=T #1.checkbox.on=1 #1.checkbox.off=0", "#1.values", "T\t1/T\t0"},
      {"#3.values='x/y//z/\tblank/none\t/'", "#3.values", "x\tx/y//z\ty//z/\tblank/none\t/"},
      {"name_t.x=(5000) name_t.y=( -7 ) vantile.zoom=(100)", "name_t.x name_t.y vantile.zoom", "5000\n-7\n100"},
      {"name_t.html.linkargs=(a=sal|b=abs(sal))", "name_t.html.linkargs", "a=sal|b=abs(sal)"},
      {"#2.ddvn.name=D_Dept", "#2.ddvn.name", "D_Dept"},
      {"#2.tabsequence=32766 #2.ddvn.limit=40000", "#2.tabsequence #2.ddvn.limit", "0\n32000"},
      {"vantile.grid.color=65280", "vantile.grid.color", "-256"},
      {"vantile.table.insert.method='add'", "vantile.table.insert.type", "SQL"},
      {"vantile.htmltable.border=2 vantile.htmlgen.selflinkargs='a=1'", "vantile.htmltable.border vantile.htmlgen.selflinkargs", "2\na=1"},
      {"create crosstab(band=foreground) vantile.crosstab.dynamic=yes", "vantile.crosstab.ignorenew", "no"},
      {"create ole(name=o band=footer x='0' y='0' width='1' height='1') o.type=2", "o.type", "2"},
      {"sal.name=SALARY", "salary.x", "7"},
      {"vantile.help.file='staff.hlp' vantile.help.command=2", "vantile.help.file vantile.help.command", "staff.hlp\n2"},
      {"vantile.syntax.modified=no", "vantile.syntax.modified", "no"},
  };
  for (const auto& [statements, requests, expected] : cases) {
    EXPECT_EQ(fixture.modify(statements), "done") << statements;
    EXPECT_EQ(fixture.describe(requests), expected) << statements;
  }
}

TEST(Modify, CreatesMovesAndDestroysObjects) {
  const PropertyFixture fixture(staffDefinition);
  EXPECT_EQ(fixture.modify("create text(band=header name=more text=\"~~242\" x=\"10\" y=\"0\" height=\"18\" width=\"50\") more.x=20"),
            "done");
  EXPECT_EQ(fixture.describe("more.x"), "20");
  EXPECT_EQ(fixture.modify("more.band=detail"), "done");
  EXPECT_EQ(fixture.describe("vantile.objects"), "name_t\ttotal\tname\tsal\tmore");
  EXPECT_EQ(fixture.modify("destroy more more.x=5"), "14");
  EXPECT_EQ(fixture.describe("more.x"), "!");

  fixture.window.sendMessage(VNM_SCROLLTOCOLUMN, 2);
  EXPECT_EQ(fixture.modify("name.tabsequence=30"), "done");
  EXPECT_EQ(fixture.window.sendMessage(VNM_GETCOLUMN), 2);
  EXPECT_EQ(fixture.modify("destroy column sal"), "done");
  EXPECT_EQ(fixture.window.sendMessage(VNM_GETCOLUMN), 0);
  EXPECT_EQ(fixture.describe("vantile.table.columns"), "name\thidden");
  EXPECT_EQ(fixture.describe("sal.x"), "!");

  fixture.window.sendMessage(VNM_RESET);
  EXPECT_EQ(
      fixture.modify("create tablecolumn(type=long name=age dbname=\"age\") create column(id=4 x=\"0\" y=\"0\" height=\"9\" width=\"9\")"),
      "done");
  EXPECT_EQ(fixture.describe("age.coltype #4.width #4.id"), "long\n9\n4");
}

TEST(Modify, ColumnsKeepTheirNumbersWhenAnotherOneIsDestroyed) {
  const PropertyFixture fixture(staffDefinition);
  EXPECT_EQ(fixture.modify("create compute(band=detail name=more expression='#3 + #1.original' x='0' y='0' width='9' height='9')"), "done");
  EXPECT_EQ(fixture.modify("destroy column sal create column(band=detail id=3 name=third x='0' y='0' width='9' height='9')"), "done");
  EXPECT_EQ(fixture.describe("more.expression third.id evaluate('more + #3', 2)"), "#3 + #1.original\n3\naBoa");
}

TEST(Modify, SavedExpressionsKeepTheirColumnsWhenAnotherOneIsDestroyed) {
  const PropertyFixture fixture(R"vn(release 8;
vantile(units=1) detail(height=20)
table(column=(type=long name=first dbname="first") column=(type=long dbname="second" validation="#3 > 0") column=(type=long dbname="third")
      sort="#3 D" filter="#2 < 7" update.method="m" update.method.arguments=(("x", EXPRESSION=("#3"))))
group(level=1 by=("#2") header.height=1 trailer.height=0)
compute(band=detail name=more expression="#3 * 100" x="0" y="0" height="18" width="50")
compute(band=detail name=late expression="0" x="0" y="0" height="18" width="50")
report(band=detail name=nested dataobject="lines" nest_arguments=(("#2")) x="0" y="0" height="18" width="50"))vn");
  ASSERT_EQ(fixture.modify("destroy column first"), "done");

  struct Case {
    const char* statement;
    const char* written;
  };
  const Case cases[] = {
      {"", "validation=\"#2 > 0\""},
      {"", "by=(\"#1\" "},
      {"", "((\"#1\"))"},
      {"", "EXPRESSION=(\"#2\")"},
      {"late.expression='#3 + 1000'", "expression=\"#2 + 1000\""},
      {"late.color='7~t#3'", "color=\"7\t#2\""},
      {"late.tag='see #3~tstring(#3, \"#3\")'", "tag=\"see #3\tstring(#2, ~\"#3~\")\""},
      {"late.html.linkargs='a=#3|b=1'", "html.linkArgs=\"a=~\"#2~\"|b=~\"1~\"\""},
      {"late.html.linkargs='a=1|b=2'", "html.linkArgs=\"a=1|b=2\""},
      {"vantile.table.sort='#3 A, #2 D'", "sort=\"#2 A, #1 D\""},
      {"vantile.table.filter='#3 > 10'", "filter=\"#2 > 10\""},
      {"nested.nest_arguments=((\"#3\"))", "((\"#2\"))"},
      {"create graph(band=summary name=g graphtype='7' category='#2' values='sum(#3 for graph)' x='0' y='0' height='9' width='9')",
       "category=\"#1\" values=\"sum(#2 for graph)\""},
      // The column itself has no number any more.
      {"nested.tag='~t string(#1)'", "tag=\"\t string(#0)\""},
  };
  for (const auto& [statement, written] : cases) {
    ASSERT_EQ(fixture.modify(std::string("vantile.timer_interval=0 ") + statement), "done") << statement;
    const std::string syntax = fixture.describe("vantile.syntax");
    EXPECT_NE(syntax.find(written), syntax.npos) << statement << "\n" << syntax;
  }

  const PropertyFixture reopened(fixture.describe("vantile.syntax") + " data(5, 10, 6, 20, 7, 30)");
  EXPECT_EQ(reopened.describe("evaluate('more',1) evaluate('late',2) evaluate('rowcount()',1)"), "2000\n1030\n2");
}

TEST(Modify, NewTableColumnNeedsAnUnusedName) {
  const PropertyFixture fixture(staffDefinition);
  fixture.window.sendMessage(VNM_RESET);
  const char* const createSal = "create tablecolumn(type=long name=sal dbname='z' validation='sal > 0')";
  EXPECT_EQ(fixture.modify(createSal), "1");
  EXPECT_EQ(fixture.modify("create tablecolumn(type=long name=age dbname='z' validation='nosuch > 0')"), "1");
  EXPECT_EQ(fixture.describe("vantile.table.columns"), "name\tsal\thidden");

  EXPECT_EQ(fixture.modify("destroy column sal"), "done");
  EXPECT_EQ(fixture.modify(createSal), "done");
  EXPECT_EQ(fixture.describe("vantile.table.columns sal.coltype"), "name\thidden\tsal\nlong");
}

TEST(Modify, ExpressionsUseTheColumnThatReplacesADestroyedOne) {
  const PropertyFixture fixture(R"vn(release 8;
vantile(units=1) detail(height=20 color="7~tprice")
table(column=(type=long name=price dbname="price") column=(type=long name=pieces dbname="pieces" validation="isnull(price) or pieces < 9")
      sort="price D" filter="price > 1")
group(level=1 by=("Price") header.height=0 trailer.height=0)
compute(band=detail name=worth expression="price * pieces" tag="price~tstring(PRICE)" x="0" y="0" height="18" width="50")
compute(band=detail name=former expression="#1" x="0" y="0" height="18" width="50")
compute(band=detail name=half expression="price / 2" x="0" y="0" height="18" width="50"))vn");
  const std::string properties = "worth.expression worth.tag vantile.table.sort vantile.table.filter vantile.detail.color";
  const std::string before = fixture.describe(properties);
  ASSERT_EQ(fixture.modify("destroy column price create tablecolumn (type=decimal(2) name=price dbname='price')"), "done");
  EXPECT_EQ(fixture.describe(properties), before);

  VnImportRequest request{};
  request.source = "2\t1.5\n2\t0.5\n2\t2.5";
  request.kind = VNIMPORT_STRING;
  request.toColumn = 2;
  ASSERT_EQ(fixture.send(VNM_IMPORT, 0, platform::param(&request)), 3);
  fixture.send(VNM_FILTER);
  fixture.send(VNM_SORT);
  EXPECT_EQ(fixture.describe(
                "evaluate('rowcount()', 1) evaluate('worth', 1) evaluate('worth', 2) evaluate('half', 1) evaluate('isnull(former)', 1)"),
            "2\n5\n3\n1.25\ntrue");
}

TEST(Modify, KeepsTheRetrievalArgumentsThatExpressionsUse) {
  const PropertyFixture fixture(staffDefinition);
  const std::string setArguments = "vantile.table.arguments=";
  ASSERT_EQ(fixture.modify(setArguments + "(('least', number), ('day', date)) total.expression='relativedate(day, 1)'"), "done");

  for (const char* refused : {"(('least', number))", "(('day', date), ('least', number))", "(('least', number), ('day', string))",
                              "(('least', number), ('day', datelist))", "(('least', number), ('other', date))"})
    EXPECT_EQ(fixture.modify(setArguments + refused), "25") << refused;
  fixture.window.updateWindow();

  EXPECT_EQ(fixture.modify(setArguments + "(('least', string), ('DAY', date), ('more', time))"), "done");
  EXPECT_EQ(fixture.modify("total.expression='1' " + setArguments + "(('least', number))"), "done");
}

TEST(Modify, UnfinishedDropDownIsWrittenAsAPlainEdit) {
  for (const char* statements : {"sal.edit.style=ddvn", "sal.ddvn.limit=0", "sal.ddvn.name=d sal.ddvn.datacolumn=a"}) {
    const PropertyFixture fixture(staffDefinition);
    const std::string before = fixture.describe("vantile.syntax");
    EXPECT_EQ(fixture.modify(statements), "done");
    EXPECT_EQ(fixture.describe("sal.edit.style vantile.syntax"), "ddvn\n" + before) << statements;
  }
}

TEST(Modify, CheckBoxWithValuesReplacesTheCodeTable) {
  const PropertyFixture fixture(staffDefinition);
  ASSERT_EQ(fixture.modify("#1.values='Yes\tY/No\tN' #1.edit.style=checkbox #1.checkbox.text='Paid'"), "done");
  const PropertyFixture saved(fixture.describe("vantile.syntax"));
  EXPECT_EQ(saved.describe("#1.edit.style #1.values"), "checkbox\nYes\tY/No\tN");

  ASSERT_EQ(saved.modify("#1.checkbox.on='1' #1.checkbox.off='0'"), "done");
  EXPECT_EQ(PropertyFixture(saved.describe("vantile.syntax")).describe("#1.values"), "Paid\t1/Paid\t0");

  // The code table follows later changes of the box, whose text stands for none of the values.
  const PropertyFixture other(staffDefinition);
  ASSERT_EQ(other.modify("#1.checkbox.text=Paid #1.checkbox.on=Ann #1.checkbox.off='0'"), "done");
  ASSERT_EQ(other.modify("#1.checkbox.off=Bo"), "done");
  EXPECT_EQ(other.describe("#1.values evaluate('lookupdisplay(name)', 1)"), "Paid\tAnn/Paid\tBo\nAnn");
}

TEST(Modify, ReadOnlyVantileTakesNoInput) {
  PropertyFixture fixture(staffDefinition);

  // The text that is being typed is accepted first.
  fixture.person.type("Z");
  EXPECT_EQ(fixture.modify("vantile.readonly=yes"), "done");
  fixture.person.type("7");
  EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), 2, 1), VNE_FAILED);
  EXPECT_EQ(fixture.describe("evaluate('name', 1)"), "Z");

  EXPECT_EQ(fixture.modify("vantile.readonly=no"), "done");
  EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), 2, 1), VN_OK);
  fixture.person.press(VK_F1);
  fixture.person.type("Y");
  EXPECT_EQ(fixture.window.sendMessage(VNM_ACCEPTTEXT), VN_DONE);
  EXPECT_EQ(fixture.describe("evaluate('name', 1) evaluate('name', 2)"), "Z\nY");
}

TEST(Modify, OwnerMayDestroyTheColumnOfANotification) {
  for (const int code : {VNN_ITEMCHANGED, VNN_ITEMFOCUSCHANGED, VNN_ROWFOCUSCHANGED, VNN_ROWFOCUSCHANGING, VNN_EDITCHANGED})
    for (const char* statements : {"destroy name destroy sal", "destroy column name", "vantile.readonly=yes"}) {
      PropertyFixture fixture(staffDefinition);
      fixture.owner->on(code, [&] {
        fixture.modify(statements);
        return 0;
      });
      fixture.person.type("7");
      for (const int key : {VK_RETURN, VK_DOWN, VK_TAB}) fixture.window.sendMessage(WM_KEYDOWN, key);
      fixture.window.updateWindow();
      const VnColumnObject* const column = currentCell(fixture.vantile()).object;
      EXPECT_TRUE(!column || isTabStop(fixture.vantile(), *column)) << notificationName(code) << " " << statements;
    }
}

bool isSettable(VnInstance& vantile, const std::string& name) {
  Tokenizer tokens(name);
  const auto property = takeProperty(tokens, vantile);
  return property->runtime ? property->runtime->set != nullptr : !property->entry->options.has(PropertyFlag::readOnly);
}

// Setting "band" is left out because it moves the object to the end of its band.
void setDescribedValuesAgain(const PropertyFixture& fixture, const VnObject& object) {
  for (const std::string& keyword : keywordsOf(&object)) {
    const std::string property = object.name + "." + keyword;
    const std::string value = fixture.describe(property);
    ASSERT_NE(value, "!") << property;
    if (value == "?" || keyword == "band" || !isSettable(fixture.vantile(), property)) continue;

    EXPECT_EQ(fixture.modify(property + "=" + (value.starts_with('"') ? value : quoteForStatement(value))), "done")
        << property << " " << value;
  }
}

TEST(Modify, SettingADescribedValueChangesNothing) {
  for (const auto& sample : sampleDefinitionFiles()) {
    std::ifstream file(sample);
    const std::string definition{std::istreambuf_iterator<char>(file), {}};
    const CompileResult compiled = compileSyntax(definition);
    ASSERT_TRUE(compiled.vantile) << sample;
    if (compiled.vantile->processing == richTextStyle) continue;

    const PropertyFixture fixture(definition);
    const std::string before = writeSyntax(fixture.vantile());
    forEachObject(*compiled.vantile, [&](const VnObject& object) {
      if (!object.name.empty()) setDescribedValuesAgain(fixture, object);
    });
    EXPECT_EQ(writeSyntax(fixture.vantile()), before) << sample;
  }
}

TEST(Modify, HostFunctionMayDestroyTheWindowButNotModifyIt) {
  HostContext host;
  std::function<void()> act = [] {};
  const HostFunction function{HostType::int32, [&](std::span<const HostValue>) {
                                act();
                                return HostValue{HostType::int32, std::int64_t{1}};
                              }};
  host.findFunction = [&](std::string_view, std::span<const HostType>) { return &function; };
  const PropertyFixture fixture(staffDefinition);
  fixture.vantile().host = &host;
  EXPECT_EQ(fixture.modify("name_t.visible=\"1\tact()\""), "done");
  fixture.window.updateWindow();

  ModifyResult inside;
  act = [&] { inside = modify(fixture.vantile(), "destroy name_t"); };
  fixture.window.invalidateRect();
  fixture.window.updateWindow();
  EXPECT_EQ(inside.message, "A function that an expression calls cannot change the definition.");
  EXPECT_EQ(fixture.describe("name_t.text"), "Name");

  act = [&] { fixture.window.destroyWindow(); };
  fixture.window.invalidateRect();
  fixture.window.updateWindow();
  EXPECT_FALSE(fixture.window.isWindow());
}

}  // namespace
}  // namespace vn
