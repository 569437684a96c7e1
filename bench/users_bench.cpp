// Several programs that work on one database at the same time, each of them a process of its own.
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"

namespace {

// What a user does in one iteration.
struct Workload {
  int reports;
  int saves;
};
constexpr Workload reportsAndSaves{.reports = 100, .saves = 100};
constexpr Workload onlySaves{.reports = 0, .saves = 200};

constexpr int orderCount = 20000;
constexpr int ordersPerCustomer = 200;

std::string reportSql(int customer) {
  return "select id, customer, amount, note from orders where customer = " + std::to_string(customer) + " order by amount";
}

std::string saveSql(int order) {
  const std::string id = std::to_string(order);
  return "update orders set amount = amount + 1 where id = " + id + " and customer = " + std::to_string(order / ordersPerCustomer);
}

// One user's connection to the database.
class User {
 public:
  virtual ~User() = default;

  // These return false on failure.
  virtual bool report(int customer) = 0;
  virtual bool save(int order) = 0;
};

class DriverUser : public User {
 public:
  explicit DriverUser(const std::string& folder)
      : database_({.dbms = "MSS", .serverName = folder, .database = "firm", .dbParm = "secure=1"}) {
    database_.connect();
  }

  bool report(int customer) override {
    int rowCount = 0;
    if (!database_.prepare(reportSql(customer)) || !database_.execute()) return false;
    while (database_.fetch()) rowCount++;
    return rowCount == ordersPerCustomer && database_.commit();
  }

  bool save(int order) override { return database_.run(saveSql(order)) && database_.rowsAffected() == 1 && database_.commit(); }

 private:
  vm::Transaction database_;
};

class SqliteUser : public User {
 public:
  explicit SqliteUser(const std::string& folder) {
    constexpr int lockTimeout = 10000;
    sqlite3_open((folder + "/plain.db").c_str(), &database_);
    sqlite3_busy_timeout(database_, lockTimeout);
  }
  ~SqliteUser() override { sqlite3_close(database_); }

  bool report(int customer) override {
    sqlite3_stmt* select = nullptr;
    sqlite3_prepare_v2(database_, reportSql(customer).c_str(), -1, &select, nullptr);
    int rowCount = 0;
    std::string note;
    for (; sqlite3_step(select) == SQLITE_ROW; rowCount++) {
      for (int column = 0; column < 3; column++) benchmark::DoNotOptimize(sqlite3_column_int64(select, column));
      note = reinterpret_cast<const char*>(sqlite3_column_text(select, 3));
    }
    sqlite3_finalize(select);
    return rowCount == ordersPerCustomer;
  }

  bool save(int order) override {
    return run("begin immediate") && run(saveSql(order)) && sqlite3_changes(database_) == 1 && run("commit");
  }

 private:
  bool run(const std::string& sql) { return sqlite3_exec(database_, sql.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK; }

  sqlite3* database_ = nullptr;
};

// The same table twice: in a database of the embedded server, and in a plain SQLite database in WAL mode.
class FirmDatabases {
 public:
  // The databases are created on first use and removed when the program ends.
  static const std::string& folder() {
    static const FirmDatabases databases;
    return databases.folder_;
  }

 private:
  FirmDatabases() : folder_(temporaryFile("vantile-users-XXXXXX")) {
    if (!mkdtemp(folder_.data())) std::abort();

    const std::string createTable =
        "create table orders (id int not null primary key, customer int not null, amount int not null, note varchar(40) not null) "
        "create index customer on orders (customer) ";
    vm::Transaction server({.dbms = "MSS", .serverName = folder_, .dbParm = "secure=1"});
    vm::Transaction firm({.dbms = "MSS", .serverName = folder_, .database = "firm", .dbParm = "secure=1"});
    if (!server.connect() || !server.run("create database firm") || !firm.connect() || !firm.run(createTable)) std::abort();

    sqlite3* plain = nullptr;
    sqlite3_open((folder_ + "/plain.db").c_str(), &plain);
    std::string script = "pragma journal_mode = wal; " + createTable;
    script.insert(script.find("create index"), ";");
    run(plain, script + "; begin");

    for (int id = 0; id < orderCount; id++) {
      const std::string values = std::to_string(id) + ", " + std::to_string(id / ordersPerCustomer) + ", " + std::to_string(id % 97);
      const std::string insert = "insert into orders values (" + values + ", 'A note about this order')";
      if (!firm.run(insert)) std::abort();
      run(plain, insert);
    }
    if (!firm.commit()) std::abort();
    run(plain, "commit");
    sqlite3_close(plain);
  }

  ~FirmDatabases() {
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
  }

  static void run(sqlite3* database, const std::string& sql) {
    if (sqlite3_exec(database, sql.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK) std::abort();
  }

  std::string folder_;
};

// Processes that each do their workload once for every byte they read.
template <typename AnyUser>
class UserProcesses {
 public:
  UserProcesses(int count, const Workload& workload) : count_(count) {
    const std::string& folder = FirmDatabases::folder();
    if (pipe(orders_.data()) != 0 || pipe(results_.data()) != 0) std::abort();
    for (int number = 0; number < count; number++) {
      if (fork() == 0) runUser(folder, number, workload);
    }
    close(orders_[0]);
    close(results_[1]);
    readResults();
  }

  ~UserProcesses() {
    close(orders_[1]);
    close(results_[0]);
    for (int number = 0; number < count_; number++) wait(nullptr);
  }

  // Returns false if anything has failed.
  bool workOnce() {
    const std::string order(count_, 'x');
    return write(orders_[1], order.data(), order.size()) == count_ && readResults();
  }

 private:
  bool readResults() {
    bool hasSucceeded = true;
    for (int number = 0; number < count_; number++) {
      char result = 0;
      if (read(results_[0], &result, 1) != 1 || result != 'x') hasSucceeded = false;
    }
    return hasSucceeded;
  }

  [[noreturn]] void runUser(const std::string& folder, int number, const Workload& workload) {
    close(orders_[1]);
    {
      AnyUser user(folder);
      std::srand(number);
      char result = 'x';
      char order = 0;
      do {
        if (write(results_[1], &result, 1) != 1) break;
        if (read(orders_[0], &order, 1) != 1) break;
        for (int i = 0; i < std::max(workload.reports, workload.saves); i++) {
          if (i < workload.reports && !user.report(std::rand() % (orderCount / ordersPerCustomer))) result = 'r';
          if (i < workload.saves && !user.save(std::rand() % orderCount)) result = 's';
        }
      } while (true);
    }
    _exit(0);
  }

  const int count_;
  std::array<int, 2> orders_{};
  std::array<int, 2> results_{};
};

template <typename AnyUser, int userCount, const Workload& workload>
void work(benchmark::State& state) {
  UserProcesses<AnyUser> users(userCount, workload);
  for (auto _ : state) {
    if (!users.workOnce()) state.SkipWithError("a user has failed");
  }
}

template <int userCount, const Workload& workload>
Comparison compareUsers(const char* name) {
  constexpr double maxRatio = 1.4;
  return {name, "plain SQLite in WAL mode", maxRatio, work<DriverUser, userCount, workload>, work<SqliteUser, userCount, workload>};
}

const Compare oneSaving(compareUsers<1, onlySaves>("1 user saves"));
const Compare twoMixed(compareUsers<2, reportsAndSaves>("2 users read and save"));
const Compare fiveMixed(compareUsers<5, reportsAndSaves>("5 users read and save"));
const Compare tenMixed(compareUsers<10, reportsAndSaves>("10 users read and save"));
const Compare tenSaving(compareUsers<10, onlySaves>("10 users only save"));

}  // namespace
