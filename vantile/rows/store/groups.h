#pragma once
// The group breaks of a view's rows and the values of all aggregates in its definition. A Groups object is a snapshot. When the rows or the
// definition have changed, View::groups builds a new one, or updates the old one if nobody else holds it and only a few rows have changed.
//
// Level 0 is the outermost group. Where a group starts or ends, the groups of all deeper levels do so too.

#include <compare>
#include <cstddef>
#include <cstdint>
#include <forward_list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "vantile/expr/expression.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/viewedrows.h"

namespace vn {

class Groups : public std::enable_shared_from_this<Groups> {
 public:
  explicit Groups(const ViewedRows& rows);

  // Updates the object after a change that was confined to one part of the rows. This takes only as long as adding up the groups that the
  // part touches. Returns false if that is impossible, because a group key or an aggregate depends on more than the columns of its row.
  bool update(const ChangedRows& changed);

  int levelCount() const { return int(firstRowsByLevel_.size()); }

  // These return the outermost level at which a group starts or ends with the row, or levelCount() if none does. The result is 0 for a row
  // that the snapshot lacks, because a function of the host has inserted it meanwhile.
  int levelStartingAt(long row) const { return std::size_t(row) < breakLevelByRow_.size() ? breakLevelByRow_[std::size_t(row)] : 0; }
  int levelEndingAt(long row) const { return levelStartingAt(row + 1); }

  // Returns the first row of each group of the level, in ascending order.
  std::span<const long> firstRows(int level) const { return firstRowsByLevel_[std::size_t(level)]; }

  // Returns the value of the aggregate as seen from the row, or null if its range does not exist there.
  Cell value(const Aggregate& aggregate, long row) const;

  // Returns whether an aggregate calls isselected() or currentrow(), so that a change of the selection or the current row makes this object
  // stale.
  bool dependsOnSelection() const { return dependsOnSelection_; }

  // Returns whether an aggregate calls today() or now().
  bool dependsOnClock() const { return dependsOnClock_; }

  // Returns whether the definition still has exactly the same aggregates, after a change that affects neither group keys nor computed
  // fields.
  bool hasCurrentAggregates() const;

 private:
  // A cell that owns its text.
  class Value {
   public:
    Value() = default;
    explicit Value(const Cell& cell);
    const Cell& cell() const { return cell_; }

   private:
    Cell cell_;
    std::unique_ptr<const std::string> text_;
  };

  struct AggregateValues {
    std::shared_ptr<const Aggregate> aggregate{};
    // There is one value for each group, or a single one "for all". A cumulative sum has one for each row.
    std::vector<Value> values{};
  };

  using AggregateList = std::vector<AggregateValues*>;

  struct Reader;

  void findBreaks();
  void computeAggregates();
  void computeTotals() const;
  AggregateList aggregatesOver(int range) const;
  void accumulate(const AggregateList& results, RowSpan rows) const;

  void updateBreaks(long first, long oldEnd, long newEnd);
  void updateLevel(int level, long first, long oldEnd, long newEnd);

  std::size_t groupIndex(int level, long row) const;
  RowSpan groupAt(int level, long row) const;
  RowSpan rangeOf(const Aggregate& aggregate, long row) const;
  std::size_t valueIndex(const Aggregate& aggregate, long row) const;
  std::size_t valueCount(const Aggregate& aggregate) const;
  Cell computeOnDemand(const Aggregate& aggregate, RowSpan rows, long row) const;
  Cell pageValue(const Aggregate& aggregate, long row) const;
  void forgetOnDemandValues() const;

  const ViewedRows& rows_;
  long rowCount_;
  std::vector<std::vector<long>> firstRowsByLevel_;
  // This is empty if there are no groups.
  std::vector<std::uint16_t> breakLevelByRow_;
  bool dependsOnSelection_ = false;
  bool dependsOnClock_ = false;

  // The columns that group keys and aggregates read, or nullopt if they also depend on anything else.
  std::optional<std::set<int>> columnsRead_;

  // The totals are the aggregates "for all". After a change they are computed again when one of them is read.
  mutable std::vector<AggregateValues> resultsBySlot_;
  mutable bool areTotalsStale_ = false;

  // Identifies a value of an aggregate "for page". Only a cumulative sum differs from row to row; the others use row 0.
  struct PageValueKey {
    int slot;
    long row;
    auto operator<=>(const PageValueKey&) const = default;
  };

  // Aggregates "for page" are computed on demand and cached until the page changes.
  mutable RowSpan cachedPage_;
  mutable std::map<PageValueKey, Cell> pageValues_;

  // Keeps the texts alive of aggregates that were computed on demand.
  mutable std::forward_list<Value> onDemandValues_;
};

}  // namespace vn
