#pragma once
// Writes objects as the elements of a page: texts, links, pictures, input controls and buttons, each with its client events.

#include "vantile/html/element.h"
#include "vantile/html/pagewriter.h"

namespace vn::html {

// Writes an object on the evaluation's row, unless it is invisible there or a page cannot show it. With `wrapsElements`, as layers need it,
// texts lie in a SPAN that carries their events and their place.
void writeObject(PageWriter& page, const VnObject& object, const Element& element, Evaluation& evaluation, bool wrapsElements);

// Returns empty settings for an object that has none.
const VnHtml& htmlOf(const VnObject& object);

// Whether the object becomes an input control with a border of its own, so that nothing around it needs the border of the definition.
bool hasOwnBorder(const PageWriter& page, const VnObject& object, const Element& element);

}  // namespace vn::html
