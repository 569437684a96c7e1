#include "hostapi/fittingtext.h"

#include <algorithm>
#include <cstddef>

#include "platform/draw/constants.h"

namespace vm {

using namespace platform;

namespace {

int widthOf(const TextSpace& space, std::string_view text) {
  return space.font.calcRect(text, 0, space.flags & (DT_NOPREFIX | DT_SINGLELINE)).cx;
}

// Returns the part of a text that its field shows, in pixels from the beginning of the text.
HorizontalExtent shownExtent(const TextSpace& space, std::string_view text) {
  const int excess = widthOf(space, text) - space.area.width();
  const int left = space.flags & DT_RIGHT ? excess : space.flags & DT_CENTER ? excess / 2 : 0;
  return {left, left + space.area.width()};
}

}  // namespace

bool surelyFits(std::string_view text, const Font& font, int width) {
  return std::ssize(text) * font.getTextMetrics().maxCharWidth <= width;
}

bool isCutOff(const TextSpace& space) { return !(space.flags & DT_NOCLIP) && space.font.logFont().escapement == 0; }

bool fitsOnOneLine(const TextSpace& space, std::string_view text) {
  if (surelyFits(text, space.font, space.area.width()) || widthOf(space, text) <= space.area.width()) return true;

  const HorizontalExtent shown = shownExtent(space, text);
  const HorizontalExtent ink = space.font.getInkExtent(text);
  return ink.left >= shown.left && ink.right <= shown.right;
}

bool fitsWrapped(const TextSpace& space, std::string_view text) {
  if (!(space.flags & DT_WORDBREAK)) return false;

  // Where words are divided, no line is too wide, apart from the hair by which the lines of a printer may exceed the field.
  const Size size = space.font.calcRect(text, space.area.width(), space.flags);
  const bool isNarrowEnough = space.flags & DT_EDITCONTROL || size.cx <= space.area.width();
  return isNarrowEnough && size.cy - space.font.getTextMetrics().descent <= space.area.height();
}

std::string filling(const Font& font, int width) {
  return std::string(std::size_t(std::max(width / std::max<int>(font.getCharWidth()['#'], 1), 1)), '#');
}

}  // namespace vm
