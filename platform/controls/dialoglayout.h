#pragma once
// Computes the size of a dialog and the rectangles of its controls. This header is private to platform/controls.

#include <vector>

#include "platform/controls/dialogdefinition.h"
#include "platform/draw/font.h"
#include "platform/draw/geometry.h"

namespace platform {

// A text without a width of its own is broken into lines at this width, in pixels.
constexpr int maxTextWidth = 420;

// A control or group with its rectangles in the dialog's client pixels.
struct PlacedItem {
  const DialogItem* item;

  // This includes the frame of a field, and the whole box of a group.
  Rect area;

  // This is empty if the item has no label.
  Rect labelArea{};
};

struct DialogLayout {
  Size size;

  // The controls and groups in the order of the template. Rows and columns have no windows and are left out.
  std::vector<PlacedItem> items;
};

// The result points into `definition`, which must outlive it.
DialogLayout layOutDialog(const DialogDefinition& definition, const Font& font);

}  // namespace platform
