#pragma once
// Builds small definitions for tests of the window, and a database to retrieve them from. All lengths are pixels.

#include <stdexcept>
#include <string>
#include <vector>

#include "include/kqvm80.h"

namespace vn {

// A table column together with the object that displays it.
struct TestColumn {
  std::string name;
  std::string type = "long";

  // Further keywords of the column object. They come last, so they can also override its position.
  std::string object{};

  // Further keywords of the table column.
  std::string column{};
};

// The column objects are side by side in tab order. They begin every 60 pixels and are 58 wide and 18 high. The first row begins at y =
// 1, below the empty header band.
struct TestTable {
  std::vector<TestColumn> columns;

  // The values of the data statement, separated by commas.
  std::string data{};

  int rowHeight = 20;

  // Further keywords of the vantile and table statements.
  std::string vantile{};
  std::string table{};

  // Further statements, such as other objects.
  std::string statements{};

  // Without column objects the table has its columns, but nothing displays them.
  bool hasColumnObjects = true;

  std::string definition() const {
    std::string tableColumns;
    std::string objects;
    int number = 0;
    for (const TestColumn& column : columns) {
      const std::string x = std::to_string(number * 60);
      number++;
      tableColumns += "column=(type=" + column.type + " name=" + column.name + " dbname='" + column.name + "' " + column.column + ") ";
      if (!hasColumnObjects) continue;

      objects += "column(band=detail name=" + column.name + " id=" + std::to_string(number) +
                 " tabsequence=" + std::to_string(number * 10) + " x='" + x + "' y='0' width='58' height='18' " + column.object + ") ";
    }
    return "release 8; vantile(units=1 " + vantile + ") detail(height=" + std::to_string(rowHeight) + ") table(" + tableColumns + table +
           ") " + objects + statements + (data.empty() ? "" : " data(" + data + ")");
  }
};

// Returns "1, 2, 3" and so on, for a data statement.
inline std::string numbersUpTo(int count) {
  std::string numbers;
  for (int number = 1; number <= count; number++) numbers += (number > 1 ? ", " : "") + std::to_string(number);
  return numbers;
}

// A connection to a new database whose table "numbers" has one row for each value of "id" from 1 to `rowCount`. "amount" is ten times
// the id, and "photo" has a document of unknown format in every second row. Declare it before the WindowFixture that uses it.
class NumbersDatabase {
 public:
  explicit NumbersDatabase(int rowCount) : connection_(vmConnect(nullptr, nullptr, nullptr, nullptr)) {
    std::string sql = "create database test use test create table numbers (id int primary key, amount int, photo image null)";
    for (int id = 1; id <= rowCount; id++)
      sql += " insert numbers values (" + std::to_string(id) + ", " + std::to_string(id * 10) + (id % 2 ? ", 0x41)" : ", null)");
    if (vmExecute(connection_, sql.c_str()) != 0) throw std::runtime_error(vmErrorText(connection_));
  }

  ~NumbersDatabase() { vmDisconnect(connection_); }
  NumbersDatabase(const NumbersDatabase&) = delete;

  VmTransaction* connection() const { return connection_; }

  // Returns a table that displays and updates "numbers", and retrieves its rows as needed.
  static TestTable asNeededTable() {
    return {.columns = {{.name = "id", .column = "key=yes"}, {.name = "amount", .column = "update=yes"}},
            .table = "retrieve='select id, amount from numbers order by id' update='numbers' updatewhere=0 retrieve.asneeded=yes"};
  }

 private:
  VmTransaction* const connection_;
};

}  // namespace vn
