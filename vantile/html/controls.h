#pragma once
// Writes objects as the elements of a page: texts, links, pictures, input controls and buttons, each with its client events.

#include "vantile/html/element.h"
#include "vantile/html/pagewriter.h"

namespace vn::html {

// Returns whether the page shows an object of this type on the evaluation's row.
bool isShown(const PageWriter& page, const VnObject& object, Evaluation& evaluation);

// Writes the object unless it is not shown. `wrapsElements` puts it into a SPAN that carries its events and its place, as layers need it.
void writeObject(PageWriter& page, const VnObject& object, const Element& element, Evaluation& evaluation, bool wrapsElements);

// Appends "name=value" for each argument of a link. `isFirst` says that no argument precedes them in the address.
void appendLinkArguments(std::string& address, const VnLinkArguments& arguments, Evaluation& evaluation, bool isFirst);

}  // namespace vn::html
