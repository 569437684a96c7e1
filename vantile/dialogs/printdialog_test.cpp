#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/print/printer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace platform;

// Each of the six rows has a page of its own, and each page is numbered 1.
TestTable sixPages() {
  return {.columns = {{.name = "n"}},
          .data = numbersUpTo(6),
          .statements = "group(level=1 header.height=0 trailer.height=0 by=('n') newpage=yes resetpagecount=yes)"};
}

struct PrintDialogTest : testing::Test, WindowFixture {
  PrintDialogTest() : WindowFixture(sixPages().definition()) {
    std::ofstream(settingsFile) << "[devices]\nOffice=PDF," << folder << "office.pdf\nHall=PDF," << folder << "hall.pdf\n";
  }

  ~PrintDialogTest() override {
    Printer::resetCurrent();
    for (const std::string& file : {settingsFile, folder + "office.pdf"}) std::filesystem::remove(file);
  }

  // Plans what the user does in the next dialog before pressing Enter.
  void fillIn(std::function<void()> action) {
    person.onNextModal([this, action](Window) {
      action();
      person.press(VK_RETURN);
    });
  }

  void choose(char mnemonic, const char* keys = "") {
    person.press(mnemonic, MK_ALT);
    person.type(keys);
  }

  static std::string outputOf(const std::string& command) {
    std::FILE* const pipe = popen(command.c_str(), "r");
    std::string text;
    for (int c = std::fgetc(pipe); c != EOF; c = std::fgetc(pipe)) {
      if (c > ' ') text += char(c);
    }
    pclose(pipe);
    return text;
  }

  // Returns the row on each sheet of a printed file, and removes the file.
  std::string takeSheets(const std::string& file = "office.pdf") const {
    if (!std::filesystem::exists(folder + file)) return "nothing";
    const std::string sheets = outputOf("pdftotext " + folder + file + " -");
    std::filesystem::remove(folder + file);
    return sheets;
  }

  std::string paperOf(const std::string& file) const {
    return outputOf("pdfinfo " + folder + file + " | sed -n 's/^Page size://p' | sed 's/\\.[0-9]*//g; s/pts.*//'");
  }

  const std::string settingsFile = std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini";
  const std::string folder = std::string(std::getenv("VANTILE_DATA")) + "/";
};

TEST_F(PrintDialogTest, PrintTheChosenCopiesAndPages) {
  const struct {
    std::function<void()> action;
    const char* sheets;
  } cases[] = {
      {[&] { person.type("2\t\t2,5-6"); }, "256256"},
      {[&] {
         person.type("2\t\t2,5-6");
         choose('I');
       },
       "225566"},
      {[&] { choose('R', "e"); }, "246"},
      {[&] {
         person.type("\t\t4");
         choose('A');
       },
       "123456"},
      {[&] {
         person.type("\t\t4");
         choose('A');
         choose('G');
       },
       "4"},
      {[&] {
         person.type("x");
         choose('E');
       },
       "123456"},
      {[&] { choose('G', "5"); }, "5"},
  };
  for (const auto& [action, sheets] : cases) {
    fillIn(action);
    EXPECT_EQ(send(VNM_PRINTDIALOG), VN_OK);
    EXPECT_EQ(takeSheets(), sheets);
  }
  EXPECT_EQ(describe("vantile.syntax.modified"), "no");

  modify("vantile.print.preview=yes");
  send(VNM_SCROLLTOROW, 0, 4);
  fillIn([&] { choose('E'); });
  send(VNM_PRINTDIALOG);
  EXPECT_EQ(takeSheets(), "4");
}

TEST_F(PrintDialogTest, PrintToAFileOnceUnlessCancelled) {
  fillIn([&] { choose('L'); });
  fillIn([&] { person.type(folder + "mine"); });
  EXPECT_EQ(send(VNM_PRINTDIALOG), VN_OK);
  EXPECT_EQ(takeSheets("mine.prn"), "123456");

  fillIn([&] { choose('L'); });
  person.answer(IDCANCEL);
  EXPECT_EQ(send(VNM_PRINTDIALOG), VN_OK);
  person.answer(IDCANCEL);
  EXPECT_EQ(send(VNM_PRINTDIALOG), VN_OK);
  EXPECT_EQ(takeSheets() + takeSheets("mine.prn") + vantile().print.fileName, "nothingnothing");
}

TEST_F(PrintDialogTest, OfferNoCurrentPageForRichTextAndRefuseATextWithoutPages) {
  constexpr int currentPageId = 3113;
  VnVantile* const definition = vnCompile("release 8; vantile(processing=7 print.preview=yes)", nullptr, nullptr, 0);
  const VnWindow letter = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 0, 0, 300, 200, window.id(), 1, 0, definition);
  ASSERT_TRUE(instanceOf(Window(letter))->print.preview);

  person.onNextModal([&](Dialog dialog) {
    EXPECT_FALSE(dialog.getDlgItem(currentPageId).isWindowEnabled());
    choose('G', "abc\r");
    EXPECT_EQ(person.beeps, 1);
    person.press(VK_ESCAPE);
  });
  vnWinProc(letter, VNM_PRINTDIALOG, 0, 0);
  EXPECT_EQ(person.modals.size(), 1u);
}

TEST_F(PrintDialogTest, SetUpAnotherPrinterAndPaper) {
  constexpr int printerNameId = 3110;
  person.onNextModal([&](Dialog dialog) {
    fillIn([&] {
      choose('P', "h");
      choose('Z', "aa");
      choose('A');
    });
    choose('T');
    EXPECT_EQ(dialog.getDlgItemText(printerNameId), "Hall");
    person.click(dialog.getDlgItem(IDOK), {5, 5});
  });
  EXPECT_EQ(send(VNM_PRINTDIALOG), VN_OK);
  EXPECT_EQ(paperOf("hall.pdf"), "841x595");

  // The definition's own settings come first, and another printer keeps its own paper.
  modify("vantile.print.orientation=2");
  send(VNM_PRINT);
  EXPECT_EQ(paperOf("hall.pdf"), "595x841");
  modify("vantile.printer='Office'");
  send(VNM_PRINT);
  EXPECT_EQ(paperOf("office.pdf"), "612x792");
}

TEST_F(PrintDialogTest, PromptChangesOneJob) {
  for (const char* asking : {"vantile.print.orientation=3", "vantile.print.orientation=0 vantile.print.prompt=yes"}) {
    modify(asking);
    person.answer(IDCANCEL);
    EXPECT_EQ(send(VNM_PRINT), VNE_FAILED);
    EXPECT_EQ(takeSheets(), "nothing");

    fillIn([&] { choose('A'); });
    EXPECT_EQ(send(VNM_PRINT), VN_OK);
    EXPECT_EQ(paperOf("office.pdf"), "792x612");
    takeSheets();
  }
  modify("vantile.nouserprompt=yes");
  EXPECT_EQ(send(VNM_PRINT), VN_OK);
  EXPECT_EQ(paperOf("office.pdf"), "612x792");
}

TEST_F(PrintDialogTest, RefuseATextThatNamesNoPageOfTheReport) {
  constexpr const char* refusal = "There are no such pages to print. The last one is page 6.";
  person.onNextModal([&](Window) {
    person.answer(IDOK);
    choose('G', "7\r");
    EXPECT_EQ(person.modals.back().text, refusal);
    for (const std::string text : {"0-0", "abc", " ", "\b"}) {
      person.answer(IDOK);
      person.type(text + "\r");
      EXPECT_EQ(person.modals.back().text, refusal) << text;
    }
    person.answer(IDOK);
    person.type("3");
    choose('R', "e\r");
    EXPECT_EQ(person.modals.back().text, refusal);
    person.type("5-9\r");
  });
  EXPECT_EQ(send(VNM_PRINTDIALOG), VN_OK);
  EXPECT_EQ(takeSheets(), "6");
}

TEST(PrintDialogPages, IncludeThoseOfRowsThatHaveNotArrivedYet) {
  const NumbersDatabase database(200);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  ASSERT_LT(fixture.send(VNM_ROWCOUNT), 200);

  fixture.person.onNextModal([&](Window) {
    fixture.person.answer(IDOK);
    fixture.person.press('G', MK_ALT);
    fixture.person.type("99\r");
    EXPECT_TRUE(fixture.person.modals.back().text.starts_with("There are no such pages to print."));
    fixture.person.press(VK_ESCAPE);
  });
  fixture.send(VNM_PRINTDIALOG);
  EXPECT_EQ(fixture.person.modals.size(), 2u);
}

TEST_F(PrintDialogTest, ReportFailureAndSurviveTheWindow) {
  modify("vantile.header.height=2000");
  fillIn([] {});
  EXPECT_EQ(send(VNM_PRINTDIALOG, /*quiet=*/1), VNE_FAILED);

  person.onNextModal([&](Window) { window.destroyWindow(); });
  EXPECT_LT(send(VNM_PRINTDIALOG), 0);
  EXPECT_EQ(takeSheets(), "nothing");
}

}  // namespace
}  // namespace vn
