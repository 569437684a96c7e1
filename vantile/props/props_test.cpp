#include "vantile/props/props.h"

#include <fstream>

#include "vantile/props/lookup.h"
#include "vantile/syntax/writer.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/taborder.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

constexpr const char* staff =
    "release 8; vantile(units=1 pointer=\"ARROW!\") header(height=20) detail(height=20) summary(height=20) "
    "table(column=(type=char(10) update=yes key=yes name=name dbname=\"emp.name\") column=(type=number name=sal dbname=\"emp.sal\") "
    "column=(type=char(1) name=hidden dbname=\"emp.hidden\") retrieve=\"SELECT name, sal, hidden FROM emp WHERE sal > :least\" "
    "arguments=((\"least\", number)) update=\"emp\" updatewhere=1 updatekeyinplace=no sort=\"name A\") "
    "group(level=1 by=(\"hidden\") header.height=10 trailer.height=12) "
    "text(band=header name=name_t text=\"Name\" color=\"0\tif(1 > 2, 255, 0)\" x=\"0\" y=\"0\" height=\"18\" width=\"50\") "
    "column(id=1 name=name x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) "
    "column(id=2 name=sal x=\"50\" y=\"0\" height=\"18\" width=\"50\" tabsequence=20) "
    "compute(band=summary name=total expression=\"sum(sal for all)\" x=\"50\" y=\"0\" height=\"18\" width=\"50\") "
    "data(\"Ann\",10,\"a\",\"Bo\",20,\"a\",\"Cy\",30,\"b\")";

std::string answer(const WindowFixture& stage, std::string_view requests) { return describe(stage.vantile(), requests).value_or("none"); }

std::string change(const WindowFixture& stage, std::string_view statements) {  // "done", or where it fails, from 1
  const ModifyResult result = modify(stage.vantile(), statements);
  return result.ok ? "done" : std::to_string(result.errorOffset + 1);
}

TEST(Describe, AnswersEveryRequestOfTheLanguage) {
  const WindowFixture stage(staff);
  const std::pair<const char*, const char*> cases[] = {
      {"", "none"},
      {"VANTILE.FIRSTROWONPAGE vantile.lastrowonpage", "1\n3"},
      {"vantile.units nosuch.x vantile.color", "1\n!"},
      {"vantile.units , ", "1\n!"},
      {"evaluate('name + \"!\"', 2)", "Bo!"},
      {"evaluate( \"sal > 15\" , 3 )", "true"},
      {"evaluate('sal', 9)", ""},
      {"evaluate('describe(~'total.x~')', 1)", "50"},
      {"evaluate('sal +', 1)", "!"},
      {"vantile.pointer", "\"ARROW!\""},
      {"detail.pointer vantile.detail.pointer", "!"},
      {"vantile.detail.pointer", "?"},
      {"vantile.header.height vantile.header[1].height vantile.header.1.height vantile.trailer.1.height", "20\n20\n10\n12"},
      {"vantile.header[2].height", "!"},
      {"vantile.trailer.2.height", "!"},
      {"vantile.header", "!"},
      {"vantile.bands", "header\tdetail\tfooter\tsummary\theader.1\ttrailer.1"},
      {"vantile.objects", "name_t\ttotal\tname\tsal"},
      {"vantile.column.count vantile.nested vantile.type vantile.name", "3\nno\nvantile\n?"},
      {"vantile.syntax.modified", "no"},
      {"vantile.table.updatetable vantile.table.sort vantile.table.filter", "emp\nname A\n?"},
      {"vantile.table.select", "SELECT name, sal, hidden FROM emp WHERE sal > :least"},
      {"vantile.table.arguments", "((\"least\", number))"},
      {"vantile.table.columns vantile.table.gridcolumns", "name\tsal\thidden\n?"},
      {"vantile.readonly vantile.showdefinition vantile.help.command vantile.help.typeid.setsort", "no\nno\n0\n?"},
      {"vantile.data", "Ann\t10\ta\r\nBo\t20\ta\r\nCy\t30\tb"},
      {"#2.name #2.width #1.type #1.coltype #1.key", "sal\n50\ncolumn\nchar(10)\nyes"},
      {"#3.name #3.type hidden.dbname", "hidden\ncolumn\nemp.hidden"},
      {"#3.width", "!"},
      {"name_t.edit.style", "!"},
      {"#4.name", "!"},
      {"name_t.text name_t.visible name_t.tag name_t.border name_t.band", "Name\n1\n?\n0\nheader"},
      {"name_t.color", "\"0\tif(1 > 2, 255, 0)\""},
      {"total.expression total.type", "sum(sal for all)\ncompute"},
      {"#1.edit.style #1.edit.limit #1.ddlb.limit", "edit\n0\n?"},
  };
  for (const auto& [requests, expected] : cases) EXPECT_EQ(answer(stage, requests), expected) << requests;
}

TEST(Modify, AWrongStatementChangesNothingAndEndsTheList) {
  const WindowFixture stage(staff);
  const std::string before = writeSyntax(stage.vantile());
  const std::pair<const char*, const char*> cases[] = {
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
      {"destroy nosuch", "1"},
      {"create text(band=header name=sal text=\"\" x=\"0\" y=\"0\" height=\"1\" width=\"1\")", "1"},
      {"create tablecolumn(type=long name=more dbname=\"more\")", "1"},
  };
  for (const auto& [statements, place] : cases) {
    EXPECT_EQ(change(stage, statements), place) << statements;
    EXPECT_EQ(writeSyntax(stage.vantile()), before) << statements;
    EXPECT_EQ(answer(stage, "vantile.syntax.modified"), "no") << statements;
  }
  EXPECT_EQ(change(stage, "sal.x=5 b.nosuch=1 name.x=5"), "9");
  EXPECT_EQ(answer(stage, "sal.x name.x"), "5\n0");
  EXPECT_EQ(modify(stage.vantile(), "sal.y=1\r\n sal.y=").message, "Line 2  Column 8: incorrect syntax.");
}

TEST(Modify, StatementsTakeValuesInEveryForm) {
  const WindowFixture stage(staff);
  const std::array<const char*, 3> cases[] = {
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
      {"#1.checkbox.text=T #1.checkbox.on=1 #1.checkbox.off=0", "#1.values", "T\t1/T\t0"},
      {"sal.name=SALARY", "salary.x", "7"},
      {"vantile.help.file='staff.hlp' vantile.help.command=2", "vantile.help.file vantile.help.command", "staff.hlp\n2"},
      {"vantile.syntax.modified=no", "vantile.syntax.modified", "no"},
  };
  for (const auto& [statements, requests, expected] : cases) {
    EXPECT_EQ(change(stage, statements), "done") << statements;
    EXPECT_EQ(answer(stage, requests), expected) << statements;
  }
}

TEST(Modify, ObjectsComeGoAndMove) {
  const WindowFixture stage(staff);
  EXPECT_EQ(change(stage, "create text(band=header name=more text=\"~~242\" x=\"10\" y=\"0\" height=\"18\" width=\"50\") more.x=20"),
            "done");
  EXPECT_EQ(answer(stage, "more.x"), "20");
  EXPECT_EQ(change(stage, "more.band=detail"), "done");
  EXPECT_EQ(answer(stage, "vantile.objects"), "name_t\ttotal\tname\tsal\tmore");
  EXPECT_EQ(change(stage, "destroy more more.x=5"), "14");
  EXPECT_EQ(answer(stage, "more.x"), "!");

  stage.window.sendMessage(1348, 2);  // to the column `sal`
  EXPECT_EQ(change(stage, "name.tabsequence=30"), "done");
  EXPECT_EQ(stage.window.sendMessage(1314), 2);
  EXPECT_EQ(change(stage, "destroy column sal"), "done");
  EXPECT_EQ(stage.window.sendMessage(1314), 0);
  EXPECT_EQ(answer(stage, "vantile.table.columns"), "name\thidden");
  EXPECT_EQ(answer(stage, "sal.x"), "!");

  stage.window.sendMessage(1329);
  EXPECT_EQ(
      change(stage, "create tablecolumn(type=long name=age dbname=\"age\") create column(id=4 x=\"0\" y=\"0\" height=\"9\" width=\"9\")"),
      "done");
  EXPECT_EQ(answer(stage, "age.coltype #4.width"), "long\n9");
}

TEST(Modify, NoCellTakesInputWhileReadOnly) {
  WindowFixture stage(staff);
  stage.person.type("Z");
  EXPECT_EQ(change(stage, "vantile.readonly=yes"), "done");  // what is being typed is taken first
  stage.person.type("7");
  EXPECT_EQ(vnSetCurrentRowCol(stage.window.id(), 2, 1), -1);
  EXPECT_EQ(answer(stage, "evaluate('name', 1)"), "Z");
  EXPECT_EQ(change(stage, "vantile.readonly=no"), "done");
  EXPECT_EQ(vnSetCurrentRowCol(stage.window.id(), 2, 1), 0);
  stage.person.type("Y");
  EXPECT_EQ(stage.window.sendMessage(VNM_ACCEPTTEXT), 1);
  EXPECT_EQ(answer(stage, "evaluate('name', 1) evaluate('name', 2)"), "Z\nY");
}

TEST(Modify, ANotificationMayTakeTheColumnAwayThatItIsAbout) {
  for (const int code : {0x100, 0x700, 0x800, 0x802, 0x90C})
    for (const char* statements : {"destroy name destroy sal", "destroy column name", "vantile.readonly=yes"}) {
      WindowFixture stage(staff);
      stage.owner->on(code, [&] { return modify(stage.vantile(), statements), 0; });
      stage.person.type("7");
      for (const int key : {VK_RETURN, VK_DOWN, VK_TAB}) stage.window.sendMessage(WM_KEYDOWN, key);
      stage.window.updateWindow();
      const VnColumnObject* const column = currentCell(stage.vantile()).object;
      EXPECT_TRUE(!column || isTabStop(stage.vantile(), *column)) << std::hex << code << " " << statements;
    }
}

TEST(Describe, GridColumnsStandFromLeftToRight) {
  const WindowFixture stage(
      "release 8; vantile(units=1 processing=1) header(height=20) detail(height=20) "
      "table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\")) "
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"18\" width=\"50\") column(id=2 x=\"60\" y=\"0\" height=\"18\" width=\"50\")");
  EXPECT_EQ(answer(stage, "vantile.table.gridcolumns"), "a\tb");
  EXPECT_EQ(change(stage, "a.x=900"), "done");
  EXPECT_EQ(answer(stage, "vantile.table.gridcolumns"), "b\ta");
}

TEST(Modify, AnyAnswerCanBeSetAgain) {
  for (const auto& entry : std::filesystem::directory_iterator("samples/definitions")) {
    std::ifstream file(entry.path());
    const std::string definition{std::istreambuf_iterator<char>(file), {}};
    auto compiled = compileSyntax(definition);
    ASSERT_TRUE(compiled.vantile) << entry.path();
    if (compiled.vantile->processing == richTextStyle) continue;
    const WindowFixture stage(definition);
    const std::string before = writeSyntax(stage.vantile());
    for (const VnBand* band : stage.vantile().bands())
      for (std::size_t i = 0; i < band->objects.size(); i++) {
        const VnObject& object = *band->objects[i];
        if (object.name.empty()) continue;
        for (const std::string& keyword : keywordsOf(&object)) {
          const std::string property = object.name + "." + keyword, value = answer(stage, property);
          EXPECT_NE(value, "!") << property;
          const auto named = [&] {
            Tokenizer in(property);
            return takeProperty(in, stage.vantile());
          }();
          const bool canBeSet = named->runtime ? named->runtime->set != nullptr : !named->entry->options.has(PropertyFlag::readOnly);
          if (value == "?" || !canBeSet || keyword == "band") continue;
          EXPECT_EQ(change(stage, property + "=" + (value.starts_with('"') ? value : quoteForStatement(value))), "done")
              << property << " " << value;
        }
      }
    EXPECT_EQ(writeSyntax(stage.vantile()), before) << entry.path();
  }
}

TEST(Describe, AFieldThatAsksForItselfHasNoValue) {
  const WindowFixture stage(staff);
  EXPECT_EQ(change(stage, "total.expression=\"describe('evaluate(~~'total~~', 1)')\""), "done");
  EXPECT_EQ(answer(stage, "evaluate('total', 1)"), "");
}

TEST(Describe, SyntaxAfterManyChangesCompilesIntoTheSame) {
  const WindowFixture stage(staff);
  for (int i = 0; i < 50; i++) {
    const std::string number = std::to_string(i);
    const std::string statements[] = {
        "create text(band=detail name=t" + number + " text=\"" + number + "\" x=\"" + number + "\" y=\"0\" height=\"9\" width=\"9\")",
        "t" + std::to_string(i - 1) + ".text='a \"~~b\\ ~'" + number + "'",
        "sal.x='" + number + "\tif(sal > " + number + ", 1, 2)'",
        "destroy t" + std::to_string(i - 3),
        "vantile.table.filter='sal < 1" + number + "0'",
    };
    EXPECT_EQ(change(stage, statements[i % 5]), "done") << statements[i % 5];
  }
  const std::string syntax = answer(stage, "vantile.syntax vantile.syntax.data");
  const WindowFixture again(syntax);
  EXPECT_EQ(answer(again, "vantile.syntax vantile.syntax.data"), syntax);
}

TEST(Describe, PositionsFollowTheWindow) {
  std::string rows =
      "release 8; vantile(units=1) header(height=0) detail(height=20) table(column=(type=long name=a dbname=\"a\")) "
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"18\" width=\"50\") data(";
  for (int i = 0; i < 100; i++) rows += std::to_string(i) + " ";
  const WindowFixture stage(rows + ")", {300, 201}, WS_VSCROLL);
  EXPECT_EQ(answer(stage, "vantile.lastrowonpage vantile.verticalscrollmaximum"), "10\n1800");
  EXPECT_EQ(change(stage, "vantile.verticalscrollposition=400"), "done");
  EXPECT_EQ(answer(stage, "vantile.firstrowonpage vantile.verticalscrollposition vantile.syntax.modified"), "21\n400\nno");
  EXPECT_EQ(change(stage, "vantile.zoom=200"), "done");
  EXPECT_EQ(answer(stage, "vantile.firstrowonpage vantile.lastrowonpage"), "21\n25");
  EXPECT_EQ(change(stage, "vantile.zoom=1001"), "14");
}

TEST(Modify, FunctionsInExpressionsMayEndTheWindowButNotChangeIt) {
  HostContext host;
  std::function<void()> act = [] {};
  const HostFunction function{HostType::int32, [&](std::span<const HostValue>) {
                                act();
                                return HostValue{HostType::int32, std::int64_t{1}};
                              }};
  host.findFunction = [&](std::string_view, std::span<const HostType>) { return &function; };
  const WindowFixture stage(staff);
  stage.vantile().host = &host;
  EXPECT_EQ(change(stage, "name_t.visible=\"1\tact()\""), "done");
  stage.window.updateWindow();

  ModifyResult inside;
  act = [&] { inside = modify(stage.vantile(), "destroy name_t"); };
  stage.window.invalidateRect();
  stage.window.updateWindow();
  EXPECT_EQ(inside.message, "A function that an expression calls cannot change the definition.");
  EXPECT_EQ(answer(stage, "name_t.text"), "Name");

  act = [&] { stage.window.destroyWindow(); };
  stage.window.invalidateRect();
  stage.window.updateWindow();
  EXPECT_FALSE(stage.window.isWindow());
}

}  // namespace
}  // namespace vn
