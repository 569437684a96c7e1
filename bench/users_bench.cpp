// Several programs that work on one database at the same time, each of them a process of its own.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"

namespace {

// What a user does in one iteration.
struct Workload {
  int reports;
  int saves;
};
constexpr Workload reportsAndSaves{.reports = 10, .saves = 10};
constexpr Workload onlySaves{.reports = 0, .saves = 10};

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

struct Pipe {
  Pipe() {
    if (pipe(ends) != 0) std::abort();
  }
  int reader() const { return ends[0]; }
  int writer() const { return ends[1]; }

  int ends[2]{};
};

// Processes that do the workload once for each byte in one pipe, and report in another one whether they have succeeded.
template <typename AnyUser>
class UserProcesses {
 public:
  UserProcesses(int count, const Workload& workload) : count_(count), folder_(FirmDatabases::folder()) {
    for (int number = 0; number < count; number++) {
      if (fork() == 0) runUser(number, workload);
    }
    close(requests_.reader());
    close(results_.writer());
    awaitAll();
  }

  ~UserProcesses() {
    close(requests_.writer());
    for (int number = 0; number < count_; number++) wait(nullptr);
    close(results_.reader());
  }

  // Returns false if a user has failed.
  bool workOnce() {
    const std::string requests(count_, '?');
    return write(requests_.writer(), requests.data(), requests.size()) == count_ && awaitAll();
  }

 private:
  static constexpr char succeeded = '+';
  static constexpr char failed = '-';

  bool awaitAll() {
    int successes = 0;
    for (int number = 0; number < count_; number++) {
      char result = failed;
      if (read(results_.reader(), &result, 1) == 1 && result == succeeded) successes++;
    }
    return successes == count_;
  }

  // The first report says that the user is connected.
  [[noreturn]] void runUser(int number, const Workload& workload) {
    close(requests_.writer());
    {
      AnyUser user(folder_);
      std::srand(number);
      char result = succeeded;
      char request = 0;
      while (write(results_.writer(), &result, 1) == 1 && read(requests_.reader(), &request, 1) == 1) {
        result = doOnce(user, workload) ? succeeded : failed;
      }
    }
    _exit(0);
  }

  static bool doOnce(User& user, const Workload& workload) {
    for (int i = 0; i < std::max(workload.reports, workload.saves); i++) {
      if (i < workload.reports && !user.report(std::rand() % (orderCount / ordersPerCustomer))) return false;
      if (i < workload.saves && !user.save(std::rand() % orderCount)) return false;
    }
    return true;
  }

  const int count_;
  const std::string folder_;
  const Pipe requests_;
  const Pipe results_;
};

template <typename AnyUser, int userCount, const Workload& workload>
void work(benchmark::State& state) {
  // One more user stays connected. Otherwise SQLite deletes the log when all have left, and saving takes twice as long while a new one
  // grows.
  static UserProcesses<AnyUser> idleUser(1, workload);
  static const bool isConnected = idleUser.workOnce();
  if (!isConnected) state.SkipWithError("the idle user has failed");

  UserProcesses<AnyUser> users(userCount, workload);
  for (auto _ : state) {
    if (!users.workOnce()) state.SkipWithError("a user has failed");
  }
}

template <int userCount, const Workload& workload>
Comparison compareUsers(const char* name) {
  // We must reach this part of the baseline's rate.
  constexpr double minRate = 0.7;
  return {name, "plain SQLite in WAL mode", 1 / minRate, work<DriverUser, userCount, workload>, work<SqliteUser, userCount, workload>};
}

const Compare twoMixed(compareUsers<2, reportsAndSaves>("2 users who read and save"));
const Compare fiveMixed(compareUsers<5, reportsAndSaves>("5 users who read and save"));
const Compare tenMixed(compareUsers<10, reportsAndSaves>("10 users who read and save"));
const Compare tenSaving(compareUsers<10, onlySaves>("10 users who only save"));

}  // namespace
