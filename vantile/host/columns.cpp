// The exported functions that look up columns, change their code tables, and find what lies at a point of the window.
#include "vantile/record/columns.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <string>

#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "vantile/host/withvantile.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/windowowner.h"

using namespace vn;

namespace {

// The name is stored behind the record in the same block, so that one call of vnStgFree frees both.
VnObjectRef* allocateObjectRef(VnWindow window, const ObjectRef& source) {
  const std::size_t nameSize = source.object.size() + 1;
  void* const block = std::malloc(sizeof(VnObjectRef) + nameSize);
  if (!block) return nullptr;

  char* const name = static_cast<char*>(block) + sizeof(VnObjectRef);
  std::memcpy(name, source.object.c_str(), nameSize);
  return new (block) VnObjectRef{window, name, source.column};
}

}  // namespace

int vnGetColumnNumber(VnWindow window, const char* name) {
  return withVantile(window, [&](VnInstance& vantile) {
    const std::string lowerName = mbcs::lower(name ? name : "");
    if (lowerName.empty() || !vantile.table) return 0;

    const auto& columns = vantile.table->columns;
    if (const auto found = std::ranges::find(columns, lowerName, &VnColumn::name); found != columns.end())
      return int(found - columns.begin()) + 1;

    const VnObject* const object = vantile.findObject(lowerName);
    if (const auto* column = cast<VnColumnObject>(object)) return column->column.value;
    if (const auto* field = cast<VnCompute>(object)) return field->computeId;
    return 0;
  });
}

int vnSetColumnValue(VnWindow window, int column, int index, const char* text, int isValue) {
  // The table grows up to the index, so a wild one must not exhaust the memory.
  constexpr int maxEntries = std::numeric_limits<std::int16_t>::max();
  return withVantile(window, [&](VnInstance& vantile) {
    VnColumn* const definition = columnAt(vantile, column);
    if (!definition) return VNE_BADCOLUMN;
    CodeTable* const table = codeTableOf(vantile, column);
    if (!table || index < 0 || index >= maxEntries) return VNE_FAILED;

    table->setEntry(index, text ? text : "", isValue);
    table->storeIn(*definition);
    markDefinitionChanged(vantile);
    refresh(vantile, Effects::editWindows | (layoutDependsOnItems(vantile) ? Effects::layout : Effects::none));
    return VN_OK;
  });
}

int vnGetRowColUnderPoint(VnWindow window, int x, int y, int* row, int* column) {
  return withVantile(window, [&](VnInstance& vantile) {
    const HitResult hit = hitTest(vantile, {x, y});
    const auto* const object = cast<VnColumnObject>(hit.object);
    if (row) *row = object ? int(hit.row + 1) : 0;
    if (column) *column = object ? object->column.value : 0;
  });
}

int vnClientToObject(VnWindow window, const char* name, int x, int y) {
  return withVantile(window, [&](VnInstance& vantile) {
    const VnObject* const object = vantile.findObject(name ? name : "");
    const HitResult hit = hitTest(vantile, {x, y});
    return object && (hit.object == object || hit.topmostObject == object) ? VN_OK : VNE_FAILED;
  });
}

VnObjectRef* vnDragObjectCreate(VnWindow window, int x, int y) {
  VnObjectRef* reference = nullptr;
  withVantile(window, [&](VnInstance& vantile) {
    if (const VnObject* const object = hitTest(vantile, {x, y}).object)
      reference = allocateObjectRef(window, objectReference(vantile, object));
  });
  return reference;
}
