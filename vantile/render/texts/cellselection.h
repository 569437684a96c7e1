#pragma once
// Rectangular ranges of selected cells, which are painted white on black. They are independent of the selection of whole rows.
// The text form, "vantile.selected", lists the first row, the last row and the columns of each range: "3/5/name/salary;8/8/id".

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"

namespace vn {

struct CellRange {
  // The rows in which the range was begun and ended, counted from 0. Either may be the smaller.
  long firstRow = 0;
  long lastRow = 0;

  std::vector<Tracked<const VnObject>> columns{};

  // Where the mouse began the range, in pixels relative to the detail band of `firstRow`.
  std::optional<Point> anchor{};

  long topRow() const { return firstRow < lastRow ? firstRow : lastRow; }
  long bottomRow() const { return firstRow < lastRow ? lastRow : firstRow; }
};

struct CellSelection {
  // Returns nullopt if the text is malformed, or names a row or an object that does not exist.
  static std::optional<CellSelection> parse(std::string_view text, const VnInstance& vantile, long rowCount);

  // Takes out the objects that were destroyed and the rows from `rowCount` on, merges ranges that have the same rows, and sorts the columns
  // of each range from left to right. `toText` and `data` need a selection that was normalized after the last such change.
  void normalize(long rowCount);

  bool contains(const VnObject& object, long row) const;
  std::string toText() const;

  bool isSingleCell() const;

  enum class Passwords { asValues, asStars };

  // Returns the formatted values as a table, with a line for each row of each range and tabs between the columns. The text of a single cell
  // is returned as it is, so that it can be pasted into another one.
  std::string data(VnInstance& vantile, Passwords passwords) const;

  std::vector<CellRange> ranges{};
};

}  // namespace vn
