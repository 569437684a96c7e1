// Says what an object displays in its rectangle, and how much space that takes. It need not be the text of the object's value: a column can
// display a picture, a check box or radio buttons, and a text can be turned. Whatever places, grows or divides objects asks here.
#pragma once

#include <string_view>

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/render/appearance.h"
#include "vantile/render/target.h"

namespace vn {

enum class ContentKind {
  // Upright lines of text. Only these can be broken into more lines, and divided between them.
  text,

  // A single line at an angle, which may leave the rectangle.
  turnedText,

  // The picture that the value of a column or a computed field names.
  picture,

  checkBox,
  radioButtons,

  // What is neither a value nor a text, such as a button, a shape or a bitmap object.
  other,
};

ContentKind contentKindOf(const VnObject& object, const Appearance& appearance, const Evaluation& evaluation);

// Whether the object is a column, a computed field or a static text.
bool showsText(const VnObject& object);

// Whether the object is a line or a shape, which nobody reads.
bool isDecoration(const VnObject& object);

// Whether the value of a column or a computed field names a picture.
bool namesPicture(const VnObject& object);

// Whether the object displays that picture on the evaluation's row. Query mode, "showdefinition" and a drop-down that always has its arrow
// display a text in its place.
bool displaysNamedPicture(const VnObject& object, const Evaluation& evaluation);

// The size of the upright rectangle around a turned text.
Size turnedTextSize(const VnObject& object, const Appearance& appearance, std::string_view text);

// The height that an object with "height.autosize" needs on the evaluation's row. A value or a text that is blank needs none.
int heightOfContent(const VnObject& object, const Appearance& appearance, const Target& target, Evaluation& evaluation);

// The width that an object really uses on the evaluation's row. Only what is left-aligned can leave space on its right.
int widthOfContent(const VnObject& object, const Appearance& appearance, Evaluation& evaluation);

// Returns the part of an object's rectangle that a page break must not cut. Fields that overlap a little are common in forms, and so this
// is only the text or the check box if the field has no border.
Rect wholePartOf(const VnObject& object, const Appearance& appearance, Rect rect, const Target& target, Evaluation& evaluation);

// Returns the distance between the places at which a page break can divide what the object displays in `rect`, counted from the top, or 0
// if there are none. Radio buttons stay together if a page can hold them.
int heightBetweenBreaks(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target,
                        const Evaluation& evaluation);

}  // namespace vn
