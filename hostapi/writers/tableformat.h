#pragma once
// What a file format has to implement for TableWriter, and the conversions that several formats share. A format only turns items into
// bytes; tablewriter.cpp knows its limits of rows and columns, and writes the file.

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "hostapi/tablewriter.h"
#include "include/kqvm80.h"

namespace vm {

struct SavedTable {
  SaveType type;

  // The name of the file without its folder and extension.
  std::string name;

  std::vector<SaveColumn> columns;
  Headings headings;

  int columnCount() const { return int(columns.size()); }
};

// Both count from 0. A row of headings counts like any other.
struct ItemPosition {
  long row = 0;
  int column = 0;
};

// A format appends the bytes of the file to `output`, which the writer may empty after any row. Both functions return false if the format
// cannot hold what it has been given.
class TableFormat {
 public:
  TableFormat(const SavedTable& table, std::string& output) : table_(table), output_(output) {}
  virtual ~TableFormat() = default;

  virtual bool add(ItemPosition position, const DbValue& item) = 0;
  virtual bool finish(long rowCount) = 0;

 protected:
  bool endsRow(ItemPosition position) const { return position.column + 1 == table_.columnCount(); }

  const SavedTable& table_;
  std::string& output_;
};

// Both arguments must outlive the format.
std::unique_ptr<TableFormat> makeSeparatedTextFormat(const SavedTable& table, std::string& output);
std::unique_ptr<TableFormat> makeWorkbookFormat(const SavedTable& table, std::string& output);
std::unique_ptr<TableFormat> makeSylkFormat(const SavedTable& table, std::string& output);
std::unique_ptr<TableFormat> makeWorksheetFormat(const SavedTable& table, std::string& output);
std::unique_ptr<TableFormat> makeDifFormat(const SavedTable& table, std::string& output);
std::unique_ptr<TableFormat> makeDbaseFormat(const SavedTable& table, std::string& output);
std::unique_ptr<TableFormat> makeSqlFormat(const SavedTable& table, std::string& output);

// ---- Conversions ----

constexpr const char* tableLineEnd = "\r\n";

// Writes a number with a decimal point, and a decimal with all its places. The item must be a number. Returns nullopt for infinity and NaN.
std::optional<std::string> numberLiteralOfItem(const DbValue& item);

// Appends "2024-02-05", "09:05:00" or "2024-02-05 09:05:00". The fraction of a second follows if there is one.
void appendIsoDateTime(std::string& text, const VnDateTime& value);

// Returns a text itself and a date or time in the form above, or nullopt for a null and for a number.
std::optional<std::string> textOfItem(const DbValue& item);

// Returns what a spreadsheet has to hold as a text: also numbers with more than 15 digits, because it would replace the others by zeros and
// one account by another. Returns nullopt for all other numbers and for a null.
std::optional<std::string> textOfSpreadsheetItem(const DbValue& item);

// Returns how many characters wide a spreadsheet should make the column.
int displayWidthOf(const SaveColumn& column);

// Returns `name`, or else the first of "name2", "name3" and so on that is not among `taken` in any case. It is cut to `maxSize` bytes.
std::string uniqueColumnName(const std::string& name, const std::vector<std::string>& taken, std::size_t maxSize);

}  // namespace vm
