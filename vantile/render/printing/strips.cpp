#include "vantile/render/printing/strips.h"

#include <algorithm>
#include <optional>

#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layout/contentwidth.h"
#include "vantile/render/layout/nestedtarget.h"

namespace vn {

using namespace platform;

namespace {

// Where the definition places an object, in pixels from the left edge of the page.
struct Place {
  int left;
  int right;
  bool isField;
};

class PageDivision {
 public:
  PageDivision(VnInstance& vantile, const Target& target) : width_(target.stripWidth) { addObjects(vantile, target); }

  std::vector<int> stripLefts() const {
    std::vector<int> lefts{0};
    while (const std::optional<int> next = findNextLeft(lefts.back())) lefts.push_back(*next);
    return lefts;
  }

 private:
  void addObjects(VnInstance& vantile, const Target& target) {
    for (const VnBand* const band : vantile.bands()) {
      for (const auto& object : band->objects) {
        const bool isHidden = !hasExpression(object->visible) && object->visible.integer(1) == 0;
        if (isHidden || object->sizeToDisplay || object->type == VnObjectType::crosstab) continue;

        const Rect rect = designRectOf(*object, target.scale).offsetRect(target.start.x, 0);
        if (const auto* const report = cast<VnReport>(object.get())) {
          addReport(*report, rect, target);
        } else {
          places_.push_back({rect.left, rect.right, showsText(*object)});
        }
      }
    }
  }

  // The fields of a nested report that is wider than the paper, and the columns of a nested grid, count like the fields of the page.
  void addReport(const VnReport& report, const Rect& rect, const Target& target) {
    VnInstance* const child = childOf(report);
    const int right = rect.left + drawnReportWidth(report, target, rect.width());
    if (!child || right <= width_ + Target::roundingError) return;

    const Target childTarget = nestedTarget(report, *child, target);
    if (!isGrid(*child) && child->print.columns <= 1) return addObjects(*child, childTarget);

    // A column takes along the line in front of it.
    places_.push_back({rect.left, right, /*isField=*/false});
    for (const GridColumn& column : gridColumnsOf(*child, childTarget)) {
      const int left = rect.left + column.left - gapBetweenColumns(target.scale);
      if (column.takesUpSpace() && left < right) places_.push_back({left, std::min(rect.left + column.right(), right), /*isField=*/true});
    }
  }

  std::optional<int> findNextLeft(int left) const {
    const int end = left + width_;
    std::optional<int> next;
    for (const Place& place : places_) {
      if (place.right <= end + Target::roundingError) continue;

      const bool moves = place.left >= end || (place.isField && place.left > left + width_ / 4);
      const int begin = moves ? place.left : end;
      if (moves || !place.isField) next = std::min(next.value_or(begin), begin);
    }
    return next;
  }

  const int width_;
  std::vector<Place> places_;
};

std::vector<int> evenStrips(VnInstance& vantile, const Target& target) {
  const int width = contentWidth(vantile, target);
  std::vector<int> lefts{0};
  while (lefts.back() + target.stripWidth < width) lefts.push_back(lefts.back() + target.stripWidth);
  return lefts;
}

}  // namespace

std::vector<int> stripLeftsOf(VnInstance& vantile, const Target& target) {
  if (isGrid(vantile) || vantile.processing == labelStyle) return evenStrips(vantile, target);
  return PageDivision(vantile, target).stripLefts();
}

}  // namespace vn
