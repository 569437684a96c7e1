#include "vantile/rows/sparse.h"

#include "vantile/rows/groups.h"

namespace vn {

namespace {

bool startsGroup(const View& view, long row) {
  const VnInstance& vantile = view.vantile();
  return !vantile.groups.empty() && vantile.processing != crosstabStyle && view.groups().startsAt(row) < view.groups().levels();
}

bool repeats(const View& view, const VnObject& object, long row, const TextOf& textOf) {
  if (const auto* shown = cast<VnColumnObject>(&object)) {
    const int column = shown->column.value;
    return isEqual(view.cells(row)[column], view.cells(row - 1)[column], view.vantile().table->columns[std::size_t(column) - 1].type.type);
  }
  return object.type != VnObjectType::compute || textOf(object, row) == textOf(object, row - 1);
}

}  // namespace

std::vector<const VnObject*> repeatedObjects(const View& view, long row, const TextOf& textOf) {
  std::vector<const VnObject*> repeated;
  const std::string& names = view.vantile().sparseNames;
  if (names.empty() || row <= 0 || row >= view.rowCount() || startsGroup(view, row)) return repeated;
  for (std::size_t begin = 0, end = 0; end < names.size(); begin = end + 1) {
    end = std::min(names.find('\t', begin), names.size());
    const VnObject* object = view.vantile().find(names.substr(begin, end - begin));
    if (!object) continue;
    if (!repeats(view, *object, row, textOf)) break;
    repeated.push_back(object);
  }
  return repeated;
}

}  // namespace vn
