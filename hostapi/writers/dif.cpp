// The Data Interchange Format. Each entry has two lines: a type with a number, and then a text or a keyword.
#include <memory>
#include <string>
#include <string_view>

#include "hostapi/database/dbnumber.h"
#include "hostapi/text.h"
#include "hostapi/writers/tableformat.h"

namespace vm {

namespace {

class DifFormat : public TableFormat {
 public:
  using TableFormat::TableFormat;

  bool add(ItemPosition position, const DbValue& item) override {
    if (position.column == 0) addDirective("BOT");
    const auto text = textOfSpreadsheetItem(item);
    if (text || !numberOf(item)) {
      addText(text.value_or(""));
      return true;
    }

    const auto literal = numberLiteralOfItem(item);
    if (literal) data_ += "0," + *literal + "\r\nV\r\n";
    return literal.has_value();
  }

  bool finish(long rowCount) override {
    constexpr int version = 1;
    addDirective("EOD");
    output_ += topic("TABLE", version) + topic("VECTORS", table_.columnCount()) + topic("TUPLES", rowCount) + topic("DATA", 0);
    output_ += data_;
    return true;
  }

 private:
  static std::string topic(const std::string& name, long number) { return name + "\r\n0," + std::to_string(number) + "\r\n\"\"\r\n"; }

  void addDirective(const std::string& keyword) { data_ += "-1,0\r\n" + keyword + tableLineEnd; }

  void addText(std::string_view text) {
    data_ += "1,0\r\n";
    appendInDoubleQuotes(data_, text);
    data_ += tableLineEnd;
  }

  // The entries wait here, because the header has to state the number of rows.
  std::string data_;
};

}  // namespace

std::unique_ptr<TableFormat> makeDifFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<DifFormat>(table, output);
}

}  // namespace vm
