#pragma once
// Names a cell: a row of the primary buffer together with the column object that displays one of its items.
//
// A Vantile can display several rows side by side in one detail band. Such a group of rows is called a line, and each row of the line has
// column objects of its own. In every other Vantile a line is a single row.

#include <algorithm>
#include <cstddef>
#include <variant>

#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/objects.h"

namespace vn {

inline constexpr long noRow = -1;

using TrackedColumn = Tracked<VnColumnObject>;

// A position is a snapshot. The owner may remove the row or destroy the object, so do not use a position after a notification; get a new
// one, or hold on to its parts with a TrackedRow and a TrackedColumn.
struct CellPosition {
  long row = noRow;                  // Counted from 0
  VnColumnObject* object = nullptr;  // Null if the position names only a row

  // The style that replaces the object's own in query mode, or null. Only `currentCell` sets it.
  const VnEditStyle* queryStyle = nullptr;

  // Returns the number of the table column, or 0 without an object.
  int column() const { return object ? object->column.value : 0; }

  // Returns the first row of the line that contains the cell.
  long firstRowOfLine() const { return object ? row - (object->rowInDetail - 1) : row; }

  // Returns the style in which the cell is edited. The cell must have an object.
  const VnEditStyle& editStyle() const { return queryStyle ? *queryStyle : object->style; }

  // Returns that style if it is a `Style`, otherwise null.
  template <class Style>
  const Style* style() const {
    return object ? std::get_if<Style>(&editStyle()) : nullptr;
  }

  bool operator==(const CellPosition& other) const { return row == other.row && object == other.object; }
};

// Returns the cell that `object` displays in the line that begins with `firstRowOfLine`.
inline CellPosition cellInLine(long firstRowOfLine, VnColumnObject& object) { return {firstRowOfLine + object.rowInDetail - 1, &object}; }

// Returns the type of the table column that a cell displays. The cell must have an object.
inline VnValueType valueTypeOf(const VnInstance& vantile, const CellPosition& cell) {
  return vantile.table->columns[std::size_t(cell.column()) - 1].type.type;
}

inline long rowsPerLine(const VnInstance& vantile) { return std::max(vantile.rowsPerDetail, 1); }

}  // namespace vn
