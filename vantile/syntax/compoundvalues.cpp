#include "vantile/syntax/compoundvalues.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <memory>
#include <string_view>
#include <utility>

#include "hostapi/quoting.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/expr/parser.h"
#include "vantile/record/columns.h"
#include "vantile/syntax/propertylist.h"
#include "vantile/syntax/wordchoices.h"
#include "vantile/syntax/writer.h"

namespace vn {

namespace {

constexpr WordChoice<VnValueType> columnTypeWords[] = {
    {"char", VnValueType::character}, {"number", VnValueType::number},   {"datetime", VnValueType::dateTime},
    {"date", VnValueType::date},      {"time", VnValueType::time},       {"timestamp", VnValueType::timestamp},
    {"blob", VnValueType::blob},      {"decimal", VnValueType::decimal}, {"real", VnValueType::real},
    {"long", VnValueType::long_},     {"ulong", VnValueType::ulong},     {"unsignedlong", VnValueType::ulong},
};

constexpr int maxDecimalPlaces = 18;

constexpr WordChoice<VnType> singleArgumentWords[] = {
    {"string", VNT_CHAR}, {"number", VNT_NUMBER}, {"datetime", VNT_DATETIME}, {"date", VNT_DATE}, {"time", VNT_TIME},
};

constexpr WordChoice<VnType> listArgumentWords[] = {
    {"stringlist", VNT_CHAR}, {"numberlist", VNT_NUMBER}, {"datetimelist", VNT_DATETIME}, {"datelist", VNT_DATE}, {"timelist", VNT_TIME},
};

constexpr WordChoice<VnUpdateArgument::Kind> updateKindWords[] = {
    {"COLUMN", VnUpdateArgument::Kind::column},
    {"COMPUTE", VnUpdateArgument::Kind::compute},
    {"EXPRESSION", VnUpdateArgument::Kind::expression},
    {"UNUSED", VnUpdateArgument::Kind::unused},
};

constexpr WordChoice<VnUpdateArgument::Version> versionWords[] = {
    {"ORIG", VnUpdateArgument::Version::original},
    {"NEW", VnUpdateArgument::Version::current},
};

constexpr WordChoice<VnUpdateArgument::Direction> directionWords[] = {
    {"IN", VnUpdateArgument::Direction::in},
    {"OUT", VnUpdateArgument::Direction::out},
    {"INOUT", VnUpdateArgument::Direction::inOut},
};

bool hasSize(VnValueType type) { return type == VnValueType::character || type == VnValueType::decimal; }

bool takeComma(Tokenizer& tokens) { return tokens.take(TokenKind::symbol, ","); }
bool takeOpenParen(Tokenizer& tokens) { return tokens.take(TokenKind::openParen).has_value(); }
bool takeCloseParen(Tokenizer& tokens) { return tokens.take(TokenKind::closeParen).has_value(); }

bool parseString(Tokenizer& tokens, std::string& text) {
  const auto token = tokens.take(TokenKind::string);
  if (token) text = token->text;
  return token.has_value();
}

// Parses a string that contains an expression of any type.
bool parseExpressionString(SyntaxContext& context, AnyAttr& expression) {
  const auto token = context.tokens.take(TokenKind::string);
  if (token) expression = AnyAttr(context.attributes.intern(AttrKind::any, std::string(token->text)));
  return token.has_value();
}

// Parses "(item, item, ...)". The commas are optional.
template <class ParseItem>
bool parseParenthesizedList(Tokenizer& tokens, ParseItem parseItem) {
  if (!takeOpenParen(tokens)) return false;
  while (!takeCloseParen(tokens)) {
    if (!parseItem()) return false;
    takeComma(tokens);
  }
  return true;
}

VnBand* existingOrNewLayer(const std::unique_ptr<VnBand>& existing, std::unique_ptr<VnBand>& pending, VnBand::Kind kind) {
  if (existing) return existing.get();
  if (!pending) pending = std::make_unique<VnBand>(kind);
  return pending.get();
}

VnBand* findBand(SyntaxContext& context, std::string_view name) {
  VnInstance& vantile = context.vantile;
  if (name == "detail") return &vantile.detail;
  if (name == "header") return vantile.headers.front().get();
  if (name == "footer") return &vantile.footer;
  if (name == "summary") return &vantile.summary;
  if (name == "background") return existingOrNewLayer(vantile.background, context.newBackground, VnBand::background);
  if (name == "foreground") return existingOrNewLayer(vantile.foreground, context.newForeground, VnBand::foreground);

  for (const auto& group : vantile.groups) {
    const std::string level = std::to_string(group->level);
    if (name == "header." + level) return &group->header;
    if (name == "trailer." + level) return &group->trailer;
  }
  return nullptr;
}

bool parseSortList(SyntaxContext& context, VnSortList& sort) {
  const auto token = context.tokens.take(TokenKind::string);
  if (!token) return false;
  sort.source = vm::trimSurroundingBlanks(token->text);

  // In a definition the keys may use names that are not known yet, so finishDefinition parses them.
  if (context.mode == SyntaxContext::Mode::definition || sort.source.empty()) return true;

  auto parsed = parseSort(context.attributes, sort.source, *makeNameResolver(context.vantile));
  if (parsed) sort = std::move(*parsed);
  return parsed.has_value();
}

// Parses the contents of the parentheses after COLUMN=, COMPUTE= or EXPRESSION=.
bool parseUpdateArgumentSource(SyntaxContext& context, VnUpdateArgument& argument) {
  Tokenizer& tokens = context.tokens;
  if (argument.kind == VnUpdateArgument::Kind::expression) return parseExpressionString(context, argument.expression);
  if (!parseString(tokens, argument.source)) return false;
  if (argument.kind != VnUpdateArgument::Kind::column) return true;

  return takeComma(tokens) && parseChoice(tokens, versionWords, argument.version) && takeComma(tokens) &&
         parseChoice(tokens, directionWords, argument.direction);
}

bool parseUpdateArgument(SyntaxContext& context, VnUpdateArgument& argument) {
  Tokenizer& tokens = context.tokens;
  if (!takeOpenParen(tokens) || !parseString(tokens, argument.name) || !takeComma(tokens)) return false;
  if (!parseChoice(tokens, updateKindWords, argument.kind)) return false;

  if (argument.kind != VnUpdateArgument::Kind::unused) {
    if (!tokens.take(TokenKind::symbol, "=") || !takeOpenParen(tokens)) return false;
    if (!parseUpdateArgumentSource(context, argument) || !takeCloseParen(tokens)) return false;
  }
  return takeCloseParen(tokens);
}

std::string formatUpdateArgument(const VnUpdateArgument& argument) {
  std::string text = "( " + vm::quoteWithTildes(argument.name) + ", ";
  text += wordFor(updateKindWords, argument.kind);
  if (argument.kind == VnUpdateArgument::Kind::unused) return text + ")";

  text += "=(" + vm::quoteWithTildes(argument.expression ? argument.expression->source : argument.source);
  if (argument.kind == VnUpdateArgument::Kind::column) {
    text.append(", ").append(wordFor(versionWords, argument.version));
    text.append(", ").append(wordFor(directionWords, argument.direction));
  }
  return text + "))";
}

bool parseRetrieveArgument(Tokenizer& tokens, VnRetrieveArgument& argument) {
  if (!takeOpenParen(tokens) || !parseString(tokens, argument.name) || !takeComma(tokens)) return false;

  argument.isList = parseChoice(tokens, listArgumentWords, argument.type);
  if (!argument.isList && !parseChoice(tokens, singleArgumentWords, argument.type)) return false;
  return takeCloseParen(tokens);
}

// Returns the expression of a link argument. It is either a string, or extends to the next "|" outside parentheses.
std::optional<std::string> parseLinkExpression(Tokenizer& tokens) {
  if (const auto quoted = tokens.take(TokenKind::string)) return std::string(quoted->text);

  const std::size_t begin = tokens.position();
  std::size_t end = begin;
  int depth = 0;
  while (tokens.peek().kind != TokenKind::end && (depth > 0 || tokens.peek().text != "|")) {
    const Token token = tokens.next();
    if (token.kind == TokenKind::openParen) ++depth;
    if (token.kind == TokenKind::closeParen) --depth;

    // An "=" outside parentheses means that the "|" before the next argument is missing.
    if (depth < 0 || (depth == 0 && token.text == "=")) return std::nullopt;
    end = token.end;
  }

  if (begin == end) return std::nullopt;
  return std::string(tokens.slice(begin, end));
}

// Returns a sort order as parseSort reads it. One that has not been parsed stays as it is.
std::string formatSortList(const VnSortList& sort) {
  if (sort.keys.empty()) return sort.source;

  std::string text;
  for (const VnSortKey& key : sort.keys) {
    if (!text.empty()) text += ", ";
    text += key.expression->source + (key.descending ? " D" : " A");
  }
  return text;
}

}  // namespace

std::optional<int> parseIntegerValue(Tokenizer& tokens) {
  const bool isParenthesized = takeOpenParen(tokens);
  const auto number = tokens.takeSignedInteger();
  if (!number || (isParenthesized && !takeCloseParen(tokens))) return std::nullopt;
  return int(std::clamp(*number, double(INT_MIN), double(INT_MAX)));
}

std::string bandName(const VnInstance& vantile, const VnBand& band) {
  switch (band.kind) {
    case VnBand::header:
      return vantile.headers.size() == 1 ? "header" : "header[" + std::to_string(band.index + 1) + "]";
    case VnBand::summary:
      return "summary";
    case VnBand::footer:
      return "footer";
    case VnBand::background:
      return "background";
    case VnBand::foreground:
      return "foreground";
    case VnBand::groupHeader:
      return "header." + std::to_string(band.index + 1);
    case VnBand::groupTrailer:
      return "trailer." + std::to_string(band.index + 1);
    case VnBand::detail:
      break;
  }
  return "detail";
}

std::string columnTypeName(const VnColumnType& type) {
  std::string name(wordFor(columnTypeWords, type.type));
  if (hasSize(type.type)) name += "(" + std::to_string(type.size) + ")";
  return name;
}

void bindToColumns(std::vector<VnUpdateArgument>& arguments, const VnTable& table) {
  for (VnUpdateArgument& argument : arguments) {
    if (argument.kind != VnUpdateArgument::Kind::column) continue;

    // If several columns match, the last one wins.
    for (std::size_t index = 0; index < table.columns.size(); ++index) {
      const VnColumn& column = table.columns[index];
      if (column.dbName == argument.source || column.name == argument.source) argument.column = int(index + 1);
    }
  }
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnBand*& band) {
  const auto name = context.tokens.take(TokenKind::word);
  if (!name) return false;

  band = findBand(context, mbcs::lower(name->text));
  if (!band) return false;
  if (!context.tokens.take(TokenKind::symbol, "[")) return true;

  const auto number = parseIntegerValue(context.tokens);
  band = number && band->kind == VnBand::header ? context.vantile.findHeader(*number) : nullptr;
  return band && context.tokens.take(TokenKind::symbol, "]");
}

// The fields of a rich text document belong to no band, and are described as part of the detail.
std::string formatValue(const VnInstance& vantile, const PropertyEntry&, const VnBand* band) {
  return bandName(vantile, band ? *band : vantile.detail);
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnColumnNumber& column) {
  column.value = parseIntegerValue(context.tokens).value_or(0);
  const VnColumn* const tableColumn = columnAt(context.vantile, column.value);
  return tableColumn && !tableColumn->dropped;
}

std::string formatValue(const VnInstance& vantile, const PropertyEntry&, const VnColumnNumber& column) {
  return columnAt(vantile, column.value) ? std::to_string(column.value) : std::string();
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnColumnType& type) {
  Tokenizer& tokens = context.tokens;
  if (!parseChoice(tokens, columnTypeWords, type.type)) return false;
  if (!hasSize(type.type)) return true;

  const auto size = takeOpenParen(tokens) ? tokens.takeSignedInteger() : std::nullopt;
  if (!size || *size < 0 || *size >= INT_MAX) {
    context.explain(type.type == VnValueType::decimal ? "decimal needs its places, as in decimal(2)"
                                                      : "char needs its length, as in char(40)");
    return false;
  }

  type.size = type.type == VnValueType::decimal ? std::min(int(*size), maxDecimalPlaces) : int(*size);
  return takeCloseParen(tokens);
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnColumnType& type) { return columnTypeName(type); }

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnGroupBy& by) {
  return parseParenthesizedList(context.tokens, [&] {
    AnyAttr& key = by.keys.emplace_back();
    if (parseExpressionString(context, key)) return true;

    const int number = parseIntegerValue(context.tokens).value_or(0);
    const VnColumn* const column = columnAt(context.vantile, number);
    if (column) key = AnyAttr(context.attributes.intern(AttrKind::any, columnReferenceText(column->name, number)));
    if (!column && number) context.explain("the table has no column " + std::to_string(number));
    return column != nullptr;
  });
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnGroupBy& by) {
  std::string text = "(";
  for (const AnyAttr& key : by.keys) text += vm::quoteWithTildes(key->source) + " ";
  return text + " )";
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnGroupSort& sort) { return parseSortList(context, sort.list); }

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnGroupSort& sort) {
  const std::string text = formatSortList(sort.list);
  return text.empty() ? text : " " + text + " ";
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnSortList& sort) { return parseSortList(context, sort); }

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnSortList& sort) { return formatSortList(sort); }

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnNestArguments& arguments) {
  return parseParenthesizedList(context.tokens, [&] {
    return takeOpenParen(context.tokens) && parseExpressionString(context, arguments.values.emplace_back()) &&
           takeCloseParen(context.tokens);
  });
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnNestArguments& arguments) {
  std::string text;
  for (const AnyAttr& value : arguments.values) {
    text += text.empty() ? "(" : ",";
    text += "(" + vm::quoteWithTildes(value->source) + ")";
  }
  return text.empty() ? text : text + ")";
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, VnLinkArguments& arguments) {
  if (!parseString(context.tokens, arguments.source)) return false;

  Tokenizer tokens(arguments.source);
  while (!tokens.take(TokenKind::end)) {
    const auto name = tokens.take(TokenKind::word);
    if (!name || !tokens.take(TokenKind::symbol, "=")) return false;

    const auto expression = parseLinkExpression(tokens);
    if (!expression) return false;
    if (!tokens.take(TokenKind::symbol, "|") && tokens.peek().kind != TokenKind::end) return false;

    arguments.values.push_back({std::string(name->text), AnyAttr(context.attributes.intern(AttrKind::any, *expression))});
  }
  return true;
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnLinkArguments& arguments) { return arguments.source; }

bool parseValue(SyntaxContext& context, const PropertyEntry&, std::vector<VnColumn>& columns) {
  if (!takeOpenParen(context.tokens)) return false;

  VnColumn& column = columns.emplace_back();
  const auto given = parseProperties(context, columnProperties(), column);
  if (!given || !takeCloseParen(context.tokens)) return false;
  if (column.compute || (given->contains("type") && given->contains("dbname"))) return true;

  context.explain("a column needs type and dbname");
  return false;
}

std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const std::vector<VnColumn>& columns) {
  std::string text;
  for (const VnColumn& column : columns) {
    if (column.dropped) continue;

    text += property.name + "=(";
    writeProperties(text, vantile, columnProperties(), column);
    text += " )\r\n";
  }
  return text;
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, std::vector<std::string>& texts) {
  return parseString(context.tokens, texts.emplace_back());
}

std::string formatValue(const VnInstance&, const PropertyEntry& property, const std::vector<std::string>& texts) {
  std::string text;
  for (std::size_t index = 0; index < texts.size(); ++index) {
    text += property.name;
    if (index > 0) text += "(" + std::to_string(index) + ")";
    text += "=" + vm::quoteWithTildes(texts[index]) + " ";
  }
  return text;
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, std::vector<VnRetrieveArgument>& arguments) {
  return parseParenthesizedList(context.tokens, [&] { return parseRetrieveArgument(context.tokens, arguments.emplace_back()); });
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const std::vector<VnRetrieveArgument>& arguments) {
  std::string text;
  for (const VnRetrieveArgument& argument : arguments) {
    text += text.empty() ? "(" : ", ";
    text += "(" + vm::quoteWithTildes(argument.name, vm::quoteAndTilde) + ", ";
    text += wordFor(argument.isList ? listArgumentWords : singleArgumentWords, argument.type);
    text += ")";
  }
  return text.empty() ? text : text + ")";
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, std::vector<VnUpdateArgument>& arguments) {
  if (!parseParenthesizedList(context.tokens, [&] { return parseUpdateArgument(context, arguments.emplace_back()); })) return false;

  // In a definition further columns may follow, so finishDefinition binds the arguments.
  if (context.mode == SyntaxContext::Mode::modification) bindToColumns(arguments, *context.vantile.table);
  return true;
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const std::vector<VnUpdateArgument>& arguments) {
  std::string text;
  for (const VnUpdateArgument& argument : arguments) {
    text += text.empty() ? "( " : ", ";
    text += formatUpdateArgument(argument);
  }
  return text.empty() ? text : text + " )";
}

}  // namespace vn
