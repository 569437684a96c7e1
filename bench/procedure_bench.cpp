// The cost of going through a stored procedure or a view, compared with using the table directly.
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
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

// The database of products with a procedure, a view, and a user who may read only that view.
struct ProcedureDatabase {
  vm::Transaction& owner = ProductDatabase::instance().connection();
  vm::Transaction reader{{.dbms = "MSS",
                          .serverName = std::filesystem::path(ProductDatabase::instance().sqliteFile()).parent_path(),
                          .logId = "reader",
                          .logPass = "bench",
                          .database = "bench"}};

  ProcedureDatabase() {
    const std::string batches[] = {
        "create table stocks (id int not null primary key, stock int not null) insert stocks select id, 0 from products where id <= " +
            std::to_string(callCount),
        "create procedure set_stock @id int, @stock int as update stocks set stock = @stock where id = @id",
        std::string("create view product_list as ") + ProductDatabase::selectAll,
        "exec sp_addlogin reader, bench",
        "exec sp_adduser reader",
        "grant select on product_list to reader",
    };
    for (const std::string& batch : batches) requireSuccess(owner, owner.run(batch) && owner.commit());
    requireSuccess(reader, reader.connect());
  }

  static ProcedureDatabase& instance() {
    static ProcedureDatabase database;
    return database;
  }
};

void updateThroughProcedure(benchmark::State& state) {
  vm::Transaction& database = ProcedureDatabase::instance().owner;
  for (auto _ : state) {
    for (std::int64_t id = 1; id <= callCount; id++) {
      std::vector<DbProcArg> arguments = {{id}, {id + 1}};
      requireSuccess(database, database.callProc("set_stock", arguments));
    }
    database.rollback();
  }
}

void updateDirectly(benchmark::State& state) {
  vm::Transaction& database = ProcedureDatabase::instance().owner;
  for (auto _ : state) {
    for (std::int64_t id = 1; id <= callCount; id++)
      requireSuccess(database, database.run("update stocks set stock = " + std::to_string(id + 1) + " where id = " + std::to_string(id)));
    database.rollback();
  }
}

void fetchAllRows(benchmark::State& state, vm::Transaction& database, const char* sql) {
  for (auto _ : state) {
    long rowCount = 0;
    requireSuccess(database, database.prepare(sql) && database.execute());
    while (database.fetch()) rowCount++;
    if (rowCount != oneMillion) state.SkipWithError("wrong number of rows");
  }
}

void fetchViewAsUser(benchmark::State& state) { fetchAllRows(state, ProcedureDatabase::instance().reader, "select * from product_list"); }
void fetchTableAsOwner(benchmark::State& state) { fetchAllRows(state, ProcedureDatabase::instance().owner, ProductDatabase::selectAll); }

const Compare calling({"10,000 calls of a procedure", "its UPDATE sent directly", 2, updateThroughProcedure, updateDirectly});
const Compare viewing({"a million rows of a view, as a user", "the table as dbo", 1.2, fetchViewAsUser, fetchTableAsOwner});

}  // namespace
