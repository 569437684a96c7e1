#pragma once
// Where rows come from. A Vantile can hand its rows with their state to another one, its partner, which later sends its changes back.
// Both count the changes for each source of rows, so that they can tell whether the other has seen them all.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "vantile/rows/store/row.h"

namespace vn {

struct ChangeSource {
  std::uint32_t id = 0;

  // The number of values that have been stored in the rows of this source.
  std::uint32_t changes = 0;

  // What `changes` was when the counts were last passed on.
  std::uint32_t reportedChanges = 0;
};

// The Vantile itself comes first, and is followed by at most one partner.
using ChangeSources = std::vector<ChangeSource>;
constexpr unsigned ownSource = 0;
constexpr unsigned partnerSource = 1;
constexpr std::size_t maxSources = 2;

// Identifies a row to the Vantile that it has come from.
struct RowOrigin {
  // An index into ChangeSources.
  unsigned source = ownSource;

  // The row's id in that source.
  RowId id = 0;
};

// Returns the counts as they are passed to the partner, and marks all changes as reported.
ChangeSources reportChanges(ChangeSources& sources);

// Adds the sources that the partner has sent and that `own` lacks, and returns the index in `own` of each of them. Returns nullopt, and
// leaves `own` in any state, if that would make more than two or if `own` has changes that it has not reported.
std::optional<std::vector<unsigned>> mergeSources(ChangeSources& own, const ChangeSources& received);

// Returns a random number other than 0.
std::uint32_t newSourceId();

}  // namespace vn
