#pragma once
// Shows the value of an object as its field can show it; see hostapi/fittingtext.h.

#include "hostapi/fittingtext.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/render/celltext.h"

namespace vn {

using vm::fittingText;
using vm::TextSpace;

// Returns the display text of an object, with "#" in place of a number or a date that does not fit. A number without a format has as many
// decimals as fit.
FormattedText fittingDisplayText(const VnObject& object, const TextSpace& space, Evaluation& evaluation);

}  // namespace vn
