#include "vantile/syntax/finish.h"

#include "mbcs/mbcs.h"
#include "vantile/expr/parser.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/sourcenames.h"

namespace vn {

namespace {

void numberGroups(VnInstance& vantile) {
  for (std::size_t i = 0; i < vantile.groups.size(); ++i) {
    VnGroup& group = *vantile.groups[i];
    group.level = int(i + 1);
    group.header.index = group.trailer.index = int(i);
  }
}

std::unique_ptr<VnCompute> computeFor(const VnColumnObject& shown, const AnyAttr& expression) {
  auto compute = std::make_unique<VnCompute>();
  VnObject& object = *compute;
  object.moveable = shown.moveable;
  object.resizeable = shown.resizeable;
  object.rightToLeft = shown.rightToLeft;
  object.slideLeft = shown.slideLeft;
  object.slideUp = shown.slideUp;
  object.heightAutosize = shown.heightAutosize;
  object.widthAutosize = shown.widthAutosize;
  object.hideSnaked = shown.hideSnaked;
  object.x = shown.x;
  object.y = shown.y;
  object.width = shown.width;
  object.height = shown.height;
  object.border = shown.border;
  compute->font = shown.font;
  compute->background = shown.background;
  compute->color = shown.color;
  compute->format = shown.format;
  compute->alignment = shown.alignment;
  compute->expression = expression;
  return compute;
}

// The names that the columns get of a crosstab which counts as many.
std::vector<std::string> sourceNamesFor(const VnInstance& vantile) {
  const VnCrosstab* crosstab = vantile.processing == crosstabStyle ? crosstabOf(vantile) : nullptr;
  if (!crosstab || crosstab->crosstabOnly || !vantile.table) return {};
  const std::vector<std::string> names = crosstabSourceNames(vantile);
  const auto& columns = vantile.table->columns;
  std::vector<std::string> kept;
  for (std::size_t i = 0; names.size() == columns.size() && i < names.size(); ++i)
    if (!columns[i].compute) kept.push_back(mbcs::lower(names[i]));
  return kept;
}

// Table columns that are expressions become computed fields in the place of the objects that show them.
void convertComputedColumns(VnInstance& vantile) {
  if (!vantile.table) return;
  auto& columns = vantile.table->columns;
  if (std::none_of(columns.begin(), columns.end(), [](const VnColumn& column) { return bool(column.compute); })) return;

  for (VnBand* band : vantile.bands())
    for (std::size_t i = 0; i < band->objects.size(); ++i) {
      const auto* shown = cast<VnColumnObject>(band->objects[i].get());
      if (!shown || !columns[shown->column.value - 1].compute) continue;
      auto compute = computeFor(*shown, columns[shown->column.value - 1].compute);
      compute->band = band;
      vantile.removeObject(*band->objects[i]);
      placeObject(vantile, std::move(compute));
      std::rotate(band->objects.begin() + i, band->objects.end() - 1, band->objects.end());
    }

  std::erase_if(vantile.richTextColumns, [&](const auto& entry) {
    const auto* shown = cast<VnColumnObject>(entry.get());
    const AnyAttr expression = columns[shown->column.value - 1].compute;
    if (!expression) return false;
    auto compute = computeFor(*shown, expression);
    compute->name = shown->name;  // by which the document knows its field
    vantile.renameObject(*entry, {});
    placeObject(vantile, std::move(compute));
    return true;
  });

  std::vector<int> numbers(columns.size() + 1);
  for (std::size_t i = 0, kept = 0; i < columns.size(); ++i) numbers[i + 1] = columns[i].compute ? 0 : int(++kept);
  std::erase_if(columns, [](const VnColumn& column) { return bool(column.compute); });
  forEachObject(vantile, [&](VnObject& object) {
    if (int* number = columnNumberField(object)) *number = numbers[*number];
  });
}

void sortBy(AttributePool& values, VnSortList& sort, const NameResolver& names) {
  if (sort.source.empty()) return;
  if (auto parsed = parseSort(values, sort.source, names)) sort = std::move(*parsed);
}

}  // namespace

void finishDefinition(VnInstance& vantile, AttributePool& values) {
  numberGroups(vantile);
  std::vector<std::string> sourceNames = sourceNamesFor(vantile);
  convertComputedColumns(vantile);
  if (VnTable* table = vantile.table.get())
    for (VnUpdateMethod* method : {&table->insertMethod, &table->deleteMethod, &table->updateMethod})
      bindToColumns(method->arguments, *table);
  values.compilePending(*makeNameResolver(vantile));
  for (std::size_t i = 0; i < sourceNames.size(); ++i) vantile.table->columns[i].name = std::move(sourceNames[i]);
  const auto names = makeNameResolver(vantile);
  values.compilePending(*names);
  if (vantile.table) sortBy(values, vantile.table->sort, *names);
  for (const auto& group : vantile.groups) sortBy(values, group->sort.list, *names);
  values.compilePending(*names);
  forEachObject(vantile, [&](VnObject& object) { addDefaultFormats(values, vantile, object); });
  values.useDefaultsForErrors();
}

}  // namespace vn
