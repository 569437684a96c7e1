#pragma once
// Objects that show a value only where it differs from the row above.

#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

class RepeatedValues {
 public:
  explicit RepeatedValues(const VnInstance& vantile);
  bool isEnabled() const { return !objects_.empty(); }
  void compareWithPreviousRow(Evaluation& at, bool startsAnew);  // on the row where `at` stands; anew: all is shown, whatever stands above
  bool isSuppressed(const VnObject& object) const;

 private:
  std::vector<const VnObject*> objects_;
  std::size_t suppressedCount_ = 0;  // of those that repeat: from one that has changed on, all are shown
};

}  // namespace vn
