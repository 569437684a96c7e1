#include "vantile/render/printing/print.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <set>
#include <span>
#include <sstream>
#include <string>
#include <vector>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/draw/bitmap.h"
#include "platform/testing/seededruns.h"
#include "platform/window/display.h"
#include "platform/window/testing/messagelog.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/printing/sheets.h"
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
    std::string text;
    for (const std::string& sheet : sheetsOfDocument(pdfPath)) {
      for (const char c : sheet) {
        if (c == '\n' && !text.empty() && text.back() != ' ') text += ' ';
        if (static_cast<unsigned char>(c) > ' ') text += c;
      }
      if (!text.empty() && text.back() != ' ') text += ' ';
      text += "| ";
    }
    return text;
  }

  // Prints without dialogs and returns printedText(), or "failed".
  std::string print(VnInstance& vantile) const { return printJob(vantile, PrintDialogs::suppressed) == VN_OK ? printedText() : "failed"; }

  const std::string pdfPath = std::string(std::getenv("VANTILE_DATA")) + "/report.pdf";
  const std::shared_ptr<PrintOwner> owner = std::make_shared<PrintOwner>();
};

// Makes writing fail beyond this size, as it does on a full disk.
void limitFileSize(rlim_t bytes) {
  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit limit{bytes, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &limit);
}

TEST_F(PrintJob, PrintsRequestedPagesAndCopies) {
  const auto vantile = makeReport(103, "print.page.range='2,5-7' print.page.rangeinclude=1 print.copies=2", "detail(height=800)");
  const std::string oneCopy = "12 13 14 15 16 17 18 19 20 21 22 | 56 57 58 59 60 61 62 63 64 65 66 | ";
  EXPECT_EQ(print(*vantile), oneCopy + oneCopy);
  EXPECT_EQ(owner->log, "PRINTSTART(10) PRINTPAGE(2,1) PRINTPAGE(6,1) PRINTPAGE(2,2) PRINTPAGE(6,2) PRINTEND(4)");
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
      {5, "print.columns=3 print.columns.width=6000", "detail(height=4000)", "1 3 2 4 | 5 | "},

      {0, "", "detail(height=4000)", "| "},
  };
  for (const auto& [rowCount, settings, statements, sheets] : cases) {
    EXPECT_EQ(print(*makeReport(rowCount, settings, statements)), sheets) << settings << statements;
  }
}

// The field fills the width of the sheet and the height of its row.
TEST_F(PrintJob, FieldsAtTheEdgesOfTheirBandHaveWholeBorders) {
  const struct {
    const char* border;
    const char* lines;
  } cases[] = {{"1", "left right top bottom "}, {"2", "left right top bottom "}, {"4", "bottom "}};
  for (const auto& [border, lines] : cases) {
    const auto vantile = makeReport(
        1, "", "detail(height=500) text(band=detail text='' x='0' y='0' width='6500' height='500' border='" + std::string(border) + "')");
    const Device paper = printerOf(*vantile)->deviceFor(paperSettings(*vantile));
    const Sheets sheets(*vantile, paper, Target::paper);
    const Rect area{0, 0, paper.horzRes, 1000};
    Bitmap picture(area.right, area.bottom);
    Dc dc(picture);
    dc.fillRect(area, 0xFFFFFF);
    sheets.paint(dc, {}, area);

    const Target& target = sheets.target();
    const Point origin{target.margins.left, target.margins.top + headersHeight(*vantile, target.scale)};
    const Size size{target.scale.toPixelsX(6500), target.scale.toPixelsY(500)};
    std::string found;
    const auto look = [&](const char* side, int x, int y) {
      if (picture.getPixel({origin.x + x, origin.y + y}) == 0) found += side + std::string(" ");
    };
    look("left", -1, size.cy / 2);
    look("right", size.cx, size.cy / 2);
    look("top", size.cx / 2, -1);
    look("bottom", size.cx / 2, size.cy);
    EXPECT_EQ(found, lines);
    EXPECT_EQ(picture.getPixel({origin.x + size.cx / 2, origin.y + size.cy + 1}), 0xFFFFFFu) << "the next row, with border " << border;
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

// Six and a half inches are printable.
TEST_F(PrintJob, TheDefinitionAloneDecidesWhereASheetBegins) {
  const std::string wide = "detail(height=300) compute(band=detail name=c x='5500' y='0' width='2000' height='150' font.height='-8' ";
  const struct {
    std::string statements;
    const char* sheets;
  } cases[] = {
      {wide + "expression=\"'here'\")", "1 | here | "},
      {wide + "expression=\"''\")", "1 | | "},

      // The background of a field that begins in the left quarter goes on, but its text ends with the sheet.
      {"detail(height=300) text(band=detail text='whole' x='1000' y='0' width='9000' height='150' alignment='1' font.height='-8')",
       "1 whole | "},
      {wide + "expression=\"'here'\") rectangle(band=detail x='0' y='0' width='9000' height='9')", "1 | here | "},

      // The number beside them leaves space, but fields do not slide off the sheet on which they begin.
      {"detail(height=300) text(band=detail text='middle' x='2000' y='0' width='9000' height='150' alignment='1' font.height='-8' "
       "slideleft=yes) text(band=detail text='end' x='11500' y='0' width='800' height='150' font.height='-8' slideleft=yes)",
       "1 | middle | end | "},
  };
  for (const auto& [statements, sheets] : cases) EXPECT_EQ(print(*makeReport(1, "", statements)), sheets) << statements;
}

// The second sheet begins with the wide field, in the middle of the bar.
TEST_F(PrintJob, ABarThatOneSheetShowsToItsEndIsNotOnTheNext) {
  const auto vantile = makeReport(1, "",
                                  "detail(height=300) rectangle(band=detail x='5000' y='0' width='1000' height='200' brush.hatch='6') "
                                  "text(band=detail text='' x='5500' y='0' width='2000' height='150')");
  const Sheets sheets(*vantile, printerOf(*vantile)->deviceFor(paperSettings(*vantile)), Target::paper);
  ASSERT_EQ(sheets.stripCount(), 2);

  const auto hasInkAt = [&](int strip, int x) {
    const Target& target = sheets.target();
    Bitmap picture(target.device.horzRes, target.device.vertRes);
    Dc dc(picture);
    sheets.paint(dc, {.strip = strip}, Rect{0, 0, target.device.horzRes, target.device.vertRes});
    return picture.getPixel({target.margins.left + target.scale.toPixelsX(x), target.margins.top + target.scale.toPixelsY(100)}) == 0;
  };
  EXPECT_TRUE(hasInkAt(0, 5750));
  EXPECT_FALSE(hasInkAt(1, 5750 - 5500));
}

TEST_F(PrintJob, FieldsEndAtTheEdgesAroundThem) {
  const std::string number = "compute(band=detail name=c x='0' y='0' height='150' alignment='1' font.face='Arial' font.height='-8' ";

  // The last of the newspaper columns would leave the paper, and so all of them are narrower.
  const auto news =
      makeReport(2, "print.columns=2 print.columns.width=6300", "detail(height=9000) " + number + "expression='12345' width='5000')");
  EXPECT_EQ(print(*news).find("12345"), std::string::npos);

  const auto sheet = makeReport(1, "", "detail(height=300) " + number + "expression='12345' width='9000')");
  EXPECT_NE(print(*sheet).find("12345"), std::string::npos);
}

// Their lines are not at the same heights.
TEST_F(PrintJob, LongTextsSideBySideAreDividedBetweenTheirOwnLines) {
  constexpr int wordCount = 400;
  constexpr int sheetHeight = 9000;
  const auto growingText = [](char tag, int x, int fontSize) {
    std::string text;
    for (int word = 1; word <= wordCount; word++) text += tag + std::to_string(word) + " ";
    return " text(band=detail text='" + text + "' x='" + std::to_string(x) +
           "' y='0' width='600' height='200' height.autosize=yes font.face='Arial' font.height='-" + std::to_string(fontSize) + "')";
  };
  const auto vantile =
      makeReport(1, "", "detail(height=200 height.autosize=yes)" + growingText('a', 1000, 10) + growingText('b', 2000, 13));
  ASSERT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);

  std::set<std::string> texts;
  for (const PrintedWord& word : wordsOfDocument(pdfPath)) {
    EXPECT_TRUE(texts.insert(word.text).second) << word.text << " is printed twice";
    EXPECT_GE(word.rect.top, -10) << word.text;
    EXPECT_LE(word.rect.bottom, sheetHeight + 10) << word.text;
  }
  EXPECT_EQ(texts.size(), 2 * wordCount + 1u);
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
      {"group(level=1 by=('int(n / 4)')) group(level=2 by=('n > 2') newpage=yes resetpagecount=yes)", "1 2 1/1 | 3 1/1 | 4 5 1/1 | "},
  };
  for (const auto& [group, sheets] : cases) EXPECT_EQ(print(*makeReport(5, "", withPageNumbers + group)), sheets) << group;
}

TEST_F(PrintJob, EachRowCountsInTheTotalOfThePageOnWhichItBegins) {
  const auto vantile = makeReport(2, "",
                                  "detail(height=9500) footer(height=300) compute(band=footer expression=\"'=' + string(sum(n for page))\" "
                                  "x='0' y='0' width='1500' height='200' font.height='-10')");
  EXPECT_EQ(print(*vantile), "1 =1 | =0 | 2 =2 | =0 | ");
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

// Without a dialog the keyboard belongs to another window of the application.
TEST_F(PrintJob, KeysTypedMeanwhileWaitForItsEnd) {
  MessageLog messages;
  Person person;
  messages.addWindow("list", WS_VISIBLE, {0, 0, 400, 300}).setFocus();
  const auto vantile = makeReport(8, "", "detail(height=4000)");
  owner->onPage = [] { keyInput('A', /*down=*/true); };
  messages.take();
  EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), VN_OK);
  EXPECT_EQ(messages.take().find("list keydown"), std::string::npos);
  person.wait(0);
  EXPECT_NE(messages.take().find("list keydown"), std::string::npos);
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
