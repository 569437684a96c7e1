#pragma once
// A single row of a Vantile. Rows are created, changed and freed only by the class Rows.

#include <cstdint>

#include "vantile/record/value.h"

namespace vn {

// Identifies a row wherever sorting or filtering moves it. Ids count up from 1, and start again when all rows are discarded.
using RowId = unsigned;

// A Row is one pointer, so that buffers can reorder rows cheaply. It points to a single block of memory, which holds a header, then the
// cells, then the texts that are too long to fit into their cells. Changing a value replaces the whole block.
class Row {
 public:
  enum Flag {
    // The row was inserted and does not exist in the database yet.
    isNew = 1,
    modified = 2,
    keyChanged = 4,
    // The row is about to be deleted, and aggregates already leave it out.
    beingDeleted = 8,
    // An update has sent the row to the database, and the row has not changed since.
    sent = 16,
    // The row has come from the partner of this Vantile; see sources.h.
    fromPartner = 32,
    // An update has inserted this new row into the database, and its changes are not final yet. If the row is removed now, it may have to
    // be deleted there as well.
    inserted = 64,
    // An INSERT has stored the row without its nulls. The database may have defaults in their places.
    hasUnsentNulls = 128
  };

  // Returns an array that is indexed by column number, so index 0 must not be read. It is valid until the row changes.
  const Cell* cells() const { return reinterpret_cast<const Cell*>(header_); }

  RowId id() const { return header_->id; }
  unsigned flags() const { return header_->flags; }
  bool hasFlag(Flag flag) const { return header_->flags & flag; }

  // Counts the values that have been stored in the row and its moves by the filter. It is only passed on, together with the row's state.
  std::uint32_t changeCount() const { return header_->changeCount; }

 private:
  friend class Rows;

  // The header takes the place of cell 0.
  struct Header {
    RowId id = 0;
    unsigned flags = 0;
    std::uint32_t changeCount = 0;
    std::uint32_t blockSize = 0;
  };
  static_assert(sizeof(Header) == sizeof(Cell));

  Header* header_ = nullptr;
};

// Convert between Row::Flag values and the status word that files and blobs hold. It has isNew, modified, keyChanged and sent.
std::uint16_t statusWordOf(unsigned flags);
unsigned flagsOfStatusWord(std::uint16_t status);

}  // namespace vn
