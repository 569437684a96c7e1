#pragma once
// In the label style the settings "label.*" decide the heights of the bands and the number of rows in a line.

#include <algorithm>
#include <cstdint>
#include <limits>

#include "vantile/record/instance.h"

namespace vn {

// Neither the number of labels on a sheet nor the length of the paper can exceed this.
inline constexpr long maxLabelSheetValue = std::numeric_limits<std::int16_t>::max();

// A sheet has at least one label.
inline long labelsAcross(const VnLabel& label) { return std::max(label.columns, 1); }
inline long labelsDown(const VnLabel& label) { return std::max(label.rows, 1); }

// The height of all rows of labels with their spacing, in the units of the definition.
inline long labelSheetHeight(const VnLabel& label) { return (long(label.rowsSpacing) + label.height) * labelsDown(label); }

// Derives those heights and that number. It does nothing in other styles.
void applyLabelSettings(VnInstance& vantile);

}  // namespace vn
