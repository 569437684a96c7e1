// The cost of going through a stored procedure, compared with sending its statement directly.
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"

namespace {

constexpr std::int64_t callCount = 10000;

void requireSuccess(vm::Transaction& database, bool succeeded) {
  if (succeeded) return;
  std::fprintf(stderr, "%s\n", database.message().c_str());
  std::abort();
}

vm::Transaction& connectionWithProcedure() {
  vm::Transaction& database = ProductDatabase::instance().connection();
  static const bool isCreated =
      database.run("create table stocks (id int not null primary key, stock int not null)") &&
      database.run("insert stocks select id, 0 from products where id <= " + std::to_string(callCount)) &&
      database.run("create procedure set_stock @id int, @stock int as update stocks set stock = @stock where id = @id") &&
      database.commit();
  requireSuccess(database, isCreated);
  return database;
}

void updateThroughProcedure(benchmark::State& state) {
  vm::Transaction& database = connectionWithProcedure();
  for (auto _ : state) {
    for (std::int64_t id = 1; id <= callCount; id++) {
      std::vector<DbProcArg> arguments = {{id}, {id + 1}};
      requireSuccess(database, database.callProc("set_stock", arguments));
    }
    database.rollback();
  }
}

void updateDirectly(benchmark::State& state) {
  vm::Transaction& database = connectionWithProcedure();
  for (auto _ : state) {
    for (std::int64_t id = 1; id <= callCount; id++)
      requireSuccess(database, database.run("update stocks set stock = " + std::to_string(id + 1) + " where id = " + std::to_string(id)));
    database.rollback();
  }
}

const Compare callingProcedure({"10,000 calls of a procedure", "its UPDATE sent directly", 2, updateThroughProcedure, updateDirectly});

}  // namespace
