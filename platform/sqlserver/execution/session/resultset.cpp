#include "platform/sqlserver/execution/session/resultset.h"

#include <cstdint>
#include <utility>
#include <variant>

#include "platform/sqlserver/values/clientvalues.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// SQLite calculates in 64 bits, so the overflow of a smaller type is found only here.
std::int64_t checkedInteger(const Type& type, sqlite3_value* stored) {
  const std::int64_t number = sqlite3_value_int64(stored);
  const TypeInfo& info = typeInfo(type.kind);
  if (number < info.minimum || number > info.maximum) throw arithmeticOverflow(type);
  return number;
}

}  // namespace

std::string& ResultSet::Cell::string() {
  if (auto* current = std::get_if<std::string>(&value)) return *current;
  return value.emplace<std::string>(std::move(spareString));
}

ResultSet::ResultSet(Sqlite& sqlite, QueryTranslation query, std::size_t textLimit)
    : parameters_(std::move(query.parameters)), statement_(sqlite.queryBorrowing(query.sql, parameters_)), textLimit_(textLimit) {
  for (const ResultColumn& column : query.columns) {
    Cell& cell = cells_.emplace_back();
    cell.type = column.type;
    cell.reader = readerFor(column.type);
  }

  hasUnreadRow_ = statement_.step();
  mayHaveMoreRows_ = hasUnreadRow_;
}

ResultSet::Reader ResultSet::readerFor(const Type& type) {
  if (type.isInteger()) return Reader::integer;
  if (type.isMoney()) return Reader::money;
  if (type.isDecimal()) return type.isWideDecimal() ? Reader::wideDecimal : Reader::narrowDecimal;
  if (type.isFloat()) return Reader::floating;
  if (type.isDate()) return type.kind == TypeKind::dateTime ? Reader::dateTime : Reader::smallDateTime;
  return type.isText() ? Reader::text : Reader::binary;
}

bool ResultSet::bind(int column, Bind type) {
  const std::optional<Type> target = typeOfBind(type);
  if (column < 1 || column > std::ssize(cells_) || !target) return false;

  Cell& cell = cells_[column - 1];
  cell.boundType = *target;

  // The column's own reader serves if the bound type is of the same family and at least as wide. Decimals are read as texts anyway.
  const Reader ownReader = readerFor(cell.type);
  const bool fitsUnchanged = ownReader == readerFor(cell.boundType) && typeInfo(cell.type.kind).rank <= typeInfo(target->kind).rank;
  const bool isDecimalAsText = ownReader == Reader::narrowDecimal && cell.boundType.isText();
  cell.reader = fitsUnchanged || isDecimalAsText ? ownReader : Reader::converted;
  return true;
}

bool ResultSet::next() {
  // The flag is cleared first, so that the result has ended if this row throws.
  if (!std::exchange(mayHaveMoreRows_, false)) return false;
  hasClampedValue_ = false;

  const bool hasRow = buffer_ ? buffer_->next() : !deferredError_ && advanceStatement();
  if (!hasRow && deferredError_) throw *deferredError_;
  if (!hasRow) return false;

  sqlite3_stmt* const row = buffer_ ? buffer_->currentRow() : statement_.handle();
  int column = 0;
  for (Cell& cell : cells_) read(cell, sqlite3_column_value(row, column++));
  mayHaveMoreRows_ = true;
  rowsRead_++;
  return true;
}

bool ResultSet::advanceStatement() { return std::exchange(hasUnreadRow_, false) || statement_.step(); }

// If the disk is full, the rows that have been appended before cannot be read either.
void ResultSet::appendToBuffer() {
  try {
    buffer_->append(statement_.handle());
  } catch (SqliteFailure& failure) {
    buffer_.reset();
    failure.isInQuery = true;
    throw;
  }
}

void ResultSet::bufferRemainingRows() {
  if (buffer_ || deferredError_) return;

  try {
    if (mayHaveMoreRows_) buffer_.emplace(int(cells_.size()));
    while (mayHaveMoreRows_ && advanceStatement()) appendToBuffer();
  } catch (const SqliteFailure&) {
    sqlite3_reset(statement_.handle());
    throw;
  }
  sqlite3_reset(statement_.handle());
}

void ResultSet::read(Cell& cell, sqlite3_value* stored) {
  if (sqlite3_value_type(stored) == SQLITE_NULL) {
    if (auto* text = std::get_if<std::string>(&cell.value)) cell.spareString = std::move(*text);
    cell.value = std::monostate{};
    return;
  }

  switch (cell.reader) {
    case Reader::integer:
      cell.value = checkedInteger(cell.type, stored);
      break;
    case Reader::money:
      cell.value = std::int64_t(sqlite3_value_int64(stored));
      break;
    case Reader::floating:
      cell.value = sqlite3_value_double(stored);
      break;
    case Reader::dateTime:
      cell.value = toServerDate(sqlite3_value_int64(stored), cell.type);
      break;
    case Reader::smallDateTime:
      cell.value = toServerDate(sqlite3_value_int64(stored), cell.type);
      break;
    case Reader::narrowDecimal:
      cell.string() = formatDecimal({sqlite3_value_int64(stored), cell.type.scale});
      break;
    case Reader::wideDecimal:
      cell.string() = formatDecimal(toDecimal(toDatum(stored), cell.type));
      break;
    case Reader::text:
      readText(cell, blobView(stored));  // SQLite would copy a text to put a zero behind it.
      break;
    case Reader::binary:
      cell.string() = blobView(stored).substr(0, textLimit_);
      if (cell.type.kind == TypeKind::binary && !cell.type.nullable) cell.string().resize(cell.type.length);
      break;
    case Reader::converted:
      readConverted(cell, stored);
      break;
  }
}

void ResultSet::readText(Cell& cell, std::string_view utf8) const {
  std::string& text = cell.string();
  if (isAscii(utf8)) {
    text.assign(utf8);
  } else {
    text = CodePage::active().fromUtf8(utf8);
  }

  if (cell.type.isBlankPadded() && std::ssize(text) < cell.type.length) text.resize(cell.type.length, ' ');
  if (cell.type.kind == TypeKind::text && text.size() > textLimit_) text.resize(textLimit_);
}

void ResultSet::readConverted(Cell& cell, sqlite3_value* stored) {
  const Type& to = cell.boundType;
  if (cell.type.isBinary() && to.isText()) return readText(cell, toHexadecimal(blobView(stored)));

  const Datum original = cell.type.isInteger() ? Datum(checkedInteger(cell.type, stored)) : toDatum(stored);
  ConvertedDatum converted = convertForClient(original, cell.type, to);
  hasClampedValue_ |= converted.isClamped;

  if (to.isText()) {
    readText(cell, std::get<std::string>(converted.value));
  } else if (to.isBinary()) {
    cell.string() = std::move(std::get<Bytes>(converted.value).value);
  } else if (to.isFloat()) {
    cell.value = std::get<double>(converted.value);
  } else if (to.isDate()) {
    cell.value = toServerDate(std::get<std::int64_t>(converted.value), to);
  } else {
    cell.value = std::get<std::int64_t>(converted.value);
  }
}

}  // namespace platform::sqlserver
