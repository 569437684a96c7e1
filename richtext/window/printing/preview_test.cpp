#include "platform/window/input.h"
#include "richtext/model/decimaltext.h"
#include "richtext/window/printing/previewpanel.h"
#include "richtext/window/printing/testing/paperfixture.h"

namespace richtext {
namespace {

using namespace platform;

class TextPreview : public PaperFixture {
 protected:
  TextPreview() {
    open(defaultStyle, {700, 500});
    newText(numberedLines(200));
  }

  void toggle(const PreviewRequest* request = nullptr) {
    ASSERT_TRUE(send(window, msg::togglePreviewWith, request));
    person.wait(0);
  }

  Window control(int id) const { return engine().preview.children().at(0).getDlgItem(id); }
  Window pageWindow() const { return engine().preview.children().at(1); }

  // Types into an edit and returns what it shows afterwards.
  std::string enter(int id, std::string_view keys) {
    person.click(control(id), {2, 2});
    person.type(keys);
    return control(id).getWindowText();
  }

  void clickPageButton(bool next) {
    const Rect buttons = control(pageButtonsId).getClientRect();
    person.click(control(pageButtonsId), {next ? buttons.right - 5 : 5, 5});
  }

  // Returns the bounds of everything that is drawn on the page.
  Rect inkOfPage() const {
    const Bitmap pixels = pageWindow().picture();
    Rect ink{pixels.size().cx, pixels.size().cy, 0, 0};
    for (int y = 1; y < pixels.size().cy - 1; y++) {
      for (int x = 1; x < pixels.size().cx - 1; x++) {
        if (pixels.getPixel({x, y}) == whiteColor) continue;
        ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x), std::max(ink.bottom, y)};
      }
    }
    return ink;
  }
};

TEST_F(TextPreview, ShowsThePageOfAMatch) {
  toggle();
  EXPECT_EQ(send(window, msg::find, newSearch, "line 150"), SearchResult::found);
  person.wait(0);
  EXPECT_EQ(control(pageNumberId).getWindowText(), "3");
}

TEST_F(TextPreview, APageThatWasPartlyCoveredShowsItsFieldsAgain) {
  const NewField field{10, showsValue | visible, "name"};
  send(window, msg::insertField, &field);
  send(window, msg::setFieldValue, 10, "Hofmann");
  toggle();
  const std::string page = pageWindow().picture().toPng();
  for (int height = 5; height < 20; height++) {
    const Window cover =
        createWindow({.className = "engine frame", .style = WS_CHILD | WS_VISIBLE, .width = 100, .height = height, .parent = pageWindow()});
    person.wait(0);
    cover.destroyWindow();
    person.wait(0);
    EXPECT_TRUE(pageWindow().picture().toPng() == page) << height;
  }
}

TEST_F(TextPreview, CountsThePagesAfterAnEdit) {
  toggle();
  send(window, msg::insertText, 0, "one more line\r");
  person.wait(0);
  EXPECT_EQ(send(window, msg::pageAndCount), (Pair{0, 4}));
}

TEST_F(TextPreview, TurnsPagesAndRestoresTheWindow) {
  const Rect client = window.getClientRect();
  toggle();
  EXPECT_EQ(window.getClientRect(), frame.getClientRect());
  EXPECT_EQ(getFocus(), control(pageNumberId));
  EXPECT_GT(inkOfPage().height(), 450);

  clickPageButton(/*next=*/true);
  EXPECT_EQ(control(pageNumberId).getWindowText(), "2");
  EXPECT_EQ(enter(pageNumberId, "9\r"), "4");
  EXPECT_LT(inkOfPage().height(), 20);
  clickPageButton(/*next=*/false);
  EXPECT_EQ(caret(), (LinePosition{0, 132}));

  enter(pageNumberId, "1");
  person.press(VK_ESCAPE);
  EXPECT_EQ(control(pageNumberId).getWindowText(), "3");

  person.press(VK_F2, MK_CONTROL);
  EXPECT_FALSE(send(window, msg::isPreviewing));
  EXPECT_EQ(window.getClientRect(), client);
  EXPECT_EQ(getFocus(), window);
  EXPECT_EQ(caret(), (LinePosition{0, 132}));
}

TEST_F(TextPreview, ANewMarginChangesThePages) {
  setPanes("The head of the page", "The foot of the page");
  toggle();
  picture("preview");
  EXPECT_EQ(control(paperWidthId).getWindowText(), "21.59");

  // Passing through the edits must not store their rounded values.
  const Pair area = send(window, msg::textArea);
  person.type("\t\t\t\t\t\t");
  EXPECT_EQ(send(window, msg::textArea), area);

  const std::string right = control(rightMarginId).getWindowText();
  EXPECT_EQ(enter(rightMarginId, "21.5\r"), right);
  EXPECT_EQ(enter(leftMarginId, "10,795\t"), "10.80");
  EXPECT_EQ(control(rightMarginId).getWindowText(), right);
  EXPECT_EQ(enter(topMarginId, "13.97\r"), "13.97");
  EXPECT_EQ(send(window, msg::pageAndCount), (Pair{0, 7}));
  picture("preview with margins");
  EXPECT_NEAR(inkOfPage().left, pageWindow().getClientRect().width() / 2, 3);
  EXPECT_NEAR(inkOfPage().top, pageWindow().getClientRect().height() / 2, 4);
}

TEST_F(TextPreview, FollowsThePrinterAndTheDocument) {
  toggle();
  choosePdfPrinter({.orientation = DMORIENT_LANDSCAPE});
  picture("preview in landscape");
  EXPECT_EQ(control(paperWidthId).getWindowText(), "27.94");
  EXPECT_GT(pageWindow().getClientRect().width(), pageWindow().getClientRect().height());

  window.setWindowText("one line");
  person.wait(0);
  EXPECT_LT(inkOfPage().height(), 20);
}

TEST_F(TextPreview, IsPaintedWhileACancelledJobEnds) {
  toggle();
  const PrintProgress progress{.shouldContinue = [] { return false; }};
  send(window, msg::setPrintProgress, false, &progress);
  EXPECT_FALSE(send(window, msg::print, printJob, nullptr));
  pageWindow().invalidateRect();
  person.wait(0);
  send(window, msg::setPrintProgress, true, nullptr);
  EXPECT_GT(inkOfPage().height(), 450);
}

TEST_F(TextPreview, ARendererDrawsInsteadOfTheEngine) {
  send(window, msg::goToPage, 2);
  std::vector<int> pages;
  const PreviewRequest request{.render = [&](Window engine, const PrintRequest& page) {
    pages.push_back(page.firstPage);
    EXPECT_EQ(send(engine, msg::printerDc), page.dc);
  }};
  toggle(&request);
  person.wait(0);
  EXPECT_EQ(pages, std::vector{2});
  EXPECT_EQ(inkOfPage().right, 0);
}

TEST(DecimalText, ReadsDigitsAndAFraction) {
  const struct {
    const char* text;
    int thousandths;
  } cases[] = {{"3", 3000}, {"0.25", 250}, {"1,5 cm", 1500}, {"2,12345", 2123}, {"99999999999999", 2147482000}};
  for (const auto& [text, thousandths] : cases) EXPECT_EQ(parseThousandths(text), thousandths) << text;
}

}  // namespace
}  // namespace richtext
