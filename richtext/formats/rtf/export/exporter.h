#pragma once
// Describes a document as the requests of events.h. The export goes line by line, so a wrapped paragraph repeats its alignment and has its
// runs cut at each wrap. Drawings, embedded windows and the marks of lines other than page breaks are left out.

#include <span>
#include <string>

#include "richtext/formats/formats.h"
#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

// Requests the paragraphs of a range. `fontNumbers` holds the RTF number for each entry of the document's font table; a font beyond it has
// the number 0. Returns false as soon as a request has failed. The document must not change meanwhile.
bool exportParagraphs(const Document& document, Range range, std::span<const int> fontNumbers, const RequestHandler& handler);

// Returns a complete RTF text. Only that for a file includes the header and the footer.
std::string writeRtf(const Source& source, Medium medium);

}  // namespace richtext::rtf
