// Tests of nested reports as an application sees them: loading, printing, painting, saving, and the windows of the children.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <memory>
#include <ranges>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/files/file.h"
#include "platform/testing/seededruns.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/painting/metafile.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/printing/sheets.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/storage/savedrows.h"
#include "vantile/window/testing/nestedfixture.h"
#include "vantile/window/testing/randomoperations.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/preview.h"

namespace vn {
namespace {

using platform::param;

const std::string growing = " height.autosize=yes ";

// The rows of such a child are the numbers from 1 to its argument `last`. Its argument `tag` says whose child it is.
std::string numbersTable(const std::string& more = "") {
  return "table(column=(type=long name=n dbname='n' key=yes update=yes) update='numbers' updatewhere=0 "
         "retrieve='SELECT n FROM numbers WHERE n <= :last ORDER BY n' arguments=(('last', number), ('tag', string)) " +
         more + ") ";
}

std::string parentTable(const std::string& data) {
  return "table(column=(type=char(9) name=name dbname='name') column=(type=long name=size dbname='size')) data(" + data + ") ";
}

std::string childAt(const std::string& band, const std::string& name, const std::string& place, const std::string& more = growing) {
  return " report(band=" + band + " name=" + name + " dataobject='" + name + "'" + place + nestArguments({"size", "name"}) + more + ") ";
}

const std::string numberField = fieldAt("detail", "tag + string(n)");
const std::string plainChild = reportHead() + numbersTable() + "detail(height=250)" + numberField;
const std::string usualPlace = placeOf(0, 250, 3000, 500);

std::string parentWith(const std::string& data, const std::string& objects, const std::string& settings = "") {
  return reportHead(settings) + parentTable(data) + "detail(height=1000 height.autosize=yes)" + fieldAt("detail", "name") + objects;
}

struct NestedReports : EmployeeFixture {
  NestedReports() {
    std::string sql = "create table numbers (n int not null primary key)";
    for (int number = 1; number <= 120; number++) sql += " insert numbers values (" + std::to_string(number) + ")";
    runAndCommit(sql);
    writeDefinition("kid", plainChild);
  }

  // The window gets its connection before it is first painted.
  void open(const std::string& text) {
    fixture.reset();
    fixture = std::make_unique<WindowFixture>(reportHead());
    window = Window(vnCreateWindow(0, "", platform::WS_VISIBLE | platform::WS_POPUP, 0, 0, 600, 400, 0, 0, 0,
                                   reinterpret_cast<VnVantile*>(compileSyntax(text, hostWithTestFolder()).vantile.release())));
    ASSERT_TRUE(window) << compileSyntax(text).error;
    setOwner(*instanceOf(window), fixture->owner);
    vnSetTrans(window.id(), reinterpret_cast<VmTransaction*>(&database));
  }

  // Returns the words from top to bottom, with "|" between the sheets.
  std::string print() {
    words = printWords(window);
    std::ranges::sort(words, {}, [](const PrintedWord& word) { return std::tuple(word.sheet, word.rect.top, word.rect.left); });
    return textOfWords();
  }

  std::string textOfWords() const {
    std::string text;
    int sheet = 0;
    for (const PrintedWord& word : words) {
      for (; sheet < word.sheet; sheet++) text += "| ";
      text += word.text + " ";
    }
    return text;
  }

  // Returns where the first word with this text was printed, rounded to fiftieths.
  std::string placeOfWord(const std::string& text) const {
    const auto word = std::ranges::find(words, text, &PrintedWord::text);
    if (word == words.end()) return "missing";
    const auto rounded = [](int length) { return std::to_string((length + 20) / 50 * 50); };
    return std::to_string(word->sheet) + ": " + rounded(word->rect.left) + ", " + rounded(word->rect.top);
  }

  static std::string series(const std::string& tag, int first, int last) {
    std::string text;
    for (int number = first; number <= last; number++) text += tag + std::to_string(number) + " ";
    return text;
  }

  std::string takeBoxes() {
    std::string texts;
    for (const platform::ModalRecord& box : fixture->person.modals) texts += box.text + "\n";
    fixture->person.modals.clear();
    return texts;
  }

  // The new window has no connection.
  void saveAndOpen(const std::string& file) {
    ASSERT_GT(window.sendMessage(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str())), 0);
    window = Window(vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 100, 100, 0, 0, 0, vnLoadFile(file.c_str(), nullptr)));
    ASSERT_EQ(vnLoadData(file.c_str(), window.id()), VN_OK);
  }

  Window childWindow(const char* name = "kid") const { return Window(window.sendMessage(VNM_GETCHILD, 0, param(name))); }

  static void sortWindow(Window sorted, const char* order) {
    sorted.sendMessage(VNM_SETSORT, 0, param(order));
    sorted.sendMessage(VNM_SORT);
  }

  std::unique_ptr<WindowFixture> fixture;
  Window window;
  std::vector<PrintedWord> words;
};

// These tests are about places and texts. They are not repeated over the network.
struct NestedReportLayout : NestedReports {};

TEST_F(NestedReportLayout, ChildRunsOnOverThePagesOfItsParent) {
  writeDefinition("kid", plainChild + "header(height=250) footer(height=250)" + fieldAt("header", "'Head' + string(page())") +
                             fieldAt("footer", "sum(n for page)"));
  open(parentWith("'a', 3, 'b', 70, 'c', 3, 'd', 3", "header(height=500)" + fieldAt("header", "'Top'") +
                                                         childAt("detail", "kid", usualPlace) +
                                                         fieldAt("detail", "'End'", 0, 750, "slideup=directlyabove")));

  EXPECT_EQ(print(), "Top a Head1 a1 a2 a3 6 End | Top b Head2 " + series("b", 1, 30) + "465 | Top Head3 " + series("b", 31, 61) +
                         "1426 | Top Head4 " + series("b", 62, 70) + "594 End c Head4 c1 c2 c3 6 End d Head4 d1 d2 d3 6 End ");
  EXPECT_EQ(placeOfWord("465"), "1: 0, 8750");
  EXPECT_EQ(placeOfWord("594"), "3: 0, 3000");
  EXPECT_EQ(window.sendMessage(VNM_NESTEDROWCOUNT), 79);
  EXPECT_EQ(fixture->owner->log.find("RETRIEVE"), std::string::npos);
  EXPECT_EQ(fixture->owner->log.find("SQLPREVIEW"), std::string::npos);
}

// A line that is cut by the edge of a sheet would be found on both.
TEST_F(NestedReportLayout, NoLineOfALongTextIsCutBetweenSheets) {
  constexpr int lineCount = 250;
  constexpr int sheetHeight = 9000;
  std::string text;
  std::vector<std::string> lines;
  for (int line = 0; line < lineCount; line++) {
    lines.push_back("yj" + std::to_string(100 + line));
    text += (line > 0 ? "~r~n" : "") + lines.back();
  }
  for (const char* const child : {"", "kid"}) {
    for (int headerHeight = 200; headerHeight < 400; headerHeight += 25) {
      const std::string place = placeOf(3000, 0, 1500, 200) + " font.face='Arial' font.height='-9'";
      open(parentWith("'a', 3", "header(height=" + std::to_string(headerHeight) + ") compute(band=detail expression=\"'" + text + "'\"" +
                                    place + growing + ")" + (*child ? childAt("detail", child, usualPlace) : "")));
      print();
      std::vector<std::string> printed;
      for (const PrintedWord& word : words) {
        if (!word.text.starts_with("yj")) continue;
        printed.push_back(word.text);
        EXPECT_GE(word.rect.top, headerHeight - 10) << word.text;
        EXPECT_LE(word.rect.bottom, sheetHeight + 10) << word.text;
      }
      EXPECT_EQ(printed, lines) << child << " below " << headerHeight;
    }
  }
}

// The first text would cross the edge of the sheet. On the next one it must not cover the second.
TEST_F(NestedReportLayout, ATextThatMovesToTheNextSheetPushesDownTheOneBelow) {
  open(parentWith("'a', 1",
                  childAt("detail", "kid", usualPlace) + fieldAt("detail", "'First'", 0, 8900) + fieldAt("detail", "'Second'", 0, 9080)));
  EXPECT_EQ(print(), "a a1 | First Second ");
  EXPECT_NEAR(words.back().rect.top - words[2].rect.top, 180, 10);
}

TEST_F(NestedReportLayout, SettingsOfTheChildAndItsObject) {
  const std::string end = fieldAt("detail", "'End'", 0, 750, "slideup=directlyabove");
  const std::string labels = "processing=2 label.width=1500 label.height=1000 ";
  const struct {
    const char* subject;
    std::string child;
    std::string object;
    int size;
    std::string printed;
    const char* word;
    const char* place;
  } cases[] = {
      {"no rows", plainChild + "header(height=250)" + fieldAt("header", "'Head'"), growing, 0, "a End ", "End", "0: 0, 250"},
      {"fixed height", plainChild, "", 9, "a a1 a2 End ", "End", "0: 0, 750"},
      {"a row that would be cut off", plainChild + "footer(height=100)" + fieldAt("footer", "sum(n for page)", 0, 0, "height='100'"), "", 9,
       "a a1 1 End ", "1", "0: 0, 650"},
      {"a total that would be cut off", plainChild + "summary(height=250)" + fieldAt("summary", "'Total'"), "", 2, "a a1 a2 End ", "a2",
       "0: 0, 500"},
      {"a total that just fits", plainChild + "summary(height=250)" + fieldAt("summary", "'Total'"), "", 1, "a a1 Total End ", "Total",
       "0: 0, 500"},
      {"a group total that just fits",
       plainChild + "group(level=1 by=('tag') trailer.height=250)" + fieldAt("trailer.1", "'Total'", 0, 0, "height='250'"), "", 1,
       "a a1 Total End ", "Total", "0: 0, 500"},
      {"bands as high as the object",
       reportHead() + numbersTable() + "header(height=100) detail(height=200) summary(height=200)" + fieldAt("header", "'Head'") +
           numberField + fieldAt("summary", "'Total'"),
       "", 1, "a Head a1 Total End ", "Total", "0: 0, 550"},
      {"only a total", reportHead() + numbersTable() + "detail(height=0) summary(height=500)" + fieldAt("summary", "'Total'"), "", 9,
       "a Total End ", "Total", "0: 0, 250"},
      {"rows that fill their bands", reportHead() + numbersTable() + "detail(height=250)" + fieldAt("detail", "n", 0, 0, "height='250'"),
       "", 9, "a 1 2 End ", "2", "0: 0, 500"},
      {"border", plainChild, growing + "border='2'", 2, "a a1 a2 End ", "End", "0: 0, 750"},
      {"criteria", plainChild + "column(id=1" + placeOf(0, 0, 0, 0) + ")", growing + "criteria='>= :size\n1'", 5, "a a1 a5 End ", "a5",
       "0: 0, 500"},
      {"sort and filter", reportHead() + numbersTable("sort='n D' filter='n <> 2'") + "detail(height=250)" + numberField, growing, 3,
       "a a3 a1 End ", "a1", "0: 0, 500"},
      {"other units",
       "release 8; vantile(units=3) " + numbersTable() + "detail(height=2540)" + fieldAt("detail", "n", 1270, 0, "height='500'"), growing,
       2, "a 1 2 End ", "2", "0: 500, 1250"},
      {"groups on new pages", plainChild + "group(level=1 by=('n > 2') header.height=250 newpage=yes)" + fieldAt("header.1", "'Group'"),
       growing, 3, "a Group a1 a2 | Group a3 End ", "End", "1: 0, 500"},
      {"newspaper columns", reportHead("print.columns=2 print.columns.width=1500") + numbersTable() + "detail(height=4000)" + numberField,
       growing, 5, "a a1 a3 a2 a4 | a5 End ", "a3", "0: 1500, 250"},
      {"a row that needs the next page", reportHead() + numbersTable() + "detail(height=8800)" + numberField, growing, 1, "a | a1 End ",
       "a1", "1: 0, 0"},
      {"labels", reportHead(labels + "label.columns=2 label.rows=2") + numbersTable() + numberField, growing, 3, "a a1 a2 a3 End ", "a3",
       "0: 0, 1250"},
      {"a sheet of labels higher than the page", reportHead(labels + "label.columns=1 label.rows=11") + numbersTable() + numberField,
       growing, 11, "a | " + series("a", 1, 8) + "| a9 a10 a11 End ", "a9", "2: 0, 0"},
      {"wider than its object", plainChild + fieldAt("detail", "'Far'", 9000), growing, 1, "a a1 End ", "a1", "0: 0, 250"},
      {"a number at the edge of its object", plainChild + fieldAt("detail", "12345", 2800), growing, 1, "a a1 ### End ", "###",
       "0: 2800, 250"},
  };
  for (const auto& [subject, child, object, size, printed, word, place] : cases) {
    writeDefinition("kid", child);
    open(parentWith("'a', " + std::to_string(size), childAt("detail", "kid", usualPlace, object) + end));
    EXPECT_EQ(print(), printed) << subject;
    EXPECT_EQ(placeOfWord(word), place) << subject;
    EXPECT_EQ(takeBoxes(), "") << subject;
  }
}

// The printer rounds each of the ten bands to whole pixels, and together they are higher than the object.
TEST_F(NestedReportLayout, AnObjectAsHighAsItsBandsShowsAllOfThem) {
  writeDefinition("kid",
                  reportHead() + numbersTable() + "detail(height=198) summary(height=198)" + numberField + fieldAt("summary", "'Total'"));
  open(parentWith("'a', 9", childAt("detail", "kid", placeOf(0, 250, 3000, 10 * 198), "")));
  EXPECT_EQ(print(), "a " + series("a", 1, 9) + "Total ");
}

TEST_F(NestedReportLayout, OnlyWhatIsDrawnNeedsSheets) {
  open(parentWith("'a', 1", childAt("detail", "kid", placeOf(0, 250, 20000, 500))));
  print();
  EXPECT_NE(fixture->owner->log.find("PRINTEND (1)"), std::string::npos);

  // The second column of the grid would cross the edge of the first sheet.
  const auto column = [](const char* name, int x) {
    return " column(id=1 name=" + std::string(name) + placeOf(x, 0, 2000, 170) + "font.height='-8' format='" + name + "0') ";
  };
  writeDefinition("kid", reportHead("processing=1") + numbersTable() + "detail(height=250)" + column("x", 0) + column("z", 2100));
  open(parentWith("'a', 1", childAt("detail", "kid", placeOf(3000, 250, 4500, 500))));
  EXPECT_EQ(print(), "a x1 | z1 ");
  EXPECT_EQ(placeOfWord("z1"), "1: 0, 250");

  // In the preview the lines of the first sheet end with its column.
  ASSERT_EQ(vnModify(window.id(), "vantile.print.preview=yes vantile.print.preview.zoom=50"), 0);
  fixture->settle();
  const platform::Bitmap picture = window.picture();
  const auto hasLineAt = [&](int x) {
    return std::ranges::any_of(std::views::iota(56, 80), [&](int y) { return picture.getPixel({x, y}) != picture.getPixel({x, 100}); });
  };
  EXPECT_TRUE(hasLineAt(250));
  EXPECT_FALSE(hasLineAt(330));

  // A list of fields is divided between them.
  writeDefinition("kid", reportHead() + numbersTable() + "detail(height=250)" + column("x", 0) + column("z", 2100));
  open(parentWith("'a', 1", childAt("detail", "kid", placeOf(3000, 250, 4500, 500))));
  EXPECT_EQ(print(), "a x1 | z1 ");
  writeDefinition("kid", reportHead("processing=1") + numbersTable() + "detail(height=250)" + column("x", 0) + column("z", 2100));

  // The report between the root and the grid widens with the grid.
  writeDefinition("middle", reportHead() + numbersTable() + "detail(height=500) report(band=detail dataobject='kid'" +
                                placeOf(0, 0, 4100, 500) + nestArguments({"1", "tag"}) + ")");
  open(parentWith("'a', 1", childAt("detail", "middle", placeOf(4490, 250, 4030, 500))));
  EXPECT_EQ(print(), "a | x1 z1 ");
}

// The reports begin behind the first sheet, and no child says how wide they are.
TEST_F(NestedReportLayout, AReportWithoutAChildNeedsNoSheet) {
  const std::string farAway = placeOf(9000, 250, 3000, 500);
  writeDefinition("middle", reportHead() + numbersTable() + "detail(height=500) report(band=detail dataobject='kid'" + farAway +
                                nestArguments({"n", "tag"}) + ")");
  const std::string top = "header(height=250)" + fieldAt("header", "'Top'");
  const struct {
    const char* subject;
    std::string data;
    std::string object;
    const char* printed;
  } cases[] = {
      {"a list without rows", "", childAt("detail", "kid", farAway), "Top "},
      {"a missing definition", "'a', 1", childAt("detail", "nosuch", farAway), "Top a "},
      {"a report within one without rows", "'a', 0", childAt("detail", "middle", placeOf(0, 250, 20000, 500)), "Top a "},
  };
  for (const auto& [subject, data, object, printed] : cases) {
    open(parentWith(data, top + object));
    EXPECT_EQ(print(), printed) << subject;
  }
}

TEST_F(NestedReportLayout, AFieldBesideAWideGridIsWholeOnOneSheet) {
  std::string columns;
  for (int column = 0; column < 4; column++)
    columns +=
        " column(id=1" + placeOf(column * 2020, 0, 2000, 170) + "font.face='Arial' font.height='-8' format='" + "wxyz"[column] + "0')";
  writeDefinition("kid", reportHead("processing=1") + numbersTable() + "detail(height=250)" + columns);
  open(parentWith("'a', 1", childAt("detail", "kid", placeOf(0, 250, 8100, 500)) + fieldAt("detail", "'Word6x345'", 6100)));
  EXPECT_EQ(print(), "a w1 x1 y1 | Word6x345 z1 ");
}

// The columns of the grid avoid the edge of the sheet, and the last one crosses the edge of the object.
TEST_F(NestedReportLayout, NoNumberIsCutAtTheEdgeOfAGridOnSeveralSheets) {
  std::string columns;
  for (int column = 0; column < 4; column++)
    columns += " column(id=1" + placeOf(column * 1410, 0, 1400, 170) + "font.face='Arial' font.height='-8' format='0000000000')";
  writeDefinition("kid", reportHead("processing=1") + numbersTable() + "detail(height=250)" + columns);
  open(parentWith("'a', 1", childAt("detail", "kid", placeOf(3000, 250, 4500, 500))));
  EXPECT_EQ(print(), "a 0000000001 0000000001 | 0000000001 ### ");
}

TEST_F(NestedReportLayout, SheetsEndHoweverFarAChildIsAway) {
  writeDefinition("kid", reportHead() + numbersTable() + "detail(height=250)" + numberField + fieldAt("detail", "'far'", 20'000));
  open(parentWith("'a', 1", childAt("detail", "kid", placeOf(99'999'999, 0, 30'000, 500))));
  EXPECT_EQ(print(), "a | a1 | far ");
}

// Wherever the lists and grids stand, whatever is beside and around them, and however wide their titles and totals are.
TEST_F(NestedReportLayout, EveryTextOfAListIsOnOneSheet) {
  constexpr int sheetWidth = 6500;
  platform::forEachSeed(30, [&](platform::RandomSource& random) {
    std::set<std::string> expected;
    const auto textAt = [&](const std::string& band, const std::string& text, int x, int width) {
      expected.insert(text);
      const std::string alignment(1, "012"[random.below(3)]);
      return fieldAt(band, "'" + text + "'", x, 0, "width='" + std::to_string(width) + "' alignment='" + alignment + "'");
    };

    std::string reports;
    const int reportCount = random.between(1, 3);
    for (int report = 0; report < reportCount; report++) {
      const bool isGrid = random.oneIn(2);
      std::string columns;
      int width = 0;
      const int columnCount = random.between(1, 6);
      for (int column = 0; column < columnCount; column++) {
        const std::string tag = std::to_string(report) + char('a' + column);
        const int columnWidth = random.between(400, 2000);
        columns += fieldAt("detail", "' " + tag + "' + string(n)", width, 0, "alignment='1' width='" + std::to_string(columnWidth) + "'");
        expected.insert({tag + "1", tag + "2"});
        if (isGrid) columns += textAt("header", tag + "head", width, columnWidth);
        width += columnWidth + 20;
      }
      if (!isGrid) {
        width = std::max(width, random.between(3000, 12000));
        for (const auto& [band, letter] : {std::pair("header", 'A'), std::pair("summary", 'P')})
          columns += textAt(band, std::string(std::size_t(random.between(1, 30)), char(letter + report)), 0, width);
      }
      const std::string name = "list" + std::to_string(report);
      writeDefinition(name, reportHead(isGrid ? "processing=1" : "") + numbersTable() +
                                "header(height=250) detail(height=250) summary(height=250)" + columns);

      const int y = report * 1000;
      const int x = random.between(600, 5000);
      const bool slides = random.oneIn(2);
      const auto reportAt = [&](const std::string& shown, Point place, const std::string& arguments) {
        return " report(band=detail dataobject='" + shown + "'" + placeOf(place.x, place.y, width + 100, 900) + growing +
               (slides ? "slideleft=yes" : "") + nestArguments({arguments, "'a'"}) + ") ";
      };
      if (random.oneIn(3)) {
        const int inset = random.between(0, 5000);
        const std::string inner = reportAt(name, {inset, 0}, "2");
        writeDefinition("around" + name, reportHead() + numbersTable() + "detail(height=900 height.autosize=yes)" + inner);
        width += inset;
        reports += reportAt("around" + name, {x, y}, "1");
      } else {
        reports += reportAt(name, {x, y}, "2");
      }

      const auto neighbourAt = [&](const std::string& text, int left, const std::string& more) {
        expected.insert(text);
        return fieldAt("detail", "'" + text + "'", left, y, more);
      };
      const std::string number = std::to_string(report);
      if (slides) reports += neighbourAt("Lead" + number, 0, "width='" + std::to_string(x - 100) + "'");
      reports += neighbourAt("Tail" + number, x + width + random.between(120, 2000), random.oneIn(2) ? "slideleft=yes" : "");
    }

    const std::string title(30, 'z');
    expected.insert(title);
    const std::string titleField = fieldAt("header", "'" + title + "'", random.between(0, 9000), 0, "width='4000'");
    open(reportHead(random.oneIn(2) ? "processing=5" : "") +
         "table(column=(type=char(1) name=a dbname='a') unbound='yes') data('a') header(height=250) detail(height=3000 "
         "height.autosize=yes)" +
         titleField + reports);
    print();
    std::multiset<std::string> printed;
    for (const PrintedWord& word : words) {
      printed.insert(word.text);
      EXPECT_GE(word.rect.left, -2) << word.text;
      EXPECT_LE(word.rect.right, sheetWidth + 10) << word.text;
    }
    EXPECT_EQ(printed, std::multiset<std::string>(expected.begin(), expected.end()));
  });
}

TEST_F(NestedReportLayout, ObjectsSlideLeftIntoTheSpaceThatAChildLeaves) {
  writeDefinition("kid", reportHead("processing=1") + numbersTable() + "detail(height=250) column(id=1" + placeOf(0, 0, 980, 170) + ")");
  const struct {
    const char* data;
    const char* object;
    const char* place;
  } cases[] = {{"'a', 1", "", "0: 3000, 250"}, {"'a', 0", "", "0: 500, 250"}, {"'a', 1", "slideleft=yes", "0: 2000, 250"}};
  for (const auto& [data, object, place] : cases) {
    open(parentWith(data, childAt("detail", "kid", placeOf(500, 250, 2000, 500), growing + object) +
                              fieldAt("detail", "'Right'", 3000, 250, "slideleft=yes")));
    print();
    EXPECT_EQ(placeOfWord("Right"), place) << data << object;
  }
}

TEST_F(NestedReportLayout, MetafileLooksLikeTheWindow) {
  open(parentWith("'a', 3, 'b', 2",
                  "header(height=300) report(band=header dataobject='kid'" + placeOf(2000, 0, 2000, 300) + nestArguments({"1", "name"}) +
                      ")" + childAt("detail", "kid", usualPlace, growing + "border='2'"),
                  "color=16777215"));
  const Size size = window.picture().size();
  const auto picture = drawAsMetafile(*instanceOf(window), size);
  ASSERT_TRUE(picture);

  platform::Bitmap played(size.cx, size.cy);
  {
    Dc dc(played);
    dc.setMapping({.windowExt = size, .viewportExt = size});
    picture->metafile.playMetaFile(dc);
  }
  fixture->settle();
  EXPECT_TRUE(haveSamePixels(played, window.picture()));
}

TEST_F(NestedReportLayout, MouseHitsAllOfAChildAndNothingBehindAMissingOne) {
  open(parentWith("'a', 9", fieldAt("detail", "1", 2000, 0, "name=behind") + childAt("detail", "kid", usualPlace) +
                                fieldAt("detail", "2", 4000, 0, "name=front")));
  const auto nameAt = [&](Point point) {
    fixture->settle();
    const VnObject* const object = hitTest(*instanceOf(window), point).object;
    return object ? object->name : "-";
  };
  const auto namesHit = [&] { return nameAt({10, 200}) + " " + nameAt({200, 8}) + " " + nameAt({400, 8}); };
  EXPECT_EQ(namesHit(), "kid behind front");

  ASSERT_EQ(vnModify(window.id(), "kid.dataobject='nosuch'"), 0);
  EXPECT_EQ(namesHit(), "- - front");
  ASSERT_EQ(vnModify(window.id(), "kid.visible='0'"), 0);
  EXPECT_EQ(namesHit(), "- behind front");
}

TEST_F(NestedReports, ChildrenStandInEveryBand) {
  std::string objects =
      "header(height=300) footer(height=300) summary(height=300) group(level=1 by=('name > ~'b~'') header.height=300 "
      "trailer.height=300) detail(height=3000)";
  int count = 0;
  for (const std::string band : {"header", "header.1", "trailer.1", "summary", "footer", "background", "foreground"}) {
    objects += " report(band=" + band + " dataobject='kid'" + placeOf(count++ * 800, 0, 800, 300) +
               nestArguments({"size", "name + '-" + band + "'"}) + ")";
  }
  open(reportHead() + parentTable("'a', 1, 'b', 1, 'c', 1") + objects);
  EXPECT_EQ(print(),
            "a-header1 b-background1 b-foreground1 a-header.11 b-trailer.11 b-footer1 | "
            "c-header1 c-background1 c-foreground1 c-header.11 c-trailer.11 c-summary1 c-footer1 ");
}

TEST_F(NestedReportLayout, CompositeBeginsPagesAndPlacesFooters) {
  writeDefinition("kid", plainChild + "footer(height=250)" + fieldAt("footer", "tag + 'Foot'"));
  const auto part = [](const std::string& tag, int y, const std::string& more) {
    return " report(band=detail dataobject='kid' slideup=allabove" + placeOf(0, y, 3000, 500) + nestArguments({"1", "'" + tag + "'"}) +
           growing + more + ")";
  };
  open(reportHead("processing=5") + "table(column=(type=char(1) name=a dbname='a') unbound='yes') detail(height=2200 height.autosize=yes)" +
       part("a", 0, "newpage=yes") + part("b", 500, "") + part("c", 1000, "newpage=yes trail_footer=no") + part("d", 1500, "name=d"));
  ASSERT_EQ(vnModify(window.id(), "d.trail_footer=no"), 0);
  ASSERT_EQ(vnRetrieve(window.id(), 0, nullptr), 1);

  EXPECT_EQ(print(), "a1 aFoot b1 bFoot | c1 cFoot | d1 dFoot ");
  EXPECT_EQ(placeOfWord("bFoot"), "0: 0, 750");
  EXPECT_EQ(placeOfWord("cFoot"), "1: 0, 8750");
  EXPECT_NE(fixture->owner->log.find("PRINTEND (3)"), std::string::npos);

  // The text ends on the second page.
  open(reportHead("processing=5") + "table(column=(type=char(1) name=a dbname='a') unbound='yes') detail(height=1500 height.autosize=yes)" +
       part("a", 0, "") + fieldAt("detail", "fill('x~r~n', 300)", 0, 500, growing + "slideup=allabove") + part("b", 1000, "newpage=yes"));
  ASSERT_EQ(vnRetrieve(window.id(), 0, nullptr), 1);
  print();
  EXPECT_EQ(placeOfWord("b1"), "2: 0, 0");
}

TEST_F(NestedReports, ChildrenFollowTheirRows) {
  open(parentWith("'a', 1, 'b', 2, 'c', 3", childAt("detail", "kid", usualPlace)));
  sortWindow(window, "name D");
  EXPECT_EQ(print(), "c c1 c2 c3 b b1 b2 a a1 ");

  window.sendMessage(VNM_SETFILTER, 0, param("size <> 2"));
  window.sendMessage(VNM_FILTER);
  window.sendMessage(VNM_DELETEROW, 0, 1);
  EXPECT_EQ(print(), "a a1 ");
  EXPECT_EQ(window.sendMessage(VNM_NESTEDROWCOUNT), 6) << "nothing is retrieved twice";

  vnSetItemText(window.id(), 1, 2, "2");
  EXPECT_EQ(print(), "a a1 a2 ");

  writeDefinition("other", reportHead() + numbersTable() + "detail(height=250)" + fieldAt("detail", "-n"));
  ASSERT_EQ(vnModify(window.id(), "kid.dataobject='other'"), 0);
  EXPECT_EQ(print(), "a -1 -2 ");
}

TEST_F(NestedReports, WindowOfTheChildReachesTheCurrentRow) {
  open(parentWith("'a', 2, 'b', 3", childAt("detail", "kid", usualPlace)));
  const Window child = childWindow();
  EXPECT_EQ(child.sendMessage(VNM_ROWCOUNT), 2);
  EXPECT_EQ(child.sendMessage(VNM_GETROW), 0);
  EXPECT_EQ(child.sendMessage(VNM_PRINT, 1), VNE_FAILED);

  window.sendMessage(VNM_SCROLLTOROW, 0, 2);
  sortWindow(child, "n D");
  EXPECT_EQ(print(), "a a1 a2 b b3 b2 b1 ");

  const double last = 1;
  const void* const values[] = {&last, "x"};
  const VnArgument arguments[] = {{VNT_NUMBER, -1, values}, {VNT_CHAR, -1, values + 1}};
  const VnRetrieveArgs list{2, arguments};
  EXPECT_EQ(vnRetrieve(child.id(), 0, &list), 1);
  EXPECT_EQ(fixture->owner->takeLog().find("RETRIEVE"), std::string::npos);
  EXPECT_EQ(print(), "a a1 a2 b x1 ");

  child.sendMessage(VNM_DELETEROW, 0, 1);
  fixture->owner->once(VNN_SQLPREVIEW, [&] { vnSQLSetSyntax(window.id(), "DELETE FROM numbers WHERE n = 120"); });
  EXPECT_EQ(child.sendMessage(VNM_UPDATE), VN_OK);
  EXPECT_EQ(query("select min(n), max(n) from numbers"), "1 119 ");
  EXPECT_NE(fixture->owner->takeLog().find("UPDATEEND (0, 0, 1)"), std::string::npos);

  const Window source(vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 9, 9, 0, 0, 0,
                                     reinterpret_cast<VnVantile*>(compileSyntax(plainChild + "data(7, 8)").vantile.release())));
  EXPECT_EQ(vnShareData(child.id(), source.id()), VNE_BADARGUMENT);
  EXPECT_EQ(vnShareData(source.id(), child.id()), VN_OK);
  vnSetItemText(source.id(), 1, 1, "9");
  EXPECT_EQ(print(), "a a9 a8 b b9 b8 ");

  source.destroyWindow();
  EXPECT_EQ(print(), "a b ");
  ASSERT_EQ(vnModify(window.id(), "destroy kid"), 0);
  EXPECT_FALSE(child.isWindow());
}

// The sanitizers notice a child that reaches for its parent while that is being deleted.
TEST_F(NestedReports, ParentCanBeReplacedWhileItsChildSharesItsRows) {
  writeDefinition("kid", reportHead() + parentTable("") + "detail(height=250)" + fieldAt("detail", "size"));
  open(parentWith("'a', 1, 'b', 2", childAt("detail", "kid", usualPlace)));
  ASSERT_EQ(vnShareData(window.id(), childWindow().id()), VN_OK);
  EXPECT_EQ(print(), "a 1 2 b 1 2 ");
  loadFullState(window, fullStateOf(window));
  EXPECT_EQ(print(), "a 1 2 b 1 2 ");
}

TEST_F(NestedReports, ApplicationFillsAChildThatCouldNotBeLoaded) {
  writeDefinition("kid", reportHead() + "table(column=(type=long name=n dbname='n') retrieve='SELECT n FROM numbers WHERE n < 3') " +
                             "detail(height=250)" + fieldAt("detail", "n"));
  open(reportHead("processing=5") + "table(column=(type=char(1) name=a dbname='a') unbound='yes') detail(height=900 height.autosize=yes) " +
       "report(band=detail name=kid dataobject='kid'" + usualPlace + growing + ")");
  vnResetTrans(window.id());
  const Window child = childWindow();
  EXPECT_EQ(child.sendMessage(VNM_INSERTROW), 0) << "the parent has no row";
  EXPECT_EQ(child.sendMessage(VNM_ROWCOUNT), 0);

  window.sendMessage(VNM_INSERTROW);
  vnSetTrans(child.id(), reinterpret_cast<VmTransaction*>(&database));
  EXPECT_EQ(vnRetrieve(child.id(), 0, nullptr), 2);
  EXPECT_EQ(print(), "1 2 ");
  EXPECT_EQ(takeBoxes(), "");
}

TEST_F(NestedReports, WindowOfAChildInTheHeaderHasItsRowsBeforePainting) {
  open(parentWith("'a', 2", "header(height=900)" + childAt("header", "kid", usualPlace)));
  const Window child = childWindow();
  EXPECT_EQ(child.sendMessage(VNM_ROWCOUNT), 2);

  vnSetItemText(window.id(), 1, 2, "3");
  fixture->settle();
  EXPECT_EQ(child.sendMessage(VNM_ROWCOUNT), 3);
}

TEST_F(NestedReportLayout, ScreenShowsAnyPartOfATallChild) {
  writeDefinition("kid", plainChild + "header(height=250)" + fieldAt("header", "'Head'"));
  open(parentWith("'a', 120", childAt("detail", "kid", usualPlace, growing + "border='2'")));
  fixture->settle();
  const platform::Bitmap top = window.picture();

  for (int page = 0; page < 3; page++) window.sendMessage(platform::WM_VSCROLL, platform::SB_PAGEDOWN);
  fixture->settle();
  const platform::Bitmap scrolled = window.picture();
  EXPECT_FALSE(haveSamePixels(top, scrolled));

  // A small update region begins and ends inside rows of the child.
  window.invalidateRect(Rect{0, 101, 600, 163});
  fixture->settle();
  EXPECT_TRUE(haveSamePixels(scrolled, window.picture()));
}

TEST_F(NestedReports, GraphShowsTheRowsOfEachParentAtTheSizeOfItsObject) {
  writeDefinition("kid", reportHead("processing=3") + numbersTable() + "graph(band=background" + placeOf(0, 0, 500, 500) +
                             "sizetodisplay=1 graphtype='7' category='tag + string(n)' values='n' category.dispattr.font.height='-8')");
  open(parentWith("'a', 1, 'b', 2", childAt("detail", "kid", placeOf(0, 250, 5000, 3000)) + "detail(height=3500)"));
  print();
  EXPECT_EQ(placeOfWord("b"), "0: 0, 3500");
  EXPECT_EQ(placeOfWord("a2"), "missing");
  for (const auto& [label, top] : std::map<std::string, int>{{"a1", 250}, {"b1", 3750}, {"b2", 3750}}) {
    const auto word = std::ranges::find(words, label, &PrintedWord::text);
    ASSERT_NE(word, words.end()) << label;
    EXPECT_TRUE(word->rect.top > top + 1500 && word->rect.bottom < top + 3000) << label << " is at " << word->rect.top;
  }

  fixture->settle();
  vnSetItemText(window.id(), 1, 2, "3");
  const platform::Bitmap before = window.picture();
  fixture->settle();
  EXPECT_FALSE(haveSamePixels(before, window.picture()));
}

// As doubles, the two accounts are the same.
TEST_F(NestedReports, ChildrenHaveTheRowsOfTheirOwnAccount) {
  runAndCommit(
      "create table accounts (code decimal(18,0) not null, owner varchar(9)) insert accounts values (123456789012345677, 'Bert') "
      "insert accounts values (123456789012345678, 'Anna')");
  const std::string columns = "column=(type=decimal(0) name=code dbname='code') column=(type=char(9) name=owner dbname='owner') ";
  const std::string parent = reportHead() + "table(" + columns + ") data(123456789012345677, 'B', 123456789012345678, 'A') ";
  for (const char* const selection : {" where code = :c' ", "' filter='code = c' "}) {
    writeDefinition("kid", reportHead() + "table(" + columns + "retrieve='select code, owner from accounts" + selection +
                               "arguments=(('c', number))) detail(height=250)" + fieldAt("detail", "owner"));
    open(parent + "detail(height=1000 height.autosize=yes)" + fieldAt("detail", "owner") + " report(band=detail dataobject='kid'" +
         usualPlace + nestArguments({"code"}) + growing + ")");
    EXPECT_EQ(print(), "B Bert A Anna ") << selection;
  }
}

TEST_F(NestedReportLayout, GridChildHasLinesAllAround) {
  writeDefinition("kid", "release 8; vantile(units=1 processing=1) " + numbersTable() + "header(height=20) detail(height=20) column(id=1" +
                             placeOf(2, 2, 100, 16) + ")");
  open(parentWith("'a', 2", childAt("detail", "kid", placeOf(1000, 1000, 3000, 500)), "color=16777215"));
  fixture->settle();

  // The object begins an inch from the left, and an inch below the gap under the parent's header.
  const platform::Bitmap picture = window.picture();
  const auto isLine = [&](int x, int y) { return picture.pixels()[(97 + y) * picture.size().cx + 96 + x] != picture.pixels()[300 * 600]; };
  EXPECT_TRUE(isLine(60, 0) && isLine(60, 20) && isLine(60, 40) && isLine(60, 60) && isLine(0, 30) && isLine(102, 30));
  EXPECT_FALSE(isLine(60, 30) || isLine(0, 70) || isLine(110, 40));
}

TEST_F(NestedReportLayout, ACrosstabHasALineBehindItsLastColumnAlsoOnPaper) {
  const auto cell = [](int id, int x) { return " column(id=" + std::to_string(id) + placeOf(x, 0, 1000, 170) + ")"; };
  writeDefinition("kid", reportHead("processing=4 crosstab.dynamic=yes") +
                             "header(height=200) detail(height=200) table(column=(type=long name=a dbname='a') column=(type=long name=c "
                             "dbname='c') retrieve='SELECT n % 2, n % 3, 1 FROM numbers') crosstab(band=foreground crosstabonly=yes "
                             "rows='a' columns='b' values='sum(c for crosstab)' sourcenames='a, b, c')" +
                             cell(1, 0) + cell(2, 1020));
  open(reportHead("processing=5") + parentTable("'a', 1") + "detail(height=1000 height.autosize=yes) report(band=detail dataobject='kid'" +
       placeOf(0, 0, 3000, 500) + growing + ")");
  ASSERT_EQ(print(), "0 20 20 20 1 20 20 20 ");

  VnInstance& vantile = *instanceOf(window);
  const Sheets sheets(vantile, printerOf(vantile)->deviceFor(paperSettings(vantile)), Target::paper);
  const Target& target = sheets.target();
  platform::Bitmap picture(target.device.horzRes, target.device.vertRes);
  {
    Dc dc(picture);
    sheets.paint(dc, {}, Rect{0, 0, target.device.horzRes, target.device.vertRes});
  }
  constexpr int columnCount = 4;
  const int gap = gapBetweenColumns(target.scale);
  const int middleOfLastGap = columnCount * (gap + target.scale.toPixelsX(1000)) + gap / 2 - 1;
  const auto isLine = [&](int x) {
    return picture.getPixel({target.margins.left + x, target.margins.top + target.scale.toPixelsY(300)}) == 0;
  };
  EXPECT_TRUE(isLine(middleOfLastGap));
  EXPECT_FALSE(isLine(middleOfLastGap + 1));
}

TEST_F(NestedReportLayout, PreviewHasTheSheetsOfThePrintout) {
  open(parentWith("'a', 3, 'b', 70", "header(height=300)" + childAt("detail", "kid", usualPlace) + " report(band=header dataobject='kid'" +
                                         placeOf(0, 0, 3000, 300) + nestArguments({"1", "name"}) + ")"));
  ASSERT_EQ(vnModify(window.id(), "vantile.print.preview=yes"), 0);
  fixture->settle();
  EXPECT_EQ(Preview(*instanceOf(window)).sheetCount(), 4);
  EXPECT_EQ(window.sendMessage(VNM_NESTEDROWCOUNT), 3 + 70 + 2);
  EXPECT_EQ(window.sendMessage(VNM_GETCHILD, 0, param("nosuch")), 0);
  EXPECT_EQ(childWindow().sendMessage(VNM_PRINTDIALOG), VNE_FAILED);
  EXPECT_EQ(vnCanChangeQryMode(childWindow().id()), 0);
  EXPECT_NE(vnModify(childWindow().id(), "vantile.querymode=yes"), 0);
}

TEST_F(NestedReports, SavedReportNeedsNeitherDatabaseNorLibraries) {
  writeDefinition("list", reportHead() +
                              "table(column=(type=long name=id dbname='id') column=(type=char(20) name=name dbname='name') "
                              "retrieve='SELECT id, name FROM emp')");
  writeDefinition("leaf", reportHead() + numbersTable("sort='lookupdisplay(n) D'") + "detail(height=250) column(id=1" +
                              placeOf(0, 0, 1000, 170) + "font.height='-8' ddvn.name=list ddvn.datacolumn=id ddvn.displaycolumn=name)");
  writeDefinition("kid", plainChild + "detail(height=500 height.autosize=yes) report(band=detail dataobject='leaf'" +
                             placeOf(0, 250, 3000, 250) + nestArguments({"n * 2 - 1", "tag"}) + growing + "criteria='<> 2')");
  open(parentWith("'a', 1, 'b', 2", childAt("detail", "kid", usualPlace)));
  sortWindow(window, "name D");
  const std::string file = testFolder() + "/nested.hvr";
  ASSERT_EQ(window.sendMessage(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str())), 2);

  window = Window(vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 100, 100, 0, 0, 0, vnLoadFile(file.c_str(), nullptr)));
  ASSERT_EQ(vnLoadData(file.c_str(), window.id()), VN_OK);
  sortWindow(window, "name A");
  EXPECT_EQ(print(), "a a1 Ann b b1 Ann b2 Cid Ann ");
  EXPECT_EQ(takeBoxes(), "");

  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, *instanceOf(window), RowState::dropped));

  // Older files have no separators in the names of the streams.
  Storage& children = *storage->storage("neststg");
  children.createStream("datanest111") = std::string(*children.stream("datanest_1_1_1"));
  children.remove("datanest_1_1_1");
  takeRows(storage, *instanceOf(window), RowState::dropped);
  EXPECT_EQ(print(), "a a1 Ann b b1 Ann b2 Cid Ann ");

  for (const char* name : {"datanest_1_1_1", "datanest_2_1_1"}) children.createStream(name) = "damaged";
  takeRows(storage, *instanceOf(window), RowState::dropped);
  EXPECT_EQ(takeBoxes(), "Load of the nested report kid failed.\n");
}

// The lines of both levels, and the list that names them, are those above the average of all. Among the ones that are left, fewer are.
TEST_F(NestedReports, SavedRowsAreNotFilteredOnceMoreByTheSameFilter) {
  const std::string aboveAverage = "filter='n > avg(n for all)'";
  writeDefinition("list", reportHead() + "table(column=(type=long name=n dbname='n') column=(type=char(20) name=name dbname='name') " +
                              aboveAverage + ") data(1, 'One', 2, 'Two', 3, 'Three', 4, 'Four')");
  writeDefinition("leaf", reportHead() + numbersTable(aboveAverage) + "detail(height=250) column(id=1" + placeOf(0, 0, 1000, 170) +
                              "font.height='-8' ddvn.name=list ddvn.datacolumn=n ddvn.displaycolumn=name)");
  writeDefinition("kid", reportHead() + numbersTable(aboveAverage) + "detail(height=500 height.autosize=yes)" + numberField +
                             " report(band=detail dataobject='leaf'" + placeOf(0, 250, 3000, 250) + nestArguments({"n", "tag"}) + growing +
                             ")");
  open(parentWith("'a', 4", childAt("detail", "kid", usualPlace)));
  const std::string printed = "a a3 Three a4 Three Four ";
  EXPECT_EQ(print(), printed);

  const std::string file = testFolder() + "/filtered.hvr";
  for (int save = 1; save <= 2; save++) {
    saveAndOpen(file);
    EXPECT_EQ(print(), printed) << save;
  }
}

// The window of a child filters the rows of one parent at a time, and each of these has rows that another filter may have hidden.
TEST_F(NestedReports, ChildrenAreFilteredOneAfterTheOther) {
  open(parentWith("'a', 4, 'b', 4", childAt("detail", "kid", usualPlace)));
  const Window child = childWindow();
  child.sendMessage(VNM_SETSORT, 0, param("n A"));
  const auto printedAfterFilter = [&](long row, const char* filter) {
    window.sendMessage(VNM_SCROLLTOROW, 0, row);
    if (filter) child.sendMessage(VNM_SETFILTER, 0, param(filter));
    child.sendMessage(VNM_FILTER);
    return print();
  };
  EXPECT_EQ(printedAfterFilter(2, "n > 4"), "a a1 a2 a3 a4 b ");
  EXPECT_EQ(printedAfterFilter(1, "n > 2"), "a a3 a4 b ");
  EXPECT_EQ(printedAfterFilter(2, nullptr), "a a3 a4 b b3 b4 ");
  EXPECT_EQ(printedAfterFilter(1, ""), "a a1 a2 a3 a4 b b3 b4 ");
  EXPECT_EQ(printedAfterFilter(2, nullptr), "a a1 a2 a3 a4 b b1 b2 b3 b4 ");

  printedAfterFilter(1, "n > avg(n for all)");
  const std::string aboveAverage = "a a3 a4 b b3 b4 ";
  EXPECT_EQ(printedAfterFilter(2, nullptr), aboveAverage);

  const std::string file = testFolder() + "/onebyone.hvr";
  saveAndOpen(file);
  EXPECT_EQ(print(), aboveAverage);
}

// Outside the detail band, another row may show the same child after a sort or a deletion. The file has the children of its first and last
// row only, and there is no connection.
TEST_F(NestedReports, SavedReportKeepsChildrenWithTheSameArgumentsInEveryBand) {
  const std::string groups = "group(level=1 by=('size') header.height=900 trailer.height=900) header(height=900) footer(height=900) ";
  for (const char* const band : {"header", "footer", "summary", "header.1", "trailer.1"}) {
    open(parentWith("'a', 2, 'b', 2, 'c', 2", groups + "summary(height=900) report(band=" + band + " name=kid dataobject='kid'" +
                                                  placeOf(0, 0, 3000, 900) + nestArguments({"size", "'x'"}) + ")"));
    const std::string file = testFolder() + "/bands.hvr";
    const bool isAbove = std::string(band).starts_with("header");
    const auto expected = [&](const std::string& rows) { return isAbove ? "x1 x2 " + rows : rows + "x1 x2 "; };
    EXPECT_EQ(print(), expected("a b c ")) << band;

    saveAndOpen(file);
    sortWindow(window, "name D");
    EXPECT_EQ(print(), expected("c b a ")) << band;
    window.sendMessage(VNM_DELETEROW, 0, 3);
    window.sendMessage(VNM_DELETEROW, 0, 1);
    EXPECT_EQ(print(), expected("b ")) << band;

    saveAndOpen(file);
    EXPECT_EQ(print(), expected("b ")) << band;
  }
}

// The child of a row that was hidden is not in the file.
TEST_F(NestedReports, SavedReportRetrievesOtherChildrenOnlyOnALentConnection) {
  open(parentWith("'a', 1, 'b', 2", childAt("detail", "kid", usualPlace) + "summary(height=900)" + childAt("summary", "kid", usualPlace)));
  const auto filter = [&](const char* condition) {
    window.sendMessage(VNM_SETFILTER, 0, param(condition));
    window.sendMessage(VNM_FILTER);
  };
  filter("name = 'b'");
  const std::string file = testFolder() + "/hidden.hvr";
  saveAndOpen(file);
  filter("");
  sortWindow(window, "name D");
  EXPECT_EQ(print(), "b b1 b2 a ");

  ASSERT_EQ(vnLoadData(file.c_str(), window.id()), VN_OK);
  vnSetTrans(window.id(), reinterpret_cast<VmTransaction*>(&database));
  filter("");
  sortWindow(window, "name D");
  EXPECT_EQ(print(), "b b1 b2 a a1 a1 ");
  EXPECT_EQ(takeBoxes(), "");
}

TEST_F(NestedReports, EachFailureIsReportedOnce) {
  std::string data = "'a', 1";
  for (int row = 1; row < 10000; row++) data += ", 'a', 1";
  const std::string unionTable = "table(column=(type=long name=n dbname='n') retrieve='SELECT 1 UNION SELECT 2')";
  const std::string numbers = reportHead() + "table(column=(type=long name=n dbname='n') retrieve='SELECT n FROM numbers')";
  const struct {
    std::string child;
    std::string object;
    const char* box;
  } cases[] = {
      {reportHead() + unionTable, "criteria='1'",
       "Cannot apply criteria to a select statement with a union or nested select or nested report."},
      {numbers, "criteria='2 ,5'", "\"2 ,5\": Specified criteria is invalid."},
      {numbers, "criteria='> 1~t2'", "\"> 1\t2\": Specified criteria is invalid."},  // There is no second column.
      {numbers, "criteria='\"2'", "\"\"2\": Specified criteria is invalid."},
      {plainChild, nestArguments({"size"}), "Nest arguments are incorrectly specified."},
      {plainChild, nestArguments({"name", "size"}), "Nest arguments are incorrectly specified."},
      {reportHead("processing=4") + numbersTable(), nestArguments({"size", "name"}),
       "Crosstab nested report kid has retrieval arguments and can be used only in composites."},
      {reportHead("processing=7") + numbersTable(), "", "RTF report kid cannot be used as a nested report."},
      {parentWith("'x', 1", "report(band=detail dataobject='kid'" + usualPlace + ")"), "", "Detected recursion of the nested report kid."},
      {"not a definition", "", "Load of the nested report kid failed."},
      {reportHead() + "table(column=(type=long name=n dbname='n') retrieve='SELECT n FROM nosuch')", "",
       "Select error: Invalid object name 'nosuch'."},
  };
  for (const auto& [child, object, box] : cases) {
    writeDefinition("kid", child);
    open(reportHead() + parentTable(data) + "detail(height=1000) report(band=detail dataobject='kid'" + usualPlace + object + ")");
    fixture->settle();
    vnSetItemText(window.id(), 1, 2, "2");
    EXPECT_EQ(takeBoxes(), std::string(box) + "\n");
  }
}

// An application that suppresses the message boxes can ask the connection afterwards.
TEST_F(NestedReports, TheConnectionKeepsAnErrorThatSeveralRowsHaveMet) {
  writeDefinition("kid", reportHead() + "table(column=(type=long name=n dbname='n') retrieve='SELECT n FROM nosuch')");
  open(parentWith("'a', 1, 'b', 2", "report(band=detail dataobject='kid'" + usualPlace + ")"));
  fixture->owner->on(VNN_DATABASEERROR, [] { return 1; });
  fixture->settle();
  EXPECT_EQ(database.message(), "Select error: Invalid object name 'nosuch'.");
}

// The rows of a footer are retrieved when its page is printed. The third one cannot be calculated.
TEST_F(NestedReports, AnErrorEndsOnlyThePrintJobInWhichItComes) {
  writeDefinition("kid", reportHead() +
                             "table(column=(type=long name=n dbname='n') arguments=(('last', number)) retrieve='SELECT 6 / (3 - n) "
                             "FROM numbers WHERE n <= :last ORDER BY numbers.n') detail(height=250)" +
                             fieldAt("detail", "n"));
  open(parentWith("'a', 5",
                  "footer(height=1000) report(band=footer dataobject='kid'" + placeOf(0, 0, 3000, 1000) + nestArguments({"size"}) + ")"));
  EXPECT_EQ(print(), "");
  EXPECT_NE(takeBoxes().find("Division by zero"), std::string::npos);
  EXPECT_EQ(print(), "a 3 6 ");
}

TEST_F(NestedReports, AnErrorDuringAPrintJobEndsIt) {
  writeDefinition("kid", reportHead() +
                             "table(column=(type=long name=n dbname='n') arguments=(('size', number)) retrieve='SELECT 6 / :size') "
                             "detail(height=250)" +
                             fieldAt("detail", "n"));
  open(parentWith("'a', 1, 'b', 2", "report(band=detail dataobject='kid'" + placeOf(0, 250, 3000, 500) + nestArguments({"size"}) + ")"));
  EXPECT_EQ(print(), "a 6 b 3 ");
  fixture->owner->on(VNN_PRINTPAGE, [&] {
    vnSetItemText(window.id(), 2, 2, "0");
    return 0;
  });
  EXPECT_EQ(print(), "");
}

TEST_F(NestedReports, OwnerMayDoAnythingWhileChildrenLoad) {
  writeDefinition("kid", reportHead() +
                             "table(column=(type=long name=n dbname='n') arguments=(('last', number), ('tag', string)) "
                             "retrieve='SELECT 6 / (:last - 2)') detail(height=250)" +
                             numberField);
  const struct {
    const char* subject;
    std::function<void()> action;
    std::string printed;
  } cases[] = {
      {"nothing", [] {}, "a a-6 b c c6 "},
      {"cancel", [&] { EXPECT_EQ(vnDBCancel(window.id()), VN_DONE); }, "a a-6 b c "},
      {"delete a row", [&] { window.sendMessage(VNM_DELETEROW, 0, 1); }, "b c c6 "},
      {"destroy the object", [&] { vnModify(window.id(), "destroy kid"); }, "a b c "},
      {"close", [&] { window.destroyWindow(); }, ""},
  };
  for (const auto& [subject, action, printed] : cases) {
    open(parentWith("'a', 1, 'b', 2, 'c', 3", childAt("detail", "kid", usualPlace)));
    int errorCount = 0;
    fixture->owner->on(VNN_DATABASEERROR, [&] {
      errorCount++;
      action();
      return 1;
    });
    fixture->settle();
    EXPECT_EQ(errorCount, 1) << subject;
    EXPECT_EQ(print(), printed) << subject;
  }
}

TEST_F(NestedReports, MissingConnectionIsAskedForOnce) {
  open(parentWith("'a', 1, 'b', 1", childAt("detail", "kid", usualPlace)));
  vnResetTrans(window.id());
  EXPECT_EQ(print(), "a b ");
  EXPECT_EQ(fixture->person.modals.size(), 1u);

  vnSetTrans(window.id(), reinterpret_cast<VmTransaction*>(&database));
  EXPECT_EQ(print(), "a a1 b b1 ");
}

// Writes a random definition whose rows print their path in the tree, such as "a.2b.7", and lists those paths.
class RandomTree {
 public:
  RandomTree(platform::RandomSource& random, std::string name, int depth, int width) : name_(std::move(name)) {
    const int rowHeight = random.between(200, 600);
    std::string text = reportHead() + numbersTable() + fieldAt("detail", "tag + '.' + string(n)");
    if (random.oneIn(2)) text += "header(height=" + std::to_string(random.between(200, 700)) + ")" + fieldAt("header", "'Head'");
    if (random.oneIn(2)) text += "footer(height=" + std::to_string(random.between(200, 700)) + ")" + fieldAt("footer", "'Foot'");
    if (random.oneIn(3)) text += "summary(height=300)" + fieldAt("summary", "'Sum'");
    if (random.oneIn(3)) {
      text += std::string("group(level=1 by=('int(n / 7)') header.height=220 trailer.height=260 newpage=") +
              (random.oneIn(4) ? "yes" : "no") + ")" + fieldAt("header.1", "'Begin'") + fieldAt("trailer.1", "'Close'");
    }

    const int childCount = depth > 0 ? random.between(1, width >= 3000 ? 2 : 1) : 0;
    for (int index = 0; index < childCount; index++) {
      const std::string letter(1, char('a' + index));
      const int childWidth = width / childCount;
      RandomTree& child = children_.emplace_back(random, name_ + letter, random.between(0, depth - 1), childWidth);
      child.modulus_ = random.between(2, child.children_.empty() ? 45 : 6);
      text += " report(band=detail dataobject='" + child.name_ + "'" + placeOf(index * childWidth, rowHeight, childWidth, 200) + growing +
              nestArguments({"mod(n * 17, " + std::to_string(child.modulus_) + ")", "tag + '.' + string(n) + '" + letter + "'"}) + ")";
    }
    if (childCount > 0) text += fieldAt("detail", "tag + '.' + string(n) + 'end'", 0, rowHeight + 200, "slideup=allabove");
    text += "detail(height=" + std::to_string(rowHeight + (childCount > 0 ? 450 : 0)) + (childCount > 0 ? growing : "") + ")";
    writeDefinition(name_, text);
  }

  void listPaths(const std::string& tag, int rowCount, std::map<std::string, int>& paths) const {
    for (int number = 1; number <= rowCount; number++) {
      const std::string path = tag + "." + std::to_string(number);
      paths[path]++;
      if (!children_.empty()) paths[path + "end"]++;
      for (const RandomTree& child : children_) child.listPaths(path + child.name_.back(), number * 17 % child.modulus_, paths);
    }
  }

 private:
  std::string name_;
  int modulus_ = 1;
  std::vector<RandomTree> children_;
};

TEST_F(NestedReports, UserIsAskedOnceForArgumentsThatTheReportDoesNotPass) {
  open(parentWith("'a', 1, 'b', 3", "report(band=detail name=kid dataobject='kid'" + usualPlace + growing + ")"));
  fixture->person.onNextModal([&](Window) { fixture->person.type("2\tx\r"); });
  fixture->settle();
  EXPECT_EQ(print(), "a x1 x2 b x1 x2 ");
  EXPECT_EQ(fixture->person.modals.size(), 1u);
}

TEST_F(NestedReportLayout, TakeNoSpaceInAWebPage) {
  open(parentWith("'a', 40", childAt("detail", "kid", usualPlace)) + "htmlgen(htmlversion='4.0')");
  print();
  EXPECT_EQ(window.sendMessage(VNM_NESTEDROWCOUNT), 40);

  const std::unique_ptr<char, decltype(&std::free)> page(vnDescribe(window.id(), "vantile.data.html"), &std::free);
  EXPECT_NE(std::string(page.get()).find("; height:1.000in"), std::string::npos) << page.get();
}

TEST_F(NestedReports, ImportedRowsGetTheirChildren) {
  open(parentWith("'a', 1", childAt("detail", "kid", usualPlace)));
  fixture->settle();
  const VnImportRequest request{"b\t2", VNIMPORT_STRING, 0, 0, 0, 0, 0};
  EXPECT_EQ(window.sendMessage(VNM_IMPORT, 0, param(&request)), 1);
  EXPECT_EQ(print(), "a a1 b b1 b2 ");
}

TEST_F(NestedReportLayout, RandomTreesPrintEveryRowOnceWithoutOverlap) {
  platform::forEachSeed(8, [&](platform::RandomSource& random) {
    const RandomTree tree(random, "kid", random.between(1, 2), 6000);
    const std::string headerHeight = std::to_string(random.between(200, 1500));
    open(parentWith("'a', 3, 'b', 0, 'c', 4", "header(height=" + headerHeight + ")" + fieldAt("header", "'Top'") +
                                                  childAt("detail", "kid", placeOf(0, 250, 6000, 500))));
    std::map<std::string, int> expected;
    tree.listPaths("a", 3, expected);
    tree.listPaths("c", 4, expected);

    print();
    std::map<std::string, int> printed;
    for (auto word = words.begin(); word != words.end(); ++word) {
      if (word->text.find('.') != std::string::npos) printed[word->text]++;
      EXPECT_LE(word->rect.bottom, 9000) << word->text;
      for (auto next = word + 1; next != words.end() && next->sheet == word->sheet && next->rect.top < word->rect.bottom; ++next) {
        EXPECT_TRUE(word->rect.intersectRect(next->rect).isRectEmpty()) << word->text << " overlaps " << next->text;
      }
    }
    for (const auto& [path, count] : expected) EXPECT_EQ(printed[path], count) << path;
    EXPECT_EQ(printed.size(), expected.size());
  });
}

}  // namespace
}  // namespace vn
