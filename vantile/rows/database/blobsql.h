#pragma once
// Reads and writes the documents in blob columns. Each is a request of its own, in which the key clause of the tableblob object selects the
// row.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

// A WHERE condition with placeholders for the values of a row: ":name" or, for column 2, ":#2". Within single quotes there are none.
// Here and below, the first value is that of column 1.
class KeyClause {
 public:
  KeyClause(std::string_view text, const VnTable& table);

  // Returns the condition for a row. A placeholder that names no column gives an empty text.
  std::string fill(std::span<const Cell> values, const Transaction& database) const;

 private:
  // A part of the text, followed by the value of a column unless that is 0.
  struct Piece {
    std::string text{};
    int column = 0;
    VnColumnType type{};
  };

  std::vector<Piece> pieces_;
};

// Knows the blob columns that are displayed by a tableblob object; others are neither read nor written. It copies what it needs from the
// definition, which the owner may change between two rows.
class BlobAccess {
 public:
  BlobAccess(const VnTable& table, const Transaction& database);

  // Returns the numbers of the columns.
  std::vector<int> columns() const;

  // Adds the documents to the values of a row that has been fetched. They are valid until the next call. Returns false after a database
  // error, which leaves the remaining documents null.
  bool read(Transaction& database, std::span<Cell> values);

  // Writes the document of one column to a row that the database has already. Returns false after a failure, which `database` describes.
  bool write(Transaction& database, int column, std::span<const Cell> values, std::string_view document);

  // Returns the last request in a form for error messages.
  const std::string& sql() const { return sql_; }

 private:
  struct BlobColumn {
    int number;

    // These two are written as a statement needs them.
    std::string name;
    std::string table;

    KeyClause keyClause;

    // These belong to the row that was read last.
    std::string clauses{};
    std::string document{};
  };

  std::vector<BlobColumn> columns_;
  std::string sql_;
};

// Returns nullopt if no document has to be read or written for the rows that the Vantile retrieves.
std::optional<BlobAccess> blobAccessFor(VnInstance& vantile, const Transaction& database);

}  // namespace vn
