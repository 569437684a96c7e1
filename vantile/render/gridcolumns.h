#pragma once
// A grid puts its columns side by side, each with its heading and sums, whatever room the definition leaves between them.

#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"

namespace vn {

struct GridColumn {
  const VnObject* object;                     // in the detail band
  int left = 0, width = 0;                    // pixels of the target
  bool isHidden = false;                      // all of it
  std::vector<const VnObject*> members = {};  // the objects of all bands that go with it, itself included
};
// From left to right, hidden ones last. Empty: it is no grid.
std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target);
int gapBetweenColumns(const Scale& scale);                          // their line stands in it
int contentWidth(const VnInstance& vantile, const Target& target);  // of all that it shows

}  // namespace vn
