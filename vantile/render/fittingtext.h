#pragma once
// Shows the value of an object as its field can show it; see hostapi/fittingtext.h.

#include <string>
#include <string_view>

#include "hostapi/fittingtext.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/render/appearance.h"
#include "vantile/render/celltext.h"
#include "vantile/render/target.h"

namespace vn {

using vm::fittingText;
using vm::TextSpace;

// Returns the display text of an object, given as `value`, with "#" in place of a number or a date that does not fit. A number without a
// format has as many decimals as fit. In a crosstab, a text of a computed field that does not fit on its only line ends with dots.
FormattedText fittingDisplayText(const VnObject& object, FormattedText value, const TextSpace& space, Evaluation& evaluation);

// Returns DT_EDITCONTROL if the field breaks its text into lines and has to divide a word that is too wide for one, otherwise 0. It does so
// only if there is space for all lines, or if hardly any field could show the word on one line. DT_HYPHENBREAK comes with it if there is
// also space for lines that end at hyphens.
unsigned wordSplittingFlags(const FormattedText& text, const TextSpace& space);

// Returns whether the Vantile, or one that contains it as a nested report, has the setting that cuts texts on paper at the edges of their
// objects.
bool cutsTextsOnPaper(const VnInstance& vantile);

// Returns whether the object is a static text that may leave its rectangle. On paper a text can be slightly wider than on the screen.
bool mayOverflow(const VnInstance& vantile, const VnObject& object, const Appearance& appearance, const Scale& scale);

// A text as a field that grows with it shows it, and the DT_ flags with which it is broken into lines.
struct GrowingText {
  std::string text;
  unsigned flags = 0;
};

GrowingText growingText(const VnInstance& vantile, const VnObject& object, const FormattedText& value, const Appearance& appearance,
                        const Scale& scale);

// Returns the width that a text needs so that no word is broken.
int widthOfLongestWord(const platform::Font& font, std::string_view text);

// Returns the width that the text of a heading needs so that no word is broken and that it has only a few lines.
int widthInFewLines(const platform::Font& font, std::string_view text);

// Returns whether the style shows a text on one line, however long it is, unless the field grows with it.
bool hasSingleLine(const VnEditStyle& style);

// Returns whether somebody who edits the column in this style sees the text broken into lines and the field growing with it.
bool growsWhileEdited(const VnInstance& vantile, const VnColumnObject& column, const VnEditStyle& style);

}  // namespace vn
