#include "vantile/ole/transfer.h"

#include <gtest/gtest.h>

#include "platform/window/clipboard.h"
#include "vantile/record/objects.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

// Compiles a Vantile with the columns city, amount, day and isopen, and one OLE object with the given properties.
std::unique_ptr<VnInstance> makeSales(const std::string& properties, const std::string& rows) {
  return makeVantile(
      "release 8; table(column=(type=char(20) name=city dbname='city') column=(type=number name=amount dbname='amount') "
      "column=(type=date name=day dbname='day')) "
      "ole(band=foreground name=chart x='0' y='0' width='9' height='9' " +
      properties + ") data(" + rows + ")");
}

const VnOle& chartOf(const VnInstance& vantile) { return *cast<VnOle>(vantile.findObject("chart")); }

TEST(OleTransfer, TabTextHasOneLineForEachGroupOrRow) {
  struct Case {
    const char* properties;
    RowSpan rows;
    FirstLine firstLine;
    const char* text;
  };
  const char* const grouped = "groupby='city' target='city, sum(amount for object)'";
  const Case cases[] = {
      {grouped, {0, 3}, FirstLine::none, "\"Graz\"\t30\r\n\"Wien\"\t5\r\n"},
      {grouped, {0, 3}, FirstLine::empty, "\r\n\"Graz\"\t30\r\n\"Wien\"\t5\r\n"},
      {grouped, {0, 3}, FirstLine::headings, "\"city\"\t\"sum(amount for object)\"\r\n\"Graz\"\t30\r\n\"Wien\"\t5\r\n"},
      // Nulls form a group too.
      {grouped, {1, 4}, FirstLine::none, "\"\"\t0\r\n\"Graz\"\t20\r\n\"Wien\"\t5\r\n"},
      // Without a key all rows form one group. An aggregate that is not "for object" still covers all rows.
      {"target='count(city for object), sum(amount)'", {1, 4}, FirstLine::none, "2\t35\r\n"},
      // Without an aggregate the keys mean nothing, and each row is a line.
      {"groupby='city' target='city, amount'", {0, 4}, FirstLine::none, "\"Graz\"\t10\r\n\"Wien\"\t5\r\n\"Graz\"\t20\r\n\"\"\t\r\n"},
      {"target='day, amount > 7'", {0, 2}, FirstLine::none, "\"05/01/2026\"\t\"true\"\r\n\"\"\t\"false\"\r\n"},
      // An object sees only its own rows.
      {"target='getrow(), rowcount(), amount[-1]'", {1, 3}, FirstLine::none, "1\t2\t\r\n2\t2\t5\r\n"},
      {grouped, {2, 2}, FirstLine::none, ""},
  };
  for (const auto& [properties, rows, firstLine, text] : cases) {
    const auto vantile = makeSales(properties, "'Graz',10,2026-05-01, 'Wien',5,null, 'Graz',20,null, null,null,null,");
    View& view = viewOf(*vantile);
    const long version = view.version();
    EXPECT_EQ(tabTextOf(transferTableOf(chartOf(*vantile), view, rows, TransferGrouping::byKeys), firstLine), text) << properties;
    EXPECT_EQ(view.version(), version) << properties;
  }
}

TEST(OleTransfer, RtfHoldsATable) {
  const auto vantile = makeSales("groupby='city' target='city, sum(amount for object)'", "'Graz',10,null, 'Wien',5,null, 'Graz',20,null,");
  const std::string rtf = rtfOf(transferTableOf(chartOf(*vantile), viewOf(*vantile), {0, 3}, TransferGrouping::byKeys));

  constexpr std::size_t prologueSize = 1274;
  EXPECT_EQ(
      rtf.substr(prologueSize),
      "\\trowd \\trgaph108\\trleft-108  \\cellx1157 \\cellx2657 \\pard\\plain \\intbl \\f4\\fs20 Graz\\cell 30\\cell \\pard \\intbl \\row"
      " \\trowd \\trgaph108\\trleft-108  \\cellx1157 \\cellx2657 \\pard \\intbl Wien\\cell 5\\cell \\pard \\intbl \\row \\pard \\par }");
}

TEST(OleTransfer, RtfEscapesValues) {
  const TransferTable table{{"a"}, {{{"a\\b{c}\r\nd\ne \xFC"}, {}}}};
  const std::string rtf = rtfOf(table);
  EXPECT_NE(rtf.find("\\fs20 a\\\\b\\{c\\}\\line d\\line e \\'fc\\cell \\cell \\pard"), std::string::npos) << rtf;
}

// A server that accepts a limited number of values and logs what happens.
struct LoggingServer : platform::OleServer {
  std::string log;
  int acceptedCells = 1000;
  bool runs = true;

  bool isRunning() const override { return runs; }
  void run() override { log += "run "; }
  void close() override { log += "close "; }
  bool setData(unsigned format, std::string bytes) override {
    log += (format == platform::CF_TEXT ? "text " : "rtf ") + bytes.substr(0, bytes.find('\r')) + " ";
    return true;
  }
  bool putCell(int row, int column, const CellValue& value) override {
    const auto* const text = std::get_if<std::string>(&value);
    log += std::to_string(row) + "," + std::to_string(column) + "=" + (text ? *text : std::to_string(int(std::get<double>(value)))) + " ";
    return acceptedCells-- > 0;
  }
};

TEST(OleTransfer, ServerGetsTheFormThatItUnderstands) {
  struct Case {
    const char* userType;
    const char* progId;
    const char* classId;
    std::optional<bool> wantsHeadings;
    const char* log;
  };
  const char* const cellClass = "{00020820-0000-0000-c000-000000000046}";
  const char* const plainText = "text \"Graz\"\t30 ";
  const Case cases[] = {
      {"", "", "", {}, plainText},
      {"Some Program", "", cellClass, {}, plainText},
      {"microsoft graph 2000", "", "", {}, "text  "},
      {"microsoft graph 2000", "", "", false, plainText},
      {"", "Word.Document.8", "", true, "text \"city\"\t\"sum(amount for object)\" "},
      {"Microsoft Excel Worksheet", "", "", {}, "3,2=99 text \"Graz\"\t30 "},
      {"", "excel.sheet.8", cellClass, {}, "3,2=137 1,1=Graz 1,2=10 2,1=Wien 2,2=5 3,1=Graz 3,2=20 "},
  };
  const auto vantile = makeSales("groupby='city' target='city, sum(amount for object)'", "'Graz',10,null, 'Wien',5,null, 'Graz',20,null,");
  for (const auto& [userType, progId, classId, wantsHeadings, log] : cases) {
    LoggingServer server;
    server.userType = userType;
    server.progId = progId;
    server.classId = classId;
    server.wantsHeadings = wantsHeadings;
    EXPECT_TRUE(sendRows(chartOf(*vantile), viewOf(*vantile), {0, 3}, server));
    EXPECT_EQ(server.log, log) << userType << progId;
  }

  LoggingServer writer;
  writer.userType = "Microsoft Word Document";
  EXPECT_TRUE(sendRows(chartOf(*vantile), viewOf(*vantile), {0, 3}, writer));
  EXPECT_TRUE(writer.log.starts_with("rtf {\\rtf1")) << writer.log;
}

TEST(OleTransfer, ServerIsClosedAfterItHasBeenStartedAndRefused) {
  const auto vantile = makeSales("target='city, amount'", "'Graz',10,null, 'Wien',5,null,");
  LoggingServer server;
  server.progId = "Excel.Sheet";
  server.classId = "{00020820-0000-0000-C000-000000000046}";
  server.runs = false;
  server.acceptedCells = 2;
  EXPECT_FALSE(sendRows(chartOf(*vantile), viewOf(*vantile), {0, 2}, server));
  EXPECT_EQ(server.log, "run 2,2=137 1,1=Graz 1,2=10 close ");
}

}  // namespace
}  // namespace vn
