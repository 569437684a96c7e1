// The exported functions that describe the table of a definition and its columns.
#include <algorithm>
#include <cstddef>
#include <string>
#include <vector>

#include "include/kqvne80info.h"
#include "vantile/host/inspect/members.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/store/row.h"
#include "vantile/storage/values.h"
#include "vantile/syntax/datastatement.h"

using namespace vn;
using namespace vn::inspect;

namespace {

const Members<VnInfoColumnEntry> columnEntryMembers = {
    {&VnInfoColumnEntry::name, "name"},
    {&VnInfoColumnEntry::dbName, "dbname"},
    {&VnInfoColumnEntry::validation, "validation"},
    {&VnInfoColumnEntry::validationMsg, "validationmsg"},
    {&VnInfoColumnEntry::values, "values"},
    {&VnInfoColumnEntry::compute, "compute"},
    {&VnInfoColumnEntry::initial, "initial"},
    {&VnInfoColumnEntry::key, "key"},
    {&VnInfoColumnEntry::update, "update"},
    {&VnInfoColumnEntry::criteriaDialog, "criteria.dialog"},
    {&VnInfoColumnEntry::identity, "identity"},
    {&VnInfoColumnEntry::updateWhereClause, "updatewhereclause"},
};

const Members<VnInfoTable> tableMembers = {
    {&VnInfoTable::language, "language"},
    {&VnInfoTable::filter, "filter"},
    {&VnInfoTable::arguments, "arguments"},
    {&VnInfoTable::sort, "sort"},
    {&VnInfoTable::crosstabData, "crosstabdata"},
    {&VnInfoTable::retrieveAsNeeded, "retrieve.asneeded"},
    {&VnInfoTable::dataInMemory, "data.storage=memory"},
    {&VnInfoTable::update, "update"},
    {&VnInfoTable::updateWhere, "updatewhere"},
    {&VnInfoTable::updateKeyInPlace, "updatekeyinplace"},
};

VnInfoSource rowSourceOf(const VnTable& table) {
  if (!table.retrieve.empty()) return VNIS_SELECT;
  if (!table.procedure.empty()) return VNIS_PROCEDURE;
  return table.unbound.empty() ? VNIS_NONE : VNIS_UNBOUND;
}

// Tools expect a blank after "null", and a timestamp in quotes.
std::string inlineValueText(const Cell& value, VnValueType type) {
  return value.isNull() ? "null " : dataLiteral(value, type == VnValueType::timestamp ? VnValueType::character : type);
}

// Returns an empty text if the table has no inline rows.
std::string dataStatementOf(const VnTable& table) {
  std::string values;
  for (const std::vector<DbValue>& row : table.data) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      if (!isDataColumn(table.columns[i])) continue;
      if (!values.empty()) values += ", ";
      values += inlineValueText(cellOf(row[i]), table.columns[i].type.type);
    }
  }
  return values.empty() ? "" : "data(" + values + ") ";
}

VnInfoMethodArgument exportArgument(RecordMemory& memory, const VnUpdateArgument& argument) {
  const bool isColumn = argument.kind == VnUpdateArgument::Kind::column;
  return {.name = memory.copyText(argument.name),
          .source = memory.copyTextOrNull(argument.source),
          .expression = argument.expression ? memory.copyText(argument.expression->source) : nullptr,
          .column = isColumn ? argument.column : 0,
          .direction = isColumn ? int(argument.direction) : 0,
          .original = isColumn && argument.version == VnUpdateArgument::Version::original};
}

VnInfoMethod exportMethod(RecordMemory& memory, const VnUpdateMethod& method) {
  if (method.name.empty()) return {};

  std::vector<VnInfoMethodArgument> arguments;
  for (const VnUpdateArgument& argument : method.arguments) arguments.push_back(exportArgument(memory, argument));
  return {memory.copyText(method.name), int(arguments.size()), memory.keepArray(arguments)};
}

}  // namespace

int vnInfoGetFirstColumn(VnInfoContext* context, VnInfoColumnEntry* column) {
  inspectionOf(context).nextColumn = 1;
  return vnInfoGetNextColumn(context, column);
}

int vnInfoGetNextColumn(VnInfoContext* context, VnInfoColumnEntry* column) {
  Inspection& inspection = inspectionOf(context);
  *column = {};
  const VnColumn* const next = columnAt(inspection.vantile, inspection.nextColumn);
  if (!next || next->type.type == VnValueType::blob) return 0;

  const auto [type, size] = next->type;
  fill({inspection, columnProperties(), *next}, columnEntryMembers, *column);
  column->number = inspection.nextColumn++;
  column->type = int(type);
  column->length = type == VnValueType::character ? size : int(valueSizeOf(next->type));
  column->scale = type == VnValueType::decimal ? size : 0;
  return 1;
}

int vnInfoTable(VnInfoContext* context, VnInfoTable* record) {
  Inspection& inspection = inspectionOf(context);
  *record = {};
  inspection.nextColumn = 1;
  if (!inspection.vantile.table) return 0;

  const VnTable& table = *inspection.vantile.table;
  RecordMemory& memory = inspection.memory;
  fill({inspection, tableProperties(), table}, tableMembers, *record);
  record->columnCount = int(table.columns.size());
  record->source = rowSourceOf(table);
  record->sql = memory.copyTextOrNull(table.retrieve.empty() ? table.procedure : table.retrieve);
  record->data = memory.copyTextOrNull(dataStatementOf(table));
  record->updatable = !table.updateTable.empty() && std::ranges::any_of(table.columns, &VnColumn::key);
  record->insertMethod = exportMethod(memory, table.insertMethod);
  record->deleteMethod = exportMethod(memory, table.deleteMethod);
  record->updateMethod = exportMethod(memory, table.updateMethod);
  return 1;
}

const void* vnInfoTableExtract(VnVantile* vantile) { return vantile ? reinterpret_cast<VnInstance*>(vantile)->table.get() : nullptr; }
