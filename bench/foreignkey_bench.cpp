// What foreign keys cost in large tables, and in databases with many tables.
#include <cstdlib>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"

namespace {

// Of each two customers, one has an order.
template <int orderCount>
vm::Transaction& connectionWithOrders() {
  vm::Transaction& database = ProductDatabase::instance().connection();
  const std::string count = std::to_string(orderCount);
  static const bool isCreated =
      database.run("create table customers" + count + " (id int not null primary key)") &&
      database.run("create table orders" + count + " (customer int not null references customers" + count + ")") &&
      database.run("insert customers" + count + " select id from products where id < 2 * " + count) &&
      database.run("insert orders" + count + " select id from products where id < " + count) && database.commit();
  if (!isCreated) std::abort();
  return database;
}

// The time must grow with the number of rows, and not with its square.
template <int orderCount>
void deleteCustomersWithoutOrders(benchmark::State& state) {
  vm::Transaction& database = connectionWithOrders<orderCount>();
  const std::string count = std::to_string(orderCount);
  for (auto _ : state) {
    const bool isDeleted = database.run("delete customers" + count + " where id >= " + count);
    if (!isDeleted || database.rowsAffected() != orderCount) state.SkipWithError("the customers were not deleted");
    database.rollback();
  }
}

const Compare deletingParents({"delete 10,000 rows to which a foreign key refers", "1,000 rows", 25, deleteCustomersWithoutOrders<10'000>,
                               deleteCustomersWithoutOrders<1'000>});

vm::Transaction& connectionWithManyTables() {
  constexpr int tableCount = 500;
  vm::Transaction& database = ProductDatabase::instance().connection();
  static const bool isCreated = [&] {
    bool isDone = database.run("create table referred (id int not null primary key)");
    for (int number = 0; number < tableCount; number++) {
      const std::string columns = " (id int not null primary key, other int not null references referred)";
      isDone = isDone && database.run("create table referring" + std::to_string(number) + columns);
    }
    return isDone && database.commit();
  }();
  if (!isCreated) std::abort();
  return database;
}

void readKeys(benchmark::State& state, const std::string& procedureCall) {
  vm::Transaction& database = connectionWithManyTables();
  for (auto _ : state) {
    const bool hasKey = database.prepare(procedureCall) && database.execute() && database.fetch();
    if (!hasKey || database.fetch()) state.SkipWithError("the table must have one key");
  }
}

void readForeignKey(benchmark::State& state) { readKeys(state, "sp_fkeys @fktable_name = referring7"); }
void readPrimaryKey(benchmark::State& state) { readKeys(state, "sp_pkeys referring7"); }

const Compare readingForeignKeys({"read the foreign key of one of 500 tables", "its primary key", 10, readForeignKey, readPrimaryKey});

}  // namespace
