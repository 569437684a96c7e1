#pragma once
// The rows that a Vantile displays, as expressions read them. Only the aggregates are missing, which a View adds.

#include <memory>
#include <utility>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/store/rows.h"

namespace vn {

// The rows with the indexes [first, end).
struct RowSpan {
  long first = 0;
  long end = 0;
  bool operator==(const RowSpan&) const = default;
};

class ViewedRows : public CellReader {
 public:
  // This pointer is never null. Copy it to keep the rows alive across a call of foreign code.
  std::shared_ptr<Rows> rows;

  // In query mode the view displays these rows of search criteria instead of `rows`. Otherwise the pointer is null.
  std::shared_ptr<Rows> criteria;

  // The arguments of the last retrieve, for use in expressions. A list counts as null.
  std::vector<DbValue> arguments;

  const VnInstance& vantile() const { return *vantile_; }

  // Returns the rows that the user sees and edits: the criteria in query mode, otherwise `rows`.
  const std::shared_ptr<Rows>& displayedRows() const { return criteria ? criteria : rows; }

  // Sets the rows that an aggregate "for page" covers.
  void setPageRows(long first, long end) { pageRows_ = {first, end}; }
  RowSpan pageRows() const { return pageRows_; }

  // Returns whether aggregates must leave the row out because it is about to be deleted or no longer exists.
  bool isBeingDeleted(long row) const { return row >= rowCount() || displayed().row(row).hasFlag(Row::beingDeleted); }

  // ---- CellReader ----

  long rowCount() const override { return displayed().count(); }
  const Cell* cells(long row) const override {
    const Rows& source = displayed();
    return row >= 0 && row < source.count() ? source.row(row).cells() : nullptr;
  }
  const Cell& originalCell(long row, int column) const override { return displayed().original(displayed().row(row), column); }
  Cell retrievalArgument(int index) const override {
    return index >= 0 && index < int(arguments.size()) ? cellOf(arguments[std::size_t(index)]) : Cell();
  }
  bool isNew(long row) const override { return displayed().row(row).hasFlag(Row::isNew); }
  bool isModified(long row) const override { return displayed().row(row).hasFlag(Row::modified); }
  long version() const override { return displayed().version(); }

 protected:
  ViewedRows(const VnInstance& vantile, std::shared_ptr<Rows> rows) : rows(std::move(rows)), vantile_(&vantile) {}
  const Rows& displayed() const { return criteria ? *criteria : *rows; }

 private:
  const VnInstance* vantile_;
  RowSpan pageRows_;
};

}  // namespace vn
