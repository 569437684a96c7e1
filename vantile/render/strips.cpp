#include "vantile/render/strips.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "vantile/children/child.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/celltext.h"
#include "vantile/render/contentwidth.h"
#include "vantile/render/nestedlayout.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

// Two objects that meet in the definition can overlap by a pixel after rounding.
constexpr int roundingError = 1;

// Where an object is on any row, in pixels from the left edge of the page.
struct Extent {
  const VnObject* object;
  int left;
  int right;
  int height;

  // The object belongs to a nested report, whose texts are not measured.
  bool isNested = false;

  // Whether `right` is the end of the longest text and not that of the object.
  bool isMeasured = false;

  int width() const { return right - left; }
};

// Whether the object can be at another place on each row.
bool movesSideways(const VnObject& object) {
  if (const auto* const line = cast<VnLine>(&object)) return hasExpression(line->x1) || hasExpression(line->x2);
  return object.slideLeft || hasExpression(object.x) || hasExpression(object.width);
}

bool showsText(const VnObject& object) {
  using enum VnObjectType;
  return object.type == column || object.type == compute || object.type == text;
}

bool isShape(const VnObject& object) {
  using enum VnObjectType;
  return object.type == line || object.type == rectangle || object.type == ellipse || object.type == roundRectangle ||
         object.type == groupBox;
}

// A line that runs across the page is continued on further strips, but is not worth one of its own.
bool isRule(const Extent& extent) {
  constexpr int leastProportion = 20;
  return isShape(*extent.object) && extent.width() > leastProportion * extent.height;
}

bool hasRowOfItsOwn(const VnBand& band) {
  return band.kind == VnBand::detail || band.kind == VnBand::groupHeader || band.kind == VnBand::groupTrailer;
}

std::optional<NestedRows> findFirstNestedRows(const View& parent, long row, const VnReport& report) {
  for (; row < parent.rowCount(); row++) {
    if (const std::optional<NestedRows> rows = findNestedRows(parent, row, report)) return rows;
  }
  return std::nullopt;
}

class StripDivision {
 public:
  StripDivision(VnInstance& vantile, const Target& target)
      : vantile_(vantile), target_(target), view_(viewOf(vantile)), sheetWidth_(std::max(target.page.cx, 1)) {
    addObjects(vantile, target, view_);
    joinHeadings();
  }

  // The columns of a grid have been placed on whole sheets already.
  bool hasWideGrid() const { return hasWideGrid_; }

  std::vector<Strip> strips() {
    std::vector<Strip> strips{{.right = sheetWidth_}};
    while (const std::optional<int> next = findNextLeft(strips.back().left)) {
      Strip& last = strips.back();
      last.nextLeft = *next;
      if (hasWideList_) last.right = std::min(last.right, *next);
      strips.push_back({.left = *next, .right = *next + sheetWidth_, .previousRight = last.left + sheetWidth_ + roundingError});
    }
    return strips;
  }

 private:
  void addObjects(VnInstance& vantile, const Target& target, const View& view) {
    for (const VnBand* const band : vantile.bands()) addBand(vantile, *band, target, view);
  }

  void addBand(VnInstance& vantile, const VnBand& band, const Target& target, const View& view) {
    std::vector<const VnObject*> pending;
    for (const auto& object : band.objects) {
      if (!object->sizeToDisplay && object->type != VnObjectType::crosstab) pending.push_back(object.get());
    }
    const bool slides = std::ranges::any_of(pending, &VnObject::slideLeft);
    const long rowsPerLine = band.kind == VnBand::detail ? std::max(vantile.rowsPerDetail, 1) : 1;
    BandObjects objects(vantile, band, target);
    Evaluation evaluation(vantile, view);

    // Most objects are settled by the first row.
    for (long row = 0; !pending.empty() && (row == 0 || row < view.rowCount()); row += rowsPerLine) {
      evaluation.moveTo(row);
      if (slides) objects.placer.placeObjects(evaluation, std::min(row + rowsPerLine, view.rowCount()));
      std::erase_if(pending, [&](const VnObject* object) {
        if (!objects.placer.isVisible(*object, evaluation)) return !hasExpression(object->visible);

        const Appearance& frame = objects.appearances.frameOf(*object, evaluation);
        const Rect rect = (slides ? objects.placer.rectOf(*object, frame) : frame.rect).offsetRect(target.start.x, 0);
        if (const auto* const report = cast<VnReport>(object)) {
          addReport(*report, rect, target, view, row);
        } else {
          add({object, rect.left, rect.right, rect.height(), target.isNested});
        }
        return !movesSideways(*object);
      });
    }
  }

  void add(const Extent& extent) {
    const auto found = std::ranges::find(extents_, extent.object, &Extent::object);
    if (found == extents_.end()) {
      extents_.push_back(extent);
    } else {
      found->left = std::min(found->left, extent.left);
      found->right = std::max(found->right, extent.right);
    }
  }

  // A nested list that is wider than the paper is divided between its columns.
  void addReport(const VnReport& report, const Rect& rect, const Target& target, const View& view, long row) {
    const int right = rect.left + drawnReportWidth(report, target, rect.width());
    if (right == rect.left) return;

    const std::optional<NestedRows> rows = right > sheetWidth_ + roundingError ? findFirstNestedRows(view, row, report) : std::nullopt;
    if (!rows || isGrid(rows->vantile) || rows->vantile.print.columns > 1) {
      hasWideGrid_ |= rows && isGrid(rows->vantile);
      return add({&report, rect.left, right, rect.height()});
    }

    hasWideList_ = true;
    Target nested = target;
    nested.isNested = true;
    nested.scale.units = rows->vantile.units;
    nested.start.x = rect.left;
    addObjects(rows->vantile, nested, *rows->view);
  }

  // A heading or total goes with the column of the detail band that is above or below most of it.
  void joinHeadings() {
    struct Pair {
      Extent& heading;
      Extent& column;
    };
    std::vector<Pair> pairs;
    for (Extent& heading : extents_) {
      if (heading.object->band->kind == VnBand::detail || !showsText(*heading.object)) continue;
      const auto isBeside = [&](const Extent& column) {
        const int overlap = std::min(heading.right, column.right) - std::max(heading.left, column.left);
        const int joinedWidth = std::max(heading.right, column.right) - std::min(heading.left, column.left);
        return column.object->band->kind == VnBand::detail && showsText(*column.object) && 2 * overlap > heading.width() &&
               joinedWidth <= sheetWidth_;
      };
      const auto column = std::ranges::find_if(extents_, isBeside);
      if (column != extents_.end()) pairs.push_back({heading, *column});
    }
    for (const auto& [heading, column] : pairs) {
      column.left = std::min(column.left, heading.left);
      column.right = std::max(column.right, heading.right);
    }
    for (const auto& [heading, column] : pairs) {
      heading.left = column.left;
      heading.right = column.right;
    }
  }

  // Returns where the strip after the one at `left` begins, or nullopt if that is the last. An object moves to the next strip unless it
  // is too wide for any, or would leave most of this one empty.
  std::optional<int> findNextLeft(int left) {
    const int end = left + sheetWidth_;
    std::optional<int> next;
    for (Extent& extent : extents_) {
      const bool beginsBeyond = extent.left >= end;
      if (extent.right <= end + roundingError || (isRule(extent) && !beginsBeyond)) continue;

      const bool fitsNext = !isShape(*extent.object) && extent.width() <= sheetWidth_ && extent.left > left + sheetWidth_ / 4;
      const bool moves = beginsBeyond || fitsNext;
      measureTexts(extent, moves);
      if (moves && extent.width() > 0) next = std::min(next.value_or(extent.left), extent.left);
      if (!moves && extent.right > end + roundingError) next = std::min(next.value_or(end), end);
    }
    return next;
  }

  // Moves the right edge to the end of the longest text that the object shows on any row. If the object stays whole, it only matters
  // whether there is a text.
  void measureTexts(Extent& extent, bool staysWhole) const {
    const VnObject& object = *extent.object;
    if (extent.isMeasured || extent.isNested || !showsText(object)) return;

    BandObjects objects(vantile_, *object.band, target_);
    const long rowCount = hasRowOfItsOwn(*object.band) ? view_.rowCount() : 1;
    int right = extent.left;
    Evaluation evaluation(vantile_, view_);
    for (long row = 0; row < rowCount; row++) {
      evaluation.moveTo(row);
      if (displayText(object, evaluation).text.find_first_not_of(' ') == std::string_view::npos) continue;
      if (staysWhole) return;

      const Appearance& appearance = objects.appearances.of(object, evaluation);
      right = std::max(right, appearance.rect.left + widthOfContent(object, appearance, evaluation));
    }
    extent.right = right;
    extent.isMeasured = true;
  }

  VnInstance& vantile_;
  const Target& target_;
  const View& view_;
  const int sheetWidth_;
  std::vector<Extent> extents_;
  bool hasWideGrid_ = false;
  bool hasWideList_ = false;
};

// Strips that are all as wide as the paper.
std::vector<Strip> evenStrips(VnInstance& vantile, const Target& target) {
  const int sheetWidth = std::max(target.page.cx, 1);
  std::vector<Strip> strips{{.right = sheetWidth}};
  const int width = contentWidth(vantile, target);
  while (strips.back().right < width) strips.push_back({.left = strips.back().right, .right = strips.back().right + sheetWidth});
  return strips;
}

}  // namespace

std::vector<Strip> stripsOf(VnInstance& vantile, const Target& target) {
  if (isGrid(vantile) || vantile.processing == labelStyle) return evenStrips(vantile, target);

  // An expression can call a function of the host, which must not change the objects meanwhile.
  const DefinitionInUse guard(vantile);
  StripDivision division(vantile, target);
  return division.hasWideGrid() ? evenStrips(vantile, target) : division.strips();
}

}  // namespace vn
