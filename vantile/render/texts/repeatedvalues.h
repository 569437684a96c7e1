#pragma once
// The "sparse" statement lists objects that are left blank where they would repeat the value of the row above. RepeatedValues decides,
// row by row, which of them to suppress. The list is hierarchical: once one object has changed, all later ones are displayed too.

#include <cstddef>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

class RepeatedValues {
 public:
  explicit RepeatedValues(const VnInstance& vantile);

  // Whether the definition lists any objects.
  bool isEnabled() const { return !objects_.empty(); }

  // Decides which objects to suppress on the evaluation's row.
  void compareWithPreviousRow(Evaluation& evaluation);

  // Takes the place of compareWithPreviousRow for a row that starts a page or a group.
  void suppressNothing() { suppressedCount_ = 0; }

  // Takes its place too, where the caller knows how many of the listed objects repeat.
  void suppressFirst(std::size_t count) { suppressedCount_ = count < objects_.size() ? count : objects_.size(); }

  bool isSuppressed(const VnObject& object) const;

 private:
  // The first `suppressedCount_` objects are suppressed.
  std::vector<const VnObject*> objects_;
  std::size_t suppressedCount_ = 0;
};

}  // namespace vn
