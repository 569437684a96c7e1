#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

bool isPresent(Evaluation& at, RowNumber row) { return row.number >= 0 && row.number < at.rows().rowCount(); }

double currentRowNumber(Evaluation& at) {
  const long row = at.layout().currentRow();
  return isPresent(at, {row}) ? double(row + 1) : nullNumber;
}

constexpr OperationRow rowTable[] = {
    {"currentrow", OpCode::currentRow, [](Evaluation& at) -> double { return currentRowNumber(at); }},
    {"getrow", OpCode::getRow, [](Evaluation& at, ThisNode x) -> double { return double(at.row() + x.node.rowOffset + 1); }},
    {"if", OpCode::ifText,
     [](Evaluation& at, bool test, Lazy<Text> a, SameTypeAsPrevious b) -> Text { return (test ? a.expression : b.expression).text(at); }},
    {"if", OpCode::ifBitmap, [](bool, Lazy<Bitmap>, SameTypeAsPrevious) -> std::monostate { return {}; }},
    {"if", OpCode::ifDate,
     [](Evaluation& at, bool test, Lazy<Date> a, SameTypeAsPrevious b) -> Date {
       return {(test ? a.expression : b.expression).dateTime(at)};
     }},
    {"if", OpCode::ifTime,
     [](Evaluation& at, bool test, Lazy<Time> a, SameTypeAsPrevious b) -> Time {
       return {(test ? a.expression : b.expression).dateTime(at)};
     }},
    {"if", OpCode::ifNumber,
     [](Evaluation& at, bool test, const Expression& a, SameTypeAsPrevious b) -> double { return (test ? a : b.expression).number(at); }},
    {"isnull", OpCode::isNullText, [](Evaluation& at, Lazy<Text> x) -> bool { return isNull(x(at)); }},
    {"isnull", OpCode::isNullDateTime, [](Evaluation& at, Lazy<Date> x) -> bool { return !hasDate(x(at)) && !hasTime(x(at)); }},
    {"isnull", OpCode::isNullDateTime, [](Evaluation& at, Lazy<Time> x) -> bool { return !hasDate(x(at)) && !hasTime(x(at)); }},
    {"isnull", OpCode::isNullNumber, [](Evaluation& at, const Expression& x) -> bool { return isNull(x.number(at)); }},
    {"isrowmodified", OpCode::isRowModified,
     [](Evaluation& at, RowNumber row) -> bool { return isPresent(at, row) && at.rows().isModified(row.number); }},
    {"isrownew", OpCode::isRowNew, [](Evaluation& at, RowNumber row) -> bool { return isPresent(at, row) && at.rows().isNew(row.number); }},
    {"isselected", OpCode::isSelected,
     [](Evaluation& at, RowNumber row) -> bool { return isPresent(at, row) && at.layout().isSelected(row.number); }},
    {"lookupdisplay", OpCode::lookupDisplay,
     [](Evaluation& at, ColumnOperand x) -> std::optional<std::string> {
       const long row = at.row() + x.column.rowOffset;
       return isPresent(at, {row}) ? at.layout().lookupDisplay(row, x.column.index) : std::nullopt;
     }},
    {"page", OpCode::page, [](Evaluation& at) -> double { return at.layout().page(at.row()); }},
    {"pageacross", OpCode::pageAcross, [](Evaluation& at) -> double { return at.layout().pageAcross(); }},
    {"pagecount", OpCode::pageCount, [](Evaluation& at) -> double { return at.layout().pageCount(at.row()); }},
    {"pagecountacross", OpCode::pageCountAcross, [](Evaluation& at) -> double { return at.layout().pageCountAcross(); }},
    {"rowcount", OpCode::rowCount, [](Evaluation& at) -> double { return double(at.rows().rowCount()); }},
    {"rowheight", OpCode::rowHeight,
     [](Evaluation& at) -> double { return isPresent(at, {at.row()}) ? at.layout().rowHeight(at.row()) : nullNumber; }},
};

}  // namespace

const OperationTable rowFunctions = rowTable;

}  // namespace vn
