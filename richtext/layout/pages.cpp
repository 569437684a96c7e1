#include "richtext/layout/pages.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "richtext/layout/runwalker.h"

namespace richtext {
namespace {

bool hasPicture(const LineView& line) {
  bool found = false;
  RunWalker(*line.paragraph).forEach(line.start.offset, line.line->end, [&](const Run& run, int, std::string_view) {
    found = found || run.picture();
  });
  return found;
}

// A line that is higher than the page stays where it is. But a picture may still fit on the paper if it begins a page.
bool overflowsPage(const LineView& line, long long y, int pageHeight) {
  const int height = line.line->printedHeight;
  if (y + height <= pageHeight || height == 0 || line.isEmptyLastOnPaper()) return false;
  return height <= pageHeight || (y > 0 && hasPicture(line));
}

// Returns how much of the rest of a line fits into `room`, if the line may be divided there. The first lines of a field stay with what is
// above them only if there is room for one.
int dividedHeight(int rest, int step, int room) {
  const int stepsLeft = (rest - room + step - 1) / step;
  return std::max(rest - stepsLeft * step, 0);
}

}  // namespace

PageStart endOfPage(const Text& text, PageStart start, int height, const std::function<bool(int line)>& breaksBefore) {
  long long y = 0;
  std::optional<int> groupStart;
  for (std::optional<LineView> line = text.line(start.line); line; line = text.next(*line)) {
    const int number = line->number;
    const int done = number == start.line ? start.done : 0;
    const bool isPrintedHeading = isHeading(line->line->marks) && line->line->printedHeight > 0 && done == 0;
    const bool startsGroup = isPrintedHeading && line->line->marks.level > 0;
    if (startsGroup || line->line->marks.kind == groupEndLine) groupStart.reset();
    if (done == 0 && overflowsPage(*line, y, height)) return {groupStart.value_or(number)};

    if (isPrintedHeading) {
      if (breaksBefore(number) && y > 0) return {number};
      if (number >= text.totals().lines) break;
      line = text.line(number);
    }

    const int rest = line->line->printedHeight - done;
    if (const int step = line->line->printedStep; step > 0 && line->line->printedHeight > height && y + rest > height) {
      const int divided = dividedHeight(rest, step, int(std::max(height - y, 0LL)));
      if (divided > 0) return {number, done + divided};
      if (y > 0) return {number};
    }
    if (line->line->marks.pageBreak) return {number + 1};

    if (startsGroup && y > 0) groupStart = number;
    y += rest;
  }
  return {text.totals().lines};
}

int firstLineOfPage(const Text& text, int page) {
  // Returns the first line before which at least so many pages end.
  const auto firstLineBehind = [&](int pageEnds) {
    int low = 0;
    int high = text.totals().lines;
    while (low < high) {
      const int middle = low + (high - low) / 2;
      if (text.before(middle).pages < pageEnds) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    return low;
  };
  const int lastLine = text.totals().lines - 1;
  const LineView last = text.line(lastLine);
  page = std::min(page, text.before(lastLine).pages + last.line->marks.innerPageEnds);

  const int line = firstLineBehind(page);
  const bool beginsWithin = line > lastLine || text.before(line).pages > page;
  return beginsWithin ? line - 1 : line;
}

int pageCountOf(const Text& text) {
  const LineView last = text.line(text.totals().lines - 1);
  return text.totals().pages + 1 - (last.line->marks.pageBreak && !endsWithPageBreak(text) ? 1 : 0);
}

bool endsWithPageBreak(const Text& text) {
  const Line& last = *text.line(text.totals().lines - 1).line;
  return last.marks.pageBreak && last.printedHeight > 0;
}

}  // namespace richtext
