#pragma once
// A Target describes the surface that a Vantile is laid out for and painted on: a window, a print preview, paper or a picture.
// Layout and painting take it as an argument, so the same code serves every device.

#include <cstddef>
#include <vector>

#include "platform/draw/device.h"
#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/units.h"
#include "vantile/record/value.h"

namespace vn {

struct Target {
  enum Mode { screen, preview, paper, picture };
  static constexpr std::size_t modeCount = picture + 1;

  Mode mode = screen;
  Device device{};
  Scale scale{};

  // The size in pixels of the area between the header and footer bands. A picture has a single page of unlimited height.
  Size page{};

  // The width in pixels of each margin, measured from the edge of the area that the device can draw on.
  Rect margins{};

  // A web page has no nested reports, so those that grow with their rows take no space.
  bool hasReports = true;

  // Whether people type into the fields of a web page. An empty one that grows with its text then has the height of a line.
  bool hasInputs = false;

  // A page that is wider than the paper is divided into strips of the same width, each for a sheet of its own (printing/strips.h). These
  // are their left edges, in pixels from the left edge of the page.
  std::vector<int> stripLefts{};
  int stripWidth = 0;

  // The width of the newspaper columns in which fields end, or 0 if there is a single column.
  int columnWidth = 0;

  // The remaining members describe the place of a nested report (layout/nestedtarget.h).
  bool isNested = false;

  // With this as `page.cy` nothing breaks, not even for a group with "newpage".
  static constexpr int endlessPage = 1 << 29;

  // The distance of the report from the left edge of the first sheet, and the height that is already used on its first pages. Several
  // pages are that much shorter if they stand side by side as newspaper columns.
  Point start{};
  int shortPageCount = 1;

  // A report of fixed height shows its first page only. A total that does not fit there is left out, and its row stays.
  bool showsOnlyFirstPage = false;

  // The width of the report, or 0 if nothing ends at its edge.
  int reportWidth = 0;

  // Whether the rows are divided into sheets of paper, either real or previewed.
  bool hasSheets() const { return mode == paper || mode == preview; }

  // Two objects that meet in the definition can overlap by this many pixels after rounding.
  static constexpr int roundingError = 1;

  // The strip that shows a position of the page.
  int stripAt(int x) const;

  // The position in the rows where the strip that shows `left` begins.
  int startOfStrip(int left) const;

  // The position in the rows where the text of a field at `left` ends at the latest, because its strip or the nested report ends there.
  int endOfText(int left) const;
};

// Returns the target for printing on `printer` with the margins and the zoom of the definition.
Target paperTarget(const VnInstance& vantile, const Device& printer);

// Makes paperTarget ignore the margins of the definition, or respect them again.
void setPrintsWithoutMargins(VnInstance& vantile, bool withoutMargins);

// The height in pixels that the definition gives to a band. It is never negative.
int bandHeight(const VnBand& band, const Scale& scale);

// Every header band is followed by a gap of this many pixels, in which a grid draws its line.
inline constexpr int gapBelowHeader = 1;

// The height in pixels of all header bands, including the gap below each.
int headersHeight(const VnInstance& vantile, const Scale& scale);

// The height in pixels of the summary band, which takes up space only if it contains objects.
int summaryHeight(const VnInstance& vantile, const Scale& scale);

// The total height in pixels of the headers or trailers (as `band` selects) of the group at `level` and of all groups inside it.
int groupBandsHeight(const VnInstance& vantile, VnBand VnGroup::*band, std::size_t level, const Scale& scale);

}  // namespace vn
