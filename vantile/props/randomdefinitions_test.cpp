// A seeded random test of damaged definitions and modify statements. Every definition that compiles is opened in a window and modified at
// random. The window is painted and described along the way, and its written syntax must compile again, as must its image.
//
// To cover a new feature, add a row to `mutations`, to `extraStatements`, to `modifyStatements`, to `windowMessages` or to the values of a
// placeholder.
// platform/testing/seededruns.h explains how to run other seeds. A single run prints the definition and the statements.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/quoting.h"
#include "hostapi/testing/userlocale.h"
#include "include/kqvne80info.h"
#include "platform/testing/seededruns.h"
#include "vantile/props/lookup.h"
#include "vantile/props/testing/propertyfixture.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/storage/image/image.h"
#include "vantile/syntax/datastatement.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/testing/samplefiles.h"
#include "vantile/syntax/writer.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/testing/randomoperations.h"
#include "vantile/window/testing/testtable.h"

namespace vn {
namespace {

constexpr long defaultRuns = 150;
constexpr int statementsPerRun = 24;

using platform::RandomSource;
using Texts = std::vector<std::string>;

// In the texts below, {name} stands for a random one of that placeholder's values. valuesOf adds the placeholders that depend
// on the Vantile: {object}, {column}, {columnNumber}, {objectProperty} and {vantileProperty}.
struct Placeholder {
  std::string_view name;
  Texts values;
};

const Placeholder placeholders[] = {
    {"small", {"0", "1", "2", "3", "4", "5", "6", "7", "20", "100", "900"}},
    {"integer",
     {"{small}", "{small}", "{small}", "-1", "-{small}", "1000", "32766", "40000", "536870912", "1073741824", "-1073741824", "2147483647",
      "-2147483648", "99999999999"}},
    {"band",
     {"detail", "detail", "header", "header[2]", "header[3]", "footer", "summary", "background", "foreground", "header.1", "trailer.1"}},
    {"expression",
     {"{column}",
      "{column}",
      "{object}",
      "#{columnNumber}",
      "{integer}",
      "{column} + {column}",
      "{column} / 0",
      "{column}[-1]",
      "sum({column} for all)",
      "count({column} for group 1)",
      "max({column} for page)",
      "cumulativesum({column} for all)",
      "getrow() * {integer}",
      "page()",
      "pagecount()",
      "rowheight()",
      "today()",
      "now()",
      "least",
      "day",
      "lookupdisplay({column})",
      "gettext()",
      "string({column})",
      "isnull({column})",
      "getrow() > 2",
      "if(getrow() > 1, {integer}, {integer})",
      "if(getrow() > 1, '0.00', '')",
      "bitmap('none.png')",
      "describe('{objectProperty}')",
      "describe('vantile.lastrowonpage')",
      "nosuch()",
      " ",
      "1 +"}},
    {"text",
     {"",
      " ",
      "a",
      "Arial",
      "#,##0.00",
      "[general]",
      "dd/mm/yyyy",
      "###-##",
      "[red]0;;",
      "x/y",
      "A\t1/B\t2/",
      "\t",
      "//",
      "&a",
      "a\r\nb",
      "Cross!",
      "\xE9\x95",
      "{column}\t{column}",
      "{column} A",
      "{column} D, {expression} A",
      "a=1|b={column}"}},
    {"word",
     {"yes", "yes", "no", "upper", "allabove", "directlyabove", "oval", "disk", "SP", "edit", "ddlb", "checkbox", "radiobuttons", "ddvn",
      "editmask", "{band}", "{column}", "fresh"}},
    {"value",
     {"{integer}", "{integer}", "{word}", "{word}", "\"{integer}\"", "\"{text}\"", "\"{text}\"", "\"{expression}\"",
      "\"{small}~t{expression}\"", "\"~t{expression}\"", "({integer})", "()"}},
    {"type", {"char(0)", "char(3)", "number", "real", "long", "ulong", "decimal(18)", "date", "time", "datetime", "timestamp", "blob"}},
    {"position", {R"(x="{integer}" y="{small}" width="{integer}" height="{integer}")", R"(x="{small}" y="0" width="100" height="20")"}},
    {"editStyle",
     {"", "edit.codetable=yes", "edit.password=yes", "ddlb.showlist=yes", "ddlb.allowedit=yes", "radiobuttons.columns={integer}",
      R"(checkbox.text="{text}" checkbox.on="1" checkbox.off="{text}")", R"(editmask.mask="{text}" editmask.spin=yes)",
      "ddvn.name=d ddvn.datacolumn=a ddvn.displaycolumn=b", "bitmapname=yes", "height.autosize=yes slideup=allabove slideleft=yes"}},
    {"objectStatement",
     {R"(text(name=n{small} band={band} {position} text="{text}" border="{small}"))",
      R"(compute(name=n{small} band={band} {position} expression="{expression}"))",
      R"(column(name=n{small} band={band} id={columnNumber} {position} tabsequence={small} {editStyle}))",
      R"(line(name=n{small} band={band} x1="{integer}" y1="{integer}" x2="{integer}" y2="{integer}" pen.width="{integer}"))",
      R"(roundrectangle(name=n{small} band={band} {position} ellipsewidth="{integer}" brush.hatch="{small}"))",
      R"(ellipse(name=n{small} band={band} {position} pen.style="{small}"))",
      R"(button(name=n{small} band={band} {position} text="{text}"))", R"(groupbox(name=n{small} band={band} {position} text="{text}"))",
      R"(bitmap(name=n{small} band={band} {position} filename="{text}"))",
      R"(report(name=n{small} band={band} {position} nest_arguments=(("{expression}"))))", R"(crosstab(band=foreground values="{column}"))",
      R"(tableblob(name=n{small} band={band} id={columnNumber} {position} table="t" keyclause="k" clientname="1" template="t"))"}},
};

// Statements that are appended to a definition.
const Texts extraStatements = {
    "{objectStatement}",
    "{objectStatement}",
    "vantile(units={small} processing={small} rows_per_detail={small})",
    "vantile(units=1 processing={small} print.columns=2 print.columns.width={integer})",
    "header[{small}](height={integer})",
    "detail(height={integer} height.autosize=yes)",
    "footer(height={integer})",
    R"(summary(height={integer} color="0~t{expression}"))",
    R"(group(level={small} by=("{expression}") header.height={integer} trailer.height={small} newpage=yes sort="{expression} D"))",
    R"(group(level={small} by=("{column}" "{expression}") header.height={small} trailer.height={small}))",
    R"(sparse(names="{text}"))",
    R"(htmlgen(pagesize="1~t{expression}"))",
};

// Rows appear several times to make them more likely.
const Texts modifyStatements = {
    "{objectProperty}={value}",
    "{objectProperty}={value}",
    "{objectProperty}={value}",
    "{objectProperty}={value}",
    "{vantileProperty}={value}",
    "{vantileProperty}={value}",
    "{object}.x={integer}",
    "{object}.height={integer}",
    "{object}.font.height={integer}",
    "{object}.visible=\"1~t{expression}\"",
    "{object}.format=\"0~t{expression}\"",
    "{object}.expression=\"{expression}\"",
    "{object}.band={band}",
    "{object}.id={columnNumber}",
    "{object}.edit.style={word}",
    "#{columnNumber}.values=\"{text}\"",
    "vantile.{band}.height={integer}",
    "vantile.zoom={integer}",
    "vantile.verticalscrollposition={integer}",
    "vantile.table.arguments=(('least', number))",
    "vantile.table.arguments=(('least', number), ('day', date))",
    "vantile.table.filter=\"{expression}\"",
    "vantile.table.sort=\"{expression} A\"",
    "create {objectStatement}",
    "create {objectStatement}",
    "create tablecolumn(type={type} name=n{small} dbname='n')",
    "create tablecolumn(compute=\"{expression}\" name=n{small})",
    "#{columnNumber}.initial=\"{text}\"",
    "vantile.rows_per_detail={integer}",
    "vantile.showdefinition={word}",
    "destroy {object}",
    "destroy {object} vantile.verticalscrollposition={small} {objectProperty}={value}",
    "destroy column {column}",
};

// Between the statements the window receives some of these messages, which put the modified definition to work.
const std::vector<unsigned> windowMessages = {
    VNM_SORT,          VNM_FILTER,         VNM_INSERTROW,        VNM_DELETEROW,  VNM_SCROLLNEXTPAGE,
    VNM_SCROLLLASTROW, VNM_SCROLLFIRSTROW, VNM_SCROLLLASTCOLUMN, VNM_ACCEPTTEXT,
};

Texts valuesOf(const std::string& name, const VnInstance& vantile, RandomSource& random) {
  for (const Placeholder& placeholder : placeholders)
    if (placeholder.name == name) return placeholder.values;
  if (name == "vantileProperty") return {"vantile." + random.pick(vantileKeywords())};

  Texts values;
  if (name == "column" || name == "columnNumber") {
    for (int number = 1; const VnColumn* column = columnAt(vantile, number); ++number)
      values.push_back(name == "column" ? column->name : std::to_string(number));
    return values;
  }

  forEachObject(vantile, [&](const VnObject& object) {
    if (!object.name.empty()) values.push_back(object.name);
  });
  if (name == "object" || values.empty()) return values;

  EXPECT_EQ(name, "objectProperty") << "unknown placeholder";
  const std::string& object = random.pick(values);
  return {object + "." + random.pick(keywordsOf(vantile.findObject(object)))};
}

// Replaces the placeholders in `pattern`, with names taken from `vantile`.
std::string expand(const std::string& pattern, const VnInstance& vantile, RandomSource& random) {
  return random.expandPlaceholders(pattern, [&](const std::string& name) { return valuesOf(name, vantile, random); });
}

// A definition is damaged statement by statement, so that most results still compile. `original` is the undamaged Vantile.
struct Damage {
  RandomSource& random;
  const VnInstance& original;
  Texts& statements;

  // The first statement, "release 8;", is never chosen.
  Texts::iterator pickStatement() { return statements.begin() + 1 + random.below(statements.size() - 1); }
};

// Returns the keywords that may appear in a statement.
const PropertyTable& propertiesOfStatement(std::string_view statement) {
  for (std::size_t type = 0; type < objectTypeCount; ++type)
    if (statement.starts_with(std::string(statementKeyword(VnObjectType(type))) + "(")) return propertiesOf(VnObjectType(type));
  if (statement.starts_with("vantile(")) return vantileProperties();
  if (statement.starts_with("table(")) return tableProperties();
  if (statement.starts_with("group(")) return groupProperties();
  return bandProperties(VnBand::detail);
}

// A keyword that is given again replaces its earlier value.
void appendRandomProperty(Damage& damage) {
  std::string& statement = *damage.pickStatement();
  const auto entries = propertiesOfStatement(statement).entries();
  const PropertyEntry& entry = entries[damage.random.below(entries.size())];
  const Texts quotedValues = {"\"{integer}\"", "\"{text}\"", "\"{expression}\"", "\"{small}~t{expression}\""};
  const std::string value = isQuoted(entry) ? damage.random.pick(quotedValues) : entry.hasType<int>() ? "{integer}" : "{word}";
  statement.insert(std::min(statement.rfind(')'), statement.size()),
                   " " + entry.name + "=" + expand(value, damage.original, damage.random));
}

void replaceNumber(Damage& damage) {
  std::string& statement = *damage.pickStatement();
  const std::size_t begin = statement.find_first_of("0123456789", damage.random.below(statement.size() + 1));
  if (begin == statement.npos) return;

  const std::size_t end = statement.find_first_not_of("0123456789", begin);
  statement.replace(begin, end - begin, expand("{integer}", damage.original, damage.random));
}

void addTableColumn(Damage& damage) {
  const Texts columns = {R"( column=(type={type} name=extra dbname="extra"))", R"( column=(compute="{expression}" name=extra))"};
  for (std::string& statement : damage.statements)
    if (statement.starts_with("table("))
      statement.insert(statement.rfind(')'), expand(damage.random.pick(columns), damage.original, damage.random));
}

void appendStatement(Damage& damage) {
  damage.statements.push_back(expand(damage.random.pick(extraStatements), damage.original, damage.random));
}

void removeStatement(Damage& damage) { damage.pickStatement()->clear(); }

void repeatStatement(Damage& damage) { damage.statements.push_back(std::string(*damage.pickStatement())); }

void swapStatements(Damage& damage) {
  const auto first = damage.pickStatement();
  std::iter_swap(first, damage.pickStatement());
}

// A zero byte is avoided because it would end the text for every caller of the exported functions.
void replaceByte(Damage& damage) {
  std::string& statement = *damage.pickStatement();
  const auto byte = char(1 + damage.random.below(255));
  if (!statement.empty() && statement.back() == '\n') statement[damage.random.below(statement.size())] = byte;
}

const std::vector<void (*)(Damage&)> mutations = {
    appendRandomProperty, appendRandomProperty, appendRandomProperty, replaceNumber,   replaceNumber,  addTableColumn,
    appendStatement,      appendStatement,      removeStatement,      repeatStatement, swapStatements, replaceByte,
};

// Each type has a few literals, so that equal values form groups.
Texts literalsFor(VnValueType type) {
  if (type == VnValueType::character) return {"null", "\"\"", "\"A\"", "\"B\"", "\"a longer text with~r~nlines ~\"and~\" quotes\""};
  if (type == VnValueType::time) return {"null", "00:00:00", "23:59:59:999999"};
  if (isDateTimeType(type)) return {"null", "2024-02-29", "1000-01-01", "2999-12-31 23:59:59"};
  if (isNumericType(type)) return {"null", "0", "1", "2", "-2.5", "2147483647"};
  return {"null"};
}

std::string randomDataStatement(const VnInstance& vantile, RandomSource& random) {
  std::string statement = "data(";
  for (int rows = random.pick(std::vector{0, 1, 3, 30}); rows > 0; --rows)
    for (const VnColumn& column : vantile.table->columns)
      if (isDataColumn(column)) statement += random.pick(literalsFor(column.type.type)) + ",";
  return statement + ")\r\n";
}

// Splits a definition after "release 8;" and after the closing parenthesis of each statement.
Texts splitStatements(const std::string& definition) {
  Texts statements;
  Tokenizer tokens(definition);
  std::size_t begin = 0;
  int depth = 0;
  while (tokens.peek().kind != TokenKind::end) {
    const Token token = tokens.next();
    if (token.kind == TokenKind::openParen) ++depth;
    if (token.kind == TokenKind::closeParen) --depth;
    if (depth > 0 || (token.kind != TokenKind::closeParen && token.text != ";")) continue;

    statements.push_back(definition.substr(begin, tokens.position() - begin));
    begin = tokens.position();
  }
  return statements;
}

std::string damagedDefinition(const VnInstance& original, RandomSource& random) {
  Texts statements = splitStatements(writeSyntax(original));
  if (original.table) statements.push_back(randomDataStatement(original, random));

  Damage damage{random, original, statements};
  for (std::size_t count = random.below(5); count > 0; --count) random.pick(mutations)(damage);

  std::string definition;
  for (const std::string& statement : statements) definition += statement;
  return definition;
}

// Returns the samples, in a fixed order, and the definition of the other tests.
std::vector<CompileResult> compileOriginals() {
  const std::vector<std::filesystem::path> paths = sampleDefinitionFiles();

  std::vector<CompileResult> originals;
  originals.push_back(compileSyntax(staffDefinition));
  for (const auto& path : paths) {
    std::ifstream file(path);
    originals.push_back(compileSyntax(std::string(std::istreambuf_iterator<char>(file), {})));
  }
  return originals;
}

void expectAllAttributesDescribed(const PropertyFixture& fixture, const std::string& owner, const Texts& keywords) {
  for (const std::string& keyword : keywords) EXPECT_NE(fixture.describe(owner + "." + keyword), "!") << owner << "." << keyword;
}

// The first round trip may normalize the text, for example by dropping a link target that has no link. The second must change nothing.
void expectSyntaxCompiles(const std::string& syntax) {
  const CompileResult once = compileSyntax(syntax);
  ASSERT_TRUE(once.vantile) << once.error << "\n" << syntax;

  const std::string normalized = writeSyntax(*once.vantile);
  const CompileResult twice = compileSyntax(normalized);
  ASSERT_TRUE(twice.vantile) << twice.error << "\n" << normalized;

  // The computed fields of a rich text Vantile are written in reverse order.
  if (twice.vantile->processing != richTextStyle) {
    EXPECT_EQ(writeSyntax(*twice.vantile), normalized);
  }
}

// An image must give what the written syntax gives. A definition has no image if one of its numbers is too large.
void expectImageMatchesSyntax(const VnInstance& vantile) {
  const auto image = writeImage(vantile);
  if (!image) return;

  const auto loaded = readImage(*image, nullptr);
  ASSERT_TRUE(loaded) << writeSyntax(vantile);
  if (vantile.processing == richTextStyle) return;

  const auto expected = compileSyntax(writeSyntax(vantile)).vantile;
  ASSERT_TRUE(expected);
  if (!expected->htmlTable) expected->htmlTable.emplace();
  if (!expected->htmlGen) expected->htmlGen.emplace();
  if (expected->objectCount(VnObjectType::crosstab) == 0) expected->crosstabDynamic = false;  // It is in the image of the crosstab object.
  if (loaded->table && loaded->table->updateTable == "Stored Procedure") loaded->table->updateTable.clear();
  EXPECT_EQ(writeSyntax(*compileSyntax(writeSyntax(*loaded)).vantile), writeSyntax(*expected));
}

// Whatever state the statements have left an object in, a design tool finds it once, and exactly one function describes it.
void expectEveryObjectInspected(VnInstance& vantile) {
  VnInfoContext context;
  vnInfoBegin(reinterpret_cast<VnVantile*>(&vantile), &context);
  const auto countRecords = [&]<class... Info>(const void* object, int (*... describe)(VnInfoContext*, const void*, Info*)) {
    return (describe(&context, object, std::make_unique<Info>().get()) + ...);
  };

  int recordCount = 0;
  VnInfoRegion region;
  while (vnInfoRegionNext(&context, &region)) {
    while (const void* object = vnInfoGetNextObject(&context))
      recordCount += countRecords(object, vnInfoBitmap, vnInfoBlob, vnInfoButton, vnInfoColumn, vnInfoCompute, vnInfoCrosstab, vnInfoGraph,
                                  vnInfoGroupBox, vnInfoLine, vnInfoOle, vnInfoOval, vnInfoRect, vnInfoReport, vnInfoRoundRect, vnInfoText);
  }
  VnInfoTable table;
  EXPECT_EQ(vnInfoTable(&context, &table) != 0, vantile.table != nullptr);
  vnInfoEnd(&context);

  int objectCount = 0;
  forEachObject(vantile, [&](const VnObject& object) { objectCount += object.band && !object.generated; });
  EXPECT_EQ(recordCount, objectCount);
}

void paintAndDescribe(const PropertyFixture& fixture, RandomSource& random) {
  fixture.window.invalidateRect();
  fixture.window.updateWindow();

  // A damaged name may contain a period, and then cannot be addressed.
  const std::string name = expand("{object}", fixture.vantile(), random);
  const VnObject* const object = name.find('.') == name.npos ? fixture.vantile().findObject(name) : nullptr;
  if (object) expectAllAttributesDescribed(fixture, name, keywordsOf(object));
  expectAllAttributesDescribed(fixture, "vantile", vantileKeywords());
  fixture.describe("evaluate(" + vm::quoteForStatement(expand("{expression}", fixture.vantile(), random)) + ", 1)");

  const std::string data = fixture.describe("vantile.syntax.data");
  expectSyntaxCompiles(fixture.describe("vantile.syntax") + (data == "?" ? "" : data));
  expectImageMatchesSyntax(fixture.vantile());
  expectEveryObjectInspected(fixture.vantile());
}

void modifyAtRandom(const PropertyFixture& fixture, RandomSource& random, bool isVerbose) {
  constexpr int statementsBetweenChecks = 8;
  const char* const snapshotRequests = "vantile.syntax vantile.bands vantile.syntax.modified";

  for (int count = 1; count <= statementsPerRun && !testing::Test::HasFailure(); ++count) {
    const std::string statement = expand(random.pick(modifyStatements), fixture.vantile(), random);
    if (isVerbose) std::cout << statement << std::endl;

    const std::string before = fixture.describe(snapshotRequests);

    // A value with a blank or a quote may end early and leave a second statement, which then is the one that fails.
    const ModifyResult result = modify(fixture.vantile(), statement);
    const bool isFirstRefused = !result.ok && result.errorOffset <= std::min(statement.find_first_of("= "), statement.size()) + 1;
    if (isFirstRefused) {
      EXPECT_EQ(fixture.describe(snapshotRequests), before) << "a failing statement has changed something: " << statement;
    }
    EXPECT_TRUE(dependentsOf(fixture.vantile()) == Dependents(fixture.vantile())) << statement;

    if (random.below(4) == 0) fixture.window.sendMessage(random.pick(windowMessages));
    fixture.window.updateWindow();
    if (count % statementsBetweenChecks == 0) paintAndDescribe(fixture, random);
  }
}

// Children are searched in a folder of this test, in which a damaged definition can take the place of a child.
vm::HostContext* hostWithFolder(const std::string& folder) {
  static vm::HostContext host;
  host.libraries = librariesOfRandomTests();
  host.libraries.insert(host.libraries.begin(), folder);
  return &host;
}

// A Vantile that shows the definition `child` in a nested report and in a drop-down list.
constexpr const char* parentDefinition = R"vn(release 8;
vantile(units=1) detail(height=60 height.autosize=yes)
table(column=(type=long name=id dbname="id") column=(type=char(10) name=name dbname="name"))
report(band=detail name=nested dataobject="child" x="80" y="0" width="150" height="50" height.autosize=yes nest_arguments=(("id")))
column(id=1 name=id x="0" y="0" height="18" width="70" tabsequence=10 ddvn.name=child ddvn.datacolumn=id ddvn.displaycolumn=name)
column(id=2 name=name x="0" y="20" height="18" width="70" tabsequence=20 ddvn.name=child ddvn.datacolumn=name ddvn.displaycolumn=name ddvn.showlist=yes)
data(1, "Ann", 2, null))vn";

TEST(RandomDefinitions, AreOpenedModifiedPaintedAndCompiledAgain) {
  const bool isVerbose = platform::isSingleRandomRun();
  const std::vector<CompileResult> originals = compileOriginals();

  const NumbersDatabase database(30);
  vmCommit(database.connection());

  long runCount = 0;
  long openedCount = 0;
  platform::forEachSeed(defaultRuns, [&](RandomSource& random) {
    ++runCount;
    const vm::CountrySettings& country = random.pick(vm::countrySettings);
    const vm::ScopedCountry settings(country);
    SCOPED_TRACE(country.country);
    const std::string definition = damagedDefinition(*random.pick(originals).vantile, random);
    if (isVerbose) std::cout << definition << std::endl;

    const CompileResult compiled = compileSyntax(definition);
    if (!compiled.vantile) return;

    // The window of a rich text Vantile is a rich text control, which has a random test of its own.
    expectSyntaxCompiles(writeSyntax(*compiled.vantile));
    expectImageMatchesSyntax(*compiled.vantile);
    if (compiled.vantile->processing == richTextStyle) return;

    const bool isChild = random.oneIn(4);
    if (isChild) std::ofstream(std::filesystem::path(std::getenv("HOME")) / "child.vn") << definition;
    PropertyFixture fixture(isChild ? parentDefinition : definition, {300, 160}, VNS_VSCROLL | VNS_HSCROLL,
                            hostWithFolder(std::getenv("HOME")));
    vnSetTrans(fixture.window.id(), database.connection());
    ++openedCount;
    if (random.oneIn(3)) {
      const char* const state = enterRandomState(
          {.person = fixture.person, .database = database.connection(), .window = fixture.window, .otherWindow = fixture.window}, random);
      if (isVerbose) std::cout << "(" << state << ")" << std::endl;
    }
    paintAndDescribe(fixture, random);
    modifyAtRandom(fixture, random, isVerbose);
  });

  // The mutations must leave enough definitions that compile, or the test would check next to nothing.
  if (runCount >= defaultRuns && !HasFailure()) {
    EXPECT_GT(openedCount, runCount / 3);
  }
}

}  // namespace
}  // namespace vn
