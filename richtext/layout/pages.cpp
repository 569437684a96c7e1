#include "richtext/layout/pages.h"

#include <algorithm>
#include <optional>

namespace richtext {
namespace {

bool overflowsPage(const LineView& line, long long y, int pageHeight) {
  const int height = line.line->printedHeight;
  const bool isEmptyLastLine = line.isLast && line.columns() == 0;
  return y + height > pageHeight && height > 0 && height <= pageHeight && !isEmptyLastLine;
}

}  // namespace

int endOfPage(const Text& text, int firstLine, int height, const std::function<bool(int line)>& breaksBefore) {
  long long y = 0;
  std::optional<int> groupStart;
  for (std::optional<LineView> line = text.line(firstLine); line; line = text.next(*line)) {
    const int number = line->number;
    const bool isPrintedHeading = isHeading(line->line->marks) && line->line->printedHeight > 0;
    const bool startsGroup = isPrintedHeading && line->line->marks.level > 0;
    if (startsGroup || line->line->marks.kind == groupEndLine) groupStart.reset();
    if (overflowsPage(*line, y, height)) return groupStart.value_or(number);

    if (isPrintedHeading) {
      if (breaksBefore(number) && y > 0) return number;
      if (number >= text.totals().lines) break;
      line = text.line(number);
    }
    if (line->line->marks.pageBreak) return number + 1;

    if (startsGroup && y > 0) groupStart = number;
    y += line->line->printedHeight;
  }
  return text.totals().lines;
}

int firstLineOfPage(const Text& text, int page) {
  int low = 0;
  int high = text.totals().lines - 1;
  page = std::min(page, text.before(high).pages);
  while (low < high) {
    const int middle = low + (high - low) / 2;
    if (text.before(middle).pages < page) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

}  // namespace richtext
