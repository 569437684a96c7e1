#include <cstdlib>
#include <fstream>

#include "richtext/model/tabs.h"
#include "richtext/window/printing/testing/paperfixture.h"

namespace richtext {
namespace {

using namespace platform;

class SharedPrinters : public PaperFixture {
 protected:
  Window createOtherEngine(Param instance) const {
    return createWindow({.className = engineClass, .style = WS_CHILD, .parent = frame, .instance = instance});
  }

  static void writeDevices(const std::string& entries) {
    std::ofstream(std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini") << "[devices]\n" << entries;
  }
};

TEST_F(SharedPrinters, LandscapeTurnsEveryWindowOfTheInstance) {
  const Window sibling = createOtherEngine(0);
  const Window stranger = createOtherEngine(7);
  newText(numberedLines(100));
  const Pair portrait = send(window, msg::textArea);
  EXPECT_EQ(send(window, msg::paperSize), (Pair{21590, 27940}));

  ASSERT_TRUE(choosePdfPrinter());
  EXPECT_EQ(takeNotifications(), "");

  ASSERT_TRUE(choosePdfPrinter({.orientation = DMORIENT_LANDSCAPE}));
  EXPECT_EQ(takeNotifications().find("changed"), std::string::npos);
  for (const Window turned : {window, sibling, engine().panes.header})
    EXPECT_EQ(send(turned, msg::textArea), (Pair{portrait.y, portrait.x}));
  EXPECT_EQ(send(stranger, msg::textArea), portrait);
  EXPECT_EQ(send(createOtherEngine(0), msg::paperSize), (Pair{27940, 21590}));

  send(window, msg::print, printJob, nullptr);
  EXPECT_EQ(printedOutline(), "line 0..line 50 | line 51..line 99");
}

TEST_F(SharedPrinters, OtherPaperKeepsTheMarginsPrintable) {
  send(window, msg::setLeftTopMargins, Pair{2540, 0});
  send(window, msg::setRightBottomMargins, Pair{2540, 2540});
  choosePdfPrinter({.paperSize = DMPAPER_A5});
  EXPECT_NEAR(send(window, msg::rightBottomMargins).x, 2540, 5);
  EXPECT_EQ(send(window, msg::leftTopMargins), (Pair{2540, send(window, msg::printOffset).y}));

  PageArea onSheet;
  PageArea onPrinter;
  send(window, msg::pageArea, 0x100, &onSheet);
  send(window, msg::pageArea, 1, &onPrinter);
  EXPECT_EQ(onSheet.rect.left, 600);
  EXPECT_EQ(onPrinter.rect.left, 600 - send(window, msg::printerDevice)->physicalOffsetX);
  EXPECT_EQ(onPrinter.dc, send(window, msg::printerDc));

  PrinterChoice choice{{"winspool", "Unknown", ""}};
  EXPECT_FALSE(send(window, msg::choosePrinter, &choice));
  EXPECT_EQ(send(window, msg::printer, &choice)->mode->paperSize, DMPAPER_A5);
}

// The lines may be as wide as the paper or the window, and laid out for paper meanwhile.
TEST_F(SharedPrinters, RightIndentsKeepTheirDistanceFromTheEdgeOfAnyPaper) {
  constexpr int indent = 700;
  const PageSetup& page = engine().editor.document.tables.page;
  const auto indentNow = [&] { return page.width.units - indentsOf(engine().editor.paragraphFormat(), page).right.units; };
  const DevMode papers[] = {{.paperSize = DMPAPER_A5}, {.orientation = DMORIENT_LANDSCAPE}, {.paperSize = DMPAPER_A5}, {}};
  for (const bool followsWindow : {false, true}) {
    newText("some words");
    MarkerMove move{.position = page.width.units - indent, .kind = TabStop::rightIndent};
    send(window, msg::moveIndent, &move);
    if (followsWindow) send(window, msg::setTextWidth, 0);
    for (const DevMode& paper : papers) {
      choosePdfPrinter(paper);
      EXPECT_NEAR(indentNow(), indent, 2) << followsWindow;
    }

    const PaperMargins margins;
    for (const DevMode& paper : papers) {
      send(window, msg::layOutForPaper, &margins);
      choosePdfPrinter(paper);
      EXPECT_NEAR(indentNow(), indent, 2) << followsWindow;
      send(window, msg::layOutForPaper, nullptr);
      EXPECT_NEAR(indentNow(), indent, 2) << followsWindow;
    }
  }
}

TEST_F(SharedPrinters, MarginsBeyondTheSheetCanBeReadAndSetAgain) {
  const Pair area = send(window, msg::textArea);
  send(window, msg::setLeftTopMargins, Pair{3000, 3000});
  const Pair negative = send(window, msg::rightBottomMargins);
  send(window, msg::setRightBottomMargins, Pair{1000, 1000});
  send(window, msg::setRightBottomMargins, negative);
  EXPECT_EQ(send(window, msg::textArea), area);
}

TEST_F(SharedPrinters, TheScreenStandsInUntilAPrinterIsInstalled) {
  writeDevices("PDF=\n");
  open();
  EXPECT_TRUE(takeNotifications().starts_with("noPrinter"));
  EXPECT_EQ(send(window, msg::paperSize), Pair{});
  EXPECT_FALSE(send(window, msg::print, printJob, nullptr));

  setText("a\tb");
  EXPECT_EQ(send(window, msg::addTab, TabStop::left, 2540), 96);
  writeDevices("Office=winspool,\n");
  window.sendMessage(WM_WININICHANGE, 0, param("intl"));
  EXPECT_EQ(send(window, msg::printerDevice), nullptr);

  window.sendMessage(WM_WININICHANGE, 0, param("Windows"));
  EXPECT_EQ(send(window, msg::printedLineHeight), 95);
  EXPECT_EQ(send(window, msg::printedLineWidth), 600 + 50);
  EXPECT_NEAR(send(window, msg::textArea).x, send(window, msg::printableSize).x, 30);
  EXPECT_NEAR(send(window, msg::textArea).y, send(window, msg::printableSize).y, 30);

  // A printer that was chosen by name stays.
  choosePdfPrinter();
  window.sendMessage(WM_WININICHANGE, 0, param("windows"));
  PrinterChoice choice;
  EXPECT_EQ(send(window, msg::printer, &choice)->printer.device, "PDF");
}

}  // namespace
}  // namespace richtext
