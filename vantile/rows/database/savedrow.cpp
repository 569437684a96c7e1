#include "vantile/rows/database/savedrow.h"

#include <algorithm>
#include <cstddef>
#include <optional>

#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/resultbinding.h"

namespace vn {

bool SavedRowReader::hasKey() const {
  return std::ranges::any_of(builder_.savedColumns(), [&](int column) { return builder_.isKey(column); });
}

bool SavedRowReader::lacksKey(const Row& row) const {
  return std::ranges::any_of(builder_.savedColumns(), [&](int column) { return builder_.isKey(column) && row.cells()[column].isNull(); });
}

void SavedRowReader::prepareInsertion(const Row& row) {
  // No index helps to find a row by all its values, so a long import goes without.
  constexpr int maxSearches = 20;
  isInsertionRecognisable_ = false;

  const bool choosesKey = std::ranges::any_of(builder_.savedColumns(), [&](int column) {
    return builder_.isKey(column) && column != builder_.identityColumn() && (!builder_.isWritable(column) || row.cells()[column].isNull());
  });
  if (choosesKey && !hasFailed_ && ++searchCount_ <= maxSearches)
    isInsertionRecognisable_ = fetchRows(builder_.insertedRowQuery(row)) == 0 && !hasFailed_;
}

bool SavedRowReader::read(const Row& row) {
  items_.clear();
  const bool isRecognisedByValues = lacksKey(row);
  if (hasFailed_ || !hasKey() || (isRecognisedByValues && !isInsertionRecognisable_)) return false;
  return fetchRows(isRecognisedByValues ? builder_.insertedRowQuery(row) : builder_.savedRowQuery(row)) == 1 && storeItems();
}

int SavedRowReader::fetchRows(const RowStatement& query) {
  int count = 0;
  if (!query.error.empty()) return count;

  const bool isExecuted = callForeign(vantile_, [&] { return database_.prepare(query.sql) && database_.execute(); });
  while (isExecuted && count < 2 && callForeign(vantile_, [&] { return database_.fetch(); }))
    if (++count == 1) result_ = database_.columns();

  const bool hasMoreRows = count == 2;
  hasFailed_ = !hasMoreRows && database_.returnCode() != dbNoMoreRows;
  if (!hasFailed_) database_.cancel();
  return count;
}

bool SavedRowReader::storeItems() {
  VnTable& table = *vantile_.table;
  const auto bindings = bindResult(result_, table, builder_.savedColumns());
  if (!bindings) return false;

  for (std::size_t i = 0; i < bindings->size(); i++) {
    const int column = builder_.savedColumns()[i];
    const VnValueType type = builder_.valueType(column);
    if (result_[i].valueType == DbValueType::longText) continue;

    Cell value = (*bindings)[i].toCell(result_[i].value, (*bindings)[i].decimalPlaces);
    if (isDateTimeType(type) && !value.isNull()) value = restrictToType(type, value.dateTime());
    items_.push_back({column, value});
  }
  return true;
}

}  // namespace vn
