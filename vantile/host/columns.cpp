// Columns and objects as they stand in the window.
#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "vantile/render/celltext.h"
#include "vantile/render/paintbands.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/windowowner.h"

using namespace vn;

int vnSetColumnValue(VnWindow window, int column, int index, const char* text, int isValue) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    if (!vantile.table || column < 1 || column > int(vantile.table->columns.size())) return -2;
    CodeTable* const table = codeTableOf(vantile, column);
    if (!table || index < 0 || index >= SHRT_MAX) return -1;
    table->setEntry(index, text ? text : "", isValue);
    table->storeIn(vantile.table->columns[column - 1]);
    refresh(vantile, Effects::editWindows);
    return 0;
  }));
}

int vnGetRowColUnderPoint(VnWindow window, int x, int y, int* row, int* column) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    const HitResult hit = hitTest(vantile, {x, y});
    const auto* const shown = cast<VnColumnObject>(hit.object);
    if (row) *row = shown ? int(hit.row + 1) : 0;
    if (column) *column = shown ? shown->column.value : 0;
  }));
}

int vnClientToObject(VnWindow window, const char* object, int x, int y) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const VnObject* const wanted = vantile.findObject(object ? object : "");
    const HitResult hit = hitTest(vantile, {x, y});
    return wanted && (hit.object == wanted || hit.topmostObject == wanted) ? VN_OK : VNE_FAILED;
  }));
}

VnObjectRef* vnDragObjectCreate(VnWindow window, int x, int y) {
  VnObjectRef* reference = nullptr;
  enterVantile(Window(window), [&](VnInstance& vantile) {
    const VnObject* const object = hitTest(vantile, {x, y}).object;
    if (!object) return;
    const ObjectRef named = objectReference(vantile, object);
    void* const block = std::malloc(sizeof(VnObjectRef) + named.object.size() + 1);  // the name stands behind
    if (!block) return;
    char* const name = static_cast<char*>(block) + sizeof(VnObjectRef);
    std::memcpy(name, named.object.c_str(), named.object.size() + 1);
    reference = new (block) VnObjectRef{window, name, named.column};
  });
  return reference;
}
