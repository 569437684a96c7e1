#include "vantile/rows/sql/querysql.h"

#include <algorithm>
#include <cstddef>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/record/messages.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/giventext.h"
#include "vantile/rows/sql/sqlliteral.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// A column of the table that the statement selects and that can have a criterion.
struct SelectedColumn {
  int number = 0;

  // The position in the select list, from 1.
  int position = 0;

  // This can be null only in a nested report.
  const VnColumnObject* object = nullptr;
  VnValueType type = VnValueType::none;
};

// Writes the two clauses. Applications compare and edit the statements, so the blanks and parentheses are part of the interface.
class ClauseWriter {
 public:
  ClauseWriter(std::string_view sql, const VnInstance& vantile, const Query& query, const Transaction& database)
      : sql_(sql), vantile_(vantile), query_(query), database_(database) {
    int position = 0;
    for (const int number : dataColumnsOf(*vantile.table)) {
      const VnColumn& column = *columnAt(vantile, number);
      position++;
      const auto* const object = cast<VnColumnObject>(column.object);
      if (object || query_.parentValue) columns_.push_back({number, position, object, column.type.type});
    }
  }

  // Returns an empty text if there are no criteria.
  std::string condition() const {
    std::string text;
    for (long row = query_.firstCriteriaRow(); row < query_.texts->count(); row++) {
      bool isFirstInRow = true;
      for (const SelectedColumn& column : columns_) {
        const std::optional<Criterion> criterion = criterionAt(vantile_, query_, row, column.number);
        if (!criterion || !isInForce(column, row)) continue;

        text += text.empty() ? "((" : joinToPrevious(*criterion, isFirstInRow);
        text += "(" + expressionOf(column) + comparisonWith(*criterion, column, row) + ")";
        isFirstInRow = false;
      }
    }
    return text.empty() ? text : text + "))";
  }

  // Returns an empty text if no column is sorted.
  std::string sortItems() const {
    std::string text;
    if (query_.sort == QuerySort::off) return text;

    for (const SelectedColumn& column : columnsInDisplayOrder()) {
      const std::string direction(query_.textAt(0, column.number));
      if (direction.empty() || direction == message(Message::notSorted) || !isInForce(column, 0)) continue;

      if (!text.empty()) text += ',';
      text += " " + (query_.sort == QuerySort::byName ? expressionOf(column) : std::to_string(column.position));
      text += direction == message(Message::ascending) ? " asc " : " desc ";
    }
    return text;
  }

 private:
  static std::string joinToPrevious(const Criterion& criterion, bool startsRow) {
    const std::string defaultConnector = startsRow ? "or" : "and";
    const std::string connector = criterion.connector.empty() ? defaultConnector : criterion.connector;
    return startsRow ? ") " + connector + " (" : " " + connector + " ";
  }

  // What counts is whether the user has seen the cell, so the property is evaluated on the row of criteria. Nobody types the criteria of a
  // nested report, which hold for the columns that it hides, too.
  bool isInForce(const SelectedColumn& column, long row) const {
    if (query_.parentValue) return true;

    const View view(vantile_, query_.texts);
    Evaluation evaluation(vantile_, view, row);
    return evalInt(column.object->visible, evaluation, 1) != 0;
  }

  // Only in a grid can the user rearrange the columns.
  std::vector<SelectedColumn> columnsInDisplayOrder() const {
    std::vector<SelectedColumn> columns = columns_;
    if (vantile_.processing == gridStyle)
      std::ranges::stable_sort(columns, {}, [](const SelectedColumn& column) { return column.object->x.integer(); });
    return columns;
  }

  std::string expressionOf(const SelectedColumn& column) const {
    const std::string expression = vm::selectColumnExpr(sql_, column.position);
    if (!expression.empty()) return expression;

    const VnColumn& definition = *columnAt(vantile_, column.number);
    return vm::sqlName(definition.dbName.empty() ? definition.name : definition.dbName, database_);
  }

  // A text that is no value of the type is still written as a string, which the database may be able to convert.
  std::string literalOfText(const std::string& text, VnValueType type) const {
    const bool isConverted = isDateTimeType(type) || isNumericType(type);
    const VnValueType parsedType = isNumericType(type) ? VnValueType::number : type;
    if (const auto value = isConverted ? parseValue(vm::UserText(text), {parsedType}, NumberParsing::strict) : std::nullopt)
      return literalOfValue(*value, type);
    return "'" + vm::quoteLiteral(text) + "'";
  }

  std::string literalOfValue(const DbValue& value, VnValueType columnType) const {
    if (const auto* const text = std::get_if<std::string>(&value)) return literalOfText(*text, columnType);

    VnValueType type = std::holds_alternative<Decimal>(value) ? VnValueType::decimal : VnValueType::number;
    if (std::holds_alternative<VnDateTime>(value)) type = isDateTimeType(columnType) ? columnType : VnValueType::dateTime;
    return sqlLiteral(cellOf(value), {type}, database_).value_or("NULL");
  }

  // Reads a date or time as a cell with data would. Returns nullopt if the text is none, or if the column has another type.
  std::optional<VnDateTime> dateOf(const std::string& text, const SelectedColumn& column, long row) const {
    if (!isDateTimeType(column.type)) return std::nullopt;

    const View view(vantile_, query_.texts);
    Evaluation evaluation(vantile_, view, row);
    const std::optional<DbValue> value = parseGivenText(text, *columnAt(vantile_, column.number), evaluation);
    const auto* const date = value ? std::get_if<VnDateTime>(&*value) : nullptr;
    return date ? std::optional(*date) : std::nullopt;
  }

  std::string literalsOf(const Criterion& criterion, const SelectedColumn& column, long row) const {
    std::string list;
    for (const std::string& value : criterion.values) {
      if (!list.empty()) list += ',';
      if (const std::optional<VnDateTime> date = dateOf(value, column, row))
        list += literalOfValue(*date, column.type);
      else
        list += isNumericType(column.type) ? value : literalOfText(value, column.type);
    }
    return criterion.comparison == "in" ? "(" + list + ")" : list;
  }

  // Returns everything that follows the column, such as " like 'A%'".
  std::string comparisonWith(const Criterion& criterion, const SelectedColumn& column, long row) const {
    const VnValueType type = column.type;
    const std::string gap = isNumericType(type) ? "  " : " ";
    const std::string comparison = " " + criterion.comparison + gap;
    if (criterion.reference.empty()) return comparison + literalsOf(criterion, column, row);

    const std::string reference = ":" + criterion.reference;
    if (!query_.parentValue) return comparison + (isNumericType(type) ? reference : literalOfText(reference, type));

    const std::optional<DbValue> value = query_.parentValue(criterion.reference);
    if (!value) return comparison + (isNumericType(type) ? " ? " : "' ? '");
    return cellOf(*value).isNull() ? " is" + gap + " NULL " : comparison + literalOfValue(*value, type);
  }

  const std::string_view sql_;
  const VnInstance& vantile_;
  const Query& query_;
  const Transaction& database_;
  std::vector<SelectedColumn> columns_;
};

// Returns whether a word that was appended to the text would be part of a comment, a string or a quoted name.
bool swallowsAppendedText(std::string sql) {
  sql += " x";
  for (std::size_t offset = 0; offset < sql.size();) {
    const std::size_t quotedEnd = vm::skipQuoted(sql, offset);
    if (quotedEnd >= sql.size()) return true;
    offset = quotedEnd > offset ? quotedEnd : offset + mbcs::charSize(sql, offset);
  }
  return false;
}

// `point` is npos for the end of the statement.
std::string insertClause(const std::string& sql, std::size_t point, const std::string& clause) {
  if (point != sql.npos) return sql.substr(0, point) + clause + " " + sql.substr(point);
  return sql + (swallowsAppendedText(sql) ? "\n" : "") + clause;
}

std::string withCondition(const std::string& sql, const std::string& condition) {
  const std::size_t point = vm::whereInsertPoint(sql);
  const std::size_t where = vm::findKeyword(sql, "where");
  if (where == sql.npos) return insertClause(sql, point, " where " + condition);

  const std::string addition = " and " + condition + (point == sql.npos ? " " : "");
  const std::size_t ownCondition = where + std::string_view("where").size();
  if (vm::findKeyword(sql, "or", ownCondition) >= point) return insertClause(sql, point, addition);

  // Without parentheses, rows that meet the first half of an OR would not need to meet the criteria.
  return sql.substr(0, ownCondition) + " (" + insertClause(sql, point, ")" + addition).substr(ownCondition);
}

std::string withSortItems(const std::string& sql, const std::string& items) {
  if (const std::size_t oldClause = vm::findKeyword(sql, "order by"); oldClause != sql.npos) {
    constexpr std::string_view lastWord = "by";
    return sql.substr(0, vm::findKeyword(sql, lastWord, oldClause) + lastWord.size()) + " " + items;
  }
  return insertClause(sql, std::min(vm::findKeyword(sql, "compute"), vm::findKeyword(sql, "for")), " order by " + items);
}

}  // namespace

std::string withCriteria(std::string sql, const VnInstance& vantile, const Query& query, const Transaction& database) {
  // A criterion could close what such a statement has left open. The database refuses it as it is.
  if (swallowsAppendedText(sql + "\n")) return sql;

  const ClauseWriter writer(sql, vantile, query, database);
  const std::string condition = writer.condition();
  const std::string sortItems = writer.sortItems();

  if (!condition.empty()) sql = withCondition(sql, condition);
  return sortItems.empty() ? sql : withSortItems(sql, sortItems);
}

}  // namespace vn
