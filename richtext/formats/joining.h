#pragma once
// Inserted text becomes one paragraph with what stands before the caret, and another with what stands behind it. These functions decide
// whose format those paragraphs get.

#include "richtext/formats/formats.h"

namespace richtext {

// Text before the caret keeps its alignment, its spacing and the marks of its line. It keeps its tab list unless the section brings one.
void keepFormatBeforeCaret(Section& section, const Target& target);

// The paragraph in which the section ends keeps its alignment and spacing unless all of its text is the section's. It keeps its tab list
// unless the section's last line brings one, which only blocks of earlier versions do.
void keepFormatBehindCaret(Section& section, const Target& target);

// Adds the fields of a reading to those of the document, and gives its text their ids. A field is its name, because each document numbers
// its fields anew. If the document has that name with another value, the new field becomes text. One of `rowFields` shows its row, whatever
// value it had. Returns false if the document cannot hold so many fields.
bool joinFields(Reading& reading, FieldTable& fields, const FieldNames& rowFields);

}  // namespace richtext
