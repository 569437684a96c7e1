#include "vantile/rows/database/savedrow.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>

#include "hostapi/database/dbnumber.h"
#include "hostapi/database/driver.h"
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

std::optional<long> textLimitOf(Transaction& database) {
  const vm::DbParm settings = vm::DbParm::parse(database.block().dbParm);
  const vm::DbParm::Entry* const limit = settings.find("DBTextLimit");
  return limit && !limit->text.empty() ? std::optional(limit->number) : std::nullopt;
}

SavedRowReader::SavedRowReader(VnInstance& vantile, Transaction& database, const RowSqlBuilder& builder)
    : vantile_(vantile), database_(database), builder_(builder), columns_(builder.namedColumns()) {}

bool SavedRowReader::knowsKeyOf(const Row& row) const {
  return !builder_.keyColumns().empty() && !(row.hasFlag(Row::hasUnsentNulls) && lacksKey(row));
}

bool SavedRowReader::lacksKey(const Row& row) const {
  return std::ranges::any_of(builder_.keyColumns(), [&](int column) { return row.cells()[column].isNull(); });
}

bool SavedRowReader::lacksOnlyIdentity(const Row& row) const {
  const std::vector<int>& keys = builder_.keyColumns();
  const int identity = builder_.identityColumn();
  return std::ranges::count(keys, identity) > 0 &&
         std::ranges::all_of(keys, [&](int column) { return row.cells()[column].isNull() == (column == identity); });
}

void SavedRowReader::prepareInsertion(const Row& row, bool storesKey) {
  // No index helps to find a row by all its values, so a long import goes without, unless the owner has written the statements.
  constexpr int maxSearches = 20;
  constexpr int maxEqualRows = 100;
  isInsertionRecognisable_ = false;
  storesKey_ = storesKey;

  const bool isKeyChosen = std::ranges::any_of(
      builder_.keyColumns(), [&](int column) { return column != builder_.identityColumn() && row.cells()[column].isNull(); });
  const bool isSearched = storesKey ? isKeyChosen && ++searchCount_ <= maxSearches : !builder_.keyColumns().empty();
  if (!isSearched || hasFailed_) return;

  equalRowsQuery_ = builder_.insertedRowQuery(row, builder_.keyColumns());
  const int count = fetchRows(equalRowsQuery_, /*limit=*/maxEqualRows + 1);
  isInsertionRecognisable_ = count <= maxEqualRows && !hasFailed_;
  keysOfEqualRows_.clear();
  for (const auto& fetched : fetchedRows_) keysOfEqualRows_.push_back(keyOf(fetched));
  if (!hasFailed_) return;

  // This concerns no row whose key is known.
  hasFailed_ = false;
  searchCount_ = maxSearches;
}

bool SavedRowReader::readChosenKey(const Row& row) {
  items_.clear();
  if (hasFailed_ || !lacksKey(row)) return false;

  const bool isFound = storesKey_ && lacksOnlyIdentity(row) ? fetchRows(builder_.numberedRowQuery(row, builder_.keyColumns())) == 1
                                                            : isInsertionRecognisable_ && fetchRecognisedKey();
  return isFound && storeItems(builder_.keyColumns());
}

bool SavedRowReader::read(const Row& row, bool isKeyRead) {
  items_.clear();
  isKeyMissing_ = false;
  if (hasFailed_ || !(isKeyRead || knowsKeyOf(row))) return false;

  int count = fetchRows(builder_.savedRowQuery(row, columns_));
  if (hasFailed_ && !hasLostTransaction_ && columns_ != builder_.ownColumns()) {
    // The definition may give the name of the table to a column that the table does not have.
    columns_ = builder_.ownColumns();
    count = fetchRows(builder_.savedRowQuery(row, columns_));
  }

  const bool isExactKey =
      std::ranges::none_of(builder_.keyColumns(), [&](int column) { return isDateTimeType(builder_.valueType(column)); });
  isKeyMissing_ = count == 0 && !hasFailed_ && isExactKey;
  if (count != 1 || !storeItems(columns_)) return false;

  // The row keeps its own long text if the connection has fetched only the beginning of it.
  const std::optional<long> textLimit = textLimitOf(database_);
  std::erase_if(items_, [&](const SavedItem& item) {
    const Cell& own = row.cells()[item.column];
    return textLimit && holdsLongTexts(vantile_.table->columns[std::size_t(item.column) - 1]) && !item.value.isNull() && !own.isNull() &&
           std::ssize(item.value.text()) == *textLimit && own.text().starts_with(item.value.text());
  });
  return true;
}

bool SavedRowReader::fetchRecognisedKey() {
  // If others have inserted such rows too, at least two of these are new.
  const int limit = int(keysOfEqualRows_.size()) + 2;
  fetchRows(equalRowsQuery_, limit);
  std::erase_if(fetchedRows_, [&](const auto& fetched) { return std::ranges::count(keysOfEqualRows_, keyOf(fetched)) > 0; });
  return fetchedRows_.size() == 1;
}

std::string SavedRowReader::keyOf(const std::vector<DbColumnInfo>& fetched) const {
  std::string key;
  for (std::size_t i = 0; i < fetched.size(); i++) {
    const Cell value = cellOf(fetched[i].value);
    key += value.isNull() ? "\n" : "\n=" + rawText(value, builder_.valueType(builder_.keyColumns()[i]));
  }
  return key;
}

bool SavedRowReader::readOriginal(const Rows& rows, const Row& row, const std::vector<int>& columns) {
  items_.clear();
  return !columns.empty() && fetchRows(builder_.originalRowQuery(rows, row, columns)) == 1 && storeItems(columns);
}

bool SavedRowReader::readStored(const RowStatement& query) {
  items_.clear();
  return fetchRows(query) == 1 && storeItems(builder_.ownColumns());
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

bool SavedRowReader::storeItems(const std::vector<int>& columns) {
  const std::vector<DbColumnInfo>& result = fetchedRows_.front();
  const auto bindings = bindResult(result, *vantile_.table, columns);
  if (!bindings) return false;

  for (std::size_t i = 0; i < bindings->size(); i++) {
    const VnValueType type = builder_.valueType(columns[i]);
    Cell value = (*bindings)[i].toCell(result[i].value, (*bindings)[i].decimalPlaces);
    if (isDateTimeType(type) && !value.isNull()) value = restrictToType(type, value.dateTime());
    items_.push_back({columns[i], value});
  }
  return true;
}

}  // namespace vn
