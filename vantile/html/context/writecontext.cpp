#include "vantile/html/context/writecontext.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <iterator>

#include "vantile/html/escape.h"
#include "vantile/record/columns.h"
#include "vantile/rows/database/rowversion.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn::html {

namespace {

// The context of the last page, which each button link of the page repeats.
struct LastContext {
  std::string text;
  long rowsVersion = -1;
};

// Appends what the browser needs to name a row.
void appendKeyAndVersion(std::string& out, const VnInstance& vantile, const Rows& rows, const Row& row,
                         const std::vector<int>& keyColumns) {
  appendKey(out, vantile, rows, row, keyColumns);
  if (!vantile.table || isInQueryMode(vantile)) return;
  if (const std::string version = rowVersion(*vantile.table, rows, row); !version.empty()) out += " '" + version + "'";
}

// Criteria have no keys. Their rows are known by their numbers.
std::vector<int> keyColumnsOf(const VnInstance& vantile) {
  std::vector<int> columns;
  if (isInQueryMode(vantile)) return columns;
  for (int column = 1; const VnColumn* const definition = columnAt(vantile, column); column++)
    if (definition->key && isColumnPosted(*definition)) columns.push_back(column);
  return columns;
}

// Appends the change of a new or modified row, and nothing for any other row.
void appendPendingChange(std::string& out, const VnInstance& vantile, const Rows& rows, const Rows::Position& position,
                         const std::vector<int>& keyColumns) {
  const Row& row = rows.row(position.index, position.buffer);
  if (!(row.flags() & (Row::isNew | Row::modified | Row::keyChanged)) || row.hasFlag(Row::sent)) return;

  // In query mode another Vantile has as many rows for criteria.
  const bool isCriterion = isInQueryMode(vantile);
  if (isCriterion && !row.hasFlag(Row::modified)) return;
  const bool isNew = row.hasFlag(Row::isNew) && !isCriterion;
  out += isNew ? "(InsertRow " : "(ModifyRow ";
  out += std::to_string(position.buffer == Rows::primary ? position.index : hiddenRow) + ' ';
  if (!isNew) {
    appendKeyAndVersion(out, vantile, rows, row, keyColumns);
    out += ' ';
  }

  out += '(';
  for (int column = 1; const VnColumn* const definition = columnAt(vantile, column); column++) {
    if (!isColumnPosted(*definition)) continue;
    const Cell& value = row.cells()[column];
    if (isNew || rows.isChanged(row, column) || (isCriterion && !value.isNull())) appendItem(out, vantile, column, value);
  }
  out += "))";
}

void appendPendingChanges(std::string& out, const VnInstance& vantile, const Rows& rows) {
  const std::vector<int> keyColumns = keyColumnsOf(vantile);
  for (long index = 0; index < rows.count(Rows::deleted); index++) {
    const Row& row = rows.row(index, Rows::deleted);
    if (row.hasFlag(Row::sent)) continue;
    out += "(DeleteRow ";
    appendKeyAndVersion(out, vantile, rows, row, keyColumns);
    out += ')';
  }

  // The hidden rows come first, so that the others then find the places that their numbers say.
  for (const Rows::Buffer buffer : {Rows::filtered, Rows::primary})
    for (long index = 0; index < rows.count(buffer); index++) appendPendingChange(out, vantile, rows, {buffer, index}, keyColumns);
}

}  // namespace

void appendItem(std::string& out, const VnInstance& vantile, int column, const Cell& value) {
  out += '(' + std::to_string(column);
  if (value.isNull()) {
    out += " 1 )";
    return;
  }

  const VnValueType type = itemTypeOf(vantile, column).type;
  out += " 0 '";
  if (type == VnValueType::character)
    appendContextString(out, value.text());
  else
    out += plainValueText(value, type);
  out += "')";
}

void appendKey(std::string& out, const VnInstance& vantile, const Rows& rows, const Row& row, const std::vector<int>& columns) {
  out += '(';
  for (const int column : columns) appendItem(out, vantile, column, rows.original(row, column));
  out += ')';
}

VnColumnType itemTypeOf(const VnInstance& vantile, int column) {
  return isInQueryMode(vantile) ? VnColumnType{VnValueType::character} : columnAt(vantile, column)->type;
}

bool isColumnPosted(const VnColumn& column) {
  return column.type.type != VnValueType::blob && column.type.type != VnValueType::timestamp && !column.dropped;
}

std::string plainValueText(const Cell& value, VnValueType type) {
  if (value.isDecimal()) return value.decimal().toString();
  if (!isNumericType(type)) return rawText(value, type);

  const int digits = type == VnValueType::real ? 10 : 20;
  char text[64];
  return {text, std::to_chars(text, std::end(text), value.number(), std::chars_format::general, digits).ptr};
}

std::string keyText(const VnInstance& vantile, const Rows& rows, const Row& row) {
  std::string text;
  appendKeyAndVersion(text, vantile, rows, row, keyColumnsOf(vantile));
  return text;
}

const IssuedPages::Page* IssuedPages::find(std::optional<int> generation) const {
  const auto page = std::ranges::find(pages.rbegin(), pages.rend(), generation, &Page::generation);
  return page != pages.rend() ? &*page : nullptr;
}

void IssuedPages::release(PendingChanges outcome) { replace(PendingChanges::held, outcome); }

void IssuedPages::noteReturn(int generation, bool isComplete) {
  const PendingChanges outcome = isComplete ? PendingChanges::held : PendingChanges::refused;
  const auto page = std::ranges::find(pages, generation, &Page::generation);
  if (page == pages.end()) {
    pages.push_back({generation, otherVantile, outcome});
    return;
  }
  page->pendingChanges = outcome;
  replace(PendingChanges::lost, PendingChanges::refused);
}

void IssuedPages::noteReplacement(std::optional<int> generation) {
  for (Page& page : pages)
    if (page.pendingChanges == PendingChanges::held && page.generation != generation) page.pendingChanges = PendingChanges::refused;
}

void IssuedPages::replace(PendingChanges before, PendingChanges after) {
  for (Page& page : pages)
    if (page.pendingChanges == before) page.pendingChanges = after;
}

const std::string& contextText(VnInstance& vantile, const Settings& settings) {
  const Rows& rows = *viewOf(vantile).displayedRows();
  std::vector<IssuedPages::Page>& pages = vantile.state.get<IssuedPages>().pages;
  auto& last = vantile.state.get<LastContext>();
  const bool isNewPage = pages.empty() || pages.back().generation != settings.generation;
  if (!isNewPage && last.rowsVersion == rows.version()) return last.text;

  constexpr std::size_t maxPageCount = 100000;
  if (pages.size() == maxPageCount) pages.erase(pages.begin(), pages.begin() + maxPageCount / 2);
  last.rowsVersion = rows.version();

  const std::string firstRow = std::to_string(std::max(pageStateOf(vantile).firstRow, 0L));
  last.text = '(' + settings.objectName + ' ' + firstRow + ")(" + std::to_string(settings.generation) + ' ';
  const std::size_t start = last.text.size();
  appendPendingChanges(last.text, vantile, rows);
  const bool hasPendingChanges = last.text.size() > start;
  last.text += ')';

  const auto pendingChanges = hasPendingChanges ? IssuedPages::PendingChanges::held : IssuedPages::PendingChanges::settled;
  if (isNewPage) pages.push_back({settings.generation, rows.generation()});
  pages.back().pendingChanges = pendingChanges;
  return last.text;
}

}  // namespace vn::html
