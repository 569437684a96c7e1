#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/files/testing/fulldisk.h"
#include "richtext/window/printing/testing/paperfixture.h"

extern "C" {
platform::Param PrinterAbortProc(platform::Param dc, int code);
platform::Param PrinterDlgProc(platform::Param dialog, unsigned message, platform::Param wParam, platform::Param lParam);
}

namespace richtext {
namespace {

using namespace platform;

class PrintingText : public PaperFixture {
 protected:
  static Window progressDialog() {
    for (const Window dialog : Window().children()) {
      if (dialog.getDlgItem(IDCANCEL)) return dialog;
    }
    return {};
  }
};

TEST_F(PrintingText, PagesHaveTheLinesOfPaginationWithHeaderAndFooter) {
  newText(numberedLines(200));
  ASSERT_TRUE(send(window, msg::print, printJob, nullptr));
  EXPECT_EQ(printedOutline(), "line 0..line 65 | line 66..line 131 | line 132..line 197 | line 198..line 199");

  setPanes("Head", "Foot one\r\nFoot two");
  send(window, msg::paginate, nullptr);
  std::vector<int> starts = pageStarts();
  ASSERT_EQ(starts, (std::vector{0, 63, 126, 189}));
  starts.push_back(200);

  takeNotifications();
  ASSERT_TRUE(send(window, msg::print, printJob, nullptr));
  EXPECT_TRUE(takeNotifications().starts_with("printingHeader printLine printingFooter printingHeader"));
  const auto pages = printedPages();
  ASSERT_EQ(pages.size(), 4u);
  for (int page = 0; page < 4; page++) {
    std::vector<std::string> expected{"Head"};
    for (int line = starts[page]; line < starts[page + 1]; line++) expected.push_back("line " + std::to_string(line));
    expected.insert(expected.end(), {"Foot one", "Foot two"});
    EXPECT_EQ(pages[page], expected);
  }
}

TEST_F(PrintingText, PageRanges) {
  const struct {
    int first;
    int last;
    const char* outline;
  } cases[] = {
      {2, 3, "line 66..line 131 | line 132..line 197"},
      {3, 2, "line 132..line 197"},
      {4, 0, "line 198..line 199"},
      {5, 0, ""},
  };
  newText(numberedLines(200));
  for (const auto& [first, last, outline] : cases) {
    std::filesystem::remove(pdfPath);
    PrintRequest request{.firstPage = first, .lastPage = last};
    EXPECT_TRUE(send(window, msg::print, printJob, &request));
    EXPECT_EQ(printedOutline(), outline) << first << " to " << last;
  }
}

TEST_F(PrintingText, TheCallerRunsTheJobAndChangesTheFooterOfEachPage) {
  newText(numberedLines(100));
  setPanes("Head", "?");
  int page = 0;
  onNotification = [&](Notification notification) {
    if (notification == Notification::printingFooter) engine().panes.footer.setWindowText("Page " + std::to_string(page));
    return notification == Notification::printingHeader;
  };

  PageArea area;
  send(window, msg::pageArea, 1, &area);
  area.dc->startDoc("reversed");
  for (page = 2; page >= 1; page--) {
    PrintRequest request{.dc = area.dc, .firstPage = page, .lastPage = page};
    EXPECT_TRUE(send(window, msg::print, printIntoDc, &request));
    area.dc->endPage();
  }
  area.dc->endDoc();
  EXPECT_EQ(printedOutline(), "line 64..Page 2 | line 0..Page 1");
}

TEST_F(PrintingText, HeaderAndFooterArePrintedWhole) {
  newText("body");
  setPanes("Head one\r\nHead two", "Foot");
  send(engine().panes.header, msg::goToStart);
  ASSERT_TRUE(send(engine().panes.header, msg::togglePageBreak));
  send(window, msg::setTextHeight, 20000);
  onNotification = [&](Notification notification) {
    if (notification == Notification::printingFooter) engine().panes.footer.setWindowText("Foot one\r\nFoot two");
    return 0;
  };
  ASSERT_TRUE(send(window, msg::print, printJob, nullptr));
  EXPECT_EQ(printedPages(), (std::vector<std::vector<std::string>>{{"Head one", "Head two", "body", "Foot one", "Foot two"}}));
}

TEST_F(PrintingText, DescribesTheLineThatIsBeingPrinted) {
  setText("\ta\nb");
  setHeading(1);
  std::string log;
  onNotification = [&](Notification notification) {
    if (notification != Notification::printLine) return 0;

    const std::string* const text = send(window, msg::notifiedText);
    log += std::to_string(send(window, msg::notifiedItemKind)) + (text ? *text : "") + ";";
    return 0;
  };
  ASSERT_TRUE(send(window, msg::print, printBegin, nullptr));
  while (const PrintItem* const item = send(window, msg::nextPrintItem)) {
    if (item->kind == PrintItem::characters) send(window, msg::describePrintLine);
  }
  EXPECT_EQ(log, "3;13heading 1;");
}

TEST_F(PrintingText, ItemByItem) {
  setText("ab\tc\nd\ne");
  setPageBreak(1);
  PageArea area;
  send(window, msg::pageArea, 1, &area);
  area.dc->startDoc("items");
  PrintRequest request;
  ASSERT_TRUE(send(window, msg::print, printBegin, &request));
  EXPECT_EQ(request.body, area.rect);
  EXPECT_FALSE(send(window, msg::releasePrinterDc));

  std::string log;
  while (const PrintItem* const item = send(window, msg::nextPrintItem)) {
    log += std::to_string(item->kind) + item->text + "@" + std::to_string(item->x) + "," + std::to_string(item->y) + " ";
    if (item->text == "c") {
      EXPECT_EQ(*send(window, msg::printPosition), (LinePosition{4, 0}));
    }
    if (item->text != "d") send(window, msg::renderPrintItem, &request);
  }
  EXPECT_EQ(log, "0ab@0,0 3@100,0 0c@354,0 2@0,0 0d@0,95 1@0,95 0e@0,0 ");

  EXPECT_TRUE(send(window, msg::print, printEnd, nullptr));
  area.dc->endPage();
  area.dc->endDoc();
  EXPECT_EQ(printedOutline(), "ab c..ab c | e..e");
  EXPECT_TRUE(send(window, msg::releasePrinterDc));
}

TEST_F(PrintingText, PaperShowsValuesAndPicturesButNoMarks) {
  newText("Dear ");
  send(window, msg::goToEnd);
  for (const NewField& field : {NewField{10, showsValue | visible, "name"}, NewField{11, showsValue, "secret"}}) {
    ASSERT_TRUE(send(window, msg::insertField, &field));
    send(window, msg::setFieldValue, field.id, field.id == 10 ? "Ann Lee" : "hidden");
    send(window, msg::goToEnd);
  }
  const Bitmap logo(96, 48, makeColor(255, 0, 0));
  send(window, msg::insertBitmap, &logo);
  send(window, msg::setAlignment, Alignment::centered);
  for (const Switch& option : {msg::showsSpaces, msg::showsMarks, msg::showsFieldNames}) send(window, option.set, true);

  ASSERT_TRUE(send(window, msg::print, printJob, nullptr));
  EXPECT_EQ(printedOutline(), "Dear Ann Lee..Dear Ann Lee");

  // At a tenth of the printer's resolution, the picture of one inch by a half has 60 by 30 pixels.
  Bitmap sheet(510, 660, whiteColor);
  Dc dc(sheet);
  dc.setMapping({.windowExt = {10, 10}});
  PrintRequest request{.dc = &dc};
  ASSERT_TRUE(send(window, msg::print, printIntoDc, &request));
  int redPixels = 0;
  for (int y = 0; y < 100; y++) {
    for (int x = 0; x < 510; x++) redPixels += sheet.getPixel({x, y}) == makeColor(255, 0, 0);
  }
  EXPECT_NEAR(redPixels, 60 * 30, 60);
}

TEST_F(PrintingText, TheDialogShowsThePageAndCancels) {
  newText(numberedLines(200));
  std::string statuses;
  onNotification = [&](Notification notification) {
    if (notification != Notification::printingHeader) return 0;

    const Window dialog = progressDialog();
    statuses += dialog.getDlgItem(131).getWindowText() + ";";
    EXPECT_EQ(dialog.getDlgItem(132).getWindowText() + dialog.getDlgItem(133).getWindowText(), "'R&D %s'to PDF ");
    EXPECT_FALSE(frame.isWindowEnabled());
    if (!statuses.ends_with("6 of;")) return 0;

    dialog.updateWindow();
    if (const char* const folder = std::getenv("VANTILE_PICTURES"))
      std::ofstream(std::string(folder) + "/cancel.png") << dialog.picture().toPng();
    dialog.getDlgItem(IDCANCEL).postMessage(BM_CLICK);
    return 0;
  };
  PrintRequest request{.shownFirstPage = 5, .name = "R&D %s"};
  EXPECT_FALSE(send(window, msg::print, printJobWithDialog, &request));
  EXPECT_EQ(statuses, "Print Page 5 of;Print Page 6 of;");
  EXPECT_EQ(printedOutline(), "");
  EXPECT_FALSE(progressDialog());
  EXPECT_TRUE(frame.isWindowEnabled());

  onNotification = nullptr;
  EXPECT_TRUE(send(window, msg::print, printJobWithDialog, &request));
  EXPECT_EQ(printedPages().size(), 4u);
}

TEST_F(PrintingText, TheCallerOpensTheProgressDisplay) {
  newText(numberedLines(200));
  int polls = 0;
  PrintProgress progress{.pageFormat = "Sheet %d %s", .shouldContinue = [&] { return ++polls < 80; }};
  send(window, msg::setPrintProgress, false, &progress);
  PageArea area;
  send(window, msg::pageArea, 1, &area);
  area.dc->startDoc("stopped");
  PrintRequest request{.shownFirstPage = 1};
  EXPECT_FALSE(send(window, msg::print, printIntoDc, &request));
  area.dc->abortDoc();
  EXPECT_EQ(progressDialog().getDlgItem(131).getWindowText(), "Sheet 2 %s");

  // Nobody but the engine can remove the engine's dialog.
  send(window, msg::setPrintProgress, false, nullptr);
  EXPECT_FALSE(progressDialog());
  EXPECT_TRUE(frame.isWindowEnabled());

  const Window own = createWindow({.className = "Static", .style = WS_POPUP});
  progress = {.dialog = own, .disabled = frame, .status = own, .page = 3};
  send(window, msg::setPrintProgress, false, &progress);
  EXPECT_EQ(own.getWindowText(), "Print Page 3 of");
  EXPECT_FALSE(frame.isWindowEnabled());
  send(window, msg::setPrintProgress, false, nullptr);
  EXPECT_FALSE(own.isWindow());
  EXPECT_TRUE(frame.isWindowEnabled());

  progress = {};
  send(window, msg::setPrintProgress, false, &progress);
  EXPECT_TRUE(PrinterAbortProc(0, 0));
  PrinterDlgProc(progressDialog().id(), WM_COMMAND, IDCANCEL, 0);
  EXPECT_FALSE(PrinterAbortProc(0, 0));
}

TEST_F(PrintingText, ASecondJobLeavesTheRunningOneAlone) {
  newText(numberedLines(100));
  onNotification = [&](Notification notification) {
    if (notification != Notification::printingFooter) return 0;

    EXPECT_FALSE(send(window, msg::print, printJobWithDialog, nullptr));
    EXPECT_TRUE(progressDialog());
    return 0;
  };
  EXPECT_TRUE(send(window, msg::print, printJobWithDialog, nullptr));
  EXPECT_EQ(printedOutline(), "line 0..line 65 | line 66..line 99");
}

TEST_F(PrintingText, AFullDiskFailsTheJob) {
  newText(numberedLines(200));
  const ScopedFullDisk fullDisk(1000);
  EXPECT_FALSE(send(window, msg::print, printJob, nullptr));
}

TEST_F(PrintingText, SurvivesAnyReactionOfTheParent) {
  const std::function<void()> reactions[] = {
      [&] { window.destroyWindow(); },
      [&] { send(window, msg::newDocument); },
      [&] { send(window, msg::togglePreview); },
      [&] { send(window, msg::print, printEnd, nullptr); },
      [&] { choosePdfPrinter({.orientation = DMORIENT_LANDSCAPE}); },
  };
  for (const auto& react : reactions) {
    for (int turn = 0, seen = 1; turn < seen; turn++) {
      onNotification = nullptr;
      open();
      choosePdfPrinter();
      newText(numberedLines(6));
      send(window, msg::setTextHeight, 2000);
      setHeading(3);
      setPanes("Head", "");

      seen = 0;
      onNotification = [&](Notification) {
        if (seen++ == turn) react();
        return 0;
      };
      send(window, msg::paginate, nullptr);
      send(window, msg::print, printJobWithDialog, nullptr);
      send(window, msg::togglePreview);
      person.wait(0);
      onNotification = nullptr;
      EXPECT_FALSE(progressDialog());
      EXPECT_TRUE(frame.isWindowEnabled());
    }
  }
}

}  // namespace
}  // namespace richtext
