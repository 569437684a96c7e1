#include "vantile/render/layout/nestedtarget.h"

#include <algorithm>

#include "vantile/children/child.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/attributes.h"

namespace vn {

namespace {

// Returns the width at which the fields of the child end, or 0 if its rows can be wider than the object; see reportWidth().
int widthForFields(const VnReport& report, const VnInstance& child, const Target& parent) {
  if (child.processing == crosstabStyle || hasExpression(report.width)) return 0;

  // The edges around the report hold for it, too.
  const int left = parent.scale.toPixelsX(report.x.integer());
  int width = parent.scale.toPixelsX(report.width.integer());
  if (parent.reportWidth > 0) width = std::min(width, parent.reportWidth - left);
  if (parent.columnWidth > 0 && !report.hideSnaked) width = std::min(width, parent.columnWidth - left);
  return std::max(width, 1);
}

}  // namespace

bool fillsObject(const VnInstance& child) { return child.processing == graphStyle || child.processing == oleStyle; }

bool isCompositeRoot(const VnInstance& vantile) { return vantile.processing == compositeStyle && !childLinkOf(vantile); }

NewspaperColumns newspaperColumnsOf(const VnReport& report, const VnInstance& child, const Target& parent, const Target& target) {
  if (child.print.columns <= 1 || !target.hasSheets() || hasNestedReports(child)) return {};

  const int available = std::max(parent.scale.toPixelsX(report.width.integer()), 1);
  const int requested = target.scale.toPixelsX(child.print.columnsWidth);
  const int width = requested > 0 ? requested : std::max(available / child.print.columns, 1);
  return {std::min(child.print.columns, (available + width - 1) / width), width};
}

// The page has no width, because the columns of a nested grid stay where they are. The strips are divided between them.
Target nestedTarget(const VnReport& report, const VnInstance& child, const Target& parent) {
  Target target = parent;
  target.isNested = true;
  target.scale.units = child.units;
  target.start = {parent.start.x + parent.scale.toPixelsX(report.x.integer()), 0};
  target.page = {0, Target::endlessPage};
  target.reportWidth = widthForFields(report, child, parent);

  const int width = parent.scale.toPixelsX(report.width.integer());
  const NewspaperColumns columns = newspaperColumnsOf(report, child, parent, target);
  target.columnWidth = columns.count > 1 ? std::min(columns.width, width - (columns.count - 1) * columns.width) : 0;
  return target;
}

bool growsWithRows(const VnReport& report) {
  const VnInstance* const child = childOf(report);
  return report.heightAutosize && !(child && fillsObject(*child));
}

bool breaksAcrossPages(const VnReport& report) {
  return growsWithRows(report) && report.band->kind == VnBand::detail && report.band->heightAutosize;
}

bool startsNewPage(const VnInstance& parent, const VnReport& report, const Target& target) {
  if (!report.newPage || !target.hasSheets() || !isCompositeRoot(parent) || !report.band->heightAutosize) return false;

  return std::ranges::any_of(report.band->objects, [&](const auto& other) {
    return other->type == VnObjectType::report && other->y.integer() < report.y.integer();
  });
}

}  // namespace vn
