#pragma once
// What the database has of the rows that a partner has changed and that were saved here. The partner only learns that they were saved. It
// takes the values that it has sent for those of the database, which may have put in defaults, rounded a number or run a trigger.

#include <memory>
#include <unordered_map>
#include <vector>

#include "vantile/record/table.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class ReportedRows {
 public:
  // Notes that the partner has sent the values of this row.
  void noteReceived(const Rows& rows, const Row& row);

  // Notes that the partner gets the values of this row, so that it knows them all.
  void noteSent(const Rows& rows, const Row& row);

  // Notes that the partner learns that this row was saved.
  void noteSaved(const Rows& rows, const Row& row, const VnTable& table);

  // Returns what the database has where the partner believes that it has the value which the partner sent. Returns null if the partner is
  // right. The cell is valid until the next call of another function.
  const Cell* find(const Rows& rows, const Row& row, int column) const;

 private:
  // Both lists are indexed by column number.
  struct State {
    // The items that the partners have changed since the row was last saved.
    std::vector<bool> isChanged{};

    // The items for which `savedValues_` has what was stored. Another user may have changed the others, and the partner must not overwrite
    // that unseen.
    std::vector<bool> isKnown{};

    // An index of `savedValues_`, or -1.
    long copy = -1;
  };

  State& stateOf(const Rows& rows, const Row& row);
  void noteChanges(State& state, const Rows& rows, const Row& row);

  long idEpoch_ = 0;
  std::unordered_map<RowId, State> states_;
  std::unique_ptr<Rows> savedValues_;
};

}  // namespace vn
