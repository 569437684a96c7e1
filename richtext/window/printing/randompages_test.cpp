// Random documents with headings, page breaks, pictures and unprinted lines, on pages of random height.
#include <map>

#include "platform/testing/seededruns.h"
#include "richtext/window/printing/testing/paperfixture.h"

namespace richtext {
namespace {

using namespace platform;

class RandomPages : public PaperFixture {
 protected:
  static constexpr int lineCount = 40;

  void makeDocument(RandomSource& random) {
    newText(numberedLines(lineCount));
    send(window, msg::setTextHeight, random.between(300, 6000));
    setPanes(random.oneIn(2) ? "Head" : "", random.oneIn(2) ? "Foot\r\nFoot" : "");
    for (int line = 1; line < lineCount; line++) {
      if (random.oneIn(6)) setHeading(line, random.between(0, 2));
      if (random.oneIn(15)) setPageBreak(line);
      if (random.oneIn(10)) engine().editor.changeMarks(line, line, [](Marks& marks) { marks.unprinted = true; });
      if (!random.oneIn(12)) continue;

      const Bitmap bitmap(20, random.between(5, 200), blackColor);
      send(window, msg::goTo, 0, line);
      send(window, msg::insertBitmap, &bitmap);
    }
  }

  // Returns the page on which the print items place each line that has text.
  std::map<int, int> printedPageOfLines() {
    PrintRequest request{.panes = engine().panes};
    send(window, msg::print, printBegin, &request);
    send(window, msg::layOutPage, &request);

    std::map<int, int> pages;
    int page = 0;
    while (const PrintItem* const item = send(window, msg::nextPrintItem)) {
      if (item->kind == PrintItem::pageEnd) page++;
      if (item->kind == PrintItem::characters) pages[send(window, msg::printPosition)->line] = page;
    }
    send(window, msg::print, printEnd, nullptr);
    return pages;
  }
};

TEST_F(RandomPages, EveryLineIsPrintedOnThePageThatWasCounted) {
  onNotification = [&](Notification notification) {
    return notification == Notification::headingBreaks && send(window, msg::notifiedLine)->line % 3 == 0;
  };
  forEachSeed(100, [&](RandomSource& random) {
    makeDocument(random);
    send(window, msg::paginate, nullptr);

    const Text& text = engine().editor.text();
    std::map<int, int> counted;
    for (int line = 0; line < lineCount; line++) {
      if (text.line(line).line->printedHeight > 0) counted[line] = text.before(line).pages;
    }
    ASSERT_EQ(printedPageOfLines(), counted);
  });
}

}  // namespace
}  // namespace richtext
