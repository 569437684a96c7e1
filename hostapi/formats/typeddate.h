#pragma once
// Dates and times as people type them into a cell with a display format.
//
// The parts stand in the order in which the cell shows them, with one separator between two: that of the format, a point, slash, hyphen,
// comma or blank, and in times a colon. The year and the time may be left out at the end. Besides that, 2025-03-05 is read in every cell
// that shows a date, and a cell that begins with the year also takes a date that ends with all its digits, in the order of the settings.

#include <optional>
#include <span>
#include <string_view>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"

namespace vm {

// Returns the value with the parts of `kind`. What the cell does not show comes from `oldValue`, or from the current date if that is null.
// Returns nullopt if the text is no date in this form.
std::optional<VnDateTime> readTypedDate(std::span<const DisplayFormat::Piece> pieces, std::string_view text, const VnDateTime* oldValue,
                                        DateKind kind);

}  // namespace vm
