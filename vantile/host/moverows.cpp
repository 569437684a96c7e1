// vnRowsMove, which moves or copies rows between buffers and between Vantiles.
#include <algorithm>
#include <cstddef>
#include <memory>
#include <vector>

#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

using namespace vn;

namespace {

// The rows [first, end) of a buffer.
struct MoveSource {
  VnInstance& vantile;
  Rows::Buffer buffer;
  long first;
  long end;
};

// The rows go in front of the row with the index `before`.
struct MoveTarget {
  VnInstance& vantile;
  Rows::Buffer buffer;
  long before;
};

// Fetches the rows that have not come yet if `row` is behind those that have. It counts from 1, and 0 stands for the end.
void fetchRowsThrough(VnInstance& vantile, Rows::Buffer buffer, long row) {
  const bool isBehindLast = row < 1 || row > viewOf(vantile).rows->count();
  if (buffer == Rows::primary && isBehindLast) fetchRemainingRows(vantile);
}

// The rows of a crosstab are computed, so they can only change places.
bool mayTransfer(VnInstance& source, VnInstance& target, int mode) {
  if (mode != VN_ROWS_MOVE) return !showsComputedRows(target);
  return viewOf(source).rows == viewOf(target).rows || (!showsComputedRows(source) && !showsComputedRows(target));
}

// Columns that only one of the tables has do not matter.
bool commonColumnsMatch(const VnTable& a, const VnTable& b) {
  for (std::size_t i = 0; i < std::min(a.columns.size(), b.columns.size()); i++)
    if (a.columns[i].type.type != b.columns[i].type.type) return false;
  return true;
}

// Rounds decimals where the target has other places than the source. The copy of a row within a Vantile keeps all that was retrieved.
void roundToColumns(std::vector<Cell>& values, const VnTable& source, const VnTable& target) {
  for (std::size_t i = 0; i < std::min(source.columns.size(), target.columns.size()); i++) {
    const VnColumnType type = target.columns[i].type;
    const bool hasOtherPlaces = type.type == VnValueType::decimal && type.size != source.columns[i].type.size;
    if (hasOtherPlaces && values[i].isDecimal()) values[i] = roundToPlaces(values[i].decimal(), type.size);
  }
}

// The copies are new rows with documents of their own.
void insertCopies(const MoveSource& source, const MoveTarget& target) {
  const Rows& sourceRows = *viewOf(source.vantile).rows;
  Rows& targetRows = *viewOf(target.vantile).rows;
  const long firstCopy = targetRows.count();
  for (long row = source.first; row < source.end; row++) {
    std::vector<Cell> values = sourceRows.values(sourceRows.row(row, source.buffer));
    values.resize(std::size_t(targetRows.columnCount()));
    roundToColumns(values, *source.vantile.table, *target.vantile.table);
    targetRows.append(values, Row::isNew | Row::modified);
  }
  targetRows.move(Rows::primary, firstCopy, targetRows.count(), target.buffer, target.before);
}

void transferRows(const MoveSource& source, const MoveTarget& target, bool keepsOriginals) {
  // The copies of the pointers keep the rows alive even if a listener destroys their Vantile.
  const std::shared_ptr<Rows> sourceRows = viewOf(source.vantile).rows;
  const std::shared_ptr<Rows> targetRows = viewOf(target.vantile).rows;
  const RowMapping sourceMapping(*sourceRows);
  const RowMapping targetMapping(*targetRows);
  const bool leavesSource = !keepsOriginals && sourceRows != targetRows;

  if (keepsOriginals || leavesSource)
    insertCopies(source, target);
  else
    sourceRows->move(source.buffer, source.first, source.end, target.buffer, target.before);
  if (leavesSource) sourceRows->erase(source.buffer, source.first, source.end);

  callForeign(source.vantile, [&] {
    targetRows->notifyListeners([&](RowsListener& listener) { listener.rowsMoved(targetMapping); });
    if (leavesSource) sourceRows->notifyListeners([&](RowsListener& listener) { listener.rowsMoved(sourceMapping); });
  });
}

}  // namespace

int vnRowsMove(VnWindow from, int first, int last, int fromBuffer, VnWindow to, int before, int toBuffer, int mode) {
  return withVantile(from, [&](VnInstance& source) {
    if (!instanceOf(Window(to))) return VNE_BADWINDOW;
    const auto sourceBuffer = toRowBuffer(fromBuffer);
    const auto targetBuffer = toRowBuffer(toBuffer);
    if (!sourceBuffer || !targetBuffer) return VNE_BADARGUMENT;

    // The owners may destroy or replace a Vantile while rows are fetched.
    fetchRowsThrough(source, *sourceBuffer, last);
    callForeign(source, [&] { enterVantile(Window(to), [&](VnInstance& vantile) { fetchRowsThrough(vantile, *targetBuffer, before); }); });
    VnInstance* const target = instanceOf(Window(to));
    if (!target) return VNE_BADWINDOW;
    if (!mayTransfer(source, *target, mode)) return VNE_BADARGUMENT;

    const long sourceCount = viewOf(source).rows->count(*sourceBuffer);
    if (first < 1 || first > last || first > sourceCount) return VNE_BADROW;
    if (!source.table || !target->table || !commonColumnsMatch(*source.table, *target->table)) return VNE_COLUMNSDIFFER;

    const long targetCount = viewOf(*target).rows->count(*targetBuffer);
    const long targetIndex = before >= 1 && before <= targetCount ? before - 1 : targetCount;
    const bool keepsOriginals = mode != VN_ROWS_MOVE;
    transferRows({source, *sourceBuffer, first - 1L, std::min(long(last), sourceCount)}, {*target, *targetBuffer, targetIndex},
                 keepsOriginals);
    return VN_DONE;
  });
}
