#include "app/rowplaces.h"

#include <cstddef>
#include <vector>

namespace app {

RowPlaces::RowPlaces(VnWindow window) : window_(window), vantile_(vmObjectNew(VMO_VANTILE, window, nullptr), vmObjectFree) {}

int RowPlaces::idOf(int row) const { return callWithBuffer(VN_GetRowId, row, VNB_PRIMARY); }

int RowPlaces::rowOf(int id) const { return callWithBuffer(VN_GetRowFromId, id, VNB_PRIMARY); }

void RowPlaces::remember(int row) {
  const int id = idOf(row);
  const int nextId = idOf(row + 1);
  if (id > 0) nextRowIds_[id] = nextId > 0 ? nextId : 0;
}

int RowPlaces::returnToList(int row, int buffer) const {
  const int before = rowBehind(callWithBuffer(VN_GetRowId, row, buffer));
  vnRowsMove(window_, row, row, buffer, window_, before, VNB_PRIMARY, VN_ROWS_MOVE);
  return before > 0 ? before : int(vnSendMessage(window_, VNM_ROWCOUNT, 0, 0));
}

int RowPlaces::callWithBuffer(VmFunction method, int argument, int buffer) const {
  std::vector<ScriptValue> arguments{ScriptValue::number(VMT_INT32, argument), ScriptValue::number(VMT_INT32, buffer)};
  const ScriptCall call = prepareCall(vantile_.get(), arguments);
  return method(call.get(), int(arguments.size())) == VM_CALL_DONE ? int(vmCallValue(call.get(), VM_RESULT)->number) : VNE_FAILED;
}

// The next row may have been deleted too, and then the one behind that counts. Ids that lead back to each other end the search.
int RowPlaces::rowBehind(int id) const {
  for (std::size_t step = 0; step < nextRowIds_.size(); step++) {
    const auto found = nextRowIds_.find(id);
    if (found == nextRowIds_.end() || found->second == 0) return 0;

    id = found->second;
    if (const int row = rowOf(id); row > 0) return row;
  }
  return 0;
}

}  // namespace app
