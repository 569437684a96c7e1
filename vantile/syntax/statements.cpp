#include "vantile/syntax/statements.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "vantile/syntax/argumentreferences.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/datastatement.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/propertylist.h"

namespace vn {

namespace {

void copyIfText(const PropertyEntry& property, const VnSettings& source, VnSettings& target) {
  property.visitMember([&]<class T>(T Record::*member) {
    if constexpr (std::is_same_v<T, std::string> || std::is_same_v<T, PointerAttr>)
      property.holderIn(target)->*member = property.holderIn(source)->*member;
  });
}

// A second "vantile(" statement resets whatever it does not give, except for texts.
bool parseSettings(SyntaxContext& context) {
  VnSettings settings;
  const auto given = parseProperties(context, vantileProperties(), settings);
  if (!given) return false;

  for (const PropertyEntry& property : vantileProperties().entries())
    if (!given->contains(property)) copyIfText(property, context.vantile, settings);
  if (!given->contains("selected.mouse")) settings.selectedMouse = settings.processing == gridStyle || settings.processing == crosstabStyle;

  static_cast<VnSettings&>(context.vantile) = std::move(settings);
  return true;
}

template <VnBand VnInstance::*Band>
bool parseBand(SyntaxContext& context) {
  VnBand& band = context.vantile.*Band;
  return parseProperties(context, bandProperties(band.kind), band).has_value();
}

VnBand& findOrAddHeader(VnInstance& vantile, int number) {
  if (VnBand* const existing = vantile.findHeader(number)) return *existing;

  const int index = number - 1;
  const auto position = std::ranges::find_if(vantile.headers, [&](const auto& other) { return other->index > index; });
  return **vantile.headers.insert(position, std::make_unique<VnBand>(VnBand::header, index));
}

// Unlike the other band statements, a second statement for a header resets whatever it does not give.
bool parseHeader(SyntaxContext& context, int number) {
  VnBand& header = findOrAddHeader(context.vantile, std::max(number, 1));
  header.height = 0;
  header.color = {};
  header.pointer = {};
  return parseProperties(context, bandProperties(VnBand::header), header).has_value();
}

bool parseGroup(SyntaxContext& context) {
  if (!context.vantile.table) context.explain("a group must follow the table");
  auto group = std::make_unique<VnGroup>();
  if (!context.vantile.table || !parseProperties(context, groupProperties(), *group)) return false;
  if (group->level == 0) {
    context.explain("level is missing or 0");
    return false;
  }

  auto& groups = context.vantile.groups;
  const auto position = std::ranges::find_if(groups, [&](const auto& other) { return other->level >= group->level; });
  groups.insert(position, std::move(group));
  return true;
}

bool parseTable(SyntaxContext& context) {
  if (context.vantile.table) {
    context.explain("there is a table already");
    return false;
  }

  auto table = std::make_unique<VnTable>();
  const auto given = parseProperties(context, tableProperties(), *table);
  if (!given || table->columns.size() > VnTable::maxColumns) return false;

  // A table has one source of rows. A SELECT takes precedence over a procedure, and both over "unbound", whose value does not matter.
  if (!table->retrieve.empty()) table->procedure.clear();
  const bool isUnbound = given->contains("unbound") && table->retrieve.empty() && table->procedure.empty();
  table->unbound = isUnbound ? "yes" : "";
  if (!declaresAllArguments(*table, table->arguments)) {
    context.explain("arguments= does not declare all arguments of the SELECT");
    return false;
  }

  context.vantile.table = std::move(table);
  return true;
}

bool parseSparse(SyntaxContext& context) { return parseProperties(context, sparseProperties(), context.vantile).has_value(); }

bool parseHtmlTable(SyntaxContext& context) {
  return parseProperties(context, htmlTableProperties(), context.vantile.htmlTable.emplace()).has_value();
}

bool parseHtmlGen(SyntaxContext& context) {
  return parseProperties(context, htmlGenProperties(), context.vantile.htmlGen.emplace()).has_value();
}

// Older definitions contain "combine()", which has no effect.
bool parseCombine(SyntaxContext&) { return true; }

struct StatementParser {
  std::string_view keyword;

  // Parses the contents of the parentheses.
  bool (*parseBody)(SyntaxContext& context);
};

// "header" is missing here because it alone takes a number.
constexpr StatementParser statementParsers[] = {
    {"vantile", parseSettings},
    {"summary", parseBand<&VnInstance::summary>},
    {"footer", parseBand<&VnInstance::footer>},
    {"detail", parseBand<&VnInstance::detail>},
    {"table", parseTable},
    {"group", parseGroup},
    {"sparse", parseSparse},
    {"data", parseDataRows},
    {"combine", parseCombine},
    {"htmltable", parseHtmlTable},
    {"htmlgen", parseHtmlGen},
};

// One symbol, such as the "=" in "vantile = (", is tolerated between a keyword and its parenthesis.
bool takeStatementOpening(Tokenizer& tokens) {
  if (tokens.take(TokenKind::symbol, "[")) return false;
  tokens.take(TokenKind::symbol);
  return tokens.take(TokenKind::openParen).has_value();
}

// Parses "header(" or "header[n](" from behind the keyword, and returns the number.
std::optional<int> parseHeaderOpening(Tokenizer& tokens) {
  if (!tokens.take(TokenKind::symbol, "[")) return takeStatementOpening(tokens) ? std::optional(1) : std::nullopt;

  const auto number = parseIntegerValue(tokens);
  return number && tokens.take(TokenKind::symbol, "]") && tokens.take(TokenKind::openParen) ? number : std::nullopt;
}

bool parseObjectStatement(SyntaxContext& context, VnObjectType type) {
  auto object = takeStatementOpening(context.tokens) ? parseObject(context, type) : nullptr;
  if (!object || !context.tokens.take(TokenKind::closeParen)) return false;

  context.commitNewBands();
  placeObject(context.vantile, std::move(object));
  return true;
}

}  // namespace

bool parseStatement(SyntaxContext& context) {
  Tokenizer& tokens = context.tokens;
  if (const auto type = takeObjectKeyword(tokens)) return parseObjectStatement(context, *type);

  if (tokens.take(TokenKind::word, "header")) {
    const auto number = parseHeaderOpening(tokens);
    return number && parseHeader(context, *number) && tokens.take(TokenKind::closeParen);
  }

  for (const StatementParser& statement : statementParsers)
    if (tokens.take(TokenKind::word, statement.keyword))
      return takeStatementOpening(tokens) && statement.parseBody(context) && tokens.take(TokenKind::closeParen);

  // The error is reported behind the unknown keyword.
  const auto keyword = tokens.take(TokenKind::word);
  context.explain(keyword ? "there is no statement " + std::string(keyword->text)
                          : "a statement such as text( must follow; there are no comments");
  return false;
}

}  // namespace vn
