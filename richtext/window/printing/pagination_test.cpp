#include "richtext/window/printing/testing/paperfixture.h"

namespace richtext {
namespace {

using Pagination = PaperFixture;
using Starts = std::vector<int>;

TEST_F(Pagination, FindsPagesAndRemovesStaleEnds) {
  newText(numberedLines(200));
  EXPECT_EQ(send(window, msg::printedLineHeight), 96);

  std::string log;
  onNotification = [&](Notification notification) {
    if (notification == Notification::paginated) log += std::to_string(send(window, msg::notifiedPaginatedPage)) + " ";
    if (notification == Notification::status) log += std::string("[") + send(window, msg::statusText) + "] ";
    return 0;
  };
  send(window, msg::paginate, nullptr);
  EXPECT_EQ(pageStarts(), (Starts{0, 66, 132, 198}));
  EXPECT_EQ(log, "[Paginate: Page 0] 1 [Paginate: Page 1] 2 [Paginate: Page 2] 3 [Paginate: Page 3] [] ");
  EXPECT_FALSE(send(window, msg::modified.isOn));

  setPageBreak(9);
  send(window, msg::setTextHeight, 40000);
  send(window, msg::paginate, nullptr);
  EXPECT_EQ(pageStarts(), (Starts{0, 10, 108}));
}

TEST_F(Pagination, AgreesWithPrintingInAwkwardCases) {
  const auto changeLine = [&](int line, auto change) { engine().editor.changeMarks(line, line, change); };
  const struct {
    const char* name;
    std::string text;
    std::function<void()> prepare;
    Starts starts;
  } cases[] = {
      {"only the last line overflows", numberedLines(67), [] {}, {0, 66}},
      {"an empty last line takes no page", numberedLines(66) + "\n", [] {}, {0}},
      {"a break on a full page's last line", numberedLines(70), [&] { setPageBreak(65); }, {0, 66}},
      {"an unprinted line takes no room", numberedLines(70), [&] { changeLine(3, [](Marks& marks) { marks.unprinted = true; }); }, {0, 67}},
      {"a heading goes with its lines", numberedLines(140), [&] { setHeading(60); }, {0, 60, 126}},
      {"a heading without a level stays", numberedLines(70), [&] { setHeading(60, 0); }, {0, 66}},
      {"the group ends in time",
       numberedLines(70),
       [&] {
         setHeading(60);
         changeLine(63, [](Marks& marks) { marks.kind = groupEndLine; });
       },
       {0, 66}},
      {"a break on a last line that is not printed",
       numberedLines(70),
       [&] { changeLine(69, [](Marks& marks) { marks.unprinted = marks.pageBreak = true; }); },
       {0, 66}},
      {"lines are taller than the page", numberedLines(3), [&] { send(window, msg::setTextHeight, 300); }, {0}},
  };
  for (const auto& [name, text, prepare, starts] : cases) {
    newText(text);
    prepare();
    send(window, msg::paginate, nullptr);
    EXPECT_EQ(pageStarts(), starts) << name;

    ASSERT_TRUE(send(window, msg::print, printJob, nullptr)) << name;
    Starts printed;
    for (const auto& page : printedPages()) printed.push_back(std::stoi(page.at(0).substr(5)));
    EXPECT_EQ(printed, starts) << name;
    EXPECT_EQ(send(window, msg::pageAndCount).y, std::ssize(starts)) << name;
  }
}

TEST_F(Pagination, AsksOnceAboutEachHeadingAndReportsItsPage) {
  newText(numberedLines(90));
  for (const int line : {5, 20, 80}) setHeading(line);

  std::string log;
  onNotification = [&](Notification notification) {
    if (notification == Notification::headingPage) log += " on " + std::to_string(send(window, msg::notifiedPage)) + "; ";
    if (notification != Notification::headingBreaks) return false;

    log += *send(window, msg::notifiedText);
    return send(window, msg::notifiedLine)->line == 20;
  };
  send(window, msg::paginate, nullptr);
  EXPECT_EQ(pageStarts(), (Starts{0, 20, 80}));
  EXPECT_EQ(log, "heading 5 on 0; heading 20 on 1; heading 80 on 2; ");
}

TEST_F(Pagination, GoesToPagesAndNoticesEdits) {
  newText(numberedLines(400));
  send(window, msg::goToPage, 3);
  EXPECT_EQ(caret(), (LinePosition{0, 132}));
  EXPECT_EQ(send(window, msg::pageAndCount), (Pair{2, 7}));

  send(window, msg::goToPage, 99);
  EXPECT_EQ(caret(), (LinePosition{0, 396}));

  send(window, msg::goToPage, 1);
  person.type("\r\r");
  send(window, msg::goToPage, 2);
  EXPECT_EQ(lines()[caret().line], "line 64");
  EXPECT_EQ(send(window, msg::pageAndCount), (Pair{1, 7}));

  send(window, msg::setPaneHeights, Pair{10 * 96, 6 * 96});
  send(window, msg::goToPage, 3);
  EXPECT_EQ(caret().line, 100);
}

TEST_F(Pagination, GoesToEachPageOfAFieldThatIsHigherThanAPage) {
  newText("before  after\nnext");
  send(window, msg::goTo, 7, 0);
  const NewField field{.id = 10, .flags = visible | showsValue | multiLine, .name = "{list}"};
  ASSERT_TRUE(send(window, msg::insertField, &field));
  std::string value;
  for (int line = 0; line < 150; line++) value += "entry " + std::to_string(line) + "\r\n";
  send(window, msg::setFieldValue, 10, value.c_str());

  for (const int page : {1, 2, 3, 2, 1}) {
    send(window, msg::goToPage, page);
    EXPECT_EQ(send(window, msg::pageAndCount), (Pair{page - 1, 3}));
  }
  ASSERT_TRUE(send(window, msg::print, printJob, nullptr));
  EXPECT_EQ(printedOutline(), "before entry 0 after..entry 65 | entry 66..entry 131 | entry 132..next");

  // The value ends with an empty line.
  send(window, msg::goTo, 0, 1);
  EXPECT_EQ(send(window, msg::printedCaretY), 19 * 96);
}

TEST_F(Pagination, GoingToTheCaretsPageIsLikePressingHome) {
  setText("Name: \2Ann\3");
  send(window, msg::goTo, 9, 0);
  send(window, msg::goToPage, 1);
  EXPECT_EQ(caret(), (LinePosition{7, 0}));
}

TEST_F(Pagination, InTheBackgroundYieldsToInput) {
  newText(numberedLines(200));
  window.postMessage(platform::WM_CHAR, 'x');
  send(window, msg::continuePagination);
  EXPECT_EQ(pageStarts(), (Starts{0}));

  person.wait(0);
  send(window, msg::continuePagination);
  EXPECT_EQ(pageStarts(), (Starts{0, 66}));
  person.wait(0);
  EXPECT_EQ(pageStarts(), (Starts{0, 66, 132, 198}));
}

}  // namespace
}  // namespace richtext
