#pragma once
// Gives the headings of a computed crosstab the space that they need. Their texts come with the data, so the design cannot know how long
// they are.

#include <vector>

#include "vantile/record/instance.h"

namespace vn::crosstab {

// What the last header band needs on the screen, in pixels.
struct HeaderSpace {
  struct Heading {
    const VnObject* text;
    int width;
  };

  // The headings with "height.autosize". In this width none of their words is broken, and the text has only a few lines.
  std::vector<Heading> headings{};

  // The height of the band with all lines of the headings, at the widths that they have now.
  int height = 0;
};

// The module that measures texts is above this one. It defines one static object of this type, which registers its function.
struct HeaderMeasure {
  using Function = HeaderSpace (*)(VnInstance& shown);
  explicit HeaderMeasure(Function function);
};

// Widens the columns and raises the last header band until the headings fit. Expressions of headings are evaluated, so functions of the
// host may run. Throws VantileGone.
void makeSpaceForHeadings(VnInstance& shown);

// Returns the height that the definition gives to a band of `shown`, without the space that has been made.
int definedHeightOf(const VnBand& band, const VnInstance& shown);

// Forgets the space that has been made, because the bands have been replaced.
void forgetSpaceForHeadings(VnInstance& shown);

}  // namespace vn::crosstab
