#pragma once
// Shows the value of an object as its field can show it; see hostapi/fittingtext.h.

#include "hostapi/fittingtext.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/texts/celltext.h"

namespace vn {

using vm::TextSpace;

// Returns the display text of an object, with "#" in place of a number or a date that does not fit. A number without a format has as many
// decimals as fit. One that is less than a quarter of a digit too wide is drawn whole, and `space` gets DT_NOCLIP for that.
FormattedText fittingDisplayText(const VnObject& object, TextSpace& space, Evaluation& evaluation);

// Returns the DT_ flags with which a field that grows with its text breaks it into lines. A word that is wider than the field is divided.
unsigned growingTextFlags(const Appearance& appearance);

// Returns whether somebody who edits the column in this style sees the text broken into lines and the field growing with it.
bool growsWhileEdited(const VnInstance& vantile, const VnColumnObject& column, const VnEditStyle& style);

}  // namespace vn
