// The page of a control's document: its margins, its pages, and what a print makes of them.
#include "richtext/control/operations/pages.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/files/file.h"
#include "platform/window/input.h"
#include "richtext/control/letters/testing/letterfixture.h"

namespace richtext::control {
namespace {

using namespace platform;

class Paper : public ControlFixture {
 protected:
  Paper() { openOnPdfPrinter(); }

  void openOnPdfPrinter(const RtcCreateParams& params = defaultParams(), int width = 600, const DevMode& mode = {}) {
    open(params, {width, 300});
    PrinterChoice choice{.printer = *Printer::byName("PDF"), .mode = mode};
    choice.printer.port = pdfPath;
    ASSERT_TRUE(send(engine, msg::choosePrinter, &choice));
  }

  void openDocument(const std::string& rtf) {
    FileWriter file(rtfPath);
    ASSERT_TRUE(file.write(rtf) && file.commit());
    ASSERT_EQ(call(rtcInsertDocument, {rtfPath, true}), "1");
  }

  // Returns the paper and the margins with which the text is saved, in twips: width, height, left, right, top and bottom.
  std::vector<int> savedPage() {
    EXPECT_EQ(call(rtcSaveDocument, {rtfPath}), "1");
    const std::string rtf = readFile(rtfPath).value_or("");
    std::vector<int> lengths;
    for (const char* const word : {"\\paperw", "\\paperh", "\\margl", "\\margr", "\\margt", "\\margb"}) {
      const std::size_t place = rtf.find(word);
      lengths.push_back(place == rtf.npos ? -1 : std::atoi(rtf.c_str() + place + std::string(word).size()));
    }
    return lengths;
  }

  // Returns the text of the printed pages, each of which ends with a form feed, and removes the file.
  std::string printed() const {
    if (!std::filesystem::exists(pdfPath)) return "no file";

    const std::string text = outputOf("pdftotext -raw " + pdfPath + " -");
    std::filesystem::remove(pdfPath);
    return text;
  }

  // Returns the width and the height of the printed paper in points.
  std::string printedPaper() const { return outputOf("pdfinfo " + pdfPath + " | sed -n 's/^Page size: *\\([0-9. x]*\\) pts.*/\\1/p'"); }

  int printedPages() const { return int(std::ranges::count(printed(), '\f')); }

  const std::string folder = std::string(std::getenv("VANTILE_DATA")) + "/";
  const std::string rtfPath = folder + "paper.rtf";
  const std::string pdfPath = folder + "paper.pdf";
};

const std::vector<int> inchesOnA4{11906, 16838, 1440, 1440, 1440, 1440};
const std::string a4Letter = R"({\rtf1\ansi\paperw11906\paperh16838\margl1440\margr1440\margt1440\margb1440 Dear Ida})";

TEST_F(Paper, ADocumentIsSavedWithItsPageWhateverItHasBeenShownAndPrintedOn) {
  openDocument(a4Letter);
  const struct {
    const char* name;
    std::function<void()> look;
  } looks[] = {
      {"nothing", [] {}},
      {"a small window", [&] { window.moveWindow(0, 0, 150, 200); }},
      {"a large window", [&] { window.moveWindow(0, 0, 1800, 900); }},
      {"its pages counted", [&] { EXPECT_EQ(call(rtcPageCount), "1"); }},
      {"an open preview", [&] { call(rtcPreview, {true}); }},
      {"a closed preview", [&] { call(rtcPreview, {false}); }},
      {"a print",
       [&] {
         EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
       }},
      {"an inserted text", [&] { EXPECT_EQ(call(rtcPasteRTF, {R"({\rtf1\margl5000\paperw9000 and Max})"}), "7"); }},
      {"other paper in the printer",
       [&] {
         PrinterChoice choice{.printer = *Printer::byName("PDF"), .mode = DevMode{.orientation = DMORIENT_LANDSCAPE}};
         send(engine, msg::choosePrinter, &choice);
       }},
  };
  for (const auto& [name, look] : looks) {
    look();
    EXPECT_EQ(savedPage(), inchesOnA4) << name;
  }
}

TEST_F(Paper, WithoutMarginAttributesADocumentIsPrintedWithItsOwnMargins) {
  Margins onPaper;
  onEvent = [&](RtcEventCode event) {
    if (event == RTCE_PRINTHEADER) onPaper = engineMargins(control());
    return 0;
  };
  openDocument(a4Letter);
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
  EXPECT_EQ(onPaper, (Margins{.left = 1000, .right = 1000, .top = 1000, .bottom = 1000}));
}

TEST_F(Paper, TheMarginAttributesAreForNewTextsAndForAllThatIsPrinted) {
  RtcCreateParams params = defaultParams();
  params.marginLeft = 1500;
  openOnPdfPrinter(params);
  EXPECT_EQ(savedPage()[2], 2160);
  call(rtc_attrMarginRightSet, {1000});
  EXPECT_EQ(savedPage()[3], 1440);

  Margins onPaper;
  onEvent = [&](RtcEventCode event) {
    if (event == RTCE_PRINTHEADER) onPaper = engineMargins(control());
    return 0;
  };
  openDocument(a4Letter);
  EXPECT_EQ(savedPage(), inchesOnA4);
  call(rtcPrint, {1, nullptr, nullptr, false});
  EXPECT_EQ(onPaper, (Margins{.left = 1500, .right = 1000, .top = 1000, .bottom = 1000}));
  EXPECT_EQ(savedPage(), inchesOnA4);

  window.sendMessage(RTCM_NEWDOCUMENT);
  EXPECT_EQ(savedPage()[2], 2160);
}

TEST_F(Paper, CountsThePagesThatPrintAtEveryWidthOfTheWindow) {
  std::string text;
  for (int number = 0; number < 2000; number++) text += "word ";
  for (const int width : {150, 600, 1800}) {
    openOnPdfPrinter(defaultParams(), width);
    setText(text + "\r" + text);
    const std::string lines = call(rtcLineCount);
    const std::string count = call(rtcPageCount);
    EXPECT_EQ(call(rtcLineCount), lines);
    EXPECT_EQ(call(rtcSelectedLine), "1");

    EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
    EXPECT_EQ(std::to_string(printedPages()), count) << width;
    EXPECT_EQ(call(rtcLineCount), lines) << "The text follows the window again.";
  }
}

TEST_F(Paper, ARightIndentIsTheSameHoweverWideTheWindowIsIntoWhichItIsPasted) {
  std::string words;
  for (int number = 0; number < 60; number++) words += "word" + std::to_string(number) + " ";
  RtcCreateParams params = defaultParams();
  for (const int width : {150, 600, 1800}) {
    params.unitsPerInch = width == 600 ? RTC_UNIT_CENTIMETER : RTC_UNIT_INCH;
    openOnPdfPrinter(params, width);
    ASSERT_NE(call(rtcPasteRTF, {R"({\rtf1\ansi\ri900 )" + words + "}"}), "-1");
    EXPECT_NE(call(rtcCopyRTF, {false}).find("\\ri900"), std::string::npos) << width;
    call(rtc_attrMarginRightSet, {width == 600 ? 5000 : 2000});
    EXPECT_NE(call(rtcCopyRTF, {false}).find("\\ri900"), std::string::npos) << width << ", after another margin";
    EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1") << width;
    EXPECT_NE(printed().find("word59"), std::string::npos) << width;
  }
}

TEST_F(Paper, ALetterThatWasOpenedInASmallWindowIsShownWholeInALargeOne) {
  openOnPdfPrinter(defaultParams(), 300);
  openDocument(R"({\rtf1\ansi\paperw12240\margl1440\margr1440\qr 5 May\par\ql Dear Ida})");
  EXPECT_GT(send(engine, msg::scrollX), 0);
  window.moveWindow(0, 0, 800, 300);
  EXPECT_EQ(send(engine, msg::scrollX), 0);
}

TEST_F(Paper, ASmallWindowShowsTheTextAndNotTheWhiteSpaceInWhichTheCaretStands) {
  setText("Dear Ida,\rI thank you.");
  person.click(engine, {500, 8});
  window.moveWindow(0, 0, 300, 300);
  EXPECT_EQ(send(engine, msg::scrollX), 0);
}

TEST_F(Paper, WhatIsTypedIntoAFieldStaysInSightWhenTheWindowIsResized) {
  call(rtcInputFieldInsert, {"name"});
  call(rtcInputFieldLocate, {RTC_FIRST});
  person.type(std::string(100, 'w'));
  window.moveWindow(0, 0, 590, 300);
  EXPECT_LT(engine.screenToClient(getFocus().clientToScreen(getCaretPos())).x, 590);
}

TEST_F(Paper, ANarrowColumnKeepsItsWidthWithAnotherMargin) {
  std::string words;
  for (int number = 0; number < 60; number++) words += "word ";
  openDocument(R"({\rtf1\ansi\paperw12240\paperh15840\margl1440\margr1440\ri6000 )" + words + "}");
  const std::string lines = call(rtcLineCount);
  call(rtc_attrMarginLeftSet, {999});
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
  EXPECT_EQ(std::to_string(std::ranges::count(printed(), '\n')), lines);
}

TEST_F(Paper, ALandscapeDocumentIsCountedAndPrintedOnLandscapePaper) {
  std::string lines;
  for (int number = 0; number < 45; number++) lines += R"(line\par )";
  openDocument(R"({\rtf1\paperw16838\paperh11906\landscape\margl1440\margr1440\margt1440\margb1440\fs24 )" + lines + "}");
  const std::vector<int> page = savedPage();
  for (int print = 1; print <= 2; print++) {
    const std::string count = call(rtcPageCount);
    EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
    EXPECT_EQ(printedPaper(), "792 x 612\n");
    EXPECT_EQ(std::to_string(printedPages()), count);
    EXPECT_EQ(savedPage(), page);

    // The second time it is a document that the control has saved.
    openDocument(readFile(rtfPath).value_or(""));
  }

  openDocument(a4Letter);
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
  EXPECT_EQ(printedPaper(), "612 x 792\n");
}

TEST_F(Paper, LinesAreWrappedOnPaperEvenIfTheWindowDoesNotWrapThem) {
  std::string text;
  for (int number = 0; number < 100; number++) text += "word" + std::to_string(number) + " ";
  call(rtc_attrWordWrapSet, {false});
  setText(text);
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
  EXPECT_NE(printed().find("word99"), std::string::npos);
  EXPECT_EQ(call(rtcLineCount), "1");
  EXPECT_EQ(call(rtc_attrWordWrapGet), "false");
}

TEST_F(Paper, AKeyPrintsTheWholeDocumentOnceWhateverAScriptHasPrinted) {
  std::string text;
  for (int number = 0; number < 200; number++) text += "line\r";
  setText(text);
  const int pages = std::stoi(call(rtcPageCount));
  EXPECT_EQ(call(rtcPrint, {2, "2-3", nullptr, false}), "1");
  EXPECT_EQ(printedPages(), 4);

  person.press('P', MK_CONTROL);
  EXPECT_EQ(printedPages(), pages);
}

TEST_F(Paper, ALongFieldIsPrintedWhole) {
  std::string value;
  for (int number = 1; number <= 2000; number++) value += "w" + std::to_string(number) + " ";
  setText("before ");
  send(engine, msg::goToEnd);
  ASSERT_EQ(call(rtcInputFieldInsert, {"name"}), "1");
  call(rtcInputFieldChangeData, {"name", value});
  send(engine, msg::goToEnd);
  call(rtcReplaceText, {" after"});

  const std::string count = call(rtcPageCount);
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
  std::string text = printed();
  EXPECT_EQ(std::to_string(std::ranges::count(text, '\f')), count);
  EXPECT_GT(std::stoi(count), 1);

  // Each word is there once, in order.
  std::ranges::replace_if(
      text, [](char byte) { return byte == '\n' || byte == '\f'; }, ' ');
  std::size_t place = 0;
  for (int number = 1; number <= 2000; number++) {
    const std::string word = " w" + std::to_string(number) + " ";
    place = (" " + text).find(word, place);
    ASSERT_NE(place, text.npos) << word;
    EXPECT_EQ((" " + text).find(word, place + 1), text.npos) << word;
  }
}

TEST_F(Paper, APrintThatLeavesSomethingOutFails) {
  const Bitmap wide(3000, 20, blackColor);
  send(engine, msg::insertBitmap, &wide);
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "-1");
  EXPECT_EQ(printedPages(), 1) << "The rest is on paper nevertheless.";

  setText("body");
  call(rtcPasteRTF,
       {R"({\rtf1{\pict\wbitmap0\picw1\pich1\wbmbitspixel24\wbmwidthbytes4\picwgoal20000\pichgoal300 0000ff00}})", RTC_HEADER});
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "-1") << "The header is cut off.";
}

TEST_F(Paper, APictureThatFillsThePaperBeginsAPage) {
  openDocument(R"({\rtf1\paperw12240\paperh15840\margt1440\margb1440 a\par b\par c\par d\par )"
               R"({\pict\wbitmap0\picw1\pich1\wbmbitspixel24\wbmwidthbytes4\picwgoal2000\pichgoal14000 0000ff00}})");
  EXPECT_EQ(call(rtcPrint, {1, nullptr, nullptr, false}), "1");
  EXPECT_EQ(printedPages(), 2);
}

}  // namespace
}  // namespace richtext::control
