#include "hostapi/tablewriter.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/testing/userlocale.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/storage/testing/storagetools.h"
#include "platform/window/clipboard.h"

namespace vm {
namespace {

using namespace std::string_literals;
using platform::scratchFile;

// Returns the bytes of the file, or nullopt if saving fails.
std::optional<std::string> savedTable(SaveType type, const std::vector<SaveColumn>& columns, const std::vector<DbValue>& items,
                                      Headings headings = Headings::without, const std::string& name = "table.xls") {
  const auto writer = TableWriter::open(type, scratchFile(name), columns, headings);
  if (!writer) return std::nullopt;
  for (const DbValue& item : items) writer->value(item);
  if (!writer->close()) return std::nullopt;
  return type == SaveType::clipboard ? platform::getClipboardData(platform::CF_TEXT) : platform::readFile(scratchFile(name));
}

TEST(TableWriter, WritesEveryKindOfItemInTheTextFormats) {
  const ScopedUserLocale german("sDecimal=,\nsThousand=.\n");
  const std::vector<SaveColumn> columns{{"a b", SaveColumn::text, 9}, {"key", SaveColumn::number}, {"p", SaveColumn::decimal, 2},
                                        {"d", SaveColumn::date},      {"D", SaveColumn::time},     {"n", SaveColumn::dateTime}};
  const VnDateTime moment = *makeDateTime(2024, 2, 5, 9, 5);
  const std::vector<DbValue> row{"x;\"'\n", 1.5, Decimal{-50, 2}, moment, moment, {}};

  const std::string tabs = "\"x;\"\"'\n\"\t1,5\t-0,50\t2024-02-05\t09:05:00\t\r\n";
  const struct {
    SaveType type;
    std::string withoutHeadings;
    std::string partWithHeadings;
  } cases[] = {
      {SaveType::text, tabs, "a b\tkey\tp\td\tD\tn\r\n" + tabs},
      {SaveType::clipboard, tabs, "a b\tkey\tp\td\tD\tn\r\n" + tabs},
      {SaveType::csv, "\"x;\"\"'\n\",\"1,5\",\"-0,50\",2024-02-05,09:05:00,\r\n", "a b,key,p,d,D,n\r\n\"x"},
      {SaveType::sylk,
       "ID;PKORQUILL\r\nC;Y1;X1;K\"x;;\"'\x1B :\"\r\nC;Y1;X2;K1.5\r\nC;Y1;X3;K-0.50\r\nC;Y1;X4;K\"2024-02-05\"\r\n"
       "C;Y1;X5;K\"09:05:00\"\r\nE\r\n",
       "C;Y1;X6;K\"n\"\r\nC;Y2;X1;"},
      {SaveType::dif,
       "TABLE\r\n0,1\r\n\"\"\r\nVECTORS\r\n0,6\r\n\"\"\r\nTUPLES\r\n0,1\r\n\"\"\r\nDATA\r\n0,0\r\n\"\"\r\n-1,0\r\nBOT\r\n"
       "1,0\r\n\"x;\"\"'\n\"\r\n0,1.5\r\nV\r\n0,-0.50\r\nV\r\n1,0\r\n\"2024-02-05\"\r\n1,0\r\n\"09:05:00\"\r\n1,0\r\n\"\"\r\n-1,"
       "0\r\nEOD\r\n",
       "TUPLES\r\n0,2\r\n"},
      {SaveType::sql, "INSERT INTO [table] ([a b], [key], p, d, D2, n) VALUES ('x;\"''\n', 1.5, -0.50, '20240205', '09:05:00', NULL)\r\n",
       "CREATE TABLE [table] ([a b] varchar(9) NULL, [key] float NULL, p decimal(28,2) NULL, d datetime NULL,"},
  };
  for (const auto& [type, withoutHeadings, partWithHeadings] : cases) {
    EXPECT_EQ(savedTable(type, columns, row), withoutHeadings);
    EXPECT_NE(savedTable(type, columns, row, Headings::with).value().find(partWithHeadings), std::string::npos) << partWithHeadings;
  }
}

TEST(TableWriter, ScriptTakesOnlyOneWholeLiteralAsADate) {
  EXPECT_EQ(savedTable(SaveType::sql, {{"t"}, {"d", SaveColumn::date}}, {"'a'", "'2-5-2024'", {}, "'1'; drop 'x'"}, Headings::without, "s"),
            "INSERT INTO s (t, d) VALUES ('''a''', '2-5-2024')\r\nINSERT INTO s (t, d) VALUES (NULL, '''1''; drop ''x''')\r\n");
}

// A server rounds a literal with so many digits twice unless it has an exponent.
TEST(TableWriter, ScriptKeepsAllDigitsOfANumber) {
  EXPECT_EQ(savedTable(SaveType::sql, {{"n", SaveColumn::number}}, {632 / 7.0, 5e9, 1e-7}, Headings::without, "s"),
            "INSERT INTO s (n) VALUES (9.028571428571429e+1)\r\nINSERT INTO s (n) VALUES (5000000000)\r\n"
            "INSERT INTO s (n) VALUES (0.0000001)\r\n");
}

TEST(TableWriter, WritesWorksheetRecords) {
  const std::string records =
      "\6\0\x08\0\0\0\0\0\0\0\2\0"
      "\x08\0\3\0\0\0\x0C"
      "\x0F\0\x08\0\xFF\0\0\0\0'n\0"
      "\x0E\0\x0D\0\xFF\0\0\2\0\0\0\0\0\0\0\xF8\x3F"
      "\1\0\0\0"s;
  EXPECT_EQ(savedTable(SaveType::wks, {{"n", SaveColumn::number}}, {{}, 1.5}, Headings::with), "\0\0\2\0\4\4"s + records);
  EXPECT_EQ(savedTable(SaveType::wk1, {{"n", SaveColumn::number}}, {{}, 1.5}, Headings::with), "\0\0\2\0\6\4"s + records);
}

TEST(TableWriter, ScriptHasNoLineBreakThatATextWouldLose) {
  EXPECT_EQ(savedTable(SaveType::sql, {{"t", SaveColumn::text, 9}}, {"a\r\n GO 2\nb\n!!rm\ngone"}, Headings::without, "t.sql"),
            "INSERT INTO t (t) VALUES ('a' + char(13) + char(10) + ' GO 2\nb' + char(10) + '!!rm\ngone')\r\n");
  EXPECT_EQ(savedTable(SaveType::sql, {{"t", SaveColumn::text, 9}}, {"C:\\\r\nit's\\\n\\x"}, Headings::without, "t.sql"),
            "INSERT INTO t (t) VALUES ('C:\\' + char(13) + char(10) + 'it''s\\' + char(10) + '\\x')\r\n");
}

std::string readByOtherProgram(const std::string& name) {
  const std::string command = "hostapi/writers/testing/readtable.py '" + scratchFile(name) + "' >'" + scratchFile("read") + "'";
  EXPECT_EQ(std::system(command.c_str()), 0) << "The packages python3-xlrd and python3-dbfread must be installed.";
  return platform::readFile(scratchFile("read")).value_or("");
}

// The sizes of the first text put the second one at every place around the end of a record.
TEST(TableWriter, WorkbookContinuesTextsAcrossRecords) {
  std::vector<DbValue> items;
  std::string expected;
  const auto add = [&](std::size_t size, char letter) {
    items.push_back(std::string(size, letter));
    expected += "'" + std::string(size, letter) + "'\n";
  };
  add(4105, 'a');
  for (std::size_t size = 4100; size < 4116; size++) {
    add(size, 'b');
    add(1, 'c');
  }
  add(9000, 'd');
  add(32767, 'e');
  ASSERT_TRUE(savedTable(SaveType::excel5, {{"t"}}, items));
  EXPECT_TRUE(readByOtherProgram("table.xls") == expected);
}

// Otherwise a spreadsheet shows the first line alone, and the user takes it for the whole text.
TEST(TableWriter, WorkbookShowsAllLinesOfItsTexts) {
  const std::string longLine(25, 'x');
  const std::vector<DbValue> items{"a\nb", "a\r\nb\rc", "a b", 1.5, "a\n" + longLine, "\n", std::string(33, '\n') + "end", {}};
  ASSERT_TRUE(savedTable(SaveType::excel5, {{"two\nlines", SaveColumn::text, 20}, {"t", SaveColumn::text, 20}}, items, Headings::with));

  std::string emptyLines;
  for (int line = 0; line < 33; line++) emptyLines += "\\n";
  EXPECT_EQ(readByOtherProgram("table.xls"),
            "'two\\nlines' 25.5pt|'t'\n'a\\nb' 38.25pt|'a\\r\\nb\\rc' 38.25pt\n'a b'|1.5\n"
            "'a\\n" +
                longLine + "' 38.25pt|'\\n' 38.25pt\n'" + emptyLines + "end' 409.5pt|\n");
}

// A reader of workbooks has 15 digits, and rounds a time to the places that the cell shows.
TEST(TableWriter, SpreadsheetsKeepLongNumbersAndTheLastMomentOfAYear) {
  const std::vector<DbValue> items{std::int64_t(100000000000000001), Decimal{-123456789012345678, 2}, std::int64_t(100000000000000000),
                                   *makeDateTime(2026, 12, 31, 23, 59, 59, 999'999)};
  ASSERT_TRUE(savedTable(SaveType::excel5, {{"t", SaveColumn::dateTime}}, items));
  EXPECT_EQ(readByOtherProgram("table.xls"), "'100000000000000001'\n'-1234567890123456.78'\n1e+17\n2026-12-31 23:59:59.999000\n");

  for (const SaveType type : {SaveType::sylk, SaveType::wks, SaveType::dif})
    EXPECT_NE(savedTable(type, {{"t"}}, {items[0]})->find(type == SaveType::wks ? "'100000000000000001" : "\"100000000000000001\""),
              std::string::npos);
}

TEST(TableWriter, DbaseFieldsFitTheirValues) {
  const std::vector<SaveColumn> columns{{"customer_name", SaveColumn::text, 2}, {"customer name", SaveColumn::number}};
  ASSERT_TRUE(savedTable(SaveType::dbase3, columns, {"abc", 0.1 + 0.2, "", 1234567.0}, Headings::without, "t.dbf"));
  EXPECT_EQ(readByOtherProgram("t.dbf"), "CUSTOMER_N C3.0|CUSTOMER_2 N19.17\n'abc'|0.30000000000000004\n''|1234567.0\n");

  ASSERT_TRUE(savedTable(SaveType::dbase3, {columns[1]}, {-1.0 / 30, 2.0 / 3000}, Headings::without, "t.dbf"));
  EXPECT_EQ(readByOtherProgram("t.dbf"), "CUSTOMER_N N19.17\n-0.0333333333333333\n0.00066666666666667\n");
}

TEST(TableWriter, FailureLeavesTheOldFile) {
  const SaveColumn number{"n", SaveColumn::number};
  const DbValue infinity = std::numeric_limits<double>::infinity();
  const auto nulls = [](std::size_t count) { return std::vector<DbValue>(count); };
  const struct {
    SaveType type;
    std::vector<SaveColumn> columns;
    std::vector<DbValue> items;
  } cases[] = {
      {SaveType::excel, {number}, nulls(65536)},
      {SaveType::excel, std::vector(257, number), {}},
      {SaveType::excel, {{"t"}}, {std::string(32768, 'x')}},
      {SaveType::wk1, {number}, nulls(8192)},
      {SaveType::wks, {{"t"}}, {std::string(241, 'x')}},
      {SaveType::dbase2, std::vector(33, number), {}},
      {SaveType::dbase3, {{"t", SaveColumn::text, 1000}}, {std::string(255, 'x')}},
      {SaveType::dbase3, {number}, {1e19}},
      {SaveType::dbase3, {number}, {1e-12 / 3}},
      {SaveType::sql, {number}, {infinity}},
      {SaveType::csv, {number, number}, {1.0}},
  };
  platform::writeWholeFile(scratchFile("table.xls"), "old");
  for (const auto& [type, columns, items] : cases) EXPECT_FALSE(savedTable(type, columns, items, Headings::with)) << int(type);
  {
    const platform::ScopedFullDisk fullDisk(1);
    for (int type = int(SaveType::excel); type <= int(SaveType::sql); type++) EXPECT_FALSE(savedTable(SaveType(type), {number}, {1.0}));
  }
  EXPECT_EQ(platform::readFile(scratchFile("table.xls")), "old");
  EXPECT_TRUE(savedTable(SaveType::excel, {number}, nulls(65536)));
}

}  // namespace
}  // namespace vm
