// Reading 100,000 rows from a server on the network: into a Vantile, and with nothing but the library for this protocol.
#include <sybdb.h>
#include <sybfront.h>

#include <string>

#include "bench/bench.h"
#include "bench/productvantile.h"
#include "bench/support.h"
#include "hostapi/database/transaction.h"
#include "platform/sqlserver/testing/testlistener.h"
#include "vantile/rows/database/retrieve.h"

namespace {

constexpr long hundredThousand = 100000;
constexpr const char* firstRows = " where id < 100000";

const platform::sqlserver::TestListener& productListener() {
  static const platform::sqlserver::TestListener listener(ProductDatabase::instance().serverFolder());
  return listener;
}

void retrieveFromNetwork(benchmark::State& state) {
  const auto login = productListener().administrator();
  vm::Transaction connection(
      {.dbms = "MSS", .serverName = productListener().address(), .logId = login.user, .logPass = login.password, .database = "bench"});
  if (!connection.connect()) return state.SkipWithError(connection.message().c_str());

  const auto vantile = makeProductVantile(connection, firstRows);
  for (auto _ : state) {
    if (vn::retrievalOf(*vantile).start({}, /*yields=*/false) != hundredThousand) state.SkipWithError("wrong number of rows");
  }
}

// Copies each value, as a program must before it reads the next row.
long readRows(DBPROCESS* process) {
  long count = 0;
  std::string value;
  for (; dbnextrow(process) == REG_ROW; count++) {
    for (int column = 1; column <= ProductDatabase::columnCount; column++) {
      const BYTE* const bytes = dbdata(process, column);
      if (bytes) value.assign(reinterpret_cast<const char*>(bytes), std::size_t(dbdatlen(process, column)));
    }
  }
  return count;
}

void readWithLibrary(benchmark::State& state) {
  const auto login = productListener().administrator();
  dbinit();
  LOGINREC* const record = dblogin();
  DBSETLUSER(record, login.user.c_str());
  DBSETLPWD(record, login.password.c_str());
  DBSETLCHARSET(record, "UTF-8");
  DBPROCESS* const process = dbopen(record, productListener().address().c_str());
  dbloginfree(record);
  if (!process) return state.SkipWithError("no connection");

  std::string select = ProductDatabase::selectAll;
  select += firstRows;
  dbuse(process, "bench");
  for (auto _ : state) {
    dbcmd(process, select.c_str());
    const bool hasResult = dbsqlexec(process) == SUCCEED && dbresults(process) == SUCCEED;
    if (!hasResult || readRows(process) != hundredThousand) state.SkipWithError("wrong number of rows");
    dbcancel(process);
  }
  dbclose(process);
}

const Compare retrievingOverNetwork({"retrieve 100,000 rows over the network", "bare libsybdb", 1.5, retrieveFromNetwork, readWithLibrary});

}  // namespace
