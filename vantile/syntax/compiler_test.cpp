#include "vantile/syntax/compiler.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "vantile/expr/expression.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/writer.h"

namespace vn {
namespace {

constexpr std::string_view positionProperties = " x=\"1\" y=\"2\" height=\"3\" width=\"4\"";
constexpr std::string_view definitionStart =
    "release 8; vantile(processing=0 rows_per_detail=2) table("
    "column=(type=char(9) name=a dbname=\"a\") column=(type=long name=b dbname=\"b\") column=(type=time name=t dbname=\"t\") "
    "column=(type=datetime name=d dbname=\"d\") column=(type=blob name=p dbname=\"p\") column=(compute=\"b * 2\" name=twice))\n";

// Compiles the statements after a table with columns of several types.
CompileResult compile(std::string_view statements) { return compileSyntax(std::string(definitionStart) + std::string(statements)); }

// Replaces each @ by the four properties that give an object its position.
std::string withPosition(std::string_view statement) {
  std::string text(statement);
  for (std::size_t found = text.find('@'); found != std::string::npos; found = text.find('@', found))
    text.replace(found, 1, positionProperties);
  return text;
}

TEST(Compiler, AcceptsReleases2To8AfterExportLines) {
  for (const char* valid : {"release 8;", "RELEASE 2;", "$KQExport a\r\n$KQExport b\nrelease 8; combine()"})
    EXPECT_TRUE(compileSyntax(valid).vantile) << valid;
  for (const char* invalid : {"release 9;", "release 1;", "release 8", "vantile()", "$KQExport release 8;"})
    EXPECT_EQ(compileSyntax(invalid).error, "Vantile syntax has incorrect release number.") << invalid;
  EXPECT_TRUE(compileSyntax("").error.empty());
}

TEST(Compiler, AcceptsUnusualStatements) {
  const std::string_view valid[] = {
      "combine()",
      "VANTILE = (Processing = (5) color=-1 richtext.wordwrap=no print.copies=0)",
      "text(band=HEADER[1] @ text='~65' slideup=off moveable=(-1) html.linktarget=\"t\")",
      "oval(band=summary @)",
      "oval(band=summary x=\"2147483647\" y=\"0\" width=\"99999999999\" height=\"-1\")",
      "column(id=1 row_in_detail=2 @ ddlb.limit=0 edit.imemode=1 editmask.spinincr=2)",
      "tableblob(id=5 @ band=detail table=\"t\" keyclause=\"k\" clientname=\"'c'\" template=\"x\")",
      "report(band=detail @ moveable=1 nest_arguments=())",
      "bitmap(band=detail @ html.linkargs=\"a=if(b = 1, 2, 3)|c='x|y'\")",
      "data()",
      "vantile(processing=7) summary(color=\"255\" pointer=\"Cross!\")",
  };
  for (const std::string_view statement : valid) EXPECT_EQ(compile(withPosition(statement)).error, "") << statement;
}

TEST(Compiler, RefusesInvalidStatements) {
  const std::string_view invalid[] = {
      "vantile(units=4)",
      "vantile(processing=8)",
      "vantile(print.orientation=-1)",
      "vantile(print.paper.size=32001)",
      "vantile(rows_per_detail=0)",
      "vantile(row.resize=-1)",
      "vantile(label.shape=star)",
      "vantile(header.height=1)",
      "vantile(units 1)",
      "detail[2](height=1)",
      "detail(text=\"only in rich text\")",
      "tablecolumn(type=long)",
      "combine(a)",
      "sparse()",
      "group(level=1)",
      "group(level=0 by=(\"a\"))",
      "group(level=1 by=(0))",
      "group(level=1 by=(7))",
      "table(column=(type=long dbname=\"a\"))",  // There already is a table.
      "text(band=detail @)",
      "text(@ text=\"no band\")",
      "text(band=footer[2] @ text=\"\")",
      "text(band=header.1 @ text=\"no such group\")",
      "text(band=detail @ text=\"\" righttoleft=1)",
      "text(band=detail @ text=\"\" slideup=yes)",
      "text(band=detail x=\"1\" text=\"\")",
      "text(band=detail @ text=\"\" type=1)",
      "text(band=detail @ text=\"\" html.linkargs=\"a=1 b=2\")",
      "compute(band=detail @)",
      "compute(@ expression=\"b\")",
      "column(id=7 @)",
      "column(id=1)",
      "column(id=1 row_in_detail=3 @)",
      "column(id=1 @ accelerator=\"ab\")",
      "column(id=1 @ ddlb.limit=0 edit.autoselect=yes)",
      "column(id=1 @ checkbox.text=\"x\" edit.imemode=1)",
      "column(id=1 @ checkbox.text=\"x\" checkbox.on=\"1\")",
      "column(id=1 @ ddvn.name=x)",
      "tableblob(id=1 @ band=detail table=\"t\" keyclause=\"k\" clientname=\"'c'\" template=\"x\")",  // Column 1 is not a blob.
      "tableblob(id=5 @ band=detail table=\"t\" keyclause=\"k\" clientname=\"'c'\")",
      "report(band=detail @ nest_arguments=(\"a\"))",
      "graph(band=detail @ title.dispattr.color=\"1\")",
      "data('a', 'no number')",
      "data('a', 1, 2024-02-28)",
      "htmltable(border=1)",
      "vantile(processing=7) footer(color=\"255\")",
      "header[3]() text(band=header[2] @ text=\"\")",
      "column(id=1 @ editmask.spinincr=1 edit.limit=1)",
  };
  for (const std::string_view statement : invalid) EXPECT_FALSE(compile(withPosition(statement)).vantile) << statement;
}

TEST(Compiler, RefusesInvalidTables) {
  const std::string column = "column=(type=long name=a dbname=\"a\")";
  const std::string invalid[] = {
      "column=(type=char dbname=\"a\")",
      "column=(type=long name=a)",
      "column=(name=a dbname=\"a\")",
      column + "updatewhere=3",
      column + "data.storage=tape",
      column + "retrieve=\"select :x\"",
      column + "retrieve=\"select :x\" arguments=((\"y\", number))",
      column + "arguments=((\"y\" number))",
      column + "crosstabdata(-1)=\"a\"",
      column + "crosstabdata(1001)=\"a\"",
      column + "insert.method.arguments=((\"n\", ORIG))",
      "workcolumn=(type=long dbname=\"a\")",
      [&] {
        std::string many;
        for (int i = 0; i < 1001; ++i) many += column;
        return many;
      }(),
  };
  for (const std::string& table : invalid) EXPECT_FALSE(compileSyntax("release 8; table(" + table + ")").vantile) << table.substr(0, 99);
}

TEST(Compiler, ReportsThePositionOfTheFirstError) {
  const struct {
    const char* text;
    const char* error;
  } cases[] = {
      {"release 8;\nnonsense(a=1)", "Line 2  Column 9: incorrect syntax."},  // The position is after the unknown word.
      {"release 8;\r\nvantile(units=1\r\n  color=red) nonsense", "Line 3  Column 9: incorrect syntax."},
  };
  for (const auto& [text, error] : cases) EXPECT_EQ(compileSyntax(text).error, error);
}

TEST(Compiler, ExplainsTheMistake) {
  const std::string table = "table(column=(type=long name=a dbname=\"a\")) ";
  const struct {
    std::string statements;
    const char* mistake;
  } cases[] = {
      {"label(x=\"1\")", "there is no statement label"},
      {"/* note */", "a statement such as text( must follow; there are no comments"},
      {"text(colour=\"255\")", "there is no property colour here"},
      {"text(x=20)", "x needs quotes"},
      {"detail(height=\"20\")", "height must have no quotes"},
      {"text(band=detial)", "band cannot be detial"},
      {"text(band=detail x=\"1\", y=\"1\")", "properties are separated by blanks, not by commas"},
      {"detail(height=20", "a closing parenthesis is missing"},
      {"detail(height=20 text(band=detail", "there is no property text here, or a closing parenthesis is missing before text"},
      {"table(column=(type=decimal name=a))", "decimal needs its places, as in decimal(2)"},
      {"table(column=(type=long dbname=\"a\") arguments=(\"id\", number))", "arguments needs another pair of parentheses"},
      {"data(5)", "data must follow the table"},
      {table + "data(5, six)", "column a cannot have this value"},
      {table + "group(level=1 by=\"a\")", "by needs parentheses"},
      {table + "group(level=1 by=1)", "by needs parentheses"},
      {table + "group(level=0 by=(1))", "level is missing or 0"},
      {table + "group(level=1 by=(7))", "the table has no column 7"},
      {table + "group(level=1 by=(a))", "by cannot contain a"},
      {"text(band=header[9])", "band cannot be header[9]"},
      {"vantile(print.orientation=-1)", "print.orientation cannot be -1"},
      {table + "column(id=1 ddlb.limit=5 edit.autoselect=yes)",
       "edit.autoselect belongs to another edit style than the properties before it"},
      {table + "column(x=\"1\")", "id is missing"},
      {table + "column(id=1 x=\"1\")", "x, y, width and height are required"},
      {table + "column(id=2)", "id cannot be 2"},
      {table + "column(edit.format=\"0\" id=1", "id must come before edit.format"},
      {table, ""},
  };
  for (const auto& [statements, mistake] : cases) EXPECT_EQ(compileSyntax("release 8; " + statements).mistake, mistake) << statements;
}

template <class T>
const T& objectNamed(const CompileResult& compiled, std::string_view name) {
  return dynamic_cast<const T&>(*compiled.vantile->findObject(name));
}

TEST(Compiler, ResolvesForwardReferences) {
  const CompileResult compiled = compile(
      withPosition("compute(name=first band=detail @ expression=\"second + 1\") compute(name=second band=detail @ expression=\"third + 1\")"
                   "compute(name=third band=detail @ expression=\"b\") compute(name=lost band=detail @ expression=\"nothing + 1\")"
                   "text(name=wrong band=detail visible=\"1\tb +\" @ text=\"\")"));
  ASSERT_TRUE(compiled.vantile);
  for (const char* name : {"first", "second", "third"}) EXPECT_TRUE(objectNamed<VnCompute>(compiled, name).expression->expression) << name;
  EXPECT_FALSE(objectNamed<VnCompute>(compiled, "lost").expression->expression);
  EXPECT_EQ(objectNamed<VnText>(compiled, "wrong").visible->source, "1\tb +");
}

TEST(Compiler, DerivesDefaultsFromTypesAndStyles) {
  const CompileResult compiled = compile(withPosition(
      "column(id=1 @) column(id=3 @) column(id=4 @) compute(name=c band=detail @ expression=\"b + 1\") compute(name=ct band=detail @ "
      "expression=\"t\")"
      "compute(name=cd band=detail @ expression=\"max(d for all)\") compute(name=day band=detail @ expression=\"today()\")"
      "compute(name=other band=detail @ expression=\"if(b = 1, relativedate(2024-02-28, 1), date(d))\")"
      "column(name=box id=2 @ checkbox.text=\"Yes/No\" checkbox.on=\"Y\" checkbox.off=\"N\") column(name=lim id=1 @ edit.limit=40000)"));
  ASSERT_TRUE(compiled.vantile);
  EXPECT_EQ(objectNamed<VnColumnObject>(compiled, "a").format->source, "[general]");
  EXPECT_EQ(objectNamed<VnColumnObject>(compiled, "t").format->source, "[time]");
  EXPECT_EQ(objectNamed<VnColumnObject>(compiled, "d").format->source, "[shortdate] [time]");
  EXPECT_EQ(objectNamed<VnCompute>(compiled, "c").format->source, "[general]");
  EXPECT_EQ(objectNamed<VnCompute>(compiled, "ct").format->source, "[time]");
  EXPECT_EQ(objectNamed<VnCompute>(compiled, "cd").format->source, "[shortdate] [time]");
  EXPECT_EQ(objectNamed<VnCompute>(compiled, "day").format->source, "[general]");
  EXPECT_EQ(objectNamed<VnCompute>(compiled, "other").format->source, "[general]");
  EXPECT_EQ(compiled.vantile->table->columns[1].values, "Yes//No\tY/Yes//No\tN");
  EXPECT_EQ(std::get<VnEdit>(objectNamed<VnColumnObject>(compiled, "lim").style).limit, 32000);
  EXPECT_EQ(objectNamed<VnCompute>(compiled, "ct").computeId, objectNamed<VnCompute>(compiled, "c").computeId + 1);
}

TEST(Compiler, ComputedTableColumnsBecomeComputedFields) {
  const CompileResult compiled = compileSyntax(
      "release 8; table(column=(type=long name=a dbname=\"a\") column=(compute=\"a * 2\" name=twice) column=(type=long name=b "
      "dbname=\"b\"))" +
      withPosition("text(name=before band=detail @ text=\"\") column(id=2 moveable=1 @ color=\"9\") column(id=3 @)"));
  ASSERT_TRUE(compiled.vantile);
  ASSERT_EQ(compiled.vantile->table->columns.size(), 2u);
  const auto& objects = compiled.vantile->detail.objects;

  // The field has the position of the column object in the band.
  const auto* twice = cast<VnCompute>(objects[1].get());
  ASSERT_TRUE(twice && twice->expression->expression);
  EXPECT_TRUE(twice->name.empty() && twice->moveable && twice->color.integer() == 9);
  EXPECT_EQ(objectNamed<VnColumnObject>(compiled, "b").column.value, 2);
}

TEST(Compiler, ParsesDataOfEveryType) {
  const CompileResult compiled = compile("data('x', -5, 10:30, 2024-02-28 null, 7 null 2024-02-28 10:30:00 'last')");
  ASSERT_TRUE(compiled.vantile);

  // A row has a positionProperties for each column that is not computed, even for the blob, which takes no value.
  const auto& rows = compiled.vantile->table->data;
  ASSERT_EQ(rows.size(), 3u);
  for (const auto& row : rows) EXPECT_EQ(row.size(), 5u);
  EXPECT_EQ(std::get<std::string>(rows[0][0]), "x");
  EXPECT_EQ(std::get<std::int64_t>(rows[0][1]), -5);
  EXPECT_EQ(std::get<VnDateTime>(rows[0][2]).minute, 30);
  EXPECT_EQ(std::get<VnDateTime>(rows[0][3]).year, 124);
  EXPECT_TRUE(std::holds_alternative<std::monostate>(rows[1][0]) && std::holds_alternative<std::monostate>(rows[1][2]));
  EXPECT_EQ(std::get<VnDateTime>(rows[1][3]).hour, 10);
  EXPECT_EQ(std::get<std::string>(rows[2][0]), "last");
}

// A text without an index uses the previous index.
TEST(Compiler, CrosstabTextsMayComeInAnyOrder) {
  const CompileResult compiled = compileSyntax("release 8; table(crosstabdata(2)=\"c\" crosstabdata(0)=\"a\" crosstabdata=\"b\")");
  ASSERT_TRUE(compiled.vantile);
  EXPECT_EQ(compiled.vantile->table->crosstabData, (std::vector<std::string>{"b", "", "c"}));
}

TEST(Compiler, BindsUpdateArgumentsToColumns) {
  const CompileResult compiled = compileSyntax(
      "release 8; table(column=(compute=\"1\" name=gone) column=(type=long name=a dbname=\"t.a\") column=(type=long name=b dbname=\"t.a\")"
      "insert.method=\"p\" insert.method.arguments=((\"x\", COLUMN=(\"t.a\", NEW, IN)), (\"y\", COMPUTE=(\"a\")), (\"z\", COLUMN=(\"a\", "
      "ORIG, OUT))))");
  ASSERT_TRUE(compiled.vantile);
  std::vector<int> columns;
  for (const VnUpdateArgument& argument : compiled.vantile->table->insertMethod.arguments) columns.push_back(argument.column);
  EXPECT_EQ(columns, (std::vector{2, 0, 1}));  // Of two columns with the same name, the last is bound.
}

TEST(Compiler, SortsHeadersAndGroups) {
  const CompileResult compiled = compile(
      "header[3](height=3) header[2](height=2) header(height=1) group(level=5 by=(\"b\") header.height=5) group(level=2 by=(1) "
      "header.height=2)" +
      withPosition("text(name=x band=header[3] @ text=\"\") text(name=y band=trailer.5 @ text=\"\")"));
  ASSERT_TRUE(compiled.vantile);
  const VnInstance& vantile = *compiled.vantile;
  for (int i = 0; i < 3; ++i) EXPECT_EQ(vantile.headers[i]->height, i + 1);
  EXPECT_EQ(vantile.groups[0]->header.height, 2);
  EXPECT_EQ(vantile.groups[0]->by.keys[0]->source, "a");
  EXPECT_EQ(vantile.findObject("x")->band, vantile.headers[2].get());
  const std::string text = writeSyntax(vantile);
  EXPECT_NE(text.find("text(name=y band=trailer.2 "), std::string::npos);
  EXPECT_EQ(writeSyntax(*compileSyntax(text).vantile), text);
}

TEST(Compiler, HeadersKeepTheirNumbers) {
  const CompileResult compiled = compile(
      withPosition(R"(header(height=9) header[3](height=7) header(color="255") header[3](height=5) text(band=header[3] @ text=""))"));
  ASSERT_TRUE(compiled.vantile);

  // A second statement for a header replaces all its settings.
  const std::string text = writeSyntax(*compiled.vantile);
  EXPECT_NE(text.find("header[1](height=0 color=\"255\" )\r\nheader[3](height=5 )\r\nsummary("), text.npos) << text;
  EXPECT_NE(text.find("text(band=header[3] "), text.npos) << text;
}

TEST(Compiler, SelectsTheEditStyleFromItsKeywords) {
  const struct {
    const char* keywords;
    const char* property;
    const char* expected;
  } cases[] = {
      {"editmask.useformat=yes", "edit.limit", "0"},
      {"editmask.useformat=yes editmask.mask='#'", "editmask.useformat", "yes"},
      {"edit.limit=3 editmask.spinincr=2", "editmask.spinincr", "2"},
      {"ddlb.limit=3 editmask.spinincr=2", "ddlb.limit", "3"},
      {"editmask.imemode=4 ddlb.limit=3 edit.imemode=1", "ddlb.imemode", "0"},
      {"ddlb.imemode=4 edit.imemode=1 ddlb.limit=3", "ddlb.imemode", "4"},
      {"ddvn.name=D_Dept ddvn.datacolumn=Id ddvn.displaycolumn=b", "ddvn.name", "D_Dept"},
  };
  for (const auto& [keywords, property, expected] : cases) {
    const CompileResult compiled = compile(withPosition("column(id=1 @ " + std::string(keywords) + ")"));
    ASSERT_TRUE(compiled.vantile) << keywords;

    const PropertyEntry& entry = *propertiesOf(VnObjectType::column).find(property);
    EXPECT_EQ(formatProperty(*compiled.vantile, entry, *compiled.vantile->findObject("a")), expected) << keywords;
  }
}

TEST(Compiler, StoresRealsWithTheirShortestDigits) {
  const std::string table = R"(release 8; table(column=(type=real dbname="r")))";
  EXPECT_EQ(std::get<double>(compileSyntax(table + "data(0.1)").vantile->table->data[0][0]), 0.1);
  EXPECT_FALSE(compileSyntax(table + "data(1e39)").vantile);
}

TEST(Compiler, LaterSettingsReplaceEarlierOnesButKeepTexts) {
  vm::HostContext host;
  host.noPrompts = true;
  EXPECT_TRUE(compileSyntax("release 8;", &host).vantile->noUserPrompt);
  const CompileResult compiled =
      compileSyntax("release 8; vantile(units=2 message.title=\"T\" processing=1) vantile(grid.color=65280)", &host);
  ASSERT_TRUE(compiled.vantile);
  EXPECT_EQ(compiled.vantile->units, 0);
  EXPECT_EQ(compiled.vantile->messageTitle, "T");
  EXPECT_EQ(compiled.vantile->gridColor, -256);
  EXPECT_FALSE(compiled.vantile->noUserPrompt || compiled.vantile->selectedMouse);
}

TEST(Compiler, RenamesColumnsAfterCrosstabSourceNames) {
  const auto columnsWith = [](std::string_view names) {
    const CompileResult compiled = compileSyntax(
        "release 8; vantile(processing=4) table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\"))"
        "crosstab(band=foreground values=\"sum(qty for crosstab)\" sourcenames=\"" +
        std::string(names) + "\")");
    const auto& columns = compiled.vantile->table->columns;
    return columns[0].name + " " + columns[1].name;
  };
  EXPECT_EQ(columnsWith("dept, qty,"), "dept qty");
  const std::string tooLong = "dept," + std::string(41, 'q');
  for (const std::string_view invalid : {"dept ,qty", "dept", "dept,DEPT", "dept,data", "dept,1st", "a,,b", tooLong.c_str()})
    EXPECT_EQ(columnsWith(invalid), "a b") << invalid;
}

TEST(Compiler, CreatesObjectsInACompleteVantile) {
  const CompileResult compiled = compile(withPosition("group(level=7 by=(1)) text(name=old band=detail @ text=\"\")"));
  ASSERT_TRUE(compiled.vantile);
  const std::string before = writeSyntax(*compiled.vantile);
  for (const char* invalid : {"text(name=old band=detail @ text=\"\")", "text(band=detail)", "column(id=2 @ checkbox.text=\"x\")",
                              "header(height=1)", "text(band=detail @ text=\"\" "}) {
    const std::string text = withPosition(invalid);
    vm::Tokenizer tokens(text);
    EXPECT_FALSE(createObject(*compiled.vantile, tokens)) << invalid;
  }
  EXPECT_EQ(writeSyntax(*compiled.vantile), before);
  const std::string text = withPosition("compute(name=new band=header.1 @ expression=\"b + 1\") more");
  vm::Tokenizer tokens(text);
  const auto* created = cast<VnCompute>(createObject(*compiled.vantile, tokens));
  ASSERT_TRUE(created && created->expression->expression);
  EXPECT_EQ(created->band, &compiled.vantile->groups[0]->header);
  EXPECT_TRUE(tokens.take(vm::TokenKind::word, "more"));
}

}  // namespace
}  // namespace vn
