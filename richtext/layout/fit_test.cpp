#include "richtext/layout/fit.h"

#include <gtest/gtest.h>

#include <memory>
#include <new>
#include <string>
#include <vector>

#include "platform/text/testing/scopedcodepage.h"
#include "richtext/layout/measure.h"
#include "richtext/layout/testing/testdocument.h"

namespace richtext {
namespace {

using Lines = std::vector<std::string>;

constexpr std::string_view foxSentence = "the quick brown fox jumps over well-known dogs and a supercalifragilisticexpialidocious end";
const Lines foxLines = {"the quick brown fox ", "jumps over well-", "known dogs and a ", "supercalifragilisti", "cexpialidocious end"};

TEST(Fit, WrapsAtBlanksAndHyphensAndWithinLongWords) {
  TestDocument test(foxSentence);
  ASSERT_EQ(test.lines(), foxLines);
  const End ends[] = {End::word, End::word, End::word, End::forced, End::paragraph};
  for (int line = 0; line < 5; ++line) EXPECT_EQ(test.line(line).line->how, ends[line]) << line;

  const Change change = test.insert({0, 4}, "very ");
  EXPECT_TRUE(change.movedWords);
  EXPECT_EQ(test.lines().size(), 6u);
  EXPECT_EQ(test.lines().front(), "the very quick ");

  test.replace(change.inserted, change.removed);
  EXPECT_EQ(test.lines(), foxLines);
  EXPECT_FALSE(test.insert({0, 20}, "x").movedWords);
}

TEST(Fit, KeepsLineEndsWithoutWrapping) {
  TestDocument test(foxSentence);
  test.options.wraps = false;
  EXPECT_FALSE(test.insert({0, 4}, "very ").movedWords);
  test.insert({0, 25, false}, "<");
  test.insert({0, 26, true}, ">");
  EXPECT_EQ(test.lines(), (Lines{"the very quick brown fox <", ">jumps over well-", foxLines[2], foxLines[3], foxLines[4]}));

  // The range from one side of a wrap to the other holds the wrap.
  const Change change = test.replace({{0, 26, false}, {0, 26, true}}, {});
  EXPECT_EQ(test.lines().front(), "the very quick brown fox <>jumps over well-");
  test.replace(change.inserted, change.removed);
  EXPECT_EQ(test.lines().size(), 5u);
}

TEST(Fit, BreakRules) {
  const struct {
    std::string text;
    Lines lines;
  } cases[] = {
      {"1234567890123456789 \nx", {"1234567890123456789 ", "x"}},  // a blank before the mark hangs over
      {"1234567890123456789 \vx", {"1234567890123456789 ", "x"}},
      {"1234567890123456789  x", {"1234567890123456789 ", " x"}},  // only one blank does
      {"12 456789012345678-x", {"12 456789012345678-", "x"}},
      {"12 4567890123456789-x", {"12 ", "4567890123456789-x"}},  // a hyphen that does not fit is no chance to break
      {"a\tb\tc\td", {"a\tb\tc\t", "d"}},                        // the third default stop is at 1062
      {"a\v\vb", {"a", "", "b"}},
  };
  for (const auto& [text, lines] : cases) EXPECT_EQ(TestDocument(text).lines(), lines) << text;
}

TEST(Fit, ObeysThreeIndents) {
  const ParagraphFormat indented =
      formatWithTabs({{100, 0, TabStop::leftIndent}, {300, 0, TabStop::firstIndent}, {600, 0, TabStop::rightIndent}});
  EXPECT_EQ(TestDocument("abcdefghijklmnopq\vrstuvwxyz0", indented).lines(), (Lines{"abcde", "fghijklmn", "opq", "rstuvwxyz", "0"}));

  // Every line keeps one character, even if there is no room at all.
  EXPECT_EQ(TestDocument("ab c", formatWithTabs({{0, 0, TabStop::rightIndent}})).lines(), (Lines{"a", "b ", "c"}));
}

TEST(Fit, TextBehindARightTabEndsAtTheRightIndentAtTheLatest) {
  const TabList stops = {{1000, 0, TabStop::right},
                         {1500, 0, TabStop::right},
                         {995, 0, TabStop::decimal},  // was set at the right indent, and then rounded
                         {1000, 0, TabStop::decimal},
                         {1500, 0, TabStop::decimal}};
  for (const TabStop& stop : stops)
    EXPECT_EQ(TestDocument("total\t12.50", formatWithTabs({stop})).lines(), Lines{"total\t12.50"}) << stop.device << " " << stop.kind;
}

TEST(Fit, BreaksAroundObjects) {
  const auto withField = [](std::string_view before, std::string value, std::string_view behind) {
    TestDocument test(before);
    test.addField(10, {.flags = showsValue | visible}, std::move(value));
    test.add(behind);
    return test.lines();
  };
  EXPECT_EQ(withField("1234567890", "abcdefghijk", "x"), (Lines{"1234567890", "Fx"}));
  EXPECT_EQ(withField("1234567890", "abcdefghij", "x"), (Lines{"1234567890F", "x"}));
  EXPECT_EQ(withField("1234567890", "abcdefghij", ","), (Lines{"1234567890", "F,"}));
  EXPECT_EQ(withField("1234567890", std::string(30, 'a'), ". x"), (Lines{"1234567890", "F. x"})) << "The text goes on behind the last a.";
  EXPECT_EQ(withField("", std::string(30, 'a'), ". 1234567890"), (Lines{"F. ", "1234567890"}));
  EXPECT_EQ(withField("1234567890", "abc\r\ndefghijklmnop", "x"), Lines{"1234567890Fx"});

  TestDocument behind;
  behind.addField(10, {.flags = showsValue, .text = "n"}, std::string(22, 'a'));
  behind.addField(11, {.flags = showsValue, .text = "n"}, "b");
  behind.addPicture({10, 50});
  EXPECT_EQ(behind.text().totals().lines, 2) << "Behind the last line of a field there is no room for a picture.";

  TestDocument test("1234567890");
  test.addPicture({80, 10});
  test.addPicture({400, 10});
  EXPECT_EQ(test.lines(), (Lines{"1234567890", "P", "P"}));
  EXPECT_EQ(test.line(0).line->how, End::forced);
}

TEST(Fit, NeverSplitsADoubleByteCharacter) {
  const platform::ScopedCodePage japanese(platform::japaneseCodePage);
  std::string pairs;
  while (pairs.size() < 2 * maxLineLength) pairs += "\x88\x9F\x83\x5C";

  for (const bool wraps : {true, false}) {
    TestDocument test;
    test.options.wraps = wraps;
    test.add(pairs);
    const Lines lines = test.lines();
    EXPECT_GE(lines.size(), 3u);
    for (const std::string& line : lines) ASSERT_EQ(line.size() % 2, 0u);
    EXPECT_EQ(test.text().position({3, 0}).offset, 2);
    if (!wraps) {
      EXPECT_EQ(lines.front().size(), 16366u);
    }
  }
}

TEST(Fit, MarksFollowTheirText) {
  TestDocument test("heading that will grow\vitem\nend");
  const auto title = std::make_shared<const std::string>("title");
  test.setMarks(0, {.locked = true, .kind = headingLine, .level = 2, .attached = title});
  test.setMarks(2, {.pageBreak = true, .kind = itemLine});
  test.insert({0, 24}, " and more words that need two more lines ");
  test.insert({0, 0}, "a very much longer ");
  ASSERT_EQ(test.lines(),
            (Lines{"a very much longer ", "heading that will ", "grow", "i and more words ", "that need two more ", "lines tem", "end"}));

  const Marks expected[] = {{.locked = true, .kind = headingLine, .level = 2, .attached = title},
                            {.locked = true, .level = 2},
                            {},
                            {.kind = itemFirstLine},
                            {},
                            {.pageBreak = true, .kind = itemLastLine}};
  for (int line = 0; line < 6; ++line) EXPECT_EQ(test.line(line).line->marks, expected[line]) << line;

  test.replace({test.line(3).at(1), test.line(5).at(6)}, {});
  EXPECT_EQ(test.line(3).line->marks.pageBreak, true);
  EXPECT_EQ(test.text().totals().pages, 1);
}

TEST(Fit, AFailureChangesNothing) {
  TestDocument test("one\ntwo");
  const Fit failsAtLast = [](Paragraph&, bool isLast) { return isLast ? throw std::bad_alloc() : false; };
  EXPECT_THROW(test.text().replace(test.text().all(), TestDocument::fragmentOf("a\nb"), failsAtLast), std::bad_alloc);
  EXPECT_THROW(test.text().alter(
                   0, 1, [](Paragraph& paragraph) { paragraph.bytes[0] = 'x'; }, failsAtLast),
               std::bad_alloc);
  EXPECT_EQ(test.lines(), (Lines{"one", "two"}));
}

// ---- Heights

struct Heights {
  int ascent;
  int descent;
  int printed;

  bool operator==(const Heights&) const = default;
  friend void PrintTo(const Heights& heights, std::ostream* out) {
    *out << heights.ascent << '+' << heights.descent << ", " << heights.printed;
  }
};

Heights heightsOf(const TestDocument& test, int number = 0) {
  const Line& line = *test.line(number).line;
  return {line.ascent, line.descent, line.printedHeight};
}

// Courier New of 10 points has an ascent of 11, a descent of 4 and an internal leading of 2 on the screen, and 70, 25 and 12 on paper.
TEST(LineHeight, FollowsFontsObjectsAndSpacing) {
  EXPECT_EQ(newDocument({}).text.totals().printedHeight, 96);
  EXPECT_EQ(heightsOf(TestDocument("x")), (Heights{11, 4, 95}));
  EXPECT_EQ(heightsOf(TestDocument("x", {.spacing = Spacing::oneAndAHalf})), (Heights{20, 4, 150}));

  const TestDocument twice("x", {.spacing = Spacing::twice});
  EXPECT_EQ(heightsOf(twice), (Heights{28, 4, 200}));
  EXPECT_EQ(printedMetricsOf(twice.document, twice.options, twice.line(0)).extra, 105);

  TestDocument test;
  test.add("raised\n", test.format("Courier New", 10, superscript));
  test.add("lowered\n", test.format("Courier New", 10, subscript));
  test.add("twelve\n", test.format("Courier New", 12));
  test.addPicture({10, 40, 2});
  test.add("\n");
  test.addField(10, {.flags = showsValue | multiLine | fixedWidth, .width = 300}, "one\r\ntwo three");
  EXPECT_EQ(heightsOf(test, 0), (Heights{14, 4, 118}));
  EXPECT_EQ(heightsOf(test, 1), (Heights{11, 7, 118}));
  EXPECT_EQ(heightsOf(test, 2).ascent, 14);
  EXPECT_EQ(heightsOf(test, 2).descent, 5);
  EXPECT_EQ(heightsOf(test, 3), (Heights{40, 2, 262}));
  EXPECT_EQ(heightsOf(test, 4), (Heights{11, 34, 285}));
}

TEST(LineHeight, TheMarkCountsOnlyOnAnEmptyLine) {
  TestDocument test("x");
  test.add("\n\n", test.format("Courier New", 30));
  EXPECT_EQ(heightsOf(test, 0).ascent, 11);
  EXPECT_GT(heightsOf(test, 1).ascent, 30);
}

TEST(LineHeight, HiddenAndUnprintedLines) {
  TestDocument test("hidden\nunprinted\nbreak\nlast");
  test.setMarks(0, {.hidden = true});
  test.setMarks(1, {.unprinted = true});
  test.setMarks(2, {.pageBreak = true});
  test.setMarks(3, {.hidden = true});
  EXPECT_EQ(test.text().totals(), (Totals{4, 1, 15 + 18 + 15, 2 * 95}));
  EXPECT_EQ(test.text().lineAtY(0).number, 1);

  test.options.showsHiddenLines = true;
  test.options.printsAllLines = true;
  fitAll(test.document, test.fit());
  EXPECT_EQ(test.text().totals(), (Totals{4, 1, 15 + 15 + 18 + 15, 3 * 95}));
}

}  // namespace
}  // namespace richtext
