#include "vantile/rows/database/blobsql.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <optional>
#include <utility>

#include "hostapi/database/dbnumber.h"
#include "hostapi/database/sqlname.h"
#include "mbcs/mbcs.h"
#include "vantile/record/messages.h"
#include "vantile/record/objects.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/sql/sqlliteral.h"

namespace vn {

namespace {

bool isLetterOrHighByte(char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z') || (byte & 0x80); }

bool startsPlaceholder(std::string_view text) {
  return text.size() > 1 && text[0] == ':' && (isLetterOrHighByte(text[1]) || text[1] == '#');
}

// Returns the column's name, or its number, at the start of the text.
std::string_view placeholderName(std::string_view text) {
  const auto belongsToName = [](char byte) {
    return isLetterOrHighByte(byte) || (byte >= '0' && byte <= '9') || byte == '_' || byte == '$';
  };
  std::size_t size = 0;
  while (size < text.size() && belongsToName(text[size])) size += mbcs::charSize(text, size);
  return text.substr(0, size);
}

// Returns 0 if there is no such column.
int findColumnNumber(const VnTable& table, std::string_view name) {
  int number = 0;
  if (name.empty() || !isLetterOrHighByte(name[0])) {
    std::from_chars(name.data(), name.data() + name.size(), number);
    return number > 0 && std::size_t(number) <= table.columns.size() ? number : 0;
  }

  const std::string lowerName = mbcs::lower(name);
  for (const VnColumn& column : table.columns) {
    number++;
    if (column.name == lowerName) return number;
  }
  return 0;
}

// Returns the number of rows that the clauses of a SELECT find, or nullopt after a database error.
std::optional<double> countRows(Transaction& database, const std::string& clauses) {
  if (!database.prepare("SELECT COUNT(*)" + clauses) || !database.execute() || !database.fetch()) return std::nullopt;
  const std::optional<double> count = vm::numberOf(database.columns()[0].value);
  return database.cancel() ? count : std::nullopt;
}

}  // namespace

KeyClause::KeyClause(std::string_view text, const VnTable& table) {
  pieces_.emplace_back();
  bool isQuoted = false;
  while (!text.empty()) {
    if (!isQuoted && startsPlaceholder(text)) {
      text.remove_prefix(text[1] == '#' ? 2 : 1);
      const std::string_view name = placeholderName(text);
      text.remove_prefix(name.size());

      // A document has no literal.
      const int column = findColumnNumber(table, name);
      const VnColumnType type = column ? table.columns[std::size_t(column) - 1].type : VnColumnType();
      if (column && type.type != VnValueType::blob) {
        pieces_.back().column = column;
        pieces_.back().type = type;
        pieces_.emplace_back();
      }
      continue;
    }

    // Two quotes within a literal end it and begin it again, which makes no difference here.
    if (text[0] == '\'') isQuoted = !isQuoted;
    const std::size_t size = mbcs::charSize(text, 0);
    pieces_.back().text += text.substr(0, size);
    text.remove_prefix(size);
  }
}

std::string KeyClause::fill(std::span<const Cell> values, const Transaction& database) const {
  std::string condition;
  for (const Piece& piece : pieces_) {
    appendSqlTokens(condition, piece.text);
    // An infinite number has no literal, and no row has it as its key.
    if (piece.column) appendSqlTokens(condition, sqlLiteral(values[std::size_t(piece.column) - 1], piece.type, database).value_or("NULL"));
  }
  return condition;
}

BlobAccess::BlobAccess(const VnTable& table, const Transaction& database) {
  int number = 0;
  for (const VnColumn& column : table.columns) {
    number++;
    const auto* const object = column.object ? cast<VnTableBlob>(column.object) : nullptr;
    if (!object || column.dropped || column.type.type != VnValueType::blob) continue;

    const std::string_view databaseName = column.dbName.empty() ? column.name : column.dbName;
    columns_.push_back({.number = number,
                        .name = vm::sqlName(vm::lastNamePart(databaseName), database),
                        .table = vm::sqlName(object->table, database),
                        .keyClause = KeyClause(object->keyClause, table)});
  }
}

std::vector<int> BlobAccess::columns() const {
  std::vector<int> numbers;
  for (const BlobColumn& column : columns_) numbers.push_back(column.number);
  return numbers;
}

bool BlobAccess::read(Transaction& database, std::span<Cell> values) {
  // The clauses come first, because the values may refer to texts that foreign code frees during a request.
  for (BlobColumn& column : columns_) {
    column.clauses = " FROM " + column.table + " WHERE " + column.keyClause.fill(values, database);
    values[std::size_t(column.number) - 1] = Cell();
  }

  for (BlobColumn& column : columns_) {
    sql_ = "SELECT " + column.name + column.clauses;
    std::optional<std::string> document = database.selectBlob(column.name, column.clauses);
    if (database.returnCode() != dbSuccess) return false;
    if (!document) continue;
    column.document = std::move(*document);
    values[std::size_t(column.number) - 1] = Cell::text(column.document);
  }
  return true;
}

bool BlobAccess::write(Transaction& database, int number, std::span<const Cell> values, std::string_view document) {
  const auto column = std::ranges::find(columns_, number, &BlobColumn::number);
  const std::string clauses = " FROM " + column->table + " WHERE " + column->keyClause.fill(values, database);
  sql_ = "UPDATEBLOB " + clauses;

  // The server would write the document to the first of several rows.
  const std::optional<double> rowCount = countRows(database, clauses);
  if (rowCount && *rowCount > 1) database.fail(dbFailed, message(Message::keyNotUnique));
  if (!rowCount || *rowCount > 1) return false;

  const bool isExecuted = database.updateBlob(column->table, column->name, clauses, document);
  if (isExecuted && database.rowsAffected() > 0) return true;

  database.fail(dbBlobNotWritten, isExecuted ? message(Message::blobNotWritten) : database.message());
  return false;
}

std::optional<BlobAccess> blobAccessFor(VnInstance& vantile, const Transaction& database) {
  // The rows from which a crosstab is computed have no documents.
  if (!vantile.table || vantile.objectCount(VnObjectType::tableBlob) == 0 || derivedRowsOf(vantile)) return std::nullopt;
  return BlobAccess(*vantile.table, database);
}

}  // namespace vn
