#include "vantile/rows/database/textlimit.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "hostapi/database/driver.h"
#include "vantile/record/datacolumn.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/procedurecall.h"
#include "vantile/rows/database/resultbinding.h"

namespace vn {

TextLimit::TextLimit(const Rows& rows, const RowSqlBuilder& builder, Transaction& database) : rows_(rows), builder_(builder) {
  const vm::DbParm settings = vm::DbParm::parse(database.block().dbParm);
  const vm::DbParm::Entry* const limit = settings.find("DBTextLimit");
  if (limit && !limit->text.empty()) limit_ = limit->number;
}

// Returns whether saving the row sends the item in the column to the database.
bool TextLimit::isSent(int column, const Row& row, PlannedStatement::Kind kind, const VnUpdateMethod* method) const {
  if (kind != PlannedStatement::updateRow) return builder_.isWritable(column);
  if (!method) return builder_.isWritable(column) && rows_.isChanged(row, column);
  return std::ranges::any_of(method->arguments, [&](const VnUpdateArgument& argument) {
    return argument.kind == VnUpdateArgument::Kind::column && argument.column == column &&
           argument.version == VnUpdateArgument::Version::current;
  });
}

// Returns whether the retrieve may have fetched only the beginning of the text. A null is saved, because nobody takes it for the whole
// text.
bool TextLimit::isCut(int column, const Row& row) const {
  const Cell& original = rows_.original(row, column);
  return !row.cells()[column].isNull() && !original.isNull() && std::ssize(original.text()) == *limit_;
}

std::string TextLimit::findLostText(const VnTable& table, const Row& row, PlannedStatement::Kind kind) const {
  if (!limit_ || kind == PlannedStatement::deleteRow || row.hasFlag(Row::isNew)) return {};

  const VnUpdateMethod* const method = procedureFor(table, sqlKindOf(kind));
  for (const int number : dataColumnsOf(table)) {
    const VnColumn& column = table.columns[std::size_t(number) - 1];
    if (holdsLongTexts(column) && isSent(number, row, kind, method) && isCut(number, row))
      return message(Message::textWasCut, {*limit_, column.name});
  }
  return {};
}

}  // namespace vn
