#pragma once

#include <cstddef>

#include "hostapi/database/dbblock.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

using RowId = unsigned;  // from 1, as rows come; starts again when all are gone
class Row {              // one word wide; its block holds 16 bytes of its own, the cells, and behind them the texts too long for a cell
 public:
  enum Flag { isNew = 1, modified = 2, keyChanged = 4, beingDeleted = 8, sent = 16 };
  const Cell* cells() const { return reinterpret_cast<const Cell*>(header_); }  // [1] is the first column
  RowId id() const { return header_->id; }
  bool hasFlag(Flag mark) const { return header_->flags & mark; }

 private:
  friend class Rows;
  struct Header {  // stands where the cell 0 would
    RowId id;
    unsigned flags;
    std::size_t size;  // of the whole block
  };
  static_assert(sizeof(Header) == sizeof(Cell));
  Header* header_ = nullptr;
};
Cell cellOf(const DbValue& value);                                // of a text: good as long as the value stays where it is
bool cellsEqual(const Cell& a, const Cell& b, VnValueType type);  // of a column of this type; two nulls are equal

}  // namespace vn
