// IF and ISNULL, and the functions that ask about rows and pages.

#include <optional>
#include <string>

#include "vantile/expr/lookupdisplay.h"
#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

bool rowExists(Evaluation& eval, long row) { return eval.rows().cells(row) != nullptr; }

bool isNullDateTime(const VnDateTime& value) { return !hasDate(value) && !hasTime(value); }

double currentRowNumber(Evaluation& eval) {
  const long row = eval.layout().currentRow();
  return rowExists(eval, row) ? double(row + 1) : nullNumber;
}

LookupDisplayFunction lookupDisplayFunction = nullptr;

std::optional<std::string> lookupDisplay(Evaluation& eval, const Expression& column) {
  const long row = eval.row() + column.rowOffset;
  if (!lookupDisplayFunction || !rowExists(eval, row)) return std::nullopt;
  return lookupDisplayFunction(eval, row, column.index);
}

constexpr OperationRow rowTable[] = {
    {"currentrow", OpCode::currentRow, Reads::currentRow, [](Evaluation& eval) -> double { return currentRowNumber(eval); }},
    {"getrow", OpCode::getRow, Reads::other,
     [](Evaluation& eval, ThisNode self) -> double { return double(eval.rows().numberOf(eval.row() + self.node.rowOffset)); }},
    {"if", OpCode::ifText,
     [](Evaluation& eval, bool condition, Lazy<Text> a, SameTypeAsPrevious b) -> Text {
       return (condition ? a.expression : b.expression).text(eval);
     }},
    // An IF between bitmaps parses, but has no type that an attribute accepts.
    {"if", OpCode::ifBitmap, [](bool, Lazy<Bitmap>, SameTypeAsPrevious) -> NoValue { return {}; }},
    {"if", OpCode::ifDate,
     [](Evaluation& eval, bool condition, Lazy<Date> a, SameTypeAsPrevious b) -> Date {
       return {(condition ? a.expression : b.expression).dateTime(eval)};
     }},
    {"if", OpCode::ifTime,
     [](Evaluation& eval, bool condition, Lazy<Time> a, SameTypeAsPrevious b) -> Time {
       return {(condition ? a.expression : b.expression).dateTime(eval)};
     }},
    {"if", OpCode::ifNumber,
     [](Evaluation& eval, bool condition, const Expression& a, SameTypeAsPrevious b) -> double {
       return (condition ? a : b.expression).number(eval);
     }},
    {"isnull", OpCode::isNullText, [](Evaluation& eval, Lazy<Text> x) -> bool { return isNull(x(eval)); }},
    {"isnull", OpCode::isNullDateTime, [](Evaluation& eval, Lazy<Date> x) -> bool { return isNullDateTime(x(eval)); }},
    {"isnull", OpCode::isNullDateTime, [](Evaluation& eval, Lazy<Time> x) -> bool { return isNullDateTime(x(eval)); }},
    {"isnull", OpCode::isNullNumber, [](Evaluation& eval, const Expression& x) -> bool { return isNull(x.number(eval)); }},
    {"isrowmodified", OpCode::isRowModified, Reads::rowStatus,
     [](Evaluation& eval, RowNumber row) -> bool { return rowExists(eval, row.index) && eval.rows().isModified(row.index); }},
    {"isrownew", OpCode::isRowNew, Reads::other,
     [](Evaluation& eval, RowNumber row) -> bool { return rowExists(eval, row.index) && eval.rows().isNew(row.index); }},
    {"isselected", OpCode::isSelected, Reads::selection,
     [](Evaluation& eval, RowNumber row) -> bool { return rowExists(eval, row.index) && eval.layout().isSelected(row.index); }},
    {"lookupdisplay", OpCode::lookupDisplay, Reads::other,
     [](Evaluation& eval, ColumnOperand operand) -> std::optional<std::string> { return lookupDisplay(eval, operand.column); }},
    {"page", OpCode::page, Reads::other, [](Evaluation& eval) -> double { return eval.layout().page(eval.row()); }},
    {"pageacross", OpCode::pageAcross, Reads::other, [](Evaluation& eval) -> double { return eval.layout().pageAcross(); }},
    {"pagecount", OpCode::pageCount, Reads::other, [](Evaluation& eval) -> double { return eval.layout().pageCount(eval.row()); }},
    {"pagecountacross", OpCode::pageCountAcross, Reads::other, [](Evaluation& eval) -> double { return eval.layout().pageCountAcross(); }},
    {"rowcount", OpCode::rowCount, Reads::other,
     [](Evaluation& eval) -> double { return double(eval.rows().numberOf(eval.rows().rowCount() - 1)); }},
    {"rowheight", OpCode::rowHeight, Reads::other,
     [](Evaluation& eval) -> double { return rowExists(eval, eval.row()) ? eval.layout().rowHeight(eval.row()) : nullNumber; }},
};

}  // namespace

const OperationTable rowFunctions = rowTable;

LookupDisplay::LookupDisplay(LookupDisplayFunction function) { lookupDisplayFunction = function; }

}  // namespace vn
