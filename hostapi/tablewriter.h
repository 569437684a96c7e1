#pragma once
// Writes a table of values in the file format of another program, such as a spreadsheet or dBase, or as text to the clipboard:
//
//   const auto writer = TableWriter::open(SaveType::csv, "emp.csv", columns, Headings::with);
//   for each row, for each column: writer->value(...);
//   const bool isSaved = writer->close();
//
// The file appears complete at close() or not at all. After one failure all later calls fail too, so it is enough to check close().

#include <climits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"

namespace vm {

// The numbers are those of VnSaveType. Both Excel types give the same workbook.
enum class SaveType { excel = 1, text, csv, sylk, wks, wk1, dif, dbase2, dbase3, sql, clipboard, excel5 = 15 };

// A dBase file names its fields in either case. For SQL the headings are a CREATE TABLE statement.
enum class Headings { without, with };

struct SaveColumn {
  enum Kind { text = 1, number, dateTime, date, time, decimal };

  std::string name;
  Kind kind = text;

  // The maximum length of a text (0 for no limit), or the number of places of a decimal.
  int width = 0;
};

// The size of the largest table that a format can hold.
struct TableLimits {
  int columns = INT_MAX;
  long rows = LONG_MAX;
};
TableLimits limitsOf(SaveType type);

class TableWriter {
 public:
  // Returns null if the file cannot be created, or if the format cannot hold these columns or there are none. The clipboard ignores `file`.
  static std::unique_ptr<TableWriter> open(SaveType type, std::string_view file, std::vector<SaveColumn> columns, Headings headings);

  // Destroying a writer that has not been closed leaves an existing file as it was.
  virtual ~TableWriter() = default;

  // Writes the next item, row by row. It is null or of its column's kind; texts are in the active code page. SQL also takes a date or time
  // as a literal of the database, with its quotes. Returns false if the format cannot hold the item or the file cannot be written.
  virtual bool value(const DbValue& item) = 0;

  // Returns true if the file now holds all rows. It fails if the last row is incomplete.
  virtual bool close() = 0;
};

}  // namespace vm
