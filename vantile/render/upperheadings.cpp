#include "vantile/render/upperheadings.h"

#include <algorithm>
#include <optional>
#include <span>

#include "platform/draw/constants.h"
#include "vantile/crosstab/headers.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/appearance.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

struct CachedHeadings {
  long definitionVersion = 0;
  Scale scale{};
  std::optional<std::vector<UpperHeading>> headings{};
};

std::vector<UpperHeading> measureHeadings(VnInstance& vantile, Target target) {
  // On an endless page the places of the columns do not depend on the headings.
  target.page.cx = 0;
  const GridTable& table = *gridTableOf(vantile);
  const std::span<const GridTable::Entry> columns = table.entries().first(table.visibleCount());
  const auto firstColumnFrom = [&](long x) {
    const auto isThere = [x](const GridTable::Entry& column) { return middleOfColumn(*column.column) >= x; };
    return std::size_t(std::ranges::find_if(columns, isThere) - columns.begin());
  };

  // A text can be wider than the columns of its header in a crosstab, and reach into the space above their subtotal. The subtotals of inner
  // headers stand between its columns.
  const auto* const crosstab = primaryVantile(vantile).state.find<crosstab::TableShape>();
  const auto areUnderOneHeader = [&](std::size_t first, std::size_t other, std::size_t level) {
    const auto* const left = cast<VnColumnObject>(columns[first].column);
    const auto* const right = cast<VnColumnObject>(columns[other].column);
    return !crosstab || (left && right && crosstab->standUnderOneHeader(left->column.value, right->column.value, level));
  };

  // The font of a heading can call a function of the host, which must not change the columns meanwhile.
  const DefinitionInUse guard(vantile);
  std::vector<UpperHeading> headings;
  Evaluation evaluation(vantile, viewOf(vantile));
  for (std::size_t position = 0; position + 1 < vantile.headers.size(); position++) {
    const VnBand& band = *vantile.headers[position];
    BandAppearances appearances(vantile, band, target);
    std::vector<std::size_t> begins{columns.size()};
    for (const auto& object : band.objects) begins.push_back(firstColumnFrom(object->x.integer()));
    std::ranges::sort(begins);
    for (const auto& object : band.objects) {
      const auto* const text = cast<VnText>(object.get());
      if (!text || !text->text || hasExpression(text->text)) continue;

      const long left = text->x.integer();
      const std::size_t begin = firstColumnFrom(left);
      const std::size_t widthEnd = firstColumnFrom(left + text->width.integer());
      std::size_t end = position > 0 ? std::min(begin + 1, widthEnd) : widthEnd;
      for (std::size_t column = end; column < widthEnd; column++) {
        if (areUnderOneHeader(begin, column, position - 1)) end = column + 1;
      }
      const std::size_t next = *std::ranges::lower_bound(begins, end);
      headings.push_back({begin, end, next, appearances.of(*text, evaluation).font.calcRect(text->text->constant(), 0, DT_SINGLELINE).cx});
    }
  }
  return headings;
}

}  // namespace

const std::vector<UpperHeading>& upperHeadingsOf(const VnInstance& vantile, const Target& target) {
  // The cache is no part of the definition, and no caller can observe its creation.
  VnInstance& owner = const_cast<VnInstance&>(vantile);
  CachedHeadings& cached = owner.state.get<CachedHeadings>();
  const long version = definitionVersion(vantile);
  if (!cached.headings || cached.definitionVersion != version || cached.scale != target.scale)
    cached = {version, target.scale, measureHeadings(owner, target)};
  return *cached.headings;
}

}  // namespace vn
