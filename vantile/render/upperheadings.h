#pragma once
// The headings that stand over several columns of a grid, such as the years of a crosstab whose columns are months. They are the texts of
// all header bands but the last. On paper such a heading stands on each sheet over those of its columns that are there. If these are too
// narrow for its text, it is broken into lines, and its band is higher on all sheets.

#include <cstddef>
#include <vector>

#include "vantile/record/gridtable.h"
#include "vantile/record/instance.h"
#include "vantile/render/appearance.h"
#include "vantile/render/target.h"

namespace vn {

// Columns are numbered as in the GridTable.
struct UpperHeading {
  std::size_t begin = 0;
  std::size_t end = 0;

  // Where the next heading begins. A text that is too wide for the columns of its heading can reach that far.
  std::size_t next = 0;

  int textWidth = 0;
  int longestWord = 0;

  // The width that the text needs if it may have a few lines.
  int widthInLines = 0;
};

// Returns the headings whose texts are constants, measured for a target. The result is valid until the definition changes.
const std::vector<UpperHeading>& upperHeadingsOf(const VnInstance& vantile, const Target& target);

// Returns whether two neighbouring columns stand under one heading of a header band, which is not the last. In the first band this is a
// text over both. In the others of a crosstab, each row column and each header of the band's level has its own heading. A computed field
// has its own unless a text stands over it and its neighbour.
bool haveOneUpperHeading(VnInstance& vantile, const VnObject& left, const VnObject& right, const VnBand& header);

// Returns the rectangles of an upper heading on the sheets of paper that show its columns, from left to right. They are as high as its text
// needs. `appearance` has the rectangle that the heading would have on an endless sheet.
std::vector<Rect> upperHeadingOnSheets(const VnInstance& vantile, const VnText& heading, const Appearance& appearance, const Target& target,
                                       Evaluation& evaluation);

// Returns the heights of the header bands in pixels.
std::vector<int> headerHeightsOf(const VnInstance& vantile, const Target& target);

// Returns the height of all header bands in pixels, including the gap below each.
int headersHeight(const VnInstance& vantile, const Target& target);

}  // namespace vn
