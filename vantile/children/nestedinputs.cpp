#include "vantile/children/nestedinputs.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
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

  // A message for each part of the text that is no criterion.
  std::vector<std::string> errors{};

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

std::string invalidCriterion(std::string_view text) { return '"' + std::string(text) + "\": " + message(Message::invalidCriteria); }

// Appends the rows of criteria. Returns false if the text has an unclosed quote, or a criterion behind the last column.
bool appendCriteria(const std::string& text, Rows& rows) {
  bool isReadable = true;
  const auto [source, error] = openImportSource(VNIMPORT_STRING, text);
  int status = source ? source->startAt(1) : error;
  for (; status == VN_OK; status = source->nextRow()) {
    std::vector<DbValue> texts;
    while (const auto item = source->nextItem()) {
      if (!item->empty() && std::ssize(texts) >= rows.columnCount()) isReadable = false;
      texts.emplace_back(std::string(*item));
    }
    appendValues(rows, texts);
  }
  return isReadable && status == VNIE_NOROW;
}

// Calls `visit` with each text in the criteria, and with the criterion that it stands for unless it is invalid.
template <class Visitor>
void forEachCriterion(const VnInstance& child, const Query& query, Visitor visit) {
  for (long row = 0; row < query.texts->count(); row++) {
    for (int column = 1; column <= query.texts->columnCount(); column++) {
      const std::string_view text = query.textAt(row, column);
      if (!text.empty()) visit(text, criterionAt(child, query, row, column));
    }
  }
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
  query.texts = makeQueryTexts(child, 0);
  if (!appendCriteria(report.criteria, *query.texts)) installed.errors.push_back(invalidCriterion(report.criteria));

  forEachCriterion(child, query, [&](std::string_view text, const std::optional<Criterion>& criterion) {
    if (!criterion) return installed.errors.push_back(invalidCriterion(text));
    if (!criterion->reference.empty()) installed.references.push_back(criterion->reference);
  });
}

std::vector<std::string> invalidCriteriaOf(const VnInstance& child) {
  const InstalledCriteria* const installed = child.state.find<InstalledCriteria>();
  return installed ? installed->errors : std::vector<std::string>();
}

std::vector<std::string> mistakesInCriteria(const VnReport& report, VnInstance& child, const VnInstance& parent) {
  installCriteria(report, child);
  std::vector<std::string> mistakes = invalidCriteriaOf(child);
  const Query* const query = queryOf(child);
  if (!query) return mistakes;

  const auto hasColumn = [&](const std::string& name) {
    return std::ranges::any_of(parent.table ? parent.table->columns : std::vector<VnColumn>(),
                               [&](const VnColumn& column) { return mbcs::compareNoCase(column.name, name) == 0; });
  };
  forEachCriterion(child, *query, [&](std::string_view text, const std::optional<Criterion>& criterion) {
    if (criterion && !criterion->reference.empty() && !hasColumn(criterion->reference))
      mistakes.push_back('"' + std::string(text) + "\": Unknown name: " + criterion->reference);
  });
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
