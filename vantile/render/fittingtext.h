// Keeps a number, a date or a code from being read as another one because a part of it lies outside its field. If it does not fit, "#"
// fills its place, as in a spreadsheet. Other texts are cut off at the edge of the field.
#pragma once

#include <string>
#include <string_view>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/render/celltext.h"

namespace vn {

// The space that a field has for its text.
struct TextSpace {
  const platform::Font& font;
  platform::Rect area;

  // The DT_ flags with which the text is drawn.
  unsigned flags = 0;
};

// Returns the display text of an object as its field can show it. A number without a format has as many decimals as fit.
FormattedText fittingDisplayText(const VnObject& object, const TextSpace& space, Evaluation& evaluation);

// Returns DT_EDITCONTROL if the text has a word which hardly any field can show on one line, otherwise 0. A field that breaks its text into
// lines would cut off most of such a word if it stayed in one piece, as all other words do.
unsigned wordSplittingFlag(const FormattedText& text);

// Returns whether somebody who edits the column in this style sees the text broken into lines and the field growing with it.
bool growsWhileEdited(const VnInstance& vantile, const VnColumnObject& column, const VnEditStyle& style);

// Returns the text with "#" in place of a word with digits that the edge of the field would cut, such as the number in "room 112".
std::string fittingText(std::string_view text, const TextSpace& space);

}  // namespace vn
