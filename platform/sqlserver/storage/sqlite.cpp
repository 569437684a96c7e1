#include "platform/sqlserver/storage/sqlite.h"

#include "platform/sqlserver/values/convert.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t mostKept = 60;

std::string doubled(std::string_view text, char quote) {
  std::string result(1, quote);
  for (const char c : text) {
    result += c;
    if (c == quote) result += c;
  }
  return result + quote;
}

void bindValue(sqlite3_stmt* statement, int place, const Datum& value, sqlite3_destructor_type life) {
  if (const auto* number = std::get_if<std::int64_t>(&value)) sqlite3_bind_int64(statement, place, *number);
  if (const auto* real = std::get_if<double>(&value)) sqlite3_bind_double(statement, place, *real);
  if (const auto* text = std::get_if<std::string>(&value))
    sqlite3_bind_text64(statement, place, text->data(), text->size(), life, SQLITE_UTF8);
  if (const auto* bytes = std::get_if<Bytes>(&value)) sqlite3_bind_blob64(statement, place, bytes->value.data(), bytes->value.size(), life);
}

}  // namespace

PreparedStatement::~PreparedStatement() {
  if (statement_) owner_->giveBack(std::move(sql_), statement_);
}

void PreparedStatement::bind(int place, const Datum& value) { bindValue(statement_, place, value, SQLITE_STATIC); }

bool PreparedStatement::step() {
  const int result = sqlite3_step(statement_);
  if (result == SQLITE_ROW) return true;
  if (result != SQLITE_DONE) owner_->fail();
  return false;
}

std::string PreparedStatement::text(int column) const {
  const char* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  return text ? std::string(text, sqlite3_column_bytes(statement_, column)) : std::string();
}

Sqlite::Sqlite(const std::string& file) {
  const int result = sqlite3_open_v2(file.c_str(), &handle_, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
  if (result != SQLITE_OK) {
    const SqliteFailure failure{result, sqlite3_errmsg(handle_)};
    sqlite3_close_v2(handle_);
    throw failure;
  }
  sqlite3_extended_result_codes(handle_, 1);
}

Sqlite::~Sqlite() {
  for (const auto& [sql, statement] : kept_) sqlite3_finalize(statement);
  sqlite3_close_v2(handle_);
}

void Sqlite::fail() const { throw SqliteFailure{sqlite3_extended_errcode(handle_), sqlite3_errmsg(handle_)}; }

PreparedStatement Sqlite::compile(std::string_view sql) {
  for (auto kept = kept_.begin(); kept != kept_.end(); ++kept) {
    if (kept->first != sql) continue;
    PreparedStatement found(*this, std::move(kept->first), kept->second);
    kept_.erase(kept);
    return found;
  }
  sqlite3_stmt* statement = nullptr;
  if (sqlite3_prepare_v3(handle_, sql.data(), int(sql.size()), SQLITE_PREPARE_PERSISTENT, &statement, nullptr) != SQLITE_OK) fail();
  return {*this, std::string(sql), statement};
}

void Sqlite::giveBack(std::string sql, sqlite3_stmt* statement) {
  sqlite3_reset(statement);
  sqlite3_clear_bindings(statement);
  kept_.emplace_front(std::move(sql), statement);
  if (kept_.size() <= mostKept) return;
  sqlite3_finalize(kept_.back().second);
  kept_.pop_back();
}

PreparedStatement Sqlite::query(std::string_view sql, std::initializer_list<Datum> values) {
  PreparedStatement statement = compile(sql);
  int place = 0;
  for (const Datum& value : values) bindValue(statement.get(), ++place, value, SQLITE_TRANSIENT);
  return statement;
}

void Sqlite::run(std::string_view sql, std::initializer_list<Datum> values) {
  PreparedStatement statement = query(sql, values);
  while (statement.step()) {}
}

std::string quoteIdentifier(std::string_view name) { return doubled(name, '"'); }

std::string literal(const Datum& value) {
  if (const auto* number = std::get_if<std::int64_t>(&value)) return std::to_string(*number);
  if (const auto* real = std::get_if<double>(&value)) {
    const std::string text = formatFloat(*real);
    return text.find_first_of(".e") == std::string::npos ? text + ".0" : text;
  }
  if (const auto* text = std::get_if<std::string>(&value)) return doubled(*text, '\'');
  const auto* bytes = std::get_if<Bytes>(&value);
  if (!bytes) return "NULL";
  constexpr char digits[] = "0123456789abcdef";
  std::string hex = "x'";
  for (const char c : bytes->value) hex += {digits[std::uint8_t(c) >> 4], digits[c & 15]};
  return hex + "'";
}

}  // namespace platform::sqlserver
