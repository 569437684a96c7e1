#include "vantile/storage/image/image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/quoting.h"
#include "platform/files/file.h"
#include "platform/testing/seededruns.h"
#include "vantile/expr/operations/table.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/store/row.h"
#include "vantile/storage/image/blocks.h"
#include "vantile/storage/image/fieldreader.h"
#include "vantile/storage/image/fieldwriter.h"
#include "vantile/storage/olebytes.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/datastatement.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/testing/samplefiles.h"
#include "vantile/syntax/writer.h"

namespace vn::image {
namespace {

constexpr ByteOrder bothOrders[] = {ByteOrder::little, ByteOrder::big};

const std::string position = R"( x="1" y="2" width="3" height="4" )";

const std::string fourTypesTable =
    R"(table(column=(type=long name=qty dbname="t.qty" key=yes) column=(type=char(9) name=city dbname="t.city")
    column=(type=date name=due dbname="t.due") column=(type=time name=at dbname="t.at") column=(type=blob name=scan dbname="t.scan") )";

// The shortest statement of each type of object, without its closing parenthesis.
const std::vector<std::string> objectStatements = {
    "bitmap(band=footer html.link=\"a\"" + position,
    "column(id=1 html.link=\"a\"" + position,
    "compute(band=footer html.link=\"a\" expression=\"qty\"" + position,
    "ellipse(band=background" + position,
    R"(line(band=header x1="1" y1="2" x2="3" y2="4" )",
    "rectangle(band=summary" + position,
    "roundrectangle(band=detail" + position,
    "text(band=header html.link=\"a\" text=\"a\"" + position,
    R"(tableblob(band=detail id=5 table="t" keyclause="k" clientname="1" template="t")" + position,
    "graph(band=detail" + position,
    "crosstab(band=foreground ",
    "report(band=detail" + position,
    "ole(band=detail" + position,
    "button(band=detail" + position,
    "groupbox(band=detail" + position,
};

std::unique_ptr<VnInstance> compiled(const std::string& statements, vm::HostContext* host = nullptr) {
  CompileResult result = compileSyntax("release 8;" + statements, host);
  if (!result.vantile) throw std::invalid_argument(result.error + "\n" + statements);
  return std::move(result.vantile);
}

std::unique_ptr<VnInstance> reloaded(const VnInstance& vantile, ByteOrder order = ByteOrder::little) {
  auto copy = readImage(writeImage(vantile, order).value(), vantile.host);
  if (!copy) throw std::invalid_argument("the image is refused:\n" + writeSyntax(vantile));
  return copy;
}

// Lists every property with its value, including those that the written syntax leaves out, and then the data rows.
std::string allPropertiesOf(const VnInstance& vantile) {
  std::string text;
  const auto list = [&](const PropertyTable& table, const Record& record) {
    for (const PropertyEntry& property : table.entries())
      if (const auto value = formatProperty(vantile, property, record)) text += property.name + "=" + *value + "\n";
  };

  list(vantileProperties(), vantile);
  list(sparseProperties(), vantile);
  list(htmlSettingsProperties(), vantile);
  for (const VnBand* band : vantile.bands())
    if (band->kind != VnBand::background && band->kind != VnBand::foreground) list(bandProperties(band->kind), *band);
  for (const auto& group : vantile.groups) list(groupProperties(), *group);
  forEachObject(vantile, [&](const VnObject& object) { list(propertiesOf(object.type), object); });
  if (!vantile.table) return text;

  list(tableProperties(), *vantile.table);
  for (const std::vector<DbValue>& row : vantile.table->data)
    for (std::size_t i = 0; i < row.size(); ++i) text += dataLiteral(cellOf(row[i]), vantile.table->columns[i].type.type) + "\n";
  return text;
}

void expectRoundTrip(const VnInstance& vantile) {
  for (const ByteOrder order : bothOrders) EXPECT_EQ(allPropertiesOf(*reloaded(vantile, order)), allPropertiesOf(vantile));
}

// Returns values, other than the default, that a definition can give the property.
std::vector<std::string> valuesFor(const PropertyEntry& property) {
  if (property.hasType<bool>() || property.hasType<int>() || property.hasType<LabelShape>()) {
    const int value = property.hasType<LabelShape>() ? int(LabelShape::oval) : property.hasType<int>() ? 2 : !property.defaultValue;
    return {formatScalar(VnInstance(), property, value)};
  }
  if (property.hasType<char>()) return {"\"\xE9\"", "\"~\"\""};
  if (property.hasType<SlideUp>()) return {"allabove", "directlyabove"};
  if (property.hasType<TextCase>()) return {"upper", "lower"};
  if (property.hasType<MethodType>()) return {"SP"};
  if (property.hasType<DataStorage>()) return {"disk"};
  if (property.hasType<VnBand*>()) return {"header[3]", "trailer.1", "foreground"};
  if (property.hasType<VnColumnNumber>()) return {"5"};
  if (property.hasType<VnColumnType>()) return {"char(70000)", "char(0)", "decimal(3)", "timestamp"};
  if (property.hasType<VnGroupBy>()) return {R"(("city" "qty * 2"))"};
  if (property.hasType<VnSortList>() || property.hasType<VnGroupSort>()) return {"\"city A, qty * 2 D\"", "\"no such (\""};
  if (property.hasType<VnNestArguments>()) return {R"((("qty"), ("'~"'")))"};
  if (property.hasType<VnLinkArguments>()) return {"\"a=qty|b=2\""};
  if (property.hasType<std::vector<VnColumn>>()) return {R"((type=real dbname=""))"};
  if (property.hasType<std::vector<VnRetrieveArgument>>()) return {R"((("a", datetime), ("b", numberlist)))"};
  if (property.hasType<std::vector<VnUpdateArgument>>())
    return {R"((("a", COLUMN=("t.qty", ORIG, INOUT)), ("b", COMPUTE=("c")), ("c", EXPRESSION=("1 + 2")), ("d", UNUSED)))"};
  if (property.hasType<ListAttr>()) return {"\"qty, city, due, at, qty > 1\"", "\"1 +\""};
  if (property.name == "update") return {"\"other\""};
  if (!isQuoted(property) && property.hasType<std::string>()) return {"word"};
  return {"\"7\tqty * 2\"", R"("a ~" ~~ \ b")", "\"\""};
}

// Appends each property of the table in turn to the unfinished statement `before`, and checks that the image preserves the definition.
void expectEachPropertyPreserved(const PropertyTable& table, const std::string& before, const std::string& after = ")") {
  // A bare prefix is no property, and the other two belong to one print job.
  const std::set<std::string> notStored = {"insert.", "update.", "delete.", "print.filename", "print.page.range"};

  // The keywords without which an edit style is incomplete.
  const std::map<std::string_view, std::string> styleKeywords = {
      {"checkbox.", R"( checkbox.text="t" checkbox.on="1" checkbox.off="0" )"},
      {"ddvn.", " ddvn.name=a ddvn.datacolumn=b ddvn.displaycolumn=c "},
      {"editmask.", " editmask.spin=no "},
  };

  for (const PropertyEntry& property : table.entries()) {
    if (notStored.contains(property.name) ||
        property.options.has(PropertyFlag::richTextOnly) != (before.find("processing=7") != before.npos))
      continue;

    const auto style = styleKeywords.find(property.editStyle ? property.editStyle->name : "");
    for (const std::string& value : valuesFor(property)) {
      const std::string pair = " " + property.name + "=" + value;
      SCOPED_TRACE(pair);
      const auto vantile = compiled(before + (style != styleKeywords.end() ? style->second : "") + pair + after);
      EXPECT_EQ(allPropertiesOf(*reloaded(*vantile)), allPropertiesOf(*vantile))
          << "The image does not hold the property. Add its keyword to the end of `newerKeywords` in vantile/storage/image/layouts.cpp.";
    }
  }
}

// A property that no layout names fails here, and so do two properties that share a field.
TEST(Image, PreservesEachPropertyOfEachObject) {
  const std::string frame = "vantile(rows_per_detail=2) header[3]()" + fourTypesTable + ") group(level=1 by=(1))";
  ASSERT_EQ(objectStatements.size(), objectTypeCount);
  for (std::size_t type = 0; type < objectTypeCount; ++type)
    expectEachPropertyPreserved(propertiesOf(VnObjectType(type)), frame + objectStatements[type]);
}

TEST(Image, PreservesEachPropertyOfTheOtherStatements) {
  const std::string table = fourTypesTable + ")";
  const std::string methods = R"(update="t" insert.method="i" update.method="u" delete.method="d")";
  expectEachPropertyPreserved(vantileProperties(), table + "crosstab(band=foreground) vantile(");
  expectEachPropertyPreserved(vantileProperties(), "vantile(processing=7");
  expectEachPropertyPreserved(tableProperties(), fourTypesTable + methods, ")");
  expectEachPropertyPreserved(columnProperties(), fourTypesTable + "column=(type=long dbname=\"x\"", "))");
  expectEachPropertyPreserved(groupProperties(), table + "group(level=1 by=(1)");
  expectEachPropertyPreserved(sparseProperties(), "sparse(");
  expectEachPropertyPreserved(htmlTableProperties(), "htmltable(");
  expectEachPropertyPreserved(htmlGenProperties(), "htmlgen(");
  expectEachPropertyPreserved(bandProperties(VnBand::summary), "summary(");
  for (const std::string band : {"header(", "footer(", "detail("}) {
    const PropertyTable& properties = bandProperties(band == "detail(" ? VnBand::detail : VnBand::header);
    expectEachPropertyPreserved(properties, band);
    expectEachPropertyPreserved(properties, "vantile(processing=7)" + band);
  }
}

// Returns a call with the most arguments that the function takes.
std::string callOf(const Operation& function) {
  struct Argument {
    ResultType type;
    std::string_view column;
    std::string_view literal;
  };
  constexpr Argument arguments[] = {{ResultType::number, "qty", "1"},     {ResultType::text, "city", "'a'"},
                                    {ResultType::date, "due", ""},        {ResultType::time, "at", ""},
                                    {ResultType::boolean, "qty > 1", ""}, {ResultType::bitmap, "bitmap('a')", ""}};

  std::string call = std::string(function.name) + "(";
  std::string_view text;
  for (int i = 0; i < function.maxArguments; ++i) {
    const Parameter& parameter = function.parameters[i];
    const auto argument =
        std::ranges::find_if(arguments, [&](const Argument& each) { return isInSet(each.type, parameter.acceptedTypes); });
    if (argument != std::end(arguments)) text = parameter.requiredKind == NodeKind::literal ? argument->literal : argument->column;
    call.append(i > 0 ? ", " : "").append(text);
  }
  return call + ")";
}

std::string computeStatement(std::string_view expression) {
  return "compute(band=detail" + position + "expression=" + vm::quoteWithTildes(expression) + ")";
}

// The 15 types of objects, the edit styles, a SELECT with arguments, and data rows of every type.
std::string comprehensiveDefinition() {
  std::string text = "header[2](height=5)" + fourTypesTable + R"vn(column=(type=decimal(2) dbname="a") column=(type=real dbname="b")
      column=(type=ulong dbname="c") column=(type=number dbname="d") column=(type=datetime dbname="e")
      retrieve="SELECT ':no' FROM t WHERE qty = :Least OR :least IN (:ids)" arguments=(("ids", numberlist), ("least", number))
      sort="city D" filter="qty > least" update="t" insert.method="p" insert.method.arguments=(("a", EXPRESSION=("1"))))
    data(-7, "Oslo", 2024-02-29, 23:59:58:000001, -12.5, 0.1, 4294967295, 1e300, 1999-12-31 01:02:03, null, "", null)
    group(level=1 by=("city") sort="sum(qty for group 1) D" header.height=9) group(level=2 by=("qty" "due")) sparse(names="city"))vn";
  for (const std::string& statement : objectStatements) text += statement + ")";
  for (const std::string style :
       {"ddlb.sorted=no", "radiobuttons.columns=1", "editmask.mask=\"##\"", "ddvn.name=a ddvn.datacolumn=b ddvn.displaycolumn=c",
        R"(checkbox.text="" checkbox.on="1" checkbox.off="" checkbox.other="")"})
    text += "column(id=2 band=header.2 font.face=\"Arial\"" + position + style + ")";
  return text;
}

TEST(Image, GivesBackTheSyntaxOfEverySampleAndOfEveryFunction) {
  std::string functions;
  for (const OperationTable& table : {numberFunctions, textFunctions, dateFunctions, rowFunctions, aggregateFunctions, crosstabFunctions})
    for (const Operation& function : table)
      if (function.resultType != ResultType::unknown) functions += computeStatement(callOf(function));

  std::vector<std::unique_ptr<VnInstance>> vantiles;
  vantiles.push_back(compiled(comprehensiveDefinition() + functions));
  for (const auto& object : vantiles.front()->detail.objects) {
    const auto* const field = cast<VnCompute>(object.get());
    EXPECT_TRUE(!field || field->expression->expression) << field->expression->source << " does not compile, so its nodes are not written";
  }
  for (const auto& file : sampleDefinitionFiles()) vantiles.push_back(compileSyntax(platform::readFile(file.string()).value()).vantile);

  for (const auto& vantile : vantiles) {
    expectRoundTrip(*vantile);
    std::string added;
    if (vantile->processing != richTextStyle && !vantile->htmlTable) added += "htmltable()\r\n";
    if (vantile->processing != richTextStyle && !vantile->htmlGen) added += "htmlgen()\r\n";
    for (const ByteOrder order : bothOrders) EXPECT_EQ(writeSyntax(*reloaded(*vantile, order)), writeSyntax(*vantile) + added);
  }
}

// The field does not compile, but it can still be named in a sort order.
TEST(Image, KeepsTheDirectionOfASortKeyWithoutAType) {
  const std::string field = "compute(band=detail name=broken" + position + "expression=\"nosuch\")";
  for (const char* order : {"broken D", "broken A", "nosuch D", "nosuch D, qty A"}) {
    const auto vantile = compiled(fourTypesTable + "sort=\"" + order + "\")" + field);
    EXPECT_EQ(reloaded(*vantile)->table->sort.source, vantile->table->sort.source);
    expectRoundTrip(*vantile);
  }
}

TEST(Image, NamesAnUpdateTableForMethodsAndKeepsAMarkInsideSql) {
  EXPECT_EQ(reloaded(*compiled(fourTypesTable + R"(delete.method="d"))"))->table->updateTable, "Stored Procedure");
  expectRoundTrip(*compiled(fourTypesTable + "procedure=\"p '\x01', :a\" arguments=((\"a\", string)))"));
}

TEST(Image, LeavesOutDroppedColumnsAndGeneratedObjects) {
  const auto vantile = compiled(fourTypesTable + ") data(1, \"Oslo\") column(id=1" + position + ") column(id=2" + position +
                                ") rectangle(band=detail" + position + ")");
  vantile->table->columns[0].dropped = true;
  vantile->detail.objects.back()->generated = true;
  vantile->zoom = 150;

  const auto copy = reloaded(*vantile);
  EXPECT_EQ(writeSyntax(*copy), writeSyntax(*vantile) + "htmltable()\r\nhtmlgen()\r\n");
  EXPECT_EQ(std::get<std::string>(copy->table->data.at(0).at(0)), "Oslo");
  EXPECT_EQ(copy->zoom, 150);
}

TEST(Image, ExpressionsKeepTheirColumnsWithoutDroppedOnes) {
  const auto vantile = compiled(R"vn(vantile(units=1 pointer="1~tstring(#3)") detail(height=20 color="2~t#3")
    table(column=(type=long name=first dbname="first") column=(type=long dbname="second" validation="#3 > 0") column=(type=long dbname="third")
          sort="#3 D, #2 A" filter="#2 < 7" update="t" update.method="m" update.method.arguments=(("x", EXPRESSION=("#3"))))
    group(level=1 by=("#2" "#3 + 1") header.height=1 trailer.height=0 header.color="3~t#2")
    compute(band=detail expression="#3 * #2" tag="see #3~tstring(#3)" html.link="a" html.linkargs="a=#3|b=1"
            x="1" y="2" width="3" height="4")
    report(band=detail nest_arguments=(("#2")) x="1" y="2" width="3" height="4")
    graph(band=summary graphtype="7" category="#2" values="sum(#3 for graph)" x="1" y="2" width="3" height="4"))vn");
  vantile->table->columns[0].dropped = true;

  const std::string syntax = writeSyntax(*reloaded(*vantile));
  EXPECT_EQ(syntax, writeSyntax(*vantile) + "htmltable()\r\nhtmlgen()\r\n");
  EXPECT_EQ(syntax.find("#3", syntax.find("see #3") + 6), syntax.npos) << syntax;
}

// The reader meets the fields band by band, which is not the order in which the compiler has numbered them.
TEST(Image, ComputedFieldsKeepTheirNumbers) {
  for (const std::string settings : {"", "vantile(processing=7)"}) {
    std::string statements = settings;
    for (const std::string band : {"detail", "summary", "footer", "header"})
      statements += "compute(expression=\"1\" name=in_" + band + " band=" + band + position + ")";
    const auto vantile = compiled(statements);
    vantile->removeObject(*vantile->findObject("in_summary"));

    const auto copy = reloaded(*vantile);
    const auto numberOf = [&](std::string_view name) { return cast<VnCompute>(copy->findObject(name))->computeId; };
    EXPECT_EQ((std::vector{numberOf("in_detail"), numberOf("in_footer"), numberOf("in_header")}), (std::vector{1001, 1003, 1004}));
    EXPECT_EQ(copy->lastComputeId, 1004);

    // Numbers that would make two fields indistinguishable are not taken over.
    cast<VnCompute>(vantile->findObject("in_footer"))->computeId = 1004;
    EXPECT_EQ(reloaded(*vantile)->lastComputeId, 1003);
  }
}

TEST(Image, KeepsADataValueThatIsNoWholeNumberInALongColumn) {
  const auto vantile = compiled(fourTypesTable + ") data(1, null, null, null, 2)");
  vantile->table->data.at(0).at(0) = 2.5;
  vantile->table->data.at(1).at(0) = 1e300;
  expectRoundTrip(*vantile);
}

TEST(Image, IsNotWrittenIfANumberDoesNotFitItsField) { EXPECT_FALSE(writeImage(*compiled("vantile(print.copies=65536)"))); }

// The image of a definition, with its first object in the detail band.
struct Inspected {
  explicit Inspected(const std::string& statements) : bytes(writeImage(*compiled(statements)).value()) {}

  const std::string bytes;
  BlockReader blocks{bytes};
  const Block object = blocks.block(mainBlock).follow(40).follow(16);
};

TEST(Image, StoresRecordsAtTheirFixedOffsets) {
  const Inspected line(R"(line(band=detail x1="10" y1="10" x2="10" y2="4" moveable=1 slideup=allabove))");
  EXPECT_EQ(line.bytes.substr(0, 8), std::string_view("KVN0800\0", 8));
  EXPECT_EQ(line.bytes.substr(12, 8), std::string_view("\x92\x03\0\0kvn\0", 8));
  EXPECT_EQ(line.object.bytes().size(), 80u);
  EXPECT_EQ(line.object.get<std::uint16_t>(32), 4);
  EXPECT_EQ(line.object.get<std::uint16_t>(34), 0x2100);

  const Block x1 = line.object.follow(64);
  EXPECT_EQ(x1.bytes().size(), 28u);
  EXPECT_EQ(x1.get<std::uint16_t>(0), 36);
  EXPECT_EQ(x1.get<std::int32_t>(20), 10);
  EXPECT_EQ(x1.get<std::uint16_t>(24), 1);
  EXPECT_EQ(line.object.follow(68).get<std::uint16_t>(24), 2);
  EXPECT_EQ(line.object.reference(72), line.object.reference(64));

  const Inspected button("button(band=detail transparentcolor=\"5\" page=\"6\" defaultpicture=yes" + position + ")button(band=detail" +
                         position + ")");
  EXPECT_EQ(button.object.follow(92).text(4), "5");
  EXPECT_EQ(button.object.follow(100).text(4), "6");
  EXPECT_EQ(button.object.get<std::uint16_t>(109), 0x80);
  EXPECT_EQ(button.object.follow(0).reference(36), button.object.reference(36)) << "equal fonts are one block";
}

TEST(Image, LacksTheFieldsThatAreNewerThanIt) {
  const Inspected line(R"(line(band=detail x1="1" y1="1" x2="1" y2="1"))");
  constexpr std::size_t offsetOfNewest = 76;
  RecordLayout layout = layouts().objects[std::size_t(VnObjectType::line)];
  layout.size = offsetOfNewest;

  BlockReader blocks(line.bytes);
  std::string properties;
  FieldReader(blocks).read(properties, Block(blocks, line.object.bytes().substr(0, offsetOfNewest)), layout);
  EXPECT_TRUE(blocks);
  EXPECT_NE(properties.find("x2="), properties.npos);
  EXPECT_EQ(properties.find("y2="), properties.npos);
}

// A version that knows fewer or more of the newer properties still finds those that it shares with the writer, each at its own column.
TEST(Image, ColumnsKeepTheirNewerPropertiesInEveryVersion) {
  const auto vantile = compiled(R"(table(column=(type=long dbname="a" initial="1") column=(type=long dbname="b" initial="2")))");
  const std::vector<VnColumn>& columns = vantile->table->columns;
  const auto field = [](std::size_t position, const char* keyword) {
    return Field{.offset = position * newerFieldSize, .property = columnProperties().find(keyword)};
  };
  const RecordLayout older{.fields = {field(0, "initial")}};
  const RecordLayout newer{.fields = {field(0, "initial"), field(1, "dbname")}};

  const auto reread = [&](const RecordLayout& writerLayout, const RecordLayout& readerLayout) {
    BlockWriter writer(ByteOrder::little);
    const Reference block = writer.add(0);
    for (std::size_t i = 0; i < columns.size(); ++i)
      FieldWriter(writer, *vantile).put({block}, fieldsOfEntry(writerLayout, i + 1, columns.size() + 1), columns[i]);

    const std::string image = writer.finish().value();
    BlockReader reader(image);
    std::string properties;
    for (std::size_t i = 0; i < columns.size(); ++i)
      FieldReader(reader).read(properties, reader.block(block), fieldsOfEntry(readerLayout, i + 1, columns.size() + 1));
    return properties;
  };
  EXPECT_EQ(reread(newer, older), R"(initial="1" initial="2" )");
  EXPECT_EQ(reread(older, newer), R"(initial="1" initial="2" )");
  EXPECT_EQ(reread(newer, newer), R"(initial="1" dbname="a" initial="2" dbname="b" )");
}

TEST(Image, StoresExpressionsAsTreesOfNodes) {
  // The offsets of the references that lead from the root to a node, and what that node must be.
  struct Case {
    std::string_view expression;
    std::vector<std::size_t> path;
    int code;
    std::size_t size;
  };
  constexpr std::string_view choice = "case(qty when 1 to 2, is > 5 then 'a' when 3 then city else 'c')";
  const Case cases[] = {
      {"qty * 2", {}, 48, 12},
      {"qty * 2", {4}, 24, 10},
      {"qty * 2", {8}, 29, 12},
      {"due > 2024-01-01", {4}, 26, 10},
      {"due > 2024-01-01", {8}, 31, 16},
      {"city in ('a', 'b', 'c')", {8}, 250, 20},
      {"city in ('a', 'b', 'c')", {8, 16}, 30, 8},
      {choice, {}, 259, 32},
      {choice, {8}, 30, 8},
      {choice, {16, 12}, 265, 8},
      {choice, {28}, 25, 10},
      {"large(city, qty, 2 for all distinct due)", {}, 210, 24},
      {"large(city, qty, 2 for all distinct due)", {8, 4}, 26, 10},
      {"large(city, qty, 2 for all distinct due)", {20}, 29, 12},
      {"mid(city, 2)", {}, 100, 16},
      {"crosstabsum(1, 2, 'a')", {}, 228, 16},
      {"getrow()", {}, 148, 6},
  };
  for (const auto& [expression, path, code, size] : cases) {
    const Inspected image(fourTypesTable + ")" + computeStatement(expression));
    Block node = image.object.follow(72).follow(8);
    for (const std::size_t offset : path) node = node.follow(offset);
    EXPECT_EQ(node.get<std::uint16_t>(0), code) << expression;
    EXPECT_EQ(node.bytes().size(), size) << expression;
  }
}

TEST(Image, GivesOleObjectsTheirEntriesOfTheCompanion) {
  std::string statements;
  for (const char* index : {"3", "1", "0", "4"}) statements += "ole(band=detail binaryindex=" + std::string(index) + position + ")";

  for (const ByteOrder order : bothOrders) {
    std::string companion;
    platform::ByteWriter out(companion, order);
    for (const std::string_view entry : {"one", "", "three", "cut off"}) {
      out.put(std::uint32_t(entry.size()));
      out.putBytes(entry);
    }
    companion.pop_back();

    const auto vantile = readImage(writeImage(*compiled(statements), order).value(), nullptr, companion);
    std::string contents;
    for (const auto& object : vantile->detail.objects) contents += object->state.get<OleBytes>().contents.value_or("-") + " ";
    EXPECT_EQ(contents, "three one - - ");
  }
}

TEST(Image, RefusesCyclesAndDefinitionsOutOfProportion) {
  // The only object is made its own successor.
  Inspected line(R"(line(band=detail x1="1" y1="1" x2="1" y2="1"))");
  std::string cycle = line.bytes;
  platform::ByteWriter(cycle).putAt(line.object.bytes().data() - line.bytes.data(), line.blocks.block(mainBlock).follow(40).reference(16));
  EXPECT_FALSE(readImage(cycle, nullptr));

  std::string statements;
  for (int i = 0; i < 300; ++i) statements += "rectangle(band=detail tag=\"" + std::string(50000, 'a') + "\"" + position + ")";
  EXPECT_FALSE(readImage(writeImage(*compiled(statements)).value(), nullptr));
}

TEST(Image, RefusesEveryCut) {
  const std::string image = writeImage(*compiled(comprehensiveDefinition())).value();
  for (std::size_t size = 0; size < image.size(); ++size) ASSERT_FALSE(readImage(std::string_view(image).substr(0, size), nullptr)) << size;
}

// The parameter is the seed. The 10,000 changes are spread over several tests, so that each is short under the sanitizers.
using DamagedImage = testing::TestWithParam<int>;
INSTANTIATE_TEST_SUITE_P(Seeds, DamagedImage, testing::Range(1, 5));

TEST_P(DamagedImage, IsRefusedOrLoadsAfterAnyChangedByte) {
  constexpr int changeCount = 2500;
  const std::string image = writeImage(*compiled(comprehensiveDefinition())).value();
  platform::RandomSource random(GetParam());
  int refusedCount = 0;
  for (int i = 0; i < changeCount; ++i) {
    std::string damaged = image;
    const std::size_t offset = random.below(image.size());
    damaged[offset] = char(damaged[offset] ^ (random.oneIn(2) ? 1 << random.below(8) : random.between(1, 255)));
    if (!readImage(damaged, nullptr)) ++refusedCount;
  }
  EXPECT_GT(refusedCount, changeCount / 10);
  EXPECT_LT(refusedCount, changeCount);
}

}  // namespace
}  // namespace vn::image
