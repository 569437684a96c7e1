#include "richtext/layout/paint.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "richtext/layout/fit.h"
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

TEST(PaintLine, ScalesADrawingFromPrinterPixelsAndClipsItToItsBox) {
  TestDocument test;
  const Drawing drawing{.box = {.width = 40, .ascent = 20}, .segments = {{{25, 50}, {5000, 50}}}};
  test.document.text.replace({}, objectFragment(drawing, drawingRun, {}), fitFor(test.document, test.options));
  test.add("\n");
  EXPECT_EQ(inkIn(paintDocument(test), {0, 0, 200, 20}), (Rect{4, 8, 40, 9}));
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

// A window that has covered a part of the text uncovers half a line.
TEST(PaintLine, HalfALineShowsHalfItsField) {
  TestDocument test;
  test.addField(10, {.flags = showsValue | visible}, "Hofmann");
  const Bitmap whole = paintDocument(test);
  Bitmap halves(200, 60);
  Dc dc(halves);
  for (const Rect& half : {Rect{0, 0, 200, 5}, Rect{0, 5, 200, 60}}) {
    const auto saved = dc.saveDC();
    dc.intersectClipRect(half);
    paintLine(dc, test.document, test.options, test.document.text.line(0), {});
  }
  EXPECT_EQ(halves.toPng(), whole.toPng());
}

}  // namespace
}  // namespace richtext
