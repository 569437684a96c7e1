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

// Returns DT_EDITCONTROL if the text has a word which hardly any field can show on one line, otherwise 0. A field that breaks its text into
// lines would cut off most of such a word if it stayed in one piece, as all other words do.
unsigned wordSplittingFlag(const FormattedText& text);

// Returns whether somebody who edits the column in this style sees the text broken into lines and the field growing with it.
bool growsWhileEdited(const VnInstance& vantile, const VnColumnObject& column, const VnEditStyle& style);

}  // namespace vn
