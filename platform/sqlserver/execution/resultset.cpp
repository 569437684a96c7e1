#include "platform/sqlserver/execution/resultset.h"

#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

std::string& textOf(Value& value, std::string& spare) {
  if (auto* text = std::get_if<std::string>(&value)) return *text;
  return value.emplace<std::string>(std::move(spare));
}

constexpr std::pair<Bind, TypeKind> kindsOfBinds[] = {{Bind::tinyInt, TypeKind::tinyInt},
                                                      {Bind::smallInt, TypeKind::smallInt},
                                                      {Bind::integer, TypeKind::integer},
                                                      {Bind::chars, TypeKind::text},
                                                      {Bind::binary, TypeKind::image},
                                                      {Bind::dateTime, TypeKind::dateTime},
                                                      {Bind::money, TypeKind::money},
                                                      {Bind::float8, TypeKind::floating},
                                                      {Bind::text, TypeKind::text},
                                                      {Bind::varBinary, TypeKind::image},
                                                      {Bind::float4, TypeKind::real},
                                                      {Bind::smallMoney, TypeKind::smallMoney},
                                                      {Bind::smallDateTime, TypeKind::smallDateTime}};

Datum datumOf(sqlite3_value* value) {
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      return sqlite3_value_int64(value);
    case SQLITE_FLOAT:
      return sqlite3_value_double(value);
    case SQLITE_TEXT:
      return std::string(reinterpret_cast<const char*>(sqlite3_value_text(value)), sqlite3_value_bytes(value));
    case SQLITE_BLOB: {
      const char* bytes = static_cast<const char*>(sqlite3_value_blob(value));
      return Bytes{bytes ? std::string(bytes, sqlite3_value_bytes(value)) : std::string()};
    }
    default:
      return {};
  }
}

// SQLite calculates with 64 bits.
std::int64_t wholeNumber(const Type& type, sqlite3_value* value) {
  const std::int64_t number = sqlite3_value_int64(value);
  const TypeInfo& limits = info(type.kind);
  if (number < limits.smallest || number > limits.largest) throw ServerError(8115, {typeName(type)});
  return number;
}

// What comes nearest to a number that does not fit.
Datum nearest(const Datum& value, const Type& from, const Type& to) {
  const TypeInfo& limits = info(to.kind);
  const double number = from.isNumber() ? toFloat(value, from) : 0;
  if (to.isReal()) return number < 0 ? -3.4028234663852886e38 : 3.4028234663852886e38;
  return number < 0 ? limits.smallest : limits.largest;
}

ServerDate dateOf(std::int64_t ticks) {
  const std::int64_t day = dayOf(ticks);
  return {std::int32_t(day), std::uint32_t(ticks - day * ticksPerDay)};
}
ServerDate smallDateOf(std::int64_t minutes) { return {std::int32_t(minutes / 1440), std::uint32_t(minutes % 1440)}; }

}  // namespace

ResultSet::ResultSet(PreparedStatement statement, std::vector<ResultColumn> columns, std::size_t textLimit)
    : statement_(std::move(statement)), textLimit_(textLimit) {
  for (const ResultColumn& column : columns) {
    Cell& cell = cells_.emplace_back();
    cell.type = column.type;
    cell.reading = readingOf(column.type);
  }
  waiting_ = statement_.step();
}

ResultSet::Reading ResultSet::readingOf(const Type& type) {
  if (type.isWhole()) return Reading::whole;
  if (type.isMoney()) return Reading::money;
  if (type.isDecimal()) return type.isWide() ? Reading::wideDecimal : Reading::narrowDecimal;
  if (type.isReal()) return Reading::real;
  if (type.isDate()) return type.kind == TypeKind::dateTime ? Reading::dateTime : Reading::smallDateTime;
  return type.isText() ? Reading::text : Reading::bytes;
}

bool ResultSet::bind(int column, Bind as) {
  const auto* found = std::find_if(std::begin(kindsOfBinds), std::end(kindsOfBinds), [&](const auto& row) { return row.first == as; });
  if (column < 1 || std::size_t(column) > cells_.size() || found == std::end(kindsOfBinds)) return false;
  Cell& cell = cells_[column - 1];
  cell.wanted = typeOf(found->second);
  const Reading own = readingOf(cell.type);
  const bool asItIs =
      own == readingOf(cell.wanted) && (own != Reading::whole || info(cell.type.kind).rank <= info(cell.wanted.kind).rank) &&
      (own != Reading::money || cell.wanted.kind == TypeKind::money) && (own != Reading::real || cell.wanted.kind == TypeKind::floating);
  cell.reading = asItIs || (own == Reading::narrowDecimal && cell.wanted.isText()) ? own : Reading::converted;
  return true;
}

bool ResultSet::next() {
  if (!std::exchange(waiting_, false)) return false;  // and nothing waits when this row fails
  didNotFit_ = false;
  if (isKept_) {
    if (kept_.empty()) throw *std::exchange(later_, {});
    const auto row = std::move(kept_.front());
    kept_.pop_front();
    for (std::size_t i = 0; i < cells_.size(); i++) read(cells_[i], row[i].get());
    waiting_ = !kept_.empty() || later_;
  } else {
    if (!std::exchange(first_, false) && !statement_.step()) return false;
    sqlite3_stmt* const statement = statement_.get();
    int column = 0;
    for (Cell& cell : cells_) read(cell, sqlite3_column_value(statement, column++));
    waiting_ = true;
  }
  count_++;
  return true;
}

void ResultSet::keep() {
  if (!waiting_ || isKept_) return;
  isKept_ = true;
  if (!first_) waiting_ = statement_.step();
  while (waiting_) {
    auto& row = kept_.emplace_back();
    for (std::size_t i = 0; i < cells_.size(); i++)
      row.emplace_back(sqlite3_value_dup(sqlite3_column_value(statement_.get(), int(i))), sqlite3_value_free);
    waiting_ = statement_.step();
  }
  sqlite3_reset(statement_.get());
  waiting_ = !kept_.empty();
}

void ResultSet::read(Cell& cell, sqlite3_value* value) {
  if (sqlite3_value_type(value) == SQLITE_NULL) {
    if (auto* text = std::get_if<std::string>(&cell.value)) cell.spare = std::move(*text);
    cell.value = std::monostate{};
    return;
  }
  switch (cell.reading) {
    case Reading::whole:
      cell.value = wholeNumber(cell.type, value);
      return;
    case Reading::money:
      cell.value = std::int64_t(sqlite3_value_int64(value));
      return;
    case Reading::real:
      cell.value = sqlite3_value_double(value);
      return;
    case Reading::dateTime:
      cell.value = dateOf(sqlite3_value_int64(value));
      return;
    case Reading::smallDateTime:
      cell.value = smallDateOf(sqlite3_value_int64(value));
      return;
    case Reading::narrowDecimal:
      textOf(cell.value, cell.spare) = formatDecimal({sqlite3_value_int64(value), cell.type.scale});
      return;
    case Reading::wideDecimal:
      textOf(cell.value, cell.spare) = formatDecimal(toDecimal(datumOf(value), cell.type));
      return;
    case Reading::text: {
      const char* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
      return readText(cell, {text, std::size_t(sqlite3_value_bytes(value))});
    }
    case Reading::bytes: {
      const char* bytes = static_cast<const char*>(sqlite3_value_blob(value));
      std::string& text = textOf(cell.value, cell.spare);
      text.assign(bytes ? bytes : "", bytes ? std::min(std::size_t(sqlite3_value_bytes(value)), textLimit_) : 0);
      if (cell.type.kind == TypeKind::binary && !cell.type.nullable) text.resize(cell.type.length);
      return;
    }
    case Reading::converted:
      return readConverted(cell, value);
  }
}

void ResultSet::readText(Cell& cell, std::string_view utf8) const {
  std::string& text = textOf(cell.value, cell.spare);
  if (isAscii(utf8)) {
    text.assign(utf8);
  } else {
    text = CodePage::active().fromUtf8(utf8);
  }
  if (cell.type.isPadded() && text.size() < std::size_t(cell.type.length)) text.resize(cell.type.length, ' ');
  if (cell.type.kind == TypeKind::text && text.size() > textLimit_) text.resize(textLimit_);
}

void ResultSet::readConverted(Cell& cell, sqlite3_value* value) {
  const Datum datum = cell.type.isWhole() ? Datum(wholeNumber(cell.type, value)) : datumOf(value);
  Datum converted;
  try {
    const bool fromBytes = cell.type.isBytes() && cell.wanted.isText();
    const Type from = fromBytes ? typeOf(TypeKind::timestamp) : cell.type;  // as hexadecimal digits
    converted = convert(datum, from, cell.wanted);
  } catch (const ServerError& error) {
    if (!cell.wanted.isNumber() || !cell.type.isNumber()) throw;
    didNotFit_ = true;
    converted = nearest(datum, cell.type, cell.wanted);
  }
  if (const auto* text = std::get_if<std::string>(&converted)) return readText(cell, *text);
  if (auto* bytes = std::get_if<Bytes>(&converted)) {
    textOf(cell.value, cell.spare) = std::move(bytes->value);
  } else if (const auto* real = std::get_if<double>(&converted)) {
    cell.value = *real;
  } else if (cell.wanted.isDate()) {
    const std::int64_t number = std::get<std::int64_t>(converted);
    cell.value = cell.wanted.kind == TypeKind::dateTime ? dateOf(number) : smallDateOf(number);
  } else {
    cell.value = std::get<std::int64_t>(converted);
  }
}

}  // namespace platform::sqlserver
