#pragma once
// Plain text files, in the active code page or in UTF-8, which is converted. LF ends a paragraph and CR is ignored, so files with either
// convention are read. A form feed is a page break.

#include <string>
#include <string_view>

#include "richtext/formats/formats.h"

namespace richtext {

// The text gets the typing format, and begins on a line of its own. Control characters other than tabs become blanks.
ReadResult readPlain(std::string_view bytes, Target target, const ProgressCallback& progress);

// Writes the body with CR LF. Fields are written as their values, and pictures are left out.
std::string writePlain(const Source& source);

}  // namespace richtext
