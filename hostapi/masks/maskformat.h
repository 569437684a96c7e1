#pragma once
// The display format that writes and reads the same texts as an edit mask for numbers or dates.

#include <optional>
#include <vector>

#include "hostapi/formats/displayformat.h"
#include "hostapi/masks/editmask.h"

namespace vm {

// Stands in the format for the day of the year, which display formats cannot show.
inline constexpr std::string_view dayOfYearMarker = "\1\1\1";

// Returns nullopt if the mask is invalid, and for masks of texts.
std::optional<DisplayFormat> displayFormatOf(const std::vector<MaskPiece>& pieces, MaskKind kind);

}  // namespace vm
