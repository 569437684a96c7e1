#include "vantile/syntax/compoundvalues.h"

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/parser.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/wordchoices.h"
#include "vantile/syntax/writer.h"

namespace vn {

namespace {

constexpr WordChoice<int> columnTypes[] = {
    {"char", int(VnValueType::character)}, {"number", int(VnValueType::number)},   {"datetime", int(VnValueType::dateTime)},
    {"date", int(VnValueType::date)},      {"time", int(VnValueType::time)},       {"timestamp", int(VnValueType::timestamp)},
    {"blob", int(VnValueType::blob)},      {"decimal", int(VnValueType::decimal)}, {"real", int(VnValueType::real)},
    {"long", int(VnValueType::long_)},     {"ulong", int(VnValueType::ulong)},     {"unsignedlong", int(VnValueType::ulong)},
};
constexpr int maxDecimalPlaces = 18;
bool hasSize(VnValueType type) { return type == VnValueType::character || type == VnValueType::decimal; }

constexpr int listArgument = 100;  // added to the type
constexpr WordChoice<int> argumentTypes[] = {
    {"string", 1},
    {"number", 2},
    {"datetime", 3},
    {"date", 4},
    {"time", 5},
    {"stringlist", listArgument + 1},
    {"numberlist", listArgument + 2},
    {"datetimelist", listArgument + 3},
    {"datelist", listArgument + 4},
    {"timelist", listArgument + 5},
};

enum UpdateArgumentKind { columnArgument = 1, computeArgument, expressionArgument, unusedArgument = 6 };
constexpr WordChoice<int> updateArgumentKinds[] = {
    {"COLUMN", columnArgument},
    {"COMPUTE", computeArgument},
    {"EXPRESSION", expressionArgument},
    {"UNUSED", unusedArgument},
};
constexpr WordChoice<int> versions[] = {{"ORIG", 4}, {"NEW", 5}};
constexpr WordChoice<int> directions[] = {{"IN", 1}, {"OUT", 2}, {"INOUT", 3}};

std::string inQuotes(std::string_view text) { return '"' + escapeWithTildes(text) + '"'; }

bool comma(vm::Tokenizer& in) { return in.take(TokenKind::symbol, ","); }

bool readText(vm::Tokenizer& in, std::string& text) {
  const auto token = in.take(TokenKind::string);
  if (token) text = token->text;
  return token.has_value();
}

std::optional<AnyAttr> readSource(SyntaxContext& from) {
  const auto token = from.in.take(TokenKind::string);
  if (!token) return std::nullopt;
  return AnyAttr(from.values.intern(AttrKind::any, std::string(token->text)));
}

// "(" item "," item … ")"; the commas may be left out.
template <class ReadItem>
bool readList(vm::Tokenizer& in, ReadItem readItem) {
  if (!in.take(TokenKind::openParen)) return false;
  while (!in.take(TokenKind::closeParen)) {
    if (!readItem()) return false;
    comma(in);
  }
  return true;
}

VnBand* groupBand(VnInstance& vantile, std::string_view name, std::string_view prefix, VnBand VnGroup::*band) {
  if (!name.starts_with(prefix)) return nullptr;
  const std::string level(name.substr(prefix.size()));
  for (const auto& group : vantile.groups)
    if (std::to_string(group->level) == level) return &(*group.*band);
  return nullptr;
}

VnBand* ownBand(std::unique_ptr<VnBand>& band, VnBand::Kind kind) {  // made for its first object
  if (!band) band = std::make_unique<VnBand>(kind);
  return band.get();
}

VnBand* findBand(VnInstance& vantile, std::string_view name) {
  if (name == "detail") return &vantile.detail;
  if (name == "header") return vantile.headers.front().get();
  if (name == "footer") return &vantile.footer;
  if (name == "summary") return &vantile.summary;
  if (name == "background") return ownBand(vantile.background, VnBand::background);
  if (name == "foreground") return ownBand(vantile.foreground, VnBand::foreground);
  if (VnBand* header = groupBand(vantile, name, "header.", &VnGroup::header)) return header;
  return groupBand(vantile, name, "trailer.", &VnGroup::trailer);
}

std::string sortText(const VnSortList& sort) {
  if (sort.keys.empty()) return sort.source;
  std::string text;
  for (const VnSortKey& key : sort.keys) {
    if (!text.empty()) text += ", ";
    text += key.expression->source + (key.descending ? " D" : " A");
  }
  return text;
}

// A running Vantile takes a sort only when all of it is right; in a whole definition the names are not known yet.
bool readSort(SyntaxContext& from, VnSortList& sort) {
  if (!readText(from.in, sort.source)) return false;
  sort.source = vm::trimSurroundingBlanks(sort.source);
  if (from.whole || sort.source.empty()) return true;
  auto parsed = parseSort(from.values, sort.source, *makeNameResolver(from.vantile));
  if (parsed) sort = std::move(*parsed);
  return parsed.has_value();
}

bool readUpdateArgument(SyntaxContext& from, VnUpdateArgument& argument) {
  vm::Tokenizer& in = from.in;
  if (!in.take(TokenKind::openParen) || !readText(in, argument.name) || !comma(in) || !parseChoice(in, updateArgumentKinds, argument.kind))
    return false;
  if (argument.kind == unusedArgument) return in.take(TokenKind::closeParen).has_value();
  if (!in.take(TokenKind::symbol, "=") || !in.take(TokenKind::openParen)) return false;
  if (argument.kind == expressionArgument) {
    const auto expression = readSource(from);
    if (!expression) return false;
    argument.expression = *expression;
  } else if (!readText(in, argument.source)) {
    return false;
  }
  if (argument.kind == columnArgument &&
      !(comma(in) && parseChoice(in, versions, argument.version) && comma(in) && parseChoice(in, directions, argument.direction)))
    return false;
  return in.take(TokenKind::closeParen) && in.take(TokenKind::closeParen);
}

std::string showUpdateArgument(const VnUpdateArgument& argument) {
  std::string text = "( " + inQuotes(argument.name) + ", " + std::string(wordFor(updateArgumentKinds, argument.kind));
  if (argument.kind == unusedArgument) return text + ")";
  text += "=(" + inQuotes(argument.kind == expressionArgument && argument.expression ? argument.expression->source : argument.source);
  if (argument.kind == columnArgument)
    text.append(", ").append(wordFor(versions, argument.version)).append(", ").append(wordFor(directions, argument.direction));
  return text + "))";
}

// The text of a value reaches to the next "|" outside parentheses; between quotes it may hold anything.
std::optional<std::string> readLinkValue(vm::Tokenizer& in) {
  if (const auto text = in.take(TokenKind::string)) return std::string(text->text);
  const std::size_t begin = in.position();
  std::size_t end = begin;
  for (int depth = 0; in.peek().kind != TokenKind::end && (depth || in.peek().text != "|"); end = in.next().end) {
    const vm::Token& token = in.peek();
    if (token.kind == TokenKind::openParen) ++depth;
    if (token.kind == TokenKind::closeParen) --depth;
    if (depth < 0 || (!depth && token.text == "=")) return std::nullopt;
  }
  if (begin == end) return std::nullopt;
  return std::string(in.slice(begin, end));
}

}  // namespace

std::optional<int> parseIntegerValue(vm::Tokenizer& in) {
  const bool enclosed = in.take(TokenKind::openParen).has_value();
  const auto number = in.takeSignedNumber(true);
  if (!number || (enclosed && !in.take(TokenKind::closeParen))) return std::nullopt;
  return int(std::clamp(*number, double(INT_MIN), double(INT_MAX)));
}

void bindToColumns(std::vector<VnUpdateArgument>& arguments, const VnTable& table) {
  for (VnUpdateArgument& argument : arguments)
    for (std::size_t i = 0; argument.kind == columnArgument && i < table.columns.size(); ++i) {
      const VnColumn& column = table.columns[i];
      if (column.dbName == argument.source || column.name == argument.source) argument.column = int(i + 1);  // the last one counts
    }
}

bool read(SyntaxContext& from, const Entry&, VnBand*& band) {
  const auto name = from.in.take(TokenKind::word);
  if (!name) return false;
  band = findBand(from.vantile, mbcs::lower(name->text));
  if (band && from.in.take(TokenKind::symbol, "[")) {
    const auto number = parseIntegerValue(from.in);
    const auto& headers = from.vantile.headers;
    if (band != headers.front().get() || !number || *number < 1 || *number > int(headers.size())) return false;
    band = headers[*number - 1].get();
    return from.in.take(TokenKind::symbol, "]");
  }
  return band;
}
std::string show(const VnInstance& vantile, const Entry&, VnBand* band) {
  switch (band ? band->kind : VnBand::detail) {
    case VnBand::header: {
      if (vantile.headers.size() == 1) return "header";
      const auto place =
          std::find_if(vantile.headers.begin(), vantile.headers.end(), [&](const auto& header) { return header.get() == band; });
      return "header[" + std::to_string(place - vantile.headers.begin() + 1) + "]";
    }
    case VnBand::summary:
      return "summary";
    case VnBand::footer:
      return "footer";
    case VnBand::background:
      return "background";
    case VnBand::foreground:
      return "foreground";
    case VnBand::groupHeader:
      return "header." + std::to_string(band->index + 1);
    case VnBand::groupTrailer:
      return "trailer." + std::to_string(band->index + 1);
    default:
      return "detail";
  }
}

bool read(SyntaxContext& from, const Entry&, VnColumnNumber& column) {
  const auto number = parseIntegerValue(from.in);
  if (!number || !from.vantile.table || *number < 1 || *number > int(from.vantile.table->columns.size())) return false;
  column.value = *number;
  return true;
}
std::string show(const VnInstance& vantile, const Entry&, const VnColumnNumber& column) {
  if (!vantile.table || column.value < 1) return {};
  const auto& columns = vantile.table->columns;
  return std::to_string(std::count_if(columns.begin(), columns.begin() + column.value, [](const VnColumn& c) { return !c.dropped; }));
}

bool read(SyntaxContext& from, const Entry&, VnColumnType& type) {
  int code = 0;
  if (!parseChoice(from.in, columnTypes, code)) return false;
  type.type = VnValueType(code);
  if (!hasSize(type.type)) return true;
  if (!from.in.take(TokenKind::openParen)) return false;
  const auto size = from.in.takeSignedNumber(true);
  if (!size || *size < 0 || *size > INT_MAX - 1) return false;
  type.size = type.type == VnValueType::decimal ? std::min(int(*size), maxDecimalPlaces) : int(*size);
  return from.in.take(TokenKind::closeParen).has_value();
}
std::string show(const VnInstance&, const Entry&, const VnColumnType& type) {
  std::string text(wordFor(columnTypes, int(type.type)));
  if (hasSize(type.type)) text += "(" + std::to_string(type.size) + ")";
  return text;
}

bool read(SyntaxContext& from, const Entry&, VnGroupBy& by) {
  return readList(from.in, [&] {
    if (const auto text = readSource(from)) {
      by.keys.push_back(*text);
      return true;
    }
    const auto number = from.in.takeSignedNumber(true);
    const auto& columns = from.vantile.table->columns;
    if (!number || *number < 1 || *number > double(columns.size())) return false;
    const std::string& name = columns[std::size_t(*number) - 1].name;
    const bool isNamed = !name.empty() && (mbcs::isAlpha(mbcs::charAt(name, 0)) || static_cast<unsigned char>(name[0]) >= 128);
    by.keys.emplace_back(from.values.intern(AttrKind::any, isNamed ? name : "#" + std::to_string(int(*number))));
    return true;
  });
}
std::string show(const VnInstance&, const Entry&, const VnGroupBy& by) {
  std::string text = "(";
  for (const AnyAttr& key : by.keys) text += inQuotes(key->source) + " ";
  return text + " )";
}

bool read(SyntaxContext& from, const Entry&, VnGroupSort& sort) { return readSort(from, sort.list); }
std::string show(const VnInstance&, const Entry&, const VnGroupSort& sort) {
  const std::string text = sortText(sort.list);
  return text.empty() ? text : " " + text + " ";
}
bool read(SyntaxContext& from, const Entry&, VnSortList& sort) { return readSort(from, sort); }
std::string show(const VnInstance&, const Entry&, const VnSortList& sort) { return sortText(sort); }

bool read(SyntaxContext& from, const Entry&, VnNestArguments& arguments) {
  return readList(from.in, [&] {
    if (!from.in.take(TokenKind::openParen)) return false;
    const auto argument = readSource(from);
    if (argument) arguments.values.push_back(*argument);
    return argument && from.in.take(TokenKind::closeParen);
  });
}
std::string show(const VnInstance&, const Entry&, const VnNestArguments& arguments) {
  std::string text;
  for (const AnyAttr& value : arguments.values) text += (text.empty() ? "((" : ",(") + inQuotes(value->source) + ")";
  return text.empty() ? text : text + ")";
}

bool read(SyntaxContext& from, const Entry&, VnLinkArguments& arguments) {  // "id=emp_id|mode=1"
  if (!readText(from.in, arguments.source)) return false;
  vm::Tokenizer in(arguments.source);
  while (!in.take(TokenKind::end)) {
    const auto name = in.take(TokenKind::word);
    if (!name || !in.take(TokenKind::symbol, "=")) return false;
    const auto value = readLinkValue(in);
    if (!value || !(in.take(TokenKind::symbol, "|") || in.peek().kind == TokenKind::end)) return false;
    arguments.values.emplace_back(name->text, from.values.intern(AttrKind::any, *value));
  }
  return true;
}
std::string show(const VnInstance&, const Entry&, const VnLinkArguments& arguments) { return arguments.source; }

bool read(SyntaxContext& from, const Entry&, std::vector<VnColumn>& columns) {
  VnColumn& column = columns.emplace_back();
  const PropertyTable& table = columnProperties();
  if (!from.in.take(TokenKind::openParen)) return false;
  const auto given = parseProperties(from, table, column);
  if (!given || !from.in.take(TokenKind::closeParen)) return false;
  return column.compute || (wasGiven(table, *given, "type") && wasGiven(table, *given, "dbname"));
}
std::string show(const VnInstance& vantile, const Entry& property, const std::vector<VnColumn>& columns) {
  std::string text;
  for (const VnColumn& column : columns) {
    if (column.dropped) continue;
    text += property.name + "=(";
    writeProperties(text, vantile, columnProperties(), column);
    text += " )\r\n";
  }
  return text;
}

bool read(SyntaxContext& from, const Entry&, std::vector<std::string>& texts) { return readText(from.in, texts.emplace_back()); }
std::string show(const VnInstance&, const Entry& property, const std::vector<std::string>& texts) {
  std::string text;
  for (std::size_t i = 0; i < texts.size(); ++i)
    text += property.name + (i ? "(" + std::to_string(i) + ")" : "") + "=" + inQuotes(texts[i]) + " ";
  return text;
}

bool read(SyntaxContext& from, const Entry&, std::vector<VnRetrieveArgument>& arguments) {
  return readList(from.in, [&] {
    VnRetrieveArgument& argument = arguments.emplace_back();
    int type = 0;
    if (!from.in.take(TokenKind::openParen) || !readText(from.in, argument.name) || !comma(from.in) ||
        !parseChoice(from.in, argumentTypes, type))
      return false;
    argument.isList = type > listArgument;
    argument.type = type % listArgument;
    return from.in.take(TokenKind::closeParen).has_value();
  });
}
std::string show(const VnInstance&, const Entry&, const std::vector<VnRetrieveArgument>& arguments) {
  std::string text;
  for (const VnRetrieveArgument& argument : arguments) {
    const int type = argument.type + (argument.isList ? listArgument : 0);
    text.append(text.empty() ? "(" : ", ")
        .append("(\"" + escapeWithTildes(argument.name, "\"~") + "\", ")
        .append(wordFor(argumentTypes, type))
        .append(")");
  }
  return text.empty() ? text : text + ")";
}

bool read(SyntaxContext& from, const Entry&, std::vector<VnUpdateArgument>& arguments) {
  if (!readList(from.in, [&] { return readUpdateArgument(from, arguments.emplace_back()); })) return false;
  if (!from.whole) bindToColumns(arguments, *from.vantile.table);  // else its columns are not complete yet
  return true;
}
std::string show(const VnInstance&, const Entry&, const std::vector<VnUpdateArgument>& arguments) {
  std::string text;
  for (const VnUpdateArgument& argument : arguments) text += (text.empty() ? "( " : ", ") + showUpdateArgument(argument);
  return text.empty() ? text : text + " )";
}

}  // namespace vn
