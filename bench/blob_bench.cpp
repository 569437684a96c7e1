// Writing a value of 32 MB, committing it and reading it back, as an image and as a text.
#include <cstddef>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"

namespace {

// The value contains every byte value, so that as a text it needs a real conversion.
const std::string& largeValue() {
  static const std::string value = [] {
    std::string bytes(std::size_t(32) << 20, '\0');
    for (std::size_t i = 0; i < bytes.size(); i++) bytes[i] = char(i);
    return bytes;
  }();
  return value;
}

// Creates the table anew, with one row whose value is null. This is not measured.
void resetBlobTable(benchmark::State& state, const std::string& type) {
  state.PauseTiming();
  vm::Transaction& database = ProductDatabase::instance().connection();
  database.run("drop table large");
  const bool isReady = database.run("create table large (id int not null, body " + type + " null) insert large values (1, null)");
  if (!isReady || !database.commit()) state.SkipWithError("the table cannot be created");
  state.ResumeTiming();
}

void roundTripWithDriver(benchmark::State& state, const std::string& type) {
  vm::Transaction& database = ProductDatabase::instance().connection();
  const std::string& value = largeValue();
  for (auto _ : state) {
    resetBlobTable(state, type);
    const bool isWritten = database.updateBlob("large", "body", "where id = 1", value) && database.commit();
    if (!isWritten || database.selectBlob("body", "from large where id = 1") != value) state.SkipWithError("the value has changed");
  }
  database.commit();
}

void roundTripWithSqlite(benchmark::State& state) {
  sqlite3* database = nullptr;
  sqlite3_open(ProductDatabase::instance().sqliteFile().c_str(), &database);
  const std::string& value = largeValue();

  for (auto _ : state) {
    resetBlobTable(state, "image");
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, "update large set body = ? where id = 1", -1, &statement, nullptr);
    sqlite3_bind_blob(statement, 1, value.data(), int(value.size()), SQLITE_STATIC);
    sqlite3_step(statement);
    sqlite3_finalize(statement);

    sqlite3_prepare_v2(database, "select body from large where id = 1", -1, &statement, nullptr);
    sqlite3_step(statement);
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, 0));
    if (!bytes || std::string(bytes, sqlite3_column_bytes(statement, 0)) != value) state.SkipWithError("the value has changed");
    sqlite3_finalize(statement);
  }
  sqlite3_close(database);
}

void roundTripImage(benchmark::State& state) { roundTripWithDriver(state, "image"); }
void roundTripText(benchmark::State& state) { roundTripWithDriver(state, "text"); }

const Compare largeImage({"write and read an image of 32 MB", "bare SQLite", 2, roundTripImage, roundTripWithSqlite});
const Compare largeText({"write and read a text of 32 MB", "bare SQLite", 3, roundTripText, roundTripWithSqlite});

}  // namespace
