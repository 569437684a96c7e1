#pragma once
// The combo boxes in which the user chooses a color, a font or a line style. The template marks the combo box `owner`; the dialog fills it
// with one of these functions, and passes its WM_DRAWITEM on to the matching draw function. WM_MEASUREITEM needs no handling.

#include <optional>
#include <string_view>

#include "hostapi/lists/colorcode.h"
#include "platform/controls/controls.h"
#include "platform/window/window.h"

namespace vm {

// ---- Colors; an item's data is its color code

// Says which codes precede the 16 fixed colors: two system colors for text, two and "Transparent" for backgrounds, those two alone, or
// none.
enum class ColorChoices { text, background, opaqueBackground, fixedOnly };

void fillColorList(platform::Window combo, ColorChoices choices);

// Selects a color. A code that is not in the list becomes the last item, "Custom", so that it can be read back unchanged.
void selectColor(platform::Window combo, ColorCode code);

// Returns black if nothing is selected.
ColorCode selectedColor(platform::Window combo);

void drawColorItem(const platform::DrawItem& item);

// ---- Fonts; an item's text is the name of its face

void fillFontList(platform::Window combo);

// Selects a face, ignoring case. A face that is not installed is added to the list, so that it can be read back unchanged.
// An empty name removes the selection.
void selectFontFace(platform::Window combo, std::string_view faceName);

void drawFontItem(const platform::DrawItem& item);

// The sizes in points that are offered for every face.
constexpr int standardFontSizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};

// Fills a combo box that is not owner-drawn with the standard sizes.
void fillFontSizeList(platform::Window combo);

// ---- Line styles, which are PS_SOLID to PS_NULL; an item's data is the style plus 1, or 0 for PS_NULL

void fillLineStyleList(platform::Window combo);

// An unknown style removes the selection.
void selectLineStyle(platform::Window combo, int style);
std::optional<int> selectedLineStyle(platform::Window combo);

void drawLineStyleItem(const platform::DrawItem& item);

}  // namespace vm
