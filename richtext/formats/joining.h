#pragma once
// Inserted text becomes one paragraph with what stands before the caret, and another with what stands behind it. These functions decide
// whose format those paragraphs get.

#include "richtext/formats/formats.h"

namespace richtext {

// Text before the caret keeps its alignment, its spacing and the marks of its line. It keeps its tab list unless the section brings one.
void keepFormatBeforeCaret(Section& section, const Target& target);

// The paragraph in which the section ends keeps its tab list, and also its alignment and spacing unless all of its text is the section's.
void keepFormatBehindCaret(Section& section, const Target& target);

}  // namespace richtext
