// The worksheet formats WKS and WK1, which differ only in their version here. Dates and times are written as labels.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "hostapi/database/dbnumber.h"
#include "hostapi/writers/records.h"
#include "hostapi/writers/tableformat.h"

namespace vm {

namespace {

enum class WorksheetRecord { begin = 0x00, end = 0x01, range = 0x06, columnWidth = 0x08, number = 0x0E, label = 0x0F };

class WorksheetFormat : public TableFormat {
 public:
  using TableFormat::TableFormat;

  bool add(ItemPosition position, const DbValue& item) override {
    const std::string cell = defaultFormat + packWords(position.column, position.row);
    const auto text = textOfSpreadsheetItem(item);
    if (!text) {
      const auto number = numberOf(item);
      if (number) appendRecord(cells_, WorksheetRecord::number, cell + packNumbers(*number));
      return !number || std::isfinite(*number);
    }

    appendRecord(cells_, WorksheetRecord::label, cell + leftAligned + *text + '\0');
    return text->size() <= maxLabelSize;
  }

  bool finish(long rowCount) override {
    appendRecord(output_, WorksheetRecord::begin, packWords(table_.type == SaveType::wks ? wksVersion : wk1Version));
    appendRecord(output_, WorksheetRecord::range, packWords(0, 0, table_.columnCount() - 1, std::max(rowCount - 1, 0L)));

    std::uint16_t index = 0;
    for (const SaveColumn& column : table_.columns)
      appendRecord(output_, WorksheetRecord::columnWidth, packNumbers(index++, std::uint8_t(displayWidthOf(column))));

    output_ += cells_;
    appendRecord(output_, WorksheetRecord::end);
    return true;
  }

 private:
  static constexpr int wksVersion = 0x0404;
  static constexpr int wk1Version = 0x0406;
  static constexpr char defaultFormat = '\xFF';
  static constexpr char leftAligned = '\'';
  static constexpr std::size_t maxLabelSize = 240;

  // The cells wait here, because the range that they occupy comes first.
  std::string cells_;
};

}  // namespace

std::unique_ptr<TableFormat> makeWorksheetFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<WorksheetFormat>(table, output);
}

}  // namespace vm
