#pragma once

#include <forward_list>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "vantile/expr/expression.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/view.h"

namespace vn {

class Groups {  // breaks and sums of all levels, made of the rows as they are now
 public:
  explicit Groups(const View& view);
  int levelCount() const { return int(starts_.size()); }
  // The outermost level that starts, ends there; levels(): none.
  int levelStartingAt(long row) const { return breaks_.empty() ? 0 : breaks_[std::size_t(row)]; }
  int levelEndingAt(long row) const { return row + 1 < long(breaks_.size()) ? levelStartingAt(row + 1) : 0; }
  std::span<const long> firstRows(int level) const { return starts_[std::size_t(level)]; }  // the first row of each group
  Cell value(const Aggregate& aggregate, long row) const;
  bool dependsOnSelection() const { return readSelection_; }  // the sums depend on which rows are selected

 private:
  struct Sum {
    std::shared_ptr<const Aggregate> aggregate{};
    std::vector<Cell> values{};  // one a group; of a cumulative sum one a row
  };
  using Range = std::pair<long, long>;
  using Texts = std::forward_list<std::string>;
  struct Reader;
  void findBreaks();
  void addUp(std::span<Sum* const> sums);
  std::size_t groupOf(int level, long row) const;
  Range rangeOf(const Aggregate& aggregate, long row) const;
  Cell valueOver(const Aggregate& aggregate, Range rows, long row) const;  // a cumulative sum: up to `row`
  Cell valueOnPage(const Aggregate& aggregate, long row) const;

  const View& view_;
  const long count_;
  std::vector<std::vector<long>> starts_;  // by level
  std::vector<std::uint16_t> breaks_;      // by row, when there are groups
  std::vector<Sum> sums_;                  // by slot
  Texts texts_;
  bool readSelection_ = false;
  mutable Range page_;                  // that the next two are about
  mutable std::map<int, Cell> onPage_;  // by slot
  mutable Texts pageTexts_;
};

}  // namespace vn
