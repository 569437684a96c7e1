// What a view and the checks of privileges add to reading a million rows.
#include <cstdlib>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"

namespace {

void fetchAllRows(benchmark::State& state, vm::Transaction& connection, const std::string& select) {
  for (auto _ : state) {
    long rowCount = 0;
    if (connection.prepare(select) && connection.execute()) {
      while (connection.fetch()) rowCount++;
    }
    if (rowCount != oneMillion) state.SkipWithError("wrong number of rows");
  }
}

bool createClerkWithView(vm::Transaction& owner) {
  return owner.run(std::string("create view catalog as ") + ProductDatabase::selectAll) &&
         owner.run("exec sp_addlogin clerk exec sp_adduser clerk grant select on catalog to clerk") && owner.commit();
}

void fetchViewAsClerk(benchmark::State& state) {
  ProductDatabase& database = ProductDatabase::instance();
  static const bool hasClerk = createClerkWithView(database.connection());

  vm::Transaction clerk({.dbms = "MSS", .serverName = database.serverFolder(), .logId = "clerk", .database = "bench"});
  if (!hasClerk || !clerk.connect()) std::abort();
  fetchAllRows(state, clerk, "select * from catalog");
}

void fetchTableAsOwner(benchmark::State& state) {
  fetchAllRows(state, ProductDatabase::instance().connection(), ProductDatabase::selectAll);
}

const Compare throughView({"fetch a view as a user with rights", "the table as dbo", 1.2, fetchViewAsClerk, fetchTableAsOwner});

}  // namespace
