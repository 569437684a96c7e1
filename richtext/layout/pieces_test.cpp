#include "richtext/layout/pieces.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "platform/text/testing/scopedcodepage.h"
#include "richtext/layout/testing/testdocument.h"

namespace richtext {

void PrintTo(Both both, std::ostream* out) { *out << both.screen << " on the screen, " << both.printer << " on paper"; }

namespace {

Both placeOf(const TestDocument& test, int column, int line = 0) {
  return placeOfColumn(test.document, test.options, test.line(line), column);
}

TEST(Pieces, Alignments) {
  const struct {
    Alignment alignment;
    std::string text;
    Both start;
  } cases[] = {
      {Alignment::left, "abcd", {0, 0}},
      {Alignment::right, "abcd", {127, 799}},
      {Alignment::centered, "abcd", {64, 400}},
      {Alignment::right, "", {159, 999}},
      {Alignment::right, "abcd " + std::string(18, 'x'), {127, 799}},  // the blank at the wrap does not count
      {Alignment::justified, "ab cd", {0, 0}},
  };
  for (const auto& [alignment, text, start] : cases) EXPECT_EQ(placeOf(TestDocument(text, {.alignment = alignment}), 0), start) << text;

  const TestDocument indented("abcd",
                              formatWithTabs({{200, 0, TabStop::firstIndent}, {800, 0, TabStop::rightIndent}}, Alignment::centered));
  EXPECT_EQ(placeOf(indented, 0), (Both{64, 400}));

  TestDocument tooWide("", {.alignment = Alignment::centered});
  tooWide.options.wraps = false;
  tooWide.add(std::string(30, 'x'));
  EXPECT_EQ(placeOf(tooWide, 0), Both{});
}

TEST(Pieces, JustifyingStretchesTheBlanksBehindTheLastTab) {
  const TestDocument test("aa bb cc dddddd eeeeeeeee f\vg h", {.alignment = Alignment::justified});
  EXPECT_EQ(placeOf(test, 3), (Both{16 + 21, 100 + 133}));
  EXPECT_EQ(placeOf(test, 9), (Both{112, 700}));
  EXPECT_EQ(placeOf(test, 15), (Both{160, 1000}));
  EXPECT_EQ(placeOf(test, 10, 1), (Both{80, 500}));

  const TestDocument tabbed("a b\tc d eeeeeeeeeeeee", {.alignment = Alignment::justified});
  EXPECT_EQ(placeOf(tabbed, 2).printer, 100);
  EXPECT_EQ(placeOf(tabbed, 7), (Both{160, 1000}));
}

TEST(Pieces, TextBehindACentredStopKeepsToItsLine) {
  for (const int stop : {300, 600, 900}) {
    TestDocument test("", formatWithTabs({{stop, 0, TabStop::centered}}));
    test.add("a\tsome words that need more than one line");
    ASSERT_GT(test.text().totals().lines, 1);
    EXPECT_LT(usedWidth(test.document, test.options, test.line(0)).printer, 1000) << stop;
  }
}

TEST(Pieces, WithoutWrappingTextStandsAtItsStopBeyondTheRightIndent) {
  const std::pair<TabStop, int> cases[] = {
      {{1500, 0, TabStop::right}, 1250},
      {{1500, 0, TabStop::decimal}, 1400},
      {{1500, 0, TabStop::centered}, 1375},
      {{950, 0, TabStop::centered}, 825},
  };
  for (const auto& [stop, x] : cases) {
    TestDocument test("", formatWithTabs({stop}));
    test.options.wraps = false;
    test.add("total\t12.50");
    EXPECT_EQ(placeOf(test, 6).printer, x) << stop.device << " " << stop.kind;
  }
}

TEST(Pieces, RoundingNeverClosesTheLastBlankOfAJustifiedLine) {
  // Eight blanks share five pixels more. If each were rounded up, the last would get two less than it has.
  const TestDocument test("a b c d e f g h i long", formatWithTabs({{885, 0, TabStop::rightIndent}}, Alignment::justified));
  EXPECT_EQ(placeOf(test, 17).screen, 141);
  EXPECT_GE(placeOf(test, 16).screen - placeOf(test, 15).screen, 8);
}

TEST(Pieces, RoundingLeavesNoHoleBeforeTheLastWordOfAJustifiedLine) {
  // Eight blanks share three pixels more. If each were rounded down, the last would get all three.
  const TestDocument test("a b c d e f g h i long", formatWithTabs({{872, 0, TabStop::rightIndent}}, Alignment::justified));
  EXPECT_EQ(placeOf(test, 17).screen, 139);
  EXPECT_LE(placeOf(test, 16).screen - placeOf(test, 15).screen, 9);
}

TEST(Pieces, TabStops) {
  const struct {
    TabList tabs;
    std::string text;
    int column;
    Both x;
  } cases[] = {
      {{}, "a\tb", 2, {56, 354}},
      {{{500, 0, TabStop::left}}, "a\tb", 2, {80, 500}},
      {{{50, 0, TabStop::left}}, "a\tb", 2, {56, 354}},  // a stop must lie beyond the tab
      {{{500, 0, TabStop::right}}, "a\tbcd\te", 2, {56, 350}},
      {{{500, 0, TabStop::centered}}, "a\tbcde", 2, {64, 400}},
      {{{500, 0, TabStop::decimal}}, "a\t12.50", 2, {64, 400}},
      {{{500, 0, TabStop::decimal}}, "a\t1250", 2, {48, 300}},
      {{{200, 0, TabStop::right}}, "a\tbcdef", 2, {8, 50}},  // the text does not fit before the stop
      {{{0, 0, TabStop::firstIndent}, {200, 0, TabStop::leftIndent}}, "a\tb", 2, {32, 200}},
      {{{100, 0, TabStop::ordinal}, {600, 0, TabStop::ordinal}}, "abc\td\te", 4, {24, 150}},
      {{{100, 0, TabStop::ordinal}, {600, 0, TabStop::ordinal}}, "abc\td\te", 6, {96, 600}},
      {{{100, 0, TabStop::areaStart}, {400, 0, TabStop::areaEnd}}, "\2a\3b", 1, {16, 100}},
      {{{100, 0, TabStop::areaStart}, {400, 0, TabStop::areaEnd}}, "\2a\3b", 3, {64, 400}},
  };
  for (const auto& [tabs, text, column, x] : cases) EXPECT_EQ(placeOf(TestDocument(text, formatWithTabs(tabs)), column), x) << text;
}

// Amounts come from rows, and have to stand under those that were typed.
TEST(Pieces, TheSeparatorInAFieldStandsAtADecimalTabStop) {
  const struct {
    Field field;
    std::string value;
    int x;
  } cases[] = {
      {{.flags = showsValue, .text = "n"}, "12.50", 400},
      {{.flags = showsValue, .text = "n"}, "1250", 200},
      {{.flags = showsValue | fixedWidth, .width = 200, .text = "n"}, "12.50", 200},
  };
  for (const auto& [field, value, x] : cases) {
    TestDocument test("a\t", formatWithTabs({{500, 0, TabStop::decimal}}));
    test.addField(10, field, value);
    test.add(" $");
    EXPECT_EQ(placeOf(test, 2).printer, x) << value;
  }
}

TEST(Pieces, FieldWidths) {
  TestDocument test;
  test.addField(10, {.flags = showsValue, .text = "n"}, "abc\rdefgh");
  test.addField(11, {.flags = showsValue | multiLine, .text = "n"}, "abc\r\ndefgh");
  test.addField(12, {.flags = showsValue | fixedWidth, .width = 100, .text = "n"}, "abcdef");
  EXPECT_EQ(placeOf(test, 1), (Both{24, 150}));
  EXPECT_EQ(placeOf(test, 2), (Both{64, 400}));
  EXPECT_EQ(placeOf(test, 3), (Both{80, 500}));

  test.options.showsFieldNames = true;
  EXPECT_EQ(placeOf(test, 3), (Both{32, 500}));
}

TEST(Pieces, ColumnAtX) {
  TestDocument test("ab");
  test.addPicture({40, 10});
  test.add("c");
  const struct {
    int x;
    int nearest;
    int beyond;
  } cases[] = {{-5, 0, 0}, {3, 0, 0}, {4, 1, 0}, {8, 1, 1}, {35, 2, 2}, {36, 3, 2}, {63, 4, 3}, {64, 4, 4}, {81, 4, 6}};
  for (const auto& [x, nearest, beyond] : cases) {
    EXPECT_EQ(columnAtX(test.document, test.options, test.line(0), x), nearest) << x;
    EXPECT_EQ(columnAtX(test.document, test.options, test.line(0), x, true), beyond) << x;
  }
  EXPECT_EQ(placeOf(test, 6).screen, 80);
  EXPECT_EQ(widestLine(test.document, test.options), 64);
}

TEST(Pieces, ADoubleByteCharacterIsOneStep) {
  const platform::ScopedCodePage japanese(platform::japaneseCodePage);
  const TestDocument test("a\x83\x5C\x88\x9Fz");
  const int pairWidth = test.document.tables.fonts[0].screen.getTextExtent("\x83\x5C").cx;
  ASSERT_GT(pairWidth, 0);
  EXPECT_EQ(placeOf(test, 3).screen, 8 + pairWidth);

  for (int x = 0; x < 60; ++x) {
    const int column = columnAtX(test.document, test.options, test.line(0), x);
    EXPECT_TRUE(column != 2 && column != 4) << x;
  }
}

}  // namespace
}  // namespace richtext
