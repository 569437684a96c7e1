// Compares the tables in the reference chapters of the manual with the engine's own tables, so that neither can lack an entry of the other.
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "hostapi/masks/maskentry.h"
#include "platform/sqlserver/functions/functions.h"
#include "tests/manualchapter.h"
#include "vantile/expr/operations/table.h"
#include "vantile/expr/templates.h"
#include "vantile/props/lookup.h"
#include "vantile/record/instance.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

namespace {

std::string readFile(const std::string& name) {
  std::ifstream file(name);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::string inLowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
  return text;
}

// ---- Properties ----

struct DocumentedProperty {
  std::vector<std::string> values;
  std::string defaultValue;
  bool mayHaveExpression;
};

// The prefixes that the tables for graphs abbreviate.
std::vector<std::string> expandPrefix(const std::string& keyword) {
  const auto replace = [&](const std::string& abbreviation, const std::vector<std::string>& prefixes) {
    std::vector<std::string> keywords;
    for (const std::string& prefix : prefixes)
      for (const std::string& expanded : expandPrefix(prefix + keyword.substr(abbreviation.size()))) keywords.push_back(expanded);
    return keywords;
  };
  if (keyword.starts_with("AXIS.")) return replace("AXIS", {"series", "category", "values"});
  if (keyword.starts_with("TEXT."))
    return replace("TEXT", {"title.dispattr", "legend.dispattr", "pie.dispattr", "AXIS.dispattr", "AXIS.labeldispattr"});
  return {keyword};
}

// Reads docs/properties.md. A statement has the properties of the section with its name, and of the sections to which that one links.
class PropertyChapter {
 public:
  using Properties = std::map<std::string, DocumentedProperty>;

  Properties propertiesOf(const std::string& statement) const {
    Properties properties;
    for (const ManualSection& section : chapter_.sections) {
      if (std::ranges::count(codeIn(section.heading), statement) == 0) continue;
      addTables(section, statement, properties);
      for (const ManualSection& other : chapter_.sections)
        if (section.text.find("](#" + anchorOf(other.heading) + ")") != std::string::npos) addTables(other, statement, properties);
    }
    return properties;
  }

 private:
  static void addTables(const ManualSection& section, const std::string& statement, Properties& properties) {
    for (const ManualTable& table : section.tables) {
      for (const ManualTable::Row& row : table.rows) {
        const std::vector<std::string> statements = codeIn(table.cell(row, "in"));
        if (!statements.empty() && std::ranges::count(statements, statement) == 0) continue;

        const std::string value = table.cell(row, "value");
        const std::vector<std::string> defaults = codeIn(table.cell(row, "default"));
        for (const std::string& name : codeIn(table.cell(row, "property")))
          for (const std::string& keyword : expandPrefix(name))
            properties[keyword] = {codeIn(value), defaults.empty() ? "" : defaults[0], value.ends_with('*')};
      }
    }
  }

  const ManualChapter chapter_{"docs/properties.md"};
};

bool mayHaveExpression(const PropertyEntry& property) {
  return property.visitMember([]<class T>(T Record::*) {
    return std::is_base_of_v<VnAttr, T> && !std::is_same_v<T, NumberAttr> && !std::is_same_v<T, ConditionAttr> &&
           !std::is_same_v<T, AnyAttr> && !std::is_same_v<T, ListAttr>;
  });
}

// Returns whether a definition can give the property this value.
bool accepts(VnInstance& vantile, const PropertyEntry& property, const std::string& value) {
  Tokenizer tokens(value);
  AttributePool attributes;
  SyntaxContext context{tokens, vantile, attributes, SyntaxContext::Mode::modification};
  return parseProperty(context, property, nullptr) && tokens.peek().kind == TokenKind::end &&
         attributes.compilePending(*makeNameResolver(vantile)) == ParseOutcome::compiled;
}

TEST(ManualReference, PropertiesAreThoseOfTheEngine) {
  std::map<std::string, const PropertyTable*> statements = {
      {"vantile", &vantileProperties()},
      {"header", &bandProperties(VnBand::header)},
      {"detail", &bandProperties(VnBand::detail)},
      {"summary", &bandProperties(VnBand::summary)},
      {"footer", &bandProperties(VnBand::footer)},
      {"group", &groupProperties()},
      {"table", &tableProperties()},
      {"column=", &columnProperties()},
      {"sparse", &sparseProperties()},
      {"htmltable", &htmlTableProperties()},
      {"htmlgen", &htmlGenProperties()},
  };
  for (std::size_t type = 0; type < objectTypeCount; ++type)
    statements.emplace(statementKeyword(VnObjectType(type)), &propertiesOf(VnObjectType(type)));

  const PropertyChapter chapter;
  const CompileResult sample = compileSyntax(readFile("samples/definitions/products.vn"));
  sample.vantile->groups.push_back(std::make_unique<VnGroup>());
  for (const auto& [statement, table] : statements) {
    PropertyChapter::Properties documented = chapter.propertiesOf(statement);
    for (const PropertyEntry& property : table->entries()) {
      // A row whose name ends with a period only formats the written syntax.
      if (property.name.ends_with('.')) continue;

      SCOPED_TRACE(statement + "(" + property.name + "=");
      const auto entry = documented.extract(inLowerCase(property.name));
      if (entry.empty()) {
        ADD_FAILURE() << "The property is not documented. Add it to a table of docs/properties.md.";
        continue;
      }
      EXPECT_EQ(entry.mapped().mayHaveExpression, mayHaveExpression(property)) << "A star marks properties that may have an expression.";
      const std::string defaultValue = property.isScalar ? formatScalar(*sample.vantile, property, property.defaultValue) : "";
      EXPECT_EQ(entry.mapped().defaultValue, defaultValue);
      for (const std::string& value : entry.mapped().values) EXPECT_TRUE(accepts(*sample.vantile, property, value)) << value;
    }
    for (const auto& [keyword, property] : documented) ADD_FAILURE() << statement << " has no property " << keyword;
  }
}

// Returns the code in one column of all tables of a chapter.
std::set<std::string> codeInColumn(const std::string& chapter, const std::string& heading) {
  std::set<std::string> codes;
  for (const ManualSection& section : ManualChapter("docs/" + chapter + ".md").sections)
    for (const ManualTable& table : section.tables)
      for (const ManualTable::Row& row : table.rows)
        for (const std::string& code : codeIn(table.cell(row, heading))) codes.insert(code);
  return codes;
}

TEST(ManualReference, PropertiesOfAnOpenVantileAreThoseOfTheEngine) {
  const std::set<std::string> documented = codeInColumn("modifying", "property");
  const std::vector<std::string> keywords = vantileKeywords();
  for (const std::string& property : documented) EXPECT_TRUE(std::ranges::count(keywords, property)) << property;

  // The others are in definitions too.
  const std::set<std::string> ofDefinitions = codeInColumn("properties", "property");
  const auto isOfDefinition = [&](std::string_view keyword) {
    for (const std::string_view prefix : {"", "header.", "detail.", "footer.", "summary.", "htmltable.", "htmlgen."})
      if (keyword.starts_with(prefix) && ofDefinitions.contains(std::string(keyword.substr(prefix.size())))) return true;
    return keyword.starts_with("table.");
  };
  for (const std::string& keyword : keywords) EXPECT_TRUE(documented.contains(keyword) || isOfDefinition(keyword)) << keyword;
}

// ---- Functions and operators ----

TEST(ManualReference, FunctionsAndOperatorsAreThoseOfTheEngine) {
  std::set<std::string> documented;
  for (const std::string& call : codeInColumn("functions", "function")) documented.insert(call.substr(0, call.find('(')));
  for (const std::string& name : documented) EXPECT_TRUE(hostFunctionsCalledIn(name + "()").empty()) << name << " is no function.";

  // The last column mentions other names of some functions.
  const std::set<std::string> mentioned = codeInColumn("functions", "meaning");
  documented.insert(mentioned.begin(), mentioned.end());
  for (const OperationTable& table : {numberFunctions, textFunctions, dateFunctions, rowFunctions, aggregateFunctions, crosstabFunctions})
    for (const OperationRow& row : table)
      EXPECT_TRUE(documented.contains(std::string(row.name)))
          << row.name << "() is not documented. Add it to a table of docs/functions.md.";
  for (const std::string_view call : functionTemplates())
    EXPECT_TRUE(documented.contains(inLowerCase(std::string(call.substr(0, call.find_first_of(" (")))))) << call;

  const std::set<std::string> operators = codeInColumn("functions", "operator");
  for (const OperationRow& row : operatorOperations)
    EXPECT_TRUE(row.name == "negative" || operators.contains(std::string(row.name))) << row.name;
}

TEST(ManualReference, SqlFunctionsAreThoseOfTheEmbeddedServer) {
  std::set<std::string> documented;
  for (const std::string& call : codeInColumn("database", "function")) documented.insert(call.substr(0, call.find('(')));

  // The translator of the embedded server knows these, because they have arguments of their own kind.
  std::set<std::string> existing = {"count", "sum", "avg", "min", "max", "isnull", "coalesce", "nullif", "convert", "cast", "tsequal"};
  for (const platform::sqlserver::Function& function : platform::sqlserver::builtInFunctions()) existing.emplace(function.name);
  EXPECT_EQ(documented, existing);
}

// ---- Edit masks ----

TEST(ManualReference, EditMasksWorkAsInTheTables) {
  const std::map<std::string, vm::MaskKind> kinds = {
      {"char", vm::MaskKind::text}, {"number", vm::MaskKind::number}, {"date", vm::MaskKind::date}, {"time", vm::MaskKind::time}};

  int count = 0;
  for (const ManualSection& section : ManualChapter("docs/formats.md").sections) {
    for (const ManualTable& table : section.tables) {
      for (const ManualTable::Row& row : table.rows) {
        const auto code = [&](const char* heading) { return codeIn(table.cell(row, heading) + "``").front(); };
        const std::string mask = code("mask");
        if (mask.empty()) continue;

        const auto entry = vm::MaskEntry::forMask(mask, kinds.at(code("column")));
        vm::MaskSelection caret;
        for (const char key : code("typed")) entry->typeCharacter({&key, 1}, caret);
        EXPECT_EQ(entry->displayText(), code("displayed")) << mask;
        EXPECT_EQ(entry->valueText(), code("stored")) << mask;
        count++;
      }
    }
  }
  EXPECT_GT(count, 0);
}

TEST(ManualReference, CellsReadTypedTextsAsInTheTable) {
  const auto typeOf = [](std::string_view value) {
    if (value.starts_with('\'')) return "char(20)";
    const bool isDate = value.find('-') != value.npos;
    return !isDate ? "number" : value.find(':') == value.npos ? "date" : "datetime";
  };

  int count = 0;
  for (const ManualSection& section : ManualChapter("docs/formats.md").sections) {
    for (const ManualTable& table : section.tables) {
      for (const ManualTable::Row& row : table.rows) {
        const std::vector<std::string> value = codeIn(table.cell(row, "value"));
        const std::vector<std::string> format = codeIn(table.cell(row, "format"));
        for (const std::string& typed : codeIn(table.cell(row, "typed"))) {
          if (format.empty()) continue;
          WindowFixture fixture(TestTable{{{"a", typeOf(value[0]), "format=\"" + format[0] + "\""}}, value[0]}.definition());
          fixture.person.type(typed);
          fixture.send(VNM_ACCEPTTEXT);
          EXPECT_TRUE(fixture.item(1, 1).starts_with(codeIn(table.cell(row, "stored"))[0])) << typed << " gives " << fixture.item(1, 1);
          count++;
        }
      }
    }
  }
  EXPECT_GT(count, 0);
}

// ---- Save formats ----

TEST(ManualReference, SaveFormatsAreThoseOfTheHeaderAndTheEngine) {
  const std::string header = readFile("include/kqvne80.h");
  const std::regex enumerator("VNSAVE_(\\w+) = (\\d+)");
  std::set<std::string> names;
  std::set<int> types;
  for (std::sregex_iterator match(header.begin(), header.end(), enumerator); match != std::sregex_iterator(); ++match) {
    names.insert((*match)[1]);
    types.insert(std::stoi((*match)[2]));
  }
  EXPECT_EQ(codeInColumn("exchange", "`VNSAVE_`"), names) << "The table of docs/exchange.md describes each VNSAVE_ constant.";

  std::set<int> installed;
  for (const SaveFormat& format : saveFormats()) EXPECT_TRUE(installed.insert(format.type).second) << format.type;
  EXPECT_EQ(installed, types) << "Each VNSAVE_ constant has a number, and a row in vantile/host/saveformats.cpp.";

  // The extensions are those from which kqrun takes the format.
  const std::string program = readFile("app/outputsteps.cpp");
  const std::string help = readFile("app/main.cpp");
  for (const std::string& extension : codeInColumn("exchange", "extension")) {
    EXPECT_NE(program.find("{\"" + extension + "\", "), program.npos) << extension << " belongs to a format in app/outputsteps.cpp.";
    EXPECT_NE(help.find(extension), help.npos) << extension << " is named by the help of kqrun in app/main.cpp.";
  }

  // The extensions of these belong to other formats, or they need no file.
  const std::set<std::string> withoutExtension = {"CLIPBOARD", "DBASE2", "EXCEL", "HTMLPAGE"};
  for (const std::string& name : names)
    EXPECT_NE(program.find("VNSAVE_" + name + ">") != program.npos, withoutExtension.contains(name))
        << name << ": app/outputsteps.cpp gives each format an extension for kqrun, unless it is listed in this test.";
}

// ---- Notifications ----

TEST(ManualReference, NotificationsAreThoseOfTheHeader) {
  const std::string header = readFile("include/kqvne80.h");
  const std::regex enumerator("(VNN_\\w+) = 0x");
  std::set<std::string> notifications;
  for (std::sregex_iterator match(header.begin(), header.end(), enumerator); match != std::sregex_iterator(); ++match)
    notifications.insert((*match)[1]);
  EXPECT_EQ(codeInColumn("notifications", "notification"), notifications);
}

}  // namespace

}  // namespace vn
