#include "vantile/syntax/statements.h"

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/compound.h"
#include "vantile/syntax/data.h"
#include "vantile/syntax/member.h"
#include "vantile/syntax/objects.h"
#include "vantile/syntax/sqltext.h"

namespace vn {

namespace {

constexpr std::size_t maxColumns = 1000;

void keepText(const Entry& property, VnSettings& from, VnSettings& to) {
  withMember(property, [&]<class T>(T Record::*member) {
    if constexpr (std::is_same_v<T, std::string> || std::is_same_v<T, PointerAttr>)
      property.reach(to, true)->*member = property.reach(from, true)->*member;
  });
}

// What a later statement does not give has its default again, but texts stay.
bool readSettings(Reading& from, int) {
  const PropertyTable& table = vantileProperties();
  VnSettings settings;
  const auto given = readProperties(from, table, settings);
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
bool readBand(Reading& from, int) {
  VnBand& band = from.vantile.*Band;
  return readProperties(from, bandProperties(band.kind), band).has_value();
}

bool readHeader(Reading& from, int number) {
  auto& headers = from.vantile.headers;
  if (number <= 1) return readProperties(from, bandProperties(VnBand::header), *headers.front()).has_value();
  auto band = std::make_unique<VnBand>(VnBand::header, number - 1);
  if (!readProperties(from, bandProperties(VnBand::header), *band)) return false;
  const auto place = std::find_if(headers.begin() + 1, headers.end(), [&](const auto& other) { return other->index >= band->index; });
  headers.insert(place, std::move(band));
  return true;
}

bool readGroup(Reading& from, int) {
  auto group = std::make_unique<VnGroup>();
  if (!from.vantile.table || !readProperties(from, groupProperties(), *group) || !group->level) return false;
  auto& groups = from.vantile.groups;
  const auto place = std::find_if(groups.begin(), groups.end(), [&](const auto& other) { return other->level >= group->level; });
  groups.insert(place, std::move(group));
  return true;
}

bool readTable(Reading& from, int) {
  if (from.vantile.table) return false;
  auto table = std::make_unique<VnTable>();
  const auto given = readProperties(from, tableProperties(), *table);
  if (!given || table->columns.size() > maxColumns) return false;
  if (!table->retrieve.empty()) table->procedure.clear();  // of several sources one counts
  const bool isUnbound = wasGiven(tableProperties(), *given, "unbound") && table->retrieve.empty() && table->procedure.empty();
  table->unbound = isUnbound ? "yes" : "";
  for (const std::string* text : {&table->retrieve, &table->procedure})
    if (!argumentReferences(*text, table->arguments)) return false;
  from.vantile.table = std::move(table);
  return true;
}

bool readSparse(Reading& from, int) { return readProperties(from, sparseProperties(), from.vantile).has_value(); }

template <auto Member, const PropertyTable& (*Properties)()>
bool readHtml(Reading& from, int) {
  auto& settings = (from.vantile.*Member).emplace();
  return readProperties(from, Properties(), settings).has_value();
}

bool readDataRows(Reading& from, int) { return readRows(from); }
bool readNothing(Reading&, int) { return true; }

struct Statement {
  std::string_view word;
  bool (*read)(Reading&, int number);  // up to its last parenthesis; the number stands in brackets behind "header"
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
    if (in.take(Tok::word, statement.word)) return &statement;
  return nullptr;
}

std::optional<int> readNumber(vm::Tokenizer& in, bool isHeader) {
  if (!in.take(Tok::symbol, "[")) {
    in.take(Tok::symbol);  // any other has no meaning here
    return 1;
  }
  const auto number = readInteger(in);
  return number && isHeader && in.take(Tok::symbol, "]") ? number : std::nullopt;
}

}  // namespace

bool readStatement(Reading& from) {
  vm::Tokenizer& in = from.in;
  const auto type = takeObjectWord(in);
  const Statement* statement = type ? nullptr : takeStatementWord(in);
  if (!type && !statement) {
    in.take(Tok::word);
    return false;
  }
  const auto number = readNumber(in, statement && statement->read == readHeader);
  if (!number || !in.take(Tok::open)) return false;
  if (statement) return statement->read(from, *number) && in.take(Tok::close);
  auto object = readObject(from, *type);
  if (!object || !in.take(Tok::close)) return false;
  placeObject(from.vantile, std::move(object));
  return true;
}

}  // namespace vn
