// SYLK, a text file with one line for each cell that has a value.
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "hostapi/database/dbnumber.h"
#include "hostapi/writers/tableformat.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

// A semicolon would end the field and is doubled. A control character is written as an escape and one character for each half of its code.
std::string sylkString(std::string_view text) {
  constexpr char escape = '\x1B';
  std::string quoted = "\"";
  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    const unsigned code = mbcs::charAt(text, offset);
    if (code < ' ') {
      quoted += {escape, char(' ' + code / 16), char('0' + code % 16)};
    } else {
      quoted += code == ';' ? ";;" : text.substr(offset, mbcs::charSize(text, offset));
    }
  }
  return quoted + '"';
}

class SylkFormat : public TableFormat {
 public:
  SylkFormat(const SavedTable& table, std::string& output) : TableFormat(table, output) { addLine("ID;PKORQUILL"); }

  bool add(ItemPosition position, const DbValue& item) override {
    const auto text = textOfSpreadsheetItem(item);
    if (text) addCell(position, sylkString(*text));
    if (text || !numberOf(item)) return true;

    const auto literal = numberLiteralOfItem(item);
    if (literal) addCell(position, *literal);
    return literal.has_value();
  }

  bool finish(long) override {
    addLine("E");
    return true;
  }

 private:
  void addLine(const std::string& line) { output_ += line + tableLineEnd; }

  void addCell(ItemPosition position, const std::string& value) {
    addLine("C;Y" + std::to_string(position.row + 1) + ";X" + std::to_string(position.column + 1) + ";K" + value);
  }
};

}  // namespace

std::unique_ptr<TableFormat> makeSylkFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<SylkFormat>(table, output);
}

}  // namespace vm
