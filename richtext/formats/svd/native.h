#pragma once
// The engine's own document format, whose files end with ".svd". It holds everything about a document: the text with its formats, pictures
// and fields, the page, the information, the header and the footer. Every version since 1.0 is read.

#include <optional>
#include <string>
#include <string_view>

#include "richtext/formats/formats.h"

namespace richtext {

// The record with which every document ends.
inline constexpr std::string_view nativeEndRecord{"\x02\xC0\0\0", 4};

// `options` holds ReadOption flags. An insertion leaves the page, the colors, the header and the footer of the document as they are.
ReadResult readNative(std::string_view bytes, int options, Target target, const ProgressCallback& progress);

// `options` holds WriteOption flags, and the range of the source counts only with selectedLinesOnly. Drawings and embedded windows are left
// out. Returns nullopt if a text is too long for its record, which holds 65535 bytes.
std::optional<std::string> writeNative(const Source& source, int options);

}  // namespace richtext
