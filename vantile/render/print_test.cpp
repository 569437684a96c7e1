#include "vantile/render/print.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/draw/bitmap.h"
#include "platform/testing/seededruns.h"
#include "platform/window/testing/messagelog.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lengths.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/printersettings.h"
#include "vantile/render/sheets.h"
#include "vantile/render/testing/printedwords.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/rows/testing/notificationname.h"

namespace vn {

using namespace platform;

namespace {

// Logs each notification as its name and its arguments, for example "PRINTPAGE(2,1)".
struct PrintOwner : Owner {
  int onNotification(VnInstance&, int code, std::span<const NotificationArg> arguments) override {
    std::ostringstream entry;
    entry << (log.empty() ? "" : " ") << notificationName(code) << "(";
    for (const NotificationArg& argument : arguments) entry << (&argument == arguments.data() ? "" : ",") << std::get<Param>(argument);
    log += entry.str() + ")";

    if (code == VNN_PRINTPAGE) onPage();
    return 0;
  }

  std::string log;
  std::function<void()> onPage = [] {};
};

class PrintJob : public testing::Test {
 protected:
  // A report on Letter paper with margins of one inch, whose rows display their numbers. Lengths are thousandths of an inch.
  std::unique_ptr<VnInstance> makeReport(int rowCount, const std::string& settings, const std::string& statements) const {
    std::string numbers;
    for (int number = 1; number <= rowCount; number++) numbers += (number > 1 ? "," : "") + std::to_string(number);

    auto vantile =
        makeVantile("release 8; vantile(units=2 print.filename='" + pdfPath +
                    "' print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000 " + settings +
                    ") table(column=(type=long name=n dbname='n')) " + statements +
                    " column(id=1 name=n x='0' y='0' width='800' height='200' font.face='Arial' font.height='-10') data(" + numbers + ")");
    setOwner(*vantile, owner);
    return vantile;
  }

  // The Cancel button of the progress dialog, or a null window if no such dialog is open.
  static Window cancelButton() {
    for (const Window dialog : Window().children()) {
      if (const Window button = dialog.getDlgItem(IDCANCEL)) return button;
    }
    return {};
  }

  // The text of the printed document without its blanks. A blank follows each line and "| " each sheet, for example "1 2 | 3 | ".
  std::string printedText() const {
    std::FILE* const pipe = popen(("pdftotext " + pdfPath + " - 2>&1").c_str(), "r");
    std::string text;
    for (int c = std::fgetc(pipe); c != EOF; c = std::fgetc(pipe)) {
      if (c == '\f') text += "| ";
      if (c > ' ') text += char(c);
      if (c == '\n' && !text.empty() && text.back() != ' ') text += ' ';
    }
    pclose(pipe);
    return text;
  }

  // Prints without dialogs and returns printedText(), or "failed".
  std::string print(VnInstance& vantile) const { return printJob(vantile, PrintDialogs::suppressed) == VN_OK ? printedText() : "failed"; }

  const std::string pdfPath = std::string(std::getenv("VANTILE_DATA")) + "/report.pdf";
  const std::shared_ptr<PrintOwner> owner = std::make_shared<PrintOwner>();
};

// Makes writing fail beyond this size, as it does on a full disk.
void limitFileSize(rlim_t bytes) {
  const rlimit limit{bytes, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &limit);
}

TEST_F(PrintJob, PrintsRequestedPagesAndCopies) {
  const auto vantile = makeReport(103, "print.page.range='2,5-7' print.page.rangeinclude=1 print.copies=2", "detail(height=800)");
  const std::string oneCopy = "12 13 14 15 16 17 18 19 20 21 22 | 56 57 58 59 60 61 62 63 64 65 66 | ";
  EXPECT_EQ(print(*vantile), oneCopy + oneCopy);
  EXPECT_EQ(owner->log, "PRINTSTART(10) PRINTPAGE(2,1) PRINTPAGE(6,1) PRINTPAGE(2,2) PRINTPAGE(6,2) PRINTEND(4)");
}

TEST_F(PrintJob, OpenRangesReachTheFirstAndTheLastPage) {
  const struct {
    const char* pages;
    const char* sheets;
  } cases[] = {{"3-", "3 | 4 | "}, {"-2", "1 | 2 | "}, {"-1,4-", "1 | 4 | "}, {"3-x", "failed"}, {"all", "failed"}, {"4-3", "failed"}};
  for (const auto& [pages, sheets] : cases)
    EXPECT_EQ(print(*makeReport(4, "print.page.range='" + std::string(pages) + "'", "detail(height=8000)")), sheets) << pages;
}

TEST_F(PrintJob, LosesNothingThatExceedsThePaper) {
  const std::string farBelow = " column(id=1 name=below x='0' y='19500' width='800' height='200' font.height='-10')";
  const std::string farRight = " column(id=1 name=right x='7000' y='0' width='800' height='200' font.height='-10'";
  const struct {
    int rowCount;
    const char* settings;
    std::string statements;
    const char* sheets;
  } cases[] = {
      {2, "", "detail(height=20000)" + farBelow, "1 | | 1 | 2 | | 2 | "},
      {2, "", "detail(height=4000)" + farRight + ")", "1 2 | 1 2 | "},
      {2, "", "detail(height=4000)" + farRight + " visible='0~tif(n = 2, 1, 0)')", "1 2 | 2 | "},
      {2, "", "detail(height=0 height.autosize=yes)", "1 2 | "},

      // Each newspaper column holds two rows, and the text is extracted across the columns.
      {5, "print.columns=2 print.columns.width=2000", "detail(height=4000)", "1 3 2 4 | 5 | "},
      {5, "print.columns=3", "detail(height=4000)", "1 3 2 4 5 | "},

      // Only as many columns are printed as fit beside each other, and a list that is wider than half the paper is printed like any other.
      {5, "print.columns=3 print.columns.width=6000", "detail(height=4000)", "1 2 | 3 4 | 5 | "},
      {5, "print.columns=3 print.columns.width=2900", "detail(height=4000)", "1 3 2 4 | 5 | "},
      {5, "print.columns=3 print.columns.width=2800", "detail(height=4000)", "1 3 2 4 5 | "},
      {2, "print.columns=2", "detail(height=4000)" + farRight + ")", "1 2 | 1 2 | "},

      {0, "", "detail(height=4000)", "| "},
  };
  for (const auto& [rowCount, settings, statements, sheets] : cases) {
    EXPECT_EQ(print(*makeReport(rowCount, settings, statements)), sheets) << settings << statements;
  }
}

TEST_F(PrintJob, WideListContinuesWithWholeColumns) {
  forEachSeed(12, [&](RandomSource& random) {
    // A heading may be wider than its column, and neighbours may overlap a little. Each number has its column in front of the point.
    std::string statements =
        "header(height=300) detail(height=300) text(band=header name=title text='Title' x='0' y='0' width='9000' "
        "height='150') compute(band=footer name=sheet expression=\"'<' + string(pageacross()) + '/' + "
        "string(pagecountacross()) + '>'\" x='0' y='0' width='900' height='150' font.height='-8') footer(height=200)";
    const int columnCount = random.between(2, 12);
    int x = random.between(0, 300);
    const auto place = [](int left, int width) {
      return " x='" + std::to_string(left) + (left % 2 ? "~t" + std::to_string(left) : "") + "' width='" + std::to_string(width) +
             "' y='0' height='150' font.face='Arial' font.height='-8' alignment='1'";
    };
    for (int column = 10; column < 10 + columnCount; column++) {
      const std::string number = std::to_string(column);
      const int width = random.between(500, 3000);
      const int headingWidth = width + random.between(-100, 100);
      statements +=
          " compute(band=detail name=c" + number + " expression='" + number + " + n / 100' format='000.00'" + place(x, width) + ")";
      statements += " text(band=header name=h" + number + " text='h" + number + "'" + place(x + width - headingWidth, headingWidth) + ")";
      x += std::max(width, headingWidth) + random.between(-20, 200);
    }

    const auto vantile = makeReport(2, "", statements);
    ASSERT_TRUE(vantile);
    const std::string text = print(*vantile);
    std::vector<std::string> sheets;
    for (std::size_t begin = 0, end; (end = text.find("| ", begin)) != text.npos; begin = end + 2) {
      sheets.push_back(text.substr(begin, end - begin));
    }

    const auto countOn = [](const std::string& sheet, const std::string& word) {
      int count = 0;
      for (std::size_t at = sheet.find(word); at != sheet.npos; at = sheet.find(word, at + 1)) count++;
      return count;
    };
    for (int column = 10; column < 10 + columnCount; column++) {
      const std::string number = std::to_string(column);
      int sheetsWithColumn = 0;
      for (const std::string& sheet : sheets) {
        const bool isHere = countOn(sheet, "h" + number) == 1;
        sheetsWithColumn += isHere;
        for (const char* row : {".01", ".02"}) EXPECT_EQ(countOn(sheet, "0" + number + row), isHere) << number << " in " << text;
      }
      EXPECT_EQ(sheetsWithColumn, 1) << number << " in " << text;
    }
    for (std::size_t index = 0; index < sheets.size(); index++)
      EXPECT_NE(sheets[index].find("h"), text.npos) << "an empty sheet in " << text;
    EXPECT_NE(text.find("<1/" + std::to_string(sheets.size()) + ">"), text.npos) << text;
  });
}

TEST_F(PrintJob, ANarrowColumnGoesToTheSheetOfItsWideHeading) {
  const std::string place = " x='6100' y='0' height='200' font.face='Arial' font.height='-10' width=";
  EXPECT_EQ(print(*makeReport(1, "",
                              "header(height=300) detail(height=300) text(band=header text='Payment'" + place + "'1200') " +
                                  "compute(band=detail expression=\"'x'\"" + place + "'250')")),
            "1 | Payment x | ");
}

// The text of the heading would fit on the first sheet, beside the column.
TEST_F(PrintJob, AColumnTakesAlongAHeadingThatBeginsFurtherLeft) {
  const std::string place = " y='0' height='200' width='800' font.face='Arial' font.height='-10'";
  EXPECT_EQ(print(*makeReport(1, "",
                              "header(height=300) detail(height=300) text(band=header text='N' x='6000'" + place + ") " +
                                  "compute(band=detail expression=\"'1234567'\" x='6100'" + place + ")")),
            "1 | N 1234567 | ");
}

TEST_F(PrintJob, ASlantedTextThatLeavesItsFieldIsNotCutAtTheEdge) {
  const std::string slanted = " x='6200' y='0' width='250' height='900' font.face='Arial' font.height='-10' font.escapement='450')";
  std::string printed = print(*makeReport(1, "", "header(height=1000) detail(height=300) text(band=header text='Payment'" + slanted));
  EXPECT_EQ(printed.substr(0, 4), "1 | ");

  // Other programs read each slanted letter as a word of its own, in any order.
  std::erase_if(printed, [](char c) { return c < 'A' || c > 'z'; });
  std::ranges::sort(printed);
  EXPECT_EQ(printed, "Paemnty");
}

// Wherever its field begins, however wide that is and wherever the text stands in it.
TEST_F(PrintJob, EveryTextIsWholeOnOneSheet) {
  constexpr int sheetWidth = 6500;
  forEachSeed(40, [&](RandomSource& random) {
    const int count = random.between(1, 8);
    std::string objects;
    for (int index = 0; index < count; index++) {
      const std::string text(std::size_t(random.between(1, 45)), char('a' + index));
      const int x = random.between(0, 9000);
      objects += random.oneIn(2) ? " text(band=header text='" + text + "'" : " compute(band=summary expression=\"'" + text + "'\"";
      objects += " x='" + std::to_string(x) + "' y='" + std::to_string(index * 300) + "' width='" +
                 std::to_string(random.between(6000, 14000)) + "' height='200' alignment='" + std::to_string(random.between(0, 2)) +
                 "' border='" + std::to_string(random.oneIn(3) ? 2 : 0) + (random.oneIn(3) ? "' height.autosize=yes" : "'") +
                 " font.face='Arial' font.height='-10')";
    }
    const auto vantile = makeReport(1, "", "header(height=2500) detail(height=250) summary(height=2500)" + objects);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    const std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
    EXPECT_EQ(words.size(), std::size_t(count) + 1) << objects;
    std::set<int> sheets;
    for (const PrintedWord& word : words) {
      EXPECT_GE(word.rect.left, -2) << word.text << objects;
      EXPECT_LE(word.rect.right, sheetWidth + 2) << word.text << objects;
      sheets.insert(word.sheet);
    }
    EXPECT_EQ(int(sheets.size()), *sheets.rbegin() + 1) << "an empty sheet in " << objects;
  });
}

TEST_F(PrintJob, ATextThatIsLongerOnOnePageIsWholeThere) {
  constexpr int sheetWidth = 6500;
  const std::string look = " y='0' height='200' alignment='1' font.face='Arial' font.height='-10')";
  const std::string column = " compute(band=detail expression=\"'end'\" x='7200' width='600'" + look;
  for (const std::string band : {"header", "detail", "footer", "background"}) {
    for (const std::string condition : {"page() = 2", "sum(n for page) = 7", "first(n for page) = 3"}) {
      const std::string text = " compute(band=" + band + " expression=\"if(" + condition +
                               ", 'TheNextSheetContinuesThisList', 'x')\" x='2000' width='5800'" + look;
      const auto vantile = makeReport(5, "", "header(height=300) detail(height=4000) footer(height=300)" + column + text);
      ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

      int longTexts = 0;
      for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
        EXPECT_GE(word.rect.left, -2) << word.text << " in the " << band << " with " << condition;
        EXPECT_LE(word.rect.right, sheetWidth + 2) << word.text << " in the " << band << " with " << condition;
        longTexts += word.text.size() > 3;
      }
      EXPECT_EQ(longTexts, band == "detail" ? 2 : 1) << band << " with " << condition;
    }
  }
}

// A long text breaks its lines at the width of the paper, and its heading and the short texts go with it.
TEST_F(PrintJob, NoPartOfAGrowingTextIsPrintedTwice) {
  std::string longText;
  for (int word = 100; word < 250; word++) longText += "w" + std::to_string(word) + " ";
  const auto vantile = makeReport(
      2, "",
      "header(height=250) detail(height=250 height.autosize=yes) text(band=header text='Remark' x='1800' y='0' width='7500' "
      "height='200' font.face='Arial' font.height='-10') compute(band=detail expression=\"if(n = 1, '" +
          longText + "', 'short')\" x='1800' y='0' width='7500' height='200' height.autosize=yes font.face='Arial' font.height='-10')");
  EXPECT_EQ(print(*vantile).substr(0, 6), "1 2 | ");
  std::vector<std::string> words;
  for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
    if (word.sheet == 1) words.push_back(word.text);
    EXPECT_LE(word.rect.right, 6502) << word.text;
  }
  EXPECT_EQ(words.size(), 152u);
  EXPECT_EQ(std::set(words.begin(), words.end()).size(), words.size());
}

// The second sheet shows only one of the two columns below the first heading, which gets wider there. A number that is cut off would become
// "#".
TEST_F(PrintJob, AHeadingOverSeveralColumnsIsWholeOnEachSheet) {
  const auto column = [](const std::string& name, int x, int width) {
    return " compute(band=detail expression=\"'" + name + "'\" x='" + std::to_string(x) + "' y='0' height='200' width='" +
           std::to_string(width) + "' font.face='Arial' font.height='-10')";
  };
  const auto heading = [](const std::string& text, int x, int width, int level = 1) {
    return " text(band=header[" + std::to_string(level) + "] text='" + text + "' x='" + std::to_string(x) + "' y='0' height='200' width='" +
           std::to_string(width) + "' font.face='Arial' font.height='-10')";
  };
  const auto vantile = makeReport(1, "processing=1",
                                  "header[1](height=250) header[2](height=250) detail(height=250)" + column("a", 900, 5000) +
                                      column("b", 6000, 900) + column("c", 7000, 900) + column("d", 8000, 900) +
                                      heading("2024202520262027", 900, 5700) + heading("Others", 8000, 900));
  EXPECT_EQ(print(*vantile), "2024202520262027 1 a | 2024202520262027 b Others c d | ");

  // The inner heading needs more than the column "c". On the second sheet the outer one has space above the column "total" too.
  const auto nested = makeReport(
      1, "processing=1",
      "header[1](height=250) header[2](height=250) header[3](height=250) detail(height=250)" + column("a", 900, 3600) +
          column("b", 4600, 600) + column("c", 5300, 600) + column("d", 6000, 600) + column("e", 6700, 600) + column("total", 7400, 2000) +
          heading("20242025202620272028202920", 900, 6400) + heading("2024202520262027", 5300, 2000, /*level=*/2));
  EXPECT_EQ(print(*nested), "20242025202620272028202920 1 a b | 20242025202620272028202920 2024202520262027 c d e total | ");
}

// A sheet has space for one of the two columns.
TEST_F(PrintJob, AHeadingThatIsWiderThanItsColumnsOnASheetHasSeveralLines) {
  constexpr int columnWidth = 3500;
  const auto printWithHeading = [&](const std::string& text) {
    const std::string look = " y='0' height='200' font.face='Arial' font.height='-10' width=";
    const auto vantile = makeReport(1, "processing=1",
                                    "header[1](height=250) header[2](height=250) detail(height=250)"
                                    " compute(band=detail expression=\"'left'\" x='900'" +
                                        look + "'3500') compute(band=detail expression=\"'right'\" x='4500'" + look +
                                        "'3500') text(band=header[1] x='900' text='" + text + "'" + look + "'7100')");
    EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
    return wordsOfDocument(pdfPath);
  };

  const std::vector<PrintedWord> words = printWithHeading("Saint Elizabeth Hospital for Children and their Parents in Greater Manchester");
  const auto topOfRow = [&](int sheet) {
    const auto value = std::ranges::find(words, sheet == 0 ? "left" : "right", &PrintedWord::text);
    return value == words.end() ? 0 : value->rect.top;
  };
  int wordsOfHeading = 0;
  for (const PrintedWord& word : words) {
    if (word.text.size() == 1 || word.text == "left" || word.text == "right") continue;
    wordsOfHeading++;
    EXPECT_LE(word.rect.right, columnWidth + (word.sheet == 0 ? 900 : 50)) << word.text;
    EXPECT_LE(word.rect.bottom, topOfRow(word.sheet)) << word.text;
  }
  EXPECT_EQ(wordsOfHeading, 2 * 11);

  // Dots say where a heading ends that would fill the page.
  std::string endless;
  while (endless.size() < 3000) endless += "hospital ";
  int endsWithDots = 0;
  for (const PrintedWord& word : printWithHeading(endless)) endsWithDots += word.text.ends_with("...");
  EXPECT_EQ(endsWithDots, 2);
}

// The first heading would need more than a quarter of the page.
TEST_F(PrintJob, OnlyAHeadingThatIsTooHighForThePaperEndsWithDots) {
  const std::string look = " y='0' height='200' width='1200' font.face='Arial' font.height=";
  const auto vantile =
      makeReport(1, "processing=1",
                 "header[1](height=400) header[2](height=250) detail(height=250)"
                 " compute(band=detail expression=\"'a'\" x='900'" +
                     look + "'-10') compute(band=detail expression=\"'b'\" x='2200'" + look +
                     "'-10') text(band=header[1] text='Driver vehicle driver vehicle driver vehicle driver vehicle driver vehicle driver'"
                     " x='900'" +
                     look + "'-20') text(band=header[1] text='Working hours of drivers and helpers' x='2200'" + look + "'-10')");
  EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
  std::string words;
  int endsWithDots = 0;
  for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
    words += word.text + " ";
    endsWithDots += word.text.ends_with("...");
  }
  EXPECT_EQ(endsWithDots, 1) << words;
  EXPECT_TRUE(words.find("helpers") != std::string::npos) << words;
}

// A group of columns is divided only where both of its parts have space for the heading. Some groups have none, and leave theirs free.
TEST_F(PrintJob, AHeadingOverSeveralColumnsIsWholeAboveThemOnEachSheet) {
  constexpr int roundingError = 5;
  forEachSeed(40, [&](RandomSource& random) {
    const int sheetWidth = random.oneIn(2) ? 6500 : 9000;
    std::string objects;
    std::vector<int> columnCounts;
    std::set<char> groupsWithHeading;
    int x = 825;
    for (char group = 'a'; x < 20000; group++) {
      const int left = x;
      columnCounts.push_back(random.between(1, 6));
      for (int column = 0; column < columnCounts.back(); column++) {
        const int width = random.between(400, 1500);
        objects += " compute(band=detail expression=\"'" + std::string(1, group) + std::to_string(column) + "'\" x='" + std::to_string(x) +
                   "' y='0' height='200' width='" + std::to_string(width) + "' font.face='Arial' font.height='-8')";
        x += width + 25;
      }

      if (random.oneIn(3)) continue;
      groupsWithHeading.insert(group);

      // No letter is wider than 100.
      const std::string heading(std::size_t(random.between(2, std::min((x - left) / 100, 60))), group);
      objects += " text(band=header[1] text='" + heading + "' x='" + std::to_string(left) + "' y='0' height='200' width='" +
                 std::to_string(x - left - 25) + "' font.face='Arial' font.height='-8')";
    }
    const std::string paper = sheetWidth == 6500 ? "print.orientation=2" : "print.orientation=1";
    const auto vantile = makeReport(1, "processing=1 print.paper.size=1 " + paper,
                                    "header[1](height=250) header[2](height=250) detail(height=250)" + objects);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    std::map<std::pair<int, char>, Rect> headings;

    // The left edge of the first column that a group has on a sheet
    std::map<std::pair<int, char>, int> groups;
    std::vector<int> printedColumns(columnCounts.size());
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      EXPECT_LE(word.rect.right, sheetWidth + roundingError) << word.text << " on sheet " << word.sheet;
      const char group = word.text[0];
      if (group < 'a') continue;
      if (word.text.size() == 2 && word.text[1] < 'a') {
        const auto [place, isFirst] = groups.try_emplace({word.sheet, group}, word.rect.left);
        if (!isFirst) place->second = std::min(place->second, word.rect.left);
        printedColumns[std::size_t(group - 'a')]++;
      } else {
        EXPECT_TRUE(headings.try_emplace({word.sheet, group}, word.rect).second) << word.text;
      }
    }
    EXPECT_EQ(printedColumns, columnCounts);
    for (auto place = groups.begin(); place != groups.end(); ++place) {
      const auto [sheet, group] = place->first;
      if (!groupsWithHeading.contains(group)) continue;

      const auto heading = headings.find(place->first);
      ASSERT_NE(heading, headings.end()) << group << " on sheet " << sheet;
      EXPECT_GE(heading->second.left, place->second - roundingError) << group << " on sheet " << sheet;
      const auto next = std::next(place);
      const bool isLastOnSheet = next == groups.end() || next->first.first != sheet;
      EXPECT_LE(heading->second.right, (isLastOnSheet ? sheetWidth : next->second) + roundingError) << group << " on sheet " << sheet;
    }
  });
}

// A heading, a title or the text of a label is whole, or it has its beginning and says with dots or "#" where something is missing.
TEST_F(PrintJob, NoStaticTextIsCutWithoutASign) {
  int wholeTexts = 0;
  int cutTexts = 0;
  forEachSeed(60, [&](RandomSource& random) {
    enum { list, grid, labels };
    const int style = random.between(list, labels);
    const int sheetWidth = style == labels ? 3000 : 6500;
    const int width = random.between(400, 2500);
    const int x = style == grid ? 825 : random.between(0, sheetWidth - width);

    std::vector<std::string> source;
    std::string text;
    for (int index = random.between(1, 12); index > 0; index--) {
      const int length = random.between(2, 14);
      const bool isNumber = random.oneIn(4);
      source.emplace_back();
      while (std::ssize(source.back()) < length) source.back() += char(random.between(isNumber ? '2' : 'a', isNumber ? '9' : 'x'));
      text += (text.empty() ? "" : " ") + source.back();
    }
    const std::string band = style == labels ? "detail" : style == grid ? "header[" + std::to_string(random.between(1, 2)) + "]" : "header";
    const std::string look = " x='" + std::to_string(x) + "' width='" + std::to_string(width) + "' font.face='Arial' font.height='-10'";
    const std::string object = " text(band=" + band + " text='" + text + "' y='250' height='" + std::to_string(random.between(1, 3) * 180) +
                               "' alignment='" + std::to_string(random.between(0, 2)) + "'" + look + ")";
    const std::string bands[] = {"header(height=800) detail(height=250)",
                                 "header[1](height=800) header[2](height=800) detail(height=250) compute(band=detail expression=\"'1'\" "
                                 "y='0' height='200'" +
                                     look + ")",
                                 "detail(height=800)"};
    const auto vantile = makeReport(
        1, "processing=" + std::to_string(style) + " label.width=3000 label.height=800 label.columns=2 label.rows=1 label.sheet=yes",
        bands[style] + object);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    const std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
    const auto row = std::ranges::find(words, "1", &PrintedWord::text);
    ASSERT_NE(row, words.end());
    constexpr int tolerance = 30;
    const int left = style == grid ? x - tolerance : 0;
    const int right = style == grid ? x + width + tolerance : sheetWidth;
    const int bottom = style == labels ? 800 : row->rect.top;
    std::string shown;
    for (const PrintedWord& word : words) {
      if (word.text == "1") continue;
      EXPECT_GE(word.rect.left, left - tolerance) << word.text << object;
      EXPECT_LE(word.rect.right, right + tolerance) << word.text << object;
      EXPECT_LE(word.rect.bottom, bottom + tolerance) << word.text << object;
      shown += word.text;
    }
    std::string whole;
    for (const std::string& word : source) whole += word;
    if (shown == whole) {
      wholeTexts++;
      return;
    }
    cutTexts++;
    EXPECT_TRUE(shown.find("...") != shown.npos || shown.find('#') != shown.npos) << shown << object;
    EXPECT_TRUE(shown[0] == whole[0] || shown[0] == '#') << shown << object;
    for (const PrintedWord& word : words) {
      const bool isWholeNumber = std::ranges::find(source, word.text) != source.end() || word.text == "1";
      EXPECT_TRUE(isWholeNumber || word.text.find_first_of("0123456789") == word.text.npos) << word.text << object;
    }
  });
  EXPECT_GT(wholeTexts, 10);
  EXPECT_GT(cutTexts, 10);
}

// A text can be read as far as it goes, in its field and beside it, and says with dots or "#" where something is missing.
TEST_F(PrintJob, AStaticTextGoesOnlyAsFarAsItCanBeRead) {
  enum Place { onPaper, onGround, onBar, besideField, besideBar, inNewspaperColumn, placeCount };
  std::array<int, placeCount> wholeTexts{};
  std::array<int, placeCount> cutTexts{};
  forEachSeed(120, [&](RandomSource& random) {
    const int place = random.between(onPaper, inNewspaperColumn);
    const int x = random.between(1500, 2000);
    const int width = random.between(400, 1800);

    // What is beside the text can also cover the end of its field.
    const int leastMargin = place == besideField || place == besideBar ? std::max(-400, 400 - width) : 0;
    const int margin = place == onGround ? 0 : random.between(leastMargin, 400);
    const std::string font =
        " y='50' height='200' font.face='Arial' font.height='-10' alignment='" + std::to_string(random.between(0, 2)) + "'";
    const auto object = [](const std::string& type, int left, int right, const std::string& look) {
      return " " + type + "(band=header x='" + std::to_string(left) + "' width='" + std::to_string(right - left) + "' " + look + ")";
    };
    const std::string bar = "y='0' height='300' pen.style='5' brush.hatch='6' brush.color='8388608'";
    const std::string ground = " background.mode='2' background.color='8388608'";
    const std::string white = " color='16777215'";
    const std::string label = "text='Paid until 31.12.2026'" + font;
    const std::string text = object("text", x, x + width, label);

    // Where the letters can be read
    Span readable{0, 6500};
    std::string objects = text;
    if (place == onGround || place == onBar) {
      readable = {x - margin, x + width + margin};
      objects = place == onGround ? object("text", x, x + width, label + white + ground)
                                  : object("rectangle", readable.left, readable.right, bar) + object("text", x, x + width, label + white);
    } else if (place == besideField || place == besideBar) {
      readable.right = x + width + margin;
      objects += place == besideBar ? object("rectangle", readable.right, 6000, bar)
                                    : object("text", readable.right, 6000, "text=''" + font + ground);
    } else if (place == inNewspaperColumn) {
      readable.right = 3250;
    }
    const auto vantile =
        makeReport(2, place == inNewspaperColumn ? "print.columns=2" : "", "header(height=300) detail(height=5000)" + objects);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    std::string shown;
    constexpr int tolerance = 15;
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      if (word.sheet > 0 || word.text.size() == 1 || word.rect.left >= readable.right) continue;
      EXPECT_GE(word.rect.left, readable.left - tolerance) << word.text << objects;
      EXPECT_LE(word.rect.right, readable.right + tolerance) << word.text << objects;
      shown += word.text;
    }
    const bool isWhole = shown == "Paiduntil31.12.2026";
    (isWhole ? wholeTexts : cutTexts)[std::size_t(place)]++;
    const bool hasSign = shown.starts_with("P") && shown.ends_with("...") && shown.find_first_of("0123456789") == shown.npos;
    EXPECT_TRUE(isWhole || hasSign) << shown << objects;
  });
  EXPECT_EQ(cutTexts[onPaper] + cutTexts[inNewspaperColumn], 0);
  for (const Place place : {onGround, onBar, besideField, besideBar}) {
    EXPECT_GT(wholeTexts[place], 0) << place;
    EXPECT_GT(cutTexts[place], 0) << place;
  }
}

// Wherever the lines of a text end in their field, neither the edge of the paper nor, without a border, a logo leaves a part of an amount
// or a word.
TEST_F(PrintJob, NothingHidesThePartOfAWordWithoutASign) {
  constexpr int sheetWidth = 6500;
  constexpr int heightOfLine = 170;
  const std::string alignments[] = {"0", "1", "2", "3"};
  std::map<std::string, int> wholeTexts;
  std::map<std::string, int> cutTexts;
  forEachSeed(160, [&](RandomSource& random) {
    const bool isCompute = random.oneIn(2);
    const bool hasBorder = random.oneIn(2);
    const bool hasLogo = !isCompute && !hasBorder && random.oneIn(2);
    const std::string& alignment = alignments[random.between(0, 3)];
    const int lineCount = random.between(1, 4);
    const int width = random.between(1600, 3200);
    const int x = hasLogo ? random.between(0, sheetWidth - width) : random.between(sheetWidth - width, sheetWidth - width + 600);
    const int hiddenWidth = random.between(50, width - 1200);

    std::set<std::string> source;
    std::string text;
    std::string whole;
    for (int index = random.between(1, 9); index > 0; index--) {
      std::string word = random.oneIn(2) ? "12.345," + std::to_string(random.between(10, 99)) : std::string();
      for (int letters = word.empty() ? random.between(2, 9) : 0; letters > 0; letters--) word += char(random.between('a', 'k'));
      source.insert(word);
      text += (text.empty() ? "" : " ") + word;
      whole += word;
    }
    const std::string height = "' y='50' height='" + std::to_string(lineCount * heightOfLine) + "'";
    std::string objects = isCompute ? " compute(band=header expression=\"'" + text + "'\"" : " text(band=header text='" + text + "'";
    objects += " alignment='" + alignment + "' border='" + (hasBorder ? "2" : "0") + "' x='" + std::to_string(x) + "' width='" +
               std::to_string(width) + height + " font.face='Arial' font.height='-10')";
    const int logo = hasLogo ? x + width - hiddenWidth : sheetWidth;
    if (hasLogo) {
      objects += " rectangle(band=header x='" + std::to_string(logo) + "' width='" + std::to_string(hiddenWidth + 50) + height +
                 " pen.style='5' brush.hatch='6' brush.color='16777215')";
    }
    const auto vantile = makeReport(1, "", "header(height=900) detail(height=250)" + objects);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
    std::erase_if(words, [](const PrintedWord& word) { return word.text == "1"; });

    // Nobody misreads a short text that is hidden altogether.
    if (std::ranges::all_of(words, [&](const PrintedWord& word) { return word.rect.left >= logo; })) return;

    std::string shown;
    for (const PrintedWord& word : words) {
      // The edge of its field cuts off the end of a value.
      if (isCompute && word.rect.left >= words.front().rect.left + width) continue;
      shown += word.text;

      // A hair of the last letter may be hidden, but not of a digit.
      const bool hasDigits = word.text.find_first_of("0123456789") != word.text.npos;
      const int tolerance = hasDigits ? 15 : 30;

      // A value of one line ends at the edge of its field, but not within a number.
      const bool mayEndAnywhere = isCompute && !hasLogo && lineCount == 1 && !hasDigits;
      const bool isBelowLogo = hasLogo && word.rect.top + word.rect.height() / 2 >= 50 + lineCount * heightOfLine;
      EXPECT_TRUE(word.rect.right <= logo + tolerance || mayEndAnywhere || isBelowLogo)
          << word.text << " at " << word.rect.right << objects;
      const bool hasSign = word.text.ends_with("...") || word.text.ends_with('#');
      EXPECT_TRUE(source.contains(word.text) || (hasSign && !hasDigits)) << word.text << objects;
    }
    (shown == whole ? wholeTexts : cutTexts)[alignment]++;
  });
  for (const std::string& alignment : alignments) {
    EXPECT_GT(wholeTexts[alignment], 5) << alignment;
    EXPECT_GT(cutTexts[alignment], 0) << alignment;
  }
}

// The edge of the paper moves the title to the right, below a box at the beginning of its field.
TEST_F(PrintJob, ATitleBeginsBehindWhatWouldCoverItsBeginning) {
  for (const std::string alignment : {"1", "2"}) {
    const auto vantile =
        makeReport(1, "",
                   "header(height=300) detail(height=300) text(band=header text='Register of all clubs of the association "
                   "with their fees' x='0' y='0' width='2000' height='200' font.face='Arial' font.height='-10' alignment='" +
                       alignment +
                       "') rectangle(band=header x='0' y='0' width='1000' height='250' brush.hatch='6' "
                       "brush.color='8388608')");
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
    const std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
    const auto first = std::ranges::find(words, "Register", &PrintedWord::text);
    ASSERT_NE(first, words.end()) << alignment;
    EXPECT_GE(first->rect.left, 995) << alignment;
  }
}

// The edge of the paper moves the second text to the left, where it has to end before the first one or its frame.
TEST_F(PrintJob, ATextThatIsMovedKeepsADistanceFromItsNeighbour) {
  const std::string font = " y='50' height='200' font.face='Arial' font.height='-10'";
  int wholeTexts = 0;
  int cutTexts = 0;
  for (const std::string border : {"0", "2"}) {
    for (int right = 5400; right <= 5900; right += 20) {
      const auto vantile =
          makeReport(1, "",
                     "header(height=300) detail(height=300) text(band=header text='Lender' alignment='1' x='4000' width='" +
                         std::to_string(right - 4000) + "' border='" + border + "'" + font +
                         ") text(band=header text='Insured value' x='6100' width='400'" + font + ")");
      ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
      const std::vector<PrintedWord> words = wordsOfDocument(pdfPath);

      // A whole text may touch its neighbour, and is then read as one word with it.
      const bool isWhole = std::ranges::count(words, "value", &PrintedWord::text) > 0;
      (isWhole ? wholeTexts : cutTexts)++;
      const auto moved = std::ranges::find_if(words, [](const PrintedWord& word) { return word.text.starts_with("Ins"); });
      EXPECT_TRUE(isWhole || (moved != words.end() && moved->rect.left > right + 10)) << border << " " << right;
    }
  }
  EXPECT_GT(wholeTexts, 0);
  EXPECT_GT(cutTexts, 0);
}

// The edge of the paper moves the heading of the last column to the left, where a long one comes from the other side. Each keeps its field.
TEST_F(PrintJob, AHeadingThatIsMovedAndALongOneShareTheSpaceBetweenThem) {
  int cutLongOnes = 0;
  int cutMovedOnes = 0;
  forEachSeed(80, [&](RandomSource& random) {
    const int width = random.between(400, 900);
    const std::string font = " y='50' height='200' font.face='Arial' font.height='-10'";
    const auto textOf = [&](char letter, int wordCount) {
      std::string text;
      for (int word = 0; word < wordCount; word++) text += (word > 0 ? " " : "") + std::string(std::size_t(random.between(2, 7)), letter);
      return text;
    };
    const std::string longText = textOf('a', random.between(2, 10));
    const std::string movedText = textOf('v', 3) + " vvvvvvv";
    const int left = 6490 - width;
    std::vector<std::string> texts = {
        " text(band=header text='" + longText + "' x='3000' width='" + std::to_string(random.between(500, left - 3100)) + "'" + font + ")",
        " text(band=header text='" + movedText + "' x='" + std::to_string(left) + "' width='" + std::to_string(width) + "'" + font + ")"};
    if (random.oneIn(2)) std::swap(texts[0], texts[1]);
    const std::string objects = texts[0] + texts[1];
    ASSERT_EQ(printJob(*makeReport(1, "", "header(height=300) detail(height=300)" + objects), PrintDialogs::suppressed), VN_OK);

    std::string shownLong;
    std::string shownMoved;
    int endOfLong = 0;
    int beginOfMoved = 6500;
    bool isMoved = false;
    constexpr int tolerance = 15;
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      if (word.text == "1") continue;
      EXPECT_LE(word.rect.right, 6500 + tolerance) << word.text << objects;

      // Two whole texts may touch each other, and are then read as one word.
      if (const std::size_t moved = word.text.find('v'); word.text[0] == 'a' && moved != word.text.npos) {
        shownLong += word.text.substr(0, moved);
        shownMoved += word.text.substr(moved);
        continue;
      }
      // The dots can be a word of their own.
      if (word.text[0] != '.') isMoved = word.text[0] == 'v';
      (isMoved ? shownMoved : shownLong) += word.text;
      if (isMoved) {
        beginOfMoved = std::min(beginOfMoved, word.rect.left);
      } else {
        endOfLong = std::max(endOfLong, word.rect.right);
      }
    }
    const auto isWholeOrHasDots = [](const std::string& shown, std::string whole) {
      std::erase(whole, ' ');
      return shown == whole || (shown.starts_with(whole.substr(0, 1)) && shown.ends_with("..."));
    };
    EXPECT_TRUE(isWholeOrHasDots(shownLong, longText)) << shownLong << objects;
    EXPECT_TRUE(isWholeOrHasDots(shownMoved, movedText)) << shownMoved << objects;

    // Two whole texts may come a little too close to each other.
    constexpr int digitWidth = 77;
    EXPECT_LE(endOfLong, beginOfMoved + digitWidth) << objects;
    EXPECT_LE(beginOfMoved, left + 100) << objects;
    cutLongOnes += shownLong.ends_with("...");
    cutMovedOnes += shownMoved.ends_with("...");
  });
  EXPECT_GT(cutLongOnes, 0);
  EXPECT_GT(cutMovedOnes, 0);
}

// The third line has no space in its field, and a bar stands below that.
TEST_F(PrintJob, ALineBelowItsFieldIsNotPartlyCovered) {
  int wholeTexts = 0;
  int cutTexts = 0;
  for (int top = 380; top <= 620; top += 10) {
    const auto vantile =
        makeReport(1, "",
                   "header(height=900) detail(height=300) text(band=header text='Drinks, course and guests' x='0' y='50' "
                   "width='800' height='320' font.face='Arial' font.height='-10') rectangle(band=header x='0' y='" +
                       std::to_string(top) + "' width='900' height='250' pen.style='5' brush.hatch='6' brush.color='13434879')");
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
    const std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
    const auto last = std::ranges::find(words, "guests", &PrintedWord::text);
    const bool hasDots = std::ranges::any_of(words, [](const PrintedWord& word) { return word.text.ends_with("..."); });
    EXPECT_NE(last != words.end(), hasDots) << top;
    (hasDots ? cutTexts : wholeTexts)++;
    EXPECT_TRUE(last == words.end() || top >= last->rect.top + last->rect.height() * 6 / 10) << top;
  }
  EXPECT_GT(wholeTexts, 0);
  EXPECT_GT(cutTexts, 0);
}

// The fields of a form stand in columns whose lines are at different heights, and boxes above each other may share their border.
TEST_F(PrintJob, EveryFieldOfAFormHigherThanThePaperIsWholeOnOneSheet) {
  constexpr int sheetHeight = 9000;
  forEachSeed(40, [&](RandomSource& random) {
    std::string objects;
    int fieldCount = 0;
    const int columnCount = random.between(1, 3);
    for (int column = 0; column < columnCount; column++) {
      const int height = random.between(180, 300);
      const int overlap = random.between(-30, 15);
      int y = random.between(0, 150);
      for (int line = 100; y < 15000; line++, fieldCount++) {
        objects += " text(band=detail text='" + std::string(1, char('a' + column)) + std::to_string(line) + "' x='" +
                   std::to_string(1000 + column * 1500) + "' y='" + std::to_string(y) + "' width='1200' height='" + std::to_string(height) +
                   "' border='" + (overlap > 0 ? "2" : "0") + "' font.face='Arial' font.height='-9')";
        y += height - overlap;
      }
    }
    const std::string detail = random.oneIn(2) ? "detail(height=15500)" : "detail(height=15500 height.autosize=yes)";
    ASSERT_EQ(printJob(*makeReport(1, "", detail + objects), PrintDialogs::suppressed), VN_OK);

    std::map<std::string, PrintedWord> fields;
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      if (word.text == "1") continue;
      EXPECT_TRUE(fields.try_emplace(word.text, word).second) << word.text << " is printed twice";
      EXPECT_GE(word.rect.top, -10) << word.text;
      EXPECT_LE(word.rect.bottom, sheetHeight + 10) << word.text;
    }
    EXPECT_EQ(int(fields.size()), fieldCount);
    for (auto next = fields.begin(); next != fields.end();) {
      const auto field = next++;
      if (next == fields.end() || next->first[0] != field->first[0]) continue;
      const bool isOnSameSheet = next->second.sheet == field->second.sheet;
      EXPECT_TRUE(isOnSameSheet ? next->second.rect.top > field->second.rect.top + 150 : next->second.sheet == field->second.sheet + 1)
          << field->first;
    }
  });
}

// The bands around the rows continue on further sheets like the rows themselves.
TEST_F(PrintJob, EveryTextOfABandHigherThanThePaperIsWholeOnOneSheet) {
  for (const std::string band : {"summary", "trailer.1", "header.1", "detail"}) {
    forEachSeed(5, [&](RandomSource& random) {
      std::string texts;
      int textCount = 0;
      int bottom = 0;
      for (int y = random.between(0, 150); y < 20000; y += random.between(200, 900)) {
        texts += " text(band=" + band + " text='t" + std::to_string(++textCount) + "' x='1000' y='" + std::to_string(y) +
                 "' width='800' height='200' border='" + (random.oneIn(2) ? "2" : "0") + "' font.face='Arial' font.height='-9')";
        bottom = y + 200;
      }
      const auto heightOf = [&](const std::string& each, int height) { return std::to_string(each == band ? bottom + 3000 : height); };
      const auto vantile = makeReport(2, "",
                                      "detail(height=" + heightOf("detail", 200) + ") summary(height=" + heightOf("summary", 0) +
                                          ") group(level=1 header.height=" + heightOf("header.1", 0) +
                                          " trailer.height=" + heightOf("trailer.1", 0) + " by=('n'))" + texts);
      ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

      constexpr int sheetHeight = 9000;
      std::map<std::string, int> counts;
      for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
        counts[word.text]++;
        EXPECT_GE(word.rect.top, -10) << word.text << " in " << band;
        EXPECT_LE(word.rect.bottom, sheetHeight + 10) << word.text << " in " << band;
      }
      for (int text = 1; text <= textCount; text++) EXPECT_EQ(counts["t" + std::to_string(text)], band == "summary" ? 1 : 2) << band;

      // The free space at the end of the band has no sheet of its own.
      EXPECT_FALSE(printedText().ends_with("| | ")) << band;
    });
  }
}

// These boxes are nearly high enough for two lines. A line that is cut would be found on both sheets.
TEST_F(PrintJob, TheLineOfABoxIsNotCutBetweenSheets) {
  constexpr int fieldCount = 45;
  for (int height = 238; height <= 250; height += 3) {
    for (int top = 0; top < height; top += 60) {
      std::string fields;
      for (int field = 0; field < fieldCount; field++) {
        fields += " text(band=detail text='" + std::to_string(100 + field) + "' x='1000' y='" +
                  std::to_string(top + field * (height - 10)) + "' width='800' height='" + std::to_string(height) +
                  "' border='2' font.face='Arial' font.height='-10')";
      }
      ASSERT_EQ(printJob(*makeReport(1, "", "detail(height=12000)" + fields), PrintDialogs::suppressed), VN_OK);
      EXPECT_EQ(wordsOfDocument(pdfPath).size(), std::size_t(fieldCount) + 1) << height << " from " << top;
    }
  }
}

// The row is higher than the sheet only by the free space below its text.
TEST_F(PrintJob, FreeSpaceBelowATextGetsNoSheet) {
  EXPECT_EQ(print(*makeReport(2, "", "detail(height=9500)")), "1 | 2 | ");

  for (int lineCount = 55; lineCount < 62; lineCount++) {
    std::string lines = "x";
    for (int line = 1; line < lineCount; line++) lines += "~r~nx";
    const auto vantile =
        makeReport(1, "",
                   "detail(height=900 height.autosize=yes) compute(band=detail expression=\"'" + lines +
                       "'\" x='1000' y='0' width='800' height='150' height.autosize=yes font.face='Arial' font.height='-10')");
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
    const std::string printed = printedText();
    EXPECT_NE(printed.substr(printed.size() - 4), "| | ") << lineCount;
  }
}

Bitmap pictureOf(const Sheets& sheets, Sheet sheet) {
  const Device& paper = sheets.target().device;
  Bitmap picture(paper.horzRes, paper.vertRes);
  Dc dc(picture);
  dc.fillRect({0, 0, paper.horzRes, paper.vertRes}, 0xFFFFFF);
  sheets.paint(dc, sheet, Rect{0, 0, paper.horzRes, paper.vertRes});
  return picture;
}

// The boxes overlap by their border, so the sheet ends in the middle of them. Their left borders form a single line without gaps.
TEST_F(PrintJob, BoxOfTheNextSheetLeavesNoLineOnThisOne) {
  std::string fields;
  for (int y = 0; y < 12000; y += 180)
    fields += " text(band=detail text='' x='1000' y='" + std::to_string(y) + "' width='800' height='190' border='2' font.height='-9')";
  const auto vantile = makeReport(1, "", "detail(height=12500)" + fields);
  const Sheets sheets(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)), Target::paper);
  const int x = sheets.target().margins.left + sheets.target().scale.toPixelsX(1000) - 1;
  ASSERT_EQ(sheets.pageCount(), 2);
  for (const int page : {0, 1}) {
    const Bitmap picture = pictureOf(sheets, {.page = page});
    int lines = 0;
    for (int y = 1; y < sheets.target().device.vertRes; y++)
      lines += picture.getPixel({x, y}) != 0xFFFFFF && picture.getPixel({x, y - 1}) == 0xFFFFFF;
    EXPECT_EQ(lines, 1) << page;
  }
}

// White headings could not be read beside their bar, and the bars of the next sheet began in the margin of this one.
TEST_F(PrintJob, BarsStandBehindTheColumnsOfEachSheet) {
  constexpr Color barColor = 0x808000;
  const auto bar = [&](const std::string& name, int y) {
    return " rectangle(band=header name=" + name + " x='20' y='" + std::to_string(y) +
           "' width='1300' height='200' pen.style='5' brush.hatch='6' brush.color='" + std::to_string(barColor) + "')";
  };
  std::string objects = bar("wide", 0) + bar("bar0", 300);
  for (int number = 1; number <= 10; number++) {
    objects += " compute(band=detail expression='1' x='" + std::to_string(1400 * number) + "' y='0' height='200' width='1300')" +
               bar("bar" + std::to_string(number), 300);
  }
  const auto vantile = makeReport(1, "processing=1 grid.lines=1", "header(height=550) detail(height=250)" + objects);
  int number = 0;
  for (const GridTable::Entry& entry : gridTableOf(*vantile)->entries()) {
    const int left = entry.column->x.integer();
    const int width = entry.column->width.integer();
    VnObject& ownBar = *vantile->findObject("bar" + std::to_string(number++));
    setLength(ownBar.x, left, OldExpression::drop);
    setLength(ownBar.width, width, OldExpression::drop);
    setLength(vantile->findObject("wide")->width, left + width - 20, OldExpression::drop);
  }

  const Sheets sheets(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)), Target::paper);
  const Target& paper = sheets.target();
  ASSERT_EQ(sheets.stripCount(), 3);
  for (int strip = 0; strip < sheets.stripCount(); strip++) {
    Rect columns{paper.page.cx, 0, 0, 0};
    for (const GridColumn& column : gridColumnsOf(*vantile, paper)) {
      if (column.left / paper.page.cx != strip) continue;
      columns.left = std::min(columns.left, column.left % paper.page.cx);
      columns.right = std::max(columns.right, column.left % paper.page.cx + column.width);
    }

    const Bitmap picture = pictureOf(sheets, {.strip = strip});
    for (const int y : {100, 400}) {
      const auto isBar = [&](int x) { return picture.getPixel({x, paper.margins.top + paper.scale.toPixelsY(y)}) == barColor; };
      int left = 0;
      while (left < paper.device.horzRes && !isBar(left)) left++;
      int right = paper.device.horzRes;
      while (right > left && !isBar(right - 1)) right--;
      constexpr int roundingErrors = 3;
      EXPECT_NEAR(left - paper.margins.left, columns.left, roundingErrors) << strip << " at " << y;
      EXPECT_NEAR(right - paper.margins.left, columns.right, roundingErrors) << strip << " at " << y;
    }
  }
}

// A bar behind headings and a rule below the rows reach beyond the paper. Only the columns that do so themselves go to the next sheet.
TEST_F(PrintJob, ABarBehindSeveralColumnsMovesNoneOfThem) {
  constexpr Color barColor = 0x808000;
  constexpr int sheetWidth = 6500;
  forEachSeed(5, [&](RandomSource& random) {
    const int left = random.between(825, 1200);
    const int right = random.between(sheetWidth + 100, left + sheetWidth - 20);
    const auto barIn = [&](const std::string& band, int y, int height) {
      return " rectangle(band=" + band + " x='" + std::to_string(left) + "' y='" + std::to_string(y) + "' width='" +
             std::to_string(right - left) + "' height='" + std::to_string(height) + "' pen.style='5' brush.hatch='6' brush.color='" +
             std::to_string(barColor) + "')";
    };
    std::string objects = barIn("header", 0, 300) + barIn("detail", 220, 50);
    std::map<std::string, int> sheets;
    for (int x = left + 20; right - x > 400;) {
      const int rest = right - 20 - x;
      const int width = rest < 1000 ? rest : random.between(500, rest - 450);
      const std::string number = std::to_string(sheets.size() / 2 + 2);
      const std::string place = " x='" + std::to_string(x) + "' y='0' width='" + std::to_string(width) +
                                "' height='200' font.face='Arial' font.height='-10' alignment='1')";
      objects += " text(band=header text='H" + number + "'" + place + " compute(band=detail expression=\"'" + number + "'\"" + place;
      sheets[number] = sheets["H" + number] = x + width > sheetWidth;
      x += width + 20;
    }
    const auto vantile = makeReport(1, "", "header(height=300) detail(height=300)" + objects);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    const Sheets pages(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)), Target::paper);
    const Target& paper = pages.target();
    ASSERT_EQ(pages.stripCount(), 2);
    const Bitmap pictures[] = {pictureOf(pages, {}), pictureOf(pages, {.strip = 1})};
    std::map<std::string, int> printed;
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      if (word.text == "1") continue;
      printed[word.text] = word.sheet;
      const Bitmap& picture = pictures[word.sheet];
      const int x = paper.margins.left + paper.scale.toPixelsX((word.rect.left + word.rect.right) / 2);
      for (const int y : {250, 300 + 245})
        EXPECT_EQ(picture.getPixel({x, paper.margins.top + paper.scale.toPixelsY(y)}), barColor) << word.text << " at " << y << objects;
    }
    EXPECT_EQ(printed, sheets) << objects;
  });
}

// The third sheet begins in the middle of the bar, because of the field in the footer.
TEST_F(PrintJob, NoSheetShowsAnEmptyPieceOfABar) {
  constexpr Color barColor = 0x808000;
  const auto field = [](const std::string& band, int left, int right) {
    return " compute(band=" + band + " expression=\"'a'\" border='2' x='" + std::to_string(left) + "' y='0' width='" +
           std::to_string(right - left) + "' height='200')";
  };
  const auto vantile = makeReport(1, "",
                                  "header(height=300) detail(height=300) footer(height=300) rectangle(band=header x='825' y='0' "
                                  "width='6300' height='300' pen.style='5' brush.hatch='6' brush.color='" +
                                      std::to_string(barColor) + "')" + field("detail", 845, 5000) + field("detail", 5020, 7105) +
                                      field("footer", 6900, 13300));
  const Sheets sheets(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)), Target::paper);
  const Target& paper = sheets.target();
  ASSERT_EQ(sheets.stripCount(), 3);
  for (int strip = 0; strip < 3; strip++) {
    const Point place{paper.margins.left + paper.scale.toPixelsX(strip == 0 ? 1000 : 100), paper.margins.top + paper.scale.toPixelsY(150)};
    EXPECT_EQ(pictureOf(sheets, {.strip = strip}).getPixel(place) == barColor, strip < 2) << strip;
  }
}

// The line lies outside the field, and so in the margin.
TEST_F(PrintJob, FieldsAtTheEdgesOfTheSheetHaveWholeBorders) {
  const auto field = [](int x, int y) {
    return " text(band=detail text='' border='2' x='" + std::to_string(x) + "' y='" + std::to_string(y) + "' width='1000' height='500')";
  };
  const auto vantile = makeReport(1, "", "detail(height=2000)" + field(0, 500) + field(5500, 500));
  const Sheets sheets(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)), Target::paper);
  const Bitmap picture = pictureOf(sheets, {});

  std::string lines;
  const int y = sheets.target().margins.top + sheets.target().scale.toPixelsY(750);
  for (int x = 0; x < sheets.target().device.horzRes; x++) {
    if (picture.getPixel({x, y}) != 0xFFFFFF) lines += std::to_string(x - sheets.target().margins.left) + " ";
  }
  const int width = sheets.target().page.cx;
  EXPECT_EQ(lines, "-1 " + std::to_string(sheets.target().scale.toPixelsX(1000)) + " " +
                       std::to_string(sheets.target().scale.toPixelsX(5500) - 1) + " " + std::to_string(width) + " ");
}

TEST_F(PrintJob, TextThatIsTooLongEndsWithAWholeLineAndDots) {
  const std::string field =
      " compute(band=detail expression=\"'a~r~nb~r~nc~r~nd'\" x='1000' width='800' font.face='Arial' font.height='-10' y=";
  EXPECT_EQ(print(*makeReport(1, "", "detail(height=2000)" + field + "'0' height='560')" + field + "'1000' height='400')")),
            "1 a b c... a b... | ");
}

// The sheets must agree on where the title begins and ends, wherever the second one begins.
TEST_F(PrintJob, ATitleThatIsWiderThanThePaperContinuesOrEndsWithDots) {
  const std::string title =
      "Register of all clubs of the association with their fees and years of foundation, for the members of the board who meet on each "
      "Monday";
  const std::string font = " y='0' height='200' font.face='Arial' font.height='-10'";
  const struct {
    std::string column;
    int sheetCount;
    int rightOnFirstSheet = 6505;
  } lists[] = {
      {"", 1},
      {" rectangle(band=header x='5000' width='500' y='0' height='250' brush.hatch='6' brush.color='8388608')", 1, 5005},
      {" compute(band=detail expression=\"'far'\" x='7000' width='400'" + font + ")", 2},
      {" compute(band=detail expression=\"'far'\" x='2500' width='5000' border='2'" + font + ")", 2},
  };
  const struct {
    int width;
    bool hasSpaceForTitle;
  } fields[] = {{3000, false}, {6000, false}, {6510, false}, {7500, false}, {9000, true}, {15000, true}};
  for (const auto& [column, sheetCount, rightOnFirstSheet] : lists) {
    for (const auto& [width, hasSpaceForTitle] : fields) {
      for (const int x : {0, 300}) {
        for (const char* const alignment : {"0", "1", "2"}) {
          const std::string place = " x='" + std::to_string(x) + "' width='" + std::to_string(width) + "' alignment='" + alignment + "'";
          const auto vantile = makeReport(
              1, "", "header(height=300) detail(height=300) text(band=header text='" + title + "'" + place + font + ")" + column);
          ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

          std::string printed;
          std::set<int> sheets;
          std::set<int> sheetsWithTitle;
          for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
            sheets.insert(word.sheet);
            if (word.text == "1" || word.text == "far") continue;
            sheetsWithTitle.insert(word.sheet);
            EXPECT_GE(word.rect.left, -5) << word.text << place << column;
            EXPECT_LE(word.rect.right, word.sheet == 0 ? rightOnFirstSheet : 6505) << word.text << place << column;
            printed += (printed.empty() ? "" : " ") + word.text;
          }
          EXPECT_EQ(int(sheets.size()), *sheets.rbegin() + 1) << "an empty sheet with" << place << column;
          if (hasSpaceForTitle) {
            EXPECT_EQ(printed, title) << place << column;
            EXPECT_GT(sheetsWithTitle.size(), 1u) << place << column;
            continue;
          }
          EXPECT_EQ(int(sheets.size()), sheetCount) << place << column;
          EXPECT_EQ(sheetsWithTitle, std::set{0}) << place << column;
          ASSERT_TRUE(printed.ends_with("...")) << printed << place << column;
          printed.resize(printed.size() - 3);
          EXPECT_TRUE(printed.size() > 50 && title.starts_with(printed)) << printed << place << column;
        }
      }
    }
  }
}

TEST_F(PrintJob, ATitleThatContinuesOnTheNextSheetDividesNoAmount) {
  const std::string ending = " 15,504,500.00 EUR";
  const std::string lineBreak = "~r~n";
  const std::string secondLine = lineBreak + "Examined by the treasurer in 2,500.00 hours";
  const std::string longEnding =
      ", which the treasurer and both auditors have examined and found to be right, with all receipts and statements of the bank, in "
      "2,500.00 "
      "hours";
  const struct {
    std::string type;
    std::string ending;
    std::string look;
  } objects[] = {
      {"text", "", "height='200'"},
      {"text", "", "height='220'"},
      {"compute", "", "height='200'"},
      {"compute", "", "height='200' alignment='1'"},
      {"compute", "", "height='290'"},
      {"compute", secondLine, "height='340'"},
      {"compute", secondLine, "height='340' alignment='2'"},
      {"compute", longEnding, "height='340'"},
  };
  std::string title = "Plants in pots and containers, which we have counted and valued at prices of last year for the meeting on";
  for (int letters = 0; letters < 12; letters++) {
    title += letters % 6 == 0 ? " m" : "m";
    for (const auto& [type, furtherWords, look] : objects) {
      const std::string text = title + ending + furtherWords;
      const std::string content = type == "text" ? "text='" + text + "'" : "expression=\"'" + text + "'\"";
      const std::string object =
          type + "(band=header " + content + " " + look + " x='0' y='0' width='12000' font.face='Arial' font.height='-10')";
      ASSERT_EQ(printJob(*makeReport(0, "", "header(height=400) " + object), PrintDialogs::suppressed), VN_OK);

      // The sheets lie beside each other.
      std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
      std::ranges::stable_sort(words, {}, [](const PrintedWord& word) { return std::pair(word.rect.top, word.sheet); });
      std::string printed;
      for (const PrintedWord& word : words) printed += (printed.empty() ? "" : " ") + word.text;
      const std::size_t lineEnd = text.find(lineBreak);
      EXPECT_EQ(printed, lineEnd == text.npos ? text : std::string(text).replace(lineEnd, lineBreak.size(), " ")) << object;
    }
  }
}

// The words of each of these lists are whole on one of its two sheets, and nothing covers them.
TEST_F(PrintJob, AWideListShowsEveryWord) {
  const std::string title =
      "Register of all members of the association who have paid 12,345.60 francs for the year, with their addresses and the 2,345.60 "
      "francs "
      "that are still open";
  const std::string font = " font.face='Arial' font.height='-10'";
  const std::string wide = " x='0' y='0' width='13000'" + font;
  const struct {
    std::string objects;
    std::string words;

    // The part of the second sheet on which the title cannot be read.
    int coveredFrom = 0;
    int coveredTo = 0;
  } lists[] = {
      {"compute(band=header expression=\"'8,725,755.19 francs for lessons and skis'\" x='6400' y='0' width='1500' height='250' "
       "alignment='1'" +
           font + ")",
       "8,725,755.19 francs for lessons"},
      {"compute(band=header expression=\"'" + title + "~r~nPaid in cash~r~nStill open'\" height='340'" + wide + ")",
       title + " Paid in cash Still open"},
      {"compute(band=header expression=\"'" + title + "'\" height='200'" + wide +
           ") rectangle(band=header x='6400' y='0' width='1500' height='300' brush.hatch='6' brush.color='16777215')",
       title, 0, 1400},
      {"compute(band=header expression=\"'" + title + "'\" height='200' x='0' y='0' width='9000'" + font +
           ") rectangle(band=header x='8500' y='0' width='500' height='300' brush.hatch='6' brush.color='16777215')",
       title.substr(0, title.find(" francs that")), 2000, 2500},
      {"text(band=header text='Clubs~r~n" + title + "~r~nPaid~r~nOpen' height='340' border='2' alignment='1'" + wide + ")",
       "Clubs " + title + " Paid Open"},
      {"text(band=header text='Clubs~r~nPaid 12,345.60 francs~r~n" + title + "' height='340' alignment='2' x='0' y='60' width='7000'" +
           font + ")",
       "Clubs Paid 12,345.60 francs " + title.substr(0, title.find(" who"))},
      {"text(band=detail text='" + title + "' height='200' height.autosize=yes" + wide + ")", title},
  };
  for (const auto& [objects, expected, coveredFrom, coveredTo] : lists) {
    const auto vantile = makeReport(1, "", "header(height=400) detail(height=300 height.autosize=yes) " + objects);
    ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

    std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
    std::ranges::stable_sort(words, {}, [](const PrintedWord& word) { return std::pair(word.rect.top, word.sheet); });
    std::string printed;
    for (const PrintedWord& word : words) {
      if (word.text == "1") continue;
      printed += (printed.empty() ? "" : " ") + word.text;
      const bool isCovered = word.sheet == 1 && word.rect.left < coveredTo && word.rect.right > coveredFrom;
      EXPECT_TRUE(word.rect.left >= -5 && word.rect.right <= 6505 && !isCovered) << word.text << " in " << objects;
    }
    EXPECT_TRUE(printed.starts_with(expected)) << printed << " in " << objects;
  }
}

TEST_F(PrintJob, OnlyPagesWithWordsBesideThePaperGetASecondSheet) {
  const std::string place = " x='6300' y='0' width='800' height='200' font.face='Arial' font.height='-10'";
  const std::string sheetNumber =
      "footer(height=300) compute(band=footer expression=\"string(pageacross()) + '/' + string(pagecountacross())\""
      " x='0' y='0' width='800' height='200' font.height='-10')";
  EXPECT_EQ(print(*makeReport(5, "",
                              "detail(height=4000) summary(height=300) rectangle(band=header x='6000' y='0' width='900' height='9') "
                              "compute(band=summary expression=\"'Total'\"" +
                                  place + ")" + sheetNumber)),
            "1 2 1/1 | 3 4 1/1 | 5 1/2 | Total | ");

  // The first text ends at the edge of the sheet, and the second stands alone on the next page.
  EXPECT_EQ(
      print(*makeReport(1, "",
                        "detail(height=10000) text(band=detail text='end' x='1000' y='8800' width='800' height='200' font.height='-10')"
                        " text(band=detail text='right' x='7000' y='9500' width='800' height='200' font.height='-10')")),
      "1 end | right | ");
}

TEST_F(PrintJob, TheTitleOfAGroupBoxIsWholeOnOneSheet) {
  const auto boxAt = [](int x, int width, const std::string& more = "") {
    return " groupbox(band=detail text='EmergencyContact' border='2' x='" + std::to_string(x) + "' y='0' width='" + std::to_string(width) +
           "' height='900' font.face='Arial' font.height='-10' " + more + ")";
  };
  const std::string farColumn = " compute(band=detail expression=\"'far'\" x='7000' y='400' width='600' height='200' font.height='-10')";
  const struct {
    std::string objects;
    const char* sheets;
  } cases[] = {
      {boxAt(5000, 1400), "1 EmergencyContact | "},
      {boxAt(5800, 2000), "1 | EmergencyContact | "},
      {boxAt(5800, 2000) + farColumn, "1 | EmergencyContact far | "},

      // Only the frame is divided.
      {boxAt(3000, 5000), "1 EmergencyContact | "},
      {boxAt(3000, 8000) + farColumn, "1 EmergencyContact | far | "},
      {boxAt(5800, 8000), "1 | EmergencyContact | "},
      {boxAt(3000, 4000, "righttoleft=1"), "1 | EmergencyContact | "},
  };
  for (const auto& [objects, sheets] : cases) {
    EXPECT_EQ(print(*makeReport(1, "", "detail(height=1000)" + objects)), sheets) << objects;
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      EXPECT_GE(word.rect.left, -2) << objects;
      EXPECT_LE(word.rect.right, 6502) << objects;
    }
  }
}

// A total that reaches a little beyond the paper moves alone. If each page needs a second sheet anyway, the column goes there with it.
TEST_F(PrintJob, AColumnThatFitsStaysWithoutItsTotal) {
  const auto place = [](int width) {
    return " x='5700' y='0' width='" + std::to_string(width) + "' height='200' font.face='Arial' font.height='-10' alignment='1'";
  };
  const std::string column = " compute(band=detail expression=\"'fee'\"" + place(750) + ")";
  const struct {
    std::string objects;
    const char* sheets;
  } cases[] = {
      {"compute(band=summary expression=\"'TotalOfAll'\"" + place(900) + ")", "1 fee 2 fee | 3 fee | TotalOfAll | "},
      {"compute(band=trailer.1 expression=\"'SumOfFees'\"" + place(900) + ")", "1 fee 2 fee | 3 fee | SumOfFees | "},
      {"rectangle(band=header x='5700' y='0' width='900' height='200')", "1 fee 2 fee | 3 fee | "},
      {"compute(band=footer expression=\"'SumOfFees'\"" + place(900) + ")", "1 2 | fee fee SumOfFees | 3 | fee SumOfFees | "},
      {"compute(band=summary expression=\"'TotalOfAll'\"" + place(900) +
           ") compute(band=footer expression=\"'x'\" x='7000' y='0' width='200' "
           "height='200' font.height='-10')",
       "1 2 | fee fee x | 3 | fee TotalOfAll x | "},
  };
  for (const auto& [objects, sheets] : cases) {
    EXPECT_EQ(print(*makeReport(3, "",
                                "header(height=300) detail(height=3500) summary(height=300) footer(height=300) "
                                "group(level=1 by=('1') trailer.height=300) " +
                                    column + " " + objects)),
              sheets)
        << objects;
  }
}

TEST_F(PrintJob, TitleExtendsOverNewspaperColumns) {
  const auto vantile = makeReport(4, "print.columns=2 print.columns.width=2000",
                                  "header(height=300) detail(height=4000) text(band=header text='Title' hidesnaked=1 alignment='1' "
                                  "x='0' y='0' width='6000' height='200' font.height='-10')");
  const std::string text = print(*vantile);
  ASSERT_NE(text.find("Title"), text.npos) << text;
  EXPECT_EQ(text.find("Title"), text.rfind("Title")) << text;
}

TEST_F(PrintJob, NumbersPagesByGroup) {
  const std::string withPageNumbers =
      "detail(height=4000) footer(height=300) compute(band=footer name=page x='0' y='0' width='2000' height='200' "
      "expression=\"string(page()) + '/' + string(pagecount())\" font.height='-10')";
  const struct {
    const char* group;
    const char* sheets;
  } cases[] = {
      {"", "1 2 1/3 | 3 4 2/3 | 5 3/3 | "},
      {"group(level=1 by=('mod(n, 2)') newpage=yes resetpagecount=yes)", "1 1/1 | 2 1/1 | 3 1/1 | 4 1/1 | 5 1/1 | "},
      {"group(level=1 by=('int(n / 4)') newpage=yes resetpagecount=yes)", "1 2 1/2 | 3 2/2 | 4 5 1/1 | "},
  };
  for (const auto& [group, sheets] : cases) EXPECT_EQ(print(*makeReport(5, "", withPageNumbers + group)), sheets) << group;
}

TEST_F(PrintJob, EveryPageHasGroupHeadersAndSumsOfItsOwnRows) {
  const std::string place = " x='0' y='0' width='1500' height='200' font.face='Arial' font.height='-10' hidesnaked=1)";
  const std::string pageTotal = "footer(height=300) compute(band=footer expression=\"'=' + string(sum(n for page))\"" + place;
  const std::string heading =
      "group(level=1 by=('int(n / 2)') header.height=300 trailer.height=300) "
      "compute(band=header.1 expression=\"'Group' + string(int(n / 2))\"" +
      place + "compute(band=trailer.1 expression='~'End~''" + place;
  const struct {
    const char* settings;
    std::string statements;
    const char* sheets;
  } cases[] = {
      {"",
       "detail(height=9000) text(band=detail text='low' x='0' y='8790' width='1500' height='200' font.face='Arial' font.height='-10') " +
           heading,
       "Group0 1 =1 | Group0 low End =0 | Group1 2 =2 | Group1 low =0 | Group1 3 =3 | Group1 low End =0 | "},
      {"", "detail(height=9000) " + heading, "Group0 1 =1 | Group0 End =0 | Group1 2 =2 | Group1 3 =3 | Group1 End =0 | "},
      {"", "detail(height=8500) " + heading, "Group0 1 =1 | Group0 End =0 | Group1 2 =2 | Group1 3 =3 | Group1 End =0 | "},
      {"", "detail(height=8300) " + heading, "Group0 1 =1 | Group0 End =0 | Group1 2 =2 | Group1 3 =3 | Group1 End =0 | "},
      {"print.columns=2 print.columns.width=3000", "detail(height=8000)", "1 =3 2 | 3 =3 | "},
  };
  for (const auto& [settings, statements, sheets] : cases)
    EXPECT_EQ(print(*makeReport(3, settings, statements + pageTotal)), sheets) << statements;
}

// Whether a text needs a second line depends on the sum of its page, and the number of rows on a page on the height of the texts.
TEST_F(PrintJob, RowsGrowWithTheSumsOfTheirPage) {
  constexpr int rowCount = 150;
  for (int width = 400; width <= 900; width += 50) {
    SCOPED_TRACE(width);
    ASSERT_NE(print(*makeReport(rowCount, "",
                                "detail(height=200 height.autosize=yes) compute(band=detail expression=\"'total ' + sum(n for page)\" "
                                "x='1000' y='0' height='200' height.autosize=yes font.face='Arial' font.height='-10' width='" +
                                    std::to_string(width) + "')")),
              "failed");

    // The rows of each sheet by their top edges, and the sums with theirs.
    std::map<int, std::map<int, int>> rows;
    std::map<int, std::vector<std::pair<int, int>>> sums;
    for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
      if (word.text == "total") continue;
      if (word.rect.left < 900) {
        rows[word.sheet][word.rect.top] = std::stoi(word.text);
      } else {
        sums[word.sheet].push_back({word.rect.bottom, std::stoi(word.text)});
      }
    }

    int printedRows = 0;
    for (const auto& [sheet, numbers] : rows) {
      int expectedSum = 0;
      for (const auto& [top, number] : numbers) expectedSum += number;
      printedRows += int(numbers.size());

      std::set<int> rowsWithSum;
      for (const auto& [bottom, sum] : sums[sheet]) {
        EXPECT_EQ(sum, expectedSum);
        const auto nextRow = numbers.lower_bound(bottom - 10);
        ASSERT_NE(nextRow, numbers.begin());
        rowsWithSum.insert(std::prev(nextRow)->second);
      }
      EXPECT_EQ(rowsWithSum.size(), numbers.size()) << "A sum reaches into the next row of sheet " << sheet;
    }
    EXPECT_EQ(printedRows, rowCount);
  }
}

TEST_F(PrintJob, AHighHeaderCutsNoText) {
  std::set<std::string> results;
  for (int height = 8600; height < 9000; height += 20)
    results.insert(print(*makeReport(2, "", "header(height=" + std::to_string(height) + ") detail(height=250)")));
  EXPECT_EQ(results, (std::set<std::string>{"1 | 2 | ", "failed"}));
}

TEST_F(PrintJob, GroupsAndTotalsBelowAHighHeaderCutNoText) {
  constexpr int sheetHeight = 9000;
  const std::string text = " x='0' y='0' width='2000' height='330' font.face='Arial' font.height='-20')";
  for (const std::string& bands :
       {std::string("group(level=1 by=('n') header.height=120)"), std::string("group(level=1 by=('n') header.height=100 newpage=yes)"),
        "group(level=1 by=('n') trailer.height=400) text(band=trailer.1 text='End'" + text,
        "summary(height=400) text(band=summary text='Total'" + text}) {
    std::set<bool> results;
    for (int space = 150; space <= 600; space += 15) {
      SCOPED_TRACE(bands + " with " + std::to_string(space));
      const std::string header = "header(height=" + std::to_string(sheetHeight - space) + ")";
      const bool isPrinted = print(*makeReport(2, "", header + " detail(height=250) " + bands)) != "failed";
      results.insert(isPrinted);
      if (!isPrinted) continue;

      std::multiset<std::string> printed;
      for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
        printed.insert(word.text);
        EXPECT_LE(word.rect.bottom, sheetHeight + 10) << word.text;
      }
      EXPECT_EQ(printed.count("1"), 1);
      EXPECT_EQ(printed.count("2"), 1);
    }
    EXPECT_EQ(results.size(), 2) << bands;
  }
}

TEST_F(PrintJob, CleansUpHoweverItEnds) {
  registerControls();
  MessageLog messages;
  Person person;
  const Window window = messages.addWindow("report", WS_VISIBLE, {0, 0, 400, 300});
  std::unique_ptr<VnInstance> vantile;

  const char* const allPages = "PRINTSTART(4) PRINTPAGE(1,1) PRINTPAGE(2,1) PRINTPAGE(3,1) PRINTPAGE(4,1) PRINTEND(4)";
  const char* const twoPages = "PRINTSTART(4) PRINTPAGE(1,1) PRINTPAGE(2,1) PRINTPAGE(3,1) PRINTEND(2)";
  const auto clickCancel = [&] { person.click(cancelButton(), {5, 5}); };
  const struct {
    const char* name;
    const char* statements;
    std::function<void()> onThirdPage;
    int result;
    const char* notifications;
    const char* message;
  } cases[] = {
      {"undisturbed", "", [] {}, VN_OK, allPages, ""},
      {"cancelled by the user", "", clickCancel, VNE_FAILED, twoPages, ""},
      {"cancelled by the owner", "", [&] { EXPECT_EQ(cancelPrint(*vantile), VN_DONE); }, VNE_FAILED, twoPages, ""},
      {"second job", "", [&] { EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), VNE_FAILED); }, VN_OK, allPages, ""},
      {"no space for rows", "header(height=9000)", [] {}, VNE_FAILED, "", "Height of bands exceeds page, increase paper size"},
      {"full disk", "", [] { limitFileSize(100); }, VNE_FAILED, allPages, "The document could not be printed on PDF."},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    vantile = makeReport(8, "", std::string("detail(height=4000) ") + test.statements);
    setWindow(*vantile, window);
    int page = 0;
    owner->log.clear();
    owner->onPage = [&] {
      if (++page == 3) test.onThirdPage();
    };
    person.modals.clear();
    if (*test.message) person.answer(IDOK);

    EXPECT_EQ(printJob(*vantile, PrintDialogs::shown), test.result);
    EXPECT_EQ(owner->log, test.notifications);
    EXPECT_EQ(person.modals.empty() ? "" : person.modals[0].text, test.message);

    const bool hasLeftFile = std::filesystem::remove(pdfPath);
    EXPECT_EQ(hasLeftFile, test.result == VN_OK);
    EXPECT_TRUE(window.isWindowEnabled());
    EXPECT_FALSE(cancelButton());
  }
  limitFileSize(RLIM_INFINITY);
}

TEST_F(PrintJob, AppendsToDocumentOfApplication) {
  const auto vantile = makeReport(3, "", "detail(height=4000)");
  const std::unique_ptr<PrinterDc> document = printerOf(*vantile)->createDC({});
  document->startDoc("Two lists");
  EXPECT_EQ(printInto(*vantile, *document), VN_OK);
  EXPECT_EQ(printInto(*vantile, *document), VN_OK);
  EXPECT_GT(document->endDoc(), 0);
  EXPECT_EQ(printedText(), "1 2 | 3 | 1 2 | 3 | ");
}

TEST_F(PrintJob, FailsWithoutPrinter) {
  const auto vantile = makeReport(8, "", "detail(height=4000)");
  std::ofstream(std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini") << "[devices]\nPDF=\n";
  EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), VNE_FAILED);
  EXPECT_EQ(owner->log, "");
}

TEST_F(PrintJob, EndsWhenOwnerDestroysVantile) {
  registerControls();
  MessageLog messages;
  Person person;
  const Window window = messages.addWindow("report", WS_VISIBLE, {0, 0, 400, 300});
  auto vantile = makeReport(8, "", "detail(height=4000)");
  setWindow(*vantile, window);
  owner->onPage = [&] {
    EXPECT_TRUE(cancelButton());
    window.destroyWindow();
    vantile.reset();
  };

  EXPECT_THROW(printJob(*vantile, PrintDialogs::shown), VantileGone);
  EXPECT_FALSE(cancelButton());
  EXPECT_FALSE(std::filesystem::exists(pdfPath));
}

}  // namespace
}  // namespace vn
