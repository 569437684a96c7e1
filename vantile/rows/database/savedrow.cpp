#include "vantile/rows/database/savedrow.h"

#include <algorithm>
#include <cstddef>
#include <optional>

#include "hostapi/database/dbnumber.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/resultbinding.h"

namespace vn {

std::optional<double> countRows(Transaction& database, const std::string& clauses) {
  if (!database.prepare("SELECT COUNT(*)" + clauses) || !database.execute() || !database.fetch()) return std::nullopt;
  const std::optional<double> count = vm::numberOf(database.columns()[0].value);
  return database.cancel() ? count : std::nullopt;
}

SavedRowReader::SavedRowReader(VnInstance& vantile, Transaction& database, const RowSqlBuilder& builder)
    : vantile_(vantile), database_(database), builder_(builder), columns_(builder.namedColumns()) {}

bool SavedRowReader::hasKey() const {
  return std::ranges::any_of(builder_.ownColumns(), [&](int column) { return builder_.isKey(column); });
}

bool SavedRowReader::lacksKey(const Row& row) const {
  return std::ranges::any_of(builder_.ownColumns(), [&](int column) { return builder_.isKey(column) && row.cells()[column].isNull(); });
}

void SavedRowReader::prepareInsertion(const Row& row) {
  // No index helps to find a row by all its values, so a long import goes without.
  constexpr int maxSearches = 20;
  isInsertionRecognisable_ = false;

  const bool isKeyChosen = std::ranges::any_of(builder_.ownColumns(), [&](int column) {
    return builder_.isKey(column) && column != builder_.identityColumn() && row.cells()[column].isNull();
  });
  if (!isKeyChosen || hasFailed_ || ++searchCount_ > maxSearches) return;

  const int count = fetchRows([&](const std::vector<int>& columns) { return builder_.insertedRowQuery(row, columns); });
  isInsertionRecognisable_ = count == 0 && !hasFailed_;
  if (!hasFailed_) return;

  // This concerns no row whose key is known.
  hasFailed_ = false;
  searchCount_ = maxSearches;
}

bool SavedRowReader::read(const Row& row) {
  items_.clear();
  isKeyMissing_ = false;
  const bool isRecognisedByValues = lacksKey(row);
  if (hasFailed_ || !hasKey() || (isRecognisedByValues && !isInsertionRecognisable_)) return false;

  const int count = fetchRows([&](const std::vector<int>& columns) {
    return isRecognisedByValues ? builder_.insertedRowQuery(row, columns) : builder_.savedRowQuery(row, columns);
  });
  const bool isExactKey = std::ranges::none_of(
      builder_.ownColumns(), [&](int column) { return builder_.isKey(column) && isDateTimeType(builder_.valueType(column)); });
  isKeyMissing_ = count == 0 && !hasFailed_ && !isRecognisedByValues && isExactKey;
  return count == 1 && storeItems();
}

bool SavedRowReader::readDisplayed(const Rows& rows, const Row& row) {
  items_.clear();
  columns_ = builder_.displayedColumns();
  return !columns_.empty() && fetchRows(builder_.originalRowQuery(rows, row, columns_)) == 1 && storeItems();
}

// The definition may give the name of the table to a column that the table does not have.
int SavedRowReader::fetchRows(const Query& query) {
  const int count = fetchRows(query(columns_));
  if (!hasFailed_ || columns_ == builder_.ownColumns()) return count;

  columns_ = builder_.ownColumns();
  return fetchRows(query(columns_));
}

int SavedRowReader::fetchRows(const RowStatement& statement) {
  int count = 0;
  hasFailed_ = !statement.error.empty();
  if (hasFailed_ || statement.sql.empty()) return count;

  const bool isExecuted = callForeign(vantile_, [&] { return database_.prepare(statement.sql) && database_.execute(); });
  while (isExecuted && count < 2 && callForeign(vantile_, [&] { return database_.fetch(); }))
    if (++count == 1) result_ = database_.columns();

  hasFailed_ = count < 2 && database_.returnCode() != dbNoMoreRows;
  if (!hasFailed_) database_.cancel();
  return hasFailed_ ? 0 : count;
}

bool SavedRowReader::storeItems() {
  const auto bindings = bindResult(result_, *vantile_.table, columns_);
  if (!bindings) return false;

  for (std::size_t i = 0; i < bindings->size(); i++) {
    const VnValueType type = builder_.valueType(columns_[i]);
    if (result_[i].valueType == DbValueType::longText) continue;

    Cell value = (*bindings)[i].toCell(result_[i].value, (*bindings)[i].decimalPlaces);
    if (isDateTimeType(type) && !value.isNull()) value = restrictToType(type, value.dateTime());
    items_.push_back({columns_[i], value});
  }
  return true;
}

}  // namespace vn
