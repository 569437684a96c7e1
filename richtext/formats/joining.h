#pragma once
// Inserted text becomes one paragraph with what stands before the caret, and another with what stands behind it. These functions decide
// whose format those paragraphs get.

#include <functional>

#include "richtext/formats/formats.h"

namespace richtext {

// Text before the caret keeps its alignment, its spacing and the marks of its line. It keeps its tab list unless the section brings one.
void keepFormatBeforeCaret(Section& section, const Target& target);

// The paragraph in which the section ends keeps its tab list, and also its alignment and spacing unless all of its text is the section's.
void keepFormatBehindCaret(Section& section, const Target& target);

// The document that fields are added to.
struct FieldTarget {
  FieldTable& fields;

  // Returns whether the field with an id must keep a value that differs, for example because the text shows it.
  std::function<bool(int id)> keepsValue;

  // The fields of these names have the value of the current row, whatever they had where they come from.
  const FieldNames& rowFields;
};

// Adds the fields of a reading to those of the document, and gives its text their ids. Each document numbers its fields anew, so a field is
// recognized by its name. Two fields of one name are one field if they have the same value or if one has none. Otherwise the new one gets a
// name of its own, so that no word changes. Returns false if the document cannot hold so many fields, and has then changed nothing.
bool joinFields(Reading& reading, const FieldTarget& target);

}  // namespace richtext
