#include "vantile/syntax/finish.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "vantile/expr/parser.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/sourcenames.h"

namespace vn {

namespace {

void numberGroups(VnInstance& vantile) {
  int index = 0;
  for (const auto& group : vantile.groups) {
    group->level = index + 1;
    group->header.index = index;
    group->trailer.index = index;
    ++index;
  }
}

// A "vantile(" statement may come after objects, and take away the settings under which they were accepted.
void adaptObjectsToSettings(VnInstance& vantile) {
  if (vantile.processing != richTextStyle) {
    for (auto* fields : {&vantile.richTextColumns, &vantile.richTextComputes})
      while (!fields->empty()) vantile.removeObject(*fields->front());
  }

  forEachObject(vantile, [&](VnObject& object) {
    if (auto* column = cast<VnColumnObject>(&object)) column->rowInDetail = std::min(column->rowInDetail, vantile.rowsPerDetail);
  });
}

bool isComputedColumn(const VnColumn& column) { return bool(column.compute); }

// Returns the names that a crosstab gives to the columns that are not computed, or an empty list if it gives none.
std::vector<std::string> columnNamesFromCrosstab(const VnInstance& vantile) {
  const VnCrosstab* const crosstab = vantile.processing == crosstabStyle ? crosstabOf(vantile) : nullptr;
  if (!crosstab || crosstab->crosstabOnly || !vantile.table) return {};

  const std::vector<std::string> sourceNames = parseSourceNames(crosstab->sourceNames);
  const std::vector<VnColumn>& columns = vantile.table->columns;
  if (sourceNames.size() != columns.size()) return {};

  std::vector<std::string> names;
  for (std::size_t index = 0; index < columns.size(); ++index)
    if (!isComputedColumn(columns[index])) names.push_back(mbcs::lower(sourceNames[index]));
  return names;
}

// What a computed field does not take over from the column object whose place it takes.
constexpr std::string_view propertiesOfColumn[] = {"name",  "visible",         "tag",        "pointer",
                                                   "html.", "crosstab.repeat", "lineremove", "multiline"};

std::unique_ptr<VnCompute> computedFieldLike(const VnColumnObject& column, const AnyAttr& expression) {
  auto field = std::make_unique<VnCompute>();
  copyProperties(propertiesOf(column.type), column, propertiesOf(field->type), *field, propertiesOfColumn);
  field->expression = expression;
  return field;
}

void replaceByComputedField(VnInstance& vantile, VnColumnObject& column) {
  auto field = computedFieldLike(column, columnOf(vantile, column)->compute);

  // A rich text document refers to its fields by name.
  VnBand* const band = column.band;
  if (!band) field->name = column.name;

  const std::size_t position = band ? band->positionOf(column) : 0;
  vantile.removeObject(column);
  placeObject(vantile, std::move(field));
  if (band) band->moveLastObjectTo(position);
}

// Removes the computed columns from the table, and puts computed fields in the place of the objects that display them.
void convertComputedColumns(VnInstance& vantile) {
  if (!vantile.table || std::ranges::none_of(vantile.table->columns, isComputedColumn)) return;

  std::vector<VnColumnObject*> affected;
  forEachObject(vantile, [&](VnObject& object) {
    auto* const column = cast<VnColumnObject>(&object);
    if (column && isComputedColumn(*columnOf(vantile, *column))) affected.push_back(column);
  });
  for (VnColumnObject* column : affected) replaceByComputedField(vantile, *column);

  std::vector<VnColumn>& columns = vantile.table->columns;
  forEachObject(vantile, [&](VnObject& object) {
    if (int* const number = columnNumberField(object))
      *number -= int(std::count_if(columns.begin(), columns.begin() + *number, isComputedColumn));
  });
  std::erase_if(columns, isComputedColumn);
}

void bindUpdateMethods(VnTable& table) {
  for (VnUpdateMethod* method : {&table.insertMethod, &table.deleteMethod, &table.updateMethod}) bindToColumns(method->arguments, table);
}

// A sort order that cannot be parsed keeps its text and has no keys.
void parseSortOrders(VnInstance& vantile, AttributePool& attributes, const NameResolver& names) {
  const auto parseKeys = [&](VnSortList& sort) {
    if (sort.source.empty()) return;
    if (auto parsed = parseSort(attributes, sort.source, names)) sort = std::move(*parsed);
  };

  if (vantile.table) parseKeys(vantile.table->sort);
  for (const auto& group : vantile.groups) parseKeys(group->sort.list);
}

}  // namespace

void finishDefinition(VnInstance& vantile, AttributePool& attributes) {
  numberGroups(vantile);
  adaptObjectsToSettings(vantile);
  std::vector<std::string> crosstabNames = columnNamesFromCrosstab(vantile);
  convertComputedColumns(vantile);
  if (vantile.table) bindUpdateMethods(*vantile.table);

  // Expressions may call a column by its own name or by the name that the crosstab gives it, so they are compiled with both.
  attributes.compilePending(*makeNameResolver(vantile));
  for (std::size_t index = 0; index < crosstabNames.size(); ++index) vantile.table->columns[index].name = std::move(crosstabNames[index]);
  const auto names = makeNameResolver(vantile);
  attributes.compilePending(*names);

  // Sort keys may refer to computed fields, whose types are known only now.
  parseSortOrders(vantile, attributes, *names);
  attributes.compilePending(*names);

  forEachObject(vantile, [&](VnObject& object) { addDefaultFormat(attributes, vantile, object); });
  attributes.useDefaultsForErrors();
  updateGridTable(vantile);
}

}  // namespace vn
