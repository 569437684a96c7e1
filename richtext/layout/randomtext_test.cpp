// Random replacements in a text, checked against a plain string and then reversed.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "platform/testing/seededruns.h"
#include "richtext/layout/testing/testdocument.h"

namespace richtext {
namespace {

using platform::RandomSource;

std::string bytesOf(const std::vector<Paragraph>& paragraphs) {
  std::string bytes;
  for (const Paragraph& paragraph : paragraphs) bytes += paragraph.bytes;
  return bytes;
}

std::vector<Paragraph> paragraphsOf(const Text& text) {
  std::vector<Paragraph> paragraphs;
  for (int index = 0; index < text.paragraphs(); ++index) paragraphs.push_back(text[index]);
  return paragraphs;
}

std::size_t flatOffset(const Text& text, Position position) {
  std::size_t offset = position.offset;
  for (int index = 0; index < position.paragraph; ++index) offset += text[index].size();
  return offset;
}

// The ends of lines come up often, because the difficult cases are there.
Position randomPosition(RandomSource& random, const Text& text, int firstLine, int lastLine) {
  const LineView line = text.line(random.between(firstLine, lastLine));
  if (random.oneIn(2)) return line.at(random.between(0, line.columns()));
  return line.at(random.oneIn(2) ? 0 : line.columns());
}

Range randomRange(RandomSource& random, const Text& text) {
  const int line = random.between(0, text.totals().lines - 1);
  const Position first = randomPosition(random, text, line, line);
  const Position second = random.oneIn(3) ? first : randomPosition(random, text, line, line + (text.totals().lines > 12 ? 8 : 1));
  return {std::min(first, second), std::max(first, second)};
}

Fragment randomFragment(RandomSource& random, TestDocument& test) {
  constexpr std::string_view words[] = {"a", " ", "word ", "well-", "\t", ",", "averyveryverylongwordindeed", "two words "};
  const CharFormat formats[] = {{}, {.color = 1}, test.format("Arial", 14, superscript)};
  const ParagraphFormat paragraphFormats[] = {
      {},
      {Alignment::justified, Spacing::twice},
      formatWithTabs({{100, 0, TabStop::leftIndent}, {700, 0, TabStop::decimal}}, Alignment::right)};

  Fragment fragment;
  for (int count = random.between(0, 5); count > 0; --count) {
    const CharFormat format = random.pick(formats);
    const Marks marks{.pageBreak = !test.options.wraps && random.oneIn(2)};
    switch (random.below(12)) {
      case 0:
        append(fragment, paragraphEndFragment(format, random.pick(paragraphFormats), marks));
        break;
      case 1:
        append(fragment, lineBreakFragment(format, marks));
        break;
      case 2:
        append(fragment, objectFragment(Picture{.box = {random.between(1, 200), 20}}, pictureRun, format));
        break;
      case 3:
        append(fragment, objectFragment(Field{.flags = showsValue | multiLine}, firstFieldId, format));
        break;
      case 4:
        append(fragment, test.text().copy(randomRange(random, test.text())));
        break;
      default:
        append(fragment, textFragment(random.pick(words), format));
    }
  }
  return fragment;
}

void checkStructure(const Paragraph& paragraph) {
  Paragraph merged = paragraph;
  mergeRuns(merged);
  ASSERT_EQ(merged.runs.size(), paragraph.runs.size());
  ASSERT_EQ(splitRunAt(merged, paragraph.size() - 1) + 1, std::ssize(paragraph.runs));
  ASSERT_EQ(paragraph.runs.back().type, markRun);
  ASSERT_EQ(paragraph.lines.back().end, paragraph.size());

  for (int index = 0; index < std::ssize(paragraph.lines); ++index) {
    const Line& line = paragraph.lines[index];
    ASSERT_GT(line.end, paragraph.lineStart(index));
    ASSERT_EQ(paragraph.runAt(line.end - 1).endsLine(), !line.isWrapped());
  }
}

void checkSums(const Text& text) {
  Totals sum;
  for (std::optional<LineView> view = text.line(0); view; view = text.next(*view)) {
    ASSERT_EQ(view->number, sum.lines);
    ASSERT_EQ(text.before(sum.lines), sum);
    ASSERT_EQ(text.lineAtY(sum.height).line, view->line);
    ASSERT_EQ(text.locate(text.position({view->columns(), sum.lines})), (LinePosition{view->columns(), sum.lines}));

    const Line& line = *view->line;
    sum = {sum.lines + 1, sum.pages + line.marks.pageEnds(), sum.height + line.height(), sum.printedHeight + line.printedHeight};
  }
  ASSERT_EQ(text.totals(), sum);
}

void checkFitsAfresh(const TestDocument& test, int index) {
  Paragraph fresh = test.document.text[index];
  fresh.lines = {{fresh.size()}};
  test.fit()(fresh, index == test.document.text.paragraphs() - 1);
  ASSERT_TRUE(fresh == test.document.text[index]);
}

void editAndReverse(RandomSource& random, TestDocument& test) {
  Text& text = test.text();
  const Range range = randomRange(random, text);
  const Fragment fragment = randomFragment(random, test);
  const std::vector<Paragraph> before = paragraphsOf(text);
  const std::size_t from = flatOffset(text, range.from);
  const std::string expected = bytesOf(before).replace(from, flatOffset(text, range.to) - from, bytesOf(fragment));

  const Change change = test.replace(range, fragment);
  const std::vector<Paragraph> after = paragraphsOf(text);
  ASSERT_EQ(bytesOf(after), expected);
  for (int index = change.inserted.from.paragraph; index <= change.inserted.to.paragraph; ++index) {
    checkStructure(text[index]);
    if (test.options.wraps) checkFitsAfresh(test, index);
  }
  checkSums(text);

  const Change reversal = test.replace(change.inserted, change.removed);
  ASSERT_TRUE(paragraphsOf(text) == before);
  test.replace(reversal.inserted, reversal.removed);
  ASSERT_TRUE(paragraphsOf(text) == after);
}

TEST(RandomText, ReplacementsAgreeWithAStringAndReverseExactly) {
  platform::forEachSeed(20, [](RandomSource& random) {
    TestDocument test("the quick brown fox jumps over well-known dogs and a supercalifragilisticexpialidocious end");
    test.document.fields->push_back({firstFieldId, "name", "two\r\nlines"});

    // The second half of a run keeps the wraps that the first half has left, and puts marks on them.
    for (const bool wraps : {true, false}) {
      test.options.wraps = wraps;
      for (int step = 0; step < 100 && !testing::Test::HasFailure(); ++step) {
        if (!wraps) test.setMarks(random.between(0, test.text().totals().lines - 1), {.locked = true, .level = std::uint8_t(step)});
        editAndReverse(random, test);
      }
    }
  });
}

}  // namespace
}  // namespace richtext
