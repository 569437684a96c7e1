#include "richtext/layout/paint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>

#include "richtext/layout/testing/testdocument.h"

namespace richtext {
namespace {

using platform::Bitmap;
using platform::whiteColor;

Bitmap paintDocument(const TestDocument& test, Size size = {200, 60}) {
  Bitmap bitmap(size.cx, size.cy);
  Dc dc(bitmap);
  const Text& text = test.document.text;
  for (int line = 0; line < text.totals().lines; ++line) {
    paintLine(dc, test.document, test.options, text.line(line), {0, static_cast<int>(text.before(line).height)});
  }
  return bitmap;
}

// Returns the bounding box of the pixels within `area` that are not white.
Rect inkIn(const Bitmap& bitmap, const Rect& area) {
  Rect ink{area.right, area.bottom, area.left, area.top};
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x) {
      if (bitmap.getPixel({x, y}) == whiteColor) continue;
      ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), std::max(ink.bottom, y + 1)};
    }
  }
  return ink.isRectEmpty() ? Rect{} : ink;
}

bool hasInk(const TestDocument& test, const Rect& area) { return !inkIn(paintDocument(test), area).isRectEmpty(); }

TEST(PaintLine, RaisesAndLowersText) {
  TestDocument test("H");
  test.add("H", test.format("Courier New", 10, superscript));
  test.add("H", test.format("Courier New", 10, subscript));
  const Bitmap bitmap = paintDocument(test);
  EXPECT_EQ(inkIn(bitmap, {0, 0, 8, 30}).bottom, 14);
  EXPECT_EQ(inkIn(bitmap, {8, 0, 16, 30}).bottom, 11);
  EXPECT_EQ(inkIn(bitmap, {16, 0, 24, 30}).bottom, 17);
}

TEST(PaintLine, ShowsMarksOnlyOnRequest) {
  const struct {
    const char* text;
    bool Options::*option;
    Rect area;
  } cases[] = {
      {"\t\n", &Options::showsTabs, {23, 0, 33, 15}},
      {" \n", &Options::showsSpaces, {0, 0, 8, 15}},
      {" \n", &Options::showsMarks, {8, 0, 18, 15}},
      {" \v", &Options::showsMarks, {8, 0, 18, 15}},
  };
  for (const auto& [text, option, area] : cases) {
    TestDocument test(text);
    EXPECT_FALSE(hasInk(test, {0, 0, 200, 15})) << text;
    test.options.*option = true;
    const Bitmap bitmap = paintDocument(test);
    EXPECT_FALSE(inkIn(bitmap, area).isRectEmpty()) << text;
    EXPECT_EQ(inkIn(bitmap, area), inkIn(bitmap, {0, 0, 200, 15})) << text;
  }
}

TEST(PaintLine, PageBreaksAndPageEndsHaveDifferentRules) {
  TestDocument test("\n\n");
  test.setMarks(0, {.pageBreak = true});
  test.setMarks(1, {.pageEnd = true});
  const Bitmap bitmap = paintDocument(test);
  for (int x = 0; x < 200; ++x) {
    ASSERT_EQ(bitmap.getPixel({x, 17}) != whiteColor, x % 2 == 0) << x;
    ASSERT_EQ(bitmap.getPixel({x, 32}) != whiteColor, x % 4 < 2) << x;
  }
}

TEST(PaintLine, Fields) {
  constexpr Color yellow = 0x00FFFF;
  TestDocument test;
  test.options.fieldColor = yellow;
  test.addField(10, {.flags = showsValue | visible | multiLine | fixedWidth | alignsRight, .width = 250}, "a\r\nbb");
  test.addField(11, {.flags = showsValue}, "hidden");
  test.add("\n");
  EXPECT_EQ(paintDocument(test).getPixel({0, 29}), yellow);
  EXPECT_FALSE(hasInk(test, {40, 0, 200, 30}));

  test.options.shadesFields = false;
  test.options.showsHiddenFields = true;
  EXPECT_FALSE(hasInk(test, {0, 0, 32, 15}));
  EXPECT_TRUE(hasInk(test, {24, 15, 32, 30}));
  EXPECT_TRUE(hasInk(test, {42, 2, 86, 13}));
}

TEST(PaintLine, LOOK) {
  TestDocument test;
  test.document.tables.page.width = test.document.tables.page.xFromDevice(3000);
  const CharFormat times = test.format("Times New Roman", 12);
  const char* words = "The quick brown fox jumps over well-known dogs, and then it runs a long way round the field, so that this paragraph needs several lines to say it all.\n";
  for (int a = 0; a < 4; ++a) test.add(TestDocument::fragmentOf(words, times, {Alignment(a), Spacing(a % 3)}));
  test.add(TestDocument::fragmentOf(std::string("1.\t") + words, test.format("Arial", 10), formatWithTabs({{100,0,TabStop::firstIndent},{400,0,TabStop::leftIndent},{2500,0,TabStop::rightIndent}}, Alignment::justified)));
  test.add(TestDocument::fragmentOf("\tleft\tcenter\t12.50\tright\n\tl\tc\t1234.5\tr\vx\n", times, formatWithTabs({{300,0,TabStop::left},{1200,0,TabStop::centered},{2000,0,TabStop::decimal},{3000,0,TabStop::right}})));
  test.add("E = mc", times); test.add("2", test.format("Times New Roman", 12, superscript)); test.add(" H", times); test.add("2", test.format("Times New Roman", 12, subscript));
  CharFormat red = test.format("Arial", 18, bold|underline|italic); red.color = 5;
  test.add("O ", times); test.add("big red\n", red);
  test.setMarks(test.text().totals().lines - 2, {.pageBreak = true});
  test.add("Dear ", times);
  test.addField(10, {.flags = showsValue | visible, .text="name"}, "Ann", times); test.add(", ", times);
  test.addField(11, {.flags = showsValue | visible | multiLine, .text="addr"}, "1 Main Street\r\nLisbon", times); test.add(" ", times);
  test.addField(12, {.flags = showsValue | visible | fixedWidth|alignsRight, .width=500, .text="sum"}, "12.50", times); test.add(" ", times);
  test.addField(13, {.flags = showsValue, .text="secret"}, "hidden", times); test.add("\n", times);
  test.setMarks(test.text().totals().lines - 2, {.pageEnd = true});
  Bitmap both(1040, 480);
  Dc dc(both);
  dc.bitBlt({10,0,510,480}, paintDocument(test, {500, 480}), {0,0,500,480});
  test.options.showsMarks = test.options.showsTabs = test.options.showsSpaces = test.options.showsHiddenFields = true;
  fitAll(test.document, test.fit());
  dc.bitBlt({530,0,1030,480}, paintDocument(test, {500, 480}), {0,0,500,480});
  std::ofstream("/tmp/lay/look.png") << both.toPng();
}

}  // namespace
}  // namespace richtext
