// The "vantile.table." properties that need more than reading or writing a member. The others are listed in props/lookup.cpp.
#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "hostapi/database/kqselect.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/record/columns.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/selectstatement.h"
#include "vantile/syntax/argumentreferences.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

namespace {

constexpr int maxCrosstabDataLines = 256;

template <std::string VnTable::*Source>
PropertyValue getSource(const PropertySubject& subject) {
  const VnTable* const table = subject.vantile.table.get();
  return table ? valueIfNotEmpty(table->*Source) : std::nullopt;
}

// A table has only one source of rows, so this replaces the previous source of any kind.
template <std::string VnTable::*Source>
bool setSource(const PropertySubject& subject, const std::string& text) {
  VnTable* const table = subject.vantile.table.get();
  if (!table || text.empty() || !argumentReferences(text, table->arguments)) return false;

  table->retrieve.clear();
  table->procedure.clear();
  table->unbound.clear();
  table->*Source = text;
  return true;
}

constexpr auto getSelect = getSource<&VnTable::retrieve>;
constexpr auto setSelect = setSource<&VnTable::retrieve>;

// Returns the SELECT as the database receives it. Without a connection, names in a structured select are left unquoted.
PropertyValue getSqlSelect(const PropertySubject& subject) {
  const PropertyValue select = getSelect(subject);
  if (!select) return std::nullopt;

  const Transaction unconnected({});
  const Transaction* const database = connectionOf(subject.vantile).ownerTransaction;
  const PropertyValue sql = vm::selectToSql(*select, database ? *database : unconnected);
  return sql ? PropertyValue(withOwnCriteria(*sql, subject.vantile)) : std::nullopt;
}

// Returns the SELECT only if it is in the structured form "KQSELECT(TABLE(...) ...)".
PropertyValue getStructuredSelect(const PropertySubject& subject) {
  const PropertyValue select = getSelect(subject);
  return select && vm::isKqselect(*select) ? select : std::nullopt;
}

PropertyValue getFilterText(const PropertySubject& subject) {
  const VnTable* const table = subject.vantile.table.get();
  if (!table || !table->filter) return std::nullopt;
  return table->filter->source;
}

bool setFilterText(const PropertySubject& subject, const std::string& text) { return setFilter(subject.vantile, text); }

std::string nameOrNumber(const std::string& name, int number) { return name.empty() ? "#" + std::to_string(number) : name; }

PropertyValue getColumns(const PropertySubject& subject) {
  std::vector<std::string> names;
  for (int number = 1; const VnColumn* column = columnAt(subject.vantile, number); ++number)
    if (!column->dropped) names.push_back(nameOrNumber(column->name, number));
  return joinWithTabs(names);
}

// Lists the columns and computed fields of a grid from left to right.
PropertyValue getGridColumns(const PropertySubject& subject) {
  std::vector<std::string> names;
  for (const GridColumn& gridColumn : gridColumnsOf(subject.vantile, screenTargetOf(subject.vantile))) {
    const auto* const column = cast<VnColumnObject>(gridColumn.object);
    const int number = column ? column->column.value : cast<VnCompute>(gridColumn.object)->computeId;
    names.push_back(nameOrNumber(gridColumn.object->name, number));
  }
  return valueIfNotEmpty(joinWithTabs(names));
}

PropertyValue getCrosstabData(const PropertySubject& subject) {
  const VnTable* const table = subject.vantile.table.get();
  const auto index = std::size_t(subject.index);
  if (!table || index >= table->crosstabData.size()) return std::nullopt;
  return valueIfNotEmpty(table->crosstabData[index]);
}

bool setCrosstabData(const PropertySubject& subject, const std::string& text) {
  if (!subject.vantile.table || subject.index >= maxCrosstabDataLines) return false;

  std::vector<std::string>& lines = subject.vantile.table->crosstabData;
  const auto index = std::size_t(subject.index);
  lines.resize(std::max(lines.size(), index + 1));
  lines[index] = text;
  return true;
}

constexpr RuntimeProperty tableSectionTable[] = {
    {"table.select", getSelect, setSelect},          {"table.sqlselect", getSqlSelect, setSelect},
    {"table.select.attribute", getStructuredSelect}, {"table.procedure", getSource<&VnTable::procedure>, setSource<&VnTable::procedure>},
    {"table.filter", getFilterText, setFilterText},  {"table.columns", getColumns},
    {"table.gridcolumns", getGridColumns},           {"table.crosstabdata", getCrosstabData, setCrosstabData},
};

}  // namespace

RuntimeProperties tableSectionProperties() { return tableSectionTable; }

}  // namespace vn
