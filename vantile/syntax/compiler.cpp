#include "vantile/syntax/compiler.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/quoting.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/parser.h"
#include "vantile/record/messages.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/finish.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/statements.h"

namespace vn {

namespace {

constexpr int oldestRelease = 2;
constexpr int newestRelease = 8;

// Design tools put lines that start with this before a definition that they export.
constexpr std::string_view exportLinePrefix = "$KQExport";

std::string_view withoutExportLines(std::string_view text) {
  while (text.starts_with(exportLinePrefix)) {
    const std::size_t lineEnd = text.find('\n');
    if (lineEnd == std::string_view::npos) return {};
    text.remove_prefix(lineEnd + 1);
  }
  return text;
}

// Parses "release 8;".
bool parseSupportedRelease(Tokenizer& tokens) {
  if (!tokens.take(TokenKind::word, "release")) return false;

  const auto release = parseIntegerValue(tokens);
  return release && *release >= oldestRelease && *release <= newestRelease && tokens.take(TokenKind::symbol, ";");
}

// Sets the properties of the record that mention the name to their own values, which compiles their expressions anew. A property whose
// expression does not compile any more stays as it is.
void renewExpressions(VnInstance& vantile, const PropertyTable& table, Record& record, std::string_view name) {
  for (const std::size_t index : table.attributes()) {
    const PropertyEntry& property = table.entries()[index];
    const auto value = property.hasType<std::vector<VnColumn>>() ? std::nullopt : formatProperty(vantile, property, record);
    if (!value || mbcs::lower(*value).find(mbcs::lower(name)) == std::string::npos) continue;
    assignProperty(vantile, property, record, isQuoted(property) ? vm::quoteWithTildes(*value, vm::quoteAndTilde) : *value);
  }
}

// Compiled expressions know a column by its number, so those with the name of a dropped column have to learn that another one has it now.
void renewExpressions(VnInstance& vantile, std::string_view columnName) {
  const auto renew = [&](const PropertyTable& table, Record& record) { renewExpressions(vantile, table, record, columnName); };
  renew(vantileProperties(), vantile);
  renew(htmlSettingsProperties(), vantile);
  renew(tableProperties(), *vantile.table);
  for (VnColumn& column : vantile.table->columns) renew(columnProperties(), column);
  for (VnBand* const band : vantile.bands()) renew(bandProperties(band->kind), *band);
  for (const auto& group : vantile.groups) renew(groupProperties(), *group);
  forEachObject(vantile, [&](VnObject& object) { renew(propertiesOf(object.type), object); });
}

}  // namespace

CompileResult compileSyntax(std::string_view text, const vm::HostReference& host) {
  if (text.empty()) return {};

  Tokenizer tokens(withoutExportLines(text));
  if (!parseSupportedRelease(tokens)) return {nullptr, message(Message::wrongRelease), "the text must begin with \"release 8;\""};

  auto vantile = std::make_unique<VnInstance>();
  vantile->host = host;
  vantile->noUserPrompt = host && host->noPrompts;

  AttributePool attributes;
  SyntaxContext context{tokens, *vantile, attributes};
  while (!tokens.take(TokenKind::end)) {
    if (parseStatement(context)) continue;
    return {nullptr, message(Message::incorrectSyntax, {long(tokens.line()), long(tokens.column())}), std::move(context.mistake)};
  }

  finishDefinition(*vantile, attributes);
  return {std::move(vantile)};
}

VnObject* createObject(VnInstance& vantile, Tokenizer& tokens) {
  const auto type = takeObjectKeyword(tokens);
  if (!type || !tokens.take(TokenKind::openParen)) return nullptr;

  AttributePool attributes;
  SyntaxContext context{tokens, vantile, attributes, SyntaxContext::Mode::modification};
  auto object = parseObject(context, *type);
  if (!object || !tokens.take(TokenKind::closeParen) || vantile.findObject(object->name)) return nullptr;

  attributes.compilePending(*makeNameResolver(vantile));
  attributes.useDefaultsForErrors();
  addDefaultFormat(attributes, vantile, *object);
  context.commitNewBands();
  return &placeObject(vantile, std::move(object));
}

bool createTableColumn(VnInstance& vantile, Tokenizer& tokens) {
  std::vector<VnColumn>& columns = vantile.table->columns;
  AttributePool attributes;
  SyntaxContext context{tokens, vantile, attributes, SyntaxContext::Mode::modification};
  std::vector<VnColumn> parsed;
  if (columns.size() >= VnTable::maxColumns || !parseValue(context, *tableProperties().find("column"), parsed)) return false;

  const std::string name = parsed.front().name;
  const auto namesake = name.empty() ? columns.end() : std::ranges::find(columns, name, &VnColumn::name);
  const auto namesakeIndex = std::size_t(namesake - columns.begin());
  const bool isNameInUse = namesake != columns.end();
  if (isNameInUse && !namesake->dropped) return false;

  // A dropped column gives up its name. The new column is appended before compiling because its validation rule may refer to it.
  if (isNameInUse) columns[namesakeIndex].name.clear();
  columns.push_back(std::move(parsed.front()));
  if (attributes.compilePending(*makeNameResolver(vantile)) != ParseOutcome::failed) {
    if (isNameInUse) renewExpressions(vantile, name);
    return true;
  }

  columns.pop_back();
  if (isNameInUse) columns[namesakeIndex].name = name;
  return false;
}

}  // namespace vn
