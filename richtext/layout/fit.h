#pragma once
// Breaks paragraphs into lines. Text::replace and Text::alter take one of the Fit functions below. Each refers to the document and the
// options that it was made from, so make it where it is used.

#include "richtext/model/document.h"

namespace richtext {

// Wraps the lines at the paragraph's right indent, whether or not Options::wraps is on.
Fit wrappingFit(const Document& document, const Options& options);

// Leaves the line ends where they are and only measures the lines. A line of more than maxLineLength bytes is broken, though.
Fit measuringFit(const Document& document, const Options& options);

// Returns the first of the two while the options ask for wrapped lines, and otherwise the second.
Fit fitFor(const Document& document, const Options& options);

// Fits every paragraph, as is needed after the page, the fonts or an option that affects the layout have changed. Returns whether words
// have moved.
bool fitAll(Document& document, const Fit& fit);

// Returns a document of one empty paragraph in the default font.
Document newDocument(const Options& options, Tables tables = newTables(), ParagraphFormat format = {});

}  // namespace richtext
