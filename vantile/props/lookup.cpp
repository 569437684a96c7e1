#include "vantile/props/lookup.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstddef>
#include <iterator>
#include <set>
#include <span>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/crosstab.h"
#include "vantile/record/columns.h"
#include "vantile/syntax/compoundvalues.h"

namespace vn {

namespace {

// What requests call a property of the table statement if it is not "table." and the keyword of the definition.
struct TableKeyword {
  std::string_view inDefinitions;

  // Empty if requests cannot name the property.
  std::string_view inRequests;
};

constexpr TableKeyword tableKeywords[] = {
    {"column", ""},
    {"data", ""},
    {"delete.method.arguments", "table.delete.arguments"},
    {"delete.method.type", "table.delete.type"},
    {"insert.method.arguments", "table.insert.arguments"},
    {"insert.method.type", "table.insert.type"},
    {"retrieve", ""},
    {"retrieve.asneeded", ""},
    {"sort.sequence", ""},
    {"unbound", ""},
    {"update", "table.updatetable"},
    {"update.method.arguments", "table.update.arguments"},
    {"update.method.type", "table.update.type"},
};

// Requests use this name for the "type" of a table column, because "type" is the type of the object.
constexpr std::string_view columnTypeKeyword = "coltype";

std::vector<RuntimeProperties>& vantileRuntimeTables() {
  static std::vector<RuntimeProperties> tables{crosstabProperties(), definitionProperties(), rowsProperties(), windowProperties(),
                                               tableSectionProperties()};
  return tables;
}

// The tables that describe members of the VnInstance itself.
std::array<const PropertyTable*, 3> vantileMemberTables() {
  return {&vantileProperties(), &sessionProperties(), &htmlSettingsProperties()};
}

const RuntimeProperty* findRuntimeProperty(std::span<const RuntimeProperties> tables, std::string_view keyword) {
  for (const RuntimeProperties& table : tables)
    for (const RuntimeProperty& property : table)
      if (vm::equalsIgnoringAsciiCase(property.name, keyword)) return &property;
  return nullptr;
}

// The background and the foreground have no properties.
VnBand* bandNamed(const VnInstance& vantile, std::string_view name) {
  if (name == "header" || name == "header[1]") return vantile.headers.front().get();

  for (VnBand* band : vantile.bands())
    if (band->kind != VnBand::background && band->kind != VnBand::foreground && bandName(vantile, *band) == name) return band;
  return nullptr;
}

// Resolves keywords such as "detail.height", "header[2].color" and "trailer.1.pointer".
std::optional<ResolvedProperty> findBandProperty(VnInstance& vantile, std::string_view keyword) {
  std::size_t period = keyword.find('.');
  const bool hasGroupNumber = period != keyword.npos && period + 1 < keyword.size() && vm::isDigit(keyword[period + 1]);
  if (hasGroupNumber) period = keyword.find('.', period + 1);
  if (period == keyword.npos) return std::nullopt;

  VnBand* const band = bandNamed(vantile, keyword.substr(0, period));
  const PropertyEntry* const entry = band ? bandProperties(band->kind).find(keyword.substr(period + 1)) : nullptr;
  if (!entry) return std::nullopt;
  return ResolvedProperty{.subject = {vantile}, .entry = entry, .record = band};
}

// Returns nullopt for a property that requests cannot name.
std::optional<std::string> requestKeywordOf(const PropertyEntry& tableProperty) {
  // A row whose name ends with a period only formats the written syntax.
  if (tableProperty.name.ends_with('.')) return std::nullopt;

  const auto* const other = std::ranges::find(tableKeywords, tableProperty.name, &TableKeyword::inDefinitions);
  if (other == std::end(tableKeywords)) return "table." + tableProperty.name;
  if (other->inRequests.empty()) return std::nullopt;
  return std::string(other->inRequests);
}

// `keyword` is in lower case.
std::optional<ResolvedProperty> findVantileProperty(VnInstance& vantile, std::string_view keyword) {
  if (const RuntimeProperty* const runtime = findRuntimeProperty(vantileRuntimeTables(), keyword))
    return ResolvedProperty{.subject = {vantile}, .runtime = runtime};

  for (const PropertyEntry& entry : tableProperties().entries())
    if (requestKeywordOf(entry) == keyword) return ResolvedProperty{.subject = {vantile}, .entry = &entry, .record = vantile.table.get()};

  for (const PropertyTable* table : vantileMemberTables())
    if (const PropertyEntry* const entry = table->find(keyword))
      return ResolvedProperty{.subject = {vantile}, .entry = entry, .record = &vantile};

  return findBandProperty(vantile, keyword);
}

const PropertyEntry* findColumnEntry(std::string_view keyword) {
  const PropertyEntry* const entry = columnProperties().find(vm::equalsIgnoringAsciiCase(keyword, columnTypeKeyword) ? "type" : keyword);
  return entry && !entry->options.has(PropertyFlag::ignored) ? entry : nullptr;
}

// An object that displays a column has that column's properties in addition to its own.
std::optional<ResolvedProperty> findObjectProperty(const PropertySubject& subject, std::string_view keyword) {
  if (const RuntimeProperty* const runtime = findRuntimeProperty(objectProperties(subject.object), keyword))
    return ResolvedProperty{.subject = subject, .runtime = runtime};

  if (const PropertyEntry* const entry = subject.object ? propertiesOf(subject.object->type).find(keyword) : nullptr)
    return ResolvedProperty{.subject = subject, .entry = entry, .record = subject.object};

  if (const PropertyEntry* const entry = subject.column ? findColumnEntry(keyword) : nullptr)
    return ResolvedProperty{.subject = subject, .entry = entry, .record = subject.column};

  return std::nullopt;
}

std::optional<PropertySubject> subjectNamed(VnInstance& vantile, std::string_view name) {
  if (VnObject* const object = vantile.findObject(name)) return PropertySubject{vantile, object, columnOf(vantile, *object)};
  if (VnColumn* const column = columnNamed(vantile, name)) return PropertySubject{vantile, column->object, column};
  return std::nullopt;
}

// Parses the optional "(2)" after a keyword; without it the index is 0.
std::optional<int> takeIndex(Tokenizer& tokens) {
  if (!tokens.take(TokenKind::openParen)) return 0;

  const auto index = tokens.takeSignedInteger();
  if (!index || *index < 0 || *index > INT_MAX || !tokens.take(TokenKind::closeParen)) return std::nullopt;
  return int(*index);
}

// `word` is the token "vantile.keyword", in which the keyword starts at `keywordOffset`.
std::optional<ResolvedProperty> takeVantileProperty(Tokenizer& tokens, VnInstance& vantile, const Token& word, std::size_t keywordOffset) {
  // A keyword such as "header[2].height" continues in further tokens, with no blanks between them.
  std::size_t end = word.end;
  if (tokens.peek().text == "[")
    while (tokens.peek().kind != TokenKind::end && tokens.peek().begin == end && tokens.peek().text != "=") end = tokens.next().end;

  auto property = findVantileProperty(vantile, mbcs::lower(tokens.slice(word.begin + keywordOffset, end)));
  const auto index = property ? takeIndex(tokens) : std::nullopt;
  if (!index) return std::nullopt;

  property->subject.index = *index;
  return property;
}

// Parses the ".keyword" that follows "#3".
std::optional<ResolvedProperty> takeColumnProperty(Tokenizer& tokens, VnInstance& vantile, const Token& number) {
  VnColumn* const column = columnAt(vantile, parseWholeInteger(number.text).value_or(0));
  const auto keyword = tokens.take(TokenKind::period) ? tokens.take(TokenKind::word) : std::nullopt;
  if (!column || !keyword) return std::nullopt;
  return findObjectProperty({vantile, column->object, column}, keyword->text);
}

using KeywordSet = std::set<std::string>;

void addKeywords(KeywordSet& keywords, const PropertyTable& table, const std::string& prefix = {}) {
  for (const PropertyEntry& entry : table.entries())
    if (!entry.options.has(PropertyFlag::unlisted)) keywords.insert(prefix + mbcs::lower(entry.name));
}

void addKeywords(KeywordSet& keywords, std::span<const RuntimeProperties> tables) {
  for (const RuntimeProperties& table : tables)
    for (const RuntimeProperty& property : table) keywords.emplace(property.name);
}

}  // namespace

RuntimePropertiesRegistration::RuntimePropertiesRegistration(RuntimeProperties properties) { vantileRuntimeTables().push_back(properties); }

std::optional<ResolvedProperty> takeProperty(Tokenizer& tokens, VnInstance& vantile) {
  if (const auto number = tokens.take(TokenKind::columnNumber)) return takeColumnProperty(tokens, vantile, *number);

  // Words may contain periods, so the name and the keyword are one token.
  const auto word = tokens.take(TokenKind::word);
  const std::size_t period = word ? word->text.find('.') : std::string_view::npos;
  if (period == std::string_view::npos) return std::nullopt;

  const std::string_view name = word->text.substr(0, period);
  const std::string_view keyword = word->text.substr(period + 1);
  if (vm::equalsIgnoringAsciiCase(name, "vantile")) return takeVantileProperty(tokens, vantile, *word, period + 1);

  // The design of a dynamic crosstab comes first, so that a change reaches all copies of the object.
  for (VnInstance* const holder : {crosstab::designOf(vantile), &vantile}) {
    if (const auto subject = holder ? subjectNamed(*holder, name) : std::nullopt) return findObjectProperty(*subject, keyword);
  }
  return std::nullopt;
}

VnColumn* columnNamed(VnInstance& vantile, std::string_view name) {
  if (!vantile.table) return nullptr;

  const std::string lowerName = mbcs::lower(name);
  for (VnColumn& column : vantile.table->columns)
    if (column.name == lowerName) return &column;
  return nullptr;
}

std::vector<std::string> vantileKeywords() {
  KeywordSet keywords;
  addKeywords(keywords, vantileRuntimeTables());
  for (const PropertyTable* table : vantileMemberTables()) addKeywords(keywords, *table);
  for (const PropertyEntry& entry : tableProperties().entries())
    if (const auto keyword = requestKeywordOf(entry); keyword && !entry.options.has(PropertyFlag::unlisted)) keywords.insert(*keyword);

  addKeywords(keywords, bandProperties(VnBand::header), "header.");
  addKeywords(keywords, bandProperties(VnBand::detail), "detail.");
  addKeywords(keywords, bandProperties(VnBand::footer), "footer.");
  addKeywords(keywords, bandProperties(VnBand::summary), "summary.");
  return {keywords.begin(), keywords.end()};
}

std::vector<std::string> keywordsOf(const VnObject* object) {
  KeywordSet keywords;
  addKeywords(keywords, objectProperties(object));
  if (object) addKeywords(keywords, propertiesOf(object->type));

  // Only graphs list this.
  if (cast<VnGraph>(object)) keywords.emplace("hidesnaked");
  if (!object || object->type == VnObjectType::column) {
    addKeywords(keywords, columnProperties());
    keywords.emplace(columnTypeKeyword);
  }
  return {keywords.begin(), keywords.end()};
}

}  // namespace vn
