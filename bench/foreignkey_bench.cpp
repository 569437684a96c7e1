// Deleting rows of a table to which a foreign key refers. The time must grow with the number of rows, and not with its square.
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

}  // namespace
