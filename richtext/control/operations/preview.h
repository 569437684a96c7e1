#pragma once
// The print preview of a control, which takes the place of its text and its bars.

#include "richtext/control/control.h"
#include "richtext/control/operations/bars.h"

namespace richtext::control {

// The bars are removed while the preview is open. The margins that the user sets in it become those of the document and of the control.
void showPreview(Control& control, bool shows);

// Makes a new text, or an open preview, take margins that were set for the control since.
void followPageMargins(Control& control);

// Whether the control has a bar. During the preview that is a bar which comes back when the preview is closed.
bool hasBar(Control& control, Bar bar);
void setBar(Control& control, Bar bar, bool shows);

// Shows header and footer in place of the body, or the body again. Either closes the preview.
void showHeaderAndFooter(Control& control, bool shows);

}  // namespace richtext::control
