#include <gtest/gtest.h>

#include "richtext/layout/testing/testdocument.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

using MetricsMessages = EngineFixture;

TEST_F(MetricsMessages, DescribeFontsAndColors) {
  Editor& editor = engine().editor;
  Tables& tables = editor.document.tables;
  tables.fonts.push_back(makeFontEntry({.font = {.height = -17, .faceName = "Arial"}}, bold, screenPixels, tables.page.printer));
  tables.fonts.back().asDescribed = true;
  editor.setTyping({.style = bold, .color = 5, .font = 1});

  FontDescription font;
  ASSERT_TRUE(send(window, msg::printerFont, indexAtCaret, &font));
  EXPECT_EQ(font.size, 52);
  EXPECT_EQ(font.font.height, -108);
  EXPECT_EQ(font.font.weight, platform::FW_BOLD);
  ASSERT_TRUE(send(window, msg::screenFont, 0, &font));
  EXPECT_EQ(font.font.faceName, "Tms Rmn");
  EXPECT_EQ(font.font.height, -13);
  EXPECT_EQ(font.color, 0x0000FFu);
  EXPECT_FALSE(send(window, msg::printerFont, 2, &font));
  EXPECT_FALSE(send(window, msg::screenFont, 0, nullptr));

  const bool ofPrinter = true;
  EXPECT_EQ(send(window, msg::fontHandle, 0, ofPrinter).logFont().height, -83);
  EXPECT_EQ(send(window, msg::fontHandle, -1).handle(), 0);
  EXPECT_FALSE(send(window, msg::fontIsAsDescribed, 1));
  editor.options.fontsAsDescribed = true;
  EXPECT_TRUE(send(window, msg::fontIsAsDescribed, send(window, msg::fontIndex)));

  EXPECT_EQ(send(window, msg::colorIndex), 5);
  EXPECT_EQ(send(window, msg::color, indexAtCaret), 0x0000FF);
  EXPECT_EQ(send(window, msg::color, 16), -1);
}

TEST_F(MetricsMessages, MeasureLinesOnPaper) {
  EXPECT_EQ(send(window, msg::printedHeight), 0);

  setText("one\ntwo\nthree\nfour\n");
  Editor& editor = engine().editor;
  editor.changeMarks(0, 0, [](Marks& marks) { marks.pageBreak = true; });
  editor.alter(3, 3, [](Paragraph& paragraph) {
    paragraph.format = formatWithTabs({{300, 0, TabStop::firstIndent}, {1100, 0, TabStop::rightIndent}}, Alignment::centered);
    paragraph.format.spacing = Spacing::twice;
  });
  send(window, msg::goTo, 0, 3);
  EXPECT_EQ(send(window, msg::printedHeight), 3 * 95 + 200);
  EXPECT_EQ(send(window, msg::printedCaretY), 2 * 95);
  EXPECT_EQ(send(window, msg::printedLineHeight), 200 + 105);
  EXPECT_EQ(send(window, msg::printedLineWidth), 300 + 4 * 50);

  // The centered text starts one inch from the left edge.
  EXPECT_EQ(send(window, msg::caretX), 2540);
}

}  // namespace
}  // namespace richtext
