#pragma once
// Reads a row again that an update has just written. The server may have rounded or computed its values, or put defaults in place of nulls,
// and the next update finds the row only by what the database has.

#include <optional>
#include <string>
#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/rows/database/rowsql.h"
#include "vantile/rows/store/row.h"

namespace vn {

// Returns the number of rows that the clauses of a SELECT find, or nullopt after a database error.
std::optional<double> countRows(Transaction& database, const std::string& clauses);

// Returns the number of bytes to which the connection cuts long texts, or nullopt if it fetches them whole.
std::optional<long> textLimitOf(Transaction& database);

struct SavedItem {
  int column;
  Cell value;
};

// All references must outlive the reader. Its functions may throw VantileGone.
class SavedRowReader {
 public:
  SavedRowReader(VnInstance& vantile, Transaction& database, const RowSqlBuilder& builder);

  // Returns whether the row can be found by its key. A row that has been retrieved can have a null in it.
  bool knowsKeyOf(const Row& row) const;

  // Returns whether a part of the key is null.
  bool lacksKey(const Row& row) const;

  // Call this before the INSERT of a row. If its key is not going to be known, the row can only be recognised by the values that are sent,
  // and this finds those that have them already. `storesKey` says that the statement stores the key of `row`, or lets the database choose
  // what is missing in it. Other statements may store any key, several rows or none.
  void prepareInsertion(const Row& row, bool storesKey);

  // Reads the key of the row that was inserted last, if it was not known before. Returns false if `row` has its key already, or if the
  // inserted one cannot be told from others.
  bool readChosenKey(const Row& row);

  // Reads the row with the key that `row` has. Returns false if no row or more than one is found, or if the database refuses the question.
  // Only in the last case `hasFailed` is true afterwards, and for good. The items lack a long text that only begins that of `row`, because
  // the connection may have cut it. A null in the key of a new row counts as unknown, unless `readChosenKey` has just read it.
  bool read(const Row& row, bool isKeyRead = false);
  bool hasFailed() const { return hasFailed_; }

  // Returns whether a failure of this reader has made the server roll back the transaction, as a lost connection or a deadlock does. The
  // database then no longer has what was written before.
  bool hasLostTransaction() const { return hasLostTransaction_; }

  // Returns whether the last call of `read` has found no row with the key of its row. A trigger may have given the row another one. A key
  // with a date or a time does not tell, because it can also stand for several rows.
  bool isKeyMissing() const { return isKeyMissing_; }

  // Returns whether that call has found several rows. A key with a date or a time can also stand for more than one.
  bool hasFoundSeveral() const { return fetchedRows_.size() > 1; }

  // Reads some columns of the row with the original key of `row`. Returns false if it cannot.
  bool readOriginal(const Rows& rows, const Row& row, const std::vector<int>& columns);

  // Reads the row that `RowSqlBuilder::storedRowQuery` looks for. Returns false if there is none, or more than one, or if the database
  // refuses the question. Only in the last case `hasFailed` is true afterwards.
  bool readStored(const RowStatement& query);

  // Reads what `VNM_RESELECTROW` leaves out: the columns of the table that are only displayed. Returns false if it cannot.
  bool readDisplayed(const Rows& rows, const Row& row) { return readOriginal(rows, row, builder_.displayedColumns()); }

  // Returns whether the database has a row with the original key of `row`, which may have been deleted.
  bool findOriginal(const Rows& rows, const Row& row) { return fetchRows(builder_.reselectStatement(rows, row)) > 0; }

  // Returns what was read last. Texts are valid until the next call.
  const std::vector<SavedItem>& items() const { return items_; }

 private:
  // Returns whether nothing but the number that the database has given to the row is missing in its key.
  bool lacksOnlyIdentity(const Row& row) const;

  // Fetches the rows that the statement finds, but no more than `limit`, and returns their number. Returns 0 if it fails.
  int fetchRows(const RowStatement& statement, int limit = 2);

  // Fetches the keys of the new row and of those that have the same values, and returns whether its key stands out from them. It is then
  // the first one.
  bool fetchRecognisedKey();

  // Returns a fetched key as a text. Equal keys have equal texts.
  std::string keyOf(const std::vector<DbColumnInfo>& fetched) const;

  // Stores the first of the fetched rows, which has these columns.
  bool storeItems(const std::vector<int>& columns);

  VnInstance& vantile_;
  Transaction& database_;
  const RowSqlBuilder& builder_;

  // The columns that `read` asks for.
  std::vector<int> columns_;

  std::vector<std::vector<DbColumnInfo>> fetchedRows_;
  std::vector<SavedItem> items_;

  // Finds the rows that have the values of the new one.
  RowStatement equalRowsQuery_;

  // The keys of those that had them before it was inserted.
  std::vector<std::string> keysOfEqualRows_;
  int searchCount_ = 0;
  bool isKeyMissing_ = false;
  bool isInsertionRecognisable_ = false;
  bool storesKey_ = true;
  bool hasFailed_ = false;
  bool hasLostTransaction_ = false;
};

}  // namespace vn
