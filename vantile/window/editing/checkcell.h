#pragma once
// What a cell that is a check box or a group of radio buttons displays, and where. checkbox.h changes its value.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/cellposition.h"

namespace vn {

// Returns 0 for a cell without radio buttons.
int radioButtonCount(const VnInstance& vantile, const CellPosition& cell);

// Returns the index of the button, counted from 0.
std::optional<int> selectedRadioButton(VnInstance& vantile, const CellPosition& cell);

// Returns the rectangle of the whole cell in client pixels.
std::optional<Rect> checkCellRect(VnInstance& vantile, const CellPosition& cell);

// Returns the focus rectangle of the current cell, in client pixels, around the label of the check box or of the selected radio button.
// Returns nullopt if there is no label.
std::optional<Rect> checkLabelRect(VnInstance& vantile);

}  // namespace vn
