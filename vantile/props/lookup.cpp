#include "vantile/props/lookup.h"

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/syntax/compoundvalues.h"

namespace vn {

using namespace vm;

namespace {

// Keywords of the table section, as they are called behind "vantile." and in its statement.
constexpr std::pair<std::string_view, std::string_view> tableKeywords[] = {
    {"table.arguments", "arguments"},
    {"table.data.storage", "data.storage"},
    {"table.delete.arguments", "delete.method.arguments"},
    {"table.delete.method", "delete.method"},
    {"table.delete.type", "delete.method.type"},
    {"table.insert.arguments", "insert.method.arguments"},
    {"table.insert.method", "insert.method"},
    {"table.insert.type", "insert.method.type"},
    {"table.language", "language"},
    {"table.sort", "sort"},
    {"table.update.arguments", "update.method.arguments"},
    {"table.update.method", "update.method"},
    {"table.update.type", "update.method.type"},
    {"table.updatekeyinplace", "updatekeyinplace"},
    {"table.updatetable", "update"},
    {"table.updatewhere", "updatewhere"},
};

constexpr std::string_view bandKeywords[] = {
    "detail.color", "detail.height", "detail.height.autosize", "detail.pointer", "footer.color",   "footer.height",  "footer.pointer",
    "header.color", "header.height", "header.pointer",         "summary.color",  "summary.height", "summary.pointer"};

const RuntimeProperty* runningProperty(std::string_view keyword) {
  for (const RuntimeProperties& properties : {definitionProperties(), rowsProperties(), windowProperties(), tableSectionProperties()})
    if (const RuntimeProperty* found = find(properties, keyword)) return found;
  return nullptr;
}

VnBand* bandNamed(const VnInstance& vantile, const std::string& name) {
  if (name == "header" || name == "header[1]") return vantile.headers.front().get();
  for (VnBand* band : vantile.bands())
    if (band->kind != VnBand::background && band->kind != VnBand::foreground && bandName(vantile, *band) == name) return band;
  return nullptr;
}

// "detail.height", "header[2].color", "trailer.1.pointer"
std::optional<ResolvedProperty> bandProperty(VnInstance& vantile, const std::string& keyword) {
  std::size_t end = keyword.find('.');
  if (end != keyword.npos && end + 1 < keyword.size() && isDigit(keyword[end + 1])) end = keyword.find('.', end + 1);
  if (end == keyword.npos) return {};
  VnBand* const band = bandNamed(vantile, keyword.substr(0, end));
  const auto* const property = band ? bandProperties(band->kind).find(keyword.substr(end + 1)) : nullptr;
  if (!property) return {};
  return ResolvedProperty{.subject = {vantile}, .property = property, .record = band};
}

std::optional<ResolvedProperty> vantileProperty(VnInstance& vantile, const std::string& keyword) {
  ResolvedProperty named{.subject = {vantile}};
  if ((named.running = runningProperty(keyword))) return named;
  for (const auto& [name, inTable] : tableKeywords)
    if (name == keyword) {
      named.property = tableProperties().find(inTable);
      named.record = vantile.table.get();
      return named;
    }
  if (const auto property = bandProperty(vantile, keyword)) return property;
  if ((named.property = sessionProperties().find(keyword))) {
    named.record = &sessionOf(vantile);
    return named;
  }
  named.property = vantileProperties().find(keyword);
  named.record = &vantile;
  return named.property ? std::optional(named) : std::nullopt;
}

const PropertyTable::Entry* columnProperty(std::string_view keyword) {
  if (equalsIgnoringAsciiCase(keyword, "coltype")) return columnProperties().find("type");
  const auto* const property = columnProperties().find(keyword);
  return property && !property->options.is(options::ignored) ? property : nullptr;
}

std::optional<ResolvedProperty> objectProperty(const PropertySubject& subject, std::string_view keyword) {
  ResolvedProperty named{.subject = subject};
  if ((named.running = find(objectProperties(subject.object), keyword))) return named;
  if (subject.object) named.property = propertiesOf(subject.object->type).find(keyword);
  named.record = subject.object;
  if (!named.property && subject.column) {
    named.property = columnProperty(keyword);
    named.record = subject.column;
  }
  return named.property ? std::optional(named) : std::nullopt;
}

std::string takeKeyword(Tokenizer& in, const Token& first, std::size_t begin) {  // "header[2].height" is several tokens
  std::size_t end = first.end;
  if (in.peek().text == "[")
    while (in.peek().kind != TokenKind::end && in.peek().begin == end && in.peek().text != "=") end = in.next().end;
  return mbcs::lower(in.slice(begin, end));
}

}  // namespace

std::optional<int> takeIndex(Tokenizer& in) {
  if (!in.take(TokenKind::openParen)) return 0;
  const auto index = in.takeSignedNumber(true);
  return index && *index >= 0 && *index <= INT_MAX && in.take(TokenKind::closeParen) ? std::optional(int(*index)) : std::nullopt;
}

std::optional<ResolvedProperty> takeProperty(Tokenizer& in, VnInstance& vantile) {
  if (const auto number = in.take(TokenKind::columnNumber)) {
    const auto column = numberOf(number->text);
    const bool isThere = vantile.table && column && *column >= 1 && *column <= int(vantile.table->columns.size());
    const bool isNamed = in.take(TokenKind::period).has_value();
    const auto keyword = in.take(TokenKind::word);
    if (!isThere || !isNamed || !keyword) return {};
    VnColumn& named = vantile.table->columns[std::size_t(*column) - 1];
    return objectProperty({vantile, named.object, &named}, keyword->text);
  }
  const auto word = in.take(TokenKind::word);
  const std::size_t period = word ? word->text.find('.') : std::string_view::npos;
  if (period == std::string_view::npos) return {};
  const std::string_view name = word->text.substr(0, period);
  if (equalsIgnoringAsciiCase(name, "vantile")) {
    auto named = vantileProperty(vantile, takeKeyword(in, *word, word->begin + period + 1));
    const auto index = named ? takeIndex(in) : std::nullopt;
    if (index) named->subject.index = *index;
    return index ? named : std::nullopt;
  }
  const std::string_view keyword = word->text.substr(period + 1);
  if (VnObject* const object = vantile.findObject(name)) return objectProperty({vantile, object, columnOf(vantile, *object)}, keyword);
  VnColumn* const column = columnNamed(vantile, name);
  return column ? objectProperty({vantile, column->object, column}, keyword) : std::nullopt;
}

std::string bandName(const VnInstance& vantile, const VnBand& band) {
  static const Entry& property = *propertiesOf(VnObjectType::text).find("band");
  return show(vantile, property, const_cast<VnBand*>(&band));
}

VnColumn* columnNamed(VnInstance& vantile, std::string_view name) {
  const std::string wanted = mbcs::lower(name);
  if (vantile.table)
    for (VnColumn& column : vantile.table->columns)
      if (column.name == wanted) return &column;
  return nullptr;
}

namespace {

using Keywords = std::set<std::string>;

void addAll(Keywords& keywords, const PropertyTable& table) {
  for (const PropertyTable::Entry& property : table.entries())
    if (!property.options.is(options::unlisted | options::ignored)) keywords.insert(mbcs::lower(property.name));
}
void addAll(Keywords& keywords, RuntimeProperties properties) {
  for (const RuntimeProperty& property : properties) keywords.emplace(property.name);
}

}  // namespace

std::vector<std::string> vantileKeywords() {
  Keywords keywords(std::begin(bandKeywords), std::end(bandKeywords));
  for (const PropertyTable* table : {&vantileProperties(), &sessionProperties()}) addAll(keywords, *table);
  for (const RuntimeProperties& properties : {definitionProperties(), rowsProperties(), windowProperties(), tableSectionProperties()})
    addAll(keywords, properties);
  for (const auto& [name, inTable] : tableKeywords) keywords.emplace(name);
  return {keywords.begin(), keywords.end()};
}

std::vector<std::string> keywordsOf(const VnObject* object) {
  Keywords keywords;
  addAll(keywords, objectProperties(object));
  if (object) addAll(keywords, propertiesOf(object->type));
  if (!object || object->type == VnObjectType::column) {
    addAll(keywords, columnProperties());
    keywords.insert("coltype");
  }
  return {keywords.begin(), keywords.end()};
}

}  // namespace vn
