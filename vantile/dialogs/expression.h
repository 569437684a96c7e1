#pragma once
// The dialogs "Modify Expression" and "Specify Filter", in which the user writes an expression with the help of lists of the Vantile's
// columns and of the functions. They accept only a text that compiles, and they change nothing themselves.
//
// Both functions return nullopt if the user cancels or the Vantile may not show message boxes, and may throw VantileGone.

#include <memory>
#include <optional>
#include <string>

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

struct ExpressionRules {
  // A blank text is accepted, and is returned as the empty one.
  bool mayBeEmpty = false;

  // The expression must be boolean.
  bool isCondition = false;

  // If this is set, the expression is about its columns instead of the Vantile's.
  std::shared_ptr<const VnInstance> subject{};
};

// Lets the user edit `text` in a dialog over `owner`, or over the Vantile's window if that is no window.
std::optional<std::string> editExpression(VnInstance& vantile, platform::Window owner, std::string text, ExpressionRules rules = {});

// Lets the user edit the text of the Vantile's filter. An empty result means no filter.
std::optional<std::string> editFilter(VnInstance& vantile);

}  // namespace vn
