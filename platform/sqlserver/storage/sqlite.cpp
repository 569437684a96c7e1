#include "platform/sqlserver/storage/sqlite.h"

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>
#include <variant>

#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t maxCachedStatements = 60;

std::string enclose(std::string_view text, char quote) {
  std::string result(1, quote);
  for (const char c : text) result.append(c == quote ? 2 : 1, c);
  return result + quote;
}

// `lifetime` is SQLITE_TRANSIENT to copy texts and blobs, or SQLITE_STATIC to borrow them. Parameters are null until they are bound.
void bindParameters(sqlite3_stmt* statement, std::span<const Datum> parameters, sqlite3_destructor_type lifetime) {
  const int count = std::min(int(parameters.size()), sqlite3_bind_parameter_count(statement));
  for (int number = 1; number <= count; number++) {
    const Datum& value = parameters[number - 1];
    if (const auto* integer = std::get_if<std::int64_t>(&value)) {
      sqlite3_bind_int64(statement, number, *integer);
    } else if (const auto* floating = std::get_if<double>(&value)) {
      sqlite3_bind_double(statement, number, *floating);
    } else if (const auto* text = std::get_if<std::string>(&value)) {
      sqlite3_bind_text64(statement, number, text->data(), text->size(), lifetime, SQLITE_UTF8);
    } else if (const auto* bytes = std::get_if<Bytes>(&value)) {
      sqlite3_bind_blob64(statement, number, bytes->value.data(), bytes->value.size(), lifetime);
    }
  }
}

int collate(void* /*userData*/, int sizeA, const void* a, int sizeB, const void* b) {
  return compareTexts({static_cast<const char*>(a), std::size_t(sizeA)}, {static_cast<const char*>(b), std::size_t(sizeB)});
}

// Some versions of SQLite filter the rows of a join by a hash of each text's length, so they miss texts that the collation treats as
// equal although their lengths differ, like 'a' and 'a '. The test interface is the only way to switch that filter off.
// PRAGMA automatic_index = OFF avoids the fault too, but makes every join on columns without an index take quadratic time.
void disableFaultyBloomFilter(sqlite3* handle) {
  constexpr int firstFaultyVersion = 3'038'000;
  constexpr int firstCorrectVersion = 3'042'000;
  constexpr unsigned bloomFilterOptimization = 0x00080000;

  const int version = sqlite3_libversion_number();
  if (version >= firstFaultyVersion && version < firstCorrectVersion) {
    sqlite3_test_control(SQLITE_TESTCTRL_OPTIMIZATIONS, handle, bloomFilterOptimization);
  }
}

// Without the parentheses, a negative number after a minus would start a comment.
std::string numberLiteral(const std::string& digits) { return digits.starts_with('-') ? "(" + digits + ")" : digits; }

std::string blobLiteral(std::string_view bytes) { return "x'" + toHexadecimal(bytes) + "'"; }

}  // namespace

PreparedStatement::PreparedStatement(Sqlite& owner, std::string sql, sqlite3_stmt* statement)
    : owner_(&owner), sql_(std::move(sql)), statement_(statement) {}

PreparedStatement::PreparedStatement(PreparedStatement&& other) noexcept
    : owner_(other.owner_), sql_(std::move(other.sql_)), statement_(std::exchange(other.statement_, nullptr)) {}

PreparedStatement::~PreparedStatement() {
  if (statement_) owner_->returnToCache(std::move(sql_), statement_);
}

bool PreparedStatement::step() {
  errno = 0;
  const int result = sqlite3_step(statement_);
  if (result == SQLITE_ROW || result == SQLITE_DONE) return result == SQLITE_ROW;

  // SQLite does not note the system's error if a COMMIT fails, and would return that of an earlier failure.
  SqliteFailure failure = owner_->lastFailure(errno != 0 ? errno : sqlite3_system_errno(owner_->handle()));

  // SQLite also says of a COMMIT that it only reads.
  failure.isInQuery = sqlite3_column_count(statement_) > 0 && sqlite3_stmt_readonly(statement_);
  throw failure;
}

std::string PreparedStatement::text(int column) const { return std::string(textView(sqlite3_column_value(statement_, column))); }
Datum PreparedStatement::datum(int column) const { return toDatum(sqlite3_column_value(statement_, column)); }

Sqlite::Sqlite(const std::string& file) {
  constexpr int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_URI;
  if (sqlite3_open_v2(file.c_str(), &handle_, flags, nullptr) != SQLITE_OK) {
    const SqliteFailure failure = lastFailure();
    sqlite3_close_v2(handle_);
    throw failure;
  }

  sqlite3_extended_result_codes(handle_, /*onoff=*/1);

  // Older files have the second name.
  for (const char* name : {"dictionary", "tsql"}) sqlite3_create_collation(handle_, name, SQLITE_UTF8, nullptr, collate);
  disableFaultyBloomFilter(handle_);
}

Sqlite::~Sqlite() {
  clearStatementCache();
  sqlite3_close_v2(handle_);
}

void Sqlite::clearStatementCache() {
  for (const CachedStatement& cached : cache_) sqlite3_finalize(cached.statement);
  cache_.clear();
}

PreparedStatement Sqlite::query(std::string_view sql, std::initializer_list<Datum> parameters) {
  PreparedStatement statement = prepare(sql);
  bindParameters(statement.handle(), {parameters.begin(), parameters.size()}, SQLITE_TRANSIENT);
  return statement;
}

PreparedStatement Sqlite::queryBorrowing(std::string_view sql, std::span<const Datum> parameters) {
  PreparedStatement statement = prepare(sql);
  bindParameters(statement.handle(), parameters, SQLITE_STATIC);
  return statement;
}

void Sqlite::run(std::string_view sql, std::initializer_list<Datum> parameters) {
  PreparedStatement statement = query(sql, parameters);
  while (statement.step()) {}
}

PreparedStatement Sqlite::prepare(std::string_view sql) {
  const auto cached = std::ranges::find(cache_, sql, &CachedStatement::sql);
  if (cached != cache_.end()) {
    PreparedStatement statement(*this, std::move(cached->sql), cached->statement);
    cache_.erase(cached);
    return statement;
  }

  sqlite3_stmt* statement = nullptr;
  if (sqlite3_prepare_v3(handle_, sql.data(), int(sql.size()), SQLITE_PREPARE_PERSISTENT, &statement, nullptr) != SQLITE_OK) {
    // Until it runs, every statement only reads the schema.
    SqliteFailure failure = lastFailure();
    failure.isInQuery = true;
    throw failure;
  }
  return {*this, std::string(sql), statement};
}

void Sqlite::returnToCache(std::string sql, sqlite3_stmt* statement) {
  sqlite3_reset(statement);
  sqlite3_clear_bindings(statement);
  cache_.push_front({std::move(sql), statement});

  if (cache_.size() > maxCachedStatements) {
    sqlite3_finalize(cache_.back().statement);
    cache_.pop_back();
  }
}

SqliteFailure Sqlite::lastFailure() const { return lastFailure(sqlite3_system_errno(handle_)); }

// SQLite's text for a failure of the operating system does not name the cause, such as a limit on the size of files.
SqliteFailure Sqlite::lastFailure(int systemError) const {
  SqliteFailure failure{sqlite3_extended_errcode(handle_), sqlite3_errmsg(handle_)};
  const int primaryCode = failure.code & 0xff;
  const bool isSystemFailure = primaryCode == SQLITE_IOERR || primaryCode == SQLITE_CANTOPEN;
  if (isSystemFailure && systemError != 0) failure.text += ": " + std::generic_category().message(systemError);
  if (isSystemFailure && systemError == EFBIG) failure.text += " (the limit is that of ulimit -f or of the disk's format)";
  return failure;
}

Datum toDatum(sqlite3_value* value) {
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      return std::int64_t(sqlite3_value_int64(value));
    case SQLITE_FLOAT:
      return sqlite3_value_double(value);
    case SQLITE_TEXT:
      return std::string(textView(value));
    case SQLITE_BLOB:
      return Bytes{std::string(blobView(value))};
    default:
      return {};
  }
}

std::string quoteIdentifier(std::string_view name) { return enclose(name, '"'); }

std::vector<std::string> quoteIdentifiers(const std::vector<std::string>& names, const std::string& prefix) {
  std::vector<std::string> quoted;
  for (const std::string& name : names) quoted.push_back(prefix + quoteIdentifier(name));
  return quoted;
}

std::string sqlLiteral(const Datum& value) {
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return numberLiteral(std::to_string(*integer));
  if (const auto* bytes = std::get_if<Bytes>(&value)) return blobLiteral(bytes->value);

  if (const auto* floating = std::get_if<double>(&value)) {
    const std::string digits = formatFloat(*floating);
    const bool looksLikeInteger = digits.find_first_of(".e") == std::string::npos;
    return numberLiteral(looksLikeInteger ? digits + ".0" : digits);
  }

  if (const auto* text = std::get_if<std::string>(&value)) {
    // A zero byte would end the statement.
    const bool hasZeroByte = text->find('\0') != std::string::npos;
    return hasZeroByte ? "CAST(" + blobLiteral(*text) + " AS TEXT)" : enclose(*text, '\'');
  }
  return "NULL";
}

}  // namespace platform::sqlserver
