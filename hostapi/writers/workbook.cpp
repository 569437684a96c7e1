// An Excel workbook with one sheet, in records of version 8. They form one stream of a compound file: first the records that apply to the
// whole workbook, among them the table of all texts, and then those of the sheet.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/writers/records.h"
#include "hostapi/writers/tableformat.h"
#include "platform/draw/textlines.h"
#include "platform/storage/compound.h"
#include "platform/text/codepage.h"

namespace vm {

namespace {

enum class WorkbookRecord {
  end = 0x0A,
  font = 0x31,
  continuation = 0x3C,
  workbookWindow = 0x3D,
  codePage = 0x42,
  columnInfo = 0x7D,
  sheetEntry = 0x85,
  cellFormat = 0xE0,
  sharedStrings = 0xFC,
  stringCell = 0xFD,
  dimensions = 0x200,
  numberCell = 0x203,
  rowInfo = 0x208,
  sheetWindow = 0x23E,
  numberFormat = 0x41E,
  begin = 0x809
};

enum class WorkbookPart { globals = 0x05, sheet = 0x10 };

// The byte in front of a string's characters says whether each has one byte or two.
constexpr char narrowCharacters = 0;
constexpr char wideCharacters = 1;

// The formats that cells refer to. Those before generalCell are the styles that every workbook must have.
enum CellFormatIndex {
  generalCell = 15,
  multilineCell,
  dateCell,
  timeCell,
  dateTimeCell,
  timeWithFractionCell,
  dateTimeWithFractionCell,
  cellFormatCount
};

// The number formats of dateCell and its successors, and the id of the first of them.
constexpr std::string_view dateTimePatterns[] = {"yyyy-mm-dd", "hh:mm:ss", "yyyy-mm-dd hh:mm:ss", "hh:mm:ss.000",
                                                 "yyyy-mm-dd hh:mm:ss.000"};
constexpr int firstPatternId = 164;

std::string toUtf16Bytes(std::string_view text) {
  const auto& codePage = platform::CodePage::active();
  std::string bytes;
  platform::ByteWriter out(bytes);
  for (std::size_t offset = 0; offset < text.size(); offset += codePage.charSize(text, offset))
    out.put(codePage.toUnicode(codePage.charAt(text, offset)));
  return bytes;
}

// An ASCII string with a length of one byte.
std::string shortAsciiString(std::string_view text) { return packNumbers(std::uint8_t(text.size()), narrowCharacters).append(text); }

// A format without the fraction of a second would round it, and show the last moment of a year as the next year.
CellFormatIndex cellFormatOf(const VnDateTime& value) {
  if (!hasTime(value)) return dateCell;
  if (!hasDate(value)) return value.microseconds == 0 ? timeCell : timeWithFractionCell;
  return value.microseconds == 0 ? dateTimeCell : dateTimeWithFractionCell;
}

// Returns the days since 30 December 1899, with the time as their fraction. The format counts a 29 February 1900, which did not exist, so
// the result is nullopt for a date before March of that year. A spreadsheet shows at most three places of a second, and the others are cut.
std::optional<double> serialNumberOf(const VnDateTime& value) {
  constexpr int firstOfMarch1900 = 61;
  const int days = hasDate(value) ? differenceInDays(value, *makeDateTime(1899, 12, 30)) : 0;
  if (hasDate(value) && days < firstOfMarch1900) return std::nullopt;
  if (!hasTime(value)) return days;

  constexpr int microsecondsPerMillisecond = 1000;
  constexpr double millisecondsPerSecond = 1000;
  const int seconds = value.hour * secondsPerHour + value.minute * secondsPerMinute + value.second;
  return days + (seconds + double(value.microseconds / microsecondsPerMillisecond) / millisecondsPerSecond) / secondsPerDay;
}

// Returns how many lines a cell of this width needs for the text, if its characters are as wide as digits.
int lineCountOf(std::string_view text, int widthInCharacters) {
  int count = 0;
  for (std::size_t begin = 0;;) {
    const std::size_t end = std::min(text.find_first_of("\r\n", begin), text.size());
    count += std::max((int(end - begin) + widthInCharacters - 1) / widthInCharacters, 1);
    begin = platform::endOfLineBreak(text, end);
    if (begin == end) return count;
  }
}

// The texts of all cells. They fill one record and as many continuations as they need.
class SharedStrings {
 public:
  // Returns the index by which a cell refers to the string.
  std::uint32_t add(std::string_view utf16) {
    const std::string header = packWords(utf16.size() / sizeof(char16_t)) + wideCharacters;
    if (room() < header.size() + sizeof(char16_t)) contents_.emplace_back();
    contents_.back() += header;

    // A string may be cut between two characters, and then repeats the last byte of its header.
    while (utf16.size() > room()) {
      const std::size_t size = room() - room() % sizeof(char16_t);
      contents_.back() += utf16.substr(0, size);
      utf16.remove_prefix(size);
      contents_.emplace_back(1, wideCharacters);
    }
    contents_.back() += utf16;
    return count_++;
  }

  void appendTo(std::string& records) const {
    appendRecord(records, WorkbookRecord::sharedStrings, packNumbers(count_, count_) + contents_.front().substr(countsSize));
    for (std::size_t index = 1; index < contents_.size(); index++) appendRecord(records, WorkbookRecord::continuation, contents_[index]);
  }

 private:
  static constexpr std::size_t maxRecordSize = 8224;

  // The first record begins with the number of references and the number of strings.
  static constexpr std::size_t countsSize = 2 * sizeof(std::uint32_t);

  std::size_t room() const { return maxRecordSize - contents_.back().size(); }

  std::vector<std::string> contents_{std::string(countsSize, '\0')};
  std::uint32_t count_ = 0;
};

void appendBeginning(std::string& records, WorkbookPart part) {
  constexpr int version = 0x0600;
  constexpr int build = 0x0DBB;
  constexpr int buildYear = 1996;
  constexpr std::uint32_t history = 0;
  constexpr std::uint32_t oldestReader = 6;
  appendRecord(records, WorkbookRecord::begin, packWords(version, part, build, buildYear) + packNumbers(history, oldestReader));
}

void appendWorkbookSettings(std::string& records) {
  constexpr int utf16CodePage = 1200;
  appendRecord(records, WorkbookRecord::codePage, packWords(utf16CodePage));

  constexpr int widthInTwips = 15000;
  constexpr int heightInTwips = 9000;
  constexpr int withScrollBarsAndTabs = 0x38;
  constexpr int selectedSheets = 1;
  constexpr int tabsPerMille = 600;
  appendRecord(records, WorkbookRecord::workbookWindow,
               packWords(0, 0, widthInTwips, heightInTwips, withScrollBarsAndTabs, 0, 0, selectedSheets, tabsPerMille));
}

void appendFonts(std::string& records) {
  constexpr int requiredFonts = 4;
  constexpr int heightInTwips = 200;
  constexpr int automaticColor = 0x7FFF;
  constexpr int normalWeight = 400;
  const std::string font = packWords(heightInTwips, 0, automaticColor, normalWeight, 0, 0, 0) + shortAsciiString("Arial");
  for (int index = 0; index < requiredFonts; index++) appendRecord(records, WorkbookRecord::font, font);
}

void appendCellFormats(std::string& records) {
  int patternId = firstPatternId;
  for (const std::string_view pattern : dateTimePatterns)
    appendRecord(records, WorkbookRecord::numberFormat, (packWords(patternId++, pattern.size()) + narrowCharacters).append(pattern));

  constexpr int lockedStyle = 0xFFF5;
  constexpr int lockedCell = 0x0001;
  constexpr int alignedAtBottom = 0x20;
  constexpr int wrappedText = 0x08;
  constexpr int ownNumberFormat = 0x0400;
  constexpr int ownAlignment = 0x1000;
  constexpr int defaultColors = 0x20C0;
  for (int index = 0; index < cellFormatCount; index++) {
    const bool hasPattern = index >= dateCell;
    const bool isMultiline = index == multilineCell;
    const int alignment = isMultiline ? alignedAtBottom | wrappedText : alignedAtBottom;
    const int ownAttributes = hasPattern ? ownNumberFormat : isMultiline ? ownAlignment : 0;
    appendRecord(records, WorkbookRecord::cellFormat,
                 packWords(0, hasPattern ? firstPatternId + index - dateCell : 0, index < generalCell ? lockedStyle : lockedCell, alignment,
                           ownAttributes, 0, 0, 0, 0, defaultColors));
  }
}

class WorkbookFormat : public TableFormat {
 public:
  using TableFormat::TableFormat;

  bool add(ItemPosition position, const DbValue& item) override {
    const auto* const dateTime = std::get_if<VnDateTime>(&item);
    if (const auto serial = dateTime ? serialNumberOf(*dateTime) : std::nullopt)
      return addNumber(position, *serial, cellFormatOf(*dateTime));
    if (const auto text = textOfSpreadsheetItem(item)) return addText(position, *text);

    const auto number = numberOf(item);
    return !number || addNumber(position, *number, generalCell);
  }

  bool finish(long rowCount) override {
    platform::Storage file;
    std::string& records = file.createStream("Workbook");
    appendGlobals(records);
    appendSheet(records, rowCount);
    return platform::writeCompound(file, [&](std::string_view bytes) { output_ += bytes; });
  }

 private:
  bool addNumber(ItemPosition position, double number, CellFormatIndex format) {
    appendRecord(cells_, WorkbookRecord::numberCell, packWords(position.row, position.column, format) + packNumbers(number));
    return std::isfinite(number);
  }

  bool addText(ItemPosition position, std::string_view text) {
    constexpr std::size_t maxCharacters = 32767;
    const std::string utf16 = toUtf16Bytes(text);
    if (utf16.size() > maxCharacters * sizeof(char16_t)) return false;

    // Without a format and a row of their own height, spreadsheets show only the first of several lines.
    const bool isMultiline = text.find_first_of("\r\n") != text.npos;
    if (isMultiline) {
      int& lineCount = lineCounts_[position.row];
      lineCount = std::max(lineCount, lineCountOf(text, displayWidthOf(table_.columns[std::size_t(position.column)])));
    }
    appendRecord(cells_, WorkbookRecord::stringCell,
                 packWords(position.row, position.column, isMultiline ? multilineCell : generalCell) + packNumbers(strings_.add(utf16)));
    return true;
  }

  void appendGlobals(std::string& records) const {
    appendBeginning(records, WorkbookPart::globals);
    appendWorkbookSettings(records);
    appendFonts(records);
    appendCellFormats(records);

    // The entry of the sheet begins with the offset of the sheet's records, which follow these.
    constexpr std::uint16_t visibleWorksheet = 0;
    const std::string sheetEntry = packNumbers(std::uint32_t(0), visibleWorksheet) + shortAsciiString("Sheet1");
    appendRecord(records, WorkbookRecord::sheetEntry, sheetEntry);
    const std::size_t sheetOffsetField = records.size() - sheetEntry.size();

    strings_.appendTo(records);
    appendRecord(records, WorkbookRecord::end);
    platform::ByteWriter(records).putAt(sheetOffsetField, std::uint32_t(records.size()));
  }

  void appendSheet(std::string& records, long rowCount) const {
    appendBeginning(records, WorkbookPart::sheet);

    constexpr int unitsPerCharacter = 256;
    for (int index = 0; index < table_.columnCount(); index++) {
      const int width = displayWidthOf(table_.columns[std::size_t(index)]) * unitsPerCharacter;
      appendRecord(records, WorkbookRecord::columnInfo, packWords(index, index, width, generalCell, 0, 0));
    }

    const std::string rowRange = packNumbers(std::uint32_t(0), std::uint32_t(rowCount));
    appendRecord(records, WorkbookRecord::dimensions, rowRange + packWords(0, table_.columnCount(), 0));
    appendRowHeights(records);
    records += cells_;

    constexpr int selectedWithGridAndHeaders = 0x06B6;
    constexpr int defaultGridColor = 0x40;
    appendRecord(records, WorkbookRecord::sheetWindow, packWords(selectedWithGridAndHeaders, 0, 0, defaultGridColor, 0, 0, 0, 0, 0));
    appendRecord(records, WorkbookRecord::end);
  }

  // The heights are marked as automatic, so that a spreadsheet adapts them when the user edits the text.
  void appendRowHeights(std::string& records) const {
    constexpr int lineHeightInTwips = 255;
    constexpr int maxHeightInTwips = 8190;
    constexpr int automaticHeight = 0x0100;
    for (const auto& [row, lineCount] : lineCounts_) {
      const int height = std::min(lineCount * lineHeightInTwips, maxHeightInTwips);
      appendRecord(records, WorkbookRecord::rowInfo, packWords(row, 0, table_.columnCount(), height, 0, 0, automaticHeight, generalCell));
    }
  }

  SharedStrings strings_;
  std::string cells_;

  // The rows that have a text of several lines, with the number of lines that they must show.
  std::map<long, int> lineCounts_;
};

}  // namespace

std::unique_ptr<TableFormat> makeWorkbookFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<WorkbookFormat>(table, output);
}

}  // namespace vm
