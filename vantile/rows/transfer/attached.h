#pragma once
// How a save, and the check that no rows are missing, find the children of a Vantile: its nested reports and the Vantiles that serve as its
// drop-down lists. The modules that create children are above this one, so each of them registers a function that lists its own.

#include <functional>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/rows/store/view.h"

namespace vn {

// The nested report of one row, or the list of a drop-down column.
struct Attached {
  // The name of the child's definition.
  std::string_view name;

  VnInstance& vantile;

  // The child's rows. The nested reports of all rows share one `vantile`, but each has its own view.
  View& view;

  // The parent's report object or column object.
  const VnObject& shownBy;

  // The parent's row, or 0 for a child that belongs to no row, such as a drop-down list.
  RowId row;
};

using AttachedVisitor = std::function<void(const Attached&)>;

// Calls `visit` for each direct child of one kind that `parent` has for the rows of `view`.
using AttachedWalk = void (*)(VnInstance& parent, View& view, const AttachedVisitor& visit);

// Registers a walk for the lifetime of this object, which is normally static.
class Attaching {
 public:
  explicit Attaching(AttachedWalk walk);
  ~Attaching();
  Attaching(const Attaching&) = delete;

 private:
  AttachedWalk walk_;
};

// Registers the one function that loads, before a save, the children that nobody has needed yet. The object is static.
struct AttachedLoader {
  explicit AttachedLoader(void (*load)(VnInstance& root));
};

// Calls that function, which may run foreign code and throw VantileGone.
void loadAttached(VnInstance& root);

// Runs all registered walks. They may create children and call foreign code, so this may throw VantileGone.
void forEachAttached(VnInstance& parent, View& view, const AttachedVisitor& visit);

}  // namespace vn
