#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "include/kqvm80.h"
#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

class CellReader {  // the rows; `rows` sets it in the state of the instance
 public:
  virtual ~CellReader() = default;
  virtual long rowCount() const = 0;
  virtual const Cell* cells(long row) const = 0;  // of a primary row, [1] the first column; null outside
  virtual const Cell& original(long row, int column) const = 0;
  virtual Cell aggregate(const Aggregate& aggregate, long row) const = 0;
  virtual Cell argument(int index) const = 0;
  virtual bool isNew(long row) const = 0, isModified(long row) const = 0;
};
class LayoutInfo {  // what only the window knows; behind each the answer without one
 public:
  virtual ~LayoutInfo() = default;
  virtual double page(long row) const, pageCount(long row) const, pageAcross() const, pageCountAcross() const;  // 1
  virtual double rowHeight(long row) const, currentRow() const;                                                 // null
  virtual bool isSelected(long row) const;                                                                      // false
  virtual VnDateTime now() const;  // the clock; while printing the start of the job
  virtual std::optional<std::string> editText() const, lookupDisplay(long row, int column) const,
      describe(std::string_view request) const;  // nothing
};
class Evaluation {  // made once, moved from row to row
 public:
  explicit Evaluation(const VnInstance& vantile, long row = -1);
  Evaluation(const VnInstance& vantile, const CellReader& rows, long row = -1);  // other rows: of a nested child
  void moveTo(long row);
  long row() const;
  const VnInstance& vantile() const;
  const CellReader& rows() const;
  const LayoutInfo& layout() const;
  const Cell& cell(const Expression& column) const;
  std::string_view keep(std::string text);  // for a text made on the way
};

}  // namespace vn
