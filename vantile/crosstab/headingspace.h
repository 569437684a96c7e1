#pragma once
// Gives the headings, numbers and texts of a computed crosstab the space that they need. They come with the data, so the design cannot know
// how long they are.

#include <vector>

#include "vantile/crosstab/source.h"
#include "vantile/record/instance.h"

namespace vn::crosstab {

// The numbers that stand below each other in a column of the crosstab lie in this range, and so do their totals.
struct NumberRange {
  double least = 0;
  double greatest = 0;
  bool isEmpty = true;

  // The most decimals that any of the numbers needs.
  int decimals = 0;

  // Adds a number that stands in the column. If `hasSum` is set, the sum of all these numbers can stand there too.
  void add(double number, bool hasSum);
};

struct NumberRanges {
  // One for each table column.
  std::vector<NumberRange> columns{};

  // For the columns that add up others.
  NumberRange totals{};
};

// The width that a heading and the columns below it need on the screen, in pixels.
struct NeededWidth {
  // Only headings with "height.autosize" are measured in the last header band, and all of them in the bands above.
  const VnObject* heading;

  // No word of the heading is broken, its text has only a few lines, and the numbers and texts of the column are whole. A heading in an
  // upper band has one line.
  int width;
};

// How headings write short dates when they are measured: like the user, or in the longest form that is usual in any country.
enum class ShortDates { ofUser, longest };

// The module that measures texts is above this one. It defines one static object of this type, which registers its functions.
struct HeadingMeasure {
  // Those of the last header band come first.
  using WidthsFunction = std::vector<NeededWidth> (*)(VnInstance& shown, const NumberRanges& numbers);

  // Returns those of the headings that write the longest dates in another way than the user's, so that each user can read them.
  using WidthsForLongestDatesFunction = std::vector<NeededWidth> (*)(VnInstance& shown);

  // Returns the height of the last header band with all lines of the headings, at the widths that they have now.
  using HeightFunction = int (*)(VnInstance& shown, ShortDates dates);

  HeadingMeasure(WidthsFunction widths, WidthsForLongestDatesFunction widthsForLongestDates, HeightFunction height);
};

// Widens the columns until their headings and numbers fit, and raises the last header band. Expressions of headings are evaluated, so
// functions of the host may run. Throws VantileGone.
void makeSpaceForHeadings(VnInstance& shown, const Lists& lists);

// Widens the columns of a crosstab that has become static until users in all countries can read the dates of the headings. Throws
// VantileGone.
void makeSpaceForLongestDates(VnInstance& shown);

// Returns the height that the definition gives to a band of `shown`, without the space that has been made.
int definedHeightOf(const VnBand& band, const VnInstance& shown);

// Forgets the space that has been made, because the bands have been replaced.
void forgetSpaceForHeadings(VnInstance& shown);

}  // namespace vn::crosstab
