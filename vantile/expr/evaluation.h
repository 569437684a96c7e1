#pragma once

#include <forward_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvm80.h"
#include "vantile/expr/expression.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/record/stateslots.h"
#include "vantile/record/value.h"

namespace vn {

struct VnInstance;

class CellReader {  // the rows; `rows` sets it in the state of the instance
 public:
  virtual ~CellReader() = default;
  virtual long rowCount() const = 0;
  virtual const Cell* cells(long row) const = 0;  // of a primary row, [1] the first column; null outside
  virtual const Cell& originalCell(long row, int column) const = 0;
  virtual Cell aggregateValue(const Aggregate& aggregate, long row) const = 0;
  virtual Cell retrievalArgument(int index) const = 0;
  virtual bool isNew(long row) const = 0, isModified(long row) const = 0;
};
struct CrosstabValue {    // what crosstabsum(2, 1, "1997") adds up
  int number, level = 0;  // of the value among those of the crosstab, from 1
  std::string_view header{};
};
class CrosstabInfo {  // the columns that a crosstab has made; without one no column counts
 public:
  virtual ~CrosstabInfo() = default;
  virtual bool columnHolds(const CrosstabValue& value, int column) const = 0;
};
class Evaluation {  // made once, moved from row to row
 public:
  explicit Evaluation(const VnInstance& vantile, long row = -1);
  Evaluation(const VnInstance& vantile, const CellReader& rows, long row = -1);             // other rows: of a nested child
  Evaluation(const VnInstance& vantile, const CellReader& rows, const LayoutInfo& layout);  // another layout: on paper
  void moveTo(long row) {
    row_ = row;
    if (!texts_.empty()) texts_.clear();
  }
  long row() const { return row_; }
  const VnInstance& vantile() const { return *vantile_; }
  const CellReader& rows() const { return *rows_; }
  const LayoutInfo& layout() const { return *layout_; }
  const Cell& cell(const Expression& column) const {
    const long row = row_ + column.rowOffset;
    const Cell* cells = rows_->cells(row);
    if (!cells) return null_;
    return column.readsOriginal ? rows_->originalCell(row, column.index) : cells[column.index];
  }
  std::string_view storeText(std::string text) { return texts_.emplace_front(std::move(text)); }  // for a text made on the way
  std::string_view concatenate(std::string_view left, std::string_view right);                    // `left` is used up

  class Field {  // the expression of a computed field, as long as it is evaluated
   public:
    Field(Evaluation& at, std::string_view name);
    ~Field();
    Field(const Field&) = delete;
    Field& operator=(const Field&) = delete;
    const Expression* expression() const { return expression_.get(); }  // null: there is none, or it is being evaluated already

   private:
    Evaluation& at_;
    ExpressionPtr expression_;
  };
  StateSlots caches;                              // what operations keep from row to row
  std::optional<std::string> textBeingValidated;  // a text that is being tested: gettext() answers it instead of what stands in the window

 private:
  static const Cell null_;
  const VnInstance* vantile_;
  const CellReader* rows_;
  const LayoutInfo* layout_;
  long row_;
  std::forward_list<std::string> texts_;
  std::vector<const Expression*> fields_;  // those being evaluated, the innermost last
  int height_ = 0;                         // of all of them
};

}  // namespace vn
