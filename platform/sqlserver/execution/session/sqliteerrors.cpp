#include "platform/sqlserver/execution/session/sqliteerrors.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// The beginnings of the texts by which SQLite refuses a statement that exceeds one of its limits.
constexpr std::string_view limitTexts[] = {"parser stack overflow",      "Expression tree is too large", "too many arguments on function",
                                           "too many terms in compound", "too many FROM clause terms",   "at most 64 tables",
                                           "too many SQL variables",     "variable number must be"};

// Failures for which SQLite's own text does not tell a user what to do.
struct FailureText {
  int code;
  std::string_view text;
};
constexpr FailureText failureTexts[] = {
    {SQLITE_FULL, "The disk is full."},
    {SQLITE_READONLY, "The database can only be read, because its file, folder or disk is write-protected."},
    {SQLITE_CORRUPT_INDEX, "An index of the table is damaged. Drop it or its constraint, and create it again."},
    {SQLITE_CORRUPT, "The database file is damaged. Restore it from a backup."},
    {SQLITE_NOTADB, "The database file is damaged. Restore it from a backup."},
};

// SQLite shares a file beside the database between all who use it, and cannot even read without that.
constexpr std::string_view unreadableText =
    "Reading a database needs the right to write in its folder, which this user lacks. Copy the files of the folder into another one.";

// SQLite names the index only by its columns: "UNIQUE constraint failed: part.no, part.name".
bool isFailureOfIndex(const SqliteFailure& failure, const Table& table, const Index& index) {
  std::vector<std::string> columns;
  for (const std::string& column : index.columns) columns.push_back(table.storedName() + "." + column);
  return index.isUnique() && sameName(failure.text, "UNIQUE constraint failed: " + join(", ", columns));
}

}  // namespace

ServerError toServerError(const SqliteFailure& failure, const Table* changedTable, const std::string& file) {
  const std::string& text = failure.text;
  if (text == "integer overflow") return arithmeticOverflow(typeOf(TypeKind::integer));
  if (std::ranges::any_of(limitTexts, [&](std::string_view start) { return text.starts_with(start); })) return tooComplex();

  // The text is like "NOT NULL constraint failed: part.name".
  if (failure.code == SQLITE_CONSTRAINT_NOTNULL) return ServerError(ErrorCode::nullNotAllowed, {text.substr(text.rfind('.') + 1)});

  if (failure.code == SQLITE_CONSTRAINT_UNIQUE && changedTable) {
    for (const Index& index : changedTable->indexes) {
      if (isFailureOfIndex(failure, *changedTable, index)) return changedTable->duplicateKeyError(index);
    }
  }

  const int primaryCode = failure.code & 0xff;
  const int knownCode = failure.code == SQLITE_CORRUPT_INDEX ? failure.code : primaryCode;
  const auto* known = std::ranges::find(failureTexts, knownCode, &FailureText::code);
  const bool isUnreadable = failure.isInQuery && primaryCode == SQLITE_READONLY;
  const std::string_view cause = isUnreadable ? unreadableText : known == std::end(failureTexts) ? text : known->text;
  const std::string place = failure.isInQuery && primaryCode == SQLITE_FULL ? "temporary files" : file;
  return ServerError(ErrorCode::engineFailure, {(place.empty() ? "" : place + ": ") + std::string(cause)});
}

}  // namespace platform::sqlserver
