#include "vantile/children/nestedinputs.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>

#include "mbcs/mbcs.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/record/columns.h"
#include "vantile/record/messages.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/transfer/import/importsource.h"

namespace vn {

namespace {

// This lives in the state of the child.
struct InstalledCriteria {
  std::string text{};

  // The names of the parent's columns that the criteria refer to.
  std::vector<std::string> references{};
};

ResultType resultTypeFor(VnType argumentType) {
  if (argumentType == VNT_CHAR) return ResultType::text;
  if (argumentType == VNT_NUMBER) return ResultType::number;
  return argumentType == VNT_TIME ? ResultType::time : ResultType::date;
}

DbValue valueOfCell(const Cell& cell, VnValueType type) {
  if (cell.isNull()) return {};
  if (cell.isDecimal()) return cell.decimal();
  if (isNumericType(type)) return cell.number();
  return isDateTimeType(type) ? DbValue(cell.dateTime()) : DbValue(std::string(cell.text()));
}

// A date argument takes only the date of a date-time.
Cell evaluateArgument(const Expression& expression, VnType type, Evaluation& evaluation) {
  if (type == VNT_CHAR) return Cell::text(expression.text(evaluation));
  if (type == VNT_NUMBER) return exactNumber(expression, evaluation);

  const VnDateTime value = expression.dateTime(evaluation);
  if (type != VNT_DATE) return value;

  VnDateTime date = nullDateTime;
  date.year = value.year;
  date.month = value.month;
  date.day = value.day;
  return date;
}

std::shared_ptr<Rows> parseCriteriaRows(const std::string& text, std::size_t columnCount) {
  VnTable plainTable;
  plainTable.columns.resize(columnCount);
  const auto rows = std::make_shared<Rows>(plainTable);

  const auto [source, error] = openImportSource(VNIMPORT_STRING, text);
  for (int status = source ? source->startAt(1) : error; status == VN_OK; status = source->nextRow()) {
    std::vector<DbValue> texts;
    while (const auto item = source->nextItem()) texts.emplace_back(std::string(*item));
    appendValues(*rows, texts);
  }
  return rows;
}

std::vector<std::string> referencesOf(const VnInstance& child, const Query& query) {
  std::vector<std::string> names;
  for (long row = 0; row < query.texts->count(); row++) {
    for (int column = 1; column <= query.texts->columnCount(); column++) {
      const std::optional<Criterion> criterion = criterionAt(child, query, row, column);
      if (criterion && !criterion->reference.empty()) names.push_back(criterion->reference);
    }
  }
  return names;
}

void appendParentItem(const std::string& name, const Evaluation& parentRow, std::vector<NestedInputs::Item>& items) {
  const Cell* const cells = parentRow.rows().cells(parentRow.row());
  for (int number = 1; const VnColumn* const column = columnAt(parentRow.vantile(), number); number++) {
    const VnValueType type = column->type.type;
    if (cells && mbcs::compareNoCase(column->name, name) == 0) items.push_back({name, type, valueOfCell(cells[number], type)});
  }
}

}  // namespace

bool haveSameValues(const NestedInputs& a, const NestedInputs& b) {
  const auto isSameArgument = [](const RetrieveArgument& x, const RetrieveArgument& y) {
    return x.type == y.type && cellsEqual(cellOf(x.values[0]), cellOf(y.values[0]), x.type);
  };
  const auto isSameItem = [](const NestedInputs::Item& x, const NestedInputs::Item& y) {
    return x.type == y.type && cellsEqual(cellOf(x.value), cellOf(y.value), x.type);
  };
  return std::ranges::equal(a.arguments, b.arguments, isSameArgument) && std::ranges::equal(a.items, b.items, isSameItem);
}

bool hasMatchingArguments(const VnReport& report, const VnInstance& child) {
  if (!child.table) return report.nestArguments.values.empty();

  return std::ranges::equal(
      report.nestArguments.values, child.table->arguments, [](const AnyAttr& given, const VnRetrieveArgument& declared) {
        return given && given->expression && !declared.isList && given->expression->type() == resultTypeFor(declared.type);
      });
}

void installCriteria(const VnReport& report, VnInstance& child) {
  InstalledCriteria& installed = child.state.get<InstalledCriteria>();
  if (installed.text == report.criteria) return;

  discardQuery(child);
  installed = {.text = report.criteria};
  if (report.criteria.empty()) return;

  Query& query = child.state.get<Query>();
  query.texts = parseCriteriaRows(report.criteria, child.table->columns.size());
  installed.references = referencesOf(child, query);
}

std::vector<std::string> mistakesInCriteria(const VnReport& report, VnInstance& child, const VnInstance& parent) {
  installCriteria(report, child);
  const Query* const query = queryOf(child);
  if (!query) return {};

  const auto hasColumn = [&](const std::string& name) {
    return std::ranges::any_of(parent.table ? parent.table->columns : std::vector<VnColumn>(),
                               [&](const VnColumn& column) { return mbcs::compareNoCase(column.name, name) == 0; });
  };
  std::vector<std::string> mistakes;
  for (long row = 0; row < query->texts->count(); row++) {
    for (int column = 1; column <= query->texts->columnCount(); column++) {
      const std::string text(query->textAt(row, column));
      const std::string quoted = '"' + text + '"';
      const std::optional<Criterion> criterion = criterionAt(child, *query, row, column);
      if (!criterion && !text.empty()) {
        mistakes.push_back(quoted + ": " + message(Message::invalidCriteria));
      } else if (criterion && !criterion->reference.empty() && !hasColumn(criterion->reference)) {
        mistakes.push_back(quoted + ": Unknown name: " + criterion->reference);
      }
    }
  }
  return mistakes;
}

NestedInputs evaluateInputs(const VnReport& report, const VnInstance& child, Evaluation& parentRow) {
  NestedInputs inputs;
  const std::size_t argumentCount = hasMatchingArguments(report, child) ? report.nestArguments.values.size() : 0;
  for (std::size_t index = 0; index < argumentCount; index++) {
    const VnType type = child.table->arguments[index].type;
    const Cell value = evaluateArgument(*report.nestArguments.values[index]->expression, type, parentRow);
    inputs.arguments.push_back({.type = VnValueType(type), .values = {valueOfCell(value, VnValueType(type))}});
  }

  if (const InstalledCriteria* const criteria = child.state.find<InstalledCriteria>()) {
    for (const std::string& name : criteria->references) appendParentItem(name, parentRow, inputs.items);
  }
  return inputs;
}

void useItemsInCriteria(VnInstance& child, const NestedInputs& inputs) {
  Query* const query = queryOf(child);
  if (!query) return;

  query->parentValue = [items = inputs.items](std::string_view column) -> std::optional<DbValue> {
    const auto found = std::ranges::find(items, column, &NestedInputs::Item::column);
    if (found == items.end()) return std::nullopt;
    return found->value;
  };
}

}  // namespace vn
