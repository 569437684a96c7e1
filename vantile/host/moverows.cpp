// Rows change places, or go to another Vantile.
#include "include/kqvne80.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"

using namespace vn;

namespace {

enum Mode { moves = 1, copies = 2 };

struct Part {
  Rows::Buffer buffer;
  long first, end;
};

bool haveEqualTypes(const VnTable& a, const VnTable& b) {
  for (std::size_t i = 0; i < std::min(a.columns.size(), b.columns.size()); i++)
    if (a.columns[i].type.type != b.columns[i].type.type) return false;
  return true;
}

void copyRows(const Rows& from, const Part& part, VnInstance& target, Rows::Buffer buffer, long before) {
  Rows& to = *viewOf(target).rows;
  const long end = to.count();
  const int common = std::min(from.columnCount(), to.columnCount());
  for (long row = part.first; row < part.end; row++) {
    std::vector<Cell> values(std::size_t(to.columnCount()));
    for (int column = 1; column <= common; column++)
      if (target.table->columns[std::size_t(column) - 1].type.type != VnValueType::blob)
        values[std::size_t(column) - 1] = from.row(row, part.buffer).cells()[column];
    to.append(values, Row::isNew | Row::modified);
  }
  to.move(Rows::primary, end, to.count(), buffer, before);
}

void takeAway(Rows& rows, const Part& part) {  // nothing is deleted in the database
  const long count = part.end - part.first, first = part.buffer == Rows::deleted ? part.first : rows.count(Rows::deleted);
  if (part.buffer != Rows::deleted) rows.move(part.buffer, part.first, part.end, Rows::deleted, first);
  for (long row = first + count; row-- > first;) rows.acceptChanges(row, Rows::deleted);
}

bool isBuffer(int buffer) { return buffer >= Rows::primary && buffer <= Rows::filtered; }

int moveRows(VnInstance& source, const Part& part, VnInstance& target, Rows::Buffer buffer, int before, Mode mode) {
  const std::shared_ptr<Rows> from = viewOf(source).rows, to = viewOf(target).rows;
  if (!source.table || !target.table || !haveEqualTypes(*source.table, *target.table)) return -2;
  const long place = before < 1 || before > to->count(buffer) ? to->count(buffer) : before - 1;
  const RowMapping sourceMapping(*from);
  const RowMapping targetMapping(*to);
  if (from == to && mode == moves) {
    from->move(part.buffer, part.first, part.end, buffer, place);
  } else {
    copyRows(*from, part, target, buffer, place);
    if (mode == moves) takeAway(*from, part);
  }
  callForeign(source, [&] { to->notifyListeners([&](RowsListener& listener) { listener.rowsMoved(targetMapping); }); });
  if (from != to && mode == moves) notifyRowsListeners(source, [&](RowsListener& listener) { listener.rowsMoved(sourceMapping); });
  return 1;
}

}  // namespace

int vnRowsMove(VnWindow from, int first, int last, int fromBuffer, VnWindow to, int before, int toBuffer, int mode) {
  return int(enterVantile(Window(from), [&](VnInstance& source) -> Param {
    VnInstance* const target = instanceOf(Window(to));
    if (!target || !isBuffer(fromBuffer) || !isBuffer(toBuffer)) return -5;
    const auto buffer = Rows::Buffer(fromBuffer);
    const long count = viewOf(source).rows->count(buffer);
    if (first < 1 || first > last || first > count) return -1;
    return moveRows(source, {buffer, first - 1L, std::min(long(last), count)}, *target, Rows::Buffer(toBuffer), before, Mode(mode));
  }));
}
