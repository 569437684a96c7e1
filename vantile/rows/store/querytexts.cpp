#include "vantile/rows/store/querytexts.h"

#include <iterator>

namespace vn {

// The rows belong to no database table, so a deleted one is simply gone.
std::shared_ptr<Rows> makeQueryTexts(const VnInstance& vantile, long count) {
  VnTable plainTable;
  plainTable.columns.resize(vantile.table->columns.size());

  const auto rows = std::make_shared<Rows>(plainTable);
  for (long row = 0; row < count; row++) appendValues(*rows, {}, Row::isNew);
  return rows;
}

std::string_view Query::textAt(long row, int column) const {
  const bool exists = row < texts->count() && column <= texts->columnCount();
  return exists ? texts->row(row).cells()[column].text() : std::string_view();
}

Query* queryOf(const VnInstance& vantile) {
  Query* const query = vantile.state.find<Query>();
  return query && query->texts ? query : nullptr;
}

void adoptQueryColumns(VnInstance& vantile) {
  Query* const query = queryOf(vantile);
  if (!query || query->texts->columnCount() == std::ssize(vantile.table->columns)) return;

  const std::shared_ptr<Rows> widened = makeQueryTexts(vantile, query->texts->count());
  for (long row = 0; row < widened->count(); row++) {
    for (int column = 1; column <= widened->columnCount(); column++) {
      if (const std::string_view text = query->textAt(row, column); !text.empty()) widened->set(row, column, Cell::text(text));
    }
  }
  query->texts = widened;
}

}  // namespace vn
