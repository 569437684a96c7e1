#include "vantile/rows/database/savedrow.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>

#include "hostapi/database/dbnumber.h"
#include "platform/support/transactionoutcome.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/textvalue.h"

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

bool SavedRowReader::lacksOnlyIdentity(const Row& row) const {
  const bool hasNumberedKey = builder_.identityColumn() && builder_.isKey(builder_.identityColumn());
  return hasNumberedKey && std::ranges::all_of(builder_.ownColumns(), [&](int column) {
           return !builder_.isKey(column) || row.cells()[column].isNull() == (column == builder_.identityColumn());
         });
}

void SavedRowReader::prepareInsertion(const Row& row) {
  // No index helps to find a row by all its values, so a long import goes without.
  constexpr int maxSearches = 20;
  constexpr int maxEqualRows = 100;
  isInsertionRecognisable_ = false;

  const bool isKeyChosen = std::ranges::any_of(builder_.ownColumns(), [&](int column) {
    return builder_.isKey(column) && column != builder_.identityColumn() && row.cells()[column].isNull();
  });
  if (!isKeyChosen || hasFailed_ || ++searchCount_ > maxSearches) return;

  const int count =
      fetchRows([&](const std::vector<int>& columns) { return builder_.insertedRowQuery(row, columns); }, /*limit=*/maxEqualRows + 1);
  isInsertionRecognisable_ = count <= maxEqualRows && !hasFailed_;
  keysOfEqualRows_.clear();
  for (const auto& fetched : fetchedRows_) keysOfEqualRows_.push_back(keyOf(fetched));
  if (!hasFailed_) return;

  // This concerns no row whose key is known.
  hasFailed_ = false;
  searchCount_ = maxSearches;
}

bool SavedRowReader::read(const Row& row) {
  items_.clear();
  isKeyMissing_ = false;
  if (hasFailed_ || !hasKey()) return false;
  if (lacksOnlyIdentity(row))
    return fetchRows([&](const std::vector<int>& columns) { return builder_.numberedRowQuery(row, columns); }) == 1 && storeItems();
  if (lacksKey(row)) return isInsertionRecognisable_ && fetchRecognisedRow(row) && storeItems();

  const int count = fetchRows([&](const std::vector<int>& columns) { return builder_.savedRowQuery(row, columns); });
  const bool isExactKey = std::ranges::none_of(
      builder_.ownColumns(), [&](int column) { return builder_.isKey(column) && isDateTimeType(builder_.valueType(column)); });
  isKeyMissing_ = count == 0 && !hasFailed_ && isExactKey;
  return count == 1 && storeItems();
}

bool SavedRowReader::fetchRecognisedRow(const Row& row) {
  // If others have inserted such rows too, at least two of these are new.
  const int limit = int(keysOfEqualRows_.size()) + 2;
  fetchRows([&](const std::vector<int>& columns) { return builder_.insertedRowQuery(row, columns); }, limit);
  std::erase_if(fetchedRows_, [&](const auto& fetched) { return std::ranges::count(keysOfEqualRows_, keyOf(fetched)) > 0; });
  return fetchedRows_.size() == 1;
}

std::string SavedRowReader::keyOf(const std::vector<DbColumnInfo>& fetched) const {
  std::string key;
  for (std::size_t i = 0; i < fetched.size(); i++) {
    if (!builder_.isKey(columns_[i])) continue;
    const Cell value = cellOf(fetched[i].value);
    key += value.isNull() ? "\n" : "\n=" + rawText(value, builder_.valueType(columns_[i]));
  }
  return key;
}

bool SavedRowReader::readOriginal(const Rows& rows, const Row& row, const std::vector<int>& columns) {
  items_.clear();
  columns_ = columns;
  return !columns_.empty() && fetchRows(builder_.originalRowQuery(rows, row, columns_)) == 1 && storeItems();
}

// The definition may give the name of the table to a column that the table does not have.
int SavedRowReader::fetchRows(const Query& query, int limit) {
  const int count = fetchRows(query(columns_), limit);
  if (!hasFailed_ || hasLostTransaction_ || columns_ == builder_.ownColumns()) return count;

  columns_ = builder_.ownColumns();
  return fetchRows(query(columns_), limit);
}

int SavedRowReader::fetchRows(const RowStatement& statement, int limit) {
  fetchedRows_.clear();
  hasFailed_ = !statement.error.empty();
  if (hasFailed_ || statement.sql.empty()) return 0;

  const std::shared_ptr<const platform::TransactionOutcome> transaction = database_.outcome();
  const bool isExecuted = callForeign(vantile_, [&] { return database_.prepare(statement.sql) && database_.execute(); });
  while (isExecuted && std::ssize(fetchedRows_) < limit && callForeign(vantile_, [&] { return database_.fetch(); }))
    fetchedRows_.push_back(database_.columns());

  hasFailed_ = std::ssize(fetchedRows_) < limit && database_.returnCode() != dbNoMoreRows;
  hasLostTransaction_ = hasFailed_ && transaction && *transaction != platform::TransactionOutcome::open;
  hasFailed_ ? fetchedRows_.clear() : void(database_.cancel());
  return int(fetchedRows_.size());
}

bool SavedRowReader::storeItems() {
  const std::vector<DbColumnInfo>& result = fetchedRows_.front();
  const auto bindings = bindResult(result, *vantile_.table, columns_);
  if (!bindings) return false;

  for (std::size_t i = 0; i < bindings->size(); i++) {
    const VnValueType type = builder_.valueType(columns_[i]);
    if (result[i].valueType == DbValueType::longText) continue;

    Cell value = (*bindings)[i].toCell(result[i].value, (*bindings)[i].decimalPlaces);
    if (isDateTimeType(type) && !value.isNull()) value = restrictToType(type, value.dateTime());
    items_.push_back({columns_[i], value});
  }
  return true;
}

}  // namespace vn
