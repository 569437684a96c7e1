// The rows as one text.
#include "hostapi/text.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

namespace {

std::vector<int> exchangedColumns(const VnInstance& vantile) {  // those that an import fills
  std::vector<int> numbers;
  for (std::size_t i = 0; vantile.table && i < vantile.table->columns.size(); i++) {
    const VnColumn& column = vantile.table->columns[i];
    if (!column.compute && !column.dropped && column.type.type != VnValueType::blob) numbers.push_back(int(i) + 1);
  }
  return numbers;
}

std::optional<std::string> data(const PropertySubject& of) {
  const View& view = viewOf(of.vantile);
  const std::vector<int> columns = exchangedColumns(of.vantile);
  std::string text;
  for (long row = 0; row < view.rowCount(); row++) {
    if (row) text += "\r\n";
    for (const int column : columns) {
      if (column != columns.front()) text += '\t';
      vm::appendTabSeparatedItem(text, rawText(view.cells(row)[column], of.vantile.table->columns[std::size_t(column) - 1].type.type));
    }
  }
  return text;
}

std::string literal(const Cell& value, VnValueType type) {
  using enum VnValueType;
  if (value.isNull() || type == timestamp) return "null";
  if (type == character) return '"' + escapeWithTildes(value.text()) + '"';
  if (type == decimal) return value.decimal().toString();
  return rawText(value, type == dateTime && !hasTime(value.dateTime()) ? date : type);
}

std::optional<std::string> syntaxData(const PropertySubject& of) {
  const View& view = viewOf(of.vantile);
  if (view.rowCount() == 0) return {};
  std::string text = "data(";
  for (long row = 0; row < view.rowCount(); row++)
    for (std::size_t i = 0; i < of.vantile.table->columns.size(); i++) {
      const VnColumn& column = of.vantile.table->columns[i];
      const VnValueType type = column.type.type;
      if (column.dropped || type == VnValueType::blob) continue;
      if (text.back() != '(') text += i ? "," : ",\r\n";
      text += literal(view.cells(row)[i + 1], type);
    }
  return text + ")\r\n";
}

std::optional<std::string> asNeeded(const PropertySubject& of) { return yesNo(of.vantile.table && of.vantile.table->retrieveAsNeeded); }
bool setAsNeeded(const PropertySubject& of, const std::string& value) {
  const auto wanted = boolOf(value);
  if (!wanted || !of.vantile.table) return false;
  of.vantile.table->retrieveAsNeeded = *wanted;
  if (!*wanted && retrievalOf(of.vantile).state() == Retrieval::pending) retrievalOf(of.vantile).fetchMore(true);
  return true;
}

constexpr RuntimeProperty rowsTable[] = {
    {"data", data},
    {"syntax.data", syntaxData},
    {"retrieve.asneeded", asNeeded, setAsNeeded},
};

}  // namespace

RuntimeProperties rowsProperties() { return rowsTable; }

}  // namespace vn
