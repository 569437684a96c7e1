#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "hostapi/quoting.h"
#include "hostapi/testing/userlocale.h"
#include "vantile/expr/expression.h"
#include "vantile/props/testing/propertyfixture.h"

namespace vn {
namespace {

struct RequestCase {
  const char* requests;
  const char* expected;
};

TEST(Describe, ReturnsEveryKindOfProperty) {
  const PropertyFixture fixture(staffDefinition);
  const RequestCase cases[] = {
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
      {"vantile.table.insert.method vantile.table.insert.type", "?\n?"},
      {"vantile.htmltable.border vantile.htmlgen.selflinkargs", "?\n?"},
      {"evaluate('sal', 99999999999999999999999)", ""},
      {"#1.edit.style #1.edit.limit #1.ddlb.limit", "edit\n0\n?"},
      {"#2.id hidden.id", "2\n3"},
  };
  for (const auto& [requests, expected] : cases) EXPECT_EQ(fixture.describe(requests), expected) << requests;
}

TEST(Describe, ReturnsTheTypeOfAComputedField) {
  const PropertyFixture fixture(staffDefinition);
  const RequestCase cases[] = {
      {"sal * 2", "number"}, {"name", "char(0)"}, {"today()", "date"}, {"now()", "time"}, {"datetime(today(), now())", "datetime"},
  };
  for (const auto& [expression, type] : cases) {
    ASSERT_EQ(fixture.modify("total.expression=" + vm::quoteForStatement(expression)), "done") << expression;
    EXPECT_EQ(fixture.describe("total.coltype"), type) << expression;
  }
}

TEST(Describe, ListsAttributes) {
  const PropertyFixture fixture(std::string(staffDefinition) + R"(report(name=nested band=footer x="0" y="0" width="9" height="9")
      graph(name=chart band=footer x="0" y="0" width="9" height="9"))");
  const struct {
    const char* owner;
    const char* keyword;
    bool isListed;
  } cases[] = {
      {"vantile", "detail.text", true},
      {"vantile", "header.text", true},
      {"vantile", "footer.text", true},
      {"vantile", "summary.text", false},
      {"vantile", "htmltable.cellpadding", true},
      {"vantile", "htmlgen.pagesize", true},
      {"vantile", "table.language", false},
      {"vantile", "crosstab.dynamic", false},
      {"vantile", "crosstab.staticmode", true},
      {"vantile", "trailer", true},
      {"vantile", "queryclear", false},
      {"nested", "moveable", true},
      {"nested", "resizeable", true},
      {"total", "coltype", true},
      {"name_t", "coltype", false},
      {"name_t", "hidesnaked", false},
      {"chart", "hidesnaked", true},
      {"hidden", "id", true},
  };
  for (const auto& [owner, keyword, isListed] : cases) {
    const std::string list = '\t' + fixture.describe(std::string(owner) + ".attributes") + '\t';
    EXPECT_EQ(list.find('\t' + std::string(keyword) + '\t') != list.npos, isListed) << owner << "." << keyword;
  }
}

TEST(Describe, CodeTableIncludesTheEntriesThatTheApplicationHasSet) {
  const PropertyFixture fixture(staffDefinition);
  ASSERT_EQ(fixture.modify("#1.values='x/y'"), "done");
  ASSERT_EQ(vnSetColumnValue(fixture.window.id(), 1, 1, "N/A", 1), VN_OK);
  EXPECT_EQ(fixture.describe("#1.values"), "x\tx/y\tN//A");
  EXPECT_NE(fixture.describe("vantile.syntax").find("values=\"x\tx/y\tN//A\""), std::string::npos);
}

TEST(Describe, SqlSelectIsWhatTheDatabaseReceives) {
  const PropertyFixture fixture(staffDefinition);
  const std::string structured = R"(KQSELECT(TABLE(NAME="emp") COLUMN(NAME="emp.name")))";
  ASSERT_EQ(fixture.modify("vantile.table.select=" + vm::quoteForStatement(structured)), "done");
  EXPECT_EQ(fixture.describe("vantile.table.select"), structured);
  EXPECT_EQ(fixture.describe("vantile.table.sqlselect"), "SELECT emp.name FROM emp");
}

TEST(Describe, DataStatementIgnoresTheLocale) {
  const vm::ScopedUserLocale locale("sDecimal=,\nsThousand=.\n");
  const std::string definition = R"(release 8; table(column=(type=number dbname="n") column=(type=real dbname="r")
      column=(type=decimal(2) dbname="d") column=(type=ulong dbname="u") column=(type=datetime dbname="t")))";
  const std::string data =
      "data(2.5,0.1,7.25,3000000000,2024-02-28 10:30:00:000005,\r\n"
      "-1e+300,null,-0.50,0,10:30:00:000000,\r\n"
      "1000000,3.4e+38,null,null,2024-02-28)\r\n";
  const PropertyFixture fixture(definition + data);
  EXPECT_EQ(fixture.describe("vantile.syntax.data"), data);

  // Infinity has no literal.
  const double infinity = INFINITY;
  ASSERT_EQ(vnSetItemDouble(fixture.window.id(), 1, 1, &infinity), VN_DONE);
  EXPECT_TRUE(fixture.describe("vantile.syntax.data").starts_with("data(null,0.1,"));
}

TEST(Describe, DataStatementWithEighteenPlacesCompilesAgain) {
  const std::string definition = R"(release 8; table(column=(type=decimal(18) dbname="d")))";
  const std::string data = PropertyFixture(definition + "data(1, 0, -0.25)").describe("vantile.syntax.data");
  EXPECT_EQ(PropertyFixture(definition + data).describe("vantile.data"), "1\r\n0\r\n-0.25");
}

TEST(Describe, ListsGridColumnsFromLeftToRight) {
  const PropertyFixture fixture(
      "release 8; vantile(units=1 processing=1) header(height=20) detail(height=20) "
      "table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\")) "
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"18\" width=\"50\") column(id=2 x=\"60\" y=\"0\" height=\"18\" width=\"50\")");
  EXPECT_EQ(fixture.describe("vantile.table.gridcolumns"), "a\tb");
  EXPECT_EQ(fixture.modify("a.x=900"), "done");
  EXPECT_EQ(fixture.describe("vantile.table.gridcolumns"), "b\ta");
}

TEST(Describe, FieldThatDescribesItselfIsNull) {
  const PropertyFixture fixture(staffDefinition);
  EXPECT_EQ(fixture.modify("total.expression=\"describe('evaluate(~~'total~~', 1)')\""), "done");
  EXPECT_EQ(fixture.describe("evaluate('total', 1)"), "");
}

// Painting starts a tree of the greatest height, DESCRIBE another inside it, and reading the aggregate a third.
TEST(Describe, DeepestNestingFitsTheStack) {
  const auto chain = [](std::string first, const char* step, int steps) {
    for (int i = 0; i < steps; i++) first += step;
    return first;
  };
  const auto field = [](const char* name, const std::string& expression) {
    return std::string("compute(band=detail name=") + name + " expression=\"" + expression +
           "\" x=\"0\" y=\"0\" height=\"18\" width=\"50\")";
  };
  const int steps = maxExpressionDepth - 20;
  PropertyFixture fixture("release 8; vantile(units=1) detail(height=20) table(column=(type=char(5) name=b dbname=\"b\")) data(\"b\")" +
                          field("inner", "max(" + chain("b", "+'x'", steps) + ")") + field("middle", chain("max(b)", "+'x'", steps)) +
                          field("outer", chain("describe('evaluate(~~'middle~~',1)')", "+'x'", steps)) +
                          field("twice", "'<' + describe('evaluate(~~'twice~~',1)') + describe('evaluate(~~'twice~~',1)') + '>'"));
  fixture.settle();
  EXPECT_EQ(fixture.describe("evaluate('len(inner)', 1)"), std::to_string(steps + 1));
  EXPECT_EQ(fixture.describe("evaluate('len(outer)', 1)"), std::to_string(steps));
  EXPECT_EQ(fixture.describe("evaluate('twice', 1)"), "<>");
}

TEST(Describe, CurrentRowIsNullWithoutRows) {
  const PropertyFixture fixture("release 8; table(column=(type=long name=a dbname=\"a\"))");
  EXPECT_EQ(fixture.describe("evaluate('isnull(currentrow())', 1)"), "true");
}

TEST(Describe, SyntaxAfterManyChangesCompilesToTheSameVantile) {
  const PropertyFixture fixture(staffDefinition);
  for (int i = 0; i < 50; i++) {
    const std::string number = std::to_string(i);
    const std::string statements[] = {
        "create text(band=detail name=t" + number + " text=\"" + number + "\" x=\"" + number + "\" y=\"0\" height=\"9\" width=\"9\")",
        "t" + std::to_string(i - 1) + ".text='a \"~~b\\ ~'" + number + "'",
        "sal.x='" + number + "\tif(sal > " + number + ", 1, 2)'",
        "destroy t" + std::to_string(i - 3),
        "vantile.table.filter='sal < 1" + number + "0'",
    };
    EXPECT_EQ(fixture.modify(statements[i % 5]), "done") << statements[i % 5];
  }
  const std::string syntax = fixture.describe("vantile.syntax vantile.syntax.data");
  const PropertyFixture again(syntax);
  EXPECT_EQ(again.describe("vantile.syntax vantile.syntax.data"), syntax);
}

TEST(Describe, ScrollPositionsFollowTheWindow) {
  std::string rows =
      "release 8; vantile(units=1) header(height=0) detail(height=20) table(column=(type=long name=a dbname=\"a\")) "
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"18\" width=\"50\") data(";
  for (int i = 0; i < 100; i++) rows += std::to_string(i) + " ";
  const PropertyFixture fixture(rows + ")", {300, 201}, VNS_VSCROLL);
  EXPECT_EQ(fixture.describe("vantile.lastrowonpage vantile.verticalscrollmaximum"), "10\n1800");
  EXPECT_EQ(fixture.modify("vantile.verticalscrollposition=400"), "done");
  EXPECT_EQ(fixture.describe("vantile.firstrowonpage vantile.verticalscrollposition vantile.syntax.modified"), "21\n400\nno");
  EXPECT_EQ(fixture.modify("vantile.zoom=200"), "done");
  EXPECT_EQ(fixture.describe("vantile.firstrowonpage vantile.lastrowonpage"), "21\n25");
  EXPECT_EQ(fixture.modify("vantile.zoom=1001"), "14");
}

}  // namespace
}  // namespace vn
