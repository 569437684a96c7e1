#pragma once
// The fixture for tests of retrieve and update: a database with six employees, and a Vantile without a window that is connected to it.

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/database/transaction.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

struct EmployeeFixture : testing::Test {
  enum Column { idColumn = 1, nameColumn, salaryColumn };
  static constexpr long atEnd = -1;

  static constexpr const char* definition =
      "release 8; vantile() table(column=(type=long update=yes key=yes name=id dbname=\"emp.id\") "
      "column=(type=char(20) update=yes name=name dbname=\"emp.name\") column=(type=number update=yes name=sal dbname=\"emp.sal\") "
      "retrieve=\"SELECT id, name, sal FROM emp WHERE id > :least ORDER BY id\" arguments=((\"least\", number)) "
      "update=\"emp\" updatewhere=1 updatekeyinplace=no) detail(height=10)";

  const Transaction::Settings settings{.dbms = "MSS", .database = "shop", .dbParm = "secure=1"};
  Transaction database{settings};
  const std::shared_ptr<FunctionOwner> owner = std::make_shared<FunctionOwner>();
  std::unique_ptr<VnInstance> vantile;

  // The statements of updates and the database errors, one on each line.
  std::string log;

  // A test sets this to reply to notifications.
  std::function<int(int code, NotificationArgs arguments)> reply = [](int, NotificationArgs) { return 0; };

  EmployeeFixture() {
    Transaction server({.dbms = "MSS", .dbParm = "secure=1"});
    EXPECT_TRUE(server.connect() && server.run("create database shop")) << server.message();
    EXPECT_TRUE(database.connect()) << database.message();
    runAndCommit(
        "create table emp (id int not null primary key, name varchar(20) null, dept char(1) null, sal float null, lvl int null) "
        "insert emp values (1, 'Ann', 'A', 100, 3) insert emp values (2, 'O''Neil', 'B', 250, null) "
        "insert emp values (3, 'Cid', 'A', null, 1) insert emp values (4, 'Dee', 'B', 50, 2) "
        "insert emp values (5, 'Eve', 'A', 300, 2) insert emp values (6, 'Fin', 'B', 120, 5)");

    owner->handler = [this](int code, NotificationArgs arguments) {
      if (isUpdatePreview(code, arguments)) log.append(std::get<std::string_view>(arguments[2])).append("\n");
      if (code == VNN_DATABASEERROR) log.append("error: ").append(std::get<std::string_view>(arguments[1])).append("\n");
      return reply(code, arguments);
    };
    vantile = makeConnectedVantile(definition);
  }

  static bool isUpdatePreview(int code, NotificationArgs arguments) {
    return code == VNN_SQLPREVIEW && std::get<Param>(arguments[0]) == VNQ_UPDATE;
  }

  static RetrieveArgument numberArgument(DbValue value) { return {VnValueType::number, {std::move(value)}}; }

  std::unique_ptr<VnInstance> makeConnectedVantile(std::string_view text) {
    auto connected = makeVantile(text);
    connectionOf(*connected).ownerTransaction = &database;
    setOwner(*connected, owner);
    return connected;
  }

  // These retrieve the employees whose id is greater than `id`, and return their number.
  long retrieveAbove(double id) { return retrievalOf(*vantile).start({numberArgument(id)}, /*yields=*/false); }
  long retrieveYieldingAbove(double id) { return retrievalOf(*vantile).start({numberArgument(id)}, /*yields=*/true); }

  void retrieveAll() { ASSERT_EQ(retrieveAbove(0), 6) << log; }

  std::string takeLog() { return std::exchange(log, {}); }

  void runAndCommit(const std::string& sql) { ASSERT_TRUE(database.run(sql) && database.commit()) << database.message(); }

  // Returns all values of the result, each followed by a blank. Numbers appear without their fraction.
  std::string query(const std::string& sql) {
    if (!database.prepare(sql) || !database.execute()) return database.message();
    std::string values;
    while (database.fetch()) {
      for (const DbColumnInfo& column : database.columns()) {
        if (const auto* text = std::get_if<std::string>(&column.value))
          values += *text + " ";
        else if (const Cell cell = cellOf(column.value); cell.isNull())
          values += "null ";
        else
          values += std::to_string(long(cell.number())) + " ";
      }
    }
    return values;
  }
};

}  // namespace vn
