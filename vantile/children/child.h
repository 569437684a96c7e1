#pragma once
// A child is a Vantile that an object of another Vantile shows: the list of a drop-down column, or a nested report. It is loaded by name,
// belongs to that object and is destroyed with it. It has no window until somebody asks for one (window/embedded/childwindow.h).

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

#include "vantile/record/instance.h"
#include "vantile/rows/owner.h"

namespace vn {

struct ChildLink {
  VnInstance& parent;
  const VnObject& shownBy;

  // The name under which the child's definition was loaded.
  std::string name;
};

// Returns null for a Vantile that is nobody's child.
const ChildLink* childLinkOf(const VnInstance& vantile);

// Returns the ancestor that is nobody's child, which may be the Vantile itself.
VnInstance& rootOf(VnInstance& vantile);

// Returns whether the Vantile or one of its ancestors was loaded as a child under this name, in any letter case.
bool isNameOnChildChain(const VnInstance& vantile, std::string_view name);

enum class ChildError { notFound, recursion };

// Loads the definition once and stores it, or the error, in the state of `shownBy`. Another name discards the stored child. A new child
// has no rows; those of its data statement are still in its table.
std::variant<VnInstance*, ChildError> loadChild(VnInstance& parent, VnObject& shownBy, std::string_view name);

// Returns the child that loadChild has stored for the object. It is null if the definition could not be loaded, and until a row needs it: a
// report in an empty list has no child.
VnInstance* childOf(const VnObject& shownBy);

// Takes the stored child, or null, away from the object. The result must not outlive the object.
std::unique_ptr<VnInstance> releaseChild(VnObject& shownBy);

// Deletes the children of a Vantile that is about to be deleted. A child that loses shared rows notifies its parent, which must still be
// whole.
void deleteChildren(VnInstance& parent);

// Runs code that works on a child and may call foreign code. If that destroys only the child, `work` ends early and this returns normally.
// If it destroys the parent, this throws VantileGone.
void callChild(const VnInstance& parent, const std::function<void()>& work);

// Returns an owner for a child. It reports database errors as those of the parent, and passes all other notifications to `next`, which may
// be null.
std::shared_ptr<Owner> makeChildOwner(std::shared_ptr<Owner> next);

}  // namespace vn
