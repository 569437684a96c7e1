#include "vantile/syntax/statements.h"

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/argumentreferences.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/datastatement.h"
#include "vantile/syntax/member.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

namespace {

constexpr std::size_t maxColumns = 1000;

void keepText(const Entry& property, VnSettings& from, VnSettings& to) {
  withMember(property, [&]<class T>(T Record::*member) {
    if constexpr (std::is_same_v<T, std::string> || std::is_same_v<T, PointerAttr>)
      property.holderIn(to, true)->*member = property.holderIn(from, true)->*member;
  });
}

// What a later statement does not give has its default again, but texts stay.
bool readSettings(SyntaxContext& from, int) {
  const PropertyTable& table = vantileProperties();
  VnSettings settings;
  const auto given = parseProperties(from, table, settings);
  if (!given) return false;
  for (std::size_t i = 0; i < given->size(); ++i)
    if (!(*given)[i]) keepText(table.entries()[i], from.vantile, settings);
  if (!wasGiven(table, *given, "selected.mouse"))
    settings.selectedMouse = settings.processing == gridStyle || settings.processing == crosstabStyle;
  settings.gridColor = std::int16_t(settings.gridColor);
  static_cast<VnSettings&>(from.vantile) = std::move(settings);
  return true;
}

template <VnBand VnInstance::*Band>
bool readBand(SyntaxContext& from, int) {
  VnBand& band = from.vantile.*Band;
  return parseProperties(from, bandProperties(band.kind), band).has_value();
}

bool readHeader(SyntaxContext& from, int number) {
  auto& headers = from.vantile.headers;
  if (number <= 1) return parseProperties(from, bandProperties(VnBand::header), *headers.front()).has_value();
  auto band = std::make_unique<VnBand>(VnBand::header, number - 1);
  if (!parseProperties(from, bandProperties(VnBand::header), *band)) return false;
  const auto place = std::find_if(headers.begin() + 1, headers.end(), [&](const auto& other) { return other->index >= band->index; });
  headers.insert(place, std::move(band));
  return true;
}

bool readGroup(SyntaxContext& from, int) {
  auto group = std::make_unique<VnGroup>();
  if (!from.vantile.table || !parseProperties(from, groupProperties(), *group) || !group->level) return false;
  auto& groups = from.vantile.groups;
  const auto place = std::find_if(groups.begin(), groups.end(), [&](const auto& other) { return other->level >= group->level; });
  groups.insert(place, std::move(group));
  return true;
}

bool readTable(SyntaxContext& from, int) {
  if (from.vantile.table) return false;
  auto table = std::make_unique<VnTable>();
  const auto given = parseProperties(from, tableProperties(), *table);
  if (!given || table->columns.size() > maxColumns) return false;
  if (!table->retrieve.empty()) table->procedure.clear();  // of several sources one counts
  const bool isUnbound = wasGiven(tableProperties(), *given, "unbound") && table->retrieve.empty() && table->procedure.empty();
  table->unbound = isUnbound ? "yes" : "";
  for (const std::string* text : {&table->retrieve, &table->procedure})
    if (!argumentReferences(*text, table->arguments)) return false;
  from.vantile.table = std::move(table);
  return true;
}

bool readSparse(SyntaxContext& from, int) { return parseProperties(from, sparseProperties(), from.vantile).has_value(); }

template <auto Member, const PropertyTable& (*Properties)()>
bool readHtml(SyntaxContext& from, int) {
  auto& settings = (from.vantile.*Member).emplace();
  return parseProperties(from, Properties(), settings).has_value();
}

bool readDataRows(SyntaxContext& from, int) { return parseDataRows(from); }
bool readNothing(SyntaxContext&, int) { return true; }

struct Statement {
  std::string_view word;
  bool (*read)(SyntaxContext&, int number);  // up to its last parenthesis; the number stands in brackets behind "header"
};
constexpr Statement statements[] = {
    {"vantile", readSettings},
    {"header", readHeader},
    {"summary", readBand<&VnInstance::summary>},
    {"footer", readBand<&VnInstance::footer>},
    {"detail", readBand<&VnInstance::detail>},
    {"table", readTable},
    {"group", readGroup},
    {"sparse", readSparse},
    {"data", readDataRows},
    {"combine", readNothing},
    {"htmltable", readHtml<&VnInstance::htmlTable, htmlTableProperties>},
    {"htmlgen", readHtml<&VnInstance::htmlGen, htmlGenProperties>},
};

const Statement* takeStatementWord(vm::Tokenizer& in) {
  for (const Statement& statement : statements)
    if (in.take(TokenKind::word, statement.word)) return &statement;
  return nullptr;
}

std::optional<int> readNumber(vm::Tokenizer& in, bool isHeader) {
  if (!in.take(TokenKind::symbol, "[")) {
    in.take(TokenKind::symbol);  // any other has no meaning here
    return 1;
  }
  const auto number = parseIntegerValue(in);
  return number && isHeader && in.take(TokenKind::symbol, "]") ? number : std::nullopt;
}

}  // namespace

bool parseStatement(SyntaxContext& from) {
  vm::Tokenizer& in = from.in;
  const auto type = takeObjectKeyword(in);
  const Statement* statement = type ? nullptr : takeStatementWord(in);
  if (!type && !statement) {
    in.take(TokenKind::word);
    return false;
  }
  const auto number = readNumber(in, statement && statement->read == readHeader);
  if (!number || !in.take(TokenKind::openParen)) return false;
  if (statement) return statement->read(from, *number) && in.take(TokenKind::closeParen);
  auto object = parseObject(from, *type);
  if (!object || !in.take(TokenKind::closeParen)) return false;
  placeObject(from.vantile, std::move(object));
  return true;
}

}  // namespace vn
