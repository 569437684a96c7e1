#pragma once
// The context in which expressions are evaluated: a Vantile, its rows, its layout and the row in question. Create one Evaluation, move it
// from row to row and pass it to the expressions. The modules above supply the data by implementing the interfaces declared here.

#include <cassert>
#include <forward_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "include/kqvm80.h"
#include "platform/support/stateslots.h"
#include "vantile/expr/expression.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/record/value.h"

namespace vn {

struct VnInstance;

// Read access to the primary buffer. Rows count from 0. The rows module puts its implementation into the Vantile's state.
class CellReader {
 public:
  virtual ~CellReader() = default;

  virtual long rowCount() const = 0;

  // Returns the cells of a row, indexed by column number (from 1), or null if the row does not exist.
  virtual const Cell* cells(long row) const = 0;

  // Returns the value that a cell of an existing row had when it was retrieved.
  virtual const Cell& originalCell(long row, int column) const = 0;

  // Returns the value of the aggregate for the range that contains `row`.
  virtual Cell aggregateValue(const Aggregate& aggregate, long row) const = 0;

  // Returns the value passed to the last retrieve, or a null cell. `index` counts from 0.
  virtual Cell retrievalArgument(int index) const = 0;

  virtual bool isNew(long row) const = 0;
  virtual bool isModified(long row) const = 0;

  // Returns the number that GETROW gives a row. ROWCOUNT is the number of the last row.
  virtual long numberOf(long row) const { return row + 1; }

  // Returns a number that changes whenever the rows change.
  virtual long version() const = 0;
};

// The arguments of a crosstab function such as crosstabsum(2, 1, "1997"), which select the columns that it adds up.
struct CrosstabValue {
  // Which of the crosstab's value expressions is meant, from 1.
  int number;

  // If `level` is not 0, only the columns whose heading on that level is `header` count.
  int level = 0;
  std::string_view header{};
};

// Knows the columns that a crosstab has generated. A Vantile that has no CrosstabInfo in its state has no such columns.
class CrosstabInfo {
 public:
  virtual ~CrosstabInfo() = default;

  virtual bool columnHolds(const CrosstabValue& value, int column) const = 0;
};

// The value of a computed field. The members that do not match the field's type are null.
struct FieldValue {
  double number = nullNumber;
  VnDateTime dateTime = nullDateTime;
  std::string_view text{};
};

class Evaluation {
 public:
  // Uses the Vantile's own rows and layout. Row -1 stands for no row, where all columns are null.
  explicit Evaluation(const VnInstance& vantile, long row = -1);
  Evaluation(const VnInstance& vantile, const CellReader& rows, long row = -1);

  // Uses another layout than that of the window, as printing does.
  Evaluation(const VnInstance& vantile, const CellReader& rows, const LayoutInfo& layout);

  // Sets the row, frees the texts computed so far and forgets the values of computed fields. Call it also after the rows have changed.
  void moveTo(long row) {
    assert(row >= -1);
    row_ = row;
    fields_.clear();
    if (!texts_.empty()) texts_.clear();
  }

  long row() const { return row_; }
  const VnInstance& vantile() const { return *vantile_; }
  const CellReader& rows() const { return *rows_; }
  const LayoutInfo& layout() const { return *layout_; }

  // Returns the cell that a column reference reads, or a null cell if its row does not exist.
  const Cell& cell(const Expression& column) const {
    assert(column.index >= 1);
    const long row = row_ + column.rowOffset;
    const Cell* cells = rows_->cells(row);
    if (!cells) return nullCell_;
    return column.readsOriginal ? rows_->originalCell(row, column.index) : cells[column.index];
  }

  // Returns the value of a computed field, which is cached until the next move. The value is null if the field does not exist, if it is
  // met again while it is being evaluated, or if fields are nested too deeply.
  FieldValue computedField(std::string_view name);

  // Discards the cached values of fields. Unlike moveTo(), this may be called in the middle of an expression.
  void forgetFieldValues();

  // Returns whether computedField() has begun, but not finished, to evaluate this expression.
  bool isEvaluatingField(const Expression& field) const;

  // Stores a text that an operation has computed. The view is valid until the next move.
  std::string_view storeText(std::string text);

  // Stores the concatenation of two texts in the same way. `left` must not be used afterwards.
  std::string_view concatenate(std::string_view left, std::string_view right);

  // What operations cache from row to row, such as compiled formats and patterns.
  platform::StateSlots caches;

  // If this is set, GETTEXT returns what it points to, which may be null, instead of the text in the edit window.
  const std::optional<std::string>* textBeingValidated = nullptr;

 private:
  struct CachedField {
    ExpressionPtr expression;
    FieldValue value{};
    bool isFinished = false;
  };

  FieldValue evaluateAndCache(const ExpressionPtr& field);

  static const Cell nullCell_;
  const VnInstance* vantile_;
  const CellReader* rows_;
  const LayoutInfo* layout_;
  long row_;
  std::vector<CachedField> fields_;

  // The newest text comes first. Once it may be the cached value of a field, concatenate() must not extend it in place.
  std::forward_list<std::string> texts_;
  bool isNewestTextCached_ = false;
};

}  // namespace vn
