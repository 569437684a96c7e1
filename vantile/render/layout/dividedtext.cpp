#include "vantile/render/layout/dividedtext.h"

namespace vn {

bool isDividedBetweenPages(int height, int lineHeight, PagePosition position) {
  return position.pageHeight >= lineHeight && height > position.pageHeight;
}

int heightWithGaps(int top, int height, int lineHeight, PagePosition position) {
  int gaps = 0;
  int space = position.spaceBelow(top);
  for (int rest = height; rest > space; space = position.pageHeight) {
    const int gap = space % lineHeight;
    rest -= space - gap;
    gaps += gap;
  }
  return height + gaps;
}

std::vector<TextPart> dividedText(int top, int bottom, int lineHeight, PagePosition position) {
  std::vector<TextPart> parts;
  int heightAbove = 0;
  while (top < bottom) {
    const int space = position.spaceBelow(top);
    const int end = top + space < bottom ? top + space - space % lineHeight : bottom;
    parts.push_back({.top = top, .bottom = end, .textTop = top - heightAbove});
    heightAbove += end - top;
    top += space;
  }
  return parts;
}

}  // namespace vn
