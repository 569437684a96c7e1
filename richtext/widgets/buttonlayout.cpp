#include "richtext/widgets/buttonlayout.h"

#include <algorithm>
#include <vector>

namespace richtext {
namespace {

using platform::Rect;
using platform::Size;

int divideRoundingUp(int dividend, int divisor) { return (dividend + divisor - 1) / divisor; }

// Adds rows until there is about as much free space beside the buttons as above and below them.
int rowsForFixedButtons(int count, Size button, Size client) {
  const auto surplusWidth = [&](int rows) { return (client.cx - count / rows * button.cx) - (client.cy - rows * button.cy); };

  int rows = 1;
  while (rows < count && surplusWidth(rows) < 0) {
    const bool nextIsWorse = surplusWidth(rows + 1) > -surplusWidth(rows);
    if (!nextIsWorse) rows++;

    // A second column for a single button looks worse than one full column.
    if (rows == count - 1) return count;
    if (nextIsWorse) break;
  }
  return rows;
}

// Adds rows until the shape of a cell is nearest to the ideal.
int rowsForFillingButtons(int count, Size client) {
  constexpr int idealWidthPercent = 125;
  const auto widthPercent = [&](int rows) { return rows * (client.cx / count) * 100LL / std::max(1, client.cy / rows); };

  int rows = 1;
  while (rows < count && widthPercent(rows) < idealWidthPercent) {
    const bool nextIsWorse = widthPercent(rows + 1) - idealWidthPercent > idealWidthPercent - widthPercent(rows);
    if (nextIsWorse) break;
    rows++;
  }
  return rows;
}

}  // namespace

std::vector<Rect> layOutFixedButtons(int count, Size buttonSize, Size clientSize) {
  if (count == 0) return {};
  const int columns = divideRoundingUp(count, rowsForFixedButtons(count, buttonSize, clientSize));
  const int rows = divideRoundingUp(count, columns);
  const int gapX = (clientSize.cx - columns * buttonSize.cx) / (columns + 1);
  const int gapY = (clientSize.cy - rows * buttonSize.cy) / (rows + 1);

  std::vector<Rect> rects;
  for (int i = 0; i < count; i++) {
    const int x = gapX + i % columns * (buttonSize.cx + gapX);
    const int y = gapY + i / columns * (buttonSize.cy + gapY);
    rects.push_back(Rect{x, y, x + buttonSize.cx, y + buttonSize.cy}.inflateRect(1, 1));
  }
  return rects;
}

std::vector<Rect> layOutFillingButtons(int count, Size clientSize) {
  if (count == 0) return {};
  constexpr int margin = 2;
  const int columns = divideRoundingUp(count, rowsForFillingButtons(count, clientSize));
  const int cellWidth = (clientSize.cx - margin) / columns;
  const int cellHeight = (clientSize.cy - margin) / divideRoundingUp(count, columns);

  std::vector<Rect> rects;
  for (int i = 0; i < count; i++) {
    const int x = i % columns * cellWidth;
    const int y = i / columns * cellHeight;
    rects.push_back({x + margin, y + margin, x + cellWidth - 1, y + cellHeight - 1});
  }
  return rects;
}

}  // namespace richtext
