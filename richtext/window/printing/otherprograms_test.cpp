// What a person reads on the paper of documents in the manner of other word processors.
#include "platform/files/file.h"
#include "platform/storage/testing/storagetools.h"
#include "richtext/window/printing/pagerects.h"
#include "richtext/window/printing/testing/paperfixture.h"

namespace richtext {
namespace {

using Pages = std::vector<std::vector<std::string>>;

class OtherPrograms : public PaperFixture {
 protected:
  static std::string sample(const std::string& name) { return "richtext/formats/rtf/testing/" + name + ".rtf"; }

  Pages print() {
    EXPECT_TRUE(send(window, msg::print, printJob, nullptr));
    return printedPages();
  }

  std::vector<Box> pictures() const {
    const Text& text = engine().editor.text();
    std::vector<Box> boxes;
    for (int index = 0; index < text.paragraphs(); index++) {
      for (const richtext::Run& run : text[index].runs) {
        if (run.picture()) boxes.push_back(run.picture()->box);
      }
    }
    return boxes;
  }

  const std::string file = platform::scratchFile("copy");
};

TEST_F(OtherPrograms, EveryWordIsOnPaperAndNoneThatWasDeleted) {
  const std::string dot = "\xE2\x80\xA2 ";
  const struct {
    const char* name;
    Pages pages;
  } cases[] = {
      {"headers",
       {{"Acme Ltd", "ACME LTD", "5 High Street", "Dear Ann,", "you find this on page 1.", "Page 1 of 3", "Account 2015"},
        {"Acme Ltd", "The second page is 2.", "Page 2 of 3", "Account 2015"},
        {"Acme Ltd", "The last one.", "Page 3 of 3", "Account 2015"}}},
      {"frames",
       {{"Mr Jones", "Bath", "First paragraph.", "Second paragraph.", "Call us!", "The flag.", "Old box", "End.", "Prices", "without tax",
         "Last."}}},
      {"changes", {{"We offer 300 euros.", "1. Keep", "2. Last item"}}},
      {"characters",
       {{dot + "byte", dot + "number", dot + "no font", dot + "square", dot + "arrow", dot + "typed", "\xCE\xB1\xCE\xB2 Greek", "? smile",
         "A style and another stay."}}},
      {"fields",
       {{"Ann [x] by courier " + dot + "click here", "our page on 31 May", "[x] yes [ ] no [x] [ ][x][ ]",
         "[x] full [x] check [x] [x][x] \xCE\xB1\xE2\x89\xA4"
         "5"}}},
      {"macintosh", {{"Caf\xC3\xA9 \xE2\x80\x9CM\xC3\xBCller\xE2\x80\x9D"}}},
  };
  for (const auto& [name, pages] : cases) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(send(window, msg::openRtf, sample(name).c_str()));
    EXPECT_EQ(print(), pages);

    ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
    EXPECT_EQ(print(), pages);
    ASSERT_TRUE(send(window, msg::saveNative, createFile, file.c_str()) && send(window, msg::openNative, 0, file.c_str()));
    EXPECT_EQ(print(), pages);
  }
}

// Other programs would put the present day in the place of a date that they can compute, and show a symbol beside the text for it.
TEST_F(OtherPrograms, ALockedDateAndSymbolsStayText) {
  ASSERT_TRUE(send(window, msg::openRtf, sample("fields").c_str()) && send(window, msg::saveRtf, createFile, file.c_str()));
  for (const char* const keyword : {"DATE", "SYMBOL"}) EXPECT_EQ(platform::readFile(file)->find(keyword), std::string::npos) << keyword;
}

// The frame of this picture is an inch wide, and shows the left half.
TEST_F(OtherPrograms, AFramedPictureHasTheSizeOfItsFrame) {
  ASSERT_TRUE(send(window, msg::openRtf, sample("frames").c_str()));
  EXPECT_EQ(pictures(), (std::vector{Box{96, 48, 0}}));
}

TEST_F(OtherPrograms, APageNumberCountsUntilItGetsAValue) {
  ASSERT_TRUE(send(window, msg::openRtf, sample("headers").c_str()));
  PrintRequest secondPage{.firstPage = 2, .lastPage = 2};
  ASSERT_TRUE(send(window, msg::print, printJob, &secondPage));
  EXPECT_EQ(printedPages()[0][2], "Page 2 of 3");
  EXPECT_NE(engine().panes.footer.getWindowText().find("Page 1 of 3"), std::string::npos);

  const int id = fieldIdForName(*engine().editor.document.fields, "{page}", NamedField::pageNumber);
  send(window, msg::setFieldValue, id, "1");
  EXPECT_EQ(print()[2][2], "Page 1 of 3");
}

// The header is half an inch from the edge, and the text an inch unless the header needs more.
TEST_F(OtherPrograms, TheTextBeginsAtItsMarginUnlessTheHeaderIsHigher) {
  const auto bodyOf = [&](const std::string& header) {
    const std::string rtf = R"({\rtf1\paperw12240\paperh15840\margt1440\margb1440\headery720{\header )" + header + "}{\\footer f}text}";
    platform::FileWriter writer(file);
    EXPECT_TRUE(writer.write(rtf) && writer.commit() && send(window, msg::openRtf, file.c_str()));

    std::vector<PageRects> rects;
    const auto measure = [&] {
      const PageSetup& page = engine().editor.document.tables.page;
      rects.push_back(dividePage(page, textAreaOnSheet(page), engine().panes));
    };
    measure();
    EXPECT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
    measure();
    EXPECT_TRUE(send(window, msg::saveNative, createFile, file.c_str()) && send(window, msg::openNative, 0, file.c_str()));
    measure();
    for (const PageRects& again : rects) {
      EXPECT_EQ(again.body, rects[0].body);
      EXPECT_EQ(again.header, rects[0].header);
    }
    return rects[0];
  };
  const int inch = engine().editor.document.tables.page.printer.device.logPixelsY;
  const PageRects low = bodyOf("one line");
  EXPECT_EQ(low.header.top, inch / 2);
  EXPECT_EQ(low.body.top, inch);
  EXPECT_EQ(low.body.bottom, 10 * inch);

  const PageRects high = bodyOf(R"(\fs100 two\par lines)");
  EXPECT_EQ(high.header.top, inch / 2);
  EXPECT_EQ(high.body.top, high.header.bottom);
  EXPECT_GT(high.body.top, inch);

  const PageRects tooHigh = bodyOf(R"(\fs2000 word)");
  EXPECT_EQ(tooHigh.header.top, inch / 2);
  EXPECT_EQ(tooHigh.header.bottom, inch);
  EXPECT_EQ(tooHigh.body.top, inch);
}

TEST_F(OtherPrograms, APictureOfTheWholeSheetLiesBehindTheText) {
  const auto saveAndOpen = [&](auto save, auto open) { return send(window, save, createFile, file.c_str()) && open(file); };
  const auto openRtf = [&](const std::string& name) { return send(window, msg::openRtf, name.c_str()); };
  const auto openNative = [&](const std::string& name) { return send(window, msg::openNative, 0, name.c_str()); };
  const auto expectPicture = [&] {
    EXPECT_EQ(print(), (Pages{{"Baker and Sons", "Dear Ann,"}}));

    // This is the corner of the sheet with the first words.
    const PageSetup& page = engine().editor.document.tables.page;
    platform::Bitmap corner(page.left.device * 2, page.top.device, platform::whiteColor);
    platform::Dc dc(corner);
    PrintRequest request{.dc = &dc, .body = textAreaOnSheet(page)};
    ASSERT_TRUE(send(window, msg::print, printIntoDc, &request));
    const platform::Color behind = corner.getPixel({2, 2});
    EXPECT_NE(behind, platform::whiteColor);
    EXPECT_EQ(corner.getPixel({page.left.device * 2 - 1, page.top.device / 4}), behind);
    bool hasWords = false;
    for (int x = page.left.device; x < corner.size().cx; x++) hasWords |= corner.getPixel({x, page.top.device / 2}) == platform::blackColor;
    EXPECT_TRUE(hasWords);
  };
  ASSERT_TRUE(openRtf(sample("letterhead")));
  expectPicture();
  ASSERT_TRUE(saveAndOpen(msg::saveRtf, openRtf));
  expectPicture();
  ASSERT_TRUE(saveAndOpen(msg::saveNative, openNative));
  expectPicture();
}

TEST_F(OtherPrograms, AWindowWithoutPanesKeepsTheLetterhead) {
  const std::vector<std::string> firstPage{"Acme Ltd",    "ACME LTD",    "5 High Street", "Dear Ann,", "you find this on page 1.",
                                           "Page 1 of 3", "Account 2015"};
  open(defaultStyle & ~hasPanes);
  ASSERT_TRUE(choosePdfPrinter() && send(window, msg::openRtf, sample("headers").c_str()));
  EXPECT_EQ(print().at(0), firstPage);

  // Nobody can show the panes, or write into them.
  EXPECT_FALSE(send(window, msg::split, true));
  send(window, msg::routeTo, Pane::header);
  send(window, msg::insertText, 0, "To ");
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));

  open();
  ASSERT_TRUE(choosePdfPrinter() && send(window, msg::openRtf, file.c_str()));
  EXPECT_EQ(print().at(0)[0], "Acme Ltd");
  EXPECT_NE(window.getWindowText().find("To "), std::string::npos);

  // A file that is inserted brings them, too.
  open(defaultStyle & ~hasPanes);
  ASSERT_TRUE(choosePdfPrinter() && send(window, msg::insertRtfFile, file.c_str()));
  EXPECT_EQ(print().at(0)[0], "Acme Ltd");
}

}  // namespace
}  // namespace richtext
