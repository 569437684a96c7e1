#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

bool isPresent(Evaluation& at, RowNumber row) { return row.number >= 0 && row.number < at.rows().rowCount(); }

constexpr OperationRow rowTable[] = {
    {"currentrow", 270, [](Evaluation& at) -> double { return at.layout().currentRow(); }},
    {"getrow", 148, [](Evaluation& at, ThisNode x) -> double { return double(at.row() + x.node.rowOffset + 1); }},
    {"if", 144,
     [](Evaluation& at, bool test, Lazy<Text> a, SameTypeAsPrevious b) -> Text { return (test ? a.expression : b.expression).text(at); }},
    {"if", 145, [](bool, Lazy<Bitmap>, SameTypeAsPrevious) -> std::monostate { return {}; }},
    {"if", 202,
     [](Evaluation& at, bool test, Lazy<Date> a, SameTypeAsPrevious b) -> Date {
       return {(test ? a.expression : b.expression).dateTime(at)};
     }},
    {"if", 203,
     [](Evaluation& at, bool test, Lazy<Time> a, SameTypeAsPrevious b) -> Time {
       return {(test ? a.expression : b.expression).dateTime(at)};
     }},
    {"if", 143,
     [](Evaluation& at, bool test, const Expression& a, SameTypeAsPrevious b) -> double { return (test ? a : b.expression).number(at); }},
    {"isnull", 152, [](Evaluation& at, Lazy<Text> x) -> bool { return isNull(x(at)); }},
    {"isnull", 153, [](Evaluation& at, Lazy<Date> x) -> bool { return !hasDate(x(at)) && !hasTime(x(at)); }},
    {"isnull", 153, [](Evaluation& at, Lazy<Time> x) -> bool { return !hasDate(x(at)) && !hasTime(x(at)); }},
    {"isnull", 151, [](Evaluation& at, const Expression& x) -> bool { return isNull(x.number(at)); }},
    {"isrowmodified", 245, [](Evaluation& at, RowNumber row) -> bool { return isPresent(at, row) && at.rows().isModified(row.number); }},
    {"isrownew", 246, [](Evaluation& at, RowNumber row) -> bool { return isPresent(at, row) && at.rows().isNew(row.number); }},
    {"isselected", 156, [](Evaluation& at, RowNumber row) -> bool { return isPresent(at, row) && at.layout().isSelected(row.number); }},
    {"lookupdisplay", 189,
     [](Evaluation& at, ColumnOperand x) -> std::optional<std::string> {
       const long row = at.row() + x.column.rowOffset;
       return isPresent(at, {row}) ? at.layout().lookupDisplay(row, x.column.index) : std::nullopt;
     }},
    {"page", 168, [](Evaluation& at) -> double { return at.layout().page(at.row()); }},
    {"pageacross", 243, [](Evaluation& at) -> double { return at.layout().pageAcross(); }},
    {"pagecount", 169, [](Evaluation& at) -> double { return at.layout().pageCount(at.row()); }},
    {"pagecountacross", 244, [](Evaluation& at) -> double { return at.layout().pageCountAcross(); }},
    {"rowcount", 190, [](Evaluation& at) -> double { return double(at.rows().rowCount()); }},
    {"rowheight", 208, [](Evaluation& at) -> double { return isPresent(at, {at.row()}) ? at.layout().rowHeight(at.row()) : nullNumber; }},
};

}  // namespace

const OperationTable rowFunctions = rowTable;

}  // namespace vn
